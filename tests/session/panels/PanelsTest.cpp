/*
 * Drives the session's panels by mouse, keyboard, controllers, hands and gaze, and checks both
 * what they do and where they stand. The fixture hosts a session in the tour state and waits for
 * the panels to fade in; visitors join as a test needs them. Some tests turn the local player into
 * an ordinary visitor by making Anna a guide and clearing isHost, to see the station from the
 * locked side. Places are compared through world corners on a picture 1280 wide and 720 high. Much
 * of the state is static, so several tests clear it at their end.
 */
#include "session/SessionWorld.h"

#include "engine/sound/SoundMixer.h"
#include "engine/ui/ScrollView.h"
#include "foundation/language/ProjectTranslation.h"
#include "learning/quiz/dialog/QuestionCanvas.h"
#include "library/settings/SettingsMenu.h"
#include "media/overlays/MediaOverlay.h"
#include "session/UserLinks.h"
#include "session/mirroring/GuiArrowsControl.h"
#include "session/mirroring/WorldSpaceMouse.h"
#include "session/panels/AlignTools.h"
#include "session/panels/RemoteElement.h"
#include "session/panels/UserBar.h"
#include "session/panels/WindowsRemoteSettings.h"
#include "skin/SkinWorld.h"
#include "support/WebServer.h"
#include "ui/canvases/PanelCanvas.h"
#include "ui/canvases/ScreenEdges.h"
#include "ui/headset/ControllerCanvasHandler.h"
#include "ui/headset/HeadsetGear.h"
#include "xr/pointing/ControllerHandler.h"

namespace lumora {
namespace {

struct PanelsTest : SessionWorld {
    static constexpr const char* tools = "SessionTools/RemoteCanvas/Tools/";

    PanelsTest() {
        StateManager::appState = AppState::Tour; // the menu would cover the panels
        world.Run(1.5);                          // the panels fade in
    }

