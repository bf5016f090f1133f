#include "engine/net/UdpSocket.h"

#include <arpa/inet.h>
#include <netinet/in.h>
#include <poll.h>
#include <sys/eventfd.h>
#include <sys/socket.h>
#include <unistd.h>

#include <chrono>
#include <cstring>
#include <system_error>

namespace lumora {

/// Every call that uses the socket holds its handle, so that the system can't give the socket's number to another file
/// meanwhile.
struct UdpSocket::Handle {
    int socket = ::socket(AF_INET, SOCK_DGRAM | SOCK_CLOEXEC, 0);
    /// Becomes readable when the socket is closed, which ends all waits.
    int closed = eventfd(0, EFD_CLOEXEC);
    ~Handle() {
        if (socket >= 0) close(socket);
        if (closed >= 0) close(closed);
    }
};

namespace {

sockaddr* Any(auto& address) { return reinterpret_cast<sockaddr*>(&address); }

/// Whether the received message was sent to another address than this machine's own.
bool WasSentToAll(msghdr& message) {
    for (cmsghdr* about = CMSG_FIRSTHDR(&message); about; about = CMSG_NXTHDR(&message, about))
        if (about->cmsg_level == IPPROTO_IP && about->cmsg_type == IP_PKTINFO) {
            in_pktinfo info;
            std::memcpy(&info, CMSG_DATA(about), sizeof info);
            return info.ipi_addr.s_addr != info.ipi_spec_dst.s_addr;
        }
    return false;
}

/// One socket for all who send to IPv6 addresses: few do, and it receives nothing.
bool SendToIpv6(std::string_view data, const std::string& address, int port) {
    sockaddr_in6 target{.sin6_family = AF_INET6, .sin6_port = htons(uint16_t(port))};
    if (inet_pton(AF_INET6, address.c_str(), &target.sin6_addr) != 1) return false;
    static const int socket = ::socket(AF_INET6, SOCK_DGRAM | SOCK_CLOEXEC, 0);
    return sendto(socket, data.data(), data.size(), 0, Any(target), sizeof target) == ssize_t(data.size());
}

} // namespace

bool UdpSocket::Open(int port, std::string* error) {
    Close();
    auto fresh = std::make_shared<Handle>();
    int on = 1, off = 0;
    // By default the socket would also receive what is sent to groups that other sockets have joined.
    setsockopt(fresh->socket, IPPROTO_IP, IP_MULTICAST_ALL, &off, sizeof off);
    setsockopt(fresh->socket, IPPROTO_IP, IP_PKTINFO, &on, sizeof on);
    sockaddr_in address{.sin_family = AF_INET, .sin_port = htons(uint16_t(port))};
    if (fresh->closed < 0 || setsockopt(fresh->socket, SOL_SOCKET, SO_BROADCAST, &on, sizeof on) != 0 ||
        bind(fresh->socket, Any(address), sizeof address) != 0) {
        if (error) *error = std::generic_category().message(errno);
        return false;
    }
    std::lock_guard lock(mutex);
    handle = std::move(fresh);
    return true;
}

void UdpSocket::Close() {
    std::lock_guard lock(mutex);
    if (auto old = std::exchange(handle, nullptr)) eventfd_write(old->closed, 1);
}

std::shared_ptr<UdpSocket::Handle> UdpSocket::Current() const {
    std::lock_guard lock(mutex);
    return handle;
}

int UdpSocket::Port() const {
    auto current = Current();
    sockaddr_in address{};
    socklen_t length = sizeof address;
    if (!current || getsockname(current->socket, Any(address), &length) != 0) return 0;
    return ntohs(address.sin_port);
}

void UdpSocket::Join(const std::string& multicastAddress, const std::string& ownAddress) {
    auto current = Current();
    ip_mreq group{};
    if (!current || inet_pton(AF_INET, multicastAddress.c_str(), &group.imr_multiaddr) != 1) return;
    if (inet_pton(AF_INET, ownAddress.c_str(), &group.imr_interface) == 1)
        setsockopt(current->socket, IPPROTO_IP, IP_MULTICAST_IF, &group.imr_interface, sizeof group.imr_interface);
    setsockopt(current->socket, IPPROTO_IP, IP_ADD_MEMBERSHIP, &group, sizeof group);
}

void UdpSocket::SetBuffers(int sent, int received) {
    auto current = Current();
    if (!current) return;
    setsockopt(current->socket, SOL_SOCKET, SO_SNDBUF, &sent, sizeof sent);
    setsockopt(current->socket, SOL_SOCKET, SO_RCVBUF, &received, sizeof received);
}

bool UdpSocket::Send(std::string_view data, const std::string& address, int port) {
    auto current = Current();
    sockaddr_in target{.sin_family = AF_INET, .sin_port = htons(uint16_t(port))};
    if (!current) return false;
    if (inet_pton(AF_INET, address.c_str(), &target.sin_addr) != 1) return SendToIpv6(data, address, port);
    return sendto(current->socket, data.data(), data.size(), 0, Any(target), sizeof target) == ssize_t(data.size());
}

std::optional<UdpSocket::Datagram> UdpSocket::Receive(double seconds) {
    using Clock = std::chrono::steady_clock;
    auto current = Current();
    auto end = Clock::now() + std::chrono::duration_cast<Clock::duration>(std::chrono::duration<double>(seconds));
    while (current) {
        auto left = std::chrono::ceil<std::chrono::milliseconds>(end - Clock::now()).count();
        pollfd waits[] = {{current->socket, POLLIN, 0}, {current->closed, POLLIN, 0}};
        int ready = poll(waits, 2, int(std::max<long>(left, 0)));
        if (ready == 0 || waits[1].revents) return {};
        std::string data(65536, '\0');
        sockaddr_in from{};
        iovec into{data.data(), data.size()};
        alignas(cmsghdr) char about[CMSG_SPACE(sizeof(in_pktinfo))];
        msghdr message{.msg_name = &from,
                       .msg_namelen = sizeof from,
                       .msg_iov = &into,
                       .msg_iovlen = 1,
                       .msg_control = about,
                       .msg_controllen = sizeof about};
        // Another thread may have taken the datagram first.
        ssize_t size = recvmsg(current->socket, &message, MSG_DONTWAIT);
        if (size < 0) continue;
        data.resize(size_t(size));
        char address[INET_ADDRSTRLEN] = "";
        inet_ntop(AF_INET, &from.sin_addr, address, sizeof address);
        return Datagram{std::move(data), address, ntohs(from.sin_port), WasSentToAll(message)};
    }
    return {};
}

} // namespace lumora
