/*
 * Checks that a request takes its user agent from the edition's settings when it is sent, not when
 * Apply is called. A local server records the headers it receives.
 */
#include "foundation/storage/WebRequestConfig.h"

#include "engine/net/Http.h"
#include "support/Await.h"
#include "support/FreshDevice.h"
#include "support/WebServer.h"

namespace lumora {

TEST(WebRequestConfigTest, EachRequestNamesTheEditionsAgentOfThatMomentUnlessItHasItsOwn) {
    FreshDevice world;
    WebServer server;
    WebRequestConfig::Apply();
    for (auto* agent : {"First", "Second"}) {
        Customization::Get().appSettings.userAgent = agent;
        Await(Http::Get(Address::OfProgram(server.Address())));
    }
    // Written in lower case, since header names ignore case and the request's own agent must still
    // win.
    Await(Http::Send({.address = Address::OfProgram(server.Address()), .headers = {{"user-agent", "Own"}}}));
    // Removes the global hook so that later tests send plain requests.
    Http::SetPreparation({});

    std::vector<std::string> agents;
    for (auto& request : server.Requests()) agents.push_back(request.Header("User-Agent"));
    EXPECT_EQ(agents, (std::vector<std::string>{"First", "Second", "Own"}));
}

} // namespace lumora
