/*
 * Wraps a non-blocking IPv4 socket that either listens or carries one connection. Connect only
 * begins; IsConnected notices later whether it has worked, and both Send and Receive ask it first.
 * Bytes that the system does not take at once stay in `waiting`, and later calls of Send or
 * Receive push them on. A failure closes the socket, which also drops what was waiting.
 */
#include "engine/net/TcpSocket.h"

#include <arpa/inet.h>
#include <netinet/in.h>
#include <netinet/tcp.h>
#include <poll.h>
#include <sys/socket.h>
#include <unistd.h>

#include <cerrno>
#include <system_error>

namespace lumora {

/// The most bytes that may wait for the other end to take them, and the most that are read at once.
static constexpr size_t mostUnsent = 16 << 20, mostRead = 300000;

static sockaddr* AnyAddress(sockaddr_in& address) { return reinterpret_cast<sockaddr*>(&address); }

// SO_REUSEADDR lets a port be opened again while old connections on it still linger, and
// TCP_NODELAY sends small messages without collecting them first.
bool TcpSocket::Open() {
    Close();
    socket = ::socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC | SOCK_NONBLOCK, 0);
    int on = 1;
    setsockopt(socket, SOL_SOCKET, SO_REUSEADDR, &on, sizeof on);
    setsockopt(socket, IPPROTO_TCP, TCP_NODELAY, &on, sizeof on);
    return socket >= 0;
}

bool TcpSocket::Listen(int port, std::string* error) {
    sockaddr_in address{.sin_family = AF_INET, .sin_port = htons(uint16_t(port))};
    if (Open() && bind(socket, AnyAddress(address), sizeof address) == 0 && listen(socket, 16) == 0) return true;
    // The reason is read before Close, which may change errno.
    if (error) *error = std::generic_category().message(errno);
    Close();
    return false;
}

std::unique_ptr<TcpSocket> TcpSocket::Accept() {
    // On Linux, an accepted socket does not inherit the non-blocking mode, so it is asked for
    // again.
    int accepted = accept4(socket, nullptr, nullptr, SOCK_CLOEXEC | SOCK_NONBLOCK);
    if (accepted < 0) return nullptr;
    auto other = std::make_unique<TcpSocket>();
    other->socket = accepted;
    other->connected = true;
    return other;
}

bool TcpSocket::Connect(const std::string& address, int port) {
    sockaddr_in target{.sin_family = AF_INET, .sin_port = htons(uint16_t(port))};
    if (!Open() || inet_pton(AF_INET, address.c_str(), &target.sin_addr) != 1) return false;
    // EINPROGRESS is the usual outcome of a non-blocking connect, so true means only that the
    // attempt is under way.
    if (connect(socket, AnyAddress(target), sizeof target) == 0 || errno == EINPROGRESS) return true;
    Close();
    return false;
}

void TcpSocket::Close() {
    if (socket >= 0) close(socket);
    socket = -1;
    connected = false;
    waiting.clear();
}

bool TcpSocket::IsConnected() {
    pollfd state{socket, POLLOUT, 0};
    // The socket becomes writable when the attempt has ended, whether well or badly; SO_ERROR then
    // tells which. After a failure, Close sets the number to -1, and the result is false.
    if (connected || socket < 0 || poll(&state, 1, 0) <= 0) return connected;
    int failure = 0;
    socklen_t size = sizeof failure;
    getsockopt(socket, SOL_SOCKET, SO_ERROR, &failure, &size);
    if (failure) Close();
    return connected = socket >= 0;
}

int TcpSocket::Port() const {
    sockaddr_in address{};
    socklen_t length = sizeof address;
    return socket >= 0 && getsockname(socket, AnyAddress(address), &length) == 0 ? ntohs(address.sin_port) : 0;
}

std::string TcpSocket::PeerAddress() const {
    sockaddr_in address{};
    socklen_t length = sizeof address;
    char text[INET_ADDRSTRLEN] = "";
    if (getpeername(socket, AnyAddress(address), &length) == 0)
        inet_ntop(AF_INET, &address.sin_addr, text, sizeof text);
    return text;
}

// Data given before the connection stands is dropped, not kept for later.
void TcpSocket::Send(std::string_view data) {
    if (!IsConnected()) return;
    waiting += data;
    while (!waiting.empty()) {
        ssize_t sent = send(socket, waiting.data(), waiting.size(), MSG_NOSIGNAL);
        if (sent < 0) {
            // EAGAIN means that the system's buffer is full: the rest waits, unless more than 16
            // MiB have piled up.
            if ((errno != EAGAIN && errno != EINTR) || waiting.size() > mostUnsent) Close();
            return;
        }
        waiting.erase(0, size_t(sent));
    }
}

std::optional<std::string> TcpSocket::Receive() {
    if (!IsConnected()) return socket >= 0 ? std::optional(std::string()) : std::nullopt;
    // A caller that only receives still moves unsent bytes on this way. If this closes the socket,
    // recv fails below and the call returns no value.
    if (!waiting.empty()) Send({});
    std::string data(mostRead, '\0');
    ssize_t size = recv(socket, data.data(), data.size(), 0);
    if (size > 0) {
        data.resize(size_t(size));
        return data;
    }
    // An empty text means nothing has come yet. A size of 0 means that the other end has finished
    // sending, and leads on to Close.
    if (size < 0 && (errno == EAGAIN || errno == EINTR)) return std::string();
    Close();
    return {};
}

} // namespace lumora
