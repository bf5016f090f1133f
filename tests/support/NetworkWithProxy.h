#pragma once

#include "engine/net/NetworkProxy.h"

#include <cstdlib>
#include <string>

namespace lumora {

/// While it exists, this machine's network has a proxy, and the exceptions are asked without it.
class NetworkWithProxy {
public:
    explicit NetworkWithProxy(const std::string& proxy, const std::string& exceptions = {}) { Set(proxy, exceptions); }
    NetworkWithProxy(const NetworkWithProxy&) = delete;
    ~NetworkWithProxy() { Set({}, {}); }

private:
    static void Set(const std::string& proxy, const std::string& exceptions) {
        for (auto name : {"http_proxy", "https_proxy"}) setenv(name, proxy.c_str(), true);
        setenv("no_proxy", exceptions.c_str(), true);
        NetworkProxy::TakeExceptions();
    }
};

} // namespace lumora
