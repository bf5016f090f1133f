#pragma once

#include <arpa/inet.h>
#include <sys/socket.h>
#include <unistd.h>

#include <string>
#include <string_view>

namespace lumora {

/// Sends a datagram to this machine from another address than its own 127.0.0.1, as another device would.
inline bool SendAsOtherDevice(std::string_view data, int port, const std::string& from = "127.0.0.2") {
    int socket = ::socket(AF_INET, SOCK_DGRAM | SOCK_CLOEXEC, 0);
    auto use = [&](auto call, const std::string& address, int number) {
        sockaddr_in place{.sin_family = AF_INET, .sin_port = htons(uint16_t(number))};
        inet_pton(AF_INET, address.c_str(), &place.sin_addr);
        return call(socket, reinterpret_cast<sockaddr*>(&place), sizeof place) == 0;
    };
    bool sent = use(bind, from, 0) && use(connect, "127.0.0.1", port) && send(socket, data.data(), data.size(), 0) > 0;
    close(socket);
    return sent;
}

} // namespace lumora
