/*
 * Leads a visitor with a simulated headset through the same visit four times: with two
 * controllers, one controller, bare hands or only his gaze. The helpers turn a point in the world
 * into the pose of head, controller and hand all at once, and then click in the way that the
 * parameter asks for. The tests themselves therefore hardly differ between the four. The scene
 * answers only while time runs, so poses and buttons are set first and frames are stepped
 * afterwards.
 */
#include "PlayerTest.h"

#include "engine/ui/Dropdown.h"
#include "engine/ui/ScrollBar.h"
#include "engine/ui/ScrollView.h"
#include "engine/web/WebView.h"
#include "engine/xr/OpenXrDevice.h"
#include "foundation/ports/Quiz.h"
#include "hotspots/HotspotVR.h"
#include "hotspots/marks/HotspotMark.h"
#include "panorama/MenuMark.h"
#include "scripts/VRScript.h"
#include "state/skin/SkinVariables.h"
#include "state/tour/NodeObjects.h"
#include "support/ScriptedPage.h"
#include "support/TestDisplay.h"
#include "support/TestHeadset.h"
#include "ui/dialogs/DialogManager.h"
#include "ui/web/WebViewHolder.h"
#include "ui/widgets/ScrollingText.h"
#include "ui/widgets/VRInputField.h"
#include "xr/devices/XRManager.h"
#include "xr/pointing/ControllerHandler.h"

namespace lumora {
namespace {

/// What visitors of a headset have to point with.
enum class Pointing { TwoControllers, OneController, BareHands, Gaze };

/// Somebody in a headset, from the moment at which it is put on to the moment at which he has had enough.
struct HeadsetVisit : TestHeadset, TestDisplay, PlayerTest, testing::WithParamInterface<Pointing> {
    // The simulated headset is the first base and so exists before the device is looked up for
    // PlayerTest.
    HeadsetVisit() : TestDisplay(640, 360), PlayerTest(OpenXrDevice::Find("Lumora")) {
        room.eyeSize = {32, 32};
        // Index 1 is the right side, with which the helpers point. The left controller is
        // connected but not aimed.
        if (HasControllers()) Connect(1);
        if (GetParam() == Pointing::TwoControllers) Connect(0);
        if (GetParam() == Pointing::BareHands) room.hands[1].seen = true;
        preferences.gazeMode.SetForThisRun(GetParam() == Pointing::Gaze);

        // The line breaks are escaped because the story stands in an XML attribute. Forty lines
        // are more than the text's window shows, so there is something to scroll.
        std::string story;
        for (int line = 1; line <= 40; line++) story += fmt::format("Line {} of a long diary.&lt;br&gt;", line);
        // JSON needs double quotes, and the attribute around it therefore has single ones. The
        // answer and its one point return in the test as typed letters and as the score.
        std::string question = R"({"Text": {"question": "Who keeps the light?", "points": 1, "answer": "joe"}})";
        // The tag is left open, and the last argument closes it: with "/>", or with a property and
        // an end tag.
        auto mark = [](const char* id, int pan, const std::string& rest) {
            return fmt::format("<hotspot id='{}' pan='{}' tilt='0' title='{}' {}", id, pan, id, rest);
        };
        // The marks stand 40 degrees apart, at -60, -20, 20 and 60, so that pointing at one
        // doesn't touch another.
        std::string marks =
            "<hotspots>" + mark("text", 20, "description='" + story + "'/>") +
            mark("page", -20, "skinid='ht_url' url='https://pages.example/'/>") +
            mark("question", 60,
                 "><custompropertyvalue variablename='lumo_question' value='" + question + "'/></hotspot>") +
            mark("door", -60, "skinid='ht_node' url='{b}'/>") + "</hotspots>";
        Path folder = StorageManager::internalStoragePath;
        // Copied before the next change, so the second tour keeps the menu in both places and gets
        // no marks.
        const std::string harbour = Replace(tourXml, "'Small'", "'Harbour'");
        // The second place of the first tour has no menu of its own.
        tourXml = Replace(tourXml, "The other place'", "The other place' tags='popupmenu=0'");
        // The marks go into a copy, at the end of the first place.
        WriteFile(folder / "small/pano.xml", std::string(tourXml).insert(tourXml.find("</panorama>"), marks));
        WriteFile(folder / "harbour/pano.xml", harbour);
        WriteFile(folder / "harbour/face.png", EncodePng(Image(8, 8)));
    }
    ~HeadsetVisit() override {
        // Stopped before the check, so that whatever the runtime refuses during the stop is found
        // too.
        headset.Stop();
        EXPECT_EQ(room.refusal.View(), "");
    }

