/*
 * Sets the rules for HTTP requests from the edition's settings: whether they may leave this
 * machine, and which User-Agent they carry when they bring none.
 */
#include "foundation/storage/WebRequestConfig.h"

#include "engine/base/Texts.h"
#include "engine/net/Http.h"
#include "foundation/edition/Customization.h"

#include <algorithm>

namespace lumora {

void WebRequestConfig::Apply() {
    Http::KeepToThisMachine(!Customization::Get().appSettings.allowInternet);
    Http::SetPreparation([](HttpRequest& request) {
        // Header names are the same in any letter case, so a request's own "user-agent" counts
        // too.
        auto isAgent = [](auto& header) { return EqualsIgnoringCase(header.first, "User-Agent"); };
        if (std::ranges::none_of(request.headers, isAgent))
            request.headers.emplace_back("User-Agent", Customization::Get().appSettings.userAgent);
    });
}

} // namespace lumora
