#include "content/InternetManager.h"

#include "engine/net/Http.h"
#include "foundation/ports/Dialogs.h"
#include "foundation/ports/StateManager.h"
#include "foundation/storage/WebRequestConfig.h"
#include "state/tour/TourState.h"
#include "support/Await.h"
#include "support/FreshDevice.h"
#include "support/WebServer.h"

using namespace lumora;

class Internet : public testing::Test, public Dialogs {
protected:
    Internet() { PlugIn(); }
    void Start() {
        Object::Create("InternetManager").Add<InternetManager>([this] { return route; });
    }
    void ShowDialog(std::string_view name, std::optional<std::string>, std::optional<std::string>, float) override {
        dialog = name;
    }
    void CloseDialog(std::string_view) override { dialog.clear(); }

    FreshDevice world;
    AppSettings& settings = Customization::Get().appSettings;
    std::string route = "10.0.0.2", dialog;
};

TEST_F(Internet, OnlyWhoNeedsItIsToldThatItIsGone) {
    int returns = 0;
    Subscription listening = InternetManager::onInternetAvailable.Add([&] { returns++; });
    Start();
    route.clear();
    for (auto tour : {"file:///tour/pano.xml", "http://192.168.1.4/pano.xml", "http://localhost:80/pano.xml"}) {
        TourState::SetTour(Address::OfTour(tour));
        world.Run(10);
        EXPECT_EQ(dialog, "") << tour;
    }
    // A museum's own server may have a name that only its network knows.
    TourState::SetTour(Address::OfTour("http://tours.museum/pano.xml").AnsweredBy("192.168.1.4"));
    world.Run(10);
    EXPECT_EQ(dialog, "");
    EXPECT_FALSE(InternetManager::IsOutOfReach("http://tours.museum/missing.png")) << "authors hear of it";
    EXPECT_TRUE(InternetManager::IsOutOfReach("https://example.org/missing.png"));
    TourState::SetTour(Address::OfTour("https://example.org/pano.xml"));
    world.Run(2);
    EXPECT_EQ(dialog, "NoInternet");
    route = "10.0.0.3";
    world.Run(4);
    EXPECT_EQ(dialog, "");

    route.clear();
    world.Run(4.5);
    EXPECT_FALSE(InternetManager::internetAccessible);
    EXPECT_EQ(dialog, "");
    EXPECT_EQ(returns, 1);
}

TEST_F(Internet, TheEditionsServerConfirmsARoute) {
    std::optional<WebServer> server(std::in_place);
    settings.serverUrl = server->Address();
    Start();
    ASSERT_TRUE(world.StepUntil([&] { return !server->Requests().empty(); }));
    world.Run(100);
    EXPECT_TRUE(InternetManager::internetAccessible);
    EXPECT_EQ(server->Requests().size(), 1);
    server.reset();
    route = "10.9.9.9";
    EXPECT_TRUE(world.StepUntil([] { return !InternetManager::internetAccessible; }));
}

TEST_F(Internet, WhereItIsNotAllowedNoRequestLeavesTheMachine) {
    WebServer server;
    server.Serve("/a", {.body = "a"});
    server.Redirect("/away", "http://192.0.2.1/");
    settings.allowInternet = false;
    WebRequestConfig::Apply();
    Start();
    EXPECT_FALSE(InternetManager::internetAccessible);
    for (auto address : {"http://192.0.2.1/", "http://127.0.0.1.example.org/", "http://localhost@example.org/",
                         "http://127.0.0.256/", "http://127.0.0.09/"})
        EXPECT_TRUE(Await(Http::Get(Address::OfProgram(address))).error == Failure::Kind::InternetOff) << address;
    EXPECT_TRUE(Await(Http::Get(Address::OfProgram(server.Address("/away")))).error == Failure::Kind::Redirected);
    EXPECT_EQ(Await(Http::Get(Address::OfProgram(server.Address("/a")))).body, "a");
    Http::KeepToThisMachine(false);
}
