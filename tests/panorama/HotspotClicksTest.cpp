/*
 * Follows clicks on hotspots from the pointer to their effect: descriptions, media, scripts, links
 * to nodes and to other tours, and the messages sent to other devices. HotspotWalk repeats one
 * visit with mouse, touch, laser and gaze. HotspotClicks takes the place of the guided session and
 * records what is sent and counted, while its openers stand in for the media players. A test adds
 * its records first, then opens the node, acts, and lets the world run before it looks at words,
 * objects or requests.
 */
#include "engine/base/Xml.h"
#include "engine/scene/MethodTable.h"
#include "engine/ui/ScrollView.h"
#include "foundation/language/ProjectTranslation.h"
#include "foundation/language/Reasons.h"
#include "foundation/ports/AppInfo.h"
#include "foundation/ports/EventManager.h"
#include "foundation/ports/GuidedSession.h"
#include "foundation/ports/ViewDistances.h"
#include "foundation/values/ViewAngles.h"
#include "hotspots/opened/MediaHandler.h"
#include "media/overlays/OverlayFilm.h"
#include "panorama/HotspotTour.h"
#include "state/skin/SkinPlaceholders.h"
#include "state/skin/SkinVariables.h"
#include "state/tour/ComingTours.h"
#include "support/WebServer.h"
#include "ui/headset/MagnifyingGlass.h"
#include "xr/pointing/ControllerHandler.h"
#include "xr/pointing/GazeControl.h"

#include <nlohmann/json.hpp>

namespace lumora {

namespace {

using Texts = std::vector<std::string>;

// A walk, with each way of pointing.

enum class Means { Mouse, Touch, Laser, Gaze };

class HotspotWalk : public HotspotTour, public testing::WithParamInterface<Means> {
protected:
    void Prepare() {
        // The controller and the gaze preference are set before the headset goes on, so the means
        // of pointing is there from the headset's first frame.
        if (GetParam() == Means::Laser) script->next.controllers.right.emplace().aim = Pose();
        if (GetParam() == Means::Gaze) preferences.gazeMode.SetForThisRun(true);
        if (GetParam() == Means::Laser || GetParam() == Means::Gaze) PutOnHeadset();
        world.Run(1);
    }
    void Aim(glm::vec3 point) {
        // Poses of the device are given relative to the rig, so the offset's own rotation is taken
        // out of the direction in the world. Without this a laser or a gaze would miss once the
        // rig has been turned.
        glm::quat toward = glm::inverse(rig.offset->Rotation()) * LookRotation(point - rig.head->Position());
        if (GetParam() == Means::Mouse) world.input.MoveMouse(Camera::Main()->WorldToScreen(point));
        if (GetParam() == Means::Laser) script->next.controllers.right->aim->rotation = toward;
        if (GetParam() == Means::Gaze) script->next.head->rotation = toward;
        world.Run(0.3);
    }
    // Aims 15 degrees below the horizon at the present pan, where these tests place no mark.
    void LookAway() { Aim(rig.head->Position() + PanTiltPoint(GetCameraPan(), -15, 9)); }
    void Press(const Object& target) {
        // Taken before aiming, because with a gaze the aiming itself turns the view. Only the
        // touch uses it.
        glm::vec2 pixel = OnScreen(target);
        Aim(target.Position());
        switch (GetParam()) {
        case Means::Mouse: return Click();
        // Resting on the mark is the click. The 0.3 seconds of Aim() have already passed, so the
        // full timeout is more than enough.
        case Means::Gaze: return world.Run(GazeControl::timeout);
        case Means::Touch:
            world.input.TouchDown(0, pixel);
            world.Run(0.05);
            world.input.TouchUp(0);
            break;
        case Means::Laser:
            script->next.controllers.right->trigger = true;
            world.Run(0.05);
            script->next.controllers.right->trigger = false;
        }
        world.Run(0.3);
    }
};

TEST_P(HotspotWalk, ReadsADescriptionAndGoesOn) {
    Add("vase", {{"pan", "15"}, {"tilt", "5"}, {"title", "The vase"}, {"description", "Cast in bronze."}});
    Add("door",
        {{"pan", "25"}, {"title", "Out"}, {"x_mode", "node"}, {"x_targetnode", "garden"}, {"target", "70/5/60"}});
    Add("back", {{"pan", "60"}, {"x_mode", "node"}, {"x_targetnode", "hall"}}, "garden");
    Open();
    Prepare();
    EXPECT_EQ(Words("vase"), "");
    // A finger has no hover, so the title before the click is tested for the other three means
    // only.
    if (GetParam() != Means::Touch) {
        Aim(Mark("vase").Position());
        EXPECT_EQ(Words("vase"), "The vase");
        LookAway();
        EXPECT_EQ(Words("vase"), "");
    }

    Press(Mark("vase"));
    world.Run(5); // a resting gaze clicks only once
    // A gaze must leave the mark and come back before it can click again, so each press in this
    // walk is followed by a look aside.
    LookAway();
    EXPECT_EQ(Words("vase"), "The vase|Cast in bronze.");
    Press(Mark("vase"));
    LookAway();
    EXPECT_EQ(Words("vase"), "");

    Press(Mark("door"));
    WaitFor("garden");
    EXPECT_NEAR(GetCameraPan(), 70, 0.1);
    EXPECT_FALSE(Find("vase"));
    // The mark in the garden leads to the hall, which has been visited, so its sign for visited
    // places is on.
    EXPECT_TRUE(Mark("back").Child("UV-Visited")->Active());
    preferences.hotspotsMarkVisitedPanoramas.SetForThisRun(false);
    EXPECT_FALSE(Mark("back").Child("UV-Visited")->Active()) << "the user's choice works at once";
}

INSTANTIATE_TEST_SUITE_P(, HotspotWalk, testing::Values(Means::Mouse, Means::Touch, Means::Laser, Means::Gaze),
                         [](auto& test) { return Split("Mouse Touch Laser Gaze", " ")[size_t(test.param)]; });

// Effects of a click.

class HotspotClicks : public HotspotTour, public GuidedSession {
protected:
    HotspotClicks() {
        GuidedSession::PlugIn();
        EventManager::onAnalytics.Add(*rig.rig, [this](auto&, auto& values) { counted.push_back(values.at("mode")); });
    }
    ~HotspotClicks() override {
        // The modes are shared by all tests, so their own openers are put back here. This happens
        // in the order of replacement, so a test may replace the opener of a mode only once.
        for (auto& [mode, open] : openers) mode->open = open;
    }
    SessionStatus Status() const override { return status; }
    void TakeClick(std::string_view, const Object& target, std::string_view, std::string_view method,
                   std::string_view) override {
        // Keeps the object's name and the method, for example "hotspot_none_hall_vase_0.MyClick".
        // The name is made of the mode, the node, the hotspot's id and its index in the node.
        mirrored.push_back(fmt::format("{}.{}", target.Name(), method));
    }
    /// Until the end of the test.
    template <class F> void SetOpener(HotspotMode& mode, F open) {
        // A null opener means that nobody can open this mode, and the hotspot then falls back to
        // its words.
        openers.emplace_back(&mode, std::exchange(mode.open, open));
    }

