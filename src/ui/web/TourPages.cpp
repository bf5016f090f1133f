#include "ui/web/TourPages.h"

#include "content/SimpleTcpServer.h"
#include "content/UrlSafe.h"
#include "engine/base/Texts.h"
#include "foundation/storage/Addresses.h"
#include "state/tour/TourState.h"

namespace lumora {

Address PageAddressOf(std::string_view named) {
    named = Trim(named);
    if (!UrlSafe::ValidateWebViewUrl(named)) return {};
    if (named.starts_with("./")) named.remove_prefix(2);
    const std::string& folder = TourState::loadingXmlPath;
    Address whole = TourState::Named(named);
    if (whole.OnWeb()) return whole;
    if (folder.empty() || !whole.Text().starts_with(folder)) return {};
    return whole.ServedAt(SimpleTcpServer::GetLocalUrl(whole.Text().substr(folder.size())));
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
