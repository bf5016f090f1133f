#pragma once

#include "engine/base/Failure.h"
#include "engine/scene/Component.h"

#include <memory>
#include <string>

namespace lumora {

/// Serves the pages of a stored tour, and those in the edition's folder "web", to the web view. The server answers this
/// machine alone, and only to a token that is new in each run. It starts when the first address is asked for. Each tour
/// has a host of its own, so that browsers keep what its pages store from those of other tours.
class SimpleTcpServer : public Component, public Singleton<SimpleTcpServer> {
public:
    /// The address of a path within the tour, with its query. Web and `file://` addresses stay as they are.
    static std::string GetLocalUrl(std::string_view path);
    /// The same for a path in the edition's folder "web", whatever tour is open.
    static std::string GetEditionUrl(std::string_view path);
    /// Whether the address is one of this server's.
    static bool IsOwnAddress(std::string_view address);
    /// Why the browser shows nothing of an address of this server, as the tour's author is told; empty for any other
    /// address.
    static Failure WhyNotShown(std::string_view address);
    /// The address without its token: for logs, reports and other devices.
    static std::string WithoutToken(std::string_view address);
    /// The path in the folder behind an address of this server; other addresses are returned as they are.
    static std::string NameOf(std::string_view address);

    SimpleTcpServer();
    ~SimpleTcpServer() override;
    void Awake() override;

private:
    class Listener;
    void ServeTour(bool isOpen);
    static std::string AddressOf(std::string_view path, bool ofEdition);

    std::unique_ptr<Listener> listener;
    /// `mark`: what follows the host in each address, ":PORT/TOKEN/". `tourHost`: that of the open tour, else the
    /// edition's.
    std::string token, mark, tourHost;
};

} // namespace lumora
