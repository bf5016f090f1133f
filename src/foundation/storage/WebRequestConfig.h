#pragma once

namespace lumora {

/// How the program introduces itself to web servers.
class WebRequestConfig {
public:
    /// From now on every request carries the edition's name for itself, unless it brings its own, and none leaves
    /// the machine without `allowInternet`. Once, at the start.
    static void Apply();
};

} // namespace lumora