    SessionStatus status;
    Texts mirrored, counted;
    std::vector<std::pair<HotspotMode*, decltype(HotspotMode::open)>> openers;
};

TEST_F(HotspotClicks, InAWindowALookClicksNothingThatTheNextPlaceBringsBeforeIt) {
    Add("door", {{"pan", "-30"}, {"x_mode", "node"}, {"x_targetnode", "garden"}});
    Add("back", {{"x_mode", "node"}, {"x_targetnode", "hall"}}, "garden");
    Open();
    preferences.gazeMode.SetForThisRun(true);
    world.Run(1);
    auto look = [&](float heading) {
        // Turns on from the present direction, so look(30) and look(-30) cancel each other.
        rig.head->SetRotation(Euler(0, heading, 0) * rig.head->Rotation());
        world.Run(0.5);
    };
    look(30);
    WaitFor("garden");
    // After the change of node the mark "back" lies in the middle of the view without the viewer
    // having moved. It must not be clicked, however long the view rests there; looking away and
    // back makes it a real look.
    world.Run(5);
    EXPECT_EQ(NodeState::currentNodeId, "garden");
    look(30);
    look(-30);
    WaitFor("hall");
}

TEST_F(HotspotClicks, KeysReachAMarkAndADragOverItIsNoClick) {
    Add("vase", {{"title", "The vase"}, {"description", "Bronze."}});
    Open();
    Point(Mark("vase"));
    world.input.Press();
    // The mouse goes 50 pixels to the right with the button held, which turns the view. The
    // release must not count as a click, although the press began on the mark.
    for (int step = 1; step <= 5; step++) {
        world.Step();
        world.input.MoveMouse({640 + 10 * step, 360});
    }
    world.Run(0.3); // the view does not glide on if the mouse rests before it is released
    world.input.Release();
    world.Step();
    PointAway();
    EXPECT_EQ(Words("vase"), "");

    auto press = [&](Key key) {
        world.input.Press(key);
        world.Step();
        world.input.Release(key);
        world.Run(0.3);
    };
    // Selecting the mark by key shows its title as a pointer does, and Enter then stands for the
    // click.
    press(Key::Tab);
    EXPECT_EQ(Words("vase"), "The vase");
    press(Key::Enter);
    EXPECT_EQ(Words("vase"), "The vase|Bronze.");
}

TEST_F(HotspotClicks, ASecondClickBeforeTheNextPlaceIsSeenIsNotMeantForIt) {
    Add("in", {{"x_mode", "node"}, {"x_targetnode", "garden"}});
    Add("back", {{"x_mode", "node"}, {"x_targetnode", "hall"}}, "garden");
    Open();
    Click(Mark("in"));
    WaitFor("garden");
    // Both marks stand at the same place, so the pointer already rests on "back" when the garden
    // appears. The first click is swallowed, and the next one is taken.
    Click();
    EXPECT_EQ(NodeState::currentNodeId, "garden");
    Click();
    WaitFor("hall");
}

TEST_F(HotspotClicks, TwoPointersAreOneVisit) {
    Add("vase", {{"lumo_h_onenter", "setVariable(visits, +, 1)"}, {"lumo_h_onexit", "setVariable(visits, *, 10)"}});
    SkinVariables::CreateVariable("visits", "number", "0");
    Open();
    Point(Mark("vase"));
    // A second pointer on the same mark. Entering adds 1 and leaving multiplies by 10, so the
    // number tells what has run: a second entry would give 2, and leaving with the first pointer
    // alone would give 10. The exit may run only after the last pointer has gone.
    pointers.SetRay(PointerId::FirstRay + 9, {rig.head->Position(), {0, 0, 1}}, false);
    world.Step();
    PointAway();
    EXPECT_EQ(SkinVariables::GetNumber("visits"), 1);
    pointers.RemoveRay(PointerId::FirstRay + 9);
    EXPECT_EQ(SkinVariables::GetNumber("visits"), 10);
}

TEST_F(HotspotClicks, OneDescriptionAtATimeAndAClickBesideClosesIt) {
    Add("left", {{"pan", "20"}, {"description", "A"}, {"target", "LEFT"}, {"lumo_h_onclose", "menu()"}});
    Add("right", {{"pan", "-10"}, {"description", "B"}});
    Open();
    Click(Mark("left"));
    Click(Mark("right"));
    EXPECT_EQ(Words("left") + Words("right"), "B");
    // Opening the right description closes the left one, and that runs its onclose script once,
    // just as closing it by hand would.
    EXPECT_EQ(asked, Texts{"menu"});
    PointAway();
    Click();
    EXPECT_EQ(Words("right"), "");

    // With this setting off, a second description leaves the first one open, so both texts are
    // read.
    Customization::Get().appSettings.closeOpenHotspots = false;
    Click(Mark("left"));
    Click(Mark("right"));
    EXPECT_EQ(Words("left") + Words("right"), "AB");
}

TEST_F(HotspotClicks, WhatNobodyOpensShowsItsWords) {
    const Texts modes{"image", "video", "audio", "pdf", "url", "question"};
    for (auto& mode : modes) Add(mode, {{"x_mode", mode}, {"x_url", "thing"}, {"description", "About " + mode}});
    for (auto* mode : {&HotspotModes::image, &HotspotModes::video, &HotspotModes::audio, &HotspotModes::pdf})
        SetOpener(*mode, nullptr);
    Open();
    for (auto& mode : modes) {
        Find(mode)->MyClick();
        world.Run(0.3);
        // The hotspot's own description comes first and the notice follows as a further line. The
        // click is counted all the same, under the name of the mode.
        EXPECT_TRUE(Words(mode).ends_with("About " + mode + "|Lumora can not open this here.")) << Words(mode);
        EXPECT_EQ(counted.back(), mode);
    }
}

TEST_F(HotspotClicks, MediaGoToWhoOpensThem) {
    Texts opened;
    SetOpener(HotspotModes::image, [&](HotspotVR& owner, const MediaRequest& request) {
        opened.push_back(request.address);
        // The object that the opener returns becomes the hotspot's medium. Its name must be the
        // requested one, as the test finds it by that name; the second click destroys it without
        // calling the opener again.
        return &Object::Create(request.objectName, owner.GetObject());
    });
    Add("painting", {{"x_mode", "image"}, {"x_url", "c.jpg"}});
    Open();
    const char* picture = "mediaImage_hall_hotspot_image_hall_painting_0";
    Click(Mark("painting"));
    EXPECT_TRUE(World::Get().Find(picture));
    Click(Mark("painting"));
    EXPECT_FALSE(World::Get().Find(picture));
    EXPECT_EQ(opened, Texts{"c.jpg"});
}

TEST_F(HotspotClicks, ADocumentsAddressSaysHowWideItStands) {
    const std::string file = TourState::loadingXmlPath + "a.pdf";
    // The first address asks for a width of 120, which is cut to 80, and the parameter is taken
    // off the address. In the second the value is no number, so the width is 50 and the address
    // stays as it was.
    const Texts addresses{file + "?vrfov=120", "https://b.example/b.pdf?key=1&vrfov=abc"};
    for (auto& address : addresses) Add(address, {{"x_mode", "pdf"}, {"x_url", address}});
    Open();
    Texts opened;
    for (auto& id : addresses) {
        Find(id)->MyClick();
        auto& overlay = *Find(id)->Media()->Get<MediaOverlay>();
        opened.push_back(overlay.options["x_url"] + " " + overlay.options["fov"]);
        overlay.GetObject().Destroy();
    }
    EXPECT_EQ(opened, (Texts{file + " 80", addresses[1] + " 50"}));
}

TEST_F(HotspotClicks, ADescriptionHoldsOtherHotspots) {
    // The two nested marks that may stand in the text are the door, which is itself hidden in the
    // hall, and the film. The sign only has words and the horn only has a script, so both are left
    // out with a message to the author.
    Add("urns",
        {{"description",
          R"(Stone.<hotspot a="1" id="door_hidden"><hotspot id="sign"><hotspot id="horn"><hotspot id="film"></hotspot>)"}});
    Add("sign", {{"pan", "90"}, {"title", "A sign"}});
    // A set, because the text may be built more than once during the three clicks and the same
    // message may then come again.
    std::set<std::string> mistakes;
    auto listening = EventManager::onAuthorError.Add([&](auto& text) { mistakes.insert(text); });
    Add("film", {{"pan", "90"}, {"title", "Clipping"}, {"description", "In May."}, {"x_mode", "video"}});
    Add("door_hidden", {{"title", "Out"}, {"x_mode", "node"}, {"x_targetnode", "garden"}});
    Add("horn", {{"pan", "90"}, {"title", "A horn"}, {"lumo_h_onclick", "wait(1)"}});
    SetOpener(HotspotModes::video, nullptr);
    Open();
    // Three clicks open, close and open it again. The nested marks must be there once and not pile
    // up.
    for (int time = 0; time < 3; time++) Click(Mark("urns"));
    EXPECT_EQ(Words("urns"), "Stone.|Out|Clipping");
    constexpr auto leftOut = "The hotspot \"{}\" is left out: the text of \"urns\" holds it, and {}";
    EXPECT_EQ(mistakes, (std::set{fmt::format(leftOut, "horn", "only hotspots with a link stand in a text"),
                                  fmt::format(leftOut, "sign", "it opens nothing but a text itself")}));

    Object& urns = Find("urns")->GetObject();
    // Since nobody opens videos here, the film's own title and text appear in the place of the
    // list. The numbers 2 and 3 in the names are the indices of the records in the order they were
    // added.
    Click(*urns.FindBelow("hotspot_video_hall_film_2_nested"));
    EXPECT_TRUE(Words("urns").starts_with("Clipping|In May.")) << Words("urns");
    Click(*urns.FindBelow("hotspot_node_hall_door_hidden_3_nested"));
    WaitFor("garden");
}

TEST_F(HotspotClicks, PicturesAndSoundsInADescriptionOpenAtTheirOwnMarks) {
    Texts opened;
    for (auto* mode : {&HotspotModes::image, &HotspotModes::audio})
        SetOpener(*mode, [&](HotspotVR& owner, const MediaRequest& request) {
            // The owner is the hotspot that was asked for, and the mark is the one at which the
            // medium is to stand. They differ for the hidden plan: it has no visible mark, so it
            // opens at the urns.
            opened.push_back(owner.hotspotId + " at " + request.mark->hotspotId);
            return &Object::Create(request.objectName);
        });
    Add("urns", {{"description", R"(<hotspot id="vase"><hotspot id="bell"><hotspot id="plan_hidden">)"}});
    Add("vase", {{"pan", "20"}, {"x_mode", "image"}, {"x_url", "a.jpg"}});
    Add("bell", {{"pan", "-20"}, {"x_mode", "audio"}, {"x_url", "a.ogg"}});
    Add("plan_hidden", {{"pan", "20"}, {"x_mode", "image"}, {"x_url", "b.jpg"}});
    Open();
    auto clickInText = [&](const char* copy) {
        Click(Mark("urns"));
        Click(*Find("urns")->GetObject().FindBelow(copy));
        EXPECT_EQ(Words("urns"), "");
    };
    clickInText("hotspot_image_hall_vase_1_nested");
    EXPECT_TRUE(Find("vase")->IsOpen());
    // The bell is clicked three times: it starts, stops and starts again. The opener is called for
    // the two starts only, so "bell at bell" stands twice in the expected list.
    for (bool sounds : {true, false, true}) {
        clickInText("hotspot_audio_hall_bell_2_nested");
        EXPECT_EQ(Find("bell")->Media() != nullptr, sounds);
    }
    clickInText("hotspot_image_hall_plan_hidden_3_nested");
    EXPECT_EQ(opened, (Texts{"vase at vase", "bell at bell", "bell at bell", "plan_hidden at urns"}));
}

TEST_F(HotspotClicks, ADescriptionHoldsButtons) {
    Add("urns", {{"description", R"(Stone. { "buttons": {"button0": {"type": "showimage", "id": "plan_hidden",
        "startname": "Show {it}", "stopname": "Hide it"}, "button1": {"type": "playaudio", "id": "gone", "startname": "Play"},
        "button2": {"type": "playaudio", "id": "gone"}}})"}});
    Add("plan_hidden", {{"pan", "20"}});
    Open();
    Click(Mark("urns"));
    // Two buttons name a sound that does not exist, but the notice is shown just once. The braces
    // in "Show {it}" are plain text and must survive the reading of the JSON.
    EXPECT_EQ(Words("urns"), "Stone.|Show {it}|Audio not found");
    Click(*Find("urns")->GetObject().FindBelow("Button0"));
    EXPECT_TRUE(Mark("plan_hidden").ActiveInScene());
    // The button shows the hidden plan and then takes the name for stopping, so the words tell the
    // state of what it controls.
    EXPECT_EQ(Words("urns"), "Stone.|Hide it|Audio not found");
}

static std::array<glm::vec3, 4> PanelInWorld(const HotspotVR& hotspot) {
    return hotspot.GetObject().FindBelow("Panel")->Get<Rectangle>()->WorldCorners();
}

static Rect RectOnScreen(const std::array<glm::vec3, 4>& corners) {
    // Corners 0 and 2 lie opposite each other, the first with the smaller coordinates. The result
    // fits a panel that stands upright before the camera and is not turned.
    glm::vec2 min = Camera::Main()->WorldToScreen(corners[0]), max = Camera::Main()->WorldToScreen(corners[2]);
    return {min, max - min};
}
static Rect PanelOnScreen(const HotspotVR& hotspot) { return RectOnScreen(PanelInWorld(hotspot)); }

TEST_F(HotspotClicks, ANameThatAlwaysShowsIsPartOfItsMarkButTakesNoOther) {
    preferences.alwaysShowTitles.SetForThisRun(true);
    Add("vase", {{"pan", "-2"}, {"title", "Vase"}, {"description", "Bronze."}});
    Add("door", {{"pan", "8"}, {"title", "A name that is long enough"}, {"description", "Oak."}});
    Open();
    const Object& name = *Find("door")->GetObject().FindBelow("US-TitlePlate");
    // Makes sure that the case is the intended one: the long name of the door covers the vase's
    // mark. A click there must still go to the vase.
    ASSERT_TRUE(RectOnScreen(name.Get<Rectangle>()->WorldCorners()).Contains(OnScreen(Mark("vase"))));
    Click(Mark("vase"));
    EXPECT_EQ(Words("vase"), "Vase|Bronze.");
    Click(Mark("vase"));
    // Halfway between the marks there is only the name, and a click on it counts for the door to
    // which it belongs.
    world.input.MoveMouse(glm::mix(OnScreen(Mark("door")), OnScreen(Mark("vase")), 0.5f));
    world.Run(0.3);
    Click();
    EXPECT_EQ(Words("door"), "A name that is long enough|Oak.");
}

TEST_F(HotspotClicks, ALinkInADescriptionOpensLikeAMark) {
    Texts opened;
    SetOpener(HotspotModes::image, [&](HotspotVR&, const MediaRequest& request) {
        opened.push_back(request.address);
        return nullptr;
    });
    Add("urns", {{"description", R"(<p>See <a href="a.jpg">one</a>, <a href="../../b.jpg">two</a> or
        <a href="{garden}">the garden</a>, or <a href="cmd:menu;exit">the menu</a>.</p>)"}});
    Open();
    auto clickLink = [&](std::string_view address) {
        Click(Mark("urns"));
        const Label* text = nullptr;
        for (Label* label : Find("urns")->GetObject().GetAllBelow<Label>())
            if (label->Text().find("<link=") != std::string::npos) text = label;
        ASSERT_TRUE(text);
        const Rect& place = text->Place().Local();
        std::vector<glm::vec2> points;
        // Searches the text in steps of 5 units for points at which it reports this link, then
        // clicks the middle one of those found. A point from the list is on the link even if the
        // link runs over two lines, which the middle of its outline might not be.
        for (float y = place.min.y; y < place.Max().y; y += 5)
            for (float x = place.min.x; x < place.Max().x; x += 5)
                if (text->LinkAt({x, y}) == address) points.emplace_back(x, y);
        ASSERT_FALSE(points.empty()) << address;
        glm::vec3 middle(points[points.size() / 2], 0);
        world.input.MoveMouse(Camera::Main()->WorldToScreen(text->GetObject().ToWorld(middle)));
        world.Run(0.3);
        Click();
    };
    clickLink("a.jpg");
    EXPECT_EQ(opened, Texts{TourState::Named("a.jpg").Text()});
    EXPECT_EQ(Words("urns"), "");
    // What is sent to other devices is the link in the text and not a click on the mark, which
    // would only close the description there.
    EXPECT_EQ(mirrored.back(), "hotspot_none_hall_urns_0.OpenLinkAt");

    Click(Mark("urns"));
    PointAway();
    for (Key key : {Key::Tab, Key::Right, Key::Right, Key::Left, Key::Enter}) {
        world.input.Press(key);
        world.Step();
        world.input.Release(key);
        world.Run(0.3);
    }
    EXPECT_EQ(opened.size(), 2u) << "keys open it, too";
    EXPECT_EQ(Words("urns"), "");

    clickLink("../../b.jpg");
    EXPECT_EQ(opened.size(), 2u) << "the tour's limits hold";
    world.Logged("Refused, as it leaves its folder");
    EXPECT_TRUE(Words("urns").find("outside") != std::string::npos) << Words("urns");
    // The refused link has left the description open with its message. This click closes it, so
    // that the one inside clickLink opens it again.
    Click(Mark("urns"));
    clickLink("cmd:menu;exit");
    EXPECT_EQ(asked, Texts{"menu"}) << "a link is no script, as it may hold what somebody has typed";
    clickLink("{garden}");
    WaitFor("garden");
}

TEST_F(HotspotClicks, ADescriptionOpensWhereThereIsRoomAndLeavesItsMarkFree) {
    const Texts pans{"0", "30", "-30"}, tilts{"0", "16", "-16"}, sides{"", "left", "right", "top", "bottom"};
    size_t wished = 0;
    for (auto& pan : pans)
        for (auto& tilt : tilts)
            Add(pan + "," + tilt, {{"pan", pan},
                                   {"tilt", tilt},
                                   {"title", "Long"},
                                   {"description", std::string(900, 'x')},
                                   {"target", sides[wished++ % sides.size()]}});
    Open();
    for (glm::ivec2 size : {glm::ivec2(1280, 720), glm::ivec2(640, 360), glm::ivec2(400, 800)}) {
        Display::Resize(size.x, size.y);
        world.Run(0.3);
        const Rect screen{{0, 0}, size};
        for (HotspotVR* hotspot : NodeObjects::All<HotspotVR>()) {
            Object& mark = Mark(hotspot->hotspotId);
            // In a small or narrow window some marks lie outside the picture, and a mouse could
            // not reach them.
            if (!screen.Contains(OnScreen(mark))) continue;
            SCOPED_TRACE(fmt::format("{} on {} x {}", hotspot->hotspotId, size.x, size.y));
            Click(mark);
            Rect panel = PanelOnScreen(*hotspot);
            EXPECT_TRUE(screen.Contains(panel.min) && screen.Contains(panel.Max()));
            // The mark must stay uncovered, because the next click, made without moving the mouse,
            // has to meet it again and close the description.
            EXPECT_FALSE(panel.Contains(OnScreen(mark)));
            Click();
            EXPECT_FALSE(hotspot->IsOpen());
        }
    }
}

TEST_F(HotspotClicks, WhatAScriptOpensBehindTheViewerComesBeforeThem) {
    SetOpener(HotspotModes::video, [&](HotspotVR& owner, const MediaRequest& request) {
        Object* film = MediaHandler::OpenVideo(owner, request);
        // The overlay is the real one, but its player is switched off, so the test needs no film
        // file.
        film->Get<OverlayFilm>()->SetEnabled(false);
        return film;
    });
    Add("sign", {{"pan", "170"}, {"title", "Look"}, {"description", "Here."}});
    Add("film", {{"pan", "170"}, {"x_mode", "video"}, {"x_url", "a.mp4"}});
    Open();
    Find("sign")->Click();
    world.Run(0.5);
    const Rect screen{{0, 0}, {1280, 720}};
    Rect panel = PanelOnScreen(*Find("sign"));
    EXPECT_TRUE(screen.Contains(panel.min) && screen.Contains(panel.Max()));
    // The mark is out of sight behind the viewer and cannot be clicked to close the description,
    // so the panel has a button for it.
    EXPECT_EQ(Words("sign"), "Look|Here.|Close");
    Click(*Find("sign")->GetObject().FindBelow("Close"));
    EXPECT_FALSE(Find("sign")->IsOpen());

    PutOnHeadset();
    Find("film")->Click();
    // A product above 0.99 means that the film faces the same way as the viewer to within about 8
    // degrees.
    EXPECT_GT(glm::dot(Find("film")->Media()->Forward(), rig.head->Forward()), 0.99f);
}

TEST_F(HotspotClicks, WhatOpensClosesTheMagnifier) {
    Add("sign", {{"description", "Here."}});
    MagnifyingGlass::Build(rig);
    Open();
    MagnifyingGlass::The().Activate();
    world.Run(0.5);
    Click(Mark("sign"));
    EXPECT_FALSE(MagnifyingGlass::The().IsActive());
}

TEST_F(HotspotClicks, ADescriptionWithManyMarksScrollsAndStaysWholeWhenTheWindowShrinks) {
    std::string text(900, 'x');
    for (int door = 0; door < 30; door++) {
        // The doors stand at pan 90, away from the mark "ways", so they matter only as entries in
        // the text.
        Add(fmt::format("door{}", door), {{"pan", "90"}, {"title", "A door"}, {"x_mode", "menu"}});
        text += fmt::format(R"(<hotspot id="door{}">)", door);
    }
    Add("ways", {{"title", "Many"}, {"description", text}});
    Open();
    Click(Mark("ways"));
    for (glm::ivec2 size : {glm::ivec2(1280, 720), glm::ivec2(800, 600), glm::ivec2(400, 800)}) {
        Display::Resize(size.x, size.y);
        world.Run(0.3);
        Rect screen{{0, 0}, size}, panel = PanelOnScreen(*Find("ways"));
        EXPECT_TRUE(screen.Contains(panel.min) && screen.Contains(panel.Max())) << size.x;
        EXPECT_FALSE(panel.Contains(OnScreen(Mark("ways")))) << size.x;
    }
    Object& last = *Find("ways")->GetObject().FindBelow("hotspot_menu_hall_door29_29_nested");
    // Selecting the last entry, as keys would do, must scroll the list until the entry lies inside
    // the panel. The index is 29 because the thirty doors were added before "ways".
    pointers.Select(&last);
    world.Run(0.3);
    EXPECT_TRUE(PanelOnScreen(*Find("ways")).Contains(OnScreen(last)));
}

TEST_F(HotspotClicks, AnAreasNameStaysInTheWindow) {
    Add("hall", {{"type", "Poly"},
                 {"polytype", "polystring"},
                 {"vertices", "-60|-60|60|-60|60|60|-60|60"},
                 {"title", "The long corridor on the first floor"}});
    Open();
    for (glm::ivec2 size : {glm::ivec2(1280, 720), glm::ivec2(400, 800)}) {
        Display::Resize(size.x, size.y);
        const Rect screen{{0, 0}, size};
        for (glm::vec2 part : {glm::vec2(0.1f), glm::vec2(0.5f), glm::vec2(0.95f)}) {
            world.input.MoveMouse(part * glm::vec2(size));
            world.Run(0.3);
            ASSERT_FALSE(ControllerHandler::activeTitle->Text().empty());
            Rect name = RectOnScreen(ControllerHandler::activeTitle->Place().WorldCorners());
            EXPECT_TRUE(screen.Contains(name.min) && screen.Contains(name.Max())) << size.x << " " << part.x;
        }
    }
}

TEST_F(HotspotClicks, InAHeadsetADescriptionOpensWhereItsViewerLooks) {
    for (std::string pan : {"0", "25", "-25"})
        Add(pan, {{"pan", pan}, {"title", "The vase"}, {"description", std::string(900, 'x')}});
    Open();
    PutOnHeadset();
    world.Run(0.3);
    for (std::string pan : {"0", "25", "-25"}) {
        Click(Mark(pan));
        for (glm::vec3 corner : PanelInWorld(*Find(pan))) {
            glm::vec3 way = corner - rig.head->Position();
            // Measures the panel's corners from the head, sideways and then up and down. No corner
            // may lie further than 31 degrees from straight ahead, whichever mark was clicked.
            EXPECT_LT(std::abs(glm::degrees(std::atan2(way.x, way.z))), 31) << pan;
            EXPECT_LT(std::abs(glm::degrees(std::asin(way.y / glm::length(way)))), 31) << pan;
        }
    }
}

TEST_F(HotspotClicks, InAHeadsetADescriptionIsNotSeenAskewAndWithoutItWhole) {
    Add("vase", {{"pan", "20"}, {"tilt", "10"}, {"title", "The vase"}, {"description", std::string(900, 'x')}});
    Display::Resize(1280, 720);
    Open();
    PutOnHeadset();
    world.Run(0.3);
    Click(Mark("vase"));
    auto corners = PanelInWorld(*Find("vase"));
    glm::vec3 head = rig.head->Position();
    // Corners 0 and 3 are the two ends of one edge. If the head is equally far from both, the
    // panel is turned towards the viewer.
    EXPECT_NEAR(glm::distance(corners[0], head), glm::distance(corners[3], head), 0.1);

    XRManager::The().StopXR();
    // Leaving the headset takes several frames. Measuring before it is over would use the wrong
    // camera.
    ASSERT_TRUE(world.StepUntil([] { return !XRManager::vrActive && !XRManager::The().InitInProgress(); }));
    world.Run(0.3);
    Rect screen{{0, 0}, Display::Size()}, panel = PanelOnScreen(*Find("vase"));
    EXPECT_TRUE(screen.Contains(panel.min) && screen.Contains(panel.Max()));
}

TEST_F(HotspotClicks, AnAreaShowsItsDescriptionUnlessAScriptAnswers) {
    // The same area stands in both nodes, without a script in the hall and with one in the garden,
    // so the same click on its middle at pan 25 shows the difference.
    for (std::string script : {"", "menu()"})
        Add("boat" + script,
            {{"type", "Poly"},
             {"polytype", "polystring"},
             {"vertices", "20|-5|30|-5|30|5|20|5"},
             {"title", "The boat"},
             {"description", "Blue."},
             {"lumo_h_onclick", script}},
            script.empty() ? "hall" : "garden");
    Object& middle = Object::Create("Middle");
    middle.SetPosition(PanTiltPoint(25, 0, 9));
    Open();
    Click(middle);
    EXPECT_EQ(Words("boat"), "The boat|Blue.|Close");
    Click(*Find("boat")->GetObject().FindBelow("Close"));
    EXPECT_EQ(Words("boat"), "");
    EXPECT_EQ(mirrored.back(), "hotspot_none_hall_boat_0.CloseDescription");

    Open("garden");
    Click(middle);
    EXPECT_EQ(Words("boatmenu()"), "");
    EXPECT_EQ(asked, Texts{"menu"});
}

TEST_F(HotspotClicks, MarkersChangeWhatAClickIs) {
    Add("a_HOVER", {{"x_mode", "menu"}, {"lumo_h_onclick", "setTitle(Clicked)"}});
    Add("b_timer12_", {{"pan", "90"}, {"x_mode", "xml"}, {"x_url", "twelve"}});
    Add("c_timer_hidden", {{"pan", "90"}, {"x_mode", "xml"}, {"x_url", "five"}});
    Add("d_TIMER1", {{"pan", "90"}, {"x_mode", "xml"}, {"x_url", "never"}});
    Open();
    Click(Mark("a_HOVER"));
    EXPECT_EQ(Words("a_HOVER"), "Clicked");
    // Pointing at the mark is already its click, and the button pressed afterwards adds no second
    // one. Its script takes the place of the mode, so the menu is neither asked for nor counted.
    EXPECT_EQ(mirrored, Texts{"hotspot_menu_hall_a_HOVER_0.MyClick"});
    EXPECT_TRUE(asked.empty() && counted.empty());
    StateManager::appState = AppState::Menu;
    world.Run(5);
    EXPECT_EQ(asked, Texts{}) << "who is in the menu stays there";
    StateManager::appState = AppState::Tour;
    // The time in the menu has counted, but the opening was held back, so it follows at once on
    // return. A timer without a number takes 5 seconds, the other one 12; the marker in capitals
    // does not work as a timer.
    world.Run(0.1);
    EXPECT_EQ(asked, Texts{TourState::Named("five").Text()});
    world.Run(30);
    EXPECT_EQ(asked, (Texts{TourState::Named("five").Text(), TourState::Named("twelve").Text()}));
}

TEST_F(HotspotClicks, AGuideHoldsTheUsersClicksButNotHisOwn) {
    Add("vase", {{"title", "The vase"}, {"description", "Bronze."}});
    Open();
    status = {.available = true, .joined = true, .locked = true};
    Click(Mark("vase"));
    EXPECT_EQ(Words("vase"), "");
    // The second click comes too soon, so it is ignored.
    Unsent ofGuide(Reach::Repeated);
    // Calls the method by name, as a message from the guide does, and is therefore let through
    // while the viewer's own click is locked.
    for (int time = 0; time < 2; time++) MethodTable::Call(Find("vase")->GetObject(), "HotspotVR", "MyClick");
    EXPECT_EQ(Words("vase"), "The vase|Bronze.");
}

TEST_F(HotspotClicks, AClickThatClosesOpensNothingForWhoCameLater) {
    Add("vase", {{"title", "The vase"}, {"description", "Bronze."}});
    Open();
    for (int time = 0; time < 2; time++) Click(Mark("vase"));
    // The closing click is sent as CloseDescription. If it were sent as a second MyClick, a device
    // that joined in between and has the description closed would open it.
    EXPECT_EQ(mirrored, (Texts{"hotspot_none_hall_vase_0.MyClick", "hotspot_none_hall_vase_0.CloseDescription"}));
}

TEST_F(HotspotClicks, AClickThatOpensClosesNothingForWhoHasItOpen) {
    Add("vase", {{"title", "The vase"}, {"description", "Bronze."}});
    Open();
    // With "opens" or "ends" a click brings about that state and does nothing if it is there
    // already; without a word it switches. So the second "opens" leaves the description open, and
    // "ends" after a closing click leaves it closed.
    for (auto [aim, open] : {std::pair("opens", true), {"opens", true}, {"", false}, {"ends", false}, {"", true}}) {
        MethodTable::Call(Find("vase")->GetObject(), "HotspotVR", "MyClick", aim);
        EXPECT_EQ(Find("vase")->IsOpen(), open) << aim;
        // Lets enough time pass that the next click is not ignored for coming too soon.
        world.Run(1);
    }
}

TEST_F(HotspotClicks, AWatcherSeesTheSameHoweverOftenHeIsTold) {
    Add("vase", {{"title", "Vase"}, {"description", "Bronze."}});
    Open();
    HotspotVR& vase = *Find("vase");
    std::string closed = vase.GetState();
    EXPECT_EQ(closed, R"({"initialized":true,"title":"Vase","description":"","open":false,"active":true,)"
                      R"("lockTitle":false,"descriptionShowing":false,"imageShowing":false,"openImage":"",)"
                      R"("openPdf":"","openVideo":"","openAudio":"","openWeb":""})");
    vase.MyClick();
    std::string open = vase.GetState();
    // The states come repeated and in both directions. After each one the hotspot must report
    // exactly what it was told, so applying a state twice must not switch anything back.
    for (auto& state : {open, open, closed, closed, open}) {
        vase.SetState(state);
        EXPECT_EQ(vase.GetState(), state);
    }
    vase.SetState("{");
    EXPECT_TRUE(world.Logged("[HotspotVR SetState] Exception error"));
    // Text that cannot be parsed is logged, and the last good state, which was open, stays.
    EXPECT_TRUE(vase.IsOpen());
}

TEST_F(HotspotClicks, WhatIsNotSeenIsNotClicked) {
    Add("urns_hidden_init", {{"description", R"(Stone.<hotspot id="door">)"}});
    Add("door", {{"pan", "90"}, {"title", "Out"}, {"x_mode", "menu"}});
    Open();
    // The marker _init clicks the hotspot at the start, but while it is hidden its open
    // description must not be seen. The show command then reveals the text together with the
    // nested mark.
    EXPECT_EQ(Words("urns_hidden_init"), "");
    VRScript::ExecuteCommands(nullptr, "show(urns*)");
    world.Run(0.3);
    EXPECT_EQ(Words("urns_hidden_init"), "Stone.|Out");

    rig.rig->SetPosition(ViewDistances::menuPosition);
    // Pan 90 is heading -90, so the viewer faces the mark. If nothing is hit, it is not because of
    // the direction.
    rig.rig->SetRotation(Euler(0, -90, 0));
    world.Step();
    EXPECT_TRUE(pointers.AllAt(OnScreen(Mark("door"))).empty())
        << "seen from the menu, the node lies beyond the horizon";
}

TEST_F(HotspotClicks, WordsFollowTheLanguageBothWays) {
    Customization::Get().appSettings.allowTourTranslation = true;
    XmlResult languages = ParseXml(R"(<translations><json>{"languages": ["de"], "projectLanguage": "en",
        "translations": {"Urns": ["Urnen"], "Stone.": ["Stein."]}}</json>
        <projecttranslation langcode="en" langname="English"/>
        <projecttranslation langcode="de" langname="Deutsch"/></translations>)");
    ProjectTranslation::StoreTourTranslations(languages.Root());
    Add("urns", {{"title", "Urns"}, {"description", "Stone."}});
    Open();
    Click(Mark("urns"));
    ProjectTranslation::SetLanguage("de");
    // The description is open while the language changes, so the words must be replaced in place.
    // Going back to English has to bring the author's text and not translate the German one.
    EXPECT_EQ(Words("urns"), "Urnen|Stein.");
    ProjectTranslation::SetLanguage("en");
    EXPECT_EQ(Words("urns"), "Urns|Stone.");
    // The translations are shared by the whole program and would otherwise reach the next test.
    ProjectTranslation::ResetTranslations();
}

TEST_F(HotspotClicks, WordsFollowTheirVariablesWhileSomebodyReads) {
    for (auto* name : {"coins", "keys"}) SkinVariables::CreateVariable(name, "number", "0");
    SkinVariables::CreateVariable("verses", "text", "");
    auto add = [](const char* name) { SkinVariables::SetVariableValue(name, VariableOperation::Add, "1"); };
    Add("purse_showtitle", {{"title", "Coins: {[coins]}"}});
    Add("story", {{"pan", "20"}, {"tilt", "8"}, {"description", "$(*coins) coins. $(*verses)"}});
    Add("sign", {{"pan", "170"}, {"description", "$(*verses)"}});
    Open();
    add("coins");
    EXPECT_EQ(Words("purse_showtitle"), "Coins: 1");
    // The new title names another variable, so the mark must now follow "keys", although it was
    // built with "coins".
    Find("purse_showtitle")->SetTitle("Keys: {[keys]}");
    add("keys");
    EXPECT_EQ(Words("purse_showtitle"), "Keys: 1");

    Click(Mark("story"));
    SkinVariables::SetVariableValue("verses", VariableOperation::Set, std::string(3000, 'x'));
    world.Step();
    Rect screen{{0, 0}, Display::Size()}, panel = PanelOnScreen(*Find("story"));
    EXPECT_TRUE(screen.Contains(panel.min) && screen.Contains(panel.Max()));
    auto& scrolled = *Find("story")->GetObject().GetBelow<ScrollView>();
    // The reader is halfway down a text that has to scroll. When a number in it changes, the text
    // is laid out again, and the position must stay at 0.5 and not jump to the start.
    scrolled.SetNormalised({0, 0.5f});
    add("coins");
    world.Step();
    EXPECT_TRUE(Words("story").starts_with("2 coins")) << Words("story");
    EXPECT_NEAR(scrolled.Normalised().y, 0.5, 0.01);

    Find("sign")->Click();
    world.Run(0.5);
    const Object& opened = *Find("sign")->GetObject().FindBelow("Description");
    glm::vec3 place = opened.Position();
    // The sign was opened by a script before the viewer, who then turns 40 degrees away. A change
    // of the text may alter the panel's size but must not place it anew in the new direction.
    rig.head->SetRotation(Euler(0, 40, 0));
    SkinVariables::SetVariableValue("verses", VariableOperation::Set, "One");
    world.Step();
    EXPECT_LT(glm::distance(opened.Position(), place), 0.01) << "it follows whoever looks elsewhere";
}

TEST_F(HotspotClicks, ADescriptionsButtonsSpeakItsLanguage) {
    Customization::Get().appSettings.allowTourTranslation = true;
    auto buttons = [](std::string_view start, std::string_view stop) {
        // Double braces are how the format string writes single ones; only the two pairs of quoted
        // empty braces are filled in.
        return fmt::format(R"({{"buttons": {{"button0": {{"type": "showimage", "id": "plan_hidden", "startname": "{}",
            "stopname": "{}"}}}}}})",
                           start, stop);
    };
    const std::string shows = buttons("Show", "Hide");
    Json texts{{"languages", {"de"}},
               {"projectLanguage", "en"},
               {"translations",
                {{"Stone. " + shows, {"Stein. " + buttons("Zeigen", "Verbergen")}}, {"Wood. " + shows, {"Holz."}}}}};
    XmlResult languages = ParseXml(fmt::format(R"(<translations><json><![CDATA[{}]]></json>
        <projecttranslation langcode="en" langname="English"/>
        <projecttranslation langcode="de" langname="Deutsch"/></translations>)",
                                               texts.dump()));
    ProjectTranslation::StoreTourTranslations(languages.Root());
    Add("urns", {{"description", "Stone. " + shows}});
    Add("box", {{"pan", "-20"}, {"description", "Wood. " + shows}});
    Add("plan_hidden", {{"pan", "20"}});
    Open();
    Click(Mark("urns"));
    Click(*Find("urns")->GetObject().FindBelow("Button0"));
    EXPECT_EQ(Words("urns"), "Stone.|Hide");
    ProjectTranslation::SetLanguage("de");
    world.Step();
    // The plan is already visible, so the translated button must appear with its name for hiding.
    // The change of language must not reset what the button controls.
    EXPECT_EQ(Words("urns"), "Stein.|Verbergen");
    EXPECT_TRUE(Mark("plan_hidden").ActiveInScene());
    Click(Mark("box"));
    EXPECT_EQ(Words("box"), "Holz.|Hide") << "a translation without buttons keeps those of the author";
    ProjectTranslation::ResetTranslations();
}

