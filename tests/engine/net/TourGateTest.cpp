/*
 * Talks to TourGate as a browser talks to its proxy, and checks which servers it goes on to for a
 * given TourReach. GateClient sends plain text over one connection; PatientServer sends back its
 * name and what it was asked, so an answer shows who got which request. Both work on the test's
 * thread: a PatientServer moves only while a GateClient that was given it waits in Ask.
 */
#include "engine/net/TourGate.h"

#include "engine/base/Texts.h"
#include "engine/net/Http.h"
#include "engine/net/TcpSocket.h"
#include "support/Await.h"
#include "support/NetworkWithProxy.h"
#include "support/WebServer.h"

#include <fmt/format.h>

namespace lumora {

namespace {

/// A server that keeps its connections open, and answers with what it was asked: "b GET /path BODY."
class PatientServer {
public:
    explicit PatientServer(std::string name) : name(std::move(name)) { listener.Listen(0); }
    std::string Server() const { return fmt::format("127.0.0.1:{}", listener.Port()); }
    // Takes at most one new connection per call, then answers those whose request is complete. A
    // request may come in pieces, which are gathered over several calls.
    void Step() {
        if (auto connection = listener.Accept()) connections.emplace_back(std::move(connection), "");
        for (auto& [connection, asked] : connections) {
            asked += connection->Receive().value_or("");
            // Content-Length is not read: a POST counts as complete at a full stop and other
            // requests at the empty line. The body of a POST must therefore end with a full stop.
            if (!asked.ends_with(asked.starts_with("POST") ? "." : "\r\n\r\n")) continue;
            std::string body = fmt::format("{} {} {}", name, asked.substr(0, asked.find(" HTTP")),
                                           asked.substr(asked.find("\r\n\r\n") + 4));
            // GateClient::Send reads up to this full stop and would wait in vain without it.
            if (!body.ends_with('.')) body += '.';
            connection->Send(fmt::format("HTTP/1.1 200 OK\r\nContent-Length: {}\r\n\r\n{}", body.size(), body));
            // Empties the text, so that the next request over the same connection starts afresh.
            lastHead = std::exchange(asked, {});
        }
    }
    // Includes connections that have ended, as none is taken out of the list.
    size_t CountConnections() const { return connections.size(); }
    std::string lastHead;

private:
    std::string name;
    TcpSocket listener;
    std::vector<std::pair<std::unique_ptr<TcpSocket>, std::string>> connections;
};

/// A client that asks the gate for several things over one connection, as browsers do.
class GateClient {
public:
    explicit GateClient(const TourReach& reach, std::vector<PatientServer*> servers = {})
        : servers(std::move(servers)) {
        std::string gate = TourGate::AddressFor(reach);
        // The port stands after the last colon; the first may belong to the scheme. If it cannot
        // be read, port 0 is used.
        connection.Connect("127.0.0.1", ReadInteger(gate.substr(gate.rfind(':') + 1)).value_or(0));
    }
    /// Everything that has come when `end` has, or when the connection has ended.
    std::string Ask(const std::string& request, std::string_view end) {
        connection.Send(request);
        std::string heard;
        EXPECT_TRUE(RunUntil([&] {
            for (auto* server : servers) server->Step();
            auto part = connection.Receive();
            heard += part.value_or("");
            // An empty part means only that nothing has come yet; no part at all means that the
            // connection has ended.
            return !part || heard.ends_with(end);
        }));
        return heard;
    }
    /// The body of the answer.
    std::string Send(const std::string& method, const std::string& address, const std::string& body = {}) {
        std::string length = body.empty() ? "" : fmt::format("Content-Length: {}\r\n", body.size());
        std::string answer = Ask(
            fmt::format("{} {} HTTP/1.1\r\nProxy-Connection: keep-alive\r\n{}\r\n{}", method, address, length, body),
            ".");
        // Without an empty line in the answer, find gives npos and the result is empty. This holds
        // for an empty answer too: 0 - 4 wraps around, and adding 4 leads back to 0.
        return answer.substr(std::min(answer.find("\r\n\r\n"), answer.size() - 4) + 4);
    }

private:
    TcpSocket connection;
    std::vector<PatientServer*> servers;
};

struct TourGateTest : testing::Test {
    // Runs before home is destroyed, as members go after the body of the destructor.
    ~TourGateTest() override { Http::Shutdown(); }
    WebServer home;
};

} // namespace

TEST_F(TourGateTest, OneConnectionAsksSeveralServersInTurn) {
    PatientServer a("a"), b("b");
    GateClient client(TourReach::From("127.0.0.1"), {&a, &b});
    std::string upload = std::string(200'000, 'x') + ".";
    // The address inside the query must reach the server untouched.
    EXPECT_EQ(client.Send("GET", "http://" + a.Server() + "/1?b=http://c/"), "a GET /1?b=http://c/ .");
    EXPECT_EQ(client.Send("POST", "http://" + a.Server() + "/2", upload), "a POST /2 " + upload);
    EXPECT_EQ(client.Send("GET", "http://" + b.Server()), "b GET / .");
    EXPECT_EQ(client.Send("POST", "http://" + b.Server() + "/3", upload), "b POST /3 " + upload);
    // Headers for the gate itself, such as Proxy-Connection, are not passed on.
    EXPECT_EQ(b.lastHead.find("Proxy"), std::string::npos);
    // After CONNECT the connection is a tunnel to that server, so the next request names the path
    // alone.
    EXPECT_EQ(client.Ask(fmt::format("CONNECT {} HTTP/1.1\r\n\r\n", a.Server()), "\r\n\r\n"),
              "HTTP/1.1 200 OK\r\n\r\n");
    EXPECT_EQ(client.Send("GET", "/4"), "a GET /4 .");
    // Requests /1 and /2 share one connection, and the tunnel has its own.
    EXPECT_EQ(a.CountConnections(), 2u);
    EXPECT_EQ(b.CountConnections(), 1u);
}

TEST_F(TourGateTest, RefusesTheViewersHomeUnderEveryNameAndSaysWhy) {
    std::string port = home.Address("").substr(home.Address("").rfind(':'));
    // Different ways to write this machine's address: 2130706433 is 127 * 2^24 + 1, and what
    // stands before an @ is not part of the host.
    for (std::string host : {"127.0.0.1", "localhost", "127.1", "0x7f.0.0.1", "2130706433", "0.0.0.0", "[::1]",
                             "[::ffff:127.0.0.1]", "a@127.0.0.1"}) {
        std::string server = host + port;
        // A plain request is refused by closing the connection without an answer, a CONNECT with
        // the status 502.
        EXPECT_EQ(GateClient(TourReach()).Ask(fmt::format("GET http://{}/ HTTP/1.1\r\n\r\n", server), "\r\n\r\n"), "");
        EXPECT_TRUE(GateClient(TourReach())
                        .Ask(fmt::format("CONNECT {} HTTP/1.1\r\n\r\n", server), "\r\n\r\n")
                        .starts_with("HTTP/1.1 502"));
    }
    // The failure is kept for the server, whatever the path and the letter case; it comes from the
    // round with "localhost".
    EXPECT_EQ(TourGate::LastFailureWith("http://LOCALHOST" + port + "/a").kind, Failure::Kind::OwnNetwork);
    GateClient(TourReach()).Ask("CONNECT none.invalid:443 HTTP/1.1\r\n\r\n", "\r\n\r\n");
    // Port 443 is what https means when no port is given, so both name the same server.
    EXPECT_EQ(TourGate::LastFailureWith("https://none.invalid/a").kind, Failure::Kind::ServerUnknown);
    EXPECT_TRUE(home.Requests().empty());
}

TEST_F(TourGateTest, OnTheWayToAServerOnTheInternetATourOnTheDiskHasALimit) {
    // The tour lies on the disk, so a relative name such as "film.mp4" stays there.
    auto limits = [](const std::string& address) {
        return TourGate::LimitsBehind(Address::OfTour("file:///tours/one/").Named(address));
    };
    for (auto address : {"http://11.0.0.1/a", "https://[2600::1]/", "http://none.invalid:8080/"})
        EXPECT_EQ(limits(address), TourReach()) << address;
    for (auto address : {"http://192.168.0.1:80/a", "https://localhost/", "http://a.localhost:1/", "film.mp4"})
        EXPECT_EQ(limits(address), TourReach::OfDisk()) << address;
    NetworkWithProxy network("http://127.0.0.1:1", "localhost");
    EXPECT_EQ(limits("http://tours.example/"), TourReach());
    EXPECT_EQ(limits("http://192.168.0.1/"), TourReach::OfDisk());
    // The limit is for tours; an address of the program keeps the program's reach.
    EXPECT_EQ(TourGate::LimitsBehind(Address::OfProgram("http://11.0.0.1/")), TourReach::OfProgram());
}

TEST_F(TourGateTest, GoesOnThroughTheNetworksProxyAndChecksWhatGoesPastIt) {
    WebServer proxy;
    proxy.Handle([](auto& request) { return WebServer::Answer{.body = "by proxy " + request.target + "."}; });
    // The credentials are put into the proxy's address, and the gate must turn them into the
    // header checked below.
    NetworkWithProxy network(Replace(proxy.Address("/"), "//", "//anna:ge%40heim@"), "localhost .home");
    auto get = [](const std::string& address, const TourReach& reach = {}) {
        return GateClient(reach).Send("GET", address);
    };
    EXPECT_EQ(get("http://tours.invalid/a"), "by proxy http://tours.invalid:80/a.");
    EXPECT_EQ(proxy.Requests().back().Header("Proxy-Authorization"), "Basic YW5uYTpnZUBoZWlt");
    for (std::string own : {home.Address("/"), Replace(home.Address("/"), "127.0.0.1", "localhost"),
                            std::string("http://192.168.0.1/"), std::string("http://printer.home/")})
        EXPECT_EQ(get(own), "") << own;
    // The same address that was just refused is allowed for a tour that came from there.
    EXPECT_EQ(get("http://192.168.0.1/", TourReach::From("192.168.0.1")), "by proxy http://192.168.0.1:80/.");
    // The two that were answered; the refused ones have not even been asked of the proxy.
    EXPECT_EQ(proxy.Requests().size(), 2u);
    EXPECT_TRUE(home.Requests().empty());
}

} // namespace lumora
