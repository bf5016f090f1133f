/*
 * Lets a joined visitor, Eve, send state messages, clicks and commands while the guide views her,
 * and checks what they change on the guide's station. The fixture has Eve join, makes the guide
 * view her and waits until she has got a state message. The tests then send through Say, which
 * also gives the station time to handle the message, and look at variables, quiz results, the log,
 * the tour lists or the requests that a local web server received.
 */
#include "learning/quiz/QuizSnapshot.h"
#include "library/EasyUrl.h"
#include "scripts/ElementControl.h"
#include "session/SessionWorld.h"
#include "session/mirroring/SyncStateManager.h"
#include "state/skin/SkinPlaceholders.h"
#include "state/skin/SkinVariables.h"
#include "support/WebServer.h"

namespace lumora {
namespace {

/// Whatever a visitor sends whom the guide watches, it commands nothing on the guide's station.
struct WatchedStranger : SessionWorld {
    // Eve is a member with an initialiser, so she has already joined when this body runs.
    WatchedStranger() {
        SkinVariables::Reset();
        NodeState::Complete();
        LiveView::The().ViewUser(User(*eve));
        EXPECT_TRUE(Until([&] { return eve->Last<SyncStateManager::StateMessage>().has_value(); }, {eve.get()}));
        Say(SyncStateManager::StateMessage{eve->id, "", "Quiz", "QuizManager", R"({"userScore": 1})"});
    }
    // Ten rounds of 0.05 give the station half a second to receive and apply the message before
    // the test looks at the result.
    template <class T> void Say(const T& message) {
        eve->Send(message);
        for (int i = 0; i < 10; i++) eve->Step(), world.Run(0.05);
    }
    // Addresses the snapshot to the quiz manager's object by its scene path, with QuizSnapshot as
    // the component that takes it.
    void Say(const QuizSnapshot& part) {
        std::string quiz = QuizManager::The().GetObject().ScenePath();
        Say(SyncStateManager::StateMessage{eve->id, "", quiz, "QuizSnapshot", part.ToJson(true)});
    }
    /// From now on the station has the visitor at this address.
    void Come(const std::string& address) {
        // The details are copied, changed and assigned back as a whole, so the other fields keep
        // their values.
        PlayerDetails details = User(*eve)->playerDetails;
        details.ip = address;
        User(*eve)->playerDetails = details;
    }
    std::unique_ptr<LightVisitor> eve = Join("Eve");
};

TEST_F(WatchedStranger, AValueIsNoScript) {
    SkinVariables::CreateVariable("owned", "text", "no");
    SkinVariables::CreateVariable("steps", "number", "1");
    SkinVariables::CreateVariable("open", "boolean", "false");
    auto& mark = Object::Create("Mark").Add<ElementControl>();
    for (const std::string type : {"text", "Text", "number", "boolean", "other"}) {
        QuizSnapshot part;
        std::string name = "nick" + type;
        // The value closes the quoted text and the call around it. Put in unchanged, it would turn
        // the one command below into three complete calls, the second of which sets owned to yes.
        // Type names that differ in case or are unknown are tried too.
        part.customVariables[name] = {type, "');setVariable(owned, =, 'yes');setVariable(x, =, '"};
        Say(part);
        mark.ExecuteCommands("", SkinPlaceholders::FormatSealed("setVariable(words, =, 'Hello $(*" + name + ")');"));
        EXPECT_EQ(SkinVariables::GetText("owned"), "no") << type;
    }
    // The counterpart: ordinary values for variables that exist do arrive, converted to their
    // types, so "7" becomes the number 7.
    QuizSnapshot part;
    part.customVariables["steps"] = {"number", "7"}, part.customVariables["open"] = {"boolean", "true"};
    Say(part);
    EXPECT_TRUE(SkinVariables::GetNumber("steps") == 7 && SkinVariables::GetBool("open"));
}

TEST_F(WatchedStranger, AStateThatCanNotBeReadShowsNoMessage) {
    Object& mark = Object::Create("Mark");
    mark.Add<ElementControl>();
    // The text is no JSON. It may end up in the log, but its words must not reach the guide in an
    // error dialog.
    Say(SyncStateManager::StateMessage{eve->id, "", mark.ScenePath(), "ElementControl", "Call me at once"});
    EXPECT_TRUE(world.Logged("Call me at once"));
    EXPECT_FALSE(ErrorManager::The().IsShowing());
}

TEST_F(WatchedStranger, AnAnswerIsOneOfItsQuestion) {
    Question question;
    question.questionid = "a|b";
    question.questionMode = QuestionMode::MultipleChoice;
    question.answers = {{"r", "Red"}, {"g", "Green"}};
    auto& questions = QuizManager::The().questions;
    questions.Add(question.ToRuntime());
    QuizSnapshot part;
    // Two answers are sent, but only "r" is the id of an answer to this question, so it alone is
    // kept.
    part.results["a|b"] = {.userAnswer = {"r", "');quiz.end();('"}, .answered = true};
    Say(part);
    EXPECT_EQ(questions[0].result.userAnswer, std::vector<std::string>{"r"});
}

TEST_F(WatchedStranger, OnlyWhatClicksSendCanBeCalled) {
    // Each entry names an object, a component on it and a method. The refusal is recognised by the
    // log line with component and method.
    for (auto [target, component, method] : {std::tuple("RemoteControl", "RemoteControl", "ResetOwnScoreRequest"),
                                             {"TourHolder", "TourManager", "ShowQuitDialog"},
                                             {"TourHolder", "TourManager", "RestartTourAtCurrentNode"},
                                             {"TourHolder", "BackButton", "OnClick"}}) {
        Say(LiveView::LiveClick{eve->id, "", target, component, method, ""});
        EXPECT_TRUE(world.Logged(fmt::format("{}.{} may not be called by name", component, method)));
    }
}

TEST_F(WatchedStranger, ATourThatHeIsInLiesOnNoServerOfTheStation) {
    WebServer home;
    // A player on the same machine may name them.
    for (auto [address, wasAsked] : {std::pair("192.168.0.7", false), {"127.0.0.1", true}}) {
        Come(address);
        std::string tour = home.Address(fmt::format("/reboot?from={}&x=/pano.xml", address));
        eve->Command(eve->id, "CmdTourNodePanChange", TourNodePan{tour, "a", "", "Hers", ""});
        ASSERT_TRUE(Until([&] { return User(*eve)->tourNodePan->TourXml == tour; }, {eve.get()}));
        // Viewing starts anew once the tour has arrived in Eve's player. It ends in both rounds,
        // as the server has no such tour to give.
        LiveView::The().ViewUser(User(*eve));
        EXPECT_TRUE(Until([] { return !LiveView::The().viewingPlayer; }, {eve.get()}));
        EXPECT_NE(home.Requests().empty(), wasAsked) << address;
        EXPECT_TRUE(world.Logged("[TourArrival]"));
    }
}

TEST_F(WatchedStranger, ATourThatHeAddsLiesOnNoServerOfTheStationAndStaysInNoList) {
    WebServer home;
    home.Serve("/pano.xml", {TourText("Hers")});
    // The guide stops viewing and opens another menu, so that AddTour can only become the current
    // menu by following Eve.
    LiveView::The().StopViewing();
    NodeState::Reset();
    OpenMenu("Storage");
    eve->Command(eve->id, "CmdMenuActive", std::string("AddTour"));
    ASSERT_TRUE(Until([&] { return *User(*eve)->menuActive == "AddTour"; }, {eve.get()}));
    LiveView::The().ViewUser(User(*eve));
    ASSERT_TRUE(Until([] { return TourLists::currentMenu == "AddTour"; }, {eve.get()}));
    // Sends the click that enters a tour address in the panel, as if Eve had typed it there.
    auto add = [&] {
        std::string panel = EasyUrl::The().GetObject().ScenePath();
        Say(LiveView::LiveClick{eve->id, "", panel, "EasyUrl", "ExecuteInput", home.Address("/pano.xml")});
    };
    Come("192.168.0.7");
    add();
    EXPECT_TRUE(home.Requests().empty());
    Come("127.0.0.1");
    add();
    // The added tour appears as a card, but neither adding it nor marking it as a favourite may
    // put it into the station's lists.
    ASSERT_TRUE(Shows("Hers"));
    std::string card = Cards().front()->GetObject().ScenePath();
    Say(LiveView::LiveClick{eve->id, "", card, "PreviewCard", "SetFavorite", "True"});
    EXPECT_TRUE(TourLists::xmlFilesAdded.Empty() && TourLists::xmlFilesFavorites.Empty());
}

} // namespace
} // namespace lumora