TEST_F(HotspotClicks, WordsNameValuesOfTheProgramUnlessTheTourHasItsOwn) {
    Customization::Get().appSettings.appName = "Player";
    SkinVariables::CreateVariable("appversion", "text", "autumn");
    Add("about", {{"description", "$(*appname), $(*appversion), $(*nosuch)"}});
    Open();
    Click(Mark("about"));
    // The name comes from the settings because the tour has no variable of that name. The version
    // comes from the tour's own variable, and an unknown name leaves nothing behind. Titles follow
    // the same rule and do not mind capitals.
    EXPECT_EQ(Words("about"), "Player, autumn, ");
    EXPECT_EQ(SkinPlaceholders::TitleForReaders("{[APPNAME]}, {[appversion]}"), "Player, autumn");
}

// Scripts.

TEST_F(HotspotClicks, ScriptsRunAtTheStartAndLeadOn) {
    Add("key_hidden", {{"x_mode", "command"}, {"x_url", "setVariable(found, =, true); goto(garden, 40)"}});
    Add("bell_INIT", {{"pan", "90"}, {"x_mode", "command"}, {"x_url", "cmd:menu"}});
    Add("clock", {{"pan", "90"}, {"lumo_h_onstart", "wait(2); show(key*); wait(20); menu()"}});
    Add("chest_showtitle", {{"lumo_h_onstart", "checkVariable(found, =, true, setTitle('Open'), hide())"}}, "garden");
    Open();
    EXPECT_EQ(asked, Texts{"menu"});
    // The key is still hidden, so this click must not run its script. After two seconds the clock
    // has shown it, and the same click leads to the garden.
    Click(Mark("key_hidden"));
    EXPECT_EQ(NodeState::currentNodeId, "hall");
    world.Run(2);
    Click(Mark("key_hidden"));
    WaitFor("garden");
    EXPECT_NEAR(GetCameraPan(), 40, 0.1);
    // The variable set in the hall is found in the garden, where the start script takes the first
    // of its two branches and does not hide the chest.
    EXPECT_EQ(Words("chest_showtitle"), "Open");
    world.Run(30);
    EXPECT_EQ(asked, Texts{"menu"}) << "the clock's script ends with its node";
}

