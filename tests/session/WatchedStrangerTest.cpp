#include "learning/quiz/QuizSnapshot.h"
#include "scripts/ElementControl.h"
#include "session/SessionWorld.h"
#include "session/mirroring/SyncStateManager.h"
#include "state/skin/SkinPlaceholders.h"
#include "state/skin/SkinVariables.h"

namespace lumora {
namespace {

/// Whatever a visitor sends whom the guide watches, it commands nothing on the guide's station.
struct WatchedStranger : SessionWorld {
    WatchedStranger() {
        SkinVariables::Reset();
        NodeState::Complete();
        LiveView::The().ViewUser(User(*eve));
        EXPECT_TRUE(Until([&] { return eve->Last<SyncStateManager::StateMessage>().has_value(); }, {eve.get()}));
        Say(SyncStateManager::StateMessage{eve->id, "", "Quiz", "QuizManager", R"({"userScore": 1})"});
    }
    template <class T> void Say(const T& message) {
        eve->Send(message);
        for (int i = 0; i < 10; i++) eve->Step(), world.Run(0.05);
    }
    void Say(const QuizSnapshot& part) {
        std::string quiz = QuizManager::The().GetObject().ScenePath();
        Say(SyncStateManager::StateMessage{eve->id, "", quiz, "QuizSnapshot", part.ToJson(true)});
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
        part.customVariables[name] = {type, "');setVariable(owned, =, 'yes');setVariable(x, =, '"};
        Say(part);
        mark.ExecuteCommands("", SkinPlaceholders::FormatSealed("setVariable(words, =, 'Hello $(*" + name + ")');"));
        EXPECT_EQ(SkinVariables::GetText("owned"), "no") << type;
    }
    QuizSnapshot part;
    part.customVariables["steps"] = {"number", "7"}, part.customVariables["open"] = {"boolean", "true"};
    Say(part);
    EXPECT_TRUE(SkinVariables::GetNumber("steps") == 7 && SkinVariables::GetBool("open"));
}

TEST_F(WatchedStranger, AnAnswerIsOneOfItsQuestion) {
    Question question;
    question.questionid = "a|b";
    question.questionMode = QuestionMode::MultipleChoice;
    question.answers = {{"r", "Red"}, {"g", "Green"}};
    auto& questions = QuizManager::The().questions;
    questions.Add(question.ToRuntime());
    QuizSnapshot part;
    part.results["a|b"] = {.userAnswer = {"r", "');quiz.end();('"}, .answered = true};
    Say(part);
    EXPECT_EQ(questions[0].result.userAnswer, std::vector<std::string>{"r"});
}

TEST_F(WatchedStranger, OnlyWhatClicksSendCanBeCalled) {
    for (auto [target, component, method] : {std::tuple("RemoteControl", "RemoteControl", "ResetOwnScoreRequest"),
                                             {"TourHolder", "TourManager", "ShowQuitDialog"},
                                             {"TourHolder", "TourManager", "RestartTourAtCurrentNode"},
                                             {"TourHolder", "BackButton", "OnClick"}}) {
        Say(LiveView::LiveClick{eve->id, "", target, component, method, ""});
        EXPECT_TRUE(world.Logged(fmt::format("{}.{} may not be called by name", component, method)));
    }
}

} // namespace
} // namespace lumora
