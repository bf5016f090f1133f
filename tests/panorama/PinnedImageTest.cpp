/*
 * Checks pictures pinned in a node, and those that areas open in front of the viewer. Pin() writes
 * a record, OpenWithPictures() opens the hall and waits for the textures, and the tests then
 * compare single pixels of a captured frame with red, blue or the colour of the hall. At() turns
 * pan and tilt into a pixel, so edges can be checked in degrees. Clicks, keys and scripts are
 * followed by some running time, because changes of size and visibility take a while.
 */
#include "foundation/ports/EventManager.h"
#include "hotspots/opened/MediaHandler.h"
#include "images/ImageView.h"
#include "media/overlays/MediaOverlay.h"
#include "media/sound/AudioManager.h"
#include "panorama/PictureTour.h"
#include "panorama/decor/AttentionArrows.h"
#include "state/tour/NodeMedia.h"

namespace lumora {

namespace {

struct PinnedImageTest : PictureTour {
    PinnedImageTest() {
        MediaHandler::Register(AudioManager::Build());
        // Twice as wide as high, so a picture 10 degrees wide is 5 high.
        Paint("red.png", red, {20, 10});
    }
    ~PinnedImageTest() override { NodeMedia::showImage = NodeMedia::showVideo = nullptr; }

    /// By default, the picture is ten degrees wide and straight ahead.
    void Pin(const std::string& id, Values values = {}) {
        Record& record = TourState::open.imageDict["hall"].emplace_back();
        for (auto& [key, value] : Values{{"id", id}, {"url", "red.png"}, {"fov", "10"}}) record.Set(key, value);
        // Comes after the defaults, so the caller's values win.
        for (auto& [key, value] : values) record.Set(key, value);
    }
    void OpenWithPictures() {
        Open();
        auto loaded = [](MediaOverlay* image) { return image->GetObject().GetBelow<ImageView>(true)->GetTexture(); };
        // Pictures load after the node has opened, so a frame captured earlier could lack them.
        // With no overlay at all the condition holds at once. A failed ASSERT leaves this helper,
        // not the test that called it.
        ASSERT_TRUE(world.StepUntil([&] {
            return std::ranges::all_of(NodeObjects::All<MediaOverlay>(), [&](auto* i) { return !!loaded(i); });
        }));
    }
    static glm::vec2 At(float pan, float tilt = 0) { return Camera::Main()->WorldToScreen(PanTiltPoint(pan, tilt, 9)); }
    void ClickAt(glm::vec2 pixel) {
        world.input.MoveMouse(pixel);
        world.Run(0.3);
        Click();
        world.Run(0.5);
    }
};

TEST_F(PinnedImageTest, ItSpansItsAngleAndPopsOutWhereItsAuthorAllows) {
    Pin("fixed", {{"pan", "20"}, {"tilt", "10"}});
    Pin("map", {{"clickmode", "4"}});
    OpenWithPictures();
    // This picture has no clickmode, so the click must change nothing: its edge stays at 25, and
    // pan 27 shows the hall.
    ClickAt(At(20, 10));
    Image seen = Seen();
    // The edges of the map lie at 5 degrees sideways and 2.5 upwards; the points are 0.2 degrees
    // to either side of them.
    for (auto inside : {At(4.8f), At(0, 2.3f), At(20, 10)}) EXPECT_TRUE(Shows(seen, inside, red));
    for (auto outside : {At(5.2f), At(0, 2.7f), At(27, 10)}) EXPECT_TRUE(Shows(seen, outside, hall));

    ClickAt(At(0));
    // Popped out, the picture ends between 19.5 and 20.5 degrees, so it is about 40 wide instead
    // of 10. The next click puts it back.
    EXPECT_TRUE(Shows(Seen(), At(-19.5f), red));
    EXPECT_TRUE(Shows(Seen(), At(-20.5f), hall));
    ClickAt(At(0));
    EXPECT_TRUE(Shows(Seen(), At(-5.2f), hall));
}

TEST_F(PinnedImageTest, KeysDoWhatAClickDoesAndTheirRingIsSeenAroundASmallOne) {
    Pin("fixed", {{"pan", "20"}});
    Pin("map", {{"clickmode", "4"}});
    OpenWithPictures();
    auto strike = [&](Key key) {
        world.input.Press(key);
        world.Step();
        world.input.Release(key);
        world.Run(0.5);
    };
    // Pan grows to the left, so -5 is the right edge, and these pixels lead outwards from it onto
    // the ring.
    constexpr glm::vec2 ring{4.5f, 0};
    strike(Key::Tab); // the menu's button
    // Goes straight to the map: the fixed picture takes no clicks and gets no focus.
    strike(Key::Tab);
    EXPECT_TRUE(Shows(Seen(), At(-5) + ring, {255, 255, 255}));
    strike(Key::Enter);
    EXPECT_TRUE(Shows(Seen(), At(-19.5f), red));
    strike(Key::Enter);
    EXPECT_TRUE(Shows(Seen(), At(-5) + ring, {255, 255, 255}));
    Display::Resize(2 * Display::Size().x, 2 * Display::Size().y);
    world.Run(0.1);
    EXPECT_TRUE(Shows(Seen(), At(-5) + 2.0f * ring, {255, 255, 255})) << "all grows with the window";
}

TEST_F(PinnedImageTest, AnArrowLeadsToIt) {
    // Out of view to the left, since pan grows that way.
    Pin("map", {{"pan", "120"}});
    auto& arrows = AttentionArrows::Build().GetObject();
    OpenWithPictures();
    RunScript("attentionon(map)");
    EXPECT_TRUE(arrows.FindBelow("Left")->Active());
    EXPECT_FALSE(arrows.FindBelow("Right")->Active());
}

TEST_F(PinnedImageTest, ScriptsButtonsAndPointersShowWhatWaitsUnseen) {
    Pin("plan_hidden", {{"pan", "20"}});
    Pin("ghost_hover", {{"pan", "20"}, {"tilt", "10"}});
    Add("lamp_showonhover:ghost_x", {{"pan", "-20"}});
    Add("urn", {{"description", R"({"buttons": {"button0": {"type": "showimage", "id": "plan_hidden",
                                    "startname": "Show", "stopname": "Hide"}}})"}});
    OpenWithPictures();
    // The ghost appears both when the lamp is pointed at and when its own place is. The pointer
    // leaves in between, so each way starts with the picture unseen.
    for (glm::vec2 pointed : {OnScreen(Mark("lamp_showonhover:ghost_x")), At(20, 10)}) {
        PointAway();
        world.Run(1);
        EXPECT_TRUE(Shows(Seen(), At(20, 10), hall));
        world.input.MoveMouse(pointed);
        world.Run(1);
        EXPECT_TRUE(Shows(Seen(), At(20, 10), red));
    }

