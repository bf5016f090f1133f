#include "content/UrlSafe.h"

#include "engine/base/Log.h"
#include "engine/base/Pattern.h"
#include "engine/base/Texts.h"
#include "engine/net/Http.h"
#include "foundation/storage/Addresses.h"
#include "state/tour/TourState.h"

namespace lumora {

namespace {

/// The scheme as a browser finds it, which ignores blanks and line breaks. "host:8080/x" has none.
std::string SchemeOf(std::string address) {
    static const Pattern scheme(R"(^([a-z][a-z0-9+.-]*):(?!\d+(?:[/?#]|$)))", Pattern::IgnoreCase);
    static const Pattern runs(R"(^(javascript|vbscript|data|blob|file|about|chrome|view-source):)",
                              Pattern::IgnoreCase);
    std::erase_if(address, [](unsigned char letter) { return letter <= ' ' || letter == 0x7f; });
    auto match = runs.Find(address);
    if (!match) match = scheme.Find(address);
    return match ? LowerAscii((*match)[1]) : std::string();
}

bool IsFileOfTour(std::string_view address) {
    if (!StartsWithIgnoringCase(address, "file:///")) return false;
    // The name of the tour's folder may hold "#", "?" and "%", which mean nothing there.
    const std::string& folder = TourState::loadingXmlPath;
    size_t start = address.starts_with(folder) ? std::max<size_t>(folder.size(), 7) : 7;
    std::string path(address.substr(7, start - 7));
    path += UnescapeUrl(address.substr(start, address.find_first_of("?#", start) - start));
    bool plain = std::ranges::none_of(path, [](unsigned char letter) { return letter < ' ' || letter == '\\'; });
    return plain && IsPathAllowed(path, GetLocalUrl(TourState::loadingXmlPath));
}

} // namespace

std::optional<std::string> UrlSafe::ValidateWebViewUrl(std::string_view address) {
    if (address.empty()) return {};
    std::string scheme = SchemeOf(std::string(address));
    if (scheme.empty() || scheme == "http" || scheme == "https") return std::string(address);
    if (scheme != "file")
        Log::Info("[UrlSafe] Blocked dangerous URL scheme: {}", WithoutSecrets(address));
    else if (TourState::currentTourType != TourType::Storage)
        Log::Info("[UrlSafe] Blocked file:// URL in online tour: {}", address);
    else if (!IsFileOfTour(address))
        Log::Info("[UrlSafe] Blocked file:// URL outside the tour: {}", address);
    else
        return std::string(address);
    return {};
}

} // namespace lumora
