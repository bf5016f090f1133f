/*
 * Checks what a viewer holds in a headset: the controller model with its labels, the panel at the
 * hand and the magnifying glass, which also works with mouse and keys. Tests write the next
 * controller state, step the world and compare positions, visibility or captured pixels. Stick and
 * buttons mean different things depending on whether the panel is out, the trigger is held or the
 * lens is open. The order of the gestures within a test is therefore part of what it checks.
 */
#include "ui/headset/HeadsetGear.h"

#include "foundation/ports/EventManager.h"
#include "support/TestDisplay.h"
#include "ui/InterfaceWorld.h"
#include "ui/headset/ControllerCanvasHandler.h"
#include "ui/headset/MagnifyingGlass.h"
#include "xr/pointing/ControllerHandler.h"

namespace lumora {

namespace {

struct HeadsetGear : InterfaceWorld {
    HeadsetGear() {
        BuildHeadsetGear(rig);
        MagnifyingGlass::Build(rig);
    }
    // Negative pitch raises the controller. The result refers to the scripted input itself, so
    // what a test sets on it lasts through the following steps. The right controller must exist,
    // which is why tests call `Use` first.
    ControllerState& Hold(float pitch) {
        auto& controller = *script->next.controllers.right;
        controller.aim->rotation = Euler(pitch, 0, 0);
        world.Run(0.1);
        return controller;
    }
    void Swipe(float y) {
        // A swipe needs the stick to come back to the middle, or it would go on counting as
        // pushed. The 0.6 s afterwards let the panel arrive.
        for (float push : {y, 0.0f}) {
            script->next.controllers.right->stick = {0, push};
            world.Step();
        }
        world.Run(0.6);
    }
    // An empty value stands for a button the controller does not have. Tapping gives it one, and
    // leaves it released.
    void Tap(std::optional<bool>& button) {
        for (bool held : {true, false}) {
            button = held;
            world.Step();
        }
    }
    const std::string model = "CameraRig/CameraOffset/RightController/Model/Controller/";
    const std::string panel = "CameraRig/CameraOffset/ControllerCanvas/Panels/Tour/Panel";
};

TEST_F(HeadsetGear, AControllerMovesItsPartsAndShowsItsLabelsWhenItIsRaised) {
    // Set after the gear was built but before the controller is in use, and the label must still
    // show it.
    Customization::Get().appController.triggerTextRight = "Go";
    Use(Way::Laser);
    EXPECT_EQ(TextAt(model + "Tooltips/Canvas/TriggerLabelRight"), "Go");
    LanguageTools::SetLanguage("de");
    EXPECT_EQ(TextAt(model + "Tooltips/Canvas/ButtonLabelB"), "MENÜ DES RUNDGANGS");
    EXPECT_FALSE(IsThere(model + "Tooltips/Canvas/ButtonLabelA"));
    // Level shows nothing, -35 is halfway in, and from -41 on the labels are fully visible. The
    // panel is there as soon as they are visible at all.
    for (auto [pitch, alpha] : {std::pair{0.0f, 0.0f}, {-35, 0.5f}, {-41, 1}, {-79, 1}}) {
        Hold(pitch);
        EXPECT_NEAR(At(model + "Tooltips/Canvas").Get<CanvasGroup>()->alpha, alpha, 0.01f) << pitch;
        EXPECT_EQ(IsThere(panel), alpha > 0);
    }
    float rest = At(model + "First").LocalPosition().y;
    // Half a pull turns the trigger by 14 degrees.
    Hold(0).triggerPull = 0.5f;
    Hold(0).primary = true;
    world.Step();
    EXPECT_NEAR(EulerAngles(At(model + "Trigger").LocalRotation()).x, 14, 0.01f);
    EXPECT_LT(At(model + "First").LocalPosition().y, rest);
}

TEST_F(HeadsetGear, ThePanelIsSentAheadUsedAndTakenBack) {
    Use(Way::Laser);
    auto& handler = ControllerCanvasHandler::The();
    Object &canvas = handler.panelsCanvas->GetObject(), &controller = *ControllerHandler::activeController;
    Hold(-60);
    EXPECT_FALSE(IsThere(panel + "/Advice")) << "it has no stick";
    auto away = [&] { return glm::distance(canvas.Position(), controller.Position()); };
    // Turned by 20 and rolled by 40. The panel has to follow the turn, as it is sent where the
    // hand points, but not the roll.
    Hold(0).aim->rotation = Euler(0, 20, 40);
    Swipe(1);
    glm::vec3 place = canvas.Position();
    EXPECT_LT(glm::distance(place, controller.Position() + 2.0f * controller.Forward()), 0.001f);
    EXPECT_NEAR(canvas.Up().y, 1, 0.001f) << "it stands level, however the hand was turned";
    // Once sent ahead, the panel stands in the world and no longer moves with the hand.
    Hold(30);
    EXPECT_LT(glm::distance(canvas.Position(), place), 0.001f);
    Swipe(-1);
    EXPECT_NEAR(away(), 0.158f, 0.001f);

    Hold(-60);
    // The swipes have given the controller a stick, so the advice now has a purpose.
    EXPECT_TRUE(IsThere(panel + "/Advice"));
    Hold(0).trigger = true;
    Swipe(1);
    EXPECT_FALSE(handler.LockedToWorld()) << "the hand holds something, such as a model";
    Hold(0).trigger = false;
    Swipe(1);
    // The button is pressed while the panel stands ahead. Afterwards the panel is back at the
    // hand, and the next swipe belongs to the lens.
    Work(panel + "/Buttons/Magnifier");
    ASSERT_TRUE(MagnifyingGlass::The().IsActive());
    Swipe(1);
    EXPECT_FALSE(handler.LockedToWorld()) << "the stick zooms now";

    // Puts the panel out directly, since a swipe would zoom. Leaving the tour has to bring it
    // back.
    handler.CanvasToWorld();
    StateManager::appState = AppState::Menu;
    world.Step();
    EXPECT_FALSE(handler.LockedToWorld());
    preferences.gazeMode.SetForThisRun(true);
    world.Step();
    EXPECT_FALSE(handler.ControllerFound());
}

TEST_F(HeadsetGear, TheLensShowsWhatLiesBehindItAsMuchLargerAsItSays) {
    TestDisplay display(1280, 720);
    // The lens is 54 pixels to the right of the mouse, so 586 puts it at 640, over the middle.
    world.input.MoveMouse({586, 360});
    auto& square = Object::Create("Square").Add<MeshRenderer>();
    square.mesh = Mesh::Quad();
    square.material = std::make_shared<Material>("colour");
    square.material->Set("_Colour", Colour(1, 0, 0, 1));
    // The square is forty pixels wide, in the middle.
    square.GetObject().SetPosition({0, 0, 10});
    // The window's height at distance 1, times 10, is what the view covers at the square's
    // distance. 40/720 of that makes 40 pixels.
    square.GetObject().SetLocalScale(10 * rig.centre->Window().size.y * 40 / 720);
    // Looks 3 pixels to either side of the expected edge: red just inside, no red just outside.
    auto reaches = [](int pixels) {
        Image seen = Display::Capture();
        return Shows(seen, {640 + pixels - 3, 360}, {255, 0, 0}) && seen.Pixel(640 + pixels + 3, 360)[0] == 0;
    };
    Press(Key::M);
    world.Run(0.4);
    EXPECT_EQ(TextAt("MagnifyingGlass"), "3.0x");
    // Three times 40 pixels are 120, so the edge lies 60 from the middle. At 1.5 times it lies 30
    // away.
    EXPECT_TRUE(reaches(60));
    world.input.Press(Key::Minus);
    world.Run(1.2);
    world.input.Release(Key::Minus);
    EXPECT_EQ(TextAt("MagnifyingGlass"), "1.5x");
    EXPECT_TRUE(reaches(30));

    Press(Key::F);
    // The square is now out of sight, so the lens can still show it only from the frozen picture.
    rig.head->SetRotation(Euler(0, 90, 0));
    world.Step();
    EXPECT_TRUE(reaches(30)) << "it is frozen";
    EventManager::onTourBeforeNodeChanged("node2", "");
    world.Run(0.3);
    // The new node takes the lens away. Black remains, since the head still looks away from the
    // square.
    EXPECT_TRUE(Shows(Display::Capture(), {640, 360}, {0, 0, 0}));
    EXPECT_TRUE(At("MagnifyingGlass").Children().empty());
}

TEST_F(HeadsetGear, TheLensShowsTheInterfaceToo) {
    TestDisplay display(1280, 720);
    world.input.MoveMouse({400, 200});
    Rectangle& panel = Canvas::CreateOnScreen("Panel", Look::ScreenOrder::Message);
    panel.Get<Canvas>()->sortingLayer = SortingLayer::GUI;
    // The lens is 54 pixels to the right of the mouse.
    Rectangle& square = Rectangle::Create("Square", panel).Pin({0, 0}, {454, 200}, glm::vec2(40));
    square.SetPivot({0.5f, 0.5f}).SetPosition({454, 200});
    Look::AddPlate(square, 0, {1, 0, 0, 1});
    Press(Key::M);
    world.Run(0.4);
    Image seen = Display::Capture();
    // Enlarged three times, the square's half width grows from 20 to 60. At 56 it must be seen and
    // at 64 not.
    for (int side : {-1, 1}) {
        EXPECT_TRUE(Shows(seen, {454 + side * 56, 200}, {255, 0, 0}));
        EXPECT_TRUE(Shows(seen, {454 + side * 64, 200}, {0, 0, 0}));
    }
}

TEST_F(HeadsetGear, TheGripPutsTheLensInTheLasersPlace) {
    Use(Way::Laser);
    auto& glass = MagnifyingGlass::The();
    auto& held = Hold(0);
    Object& controller = *ControllerHandler::activeController;
    Tap(held.squeeze);
    Object& lens = At("MagnifyingGlass/MagnifyGlassDisplay");
    // The lens and the laser exclude each other, so the line is switched off while the lens is
    // held.
    EXPECT_FALSE(ControllerHandler::activeLine->Enabled());
    EXPECT_LT(glm::distance(lens.Position(), controller.ToWorld({0, 0, 0.4f})), 0.001f);
    // The further the stick is pushed, the narrower the view and the larger the picture. A second
    // is enough for the zoom to settle.
    for (auto [push, fov] : {std::pair{0.25f, 30.0f}, {0.5f, 15}, {1, 5}}) {
        held.stick = {0, push};
        world.Run(1);
        EXPECT_NEAR(glass.CurrentFov(), fov, 0.3f);
    }
    Tap(held.primary);
    EXPECT_TRUE(glass.IsFrozen());
    Press(Key::P);
    glm::vec3 pinned = lens.Position();
    // Moving the hand has to leave a pinned lens where it is.
    Hold(40);
    EXPECT_EQ(lens.Position(), pinned);

    StateManager::appState = AppState::Menu;
    world.Run(0.3);
    // Outside a tour the grip must not bring the lens back. Frozen and pinned are cleared with it,
    // and the laser returns.
    Tap(held.squeeze);
    EXPECT_FALSE(glass.IsActive() || glass.IsFrozen() || glass.IsPinned());
    EXPECT_TRUE(ControllerHandler::activeLine->Enabled());
}

} // namespace

} // namespace lumora