    // Relies on the order of the enumeration: both kinds with controllers come first. The tables
    // of hints and names are indexed in the same order.
    bool HasControllers() const { return GetParam() <= Pointing::OneController; }
    void Connect(int side) {
        room.controllers[side].profile = "oculus/touch_controller";
        room.controllers[side].aim.position = {side ? 0.2f : -0.2f, 1.2f, -0.3f};
    }

    // Pointing. The room has the runtime's axes.

    static glm::quat Towards(glm::vec3 way) {
        // The arcsine needs a length of one. Ahead is -z, so (0, 0, -1) gives no turn at all and
        // (1, 0, 0) gives 90 degrees to the side.
        way = glm::normalize(way);
        return HeadsetRoom::Turned(glm::degrees(std::atan2(way.x, -way.z)), glm::degrees(std::asin(way.y)));
    }
    /// Every frame is drawn for both eyes, so there are few.
    void Run(double seconds) {
        // Twenty steps make a second, and a rest shorter than a frame still takes a whole one.
        constexpr double frame = 0.05;
        for (; seconds > 0; seconds -= frame) world.Step(frame);
    }
    void PointAt(glm::vec3 point) {
        // The scene looks along +z and the room along -z, so z changes its sign after the point
        // has been brought into the rig's space.
        glm::vec3 inRoom = XRManager::The().rig.offset->ToLocal(point) * glm::vec3(1, 1, -1);
        room.head.turn = Towards(inRoom - room.head.position);
        auto& laser = room.controllers[1].aim;
        // Aimed from its own position. With the head's direction, the beam would pass beside the
        // point.
        laser.turn = Towards(inRoom - laser.position);
        // A hand points along the line from the shoulder through the knuckle of its index finger.
        glm::vec3 ahead = room.head.turn * glm::vec3(0, 0, -1);
        // Only the turn to the side is taken over: the shoulders stay level when the head looks up
        // or down.
        glm::quat heading = HeadsetRoom::Turned(glm::degrees(std::atan2(ahead.x, -ahead.z)));
        glm::vec3 shoulder = room.head.position + heading * glm::vec3(0.15f, -0.15f, 0.1f);
        constexpr glm::vec3 knuckle(-0.028f, 0, -0.0885f), reach(0, 0, -0.45f);
        auto& wrist = room.hands[1].wrist;
        wrist.turn = Towards(inRoom - shoulder);
        // Puts the knuckle, and not the wrist, on the line. Ahead of the shoulder the wrist is at
        // -0.45 + 0.0885 = -0.3615, and the knuckle's own offset leads from there to -0.45.
        wrist.position = shoulder + wrist.turn * (reach - knuckle);
    }
    void Hold(bool held) {
        // Trigger and fingers are set together; what isn't connected or seen has no effect. A gap
        // of 1 cm is a pinch, 7 cm an open hand.
        room.controllers[1]["trigger/value"].x = held;
        room.hands[1].gap = held ? 0.01f : 0.07f;
        Run(0.1);
    }
    void Click(const Object& object) { ClickAt(object.ToWorld({object.Get<Rectangle>()->Local().Centre(), 0})); }
    void ClickAt(glm::vec3 point) {
        PointAt(point);
        // The pose needs some frames before the pointer rests on its target. A press in the same
        // frame could hit what was pointed at before.
        Run(0.3);
        if (GetParam() == Pointing::Gaze) {
            // Together with the 0.3 seconds before, the gaze rests for 2.4 seconds, which is
            // enough to click.
            Run(2.1);
        } else {
            Hold(true);
            Hold(false);
        }
        Run(0.6);
    }
    void Click(std::string_view path) {
        Object* found = nullptr;
        // Waits until the object is there and visible. The 0.6 seconds after it let a window
        // finish appearing, so that the click meets it in its final place.
        ASSERT_TRUE(world.StepUntil([&] { return (found = World::Get().FindByPath(path)) && found->ActiveInScene(); }))
            << path;
        Run(0.6);
        Click(*found);
    }
    void ClickMark(const char* id) {
        HotspotVR* hotspot = VRScript::GetElement(id)->Get<HotspotVR>();
        Click(hotspot->GetObject().GetBelow<HotspotMark>()->Disc().GetObject());
    }
    void ClickButton(std::string_view words) {
        Object* found = nullptr;
        ASSERT_TRUE(world.StepUntil([&] {
            // The label must have exactly these words and lie on something selectable, so plain
            // text with the same words is passed over.
            for (Label* label : World::Get().All<Label>())
                if (auto* button = label->GetObject().GetAbove<Selectable>(false); button && label->Text() == words)
                    found = &button->GetObject();
            return found != nullptr;
        })) << words;
        Click(*found);
    }
    /// With the stick, by pulling the text up, or by looking at the end of its bar.
    void ReadToTheEnd(const Object& text) {
        const Rectangle& place = *text.Get<Rectangle>();
        Rect lines = place.Local();
        if (GetParam() == Pointing::Gaze) {
            auto& bar = *text.GetBelow<ScrollBar>()->Get<Rectangle>();
            // One unit above the lower edge, so that the look surely falls on the bar.
            PointAt(bar.GetObject().ToWorld({bar.Local().Centre().x, bar.Local().min.y + 1, 0}));
            return Run(3);
        }
        PointAt(text.ToWorld({lines.Centre(), 0}));
        room.controllers[1]["thumbstick"].y = -1;
        Run(HasControllers() ? 5 : 0.3);
        room.controllers[1]["thumbstick"].y = 0;
        // With a closed hand the text is drawn from a tenth to nine tenths of its height, then let
        // go before the hand returns below, since it would otherwise be drawn back. Twenty pulls
        // of 0.8 move it by up to 16 heights.
        for (int pull = 0; pull < 20 && GetParam() == Pointing::BareHands; pull++) {
            for (float part : {0.1f, 0.3f, 0.5f, 0.7f, 0.9f}) {
                PointAt(text.ToWorld({lines.Centre().x, lines.min.y + part * lines.size.y, 0}));
                Hold(true);
            }
            Hold(false);
        }
    }
    void OpenMenu() {
        if (HasControllers()) {
            // Down and up again on the right controller.
            for (float pressed : {1, 0}) {
                room.controllers[1]["b/click"].x = pressed;
                Run(0.2);
            }
        } else {
            // Steeply down, about 73 degrees, where the mark for the menu is. It is then clicked
            // like the other marks.
            PointAt(Camera::Main()->GetObject().Position() + glm::vec3(0, -10, 3));
            Run(0.5);
            for (HotspotVR* hotspot : NodeObjects::All<HotspotVR>())
                if (MenuMark::Is(*hotspot)) Click(hotspot->GetObject().GetBelow<HotspotMark>()->Disc().GetObject());
        }
        Run(1);
    }
};

TEST_P(HeadsetVisit, EndsTheSameWithWhateverOnePoints) {
    ScriptedPage::All pages;
    Start("small/pano.xml");
    ASSERT_TRUE(Shows("a") && XRManager::vrActive);

    ClickMark("text");
    auto* story = VRScript::GetElement("text")->GetObject().GetBelow<ScrollingText>();
    ASSERT_TRUE(story);
    ReadToTheEnd(story->GetObject());
    // The position is 1 at the top and 0 at the end.
    EXPECT_LT(story->GetObject().GetBelow<ScrollView>()->Normalised().y, 0.01f);

    ClickMark("page");
    ASSERT_EQ(pages.Open().size(), 1);
    pages.Open()[0]->Arrive();
    // A look that rests where the page has opened only reads.
    Rectangle& view = *World::Get().All<WebView>().at(0)->Get<Rectangle>();
    // A point at three quarters of the width and half of the height, away from where the look has
    // rested so far.
    ClickAt(view.GetObject().ToWorld({view.Local().min + view.Size() * glm::vec2(0.75f, 0.5f), 0}));
    // The page gets the click in its own pixels: 900 is 0.75 of 1200, and 400 is half of 800.
    EXPECT_NE(pages.Open()[0]->Heard().find("down 900,400 | up 900,400"), std::string::npos);
    Click("WebViewHolder/Panel/Canvas/Window/Close");
    EXPECT_FALSE(WebViewHolder::The().IsOpen());

    ClickMark("question");
    Click(World::Get().All<VRInputField>().at(0)->GetObject());
    // The field has opened a keyboard, whose keys are found by their letters like any other
    // button.
    for (auto* words : {"j", "o", "e", "Answer"}) ClickButton(words);
    // The answer is written to the disk first.
    EXPECT_TRUE(world.StepUntil([] { return !Quiz::Get().IsQuestionOpen(); }));
    EXPECT_EQ(SkinVariables::GetText("score"), "1");

    ClickMark("door");
    ASSERT_TRUE(Shows("b"));

    // This place has no menu of its own, so the button or mark leads to the main menu.
    OpenMenu();
    EXPECT_TRUE(StateManager::IsMenu());
    Click("MainMenu/View/Sheet/Tools/Settings");
    Click(World::Get().All<Dropdown>().at(0)->GetObject());
    ClickButton("Deutsch");
    EXPECT_EQ(LanguageTools::CurrentLanguage(), "Deutsch");
    Click("SettingsMenu/Sheet/Header/Close");
    // The language has changed, and the buttons must now be found by their German words.
    ClickButton("Auf dem Gerät");
    ClickButton("Harbour");
    ASSERT_TRUE(Shows("a"));
    // Both tours have a place "a", so only the title shows which one is open.
    EXPECT_EQ(TourState::open.tourDict["tour_title"], "Harbour");

    OpenMenu();
    // Here the place has a menu, and its dialog holds the button that ends the visit.
    Click(*DialogManager::GetDialog("TourDialog")->GetObject().FindBelow("Headset"));
    EXPECT_TRUE(world.StepUntil([] { return !XRManager::vrActive; }));
}

TEST_P(HeadsetVisit, AHeadsetOnTheTableClicksNothingAndTheMouseDoes) {
    Start("small/pano.xml");
    ASSERT_TRUE(Shows("a") && XRManager::vrActive);
    const Object& door = VRScript::GetElement("door")->GetObject().GetBelow<HotspotMark>()->Disc().GetObject();
    room.worn = false;
    Run(0.5);
    PointAt(door.Position());
    // Longer than the 2.4 seconds with which a look clicks, so a gaze that still counted would
    // have opened the door.
    Run(5);
    ASSERT_TRUE(Shows("a"));
    // The door's place on the screen is computed after the head has turned, since the camera
    // follows it.
    world.input.MoveMouse(Camera::Main()->WorldToScreen(door.Position()));
    Run(0.2);
    world.input.Press();
    Run(0.1);
    world.input.Release();
    Run(0.1);
    EXPECT_TRUE(world.StepUntil([&] { return Shows("b"); }));

    // Once the headset is worn again, the mouse has to give way.
    room.worn = true;
    Run(0.5);
    EXPECT_EQ(ControllerHandler::MouseActive(), false);
}

TEST_P(HeadsetVisit, IsToldHowToClickAlsoWhenNothingIsLeftButTheMouse) {
    Start("small/pano.xml");
    auto told = [] {
        Object* hint = World::Get().FindByPath("FirstView/Signs/Hint");
        // A faded hint keeps its text, so its transparency decides whether it counts as told.
        return CanvasGroup::On(*hint).alpha > 0 ? hint->FindBelow("Looking")->Child("Text")->Get<Label>()->Text() : "";
    };
    Run(3);
    EXPECT_EQ(told(),
              (std::array{"Pull the trigger to click", "Pull the trigger to click", "Pinch thumb and finger to click",
                          "Look at something for a while to click it"})[size_t(GetParam())]);
    // The hint goes away by itself after a while.
    Run(20);
    EXPECT_EQ(told(), "");
    // Takes away gaze, hand and controllers, whatever the visit began with. The hint must come
    // back with other words.
    preferences.gazeMode.SetForThisRun(false);
    room.hands[1].seen = false;
    for (auto& controller : room.controllers) controller.profile = "";
    Run(5);
    EXPECT_EQ(told(), "Click with the computer's mouse, or by looking: Ctrl+G");
}

std::string NameOfVisit(const testing::TestParamInfo<Pointing>& visit) {
    // In the order of the enumeration, whose value is the index. Without these names the four
    // visits would only be numbered.
    return std::array{"TwoControllers", "OneController", "BareHands", "Gaze"}[size_t(visit.param)];
}
INSTANTIATE_TEST_SUITE_P(Player, HeadsetVisit,
                         testing::Values(Pointing::TwoControllers, Pointing::OneController, Pointing::BareHands,
                                         Pointing::Gaze),
                         NameOfVisit);

} // namespace
} // namespace lumora
