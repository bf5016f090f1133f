/*
 * Follows a screen that opens a tour by itself, and checks which tour it shows after a guide, an
 * idle visitor, a failing server or a newer package. The settings are made before the start, and
 * then time runs in the test's world while servers, guides and files change around it. Most checks
 * wait for a loaded tour whose address ends as expected. While a guide leads, the screen must open
 * nothing of its own, and when he is gone it must find its way back without help.
 */
#include "app/PlayerTest.h"
#include "engine/base/Texts.h"
#include "foundation/ports/GuidedSession.h"
#include "hotspots/HotspotVR.h"
#include "state/tour/ComingTours.h"
#include "state/tour/NodeObjects.h"
#include "support/Archives.h"

namespace lumora {
namespace {

struct FirstTourTest : PlayerTest {
    // A session that counts from its construction on. The tests keep it in an optional, so that
    // its end is the moment at which the guide leaves.
    struct Guide : GuidedSession {
        Guide() { PlugIn(); }
        SessionStatus Status() const override { return {.available = true, .joined = true, .following = true}; }
    };
    /// A screen that begins anew when nobody has used it for 15 seconds.
    void StartScreen(bool hasMenu, const std::string& tour) {
        // Everything is set before Start, which gets no tour here, so that the address for the
        // automatic start decides.
        AppSettings& settings = Customization::Get().appSettings;
        settings.menuEnabled = settings.popupMenuEnabled = hasMenu;
        settings.autoStart = true;
        preferences.autoStartAddress.SetForThisRun(tour);
        BeginAnewSoon();
        Start({});
    }
    void BeginAnewSoon() {
        // The time is in minutes: 0.25 of one are the 15 seconds.
        preferences.inactivityTime.SetForThisRun(0.25f);
        preferences.inactivityTimerEnabled.SetForThisRun(true);
    }
    void ChooseInMenu(const std::string& tour) {
        // A key held for one step shows that somebody is there before he chooses.
        world.input.Press(Key::A), world.Step(), world.input.Release(Key::A);
        Session().ShowMenu(true);
        Session().StartTour(Address::OfTour(tour), TourType::Storage, true);
        ASSERT_TRUE(Opens(tour));
    }
    // Waits until the tour is loaded, not merely named. Comparing just the end lets callers give a
    // path like "small/pano.xml" or a whole address.
    bool Opens(std::string_view tour, double seconds = 60) {
        auto isOpen = [&] {
            return StateManager::IsTour() && NodeState::tourLoaded && TourState::currentTourXml.ends_with(tour);
        };
        return world.StepUntil(isOpen, seconds);
    }
    /// The small tour, with this mark in its first place.
    void Put(std::string_view place, std::string_view mark = {}) {
        // The place must lie two folders deep: from Tours/chosen/ the path ../../small/face.png
        // leads to the small tour's picture. The marks are put in where the first place ends and
        // "b" begins.
        WriteFile(StorageManager::internalStoragePath + std::string(place),
                  Replace(Replace(tourXml, "face.png", "../../small/face.png"), "</panorama><panorama id='b'>",
                          fmt::format("<hotspots>{}</hotspots></panorama><panorama id='b'>", mark)));
    }
};

TEST_F(FirstTourTest, AScreenOpensItsTourAfterAGuideHasLedItForAMoment) {
    server.Serve("/pano.xml", {.status = 503});
    StartScreen(false, server.Address("/pano.xml"));
    world.Run(10);
    // The first guide opens nothing. The second one opens a tour that doesn't exist, and meanwhile
    // the screen's own becomes available. Each leaves at the end of his round.
    for (bool opensHis : {false, true}) {
        std::optional<Guide> guide(std::in_place);
        world.Run(10);
        if (opensHis) {
            Session().StartTourFromSession(Address::OfTour(server.Address("/gone.xml")), TourType::Online, true);
            world.Run(10);
            server.Serve("/pano.xml", {tourXml});
        }
        // Far longer than the 15 idle seconds, so a screen that didn't heed the guide would have
        // opened its tour by now.
        world.Run(40);
        EXPECT_FALSE(NodeState::tourLoaded) << "the guide leads";
    }
    EXPECT_TRUE(Opens("/pano.xml", 45));
    for (auto* answer : {"503", "404"}) EXPECT_TRUE(world.Logged(answer));
}

TEST_F(FirstTourTest, AScreenThatStartsWithAGuideOpensItsTourAfterHim) {
    // The guide is there before the program starts, so even the first opening has to wait for him.
    std::optional<Guide> guide(std::in_place);
    StartScreen(false, "small");
    world.Run(20);
    EXPECT_FALSE(NodeState::tourLoaded);
    guide.reset();
    EXPECT_TRUE(Opens("small/pano.xml"));
    EXPECT_TRUE(world.Logged("CheckVoid"));
}

TEST_F(FirstTourTest, AScreenWithAMenuComesBackToItsOwnTour) {
    const std::string own = server.Address("/pano.xml");
    server.Serve("/pano.xml", {.status = 503});
    StartScreen(true, own);
    // The server refuses the tour, so the screen must end up in the menu and keep trying from
    // there.
    world.Run(60);
    ASSERT_TRUE(StateManager::IsMenu());
    server.Serve("/pano.xml", {tourXml});
    EXPECT_TRUE(Opens(own, 45)) << "the server is back";
    Session().ShowMenu(true);
    // Thirty seconds hold the 15 idle ones and the time for loading.
    EXPECT_TRUE(Opens(own, 30)) << "a visitor has left in the menu";
    ChooseInMenu("small/pano.xml");
    EXPECT_TRUE(Opens(own)) << "a visitor has chosen another one";
    EXPECT_TRUE(world.Logged("503"));
}

TEST_F(FirstTourTest, AScreenWithAMenuBeginsAnewInANewerVersionOfItsTour) {
    const std::string& tours = StorageManager::internalStoragePath;
    const std::string face = ReadFile(tours + "small/face.png").value();
    // The package keeps its name while the folder inside it changes, as with a newer version of
    // the same tour.
    auto bring = [&](const std::string& folder) {
        WriteFile(tours + "Packages/museum.zip",
                  ZipOf({{folder + "/pano.xml", tourXml}, {folder + "/face.png", face}}));
    };
    bring("museum");
    StartScreen(true, "Tours/museum");
    ASSERT_TRUE(Opens("museum/pano.xml"));
    // The visitor goes on to the second place. Otherwise the last check couldn't tell a new
    // beginning from staying where he was.
    Session().OpenPanorama("b");
    ASSERT_TRUE(Shows("b"));
    bring("museum-2");
    EXPECT_TRUE(Opens("museum-2/pano.xml", 30));
    EXPECT_TRUE(world.StepUntil([&] { return NodeState::currentNodeId == "a"; }, 10)) << "the next visitor's start";
}

TEST_F(FirstTourTest, AtHomeTheMenuStaysAndTheChosenTourBeginsAnew) {
    Put("Tours/chosen/pano.xml");
    BeginAnewSoon();
    Start("small/pano.xml");
    ASSERT_TRUE(Opens("small/pano.xml"));
    ChooseInMenu("Tours/chosen/pano.xml");
    // Nothing is done here except waiting. The chosen tour must start over, and not the one with
    // which the program was started.
    EXPECT_TRUE(Begins([] {}, "a"));
    EXPECT_TRUE(TourState::currentTourXml.ends_with("chosen/pano.xml"));
    Session().ShowMenu(true);
    // Six times the idle time. Without an automatic start, there is no tour for which the menu
    // should be left.
    world.Run(90);
    EXPECT_TRUE(StateManager::IsMenu());
}

TEST_F(FirstTourTest, ATourIsFoundAfterItsPackageCameWithAnotherFolder) {
    // The link is found in three steps: "My%20Plant" is decoded to "My Plant", matched with the
    // noted "my plant" whatever its case, and led to the folder plant-2.
    Put("Tours/museum-2/pano.xml", "<hotspot id='door' skinid='ht_url' url='../My%20Plant/pano.xml'/>");
    Put("Tours/plant-2/pano.xml");
    ComingTours::NoteFolder("museum", "museum-2");
    ComingTours::NoteFolder("my plant", "plant-2");
    std::string mistakes;
    Subscription listening = EventManager::onAuthorError.Add([&](auto& mistake) { mistakes += mistake; });
    StartScreen(false, "Tours/museum");
    ASSERT_TRUE(Opens("museum-2/pano.xml") && Shows("a"));
    EXPECT_EQ(mistakes, "");
    for (auto* mark : NodeObjects::All<HotspotVR>())
        if (mark->hotspotId == "door") mark->MyClick();
    EXPECT_TRUE(Opens("plant-2/pano.xml"));
    // Only the opening is redirected; the stored address keeps the name without a number.
    EXPECT_EQ(preferences.autoStartAddress.Get(), "Tours/museum") << "the edition's next one must count";
}

} // namespace
} // namespace lumora
