#include "engine/sound/SoundSource.h"
#include "ui/InterfaceWorld.h"
#include "ui/canvases/PanelCanvas.h"
#include "ui/switches/ItemLooks.h"
#include "ui/switches/PopupText.h"
#include "ui/switches/SceneSwitches.h"
#include "ui/switches/VisibleCondition.h"

namespace lumora {
namespace {

struct SwitchesTest : InterfaceWorld {
    Rectangle& panel = Look::AddPanelColumn("Panel", PanelCanvas::Create("Canvas", Look::ScreenOrder::Dialog), 400);
    VRButton& button = *Look::AddButton("Button", panel, "Press").button;
    Label& box = Look::AddText("Box", panel, "Words", Look::text);
};

TEST_F(SwitchesTest, AButtonExplainsTheStateThatItIsInForAWhile) {
    Rectangle::Create("On", button.GetObject());
    Rectangle::Create("Off", button.GetObject());
    button.ChangeButtonIcon(true);
    auto& popup = button.GetObject().Add<PopupText>();
    popup.textWhenOn = "Film/Mute";
    popup.textWhenOff = "Film/Unmute";
    popup.popupTextObject = box.GetObject();
    world.Step();
    Point(button.GetObject());
    EXPECT_EQ(box.Text(), "Sound off");
    button.ChangeButtonIcon(false);
    world.Run(4);
    EXPECT_EQ(box.Text(), "Sound on");
    EXPECT_EQ(box.Get<CanvasGroup>()->alpha, 1);
    world.Run(1.5);
    EXPECT_EQ(box.Get<CanvasGroup>()->alpha, 0);
}

TEST_F(SwitchesTest, AConditionFollowsTheMenuAndBringsBackWhatTheSplashHid) {
    auto& inTours = panel.GetObject().Add<VisibleCondition>();
    inTours.targetObject = box.GetObject();
    inTours.showInTourOnly = inTours.checkOnUpdate = true;
    Object& sign = Object::Create("Sign");
    auto& ofSign = sign.Add<VisibleCondition>();
    ofSign.showInTourOnly = ofSign.checkOnUpdate = true;
    for (AppState state : {AppState::Menu, AppState::Tour, AppState::Menu, AppState::Tour}) {
        StateManager::appState = state;
        world.Step();
        EXPECT_EQ(box.GetObject().Active(), state == AppState::Tour);
        EXPECT_EQ(sign.Active(), state == AppState::Tour);
        ofSign.targetObject = sign; // which it is already
    }
    sign.SetActive(false);
    world.Step();
    EXPECT_FALSE(sign.Active()) << "somebody else has hidden it";
    inTours.limitToBrand = XRDeviceBrand::Tablet;
    world.Step();
    EXPECT_FALSE(box.GetObject().Active());

    SplashController::splashFinished = false;
    Object &late = Object::Create("Late"), &moved = Object::CreateInactive("Moved");
    late.Add<VisibleCondition>();
    auto& move = moved.Add<MoveAfterSplash>();
    move.hideUntilSplashFinished = true;
    move.targetPosition = {0, 2, 0};
    moved.SetActive(true);
    EXPECT_FALSE(late.Active() || moved.Active());
    SplashController::splashFinished = true;
    SplashController::onSplashScreenFinished();
    world.Run(2.1);
    EXPECT_TRUE(late.Active() && moved.Active());
    EXPECT_EQ(moved.Position().y, 2);
}

TEST_F(SwitchesTest, ClicksToggleAndSwitchAndThePointerColours) {
    Object& object = button.GetObject();
    object.Add<ToggleObject>().toggleObject = box.GetObject();
    auto& changer = object.Add<ColorChanger>();
    changer.targetImage = changer.objectToScale = box.GetObject();
    world.Step();
    EXPECT_FALSE(box.GetObject().Active());
    Use(Way::Keys);
    Work(object);
    EXPECT_TRUE(box.GetObject().Active());
    Point(object);
    world.Run(0.6);
    EXPECT_EQ(box.Tint(), Colour(1, 0, 0, 1));
    EXPECT_FLOAT_EQ(box.GetObject().LocalScale().x, 1.1f);
    panel.GetObject().Add<SwitchOnClick>().objectsToDisable = {"Canvas/Panel/Button"};
    ClickAt(glm::vec2(panel.WorldCorners()[0]) + 15.0f);
    EXPECT_FALSE(object.Active());
    world.Step();
    EXPECT_EQ(box.Tint(), Look::white);
}

TEST_F(SwitchesTest, AnItemIsAsHighAsItsTextEachTimeItIsShown) {
    Rectangle& item = Rectangle::Create("Item", panel, {300, 5});
    Label& words = Look::AddText("Words", item, "One", Look::text);
    item.GetObject().Add<AutoResizeItem>();
    world.Step();
    EXPECT_EQ(item.Size().y, Look::text.lineHeight + 10);
    item.GetObject().SetActive(false);
    words.SetText("One\nTwo\nThree");
    item.GetObject().SetActive(true);
    world.Step();
    EXPECT_EQ(item.Size().y, 3 * Look::text.lineHeight + 10);
}

TEST_F(SwitchesTest, TheMenuSilencesUntilTheNextTourIsReadAndLeavesTheUsersOwnChoice) {
    Object& object = Object::Create("Sound");
    auto& sound = object.Add<SoundSource>();
    sound.SetMuted(MuteReason::User, true);
    object.Add<MuteForMenu>();
    using enum TourLoadPhase;
    for (auto [state, phase, silent] : {std::tuple(AppState::Menu, Idle, true),
                                        {AppState::Tour, LoadingXml, true},
                                        {AppState::Tour, ParsingData, false}}) {
        StateManager::appState = state;
        StateManager::tourLoadPhase = phase;
        world.Step();
        EXPECT_EQ(sound.IsMuted(MuteReason::Menu), silent);
    }
    EXPECT_TRUE(sound.IsMuted(MuteReason::User));
}

} // namespace
} // namespace lumora
