#pragma once

namespace lumora {

/// How the program introduces itself to web servers.
class WebRequestConfig {
public:
    /// From now on every request names the edition as its sender, unless it brings a name of its own, and without
    /// `allowInternet` no request leaves the machine. Call this once, at the start.
    static void Apply();
};

} // namespace lumora
