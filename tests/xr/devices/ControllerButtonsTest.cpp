/*
 * Checks which events the buttons, sticks, mouse and keys raise. A test scripts the state of a
 * controller or key, lets the device step so that the code sees it, and then reads what the event
 * handlers have counted or listed. Handlers are added before the input they should catch, because
 * earlier events are not counted. Some results depend on input that spans several steps, such as a
 * held button or a series of clicks, so the order and length of the steps are part of what is
 * tested.
 */
#include "xr/devices/ControllerButtons.h"

#include "engine/ui/Widgets.h"
#include "foundation/language/LanguageTools.h"
#include "foundation/ports/AppInfo.h"
#include "state/skin/SkinVariables.h"
#include "xr/PointingViewer.h"

namespace lumora {
namespace {

using Direction = ControllerButtons::SwipeDirection;

class Buttons : public testing::Test, protected PointingViewer {
protected:
    Buttons() {
        // Skin variables are static state, so a value from an earlier test could otherwise be read
        // here.
        SkinVariables::Reset();
        ControllerButtons::swipeEvent.Add(*handler, [this](Direction direction) { swipes.push_back(direction); });
    }
    // The touchpad test writes model names into this static, and a later test would run as that
    // model if the name stayed.
    ~Buttons() override { AppInfo::appDevice = "None"; }

