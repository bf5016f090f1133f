#include "foundation/storage/StorageManager.h"
#include "state/skin/SkinVariables.h"
#include "state/tour/TourLists.h"
#include "ui/InterfaceWorld.h"
#include "ui/canvases/PanelCanvas.h"
#include "ui/widgets/MenuButtons.h"
#include "ui/widgets/OnScreenKeyboard.h"
#include "ui/widgets/PreferenceWidgets.h"

namespace lumora {
namespace {

struct ControlsTest : InterfaceWorld, OnScreenKeyboard {
    ControlsTest() { PlugIn(); }
    ~ControlsTest() override {
        SkinVariables::Reset();
        TourLists::currentMenu.clear();
        TourLists::currentPage = 0;
    }
    void ShowKeyboard(VRInputField& field, glm::vec3) override { typesInto = field; }
    void HideKeyboard(const Component&) override { typesInto = nullptr; }

    VRButton& AddButton() {
        VRButton& button = *Look::AddButton("Button", panel, "Press").button;
        button.onClick.Add(button, [this] { clicks++; });
        world.Step();
        return button;
    }
    void Type(std::string text) {
        world.input.Type(std::move(text));
        world.Step();
    }

    Rectangle& panel = Look::AddPanelColumn("Panel", PanelCanvas::Create("Canvas", Look::ScreenOrder::Dialog), 400);
    int clicks = 0;
    Ref<VRInputField> typesInto;
};

TEST_F(ControlsTest, AButtonTakesNoClickTooSoonNorDuringTheSplash) {
    VRButton& button = AddButton();
    for (auto [pause, total] : {std::pair(0.0, 1), {0.15, 1}, {0.1, 2}}) {
        world.Step(pause);
        button.OnClicked();
        EXPECT_EQ(clicks, total);
    }
    world.Run(1);
    SplashController::splashAndFadeFinished = false;
    Work(button.GetObject());
    EXPECT_EQ(clicks, 2);
}

TEST_F(ControlsTest, AButtonSoundsOnceUnderTwoPointers) {
    VRButton& button = AddButton();
    int sounds = 0;
    ButtonSounds::onHover.Add(button, [&](bool) { sounds++; });
    Point(button.GetObject());
    pointers.SendEnter(button.GetObject(), {.pointer = PointerId::FirstRay});
    pointers.SendExit(button.GetObject(), {.pointer = PointerId::FirstRay});
    EXPECT_EQ(sounds, 1);
    EXPECT_EQ(button.CurrentState(), Selectable::State::Highlighted);
}

TEST_F(ControlsTest, AMirroredClickCountsWhereTheUserCouldNotPress) {
    VRButton& button = AddButton();
    Work(button.GetObject());
    EXPECT_TRUE(session.clicks.empty());
    button.sendToRemote = true;
    Work(button.GetObject());
    ASSERT_EQ(session.clicks.size(), 1);
    button.MakeInteractible(false);
    Work(button.GetObject());
    EXPECT_EQ(clicks, 2);
    EXPECT_TRUE(session.Repeat(session.clicks[0]));
    EXPECT_EQ(clicks, 3);
}

TEST_F(ControlsTest, AButtonsIconsComeBackAfterItCouldNotBeUsed) {
    VRButton& button = AddButton();
    for (auto* name : {"On", "Off", "Disabled"}) Object::CreateInactive(name, &button.GetObject());
    auto shown = [] {
        std::string names;
        for (std::string name : {"On", "Off", "Disabled"}) names += IsThere("Canvas/Panel/Button/" + name) ? name : "";
        return names;
    };
    button.ChangeButtonIcon(true);
    EXPECT_EQ(shown(), "On");
    button.MakeInteractible(false);
    EXPECT_EQ(shown(), "Disabled");
    button.MakeInteractible(true);
    EXPECT_EQ(shown(), "On");
}

TEST_F(ControlsTest, AButtonSaysWhatLookingAtItDoes) {
    VRButton& button = AddButton();
    Use(Way::Gaze);
    auto look = [&](double seconds) {
        script->next.head->rotation = Euler(-60, 0, 0);
        world.Run(0.3);
        script->next.head->rotation = Euler(5, 0, 0);
        world.Run(seconds);
    };
    clicks = 0;
    button.loader = Look::AddProgressRing("Loader", *button.Get<Rectangle>(), 20, 2, Look::ink);
    look(1);
    EXPECT_NEAR(button.loader->Fill(), 0.5, 0.05);
    look(1.5);
    EXPECT_EQ(clicks, 0) << "each look counts anew";
    look(5);
    EXPECT_EQ(clicks, 1);

    button.clickOnFocus = true;
    look(0.1);
    world.Run(5);
    EXPECT_EQ(clicks, 2);

    button.allowGaze = false;
    look(5);
    EXPECT_EQ(clicks, 2);
}

using ControlsInEveryWay = InEveryWay<ControlsTest>;
INSTANTIATE_TEST_SUITE_P(, ControlsInEveryWay, everyWay);

TEST_P(ControlsInEveryWay, OfSeveralAnswersOneIsOn) {
    VRToggle &first = Look::AddAnswer("First", panel, "Yes"), &second = Look::AddAnswer("Second", panel, "No");
    world.Step();
    for (VRToggle* answer : {&first, &second, &second}) {
        Work(answer->GetObject());
        EXPECT_TRUE(answer->IsOn());
        EXPECT_NE(first.IsOn(), second.IsOn());
    }
    EXPECT_TRUE(session.Repeat(session.clicks.at(0)));
    EXPECT_TRUE(first.IsOn() && !second.IsOn());
}

TEST_P(ControlsInEveryWay, AFieldIsTypedInto) {
    VRInputField& field = Look::AddField("Field", panel, 300);
    world.Step();
    Work(field.GetObject());
    if (way == Way::Keys) Press(Key::Tab); // Enter has ended the typing
    bool hasRealKeys = way == Way::Mouse || way == Way::Keys;
    EXPECT_EQ(typesInto, hasRealKeys ? nullptr : &field);
    Type("Ada");
    EXPECT_EQ(field.Text(), "Ada");
}

TEST_F(ControlsTest, HastyClicksLeaveAToggleAndItsPeersAlike) {
    VRToggle& toggle = Look::AddSwitch("Switch", panel);
    int told = 0;
    toggle.onChanged.Add(toggle, [&](bool) { told++; });
    for (int i = 0; i < 3; i++) {
        world.Run(0.1);
        Click(toggle.GetObject());
    }
    EXPECT_TRUE(toggle.IsOn());
    ASSERT_EQ(session.clicks.size(), 1);
    auto click = session.clicks[0];
    EXPECT_EQ(click.parameter, "True");
    for (auto [parameter, on] : {std::pair("False", false), {"True", true}, {"true", false}}) {
        click.parameter = parameter;
        session.Repeat(click);
        EXPECT_EQ(toggle.IsOn(), on) << parameter;
    }
    EXPECT_EQ(told, 1);
}

TEST_F(ControlsTest, ASwitchKeepsItsPreference) {
    preferences.showCompass.SetForThisRun(true);
    VRToggle& toggle = Look::AddSwitch("Switch", panel);
    toggle.GetObject().Add<VRSettingsToggle>(preferences.showCompass);
    world.Step();
    EXPECT_TRUE(toggle.IsOn());
    Work(toggle.GetObject());
    EXPECT_EQ(KeyValueStore::Get().GetInteger("bShowCompass"), 0);
    EXPECT_TRUE(session.clicks.empty());
    preferences.showCompass.SetFor(Scope::Tour, true);
    EXPECT_FALSE(toggle.IsOn());
    preferences.showCompass.SetForThisRun(true);
    EXPECT_TRUE(toggle.IsOn());
}

TEST_F(ControlsTest, TextsAndControlsFollowAPreference) {
    preferences.nodePreviews.SetForThisRun("off");
    Label& label = Look::AddText("Text", panel, "", Look::text);
    auto& follower = label.GetObject().Add<PreferenceText>();
    follower.prefName = "sNodePreviews";
    follower.text = "Mode: {0}";
    auto& shown = label.GetObject().Add<PreferenceInteractivity>();
    shown.responseType = PreferenceInteractivity::ResponseType::Active;
    shown.stringMustMatch = "off";
    shown.invertValue = true;
    VRButton& button = *Look::AddButton("Button", panel, "Press").button;
    auto& usable = button.GetObject().Add<PreferenceInteractivity>();
    usable.stringMustContain = "guide";
    shown.prefName = usable.prefName = "sNodePreviews";
    world.Step();
    EXPECT_FALSE(label.GetObject().Active() || button.Interactable());
    preferences.nodePreviews.SetForThisRun("a guide's");
    preferences.nodePreviews.SetFor(Scope::Pano, "off");
    EXPECT_TRUE(label.GetObject().Active() && button.Interactable());
    EXPECT_EQ(label.Text(), "Mode: a guide's");
}

TEST_F(ControlsTest, AFieldStoresItsTextWhenTypingEndsOrItIsHidden) {
    preferences.userName.SetForThisRun("Ada");
    VRInputField& field = Look::AddField("Field", panel, 300);
    field.preference = &preferences.userName;
    field.customVariableName = "visitor";
    world.Step();
    field.Activate();
    Type("m");
    EXPECT_EQ(preferences.userName.Get(), "Ada");
    Press(Key::Enter);
    EXPECT_EQ(KeyValueStore::Get().GetText("sUserName"), "Adam");
    world.input.SetClipboard("Eve");
    field.PasteFromClipboard();
    panel.GetObject().SetActive(false);
    EXPECT_EQ(preferences.userName.Get(), "Eve");
    EXPECT_EQ(SkinVariables::GetText("visitor"), "Eve");
    EXPECT_FALSE(typesInto);
    EXPECT_TRUE(session.clicks.empty());
    EXPECT_FALSE(world.Logged("Eve"));
}

TEST_F(ControlsTest, AFieldThatNobodyTypedIntoStoresNothing) {
    preferences.userName.SetForThisRun("Ada");
    VRInputField& field = Look::AddField("Field", panel, 300);
    field.preference = &preferences.userName;
    field.startWithEmptyPreferenceValue = true;
    world.Step();
    EXPECT_EQ(field.Text(), "");
    MethodTable::Call(field.GetObject(), "VRInputField", "SetInputFieldValue", "from afar");
    panel.GetObject().SetActive(false);
    EXPECT_EQ(preferences.userName.Get(), "Ada");
}

TEST_F(ControlsTest, TypingIsMirroredDownToNothingButNeverAPassword) {
    VRInputField& field = Look::AddField("Field", panel, 300);
    field.Activate();
    Type("42");
    field.Clear();
    auto sent = std::exchange(session.clicks, {});
    ASSERT_EQ(sent.size(), 3);
    for (auto [click, text] : {std::pair(sent[1], "42"), {sent[2], ""}}) {
        EXPECT_TRUE(session.Repeat(click));
        EXPECT_EQ(field.Text(), text);
    }
    field.SetContent(InputField::Content::Password);
    Type("secret");
    EXPECT_EQ(field.Text(), "secret");
    EXPECT_TRUE(session.clicks.empty());
}

TEST_F(ControlsTest, ADesktopsMenuNeedsNoKeysOnTheScreen) {
    StateManager::appState = AppState::Menu;
    Look::AddField("Field", panel, 300).Activate();
    EXPECT_FALSE(typesInto);
}

TEST_F(ControlsTest, SectionsShowWhichIsOpenAndWhichCannotBe) {
    StorageManager::internalFound = StorageManager::externalFound = false;
    for (auto* name : {"Viewed", "Storage"})
        MenuButtonVR::Create(panel, name, name).onClicked.Add(panel, [name] { TourLists::currentMenu = name; });
    world.Run(0.1);
    Work("Canvas/Panel/Viewed");
    Work("Canvas/Panel/Storage");
    EXPECT_TRUE(At("Canvas/Panel/Viewed").Get<VRButton>()->Chosen());
    ASSERT_EQ(session.clicks.size(), 1);
    EXPECT_EQ(session.clicks[0].description, "MenuButtonVRViewed");
    TourLists::currentMenu.clear();
    session.Repeat(session.clicks[0]);
    EXPECT_EQ(TourLists::currentMenu, "Viewed");

    for (bool hide : {true, false}) {
        preferences.hideMenuButtons.SetForThisRun(hide);
        EXPECT_NE(IsThere("Canvas/Panel/Viewed"), hide);
    }
}

TEST_F(ControlsTest, OnlyAnotherPageIsTurnedTo) {
    for (int page : {0, 1}) PageButton::Create(panel, page).onClicked.Add(panel, [this] { clicks++; });
    world.Step();
    for (std::string name : {"Page1", "Page2", "Page2"}) Work("Canvas/Panel/" + name);
    EXPECT_EQ(clicks, 1);
    EXPECT_TRUE(At("Canvas/Panel/Page2").Get<VRButton>()->Chosen());
    TourLists::currentPage = 0;
    session.Repeat(session.clicks.at(0));
    EXPECT_EQ(TourLists::currentPage, 1);
}

} // namespace
} // namespace lumora