TEST_F(HotspotClicks, WhoIsBackFromAPlaceThatDidNotOpenFindsHisMarksAsTheyWereAndKeepsWhatHeHasWon) {
    Add("key_hidden", {{"pan", "30"}});
    Add("door", {{"lumo_h_onclick", "setTitle(door, Shut)"}});
    Add("clock",
        {{"pan", "90"},
         {"lumo_h_onstart", "setVariable(coins, =, 1); lumo.hide(door); wait(1); "
                            "checkVariable(coins, >, 0, runScript('show(key*); goto(garden)'), goto(garden))"}});
    TourState::open.panoDict["hall"].Set("userdata_custom_lumo_n_onstart",
                                         "setTitle(key*, 'Mine, now'); startRepeat(door, 9); menu()");
    // Without its picture the garden cannot open, so the goto in the clock's script fails and the
    // viewer comes back to the hall.
    tour.LosePictures("garden");
    LoadTourData::OpenPanorama("hall");
    ASSERT_TRUE(world.StepUntil([] { return SkinVariables::HasVariable("coins"); }));
    // The start script has set 1. The 7 stands for what the visitor wins afterwards, and the
    // return to the hall must not set it back to 1.
    SkinVariables::SetVariableValue("coins", VariableOperation::Set, "7");
    ASSERT_TRUE(world.StepUntil([&] { return asked.size() == 2; }));
    WaitFor("hall");
    EXPECT_TRUE(world.Logged("No picture of node garden"));
    // Right after the return the key is hidden again, as it was at the start. It is shown later,
    // within the five seconds that follow.
    EXPECT_TRUE(VRScript::GetElement("door")->Hidden() && VRScript::GetElement("key_hidden")->Hidden());
    world.Run(5);
    EXPECT_FALSE(VRScript::GetElement("key_hidden")->Hidden());
    EXPECT_EQ(Find("key_hidden")->Title() + Find("door")->Title(), "Mine, nowShut");
    EXPECT_EQ(SkinVariables::GetNumber("coins"), 7);
    EXPECT_EQ(asked.size(), 2u) << "the menu and the failure, once each";
}

