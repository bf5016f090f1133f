#include "engine/net/TourGate.h"

#include "engine/base/Digests.h"
#include "engine/base/Log.h"
#include "engine/base/Texts.h"
#include "engine/net/Http.h"
#include "engine/net/NetworkProxy.h"

#include <curl/curl.h>
#include <fcntl.h>
#include <fmt/format.h>
#include <netinet/in.h>
#include <netinet/tcp.h>
#include <poll.h>
#include <sys/socket.h>
#include <unistd.h>

#include <map>
#include <memory>
#include <mutex>
#include <optional>
#include <thread>
#include <tuple>
#include <utility>

namespace lumora {

namespace {

using enum Failure::Kind;

struct Socket {
    int number;
    explicit Socket(int number) : number(number) {}
    Socket(const Socket&) = delete;
    ~Socket() { Set(-1); }
    void Set(int other) {
        if (number >= 0) close(number);
        number = other;
    }
};

/// "host:port"
std::string HostAndPortOf(std::string_view address) {
    std::string plain = LowerAscii(WithoutCredentials(address));
    size_t start = plain.find("://") + 3;
    std::string server = plain.substr(start, plain.find_first_of("/?#", start) - start);
    if (server.find(':') == server.npos || server.ends_with(']')) server += plain.starts_with("https") ? ":443" : ":80";
    return server;
}

std::string PlainHostOf(std::string_view server) {
    std::string_view host = server.substr(0, server.rfind(':'));
    return std::string(host.starts_with('[') && host.ends_with(']') ? host.substr(1, host.size() - 2) : host);
}

// What a client asks for.

constexpr uint64_t endless = UINT64_MAX;

struct Order {
    /// "host:port"
    std::string server;
    /// The request's head, with its address as a proxy wants it, and as the server itself wants it.
    std::string forProxy, forServer;
    /// From now on the client and the server speak for themselves.
    bool isTunnel = false;
    /// How many bytes follow the head.
    uint64_t length = isTunnel ? endless : 0;

    std::string Host() const { return PlainHostOf(server); }
};

/// Takes everything up to the empty line behind the headers; `received` keeps what has come with it.
std::optional<std::string> ReceiveHead(int client, std::string& received) {
    constexpr size_t longest = 1 << 16;
    char part[4096];
    size_t end = 0;
    while ((end = received.find("\r\n\r\n")) == received.npos) {
        ssize_t count = recv(client, part, sizeof part, 0);
        if (count <= 0 || received.size() > longest) return {};
        received.append(part, size_t(count));
    }
    std::string head = received.substr(0, end + 2);
    received.erase(0, end + 4);
    return head;
}

/// Reads the headers that say where the request ends; those for the proxy alone stay here. False for a request whose
/// end can't be told.
bool ReadHeaders(std::string_view lines, Order& order, std::string& kept) {
    for (auto& line : Split(lines, "\r\n")) {
        if (StartsWithIgnoringCase(line, "Transfer-Encoding:")) return false;
        constexpr std::string_view length = "Content-Length:";
        if (StartsWithIgnoringCase(line, length)) {
            auto bytes = ReadInteger(std::string_view(line).substr(length.size()));
            if (!bytes || *bytes < 0) return false;
            order.length = uint64_t(*bytes);
        }
        if (!line.empty() && !StartsWithIgnoringCase(line, "Proxy-")) kept += line + "\r\n";
    }
    return true;
}

std::optional<Order> ReadOrder(const std::string& head) {
    size_t lineEnd = head.find("\r\n") + 2;
    auto words = Split(std::string_view(head).substr(0, lineEnd), " ");
    if (words.size() != 3) return {};
    Order order{.isTunnel = words[0] == "CONNECT"};
    std::string headers;
    if (!ReadHeaders(std::string_view(head).substr(lineEnd), order, headers)) return {};
    std::string path = "/";
    order.server = words[1];
    if (!order.isTunnel) {
        constexpr std::string_view scheme = "http://";
        if (!StartsWithIgnoringCase(words[1], scheme)) return {};
        size_t end = std::min(words[1].find_first_of("/?", scheme.size()), words[1].size());
        path = words[1].substr(end);
        if (!path.starts_with('/')) path.insert(0, "/");
        order.server = words[1].substr(scheme.size(), end - scheme.size());
    }
    order.server.erase(0, order.server.rfind('@') + 1);
    size_t colon = order.server.rfind(':');
    if (colon == order.server.npos || order.server.ends_with(']')) order.server += ":80";
    order.forProxy = fmt::format("{} http://{}{} {}{}", words[0], order.server, path, words[2], headers);
    order.forServer = fmt::format("{} {} {}{}\r\n", words[0], path, words[2], headers);
    return order;
}

// The way to the server.

/// With whom an order is carried out, and what is said there first.
struct Route {
    /// "host:port", and the proxy that connects us with it; empty: we do it ourselves.
    std::string server, proxy, first;
    TourReach reach;

