#include "support/PlainTour.h"
#include "support/ShownNode.h"
#include "support/TestDisplay.h"
#include "ui/InterfaceWorld.h"
#include "ui/canvases/Fades.h"
#include "ui/canvases/PanelCanvas.h"
#include "ui/dialogs/DialogManager.h"
#include "ui/dialogs/LoadingIndicator.h"
#include "ui/keyboard/WebKeyboardManager.h"

namespace lumora {
namespace {

/// Panels in front of a plain sky.
struct LooksTest : TestDisplay, InterfaceWorld {
    LooksTest() {
        for (auto& camera : {rig.centre, rig.left}) camera->clearColour = Look::Hex(0x8fa8c8);
        DialogManager::Build();
        TourState::open.tourDict.Set("tour_title", "Lighthouse Point");
        for (auto* name : {"Car park", "Cliff path", "Keeper’s house", "Lamp room", "Gallery", "Engine shed",
                           "Fog signal", "North beach", "Boat house", "Seal rocks", "Cove", "Jetty"})
            tour.AddNode(name, {}, {{"userdata_title", name}});
        for (int set : {0, 1, 2}) TourState::AddVisited(TourState::currentTourXml, set);
        StandIn("Cliff path");
    }
    /// A picture after all movements are over. Uses few, long frames, because drawing is slow here.
    Image Seen() {
        for (int i = 0; i < 4; i++) world.Step(0.25);
        return Display::Capture();
    }
    /// Nothing is drawn while the headset starts.
    void PutOnHeadset() {
        Display::Resize(16, 16);
        Use(Way::Laser);
        Display::Resize(1280, 720);
    }
    PlainTour tour;
};

TEST_F(LooksTest, TheMenuInATour) {
    Dialogs::Get().ShowDialog("TourDialog", {}, {});
    Seen();
    Point(At("Dialogs/Panels/TourDialog/List/Place4"));
    EXPECT_TRUE(LooksLike(Seen(), "menu-in-tour"));
    PutOnHeadset();
    EXPECT_TRUE(LooksLike(Seen(), "menu-in-headset"));
}

TEST_F(LooksTest, AMessage) {
    Dialogs::Get().ShowRetry("The connection broke off. What you have seen so far stays open.",
                             "The Lamp room did not load", [] {});
    EXPECT_TRUE(LooksLike(Seen(), "message"));
}

TEST_F(LooksTest, TheKeyboardAndTheCalculator) {
    WebKeyboardManager::Build();
    Rectangle& panel = Look::AddPanelColumn("Panel", PanelCanvas::Create("Ask", Look::ScreenOrder::Dialog), 496, 16);
    Look::AddText("Title", panel, "What is your name?", Look::heading);
    Look::AddText("Text", panel, "It stands on your quiz report.", Look::text);
    VRInputField& field = Look::AddField("Name", panel, 446);
    field.SetText("Marta Lind");
    panel.SetPosition({0, 154}).LayOutNow();
    field.Activate();
    OnScreenKeyboard::Get().ShowKeyboard(field, field.GetWorldAnchorForKeyboard());
    Seen();
    Point(At("Keyboard/Keys/Letters/Key1-4"));
    EXPECT_TRUE(LooksLike(Seen(), "keyboard"));
    panel.SetPosition({0, 0});
    OnScreenKeyboard::Get().ShowCalculator(field);
    Seen();
    EXPECT_TRUE(LooksLike(Seen(), "calculator"));
    PutOnHeadset();
    EXPECT_TRUE(LooksLike(Seen(), "keyboard-in-headset"));
}

TEST_F(LooksTest, ControlsInAllTheirStates) {
    Rectangle& canvas = PanelCanvas::Create("States", Look::ScreenOrder::Tour);
    Look::AddPlate(canvas, 0, Look::ink);
    for (int state = 0; state < 6; state++) {
        LineLayout& column = Look::AddColumn(std::to_string(state), canvas, 16);
        Rectangle& place = column.Get<Rectangle>()->Pin({0, 1}, {136 + 140 * state, -172}, {132, 400});
        Look::AddButton("Usual", place, "Stay");
        Look::AddButton("Main", place, "Leave", nullptr, Look::ButtonKind::Main);
        Look::AddAnswer("Answer", place, "Neither");
        Look::AddSwitch("Switch", place);
        Look::AddField("Field", place, 120, "Name");
        for (Selectable* control : place.GetObject().GetAllBelow<Selectable>()) {
            PointerEvent event{.pointer = PointerId::Replay};
            if (state == 1 || state == 2) control->Selectable::OnPointerEnter(event);
            if (state == 2) control->Selectable::OnPointerDown(event);
            if (state == 3) control->Selectable::OnSelect();
            if (state == 4) control->SetChosen(true);
            if (auto* toggle = control->Get<Toggle>()) toggle->SetOn(state == 4);
            control->SetInteractable(state != 5);
        }
    }
    EXPECT_TRUE(LooksLike(Seen(), "states"));
}

TEST_F(LooksTest, WhileAPlaceLoadsAHeadsetIsBlackWhereverItTurns) {
    BuildFadeOverlay();
    LoadingIndicator::Build();
    LoadingIndicator::Show();
    NodeState::Reset(); // a headset does not start between two places
    NodeState::Begin("Lamp room", 3);
    NodeState::ExpectTiles(100);
    for (int i = 0; i < 46; i++) NodeState::TileCame();
    EXPECT_TRUE(LooksLike(Seen(), "loading", 16, 0.2));

    PutOnHeadset();
    EXPECT_TRUE(LooksLike(Seen(), "loading-in-headset", 16, 0.1));
    rig.SetFieldOfView(130);
    script->next.head = Pose{{3, 1, 2}, Euler(70, 120, 40)};
    world.Step();
    Image seen = Display::Capture();
    for (glm::ivec2 corner : {glm::ivec2(0), {1279, 0}, {0, 719}, {1279, 719}})
        EXPECT_TRUE(Shows(seen, corner, {0, 0, 0}));
    EXPECT_EQ(Canvas::Of(At("Fade"))->GetKind(), Canvas::Kind::World);
}

} // namespace
} // namespace lumora
