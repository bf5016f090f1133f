#include "engine/net/TourGate.h"

#include "engine/base/Log.h"
#include "engine/base/Texts.h"
#include "engine/net/TourReach.h"

#include <arpa/inet.h>
#include <fmt/format.h>
#include <netdb.h>
#include <netinet/in.h>
#include <netinet/tcp.h>
#include <optional>
#include <poll.h>
#include <sys/socket.h>
#include <thread>
#include <unistd.h>

namespace lumora {

namespace {

struct Socket {
    int number;
    explicit Socket(int number) : number(number) {}
    Socket(const Socket&) = delete;
    ~Socket() {
        if (number >= 0) close(number);
    }
};

bool SendAll(int to, std::string_view data) {
    while (!data.empty()) {
        ssize_t sent = send(to, data.data(), data.size(), MSG_NOSIGNAL);
        if (sent <= 0) return false;
        data.remove_prefix(size_t(sent));
    }
    return true;
}

/// Everything up to the empty line behind the headers, and what has come with it.
std::optional<std::string> ReceiveHead(int from) {
    constexpr size_t longest = 1 << 16;
    std::string head;
    char part[4096];
    while (head.find("\r\n\r\n") == head.npos) {
        ssize_t count = recv(from, part, sizeof part, 0);
        if (count <= 0 || head.size() > longest) return {};
        head.append(part, size_t(count));
    }
    return head;
}

/// The server that a request names, and the request as that server wants it.
struct Order {
    std::string host, port, request;
    bool tunnel = false;
};

std::optional<Order> ReadOrder(const std::string& head) {
    size_t first = head.find(' '), second = first == head.npos ? first : head.find(' ', first + 1);
    if (second == head.npos) return {};
    std::string target = head.substr(first + 1, second - first - 1), path;
    Order order{.port = "80", .tunnel = head.starts_with("CONNECT ")};
    if (!order.tunnel) {
        constexpr std::string_view scheme = "http://";
        if (!StartsWithIgnoringCase(target, scheme)) return {};
        size_t end = std::min(target.find_first_of("/?", scheme.size()), target.size());
        path = target.substr(end);
        if (!path.starts_with('/')) path.insert(0, "/");
        target = target.substr(scheme.size(), end - scheme.size());
        order.request = head.substr(0, first + 1) + path + head.substr(second);
    }
    target.erase(0, target.rfind('@') + 1);
    size_t colon = target.rfind(':');
    if (colon != target.npos && target.find(']', colon) == target.npos) {
        order.port = target.substr(colon + 1);
        target.resize(colon);
    }
    order.host = target.starts_with('[') && target.ends_with(']') ? target.substr(1, target.size() - 2) : target;
    return order;
}

/// Makes the system end a connection that is dead because this machine has changed its network: a film's player then
/// asks for the rest on a new one. Without this, nothing would tell, as the player only receives.
void EndWhenCutOff(int socket) {
    auto set = [socket](int level, int option, int value) { setsockopt(socket, level, option, &value, sizeof value); };
    set(SOL_SOCKET, SO_KEEPALIVE, 1);
    // Seconds of silence until the system asks whether the other end is there, and from one question to the next.
    set(IPPROTO_TCP, TCP_KEEPIDLE, 5);
    set(IPPROTO_TCP, TCP_KEEPINTVL, 2);
    set(IPPROTO_TCP, TCP_USER_TIMEOUT, 10'000);
}

/// Connects with the first machine behind the name that answers and may be asked.
int ConnectWith(const Order& order, const TourReach& reach) {
    addrinfo wanted{.ai_socktype = SOCK_STREAM}, *found = nullptr;
    if (getaddrinfo(order.host.c_str(), order.port.c_str(), &wanted, &found) != 0) return -1;
    int connected = -1;
    for (addrinfo* entry = found; entry && connected < 0; entry = entry->ai_next) {
        if (!reach.Allows(entry->ai_addr)) continue;
        connected = socket(entry->ai_family, SOCK_STREAM | SOCK_CLOEXEC, 0);
        EndWhenCutOff(connected);
        if (connected >= 0 && connect(connected, entry->ai_addr, entry->ai_addrlen) != 0)
            close(std::exchange(connected, -1));
    }
    freeaddrinfo(found);
    return connected;
}

/// Hands on what comes from either end until one has closed.
void Relay(int client, int server) {
    char part[1 << 16];
    pollfd ends[] = {{client, POLLIN, 0}, {server, POLLIN, 0}};
    while (poll(ends, 2, -1) > 0)
        for (int i = 0; i < 2; i++) {
            if (!ends[i].revents) continue;
            ssize_t count = recv(ends[i].fd, part, sizeof part, 0);
            if (count <= 0 || !SendAll(ends[1 - i].fd, {part, size_t(count)})) return;
        }
}

void Serve(int number) {
    Socket client(number);
    auto head = ReceiveHead(client.number);
    auto order = head ? ReadOrder(*head) : std::nullopt;
    if (!order) return;
    Socket server(ConnectWith(*order, TourReach::Current()));
    if (server.number < 0) {
        SendAll(client.number, "HTTP/1.1 403 Forbidden\r\nContent-Length: 0\r\nConnection: close\r\n\r\n");
        return;
    }
    bool begun =
        order->tunnel ? SendAll(client.number, "HTTP/1.1 200 OK\r\n\r\n") : SendAll(server.number, order->request);
    if (begun) Relay(client.number, server.number);
}

std::string Open() {
    int listening = socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0);
    sockaddr_in own{.sin_family = AF_INET, .sin_addr = {htonl(INADDR_LOOPBACK)}};
    socklen_t size = sizeof own;
    auto* address = reinterpret_cast<sockaddr*>(&own);
    if (listening < 0 || bind(listening, address, size) != 0 || listen(listening, 16) != 0 ||
        getsockname(listening, address, &size) != 0) {
        Log::Error("[TourGate] No port can be opened: films and sounds from the web stay away");
        if (listening >= 0) close(listening);
        return {};
    }
    // These threads wait for servers, so nobody waits for them when the program ends.
    std::thread([listening] {
        for (int client; (client = accept4(listening, nullptr, nullptr, SOCK_CLOEXEC)) >= 0;)
            std::thread(Serve, client).detach();
    }).detach();
    return fmt::format("http://127.0.0.1:{}", ntohs(own.sin_port));
}

} // namespace

std::string TourGate::Address() {
    static const std::string address = Open();
    return address;
}

} // namespace lumora