    bool EndsWhere(const Route& other) const {
        return std::tie(server, proxy, reach) == std::tie(other.server, other.proxy, other.reach);
    }
};

/// The network's own proxy is free to all, and what is asked of it is checked by the name.
Route RouteOf(const Order& order, const TourReach& reach) {
    if (!Http::MayReach("http://" + order.server)) throw Failed(InternetOff);
    std::string proxy = NetworkProxy::For(order.isTunnel ? "https" : "http", order.Host());
    std::string first = order.isTunnel ? std::string() : order.forServer;
    if (proxy.empty()) return {order.server, {}, first, reach};
    if (!reach.Allows(order.Host())) throw Failed(OwnNetwork);
    if (proxy.starts_with("https://")) throw Failed(ServerUnreachable, "the network's proxy wants a secure connection");
    if (order.isTunnel || proxy.starts_with("socks")) return {order.server, proxy, first, TourReach::OfProgram()};
    // Many proxies open tunnels to secure servers alone.
    proxy.erase(0, proxy.find("://") == proxy.npos ? 0 : proxy.find("://") + 3);
    proxy.resize(std::min(proxy.find('/'), proxy.size()));
    size_t login = proxy.rfind('@');
    first = order.forProxy;
    if (login != proxy.npos)
        first += fmt::format("Proxy-Authorization: Basic {}\r\n", ToBase64(UnescapeUrl(proxy.substr(0, login))));
    proxy.erase(0, login + 1);
    if (proxy.rfind(':') == proxy.npos) proxy += ":1080"; // as curl does
    return {proxy, {}, first + "\r\n", TourReach::OfProgram()};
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

/// Returns a socket. Curl tries all machines behind a name side by side, and knows how proxies are asked.
int ConnectBy(const Route& route) {
    struct Limits {
        const TourReach& reach;
        bool forbidden = false;
    } limits{route.reach};
    std::unique_ptr<CURL, decltype(&curl_easy_cleanup)> curl(curl_easy_init(), curl_easy_cleanup);
    auto set = [&curl](CURLoption option, auto value) { curl_easy_setopt(curl.get(), option, value); };
    set(CURLOPT_URL, ("http://" + route.server).c_str());
    set(CURLOPT_CONNECT_ONLY, 1L);
    set(CURLOPT_PROXY, route.proxy.c_str());
    set(CURLOPT_NOPROXY, "");
    set(CURLOPT_HTTPPROXYTUNNEL, 1L);
    set(CURLOPT_CONNECTTIMEOUT, 20L);
    set(CURLOPT_NOSIGNAL, 1L);
    using Open = curl_socket_t (*)(Limits*, curlsocktype, curl_sockaddr*);
    set(CURLOPT_OPENSOCKETFUNCTION, Open([](Limits* limits, curlsocktype, curl_sockaddr* machine) -> curl_socket_t {
            if (!limits->reach.Allows(&machine->addr)) return limits->forbidden = true, CURL_SOCKET_BAD;
            int opened = socket(machine->family, machine->socktype | SOCK_CLOEXEC, machine->protocol);
            EndWhenCutOff(opened);
            return opened;
        }));
    set(CURLOPT_OPENSOCKETDATA, &limits);
    CURLcode result = curl_easy_perform(curl.get());
    curl_socket_t opened = CURL_SOCKET_BAD;
    if (result == CURLE_OK) curl_easy_getinfo(curl.get(), CURLINFO_ACTIVESOCKET, &opened);
    if (opened != CURL_SOCKET_BAD) return fcntl(opened, F_DUPFD_CLOEXEC, 0); // curl closes its own
    if (limits.forbidden) throw Failed(OwnNetwork);
    throw Failed(result == CURLE_COULDNT_RESOLVE_HOST ? ServerUnknown
                 : result == CURLE_OPERATION_TIMEDOUT ? ServerSilent
                                                      : ServerUnreachable,
                 curl_easy_strerror(result));
}

// Handing on.

/// What goes from one end to the other. More is taken only when all before it has arrived, so that a slow reader slows
/// its sender down.
class Flow {
public:
    /// Begins with `first`, and then takes so many bytes from its source.
    Flow(int from, int to, std::string first, uint64_t left) : from(from), to(to), part(std::move(first)), left(left) {}

    bool IsOver() const { return part.empty() && left == 0; }
    pollfd Awaited() const { return part.empty() ? pollfd{from, POLLIN, 0} : pollfd{to, POLLOUT, 0}; }
    /// False when an end has closed.
    bool GoOn() {
        if (part.empty()) {
            part.resize(std::min<uint64_t>(left, 1 << 16));
            ssize_t count = recv(from, part.data(), part.size(), MSG_DONTWAIT);
            part.resize(size_t(std::max<ssize_t>(count, 0)));
            if (count <= 0) return count < 0 && IsForNow();
            if (left != endless) left -= uint64_t(count);
        }
        ssize_t count = send(to, part.data() + sent, part.size() - sent, MSG_DONTWAIT | MSG_NOSIGNAL);
        if (count < 0) return IsForNow();
        sent += size_t(count);
        if (sent == part.size()) part.clear(), sent = 0;
        return true;
    }

private:
    static bool IsForNow() { return errno == EAGAIN || errno == EINTR; }

    int from, to;
    std::string part;
    size_t sent = 0;
    uint64_t left;
};

/// True when the client begins another request, and false when either end has closed. A client has the whole answer
/// before it asks for more.
bool Relay(Flow toServer, Flow toClient) {
    while (true) {
        pollfd ends[] = {toServer.Awaited(), toClient.Awaited()};
        if (poll(ends, 2, -1) < 0) continue;
        if (ends[1].revents && !toClient.GoOn()) return false;
        if (ends[0].revents && toServer.IsOver()) return true;
        if (ends[0].revents && !toServer.GoOn()) return false;
    }
}

/// The latest failure with each server. Never destroyed, as threads may still serve while the program ends.
struct Failures {
    std::mutex mutex;
    std::map<std::string, Failure> byServer;

    static Failures& Get() {
        static auto* instance = new Failures;
        return *instance;
    }
    void Note(const std::string& server, const Failure& failure) {
        constexpr size_t most = 100;
        std::lock_guard lock(mutex);
        if (byServer.size() > most) byServer.clear();
        byServer[LowerAscii(server)] = failure;
    }
};

/// A client may use its connection for several requests, also with different servers.
void Serve(int number, const TourReach& reach) {
    Socket client(number), server(-1);
    Route present;
    std::string received;
    while (auto head = ReceiveHead(client.number, received)) {
        auto order = ReadOrder(*head);
        if (!order) return;
        try {
            Route route = RouteOf(*order, reach);
            if (server.number < 0 || !route.EndsWhere(present)) server.Set(ConnectBy(route));
            present = std::move(route);
        } catch (const Failed& error) {
            Failures::Get().Note(order->server, error.failure);
            // The browser would show an answer to a plain request as a page. It reports one that does not come.
            constexpr std::string_view refusal = "HTTP/1.1 502 Bad Gateway\r\nContent-Length: 0\r\n\r\n";
            if (order->isTunnel) send(client.number, refusal.data(), refusal.size(), MSG_NOSIGNAL);
            return;
        }
        Failures::Get().Note(order->server, {});
        std::string body = received.substr(0, order->length),
                    welcome = order->isTunnel ? "HTTP/1.1 200 OK\r\n\r\n" : "";
        received.erase(0, body.size());
        uint64_t left = order->length == endless ? endless : order->length - body.size();
        if (!Relay({client.number, server.number, present.first + body, left},
                   {server.number, client.number, welcome, endless}))
            return;
    }
}

std::string Open(const TourReach& reach) {
    int listening = socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0);
    sockaddr_in own{.sin_family = AF_INET, .sin_addr = {htonl(INADDR_LOOPBACK)}};
    socklen_t size = sizeof own;
    auto* address = reinterpret_cast<sockaddr*>(&own);
    if (listening < 0 || bind(listening, address, size) != 0 || listen(listening, SOMAXCONN) != 0 ||
        getsockname(listening, address, &size) != 0) {
        Log::Error("[TourGate] No port can be opened: films, sounds and pages from the web stay away");
        if (listening >= 0) close(listening);
        return {};
    }
    // These threads wait for servers, so nobody waits for them when the program ends.
    std::thread([listening, reach] {
        while (true) {
            int client = accept4(listening, nullptr, nullptr, SOCK_CLOEXEC), on = 1;
            setsockopt(client, IPPROTO_TCP, TCP_NODELAY, &on, sizeof on);
            if (client >= 0)
                std::thread(Serve, client, reach).detach();
            else // too many files are open
                std::this_thread::sleep_for(std::chrono::milliseconds(100));
        }
    }).detach();
    return fmt::format("http://127.0.0.1:{}", ntohs(own.sin_port));
}

} // namespace

TourReach TourGate::LimitsBehind(const Address& address) {
    bool isUndecided = address.Reach() == TourReach::OfDisk() && address.OnWeb();
    if (!isUndecided || !Http::MayReach(address.Text())) return address.Reach();
    std::string host = PlainHostOf(HostAndPortOf(address.Text()));
    // Where the network has a proxy, that alone knows the machine behind a name.
    bool isBehindProxy = !NetworkProxy::For(address.Text().starts_with("https:") ? "https" : "http", host).empty();
    bool isOnInternet = isBehindProxy ? TourReach().Allows(host) : TourReach::IsOnInternet(host);
    return isOnInternet ? TourReach() : address.Reach();
}

std::string TourGate::AddressFor(const TourReach& reach) {
    static std::mutex mutex;
    static std::map<TourReach, std::string> gates;
    std::lock_guard lock(mutex);
    std::string& address = gates[reach];
    if (address.empty()) address = Open(reach);
    return address;
}

Failure TourGate::LastFailureWith(std::string_view address) {
    std::lock_guard lock(Failures::Get().mutex);
    return Failures::Get().byServer[HostAndPortOf(address)];
}

} // namespace lumora
