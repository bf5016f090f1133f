/*
 * Decides from the environment's proxy variables whether a server is asked directly or through a
 * proxy. The exceptions are copied during static initialisation and kept here, while the proxy
 * variables are read afresh at each call. A host is first held against the exceptions, by its
 * bytes if it is a numeric address and by its name otherwise.
 */
#include "engine/net/NetworkProxy.h"

#include "engine/base/Texts.h"
#include "engine/net/Http.h"

#include <arpa/inet.h>

#include <cstdlib>

namespace lumora {

namespace {

std::string FirstOf(std::initializer_list<std::string> variables) {
    for (auto& name : variables)
        if (const char* value = std::getenv(name.c_str()); value && *value) return value;
    return {};
}

/// The bytes of a numeric address; none for a name.
std::string BytesOf(const std::string& host) {
    char bytes[sizeof(in6_addr)];
    if (inet_pton(AF_INET, host.c_str(), bytes) == 1) return {bytes, sizeof(in_addr)};
    if (inet_pton(AF_INET6, host.c_str(), bytes) == 1) return {bytes, sizeof(in6_addr)};
    return {};
}

/// Whether a machine is the one that is written, or in the network: "10.0.0.1", "10.0.0.0/8".
bool IsMeant(const std::string& machine, const std::string& written) {
    size_t slash = written.find('/');
    std::string network = BytesOf(written.substr(0, slash));
    int left = slash == written.npos ? 0 : ReadInteger(written.substr(slash + 1)).value_or(0);
    // Without a prefix, or with one that is 0 or unreadable, all bits must agree.
    if (left <= 0) left = int(8 * machine.size());
    if (network.size() != machine.size()) return false;
    for (size_t i = 0; i < machine.size() && left > 0; i++, left -= 8)
        if (((machine[i] ^ network[i]) & 0xFF) >> std::max(8 - left, 0)) return false;
    return true;
}

bool IsException(std::string host) {
    const std::string& exceptions = NetworkProxy::Exceptions();
    if (exceptions == "*") return true;
    if (host.ends_with('.')) host.pop_back();
    std::string machine = BytesOf(host);
    for (std::string_view written : Split(exceptions, ",")) {
        if (written.ends_with('.')) written.remove_suffix(1);
        if (written.starts_with('.')) written.remove_prefix(1);
        if (written.empty()) continue;
        bool isMeant = machine.empty()
                           ? EqualsIgnoringCase(host, written) || EndsWithIgnoringCase(host, "." + std::string(written))
                           : IsMeant(machine, std::string(written));
        if (isMeant) return true;
    }
    return false;
}

std::string exceptions;
// Has to stand below `exceptions`: variables of one file are initialised in their order, and the
// string must exist before it is assigned.
[[maybe_unused]] const bool taken = (NetworkProxy::TakeExceptions(), true);

} // namespace

bool NetworkProxy::Exists() {
    return !FirstOf({"http_proxy", "https_proxy", "HTTPS_PROXY", "all_proxy", "ALL_PROXY"}).empty();
}

std::string NetworkProxy::For(const std::string& scheme, const std::string& host) {
    if (Http::KeptToThisMachine() || IsException(host)) return {};
    return scheme == "https" ? FirstOf({"https_proxy", "HTTPS_PROXY", "all_proxy", "ALL_PROXY"})
                             : FirstOf({"http_proxy", "all_proxy", "ALL_PROXY"});
}

const std::string& NetworkProxy::Exceptions() { return exceptions; }

// FirstOf returns a copy, so the text outlives unsetenv. Another call replaces the whole list.
void NetworkProxy::TakeExceptions() {
    // Newer versions of curl read no further than the first space.
    exceptions = Replace(FirstOf({"no_proxy", "NO_PROXY"}), " ", ",");
    unsetenv("no_proxy");
}

} // namespace lumora