TEST_F(HotspotClicks, HotspotsThatClickEachOtherOrLeaveAtTheStartComeToAnEnd) {
    // "a" and "b" click each other, which would go on without end if a running click could start
    // itself again. Hiding and showing under the pointer could likewise cause one entry after
    // another.
    Add("a", {{"lumo_h_onclick", "click(b); startQuiz(); attentionOn()"}, {"lumo_h_onenter", "hide(); show()"}});
    Add("b", {{"pan", "90"}, {"lumo_h_onclick", "click(a)"}});
    Add("back_init", {{"x_mode", "node"}, {"x_targetnode", "hall"}}, "garden");
    // The mark before it has already left the garden at the start, so this one must not open the
    // menu any more.
    Add("late_init", {{"x_mode", "menu"}}, "garden");
    LoadTourData::OpenPanorama("garden");
    WaitFor("hall");
    Click(Mark("a"));
    EXPECT_EQ(asked, Texts{});
}

TEST_F(HotspotClicks, OtherDevicesHearOnlyOfWhatTheyDoNotDoByThemselves) {
    Add("a", {{"lumo_h_onclick", "click(b); wait(1); click(b)"}, {"lumo_h_onexit", "wait(1); click(c)"}});
    Add("b_init_timer1", {{"pan", "90"}, {"lumo_h_onstart", "wait(1); click(b*)"}});
    Add("b", {{"pan", "90"}});
    Add("c", {{"pan", "90"}});
    Open();
    world.Run(3);
    // Timers and start scripts run on the other devices by themselves, so sending their clicks
    // would make them happen twice.
    EXPECT_EQ(mirrored, Texts{});
    Click(Mark("a"));
    world.Run(3);
    // The two clicks on "b" come from the script of "a", which the others run as well once they
    // get the first click.
    EXPECT_EQ(mirrored, Texts{"hotspot_none_hall_a_0.MyClick"});
    PointAway();
    world.Run(3);
    // Leaving a mark is known only where the pointer is, so here the click made by the script must
    // be sent.
    EXPECT_EQ(mirrored.back(), "hotspot_none_hall_c_3.MyClick") << "they know nothing of pointers";
}

