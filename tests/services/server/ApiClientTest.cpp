/*
 * Posts to a server that checks signatures and times, and looks at how often the client asks and
 * what it reports. Post steps the world until the one answer is there. The learned clock offset
 * and the edition's key and name are shared state that decides whether a request goes out and is
 * accepted.
 */
#include "services/server/ApiClient.h"

#include "services/ServedEdition.h"
#include "services/server/ApiConfig.h"

namespace lumora {
namespace {

struct ApiClientTest : ServedEdition {
    ApiResponse Post(const std::string& path, std::string body = "{}") {
        auto answer = ApiClient::Post(server.Address(path), std::move(body));
        EXPECT_TRUE(world.StepUntil([&] { return answer.Ready(); }));
        return answer.Take();
    }
};

TEST_F(ApiClientTest, AStrictServerTakesWhatIsSignedWhateverTheDevicesClockSays) {
    server.Answer("/a.php?x=1", {.body = "yes", .status = 201});
    EXPECT_EQ(Post("/a.php?x=1", R"({"text": "Ä"})").body, "yes");
    EXPECT_TRUE(server.Refusals().empty());

    // The server's clock is five hours behind. The first request is refused once, the client takes
    // over an offset of about -18000 seconds and repeats it, so the caller sees only the success.
    server.SetAhead(std::chrono::hours(-5));
    ApiResponse answer = Post("/a.php?x=1");
    EXPECT_TRUE(answer.success && answer.statusCode == 200);
    EXPECT_EQ(server.Refusals().size(), 1u);
    EXPECT_NEAR(double(ApiConfig::ClockSkewOffset()), -5 * 3600, 1);
    EXPECT_TRUE(Post("/a.php?x=1").success);
    EXPECT_EQ(server.Refusals().size(), 1u) << "what was learned is kept";
}

TEST_F(ApiClientTest, EveryCallHasOneAnswer) {
    auto skewed = [](int64_t time) {
        return WebServer::Answer{.body = Json{{"reason", "clock_skew"}, {"server_time", time}}.dump(), .status = 401};
    };
    server.Plain().Serve("/always", skewed(1'800'000'000));
    server.Plain().Serve("/never", skewed(0));
    auto asked = [&] { return server.Plain().Requests().size(); };
    // The refusal repeats although the time was corrected, so the client gives up after one retry:
    // two requests. A server time of 0 is no usable time and brings no retry: three in all.
    EXPECT_EQ(Post("/always").statusCode, 401);
    EXPECT_EQ(asked(), 2u);
    EXPECT_EQ(Post("/never").statusCode, 401);
    EXPECT_EQ(asked(), 3u);

    // This key has the right length of 64, so only the letter g is wrong. The unchanged count
    // below shows that a bad key or name is reported without a request.
    edition.apiKey = "0g" + std::string(62, '0');
    EXPECT_EQ(Post("/a").error, "AppSettings.apiKey contains non-hex characters");
    edition.apiKey = std::string(63, '0');
    EXPECT_EQ(Post("/a").error, "AppSettings.apiKey is 63 hex chars, expected 64");
    edition.apiKey = EditionServer::key;
    edition.appName = "!";
    EXPECT_EQ(Post("/a").statusCode, 0);
    EXPECT_EQ(asked(), 3u);
}

} // namespace
} // namespace lumora