    // Finds the row by the player it stands for and not by its label, so renaming or tags in a
    // name don't matter. Without such a row it throws, which ends the test.
    static UserBar& RowOf(const LightVisitor& visitor) {
        for (UserBar* row : At(std::string(tools) + "Users").GetAllBelow<UserBar>(true))
            if (row->Player() == User(visitor)) return *row;
        throw std::runtime_error("no row");
    }
    void Press(const Object& button) {
        Click(button);
        world.Run(0.55); // the next one is no double click
    }
    /// Corner 0 is the lower left one, 2 the upper right one.
    static glm::vec2 Corner(const Object& object, size_t which) {
        return object.Get<Rectangle>()->WorldCorners()[which];
    }
    void Press(const UserBar& row, std::string_view button) { Press(*row.GetObject().FindBelow(button)); }
};

TEST_F(PanelsTest, TheGuideLeadsFromTheListAndTheBar) {
    auto anna = Join("<b>Anna</b>"), ben = Join("Ben", "S-2");
    // The lock applies to visitors who are already there: Ben's player then names the host as the
    // one who locked him.
    Press(At(std::string(tools) + "Guide/Lock"));
    EXPECT_TRUE(*Host().isLocking);
    EXPECT_EQ(User(*ben)->isLockedBy.Get(), &Host());
    // The tags must be shown as typed. If the label read them as markup, the plain text would be
    // just "Anna".
    EXPECT_EQ(RowOf(*anna).GetObject().FindBelow("Name")->Get<Label>()->Layout().PlainText(), "<b>Anna</b>");

    Press(RowOf(*anna), "Row");
    EXPECT_FALSE(RowOf(*anna).GetObject().FindBelow("Guides")->Active());
    Press(RowOf(*anna), "Guide");
    EXPECT_TRUE(*User(*anna)->isGuide);
    EXPECT_TRUE(RowOf(*anna).GetObject().FindBelow("Guides")->Active()) << "the crown stands in the row";
    Press(RowOf(*anna), "LiveView");
    EXPECT_EQ(LiveView::The().viewingPlayer, User(*anna));
    Press(RowOf(*anna), "LiveView"); // the guide's own mouse still works while he sees another user's view
    EXPECT_FALSE(LiveView::The().viewingPlayer);

    // The score is set directly on the player, so that the reset has something to remove.
    // ResetScore only opens the question; the 7 becomes 0 after Yes.
    User(*ben)->score = 7;
    Press(RowOf(*ben), "Row");
    EXPECT_FALSE(RowOf(*anna).GetObject().FindBelow("Info")->Active()) << "one is open at most";
    // Equal lower edges mean that both buttons stand in the same line.
    auto bottomOf = [&](const char* button) { return Corner(*RowOf(*ben).GetObject().FindBelow(button), 0).y; };
    EXPECT_EQ(bottomOf("ResetScore"), bottomOf("Guide")) << "none stands alone in the next line";
    Press(RowOf(*ben), "ResetScore");
    EXPECT_EQ(*User(*ben)->score, 7) << "it is asked first";
    Press(RowOf(*ben), "Yes");
    EXPECT_EQ(*User(*ben)->score, 0);
}

TEST_F(PanelsTest, WhoeverSitsDownNextHasTheNameThatIsTypedThen) {
    auto anna = Join("Anna");
    LiveView::The().ViewUser(User(*anna));
    anna->Command(anna->id, "CmdSetName", std::string("Guide Berta"));
    // The label is kept by reference across the renaming, so the row has to change in place rather
    // than be built anew.
    auto& row = *RowOf(*anna).GetObject().FindBelow("Name")->Get<Label>();
    ASSERT_TRUE(Until([&] { return row.Text() == "Guide Berta"; }, {anna.get()}));
    // The guide was already viewing Anna when she changed her name, so the name stored for
    // reconnecting has to follow.
    EXPECT_EQ(LiveView::The().reconnectToPlayerName, "Guide Berta") << "her view goes on after an outage";
    // A name that begins with "Guide" gives no rights when it is taken during the session.
    EXPECT_FALSE(User(*anna)->isGuide) << "that is decided on joining";

    preferences.serverUserName.SetForThisRun("Ms Smith");
    world.Run(0.1);
    EXPECT_EQ(Host().Name(), "Ms Smith");
    // With an empty name in the settings, ShownName falls back to a general word.
    preferences.serverUserName.SetForThisRun("");
    world.Run(0.1);
    EXPECT_EQ(Host().ShownName(), "The guide");
}

TEST_F(PanelsTest, WhatOpensBelowTheLastNameIsSeenAndSoIsEverybodyWhoStays) {
    std::vector<std::unique_ptr<LightVisitor>> visitors;
    // Twelve visitors make the list longer than its view, and each gets a serial of its own.
    for (int i = 0; i < 12; i++) visitors.push_back(Join(fmt::format("Visitor {}", i), fmt::format("S-{}", i)));
    Object& view = At(std::string(tools) + "Users/View");
    // Scrolls to the end, where anything that opens below the last row would at first lie outside
    // the view.
    view.Get<ScrollView>()->SetNormalised({0, 0});
    UserBar& last = RowOf(*visitors.back());
    // Each press opens something lower down: the row shows ResetScore, and that shows Yes. The
    // list has to scroll along so that the lower edge of the new button is not below that of the
    // view.
    for (auto [pressed, opened] : {std::pair("Row", "ResetScore"), {"ResetScore", "Yes"}}) {
        Press(last, pressed);
        EXPECT_GE(Corner(*last.GetObject().FindBelow(opened), 0).y, Corner(view, 0).y) << opened;
    }

    // Destroys nine of the twelve visitors. The station then has four players, the three who stay
    // and the host, while the heading counts only the three.
    visitors.resize(3);
    ASSERT_TRUE(Until([] { return Control().GetPlayers().size() == 4; }, {}));
    world.Run(0.1);
    // The list was scrolled to its end, which now lies far beyond the three rows left. It has to
    // move back so that the first row is not above the view; 0.01 allows for rounding.
    EXPECT_LE(Corner(RowOf(*visitors[0]).GetObject(), 2).y, Corner(view, 2).y + 0.01f);
    EXPECT_EQ(At(std::string(tools) + "Users/Header/Heading").Get<Label>()->Text(), "3 visitors");
}

TEST_F(PanelsTest, NobodyIsLedToATourThatAHeadsetsPictureCovers) {
    auto* arrows = GuiArrowsControl::Instance();
    auto canPress = [](const char* button) {
        return At(std::string(tools) + "Guide/" + button).Get<VRButton>()->CanInteract();
    };
    // The mouse points into the picture, so that whether PointedAt has a value depends on the
    // cover alone.
    world.input.MoveMouse({640, 300});
    // The rounds build on each other. In the first no arrows can be set. In the second the picture
    // is free and they appear. In the third they are still there although the picture is covered,
    // so LookHere stays usable and the toggle removes them.
    for (bool covered : {true, false, true}) {
        SCOPED_TRACE(covered);
        Camera::Main()->covered = covered;
        world.Run(0.1);
        EXPECT_EQ(WorldSpaceMouse::PointedAt().has_value(), !covered);
        EXPECT_EQ(canPress("Pointer"), !covered);
        bool shown = GUIArrows::The().AreShown();
        EXPECT_EQ(canPress("LookHere"), !covered || shown) << "what is there can still be removed";
        arrows->ToggleArrows();
        EXPECT_EQ(GUIArrows::The().AreShown(), !covered);
    }
}

TEST_F(PanelsTest, ALockedVisitorIsToldWhyAndCanLeaveAndCloseMessages) {
    auto anna = Join("Anna");
    const std::string bar = std::string(tools) + "Player/";
    Object& mark = Rectangle::Create("Mark", PanelCanvas::Create("Tour", 0), glm::vec2(80)).GetObject();
    int clicks = 0;
    mark.Add<Ring>();
    mark.Add<Button>().onClick.Add(mark, [&] { clicks++; });
    // Anna becomes a guide and the local player stops being host. From here on this station
    // behaves like that of a visitor whom Anna can lock.
    Control().ToggleGuideMode(*User(*anna));
    Host().isHost = false;
    // The same checks run twice, once leaving by mouse and once by keyboard. The plus signs turn
    // both lambdas into plain function pointers, which gives the list one type.
    for (auto leave : {+[](PanelsTest&test, Object&button) { test.Press(button); },
                       +[](PanelsTest&test, Object&button) {
                           // Moves the focus on until it reaches the button, but at most nine
                           // times, so a button that can't be reached makes the test fail instead
                           // of hang.
                           for (int i = 0; i < 9 && test.pointers.Selected() != &button; i++)
                               test.InterfaceWorld::Press(Key::Tab);
                           test.InterfaceWorld::Press(Key::Enter);
                       }}) {
        // The lock is lifted first so that the tour dialog can open. Setting it again then has to
        // close the dialog.
        SetLock(*User(*anna), false);
        world.Run(0.1);
        TourManager::The().ShowTourDialog();
        SetLock(*User(*anna), true);
        world.Run(0.3);
        EXPECT_TRUE(IsThere(bar + "Locked"));
        EXPECT_FALSE(DialogManager::IsDialogOpen("TourDialog")) << "nobody here could close it";
        EXPECT_FALSE(IsThere(std::string(tools) + "Guide")) << "the other guide leads";
        Press(mark);
        EXPECT_EQ(clicks, 0);
        // An error message is the exception to the lock: the mark behind it stays out of reach,
        // but the OK button works.
        ErrorManager::ShowError("Anna's tour is not here", "");
        world.Run(0.5);
        Press(mark);
        EXPECT_EQ(clicks, 0);
        Press(At("Dialogs/Messages/ErrorDialog/Buttons/OKButton"));
        EXPECT_FALSE(ErrorManager::The().IsShowing());

        leave(*this, At(bar + "Leave"));
        world.Run(0.3);
        EXPECT_FALSE(Host().isJoined);
        Press(mark);
        // Proves that the mark reacts once the visitor has left, so the zeros above come from the
        // lock. The count goes back to 0 for the next round.
        EXPECT_EQ(std::exchange(clicks, 0), 1);
        // The next round needs a visitor who is in the session again.
        Host().JoinSession();
    }
}

TEST_F(PanelsTest, TheSettingsLeadBackIntoTheVisitAndToAnotherStation) {
    const std::string panel = "SettingsMenu/Sheet/Panel/", rows = panel + "Session/";
    StartNetwork& network = StartNetwork::The();
    StateManager::appState = AppState::Menu;
    SettingsMenu::ShowMenu();
    world.Run(0.3);
    Work(panel + "Sections/Session");
    Object& join = At(rows + "Connect/Control/Button");
    // There is nothing to join while the local player is in the session. After leaving, the same
    // button leads back.
    EXPECT_FALSE(join.Get<VRButton>()->CanInteract());
    Control().LeaveSession();
    world.Run(0.1);
    EXPECT_EQ(TextAt(rows + "Connect/Words/Small"), "A guided visit is on.");
    Work(join);
    EXPECT_TRUE(Host().isJoined);

    // Types an address and confirms it with Enter. The field is looked up on each call.
    auto enter = [&](std::string_view typed) {
        auto& field = *At(rows + "sManualServerUrl").GetBelow<VRInputField>();
        field.SetText(typed);
        field.Activate();
        InterfaceWorld::Press(Key::Enter);
    };
    // The comma makes the address invalid. It has to be rejected before the present connection is
    // given up.
    enter("10.0.0,5");
    EXPECT_HAS(Message(), "Invalid address: 10.0.0,5");
    EXPECT_TRUE(network.ClientIsConnected()) << "a slip cuts nobody off";
    // A valid address with a port does end the present connection, and the status names the new
    // target at once.
    enter("127.0.0.1:7790");
    EXPECT_EQ(network.StatusText(), "Connecting to 127.0.0.1:7790");
    EXPECT_FALSE(network.ClientIsConnected());
}

TEST_F(PanelsTest, WhileAQuestionIsOpenALockedVisitorReachesNothingElseOfTheTour) {
    struct Asking : Quiz {
        explicit Asking(const Object& answer) : answer(answer) { PlugIn(); }
        bool IsQuestionOpen() const override { return true; }
        bool IsQuestionElement(const Object& element) const override { return &element == &answer; }
        const Object& answer;
    };
    auto anna = Join("Anna");
    Rectangle& canvas = PanelCanvas::Create("Tour", 0);
    // Two buttons of the tour that are alike except for their names and places: Answer belongs to
    // the question and Menu does not.
    for (float x : {-100.f, 100.f}) {
        Rectangle& button = Rectangle::Create(x < 0 ? "Answer" : "Menu", canvas, glm::vec2(80)).SetPosition({x, 0});
        button.GetObject().Add<Ring>();
        button.GetObject().Add<Button>();
    }
    Asking question(*canvas.GetObject().Child("Answer"));
    Control().ToggleGuideMode(*User(*anna));
    Host().isHost = false;
    SetLock(*User(*anna), true);
    world.Run(0.3);
    std::set<std::string> reached;
    // Nine presses are more than the four stops expected, so the focus goes round more than once.
    // The set leaves out repeats.
    for (int i = 0; i < 9; i++) {
        InterfaceWorld::Press(Key::Tab);
        if (pointers.Selected()) reached.insert(pointers.Selected()->Name());
    }
    // Besides the answer only the buttons of the visitor's own bar can be reached; Menu is missing
    // although it is a button like Answer.
    EXPECT_EQ(reached, (std::set<std::string>{"Answer", "Microphone", "Speaker", "Leave"}));
}

TEST_F(PanelsTest, AQuestionStandsBesideTheListAndAboveTheBar) {
    QuestionCanvas& question = QuestionCanvas::Create("Question", Object::Create("Mark"));
    question.kept = Rectangle::Create("Panel", question.Content(), glm::vec2(600, 670));
    world.Run(0.1);
    // The right edge of the question must lie left of the list, and its lower edge above the top
    // of the bar.
    EXPECT_LT(Corner(question.kept->GetObject(), 2).x, Corner(At(std::string(tools) + "Users"), 0).x);
    EXPECT_GT(Corner(question.kept->GetObject(), 0).y, Corner(At(std::string(tools) + "Guide"), 2).y);

    // The same limits hold for an opened film, whose plane has to clear the list and whose own
    // controls have to clear the bar.
    MediaOverlay& film = MediaOverlay::Create("Film", {}, 2, MediaOverlay::Stand::Opened);
    world.Run(0.1);
    EXPECT_LT(Corner(film.Plane().GetObject(), 2).x, Corner(At(std::string(tools) + "Users"), 0).x);
    EXPECT_GT(Corner(film.BarPlace().GetObject(), 0).y, Corner(At(std::string(tools) + "Guide"), 2).y);
    TourManager::The().ShowTourDialog();
    world.Run(0.5);
    EXPECT_LT(Corner(At("Dialogs/Panels/TourDialog"), 2).x, Corner(At(std::string(tools) + "Users"), 0).x);
    TourManager::The().HideTourDialog();
    // Puts the list away, so the film may use the whole width again.
    AlignTools::The().ToggleUserPanel();
    world.Run(0.1);
    // The left and right edges of something centred add up to the width of the picture: 200 and
    // 1080, for example, give 1280.
    EXPECT_EQ(Corner(film.Plane().GetObject(), 0).x + Corner(film.Plane().GetObject(), 2).x, 1280) << "there is room";
}

TEST_F(PanelsTest, WithoutAGuidesToolsTheListLeavesTheMenusCardsFree) {
    Edition().allowRemoteControl = false;
    // Tour comes both before and after Menu, so the list has to move aside for the menu and also
    // return to the middle.
    for (AppState state : {AppState::Tour, AppState::Menu, AppState::Tour}) {
        StateManager::appState = state;
        world.Run(0.1);
        const Object& list = At(std::string(tools) + "Users");
        bool isInMiddle = Corner(list, 0).x + Corner(list, 2).x == 1280;
        EXPECT_EQ(isInMiddle, state == AppState::Tour);
        // The room taken at the side must match the place of the list: none while it is in the
        // middle, some while it stands beside the menu.
        EXPECT_EQ(ScreenEdges::taken.x == 0, isInMiddle) << "the menu stands beside it";
    }
}

// The bar gives way step by step as skin elements appear, and then must not hurry back. Skin
// positions count down from the top, while corners count up from the bottom, so an element at y
// 640 has its upper edge at 720 - 640 = 80.
TEST_F(PanelsTest, TheBarAndThePointsLeaveASkinItsOwnButtons) {
    const Object& bar = At(std::string(tools) + "Guide");
    glm::vec2 home = Corner(bar, 0);
    SkinGlobals::Build();
    SkinLoader::Load(
        {.xml = "<skin><elements>" +
                SkinWorld::Xml("button", "rectangle", "<backgroundenabled>1</backgroundenabled><x>20</x><y>640</y>") +
                SkinWorld::Xml("counter", "rectangle", "<backgroundenabled>1</backgroundenabled><x>1100</x><y>20</y>") +
                SkinWorld::Xml("strip", "rectangle",
                               "<backgroundenabled>1</backgroundenabled><x>900</x><y>600</y><visible>0</visible>") +
                SkinWorld::Xml("map", "rectangle",
                               "<backgroundenabled>1</backgroundenabled><y>400</y><width>1280</width>"
                               "<height>300</height><visible>0</visible>") +
                "</elements></skin>"});
    ASSERT_TRUE(world.StepUntil([] { return SkinLoadState::skinLoaded; }));
    // Time for the bar to notice a change and finish moving; its corners are read only after that.
    constexpr float settles = 1.1f;
    world.Run(settles);
    // The button occupies the lower left, so the bar stands mirrored on the right, as far from the
    // edge as before and at the same height.
    EXPECT_EQ(Corner(bar, 2).x, 1280 - home.x) << "in the other corner";
    EXPECT_EQ(Corner(bar, 0).y, home.y);
    // Now the right corner is taken too. The bar goes back to the left, but above the button, so
    // higher than 80.
    SkinWorld::Element("strip").SetVisible(true);
    world.Run(settles);
    glm::vec2 aboveButton = Corner(bar, 0);
    EXPECT_EQ(aboveButton.x, home.x);
    EXPECT_GT(aboveButton.y, 720 - 640);
    SkinWorld::Element("strip").SetVisible(false);
    world.Run(settles);
    EXPECT_EQ(Corner(bar, 0), aboveButton) << "the bar does not jump about";
    SkinWorld::Element("map").SetVisible(true);
    world.Run(settles);
    // The map covers the full width from y 400 down, so the bar has to rise above 720 - 400 = 320.
    EXPECT_GT(Corner(bar, 0).y, 720 - 400);
    SkinWorld::Element("map").SetVisible(false);
    world.Run(settles);
    EXPECT_LE(Corner(bar, 0).y, aboveButton.y) << "nor does it stay in the middle of the picture";
    // Reports the next node by hand. Only a change of place lets the bar go down to its first
    // height again.
    EventManager::onTourExtrasLoaded("node2", "");
    world.Run(settles);
    EXPECT_EQ(Corner(bar, 0).y, home.y) << "in the next place it comes back";

    // The score plate needs these settings and a quiz with a question in it. It is checked while
    // the host is out of the session.
    preferences.allowLearning.SetForThisRun(true);
    preferences.showScoreToUser.SetForThisRun(true);
    QuizManager::The().questions.Add({});
    Host().LeaveSession();
    world.Run(0.5);
    // The upper edge of the plate must be lower than 660, counted from the bottom.
    EXPECT_LT(Corner(At("Quiz/Score/Plate"), 2).y, 720 - 20 - 40) << "below the counter";
    Host().JoinSession();
    world.Run(0.1);

    // Without the skin nothing is in the way, so the bar must be exactly where it began.
    SkinGlobals::ResetSkin();
    SkinLoadState::ResetSkin();
    world.Run(0.1);
    EXPECT_EQ(Corner(bar, 0), home);
}

TEST_F(PanelsTest, OnAControllerTheBarLeavesItsLaserFreeAndLookHereLeadsToWhatWasLookedAt) {
    BuildHeadsetGear(rig);
    Use(Way::Laser);
    // The right controller points straight ahead while the head is turned 60 degrees to the side.
    script->next.controllers.right->aim = Pose{{0.2f, 1.2f, 0.3f}};
    script->next.head->rotation = Euler(0, -60, 0);
    world.Run(1);
    // Nothing may lie under the laser, or the bar would catch what is meant for the tour.
    EXPECT_FALSE(pointers.Under(ControllerHandler::activeRayInteractor->pointer));

    const Object& button = *World::Get().Find("LookHere");
    ASSERT_TRUE(button.IsBelow(ControllerCanvasHandler::The().GetObject()));
    // Whoever wants to press the button has to look at it, which turns the head away from the
    // place he means to show.
    script->next.head->rotation = LookRotation(button.Position() - rig.head->Position());
    world.Run(2);
    button.Get<VRButton>()->OnClicked();
    glm::vec3 led = Normalised(World::Get().Find("FocusRings")->Position());
    // The rings must appear in the direction of the earlier look, not behind the button. A product
    // above 0.99 means that the two directions differ by about 8 degrees at most.
    EXPECT_GT(glm::dot(led, Euler(0, -60, 0) * glm::vec3(0, 0, 1)), 0.99f);
}

TEST_F(PanelsTest, WithoutControllersALockedVisitorReachesTheBarAndNothingElse) {
    auto anna = Join("Anna");
    BuildHeadsetGear(rig);
    // A button of the tour, five units in front of the rig, that counts its clicks. It shows
    // whether anything outside the bar can be reached.
    Rectangle& mark = Rectangle::Create("Mark", Canvas::CreateInWorld("Tour", glm::vec2(1), 1), glm::vec2(1));
    mark.GetObject().SetPosition(rig.rig->Position() + glm::vec3(0, 1.6f, 5));
    mark.GetObject().Add<Ring>();
    int clicks = 0;
    mark.GetObject().Add<Button>().onClick.Add(mark, [&] { clicks++; });
    Control().ToggleGuideMode(*User(*anna));
    Host().isHost = false;
    Object& bar = *At("SessionTools/RemoteCanvas/Tools").Child("Player");
    // Presses an object with the given hand, or by looking at it if there is none. The head turns
    // to the object in both cases.
    auto press = [&](const Object& object, std::optional<Side> hand) {
        HeadsetState& now = script->next;
        // The positions of head and hands are relative to the offset of the rig, so the centre of
        // the object is converted to that space first.
        glm::vec3 point = rig.offset->ToLocal(object.ToWorld({object.Get<Rectangle>()->Local().Centre(), 0}));
        now.head->rotation = LookRotation(point - now.head->position);
        // Gaze has no button: looking for slightly longer than the timeout is the press.
        if (!hand) return world.Run(GazeControl::timeout + 0.2);
        Pose& aim = *now.hands[*hand]->aim;
        aim.rotation = LookRotation(point - aim.position);
        // Open, closed, open: one complete pinch.
        for (bool pinches : {false, true, false}) {
            now.hands[*hand]->pinching = pinches;
            world.Run(0.1);
        }
        // Turns the hand away afterwards, so that it no longer points at the object when the next
        // press begins.
        aim.rotation = Euler(0, 180, 0);
        world.Run(0.6);
    };
    // The mark must ignore the press while the speaker button reacts. Sound is compared before and
    // after, since each press switches it over and it may start either way.
    auto reachesOnlyTheBar = [&](std::optional<Side> hand) {
        Object& speaker = *bar.FindBelow("Speaker");
        press(mark.GetObject(), hand);
        EXPECT_EQ(clicks, 0);
        bool silent = SoundMixer::Get().masterVolume == 0;
        press(speaker, hand);
        EXPECT_NE(SoundMixer::Get().masterVolume == 0, silent);
    };

    Use(Way::Laser);
    SetLock(*User(*anna), true);
    world.Run(0.3);
    // Swaps the controller for two bare hands, a little to the left and right of the middle.
    script->next.controllers.right.reset();
    for (Side side : bothSides)
        script->next.hands[side].emplace(HandState{.aim = Pose{{side == Side::Left ? -0.2f : 0.2f, 1.3f, 0.3f}}});
    world.Run(1);
    // Remembered before the presses, which turn the head several times. The bar must not follow
    // these turns, or it would escape the pointing hand.
    glm::vec3 place = bar.Position();
    for (Side side : bothSides) reachesOnlyTheBar(side);
    EXPECT_LT(glm::distance(bar.Position(), place), 0.01f) << "it stands still";
    auto words = bar.FindBelow("Text")->Get<Rectangle>()->WorldCorners();
    // Compares an edge of the text with its distance from the head. At a distance of 1 it has to
    // be longer than 0.03, which is a little under 2 degrees of the view.
    EXPECT_GT(glm::distance(words[0], words[1]) / glm::distance(words[0], rig.head->Position()), 0.03f) << "to be read";

    // The lock is lifted while the way of pointing changes and is then set anew, so the bar has to
    // work for gaze as well.
    SetLock(*User(*anna), false);
    Use(Way::Gaze);
    SetLock(*User(*anna), true);
    world.Run(0.3);
    reachesOnlyTheBar({});
    // Leaving by gaze ends the lock, and the very next look at the mark counts. It is the first
    // click of the whole test.
    press(*bar.FindBelow("Leave"), {});
    EXPECT_FALSE(Host().isJoined);
    press(mark.GetObject(), {});
    EXPECT_EQ(clicks, 1) << "he is free";
}

TEST_F(PanelsTest, WhoJoinsWhileTheSplashStillFadesHasTools) {
    // Removes the tools that the fixture has already faded in. The step lets the removal take
    // effect before new ones are built.
    AlignTools::The().GetObject().Destroy();
    world.Step();
    // The flag stays false for the rest of the test. The new tools must still become fully visible
    // for a player who starts during the splash.
    SplashController::splashAndFadeFinished = false;
    AlignTools::Build();
    PlayerScript::onUserStarted(Host());
    world.Run(1.5);
    EXPECT_EQ(At("SessionTools/RemoteCanvas/Tools").Get<CanvasGroup>()->alpha, 1);
}

TEST_F(PanelsTest, ARowTellsWhereSomebodyIs) {
    auto anna = Join("Anna");
    PlayerScript &host = Host(), &user = *User(*anna);
    using enum UserBar::Whereabouts;
    // The first three texts belong to the visitor and ownMenu to the host, whose tour and node
    // stay the same in all cases.
    struct Case {
        const char *tour, *node, *menu, *ownMenu;
        bool joined;
        UserBar::Whereabouts where;
    };
    host.tourNodePan = {"a.xml", "1", "", "", ""};
    // Menus count before tours. Two people in the same menu are together even if their tours
    // differ, while different menus mean Elsewhere. If only one of them is in a menu, the result
    // is InMenu, whichever of the two it is. Without menus, tour and node are compared. Whoever
    // has not joined is Away, even with the same tour and node.
    for (auto& [tour, node, menu, ownMenu, joined, where] :
         {Case{"a.xml", "1", "", "", true, Here}, Case{"a.xml", "2", "", "", true, SameTour},
          Case{"b.xml", "1", "", "", true, Elsewhere}, Case{"a.xml", "1", "Featured", "", true, InMenu},
          Case{"b.xml", "1", "Featured", "Featured", true, Here}, Case{"a.xml", "1", "", "Featured", true, InMenu},
          Case{"b.xml", "1", "Storage", "Featured", true, Elsewhere}, Case{"a.xml", "1", "", "", false, Away}}) {
        user.tourNodePan = {tour, node, "", "", ""};
        user.menuActive = std::string(menu);
        host.menuActive = std::string(ownMenu);
        user.isJoined = joined;
        EXPECT_EQ(UserBar::WhereIs(user, host), where) << tour << node << menu << ownMenu << joined;
    }
}

TEST_F(PanelsTest, TheGuideReadsNamesOfToursAndPlacesInOneLanguage) {
    pugi::xml_document tour;
    // Gives the tour and the place German names. The visitor sends both in the project's language,
    // and the row has to translate them.
    tour.load_string(R"(<translations><json>{"languages": ["de"], "projectLanguage": "en",
        "translations": {"Harbour": ["Hafen"], "The quay": ["Der Kai"]}}</json>
        <projecttranslation langcode="en" langname="English"/>
        <projecttranslation langcode="de" langname="Deutsch"/></translations>)");
    ProjectTranslation::StoreTourTranslations(tour.first_child());
    ProjectTranslation::SetLanguage("de");
    auto anna = Join("Anna");
    // In the guide's own tour the row names the place, "Der Kai". If the visitor is in another
    // tour, it names that tour instead, "Hafen".
    for (auto& [ownTour, name] : {std::pair("harbour.xml", "Der Kai"), {"other.xml", "Hafen"}}) {
        Host().tourNodePan = {ownTour, "pier", "", "", ""};
        User(*anna)->tourNodePan = {"harbour.xml", "quay", "", "Harbour", "The quay"};
        world.Run(0.1);
        EXPECT_EQ(RowOf(*anna).GetObject().FindBelow("Place")->Get<Label>()->Text(), name);
    }
    // Translations and language are kept statically and would otherwise last into later tests.
    ProjectTranslation::ResetTranslations();
}

TEST_F(PanelsTest, TheStationRemembersHeadsetsButNotWhatTheyShowed) {
    using List = RemoteConnections;
    List::AddRemoteConnection({.deviceIp = "10.0.0.2"});
    List::remoteConnections.Clear();
    auto& settings = Object::Create("Placed").Add<WindowsRemoteSettings>();
    settings.ConnectTo("10.0.0.1");
    settings.ConnectTo(" ");
    EXPECT_EQ(List::remoteConnections.Size(), 2u);
    // This entry is marked as heard from the headset itself, unlike the addresses that were only
    // entered.
    List::AddRemoteConnection({.deviceIp = "10.0.0.5", .deviceId = "S-1", .tourFile = "a.xml"}, true);
    // The dialog is opened twice, because the order has to be the same when its rows are shown
    // again.
    for (int i = 0; i < 2; i++) {
        settings.ToggleDialog();
        world.Run(1);
        auto rows = DialogManager::The().CanvasPlace().GetObject().GetAllBelow<RemoteElement>();
        ASSERT_EQ(rows.size(), 3u);
        EXPECT_EQ(rows[0]->DeviceIp(), "10.0.0.5") << "whoever is there stands above, each time";
        settings.ToggleDialog();
        world.Run(1);
    }
    // Adds one entry more than the list may hold, on top of those already there. Made-up entries
    // have to give way, not the one that was heard.
    for (size_t i = 0; i <= List::mostConnections; i++)
        List::AddRemoteConnection({.deviceIp = "made up " + std::to_string(i)});
    EXPECT_EQ(List::remoteConnections.Size(), List::mostConnections);
    ASSERT_TRUE(List::remoteConnections.Has("10.0.0.5")) << "one that was heard stays";
    // Reads the stored list back. The serial of the headset survives this, but the tour it was
    // showing does not.
    List::LoadRemoteConnections();
    auto* known = List::remoteConnections.Find("10.0.0.5");
    ASSERT_TRUE(known);
    EXPECT_EQ(known->deviceId, "S-1");
    EXPECT_EQ(known->tourFile, "");
    List::remoteConnections.Clear();
}

TEST_F(PanelsTest, EnterConnectsWithTheTypedHeadsetAndThePanelStays) {
    // Automatic connecting is off, so the address can only get into the list through Enter.
    KeyValueStore::Get().SetInteger("AutoConnect", 0);
    Object::Create("Placed").Add<WindowsRemoteSettings>().ToggleDialog();
    world.Run(1);
    auto& field = *DialogManager::GetDialog("RemoteSettings")->GetObject().GetBelow<VRInputField>();
    field.Activate();
    field.SetText("10.0.0.9");
    InterfaceWorld::Press(Key::Enter);
    EXPECT_TRUE(RemoteConnections::remoteConnections.Has("10.0.0.9"));
    // Enter confirms the field and must not close the dialog around it.
    EXPECT_TRUE(DialogManager::IsDialogOpen("RemoteSettings"));
    RemoteConnections::remoteConnections.Clear();
}

TEST_F(PanelsTest, AHeadsetCantMakeTheStationAskOtherMachinesNearby) {
    WebServer server;
    std::string preview = Replace(server.Address("/camera"), "127.0.0.1", "127.1"); // the same machine
    auto& settings = Object::Create("Placed").Add<WindowsRemoteSettings>();
    settings.ToggleDialog();
    world.Run(1);
    for (auto& [headset, requests] : {std::pair("10.0.0.5", 0u), {"127.0.0.1", 1u}}) {
        RemoteConnections::AddRemoteConnection({.deviceIp = headset, .previewUrl = preview}, true);
        const auto& row = *DialogManager::The().CanvasPlace().GetObject().GetAllBelow<RemoteElement>().back();
        auto* words = row.GetObject().FindBelow("Preview")->GetBelow<Label>(true);
        // "N/A" shows that the row is done with the preview. Requests counted earlier could miss
        // one still on its way.
        ASSERT_TRUE(world.StepUntil([&] { return words->Layout().PlainText() == "N/A"; }));
        EXPECT_EQ(server.Requests().size(), requests) << headset;
    }
    // The list is static, so the entries would still be there in the next test.
    RemoteConnections::remoteConnections.Clear();
}

} // namespace
} // namespace lumora