    /// Counts the calls of this event from now on.
    int& Count(Event<>& event) {
        // A new entry starts at zero, and a map keeps its elements in place when others are added,
        // so the reference in the handler stays valid. Asking twice for one event would add a
        // second handler to the same count.
        int& count = counts[&event];
        event.Add(*handler, [&count] { count++; });
        return count;
    }
    std::map<Event<>*, int> counts;
    std::vector<Direction> swipes;
};

TEST_F(Buttons, BothControllersCountAsOneAndSkinsSeeWhatIsHeld) {
    auto &left = Controller(Side::Left), &right = Controller(Side::Right);
    EnterVR();
    AppController& edition = Customization::Get().appController;
    int &presses = Count(ControllerButtons::primaryButtonPress), &handled = Count(edition.AddPrimaryButtonEvents);
    left.primary = true;
    device.Step();
    // The left button is still down, so a tap on the right one adds no second press.
    Tap(right.primary);
    EXPECT_EQ(presses, 1);
    EXPECT_TRUE(SkinVariables::GetBool("lumo_controller_primarypressed"));
    left.primary = false;
    device.Step();
    EXPECT_FALSE(SkinVariables::GetBool("lumo_controller_primarypressed"));

    edition.overridePrimaryButtonActions = true;
    Tap(right.primary);
    // The override keeps this press out of primaryButtonPress, which stays at 1, while the
    // edition's own event reaches 2: one for the earlier press and one for this.
    EXPECT_EQ(presses, 1);
    EXPECT_EQ(handled, 2);
}

TEST_F(Buttons, TheWayOutWaitsWhileAGuideLeads) {
    ScriptedSession session;
    session.status.following = true;
    auto& right = Controller(Side::Right);
    EnterVR();
    int &back = Count(ControllerButtons::secondaryButtonPress), &grips = Count(ControllerButtons::gripButtonPress);
    right.secondary = right.squeeze = true;
    device.Run(1);
    EXPECT_EQ(back, 0);
    EXPECT_EQ(grips, 1);
    session.status.following = false;
    // The button has been down all along. Its press was put off, not lost, and arrives without a
    // new push once the guide stops leading.
    device.Run(1);
    EXPECT_EQ(back, 1);
}

TEST_F(Buttons, AStickSwipesOnceForEachPush) {
    // The left stick rests in the middle, so the axis compared in the loop must come from the
    // right one.
    Controller(Side::Left).stick = glm::vec2(0);
    auto& right = Controller(Side::Right);
    EnterVR();
    for (glm::vec2 stick : {glm::vec2(0.5, 0.5), {0.39, 0}, {0.4, 0.1}, {1, 0}, {0, 0}, {0.1, -0.9}}) {
        right.stick = stick;
        device.Run(0.1);
        EXPECT_EQ(ControllerButtons::PrimaryAxis, stick);
    }
    Hit(Key::Left);
    Hit(Key::Left);
    using enum Direction;
    // The four positions that lean right give one Right between them, the centre gives None, and
    // the pull down gives Down. The two key hits add a Left each, with no None between them.
    EXPECT_EQ(swipes, (std::vector{Right, None, Down, Left, Left}));
}

TEST_F(Buttons, TouchpadsAreClickedInstead) {
    std::vector<Direction> clicks;
    ControllerButtons::clickEvent.Add(*handler, [&](Direction direction) { clicks.push_back(direction); });
    auto &left = Controller(Side::Left), &right = Controller(Side::Right);
    left.stick = right.stick = glm::vec2(0, 1);
    left.stickPressed = false;
    for (auto* model : {"Pico G2 4K", "Pico G3"}) {
        AppInfo::appDevice = model;
        if (!XRManager::vrActive) EnterVR();
        Tap(right.stickPressed);
    }
    Hit(Key::Down);
    // The finger is at (0, 1) both times, yet the first model reports Up and the second Right, so
    // the model decides how the pad is read. The Down comes from the key.
    EXPECT_EQ(clicks, (std::vector{Direction::Up, Direction::Right, Direction::Down}));
    EXPECT_TRUE(swipes.empty());
}

TEST_F(Buttons, QuickClicksAreCountedWhenTheyEnd) {
    int &doubles = Count(ControllerButtons::onDoubleClick), &triples = Count(ControllerButtons::onTripleClick);
    for (int clicks = 1; clicks <= 4; clicks++) {
        for (int i = 0; i < clicks; i++) {
            Click();
            device.Run(0.2);
        }
        // After 0.2 seconds the series may still grow, so nothing is reported yet. Another 0.1
        // seconds ends it.
        EXPECT_EQ(doubles + triples, 0);
        device.Run(0.1);
        // Taking the count out sets it back to zero for the next round. Series of one and four
        // clicks must leave both counts at zero.
        EXPECT_EQ(std::exchange(doubles, 0), clicks == 2);
        EXPECT_EQ(std::exchange(triples, 0), clicks == 3);
    }
}

TEST_F(Buttons, EscapeEndsTypingFirstAndGoesBackThen) {
    int& backs = Count(ControllerButtons::escapeButtonPress);
    Rectangle& place = Rectangle::Create("Field", Canvas::CreateOnScreen("Screen"), {200, 48});
    auto& field = place.GetObject().Add<InputField>();
    field.SetParts(Rectangle::Create("Text", place).Fill().GetObject().Add<Label>());
    field.Activate();
    // The active field uses up this Escape, so it must not also count as a step back.
    Hit(Key::Escape);
    EXPECT_FALSE(field.Active());
    EXPECT_EQ(backs, 0);
    Hit(Key::Escape);
    EXPECT_EQ(backs, 1);
}

TEST_F(Buttons, ControlGSwitchesGazeOnAndOffUnlessSomebodyTypes) {
    LanguageTools::Init();
    Rectangle& place = Rectangle::Create("Field", Canvas::CreateOnScreen("Screen"), {200, 48});
    auto& field = place.GetObject().Add<InputField>();
    field.SetParts(Rectangle::Create("Text", place).Fill().GetObject().Add<Label>());
    field.Activate();
    // The key is pressed and not released, so it is held for every G that follows.
    device.input.Press(Key::RightControl);
    Hit(Key::G);
    EXPECT_TRUE(ControllerHandler::MouseActive());

    // A user who moves between marks with the keys has one of them selected.
    Object& button = Rectangle::Create("Button", *place.GetObject().Parent()->Get<Rectangle>(), {48, 48}).GetObject();
    button.Add<Button>();
    Pointers::Get().Select(&button);
    Hit(Key::G);
    EXPECT_EQ(ControllerHandler::Modality(), InputModality::Gaze);
    EXPECT_TRUE(device.Logged("GAZE MODE ENABLED"));
    Hit(Key::G);
    EXPECT_TRUE(ControllerHandler::MouseActive());
    EXPECT_TRUE(device.Logged("GAZE MODE DISABLED"));
}

TEST_F(Buttons, OnlyAClickOnNothingIsEmpty) {
    int& empty = Count(ControllerButtons::emptyButtonPress);
    AddTarget();
    Click();
    device.input.MoveMouse({100, 100});
    Hit(MouseButton::Right);
    device.input.Press();
    device.Step();
    // A move of 30 pixels while the button is down makes this a drag, although it ends on nothing.
    device.input.MoveMouse({100, 130});
    device.Run(0.5);
    device.input.Release();
    device.Step();
    EXPECT_EQ(empty, 0) << "a target, the right button, a drag";
    Click({100, 100});
    EXPECT_EQ(std::exchange(empty, 0), 1);

    preferences.useDualControllers.SetForThisRun(true);
    auto &left = Controller(Side::Left, -90), &right = Controller(Side::Right);
    EnterVR();
    Tap(right.trigger);
    EXPECT_EQ(empty, 0);
    // No step follows this line, so the left press is first seen together with the right one that
    // Tap makes.
    left.trigger = true;
    Tap(Controller(Side::Right, 90).trigger);
    EXPECT_EQ(std::exchange(empty, 0), 1) << "two in one frame are one";

    UseGaze();
    // Looking straight ahead meets the target and the count stays 0; turned by 90 degrees, the
    // same gamepad button meets nothing and the count becomes 1.
    for (float heading : {0.0f, 90.0f}) {
        script->next.head->rotation = Euler(0, heading, 0);
        device.Step();
        device.input.Next().gamepadSouth.down = true;
        device.Step();
        EXPECT_EQ(empty, heading != 0);
    }
}

TEST_F(Buttons, TheMouseTakesTheKeysRingFromAButton) {
    Object& button = Rectangle::Create("Button", Canvas::CreateOnScreen("Screen"), {200, 48}).GetObject();
    button.Add<Plate>();
    button.Add<Button>();
    pointers.Select(&button);
    Click();
    EXPECT_EQ(pointers.Selected(), nullptr);
}

} // namespace
} // namespace lumora
