#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace lumora {

/// Asked for every address that a tour or a page wants a web view to open; not for the program's own pages.
class UrlSafe {
public:
    /// The address as it was, if it is a web one, a relative one, or a file in the folder of the stored tour that is
    /// open. Else nothing, and a warning in the log.
    static std::optional<std::string> ValidateWebViewUrl(std::string_view address);
};

} // namespace lumora
