// A library that is preloaded into a program and records its network traffic: one line for each connection, datagram
// and name look-up, in the file that NETWORK_WITNESS names. Traffic within the machine is marked "local".

#include <arpa/inet.h>
#include <dlfcn.h>
#include <fcntl.h>
#include <netdb.h>
#include <netinet/in.h>
#include <sys/socket.h>
#include <unistd.h>

#include <cstdio>
#include <cstdlib>
#include <cstring>

namespace {

void Note(const char* what, const char* whom, bool local) {
    const char* file = std::getenv("NETWORK_WITNESS");
    if (!file) return;
    char line[512];
    int length = std::snprintf(line, sizeof line, "%s %s %s\n", local ? "local" : "OUT", what, whom);
    int output = open(file, O_WRONLY | O_CREAT | O_APPEND | O_CLOEXEC, 0600);
    if (output < 0 || write(output, line, size_t(length)) != length) std::abort();
    close(output);
}

void NoteAddress(const char* what, const sockaddr* address) {
    char text[INET6_ADDRSTRLEN] = "";
    if (!address) return;
    if (address->sa_family == AF_INET) {
        auto& place = reinterpret_cast<const sockaddr_in*>(address)->sin_addr;
        inet_ntop(AF_INET, &place, text, sizeof text);
        Note(what, text, ntohl(place.s_addr) >> 24 == 127);
    } else if (address->sa_family == AF_INET6) {
        auto& place = reinterpret_cast<const sockaddr_in6*>(address)->sin6_addr;
        inet_ntop(AF_INET6, &place, text, sizeof text);
        Note(what, text, IN6_IS_ADDR_LOOPBACK(&place));
    }
}

/// Connecting a datagram socket sends nothing, it only sets the route.
bool IsStream(int socket) {
    int type = 0;
    socklen_t size = sizeof type;
    return getsockopt(socket, SOL_SOCKET, SO_TYPE, &type, &size) == 0 && type == SOCK_STREAM;
}

void NoteDatagram(const char* what, int socket, const sockaddr* to) {
    sockaddr_storage peer{};
    socklen_t size = sizeof peer;
    if (IsStream(socket)) return;
    if (!to && getpeername(socket, reinterpret_cast<sockaddr*>(&peer), &size) == 0)
        to = reinterpret_cast<const sockaddr*>(&peer);
    NoteAddress(what, to);
}

template <class F> F Real(const char* name, F) { return reinterpret_cast<F>(dlsym(RTLD_NEXT, name)); }

} // namespace

extern "C" {

int connect(int socket, const sockaddr* address, socklen_t size) {
    if (IsStream(socket)) NoteAddress("connect", address);
    return Real("connect", connect)(socket, address, size);
}

ssize_t send(int socket, const void* data, size_t size, int flags) {
    NoteDatagram("send", socket, nullptr);
    return Real("send", send)(socket, data, size, flags);
}

ssize_t sendto(int socket, const void* data, size_t size, int flags, const sockaddr* to, socklen_t length) {
    NoteDatagram("sendto", socket, to);
    return Real("sendto", sendto)(socket, data, size, flags, to, length);
}

ssize_t sendmsg(int socket, const msghdr* message, int flags) {
    NoteDatagram("sendmsg", socket, static_cast<const sockaddr*>(message->msg_name));
    return Real("sendmsg", sendmsg)(socket, message, flags);
}

int getaddrinfo(const char* name, const char* service, const addrinfo* hints, addrinfo** found) {
    bool numeric = hints && (hints->ai_flags & AI_NUMERICHOST);
    if (name && !numeric) Note("name", name, std::strcmp(name, "localhost") == 0);
    return Real("getaddrinfo", getaddrinfo)(name, service, hints, found);
}
}