    EXPECT_TRUE(Shows(Seen(), At(20), hall));
    Click(Mark("urn"));
    Click(*Find("urn")->GetObject().FindBelow("Button0"));
    EXPECT_TRUE(Shows(Seen(), At(20), red));
    // Half a second is over within the one second that RunScript waits. The two seconds of the
    // next script are not, so half of that fade is still to come.
    RunScript("hideimage(plan_hidden, 0.5)");
    EXPECT_TRUE(Shows(Seen(), At(20), hall));
    RunScript("showimage(plan_hidden, 2)");
    EXPECT_FALSE(Shows(Seen(), At(20), red) || Shows(Seen(), At(20), hall)) << "it is half way";
}

TEST_F(PinnedImageTest, NearerOnesLieOverFartherOnesUnlessTheAuthorWantsTheToursOrder) {
    Paint("blue.png", blue, {20, 10});
    // Both pictures have the same size and place, so the middle shows whichever lies in front. The
    // nearer one is pinned first, which makes order and distance disagree.
    Pin("near_distance9", {{"url", "blue.png"}});
    Pin("far");
    OpenWithPictures();
    EXPECT_TRUE(Shows(Seen(), At(0), blue));
    // With this tag the later record lies on top, whatever the distances.
    TourState::open.panoDict["hall"].Set("userdata_tags", "fixzfighting");
    OpenWithPictures();
    EXPECT_TRUE(Shows(Seen(), At(0), red));
}

TEST_F(PinnedImageTest, EachEyeSeesItsHalfAndOneClickMovesBoth) {
    Image both(2, 1);
    // The left half is red and the right half blue. With _stereo_rl the view on the screen gets
    // the right half.
    both.pixels = {250, 0, 0, 255, 0, 0, 250, 255};
    WriteFile(tour.Picture("", 0).parent_path() / "both.png", EncodePng(both));
    Pin("view_stereo_rl", {{"url", "both.png"}, {"clickmode", "1"}});
    OpenWithPictures();
    EXPECT_TRUE(Shows(Seen(), At(-3), blue));
    auto eyes = NodeObjects::All<MediaOverlay>();
    auto width = [&](int eye) { return eyes.at(eye)->GetObject().FindBelow("Holder")->LocalScale().x; };
    float pinned = width(1);
    ClickAt(At(0));
    EXPECT_NE(width(1), pinned);
    EXPECT_EQ(width(0), width(1));
    RunScript("click(view_stereo_rl)");
    EXPECT_EQ(width(1), pinned);
}

TEST_F(PinnedImageTest, AnAreasPictureStandsAloneUntilAClickAndTellsWhyItDoesNotCome) {
    // No file lost.png is ever painted, so the second area tests the failure.
    for (std::string name : {"red", "lost"})
        Add(name, {{"type", "Poly"},
                   {"x_mode", "image"},
                   {"x_url", TourState::loadingXmlPath + name + ".png"},
                   {"lumo_h_onclose", "menu()"},
                   {"polytype", "polystring"},
                   {"vertices", "20|-5|30|-5|30|5|20|5"}});
    std::vector<bool> told;
    Subscription listening = EventManager::onMediaShown.Add([&](Object&, bool shown) { told.push_back(shown); });
    Open();
    Find("red")->MyClick();
    ASSERT_TRUE(world.StepUntil([&] { return !told.empty(); }));
    world.Run(0.5);
    EXPECT_TRUE(Shows(Seen(), {640, 400}, red));
    // Around the picture the hall is dimmed to three tenths: 120, 150, 130 becomes 36, 45, 39.
    EXPECT_TRUE(Shows(Seen(), {20, 400}, hall * 3 / 10));
    EXPECT_TRUE(NodeState::mediaPlayingIsolated);
    ClickAt({20, 400});
    EXPECT_FALSE(NodeState::mediaPlayingIsolated || Find("red")->Media());
    // The exchange also empties the list, so the first entry read below is the message about the
    // missing file.
    EXPECT_EQ(std::exchange(asked, {}), std::vector<std::string>{"menu"}) << "its script for then runs";

    Find("lost")->MyClick();
    ASSERT_TRUE(world.StepUntil([&] { return told.size() == 2; }));
    EXPECT_EQ(told, (std::vector{true, false}));
    EXPECT_TRUE(asked.at(0).ends_with("File not found."));
    world.Logged("lost.png");
    EXPECT_FALSE(NodeState::mediaPlayingIsolated);
}

} // namespace

} // namespace lumora
