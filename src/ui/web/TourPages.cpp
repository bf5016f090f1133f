#include "ui/web/TourPages.h"

#include "content/SimpleTcpServer.h"
#include "content/UrlSafe.h"
#include "engine/base/Texts.h"
#include "foundation/storage/Addresses.h"
#include "state/tour/TourState.h"

namespace lumora {

std::string PageAddressOf(std::string_view named) {
    named = Trim(named);
    if (!UrlSafe::ValidateWebViewUrl(named)) return {};
    const std::string& folder = TourState::loadingXmlPath;
    if (named.starts_with("./")) named.remove_prefix(2);
    std::string whole = FullUrl(named.starts_with("//") ? "https:" + std::string(named) : std::string(named), folder);
    if (IsWebAddress(whole)) return whole;
    if (folder.empty() || !whole.starts_with(folder)) return {};
    return SimpleTcpServer::GetLocalUrl(whole.substr(folder.size()));
}

bool IsPageOfTour(std::string_view address) {
    const std::string& folder = TourState::loadingXmlPath;
    return SimpleTcpServer::IsOwnAddress(address) || (!folder.empty() && address.starts_with(folder));
}

std::string FrameSourceIn(std::string_view html) {
    constexpr std::string_view mark = "src=\"";
    size_t start = html.find(mark), end = start == html.npos ? start : html.find('"', start += mark.size());
    return end == html.npos ? "" : Replace(std::string(Trim(html.substr(start, end - start))), "&amp;", "&");
}

} // namespace lumora
