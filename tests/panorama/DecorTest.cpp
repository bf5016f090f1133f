/*
 * Draws a panorama node with its decorations and judges them mostly by rendered pixels: flares,
 * weather, attention arrows and fades. The fixture writes records into the shared TourState before
 * Open() shows the node. Covered() then compares a frame with the plain colour of the hall, and
 * Arrows() reads which side arrows are active. Two tests need no picture: one parses animation
 * XML, the other steps a fade through time.
 */
#include "panorama/PictureTour.h"
#include "panorama/decor/AnimationManager.h"
#include "panorama/decor/AttentionArrows.h"
#include "panorama/decor/GUIArrows.h"
#include "panorama/decor/SceneDecor.h"

namespace lumora {

namespace {

struct DecorTest : PictureTour {
    void AddFlare(Values values) {
        Record& record = TourState::open.flaresDict["hall"].emplace_back();
        for (auto& [key, value] : values) record.Set(key, value);
    }
    /// The number of pixels that differ from the empty hall.
    int Covered() {
        Image seen = Seen();
        int count = 0;
        // Looks at the red channel alone, four bytes per pixel, so a decoration counts only where
        // it changes red by more than 8.
        for (size_t i = 0; i < seen.pixels.size(); i += 4) count += std::abs(seen.pixels[i] - hall.r) > 8;
        return count;
    }
    static std::string Arrows() {
        std::string shown;
        for (const char* side : {"Left", "Right"})
            if (Object* arrow = AttentionArrows::The().GetObject().FindBelow(side); arrow && arrow->Active())
                shown += side;
        return shown;
    }
};

TEST_F(DecorTest, AFlareShinesInItsColourGlaresWhenLookedIntoAndObeysScripts) {
    AddFlare({{"id", "sun_hidden"}, {"pan", "20"}, {"color", "0xff0000"}, {"alpha", "100"}, {"blinding", "80"}});
    Open();
    EXPECT_EQ(Covered(), 0);
    RunScript("show(sun_hidden)");
    // The flare's light is added to the picture: its pure red lifts red to 255, while green and
    // blue keep the hall's values.
    EXPECT_TRUE(Shows(Seen(), Camera::Main()->WorldToScreen(PanTiltPoint(20, 0, 9)), {255, hall.g, hall.b}));
    int glareAside = Seen().Pixel(1200, 700)[0];
    TurnTo(20);
    EXPECT_GT(Seen().Pixel(1200, 700)[0], glareAside + 20);
    TurnTo(200);
    EXPECT_EQ(Covered(), 0) << "it is behind the viewer";
}

TEST_F(DecorTest, BothEyesSeeAFlaresReflectionsInTheSamePlace) {
    AddFlare({{"id", "sun"}, {"pan", "42"}, {"alpha", "100"}, {"blinding", "0"}});
    Open();
    rig.Show(CameraRig::View::BothEyes);
    // As in a headset, each eye sees further to its own side: only the left one sees the sun.
    rig.left->SetWindow({{-1.2f, -1}, {2, 2}});
    rig.right->SetWindow({{-0.8f, -1}, {2, 2}});
    Image seen = Seen();
    auto reflections = [&](int firstColumn) {
        int count = 0;
        for (int x = 0; x < 256; x++)
            for (int y = 0; y < seen.height; y++) count += std::abs(seen.Pixel(firstColumn + x, y)[0] - hall.r) > 8;
        return count;
    };
    // Columns that look straight ahead in each half of a picture 1280 wide. The left window starts
    // at -1.2 of a width of 2, so zero lies at 0.6 * 640 = 384; the right one starts at -0.8,
    // which gives 640 + 0.4 * 640 = 896. From 384 there are 256 columns left in the left half,
    // hence the width that is compared.
    constexpr int aheadOfLeft = 384, aheadOfRight = 896;
    EXPECT_GT(reflections(aheadOfLeft), 500);
    EXPECT_NEAR(reflections(aheadOfLeft), reflections(aheadOfRight), 50);
}

TEST_F(DecorTest, WeatherAndConfettiAreSeenAndEndWithTheirNode) {
    tour.Paint("garden", hall);
    // The empty kind comes last because its flare record stays in the hall: there the confetti
    // comes from the flare's id and not from a tag.
    for (std::string kind : {"snow", "rain", "leaves", "butterflies", "confetti", ""}) {
        TourState::open.panoDict["hall"].Set("userdata_tags", "effect=" + kind);
        if (kind.empty()) AddFlare({{"id", "Confetti_Fountain"}});
        Open();
        EXPECT_GT(Covered(), 200) << kind;
        Open("garden");
        EXPECT_EQ(Covered(), 0) << kind;
    }
}

TEST_F(DecorTest, ArrowsLeadTheShortWayToWhatAScriptOrAGuideWantsSeen) {
    auto& guide = AttentionArrows::Build().GetObject().Add<GUIArrows>();
    Add("urn", {{"pan", "10"}});
    Add("boat", {{"type", "Poly"}, {"polytype", "polystring"}, {"vertices", "0|-5|20|-5|20|5|0|5"}});
    Open();
    for (std::string target : {"boat", "urn"}) {
        RunScript("attentionon(" + target + ")");
        // Both targets have their middle at pan 10, and pan grows to the left. From -60 the target
        // is 70 degrees to the left; from -175 it is 185 to the left but 175 to the right, so the
        // right arrow shows.
        for (auto [pan, side] : {std::pair(-10.f, ""), {-60, "Left"}, {60, "Right"}, {-175, "Right"}, {-100, "Left"}}) {
            TurnTo(pan);
            EXPECT_EQ(Arrows(), side) << target << " " << pan;
        }
    }
    EXPECT_FALSE(Shows(Seen(), {30, 360}, hall)) << "it stands at the edge of the view";

    guide.Show(PanTiltPoint(-170, -30, 1), false);
    struct {
        float pan, up, viewAngle;
        std::string_view side, why;
    } views[]{{0, 0, 60, "Right", "the guide's place is behind the viewer"},
              {-120, 0, 60, "Right", "it is just beyond the edge"},
              {-130, 0, 60, "", "it is in sight"},
              {-130, 0, 20, "Right", "the view is zoomed in"},
              {130, 0, 60, "Left", "this way is shorter"},
              {-165, 70, 60, "", "it is only further down"}};
    for (auto& view : views) {
        Camera::Main()->fieldOfView = view.viewAngle;
        // Pan grows to the left and heading to the right, and a positive pitch looks down, so both
        // angles change their sign.
        rig.head->SetRotation(Euler(-view.up, -view.pan, 0));
        world.Run(1);
        EXPECT_EQ(Arrows(), view.side) << view.why;
    }
    guide.Hide(false);

    RunScript("attentionon(urn, 3)");
    EXPECT_EQ(Arrows(), "Left");
    world.Run(3);
    EXPECT_EQ(Arrows(), "");
    RunScript("attentionon(urn)");
    Open("garden");
    TurnTo(-120);
    EXPECT_EQ(Arrows(), "");
}

TEST(AnimationManagerTest, ReadsClipsAndKeepsNothingOfOneWithABadNumber) {
    pugi::xml_document file;
    file.load_string(R"(<animation clipsrandom="true" useinautorotation="1"><clip length="300">
        <keyframe additionaltrackid="3|1.5|x" bezierinvalue="0.25"/></clip></animation>
        <animation><clip length="long"/></animation>)");
    const AnimationData& data = AnimationManager::ParseXML("hall", file.first_child());
    EXPECT_TRUE(data.UseInAutoRotation && !data.ClipsRandom);
    // The track id is split at the bars: the first part is the target, the second its value, and
    // the third is ignored.
    const AnimKeyframe& key = data.Clips.at(0).Keyframes.at(0);
    EXPECT_EQ(key.TargetId + " " + key.TargetValue, "3 1.5");
    EXPECT_TRUE(key.BezierInValue == 0.25f && !key.BezierOutValue);
    EXPECT_THROW(AnimationManager::ParseXML("garden", file.last_child()), std::runtime_error);
    EXPECT_FALSE(AnimationManager::TourAnimation.contains("garden"));
}

TEST_F(DecorTest, AFadeGoesOnFromWhereTheLastOneHadCome) {
    Object& object = Object::Create("Line");
    auto& line = object.Add<LineRenderer>();
    auto& fader = object.Add<FadeController>();
    fader.StartFade(0, 2);
    world.Run(1);
    // After one of two seconds the alpha has come from 1 to 0.5. The new fade must start there, so
    // one step later it is still near 0.5 and does not jump.
    fader.StartFade(1, 2);
    world.Step();
    EXPECT_NEAR(line.startColour.a, 0.5f, 0.05f);
    world.Run(2.1);
    EXPECT_EQ(line.endColour.a, 1);
}

} // namespace

} // namespace lumora
