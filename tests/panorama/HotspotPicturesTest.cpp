/*
 * Checks the pictures that hotspots show: in popups, as the mark itself and as previews of the
 * place behind a door, on a screen and in a headset. A test paints files of one plain colour, adds
 * hotspots whose values name them, opens the tour and then points and clicks as a user would.
 * Results are read in two ways: from the layout, by looking up a hotspot's parts by name, and from
 * the drawn screen, where the colour at a point tells which file is shown. Files and hotspots have
 * to be there before the node opens, since opening reads them.
 */
#include "engine/base/Xml.h"
#include "foundation/language/ProjectTranslation.h"
#include "foundation/ports/EventManager.h"
#include "hotspots/opened/DescriptionHandler.h"
#include "images/ImageView.h"
#include "panorama/PictureTour.h"
#include "support/WebServer.h"

namespace lumora {

namespace {

struct HotspotPicturesTest : PictureTour {
    // Gives null both for a part that does not exist and for one that is switched off, so a test
    // can use the result as "is it visible". The hotspot itself has to exist, because the result
    // of Find is used unchecked.
    static Rectangle* Part(std::string_view id, std::string_view name) {
        Object* part = Find(id)->GetObject().FindBelow(name);
        return part && part->ActiveInScene() ? part->Get<Rectangle>() : nullptr;
    }
    /// Waits for the picture in this part of a hotspot, and returns its size.
    glm::vec2 WaitForPicture(std::string_view id, std::string_view name) {
        // The part is looked up anew at every call, since popups create and drop their parts while
        // frames run and a kept pointer could outlive its object.
        auto view = [&] { return Part(id, name) ? Part(id, name)->GetObject().GetBelow<ImageView>() : nullptr; };
        // If no texture comes in time, the size is zero and the test goes on. A caller that needs
        // the picture has to compare the result.
        if (!world.StepUntil([&] { return view() && view()->GetTexture(); })) return glm::vec2(0);
        // The extra half second lets a part that is still growing reach its final size. Rounding
        // then allows an exact comparison.
        world.Run(0.5);
        return glm::round(view()->Place().Size());
    }
    // Corners 0 and 2 lie opposite each other, lower left and upper right, so half their sum is
    // the centre, whatever the pivot of the part is.
    static glm::vec2 MiddleOf(const Rectangle& place) {
        auto corners = place.WorldCorners();
        return Camera::Main()->WorldToScreen((corners[0] + corners[2]) / 2.f);
    }
};

// The file is 300 by 100 and the popup shows it as 540 by 180, which is still three to one.
TEST_F(HotspotPicturesTest, APopupKeepsItsPicturesShapeAndGivesItBackWhenItCloses) {
    std::string address = Paint("urn.png", red, {300, 100});
    Add("urn", {{"x_mode", "image"}, {"x_url", address}, {"title", "An urn"}});
    // The scale is written with a decimal comma and has to be read as one half: 540 by 180 becomes
    // 270 by 90 at the end of this test.
    Add("small", {{"x_mode", "image"}, {"x_url", address}, {"pan", "20"}, {"customvar_imagescale", "0,5"}});
    Open();
    Click(Mark("urn"));
    EXPECT_EQ(WaitForPicture("urn", "Picture"), glm::vec2(540, 180));
    EXPECT_TRUE(Shows(Seen(), MiddleOf(*Part("urn", "Picture")), red));
    EXPECT_EQ(Words("urn"), "An urn");
    // A weak pointer does not keep the texture alive, so it can tell later whether closing the
    // popup released the last owner.
    std::weak_ptr<Texture> texture = Part("urn", "Picture")->Get<ImageView>()->GetTexture();

    // Both calls of zoomsAt compare with this first value. That works because the first call is
    // expected to leave the view as it is.
    const float view = rig.centre->fieldOfView;
    auto zoomsAt = [&](glm::vec2 place) {
        world.input.MoveMouse(place);
        world.Run(0.3);
        world.input.Wheel(-3);
        world.Run(0.5);
        return rig.centre->fieldOfView != view;
    };
    // The wheel is turned over the open popup and must not reach the panorama behind it.
    EXPECT_FALSE(zoomsAt(MiddleOf(*Part("urn", "Picture")))) << "the place lies behind it";

    world.input.MoveMouse(MiddleOf(*Part("urn", "Close")));
    world.Run(0.3);
    Click();
    EXPECT_FALSE(Find("urn")->IsOpen());
    EXPECT_TRUE(texture.expired());
    // The same turn of the wheel now changes the view. This also proves that the first check did
    // not pass merely because the wheel had no effect.
    EXPECT_TRUE(zoomsAt({900, 500}));

    Click(Mark("small"));
    EXPECT_EQ(WaitForPicture("small", "Picture"), glm::vec2(270, 90));
}

TEST_F(HotspotPicturesTest, AnUprightPictureStandsInTheMiddleAndHoldsItsButton) {
    Add("urn", {{"x_mode", "image"}, {"x_url", Paint("urn.png", red, {100, 300})}, {"title", "An urn"}});
    Open();
    Click(Mark("urn"));
    // The size does not matter here. The wait makes sure that the corners are read from a finished
    // layout.
    WaitForPicture("urn", "Picture");
    auto corners = [](std::string_view name) { return Part("urn", name)->WorldCorners(); };
    auto picture = corners("Picture"), button = corners("Close"), panel = corners("Panel");
    // The margins to the left and right of the picture are equal. Corners are in world units,
    // hence the small tolerance.
    EXPECT_NEAR(picture[0].x - panel[0].x, panel[2].x - picture[2].x, 0.001f);
    // The button lies between the left and right edges of the picture, and its top is below the
    // top of the picture.
    EXPECT_TRUE(button[0].x > picture[0].x && button[2].x < picture[2].x && button[2].y < picture[2].y);
}

TEST_F(HotspotPicturesTest, APopupFollowsTheToursLanguage) {
    Customization::Get().appSettings.allowTourTranslation = true;
    // The colour on the screen tells which language's file is shown. The file lost.png is not
    // painted, so French leads to a picture that cannot be loaded.
    Paint("en.png", red), Paint("de.png", blue);
    // The list after "en.png" follows the order of "languages": its first entry, de.png, is for
    // "de" and its second, lost.png, for "fr".
    XmlResult languages = ParseXml(R"(<translations><json>{"languages": ["de", "fr"], "projectLanguage": "en",
        "translations": {"en.png": ["de.png", "lost.png"]}}</json><projecttranslation langcode="en" langname="English"/>
        <projecttranslation langcode="de" langname="Deutsch"/>
        <projecttranslation langcode="fr" langname="Français"/></translations>)");
    ProjectTranslation::StoreTourTranslations(languages.Root());
    // The value of url is the name under which the translations list the picture, while x_url is
    // the full address of the same file.
    Add("urn", {{"x_mode", "image"}, {"url", "en.png"}, {"x_url", TourState::loadingXmlPath + "en.png"}});
    Open();
    Click(Mark("urn"));
    WaitForPicture("urn", "Picture");
    EXPECT_TRUE(Shows(Seen(), MiddleOf(*Part("urn", "Picture")), red));
    // The popup stays open while the language changes, so it has to replace its content by itself:
    // first with the message, then with the German picture.
    ProjectTranslation::SetLanguage("fr");
    EXPECT_TRUE(world.StepUntil([] { return Words("urn").starts_with("The picture could not be shown"); }));
    ProjectTranslation::SetLanguage("de");
    // This has to hold before the next wait, which uses the part without a check.
    ASSERT_TRUE(world.StepUntil([] { return Part("urn", "Picture"); }));
    EXPECT_TRUE(world.StepUntil([&] { return Shows(Seen(), MiddleOf(*Part("urn", "Picture")), blue); }));
    // The message of the failed French picture is gone, and this hotspot has no title of its own.
    EXPECT_EQ(Words("urn"), "");
    // The translations are held statically and would otherwise still be there for the next test in
    // this process.
    ProjectTranslation::ResetTranslations();
}

TEST_F(HotspotPicturesTest, ALargePictureStandsBeforeTheEyesInAHeadsetAndWholeOnAScreen) {
    std::string address = Paint("urn.png", red, {100, 300});
    for (std::string tilt : {"0", "-15", "45"})
        Add("urn" + tilt, {{"x_mode", "image"}, {"x_url", address}, {"tilt", tilt}});
    Open();
    PutOnHeadset();
    world.Run(0.3);
    // The angle in degrees at which the middle of the panel stands above the eyes: the height over
    // the distance along the floor. A panel 2 up and 2 away gives 45.
    auto height = [&](const std::string& id) {
        auto corners = Find(id)->GetObject().GetBelow<DescriptionHandler>()->Panel().WorldCorners();
        glm::vec3 middle = (corners[0] + corners[2]) / 2.f - rig.head->Position();
        return glm::degrees(std::atan2(middle.y, glm::length(glm::vec2(middle.x, middle.z))));
    };
    // The mark at -15 does not pull its panel down, which stays at eye level, while the mark at 45
    // takes its panel up with it. The picture of 100 by 300 becomes 160 by 480.
    for (auto [id, expected] : {std::pair("urn0", 0), {"urn-15", 0}, {"urn45", 45}}) {
        Click(Mark(id));
        EXPECT_EQ(WaitForPicture(id, "Picture"), glm::vec2(160, 480));
        EXPECT_NEAR(height(id), expected, 5) << id;
    }
    XRManager::The().SetCameraFov(80, 0, true);
    XRManager::The().StopXR();
    // The headset is left over several frames, and the layout for the screen can be checked only
    // after that.
    ASSERT_TRUE(world.StepUntil([] { return !XRManager::vrActive; }));
    world.Run(0.3);
    // The popup of urn45 was opened last and is still open when the screen takes over.
    glm::vec3 close(MiddleOf(*Part("urn45", "Close")), 0);
    EXPECT_TRUE(Rect({{0, 0}, Display::Size()}).Contains(close)) << "though its mark is out of sight";
}

TEST_F(HotspotPicturesTest, APopupWithoutItsPictureTellsWhyAndOneThatWaitsCanBeClosed) {
    WebServer server;
    // The first 60 bytes still hold the PNG signature and header, 33 bytes together, but not the
    // end of the file. So it is recognized as a picture and fails while it is decoded.
    server.Serve("/cut.png", {EncodePng(Image(64, 64)).substr(0, 60)});
    server.Hang("/slow.png");
    Add("cut", {{"x_mode", "image"}, {"x_url", server.Address("/cut.png")}, {"title", "An urn"}});
    Add("slow", {{"x_mode", "image"}, {"x_url", server.Address("/slow.png")}, {"pan", "20"}});
    std::vector<bool> told;
    Subscription listening = EventManager::onMediaShown.Add([&](Object&, bool shown) { told.push_back(shown); });
    Open();
    Click(Mark("cut"));
    ASSERT_TRUE(world.StepUntil([&] { return !told.empty(); }));
    world.Run(0.5);
    // Words joins the labels with "|", so the title comes first and the reason follows it.
    EXPECT_TRUE(Words("cut").starts_with("An urn|The picture could not be shown")) << Words("cut");
    EXPECT_TRUE(Words("cut").ends_with("It is damaged.")) << Words("cut");

    Click(Mark("slow"));
    EXPECT_TRUE(Part("slow", "Loader"));
    // A second click on the same mark closes the popup while its loader is still there.
    Click(Mark("slow"));
    EXPECT_FALSE(Find("slow")->Media());
    // The single entry comes from the damaged picture. A popup that is closed while it waits
    // reports neither success nor failure.
    EXPECT_EQ(told, std::vector{false});
}

TEST_F(HotspotPicturesTest, AnAuthorsPictureIsTheMarkAndItsPanelStandsClearOfIt) {
    // No value of the hotspot names this file. It is found through the name of the mark's picture:
    // sign.png leads to assets/sign-hover.png.
    Paint("assets/sign-hover.png", blue);
    Add("sign", {{"customimage", Paint("sign.png", red)},
                 {"customimagewidth", "200"},
                 {"customimageheight", "100"},
                 {"description", "Stone"}});
    Open();
    EXPECT_EQ(WaitForPicture("sign", "Icon-Custom"), glm::vec2(200, 100));
    // The hotspot is straight ahead, which is the middle of the screen of 1280 by 720.
    EXPECT_TRUE(Shows(Seen(), {640, 360}, red));

    // This is 90 to the side of the middle and 40 up, close to a corner of the picture, which
    // reaches 100 and 50 from there.
    world.input.MoveMouse({730, 400});
    EXPECT_NE(WaitForPicture("sign", "Hover"), glm::vec2(0)) << "all of it is a target";
    EXPECT_TRUE(Shows(Seen(), {640, 360}, blue));
    PointAway();
    EXPECT_TRUE(Shows(Seen(), {640, 360}, red));

    Click(Mark("sign"));
    auto left = [](const Rectangle& place) { return place.WorldCorners()[0].x; };
    // The left edge of the panel lies to the right of the mark's right edge, so the two do not
    // overlap.
    EXPECT_GT(left(*Part("sign", "Panel")), Part("sign", "Mark")->WorldCorners()[2].x);
}

TEST_F(HotspotPicturesTest, APictureInDepthSpansItsAngleAndAMissingOneLeavesTheUsualMark) {
    Add("deep", {{"customimage", Paint("sign.png", red, {20, 10})}, {"use3D", "1"}, {"fov", "20"}});
    Add("lost", {{"customimage", TourState::loadingXmlPath + "lost.png"}, {"pan", "20"}});
    // The id asks for a preview, but the garden has no preview picture in this test. That has to
    // be reported without a pointer on the mark.
    Add("card_preview=4", {{"x_mode", "node"}, {"x_targetnode", "garden"}, {"pan", "-30"}});
    std::vector<std::string> mistakes;
    Subscription listening = EventManager::onAuthorError.Add([&](auto& text) { mistakes.push_back(text); });
    Open();
    glm::vec2 size = WaitForPicture("deep", "Icon-Custom");
    // With a fov of 20 the picture reaches 10 degrees to each side. The point at 10 degrees,
    // projected to the screen and measured from the middle at 640, gives half the width. The file
    // is 20 by 10, so this is also the full height.
    float edge = Camera::Main()->WorldToScreen(PanTiltPoint(-10, 0, 9)).x - 640;
    EXPECT_NEAR(size.x, 2 * edge, 2);
    EXPECT_NEAR(size.y, edge, 2);

    ASSERT_TRUE(world.StepUntil([&] { return mistakes.size() == 2; }));
    // The two reports may come in either order, so they are searched as one text.
    std::string told = mistakes[0] + mistakes[1];
    EXPECT_NE(told.find("\"card_preview=4\""), std::string::npos) << "no pointer has been there";
    EXPECT_NE(told.find("\"lost\""), std::string::npos);
    EXPECT_TRUE(Part("lost", "US-Disc"));
}

TEST_F(HotspotPicturesTest, PreviewsAreRoundMarksOrCardsAsTheTagAndTheIdSay) {
    // Red, blue and yellow tell the three sources apart. The yellow file is 20 by 40, so its shape
    // can be recognized too.
    Paint("round.png", red), Paint("face.png", blue), Paint("thumbs/garden.png", {250, 250, 0}, {20, 40});
    TourState::open.panoDict["garden"].Set("tilevrurl", "round.png");
    TourState::open.panoDict["garden"].Set("prev0url", "face.png");
    // The pattern is filled in with the node that a door leads to: for the garden it gives
    // thumbs/garden.png.
    TourState::open.panoDict["hall"].Set("userdata_tags", "preview=thumbs/$(y).png");
    auto door = [&](const char* id, const char* pan, const char* tilt) {
        Add(id, {{"x_mode", "node"}, {"x_targetnode", "garden"}, {"pan", pan}, {"tilt", tilt}});
    };
    door("pattern", "0", "0"), door("a_preview=1", "20", "0"), door("b_preview=3", "-10", "14");
    door("c_preview=0", "-20", "0");
    Open();

    // This preview is there before a pointer comes, and it more than doubles its width under the
    // pointer.
    glm::vec2 atRest = WaitForPicture("a_preview=1", "Preview");
    EXPECT_TRUE(Shows(Seen(), OnScreen(Mark("a_preview=1")), red));
    Point(Mark("a_preview=1"));
    EXPECT_GT(WaitForPicture("a_preview=1", "Preview").x, 2 * atRest.x);

    EXPECT_FALSE(Part("pattern", "Preview"));
    Point(Mark("pattern"));
    // The 20 by 40 file keeps its shape as a card of 108 by 216, so the card came from the
    // pattern.
    EXPECT_EQ(WaitForPicture("pattern", "Preview"), glm::vec2(108, 216));
    Point(Mark("b_preview=3"));
    EXPECT_FALSE(Part("pattern", "Preview"));
    EXPECT_EQ(WaitForPicture("b_preview=3", "Preview"), glm::vec2(216, 144));
    glm::vec2 card = MiddleOf(*Part("b_preview=3", "Preview"));
    // The y of the screen grows upwards, so a smaller value means that the card hangs below its
    // mark.
    ASSERT_LT(card.y, OnScreen(Mark("b_preview=3")).y) << "above it the screen ends";
    EXPECT_TRUE(Shows(Seen(), card, blue));

    Point(Mark("c_preview=0"));
    // FindBelow is used instead of Part, because Part would also give null for a preview that
    // exists but is switched off.
    EXPECT_FALSE(Find("c_preview=0")->GetObject().FindBelow("Preview"));
}

} // namespace

} // namespace lumora
