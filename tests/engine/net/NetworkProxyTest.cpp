/*
 * Checks that NetworkProxy::For and a real request agree on whether a host is reached through the
 * proxy. The proxy runs in the test and answers with a fixed text, so the body tells which way a
 * request went.
 */
#include "engine/net/Http.h"
#include "support/Await.h"
#include "support/NetworkWithProxy.h"
#include "support/WebServer.h"

namespace lumora {

/// Requests leave through curl, which reads the exceptions by itself: it must come to the same result.
TEST(NetworkProxy, IsAskedForAllButTheExceptionsByUsAsByCurl) {
    WebServer proxy;
    proxy.Handle([](auto&) { return WebServer::Answer{.body = "by proxy"}; });
    struct Case {
        const char *exceptions, *host;
        bool isProxied;
    };
    // A /13 fixes the first five bits of the second number: 127.0 to 127.7 are inside, 127.8 is
    // not.
    for (auto& [exceptions, host, isProxied] : std::initializer_list<Case>{
             {"", "127.0.0.1", true},
             {"*", "127.0.0.1", false},
             {"a.invalid, *", "b.invalid", true},
             {"localhost,127.0.0.1", "127.0.0.1", false},
             {"localhost,127.0.0.1", "127.0.0.2", true},
             {"127", "127.0.0.1", true},
             {"127.0.0.0/8", "127.9.9.9", false},
             {"127.0.0.0/13", "127.7.9.9", false},
             {"127.0.0.0/13", "127.8.9.9", true},
             {"::1", "[::1]", false},
             {"tours.invalid", "tours.invalid", false},
             {"tours.invalid", "a.Tours.invalid", false},
             {"tours.invalid", "mytours.invalid", true},
             {"b.invalid .tours.invalid", "tours.invalid", false},
             {"b.invalid .tours.invalid", "a.tours.invalid.", false},
             {"*.tours.invalid", "a.tours.invalid", true},
         }) {
        NetworkWithProxy network(proxy.Address(""), exceptions);
        // An address needs brackets around an IPv6 host, but the host itself is without them:
        // "[::1]" becomes "::1".
        std::string plain = host[0] == '[' ? std::string(host).substr(1, std::strlen(host) - 2) : host;
        EXPECT_EQ(!NetworkProxy::For("http", plain).empty(), isProxied) << exceptions << " | " << host;
        // Nothing is expected to listen on port 1, so a request that goes past the proxy fails and
        // has no such body.
        auto answer = Await(Http::Get(Address::OfProgram(fmt::format("http://{}:1/", host))));
        EXPECT_EQ(answer.body == "by proxy", isProxied) << exceptions << " | " << host;
    }
    Http::Shutdown();
}

} // namespace lumora