// Links to other tours.

TEST_F(HotspotClicks, AnotherTourIsStartedOnlyWhenItIsThere) {
    WebServer server;
    server.Serve("/good/index.html", {.body = R"(<script src="p.js">pano.readConfigUrlAsync("pano.xml");</script>)"});
    // The file starts with a byte order mark, which must not keep the root element from being
    // recognised.
    server.Serve("/good/pano.xml", {.body = "\xEF\xBB\xBF<panorama/>"});
    server.Serve("/empty.html", {.body = "<p>Hello</p>"});
    server.Serve("/spy.html", {.body = R"("file:///etc/tour.xml")"});
    server.Serve("/broken.xml", {.body = "<tour>"});
    server.Serve("/other.xml", {.body = "<map/>"});
    server.Serve("/login.xml", {.body = "<!DOCTYPE html><p>Log in first<br>"});
    server.Serve("/sealed.xml", {.body = "<encrypted><CipherText>a</CipherText></encrypted>"});
    // There is no page in this folder, so the tour is found under its usual file name. The space
    // is written as %20 in the link and in the address that is passed on.
    server.Serve("/without page/tour.xml", {.body = "<krpano/>"});
    const std::pair<std::string, std::string> links[] = {{"/none/", "File not found"},
                                                         {"/empty.html", "XML not found"},
                                                         {"/spy.html", "XML not found"},
                                                         {"/broken.xml", "Error in tour XML"},
                                                         {"/other.xml", "Invalid tour XML"},
                                                         {"/good", "Away"},
                                                         {"/login.xml", ReasonForUser({Failure::Kind::WebPage})},
                                                         {"/sealed.xml", "Away"},
                                                         {"/without%20page/", "Away"}};
    for (auto& link : links)
        Add(link.first,
            {{"x_mode", "tour"}, {"x_url", server.Address(link.first)}, {"x_targetnode", "pier"}, {"title", "Away"}});
    Open();
    for (auto& link : links) {
        // The click answers at once with LOADING, and the result comes with a later frame. A tour
        // that was found gets its own title back, while a failure puts its reason there.
        Find(link.first)->MyClick();
        EXPECT_EQ(Words(link.first), "LOADING");
        EXPECT_TRUE(world.StepUntil([&] { return Find(link.first)->targetTitle == link.second; })) << link.first;
    }
    EXPECT_EQ(asked, (Texts{server.Address("/good/pano.xml at pier"), server.Address("/sealed.xml at pier"),
                            server.Address("/without%20page/tour.xml at pier")}));
    world.Logged("file:///etc/tour.xml");

    size_t requests = server.Requests().size();
    world.Run(5);
    Find("/other.xml")->MyClick();
    world.Run(1);
    EXPECT_EQ(Words("/other.xml"), "Invalid tour XML");
    // The address answered with something that is no tour, and this is remembered: the reason is
    // shown again without another request.
    EXPECT_EQ(server.Requests().size(), requests);
}

TEST_F(HotspotClicks, AnotherTourIsLookedForAgainWhenItsServerIsBack) {
    WebServer server;
    server.Serve("/away.xml", {.status = 503});
    Add("link", {{"x_mode", "tour"}, {"x_url", server.Address("/away.xml")}, {"title", "Away"}});
    Open();
    Find("link")->MyClick();
    ASSERT_TRUE(world.StepUntil([&] { return Words("link") != "LOADING"; }));
    // A server that is busy for the moment says nothing about the tour itself. Unlike a wrong
    // file, this answer must not be kept, so the click five seconds later asks again.
    EXPECT_EQ(asked, Texts{});
    server.Serve("/away.xml", {.body = "<tour/>"});
    world.Run(5);
    Find("link")->MyClick();
    EXPECT_TRUE(world.StepUntil([&] { return asked.size() == 1; }));
    EXPECT_EQ(Find("link")->targetTitle, "Away");
    world.Run(1);
    Find("link")->MyClick();
    // No frame runs between the click and this line, so a tour that was found once is started
    // again without a new search.
    EXPECT_EQ(asked.size(), 2u);
}

TEST_F(HotspotClicks, AnotherTourIsAwaitedWhileItsPackageIsInstalled) {
    const Path folder = TourState::tour.Folder().File(), file = folder / "away/pano.xml";
    Add("link", {{"x_mode", "tour"}, {"x_url", "file://" + file.string()}, {"title", "Away"}});
    Open();
    // Names the folder as one whose package is still on its way. A missing file in it is therefore
    // awaited and not reported as not found.
    ComingTours::folders = {canonical(folder) / "away"};
    Find("link")->MyClick();
    world.Run(5);
    EXPECT_EQ(ComingTours::awaited, file);
    ComingTours::awaited.clear(); // the visitor does not want to wait, and then does
    world.Run(5);
    // Once the waiting is given up, the title comes back in place of LOADING, and the link can be
    // clicked again.
    EXPECT_EQ(Find("link")->targetTitle, "Away");
    Find("link")->MyClick();
    WriteFile(file, "<tour/>");
    // The file is there and the folder is no longer listed, which together mean that the
    // installation is over. The link then starts the tour without a further click.
    ComingTours::folders.clear();
    EXPECT_TRUE(world.StepUntil([&] { return asked.size() == 1; }));
    EXPECT_TRUE(ComingTours::awaited.empty());
}

} // namespace

} // namespace lumora
