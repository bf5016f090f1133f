/*
 * Checks the queue of messages and the named panels: who answers, in what order, how long they
 * stay and where they stand. Most tests open something through `Dialogs::Get()`, let the world run
 * until it has appeared and then work its buttons, while callbacks write a trace into `heard`. The
 * fixture is also the navigator, so quitting ends up in that trace. Tests of `DialogsInEveryWay`
 * run once for each entry of `everyWay`. The last fixture leaves the building of the dialogs to
 * its tests, because they change the settings first.
 */
#include "engine/base/Texts.h"
#include "foundation/ports/EventManager.h"
#include "foundation/ports/ViewDistances.h"
#include "state/tour/Navigator.h"
#include "state/tour/NodeState.h"
#include "ui/InterfaceWorld.h"
#include "ui/canvases/Fades.h"
#include "ui/canvases/PanelCanvas.h"
#include "ui/dialogs/DialogManager.h"
#include "ui/dialogs/ErrorManager.h"

namespace lumora {
namespace {

// The other paths of the message are made from the first one, which therefore has to stand first.
const std::string message = "Dialogs/Messages/ErrorDialog", ok = message + "/Buttons/OKButton",
                  cancel = message + "/Buttons/CancelButton", quit = "Dialogs/Panels/Quit";

// Plugged in as the navigator before the dialogs are built, so that "Leave" leads to `QuitApp`
// below and merely leaves a word.
struct DialogsTest : InterfaceWorld, Navigator {
    DialogsTest() {
        PlugIn();
        DialogManager::Build();
        world.Step();
    }
    void QuitApp(std::string_view, int) override { heard += "quit "; }
    // The word is captured by value, because the callback runs long after this call has returned.
    // It also holds `this` and must not outlive the fixture.
    std::function<void()> Says(std::string word) {
        return [this, word] { heard += word + " "; };
    }
    // A timeout of 0 means that the panel stays until it is answered. The 0.3 s give it time to
    // appear before a test presses its buttons.
    void Show(std::string_view name, float timeout = 0) {
        Dialogs::Get().ShowDialog(name, {}, {}, timeout);
        world.Run(0.3);
    }
    static std::string Title() { return TextAt(message + "/Top/Title"); }
    std::string heard;
};

using DialogsInEveryWay = InEveryWay<DialogsTest>;
INSTANTIATE_TEST_SUITE_P(, DialogsInEveryWay, everyWay);

TEST_P(DialogsInEveryWay, MessagesAreAnsweredInTheirOrder) {
    // Asks for a new message while the first is being answered. It has to queue behind "Second",
    // which is already waiting, and must not disturb the closing of the first.
    auto oneMore = [this] {
        heard += "first ";
        Dialogs::Get().ShowError("", "Third");
    };
    Dialogs::Get().ShowError("", "First", 0, oneMore);
    Dialogs::Get().ShowRetry("", "Second", Says("again"));
    world.Run(0.3);
    EXPECT_EQ(Title(), "First");
    EXPECT_FALSE(IsThere(cancel));
    Work(ok);
    EXPECT_EQ(Title(), "Second");
    EXPECT_EQ(TextAt(ok) + ", " + TextAt(cancel), "Try again, Stay here");
    Work(cancel);
    EXPECT_EQ(Title(), "Third");
    Work(ok);
    EXPECT_FALSE(IsThere(message));
    // The retry was declined, so "again" must be missing.
    EXPECT_EQ(heard, "first ");
}

TEST_F(DialogsTest, APlaceThatDidNotOpenIsForgottenAtTheNextOne) {
    // The last argument ties the message to the place that failed, so that it can be dropped when
    // another place opens.
    auto ofPlace = [this](std::string title) {
        Dialogs::Get().ShowRetry(
            "", title, [] { EventManager::onTourStart(); }, true);
        world.Run(0.3);
    };
    ofPlace("The first place");
    NodeState::Begin("a", 0, {}, {}, true); // the user stays where he was and must be able to read the reason
    EventManager::onTourNodeChanged("", "");
    EXPECT_EQ(Title(), "The first place");
    Dialogs::Get().ShowError("", "Something else");
    ofPlace("The second place");
    // Now a new place really begins. "The first place" and the waiting "The second place" go,
    // while "Something else" belongs to no place and moves up.
    NodeState::Begin("b", 1);
    EventManager::onTourNodeChanged("", "");
    EXPECT_EQ(Title(), "Something else");
    ofPlace("The third place");
    Dialogs::Get().ShowError("", "The last one");
    // Answering "The third place" raises `onTourStart`, which must not sweep away the message
    // waiting behind it.
    for (auto* title : {"Something else", "The third place", "The last one"}) {
        EXPECT_EQ(Title(), title);
        ErrorManager::The().OK();
    }
}

TEST_P(DialogsInEveryWay, OnlyTheTopmostQuestionAnswers) {
    Rectangle& canvas = PanelCanvas::Create("Behind", Look::ScreenOrder::Tour);
    auto behind = Look::AddButton("Button", canvas, "Behind");
    behind.place->SetPosition({0, 250});
    behind.button->onClick.Add(canvas, Says("behind"));
    Show("Quit");
    // Must have no effect while the question is open. The same press works further down after
    // "Stay", which shows that it was blocked and did not simply miss.
    Work("Behind/Button");
    EXPECT_EQ(heard, "");
    auto darkness = [](const char* veil) { return At(veil).Get<CanvasGroup>()->alpha; };
    EXPECT_EQ(darkness("Dialogs/Panels/Veil"), 0) << "only the picture lies behind it";

    Dialogs::Get().ShowError("", "Message", 0, Says("ok"));
    // Longer than the usual 0.3 s, so that the veil has reached its full darkness.
    world.Run(0.5);
    EXPECT_EQ(darkness("Dialogs/Messages/Veil"), 1) << "its words would run into those of the panel";
    Work(ok);
    EXPECT_EQ(heard, "ok ");
    Work(quit + "/Buttons/Stay");
    Work("Behind/Button");
    Show("Quit");
    Work(quit + "/Buttons/Leave");
    EXPECT_EQ(heard, "ok behind quit ");
    EXPECT_FALSE(IsThere(quit));
}

TEST_P(DialogsInEveryWay, AMessageOnTheBlackViewCanBeAnswered) {
    // The overlay is built after the dialogs, so the message cannot owe its place in front to
    // having been made last.
    BuildFadeOverlay();
    world.Run(0.3);
    Dialogs::Get().ShowError("", "The tour did not load", 0, Says("ok"));
    world.Run(0.3);
    Work(ok);
    EXPECT_EQ(heard, "ok ");
}

TEST_P(DialogsInEveryWay, TheStorageWarningIsDeclinedWithItsSwitch) {
    // Keeping the warning is tried first, while the key is still absent from the store.
    for (bool decline : {false, true}) {
        Show("StorageWarning");
        if (decline) Work("Dialogs/Panels/StorageWarning/Choice/Switch");
        Work("Dialogs/Panels/StorageWarning/Buttons/OK");
        EXPECT_EQ(KeyValueStore::Get().Has("IgnoreStorageWarning"), decline);
    }
    // The choice concerns this device, so none of these clicks goes to the session.
    EXPECT_TRUE(session.clicks.empty());
}

TEST_F(DialogsTest, OneEnterAnswersOnePanel) {
    Show("Quit");
    Dialogs::Get().ShowError("", "First", 0, Says("first"));
    Dialogs::Get().ShowError("", "Second", 0, Says("second"));
    // The messages lie above the panel and are answered first, one for each press. The third Enter
    // reaches the panel and takes "Leave".
    for (auto* expected : {"first ", "first second ", "first second quit "}) {
        world.Run(0.3);
        Press(Key::Enter);
        EXPECT_EQ(heard, expected);
    }
}

TEST_F(DialogsTest, GoingBackGivesTheCarefulAnswer) {
    Show("Quit");
    Dialogs::Get().ShowError("", "", 0, Says("ok"), Says("cancel"));
    // The first step back cancels the message and the second closes the panel without quitting.
    // The third finds nothing open and says so by returning false.
    EXPECT_TRUE(DialogManager::GoBack());
    EXPECT_TRUE(DialogManager::GoBack());
    EXPECT_FALSE(DialogManager::GoBack());
    EXPECT_EQ(heard, "cancel ");
}

TEST_F(DialogsTest, AMessagesTimeRunsFromWhenItShows) {
    Dialogs::Get().ShowError("", "First", 2, Says("ok"), Says("cancel"));
    Dialogs::Get().ShowError("", "Second", 2);
    // The first message is due at 2 s. At 3.9 s the second has been visible for about 1.9 s, so it
    // is still there, and at 4.3 s it has gone. Running out of time calls neither callback.
    world.Run(1.9);
    EXPECT_EQ(Title(), "First");
    world.Run(2);
    EXPECT_EQ(Title(), "Second");
    world.Run(0.4);
    EXPECT_FALSE(IsThere(message));
    EXPECT_EQ(heard, "");
}

TEST_F(DialogsTest, LongMessagesAreCutAndStayOnTheScreen) {
    // Six UTF-16 units a round make exactly 1200 after 200 rounds. In UTF-8 the same text is
    // longer, since "ö" takes two bytes, so a limit counted in bytes would cut it too early.
    std::string text;
    while (LengthUtf16(text) < 1200) text += "wör d\n";
    // 1200 units are shown whole. One more sign is cut off again and the notice is put in its
    // place.
    for (auto [given, shown] : {std::pair(text, text), {text + "!", text + "\n\n... (message truncated)"}}) {
        Dialogs::Get().ShowError(given, text);
        world.Run(0.3);
        EXPECT_EQ(TextAt(message + "/Message"), shown);
        EXPECT_LE(At(message).Get<Rectangle>()->Size().y, 600);
        // The title is as long as the text here and must not squeeze the badge.
        EXPECT_EQ(At(message + "/Top/Badge").Get<Rectangle>()->Size(), glm::vec2(40));
        Work(ok);
    }
    EXPECT_FALSE(IsThere(message));
}

TEST_F(DialogsTest, AColourCountsForItsOwnMessage) {
    Dialogs::Get().ShowError("", "", 0, {}, {}, "#0000ff");
    Dialogs::Get().ShowError("", "");
    // Both messages use the same badge, so the reference stays good after the first is answered,
    // and the tint has to be put back for the second.
    Plate& badge = *At(message + "/Top/Badge").Get<Plate>();
    EXPECT_EQ(badge.Tint(), Colour(0, 0, 1, 1));
    ErrorManager::The().OK();
    EXPECT_EQ(badge.Tint(), Look::clay);
}

TEST_F(DialogsTest, NamesCountInAnyCaseAndTheTopmostIsCurrent) {
    Show("QUIT");
    // The title is shown as it is given, with its braces, and is not used as a format pattern.
    // Texts given as `{}` leave the panel its own words.
    Dialogs::Get().ShowDialog("Update", "Version {0}", {});
    EXPECT_EQ(TextAt("Dialogs/Panels/Update/Top/Title"), "Version {0}");
    EXPECT_EQ(TextAt(quit + "/Message"), "The tours will be here when you come back.");
    // Names are kept in lower case, whatever case they were asked for in.
    EXPECT_EQ(DialogManager::currentOpenDialog, "update");
    Dialogs::Get().CloseDialog("update");
    EXPECT_EQ(DialogManager::currentOpenDialog, "quit");
    DialogManager::CloseDialogs();
    EXPECT_EQ(DialogManager::currentOpenDialog, "");

    Show("Nonsense");
    EXPECT_FALSE(DialogManager::IsDialogOpen("Nonsense"));
    EXPECT_TRUE(world.Logged("Dialog with name Nonsense not found."));
}

TEST_F(DialogsTest, ShowingItAgainEndsTheOldTimer) {
    Show("NoInternet", 1);
    // Opened again without a timeout, the panel must outlive the first second. Its old timer would
    // otherwise close it during the 2 s that follow.
    Show("NoInternet");
    world.Run(2);
    EXPECT_TRUE(DialogManager::IsDialogOpen("NoInternet"));
    Show("NoInternet", 1);
    world.Run(1);
    EXPECT_FALSE(DialogManager::IsDialogOpen("NoInternet"));
}

TEST_F(DialogsTest, APanelOfTheMenuIsNotInTheWayOfATour) {
    Show("DemoContent");
    EXPECT_FALSE(IsThere("Dialogs/Panels/DemoContent"));
    // The panel is open but hidden outside the menu. Going back must not spend a step on something
    // the viewer cannot see.
    EXPECT_FALSE(DialogManager::GoBack());
    for (AppState state : {AppState::Menu, AppState::Tour}) {
        StateManager::appState = state;
        world.Run(0.3);
        EXPECT_EQ(IsThere("Dialogs/Panels/DemoContent"), state == AppState::Menu);
    }
    EXPECT_TRUE(DialogManager::IsDialogOpen("DemoContent"));
}

TEST_F(DialogsTest, AnotherDeviceCannotPressAButtonOfAClosedPanel) {
    // Calls the method by name, as a click from another device does, and so goes past the
    // pointers. The button itself has to notice that its panel is closed.
    MethodTable::Call(*DialogManager::GetDialog("Quit")->GetObject().Descendant("Buttons/Leave"), "VRButton",
                      "OnClicked");
    EXPECT_EQ(heard, "");
}

TEST_F(DialogsTest, InAHeadsetPanelsStandAheadAndFollowWhenTheHeadHasTurnedAway) {
    Use(Way::Laser);
    // Tilts the head by 20 and rolls it by 10 as well, neither of which the panel may copy. The 2
    // s let it finish following.
    auto turnHead = [&](float yaw) {
        script->next.head->rotation = Euler(20, yaw, 10);
        world.Run(2);
    };
    auto yawOfPanel = [&] { return WrapSigned(EulerAngles(At(quit).Rotation()).y); };
    turnHead(90);
    Show("Quit");
    // A yaw of 90 looks along +x, so the panel stands 2 ahead on that axis and a little below the
    // eyes.
    EXPECT_LT(glm::distance(At(quit).Position(), rig.head->Position() + glm::vec3(2, -0.175f, 0)), 0.01f);
    EXPECT_NEAR(At(quit).Up().y, 1, 1e-4);
    // 25 degrees away from the panel are tolerated. The 40 degrees of the next turn make it
    // follow.
    turnHead(115);
    EXPECT_NEAR(yawOfPanel(), 90, 0.1);
    turnHead(130);
    EXPECT_NEAR(yawOfPanel(), 130, 3);

    // Opening a node turns the rig, which the viewer does not notice.
    rig.rig->SetRotation(Euler(0, -100, 0));
    // The head's own 130 and the rig's -100 make 30. One step has to be enough, since a panel that
    // followed slowly would give the turn away.
    world.Step();
    EXPECT_NEAR(yawOfPanel(), 30, 3);

    // Without the headset the panel returns to the middle of the flat window of 1280 by 720.
    XRManager::The().StopXR();
    world.Run(0.5);
    EXPECT_LT(glm::distance(*pointers.MiddleOf(At(quit)), glm::vec2(640, 360)), 1);
}

TEST_F(DialogsTest, AnIsolatingPanelTakesTheViewerAwayAndBack) {
    Use(Way::Laser);
    DialogManager::GetDialog("Quit")->isolateCamera = true;
    Show("Quit");
    EXPECT_EQ(rig.rig->Position(), ViewDistances::isolatedPosition);
    Work(quit + "/Buttons/Stay");
    EXPECT_EQ(rig.rig->Position(), ViewDistances::tourPosition);
}

TEST_F(DialogsTest, ButtonsStandBelowEachOtherWhenTheirWordsNeedTheRoom) {
    Show("Quit");
    Rectangle &stay = *At(quit + "/Buttons/Stay").Get<Rectangle>(),
              &leave = *At(quit + "/Buttons/Leave").Get<Rectangle>();
    // The difference between the lower edges: 0 while the buttons share a row, more than a
    // button's height when "Stay" stands above "Leave".
    auto rises = [&] { return stay.WorldCorners()[0].y - leave.WorldCorners()[0].y; };
    EXPECT_EQ(rises(), 0);
    Label& words = *stay.GetObject().FindBelow("Text")->Get<Label>();
    words.SetText("No, thank you, I would rather stay here");
    world.Step();
    EXPECT_GT(rises(), stay.Size().y);
    EXPECT_EQ(stay.Size().x, leave.Size().x);
    words.SetText("No");
    world.Step();
    EXPECT_EQ(rises(), 0);
}

struct DialogsOfAnEdition : InterfaceWorld, Navigator {
    DialogsOfAnEdition() { PlugIn(); }
    void QuitApp(std::string_view, int) override { quits++; }
    int quits = 0;
};

TEST_F(DialogsOfAnEdition, ItsOwnPanelComesBeforeTheHousesAndDoesTheSame) {
    AppSettings::CustomDialog own;
    own.name = "Quit";
    // "Leaf" is none of the names this panel has a use for. It must be reported and leave the
    // other two working.
    for (auto* name : {"Stay", "Leaf", "Leave"}) own.buttons.emplace_back().name = name;
    Customization::Get().appSettings.customDialogCanvas = {own};
    DialogManager::Build();
    EXPECT_TRUE(world.Logged("no use for a button \"Leaf\", only for Stay, Leave"));
    // The edition's panel takes the name first, so the built-in one is the duplicate that is
    // skipped.
    EXPECT_TRUE(world.Logged("Duplicate dialog name, skipping: Quit"));
    // The number is the total of quits so far: none after "Stay", one after "Leave".
    for (auto [button, ends] : {std::pair("Stay", 0), {"Leave", 1}}) {
        DialogManager::The().ShowDialog("quit");
        world.Run(0.3);
        Work(fmt::format("Dialogs/Panels/Quit/Buttons/{}", button));
        EXPECT_FALSE(DialogManager::IsDialogOpen("Quit"));
        EXPECT_EQ(quits, ends);
    }
}

TEST_F(DialogsOfAnEdition, AGuidesStationKeepsThemOnItsScreen) {
    // Set before the dialogs are built, because the mode decides on which kind of canvas they
    // stand. They then stay on the screen even with the laser in use.
    LumoraConfig::Get().viewerMode = ViewerMode::Server;
    DialogManager::Build().ShowDialog("Quit");
    Use(Way::Laser);
    Canvas& canvas = *Canvas::Of(At(quit));
    EXPECT_EQ(canvas.GetKind(), Canvas::Kind::Screen);
    // The window's height of 720 shared among 600 units of layout gives 1.2.
    EXPECT_FLOAT_EQ(canvas.UnitScale(), 720.0f / 600);
}

} // namespace
} // namespace lumora
