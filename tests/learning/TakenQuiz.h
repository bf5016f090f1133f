/*
 * Plays a quiz from question to question with no dialog on screen, so that the quiz's listeners
 * can be tested alone. Building the fixture resets the skin variables and fills the manager with a
 * small tour; Answer then takes one question through begin, scoring, settling and closing, and
 * AnswerAll does this for the three in turn. The storage path, the skin variables and the
 * placeholders are shared by the whole process, so the destructor clears them for the next test.
 */
#pragma once

#include "foundation/ports/Dialogs.h"
#include "learning/quiz/QuizManager.h"
#include "scripts/LUMOCommands.h"
#include "state/skin/SkinPlaceholders.h"
#include "state/skin/SkinVariables.h"
#include "support/PlainTour.h"
#include "ui/InterfaceWorld.h"

namespace lumora {

/// A quiz that is answered without showing anything, for tests of its listeners.
struct TakenQuiz : InterfaceWorld {
    struct Unseen : IQuestionView {
        bool IsResultVisible() const override { return false; }
        bool IsAnswered() const override { return false; }
        void ShowResult(std::string) override {}
        void CloseResult() override {}
        void ConfirmAnswer() override {}
        void CancelQuestion() override {}
    };

    TakenQuiz() {
        StorageManager::configPath = StorageManager::persistentDataPath;
        SkinVariables::Reset();
        SkinVariables::CreateVariable("hue", "text", "red");
        OpenTour();
    }
    ~TakenQuiz() override {
        StorageManager::configPath.clear();
        SkinVariables::Reset();
        SkinPlaceholders::Reset();
    }

    /// Three questions, worth 2, 3 and 5 points. The right answers are "a", "b,a" and "Skua".
    void OpenTour() {
        SkinPlaceholders::SetPlaceholder("$(upt)", "Lighthouse Point");
        Ask(QuestionMode::MultipleChoice, "Which light is <b>%hue%</b>?", "a", 2);
        Ask(QuestionMode::Order, "From low to high", "b,a", 3);
        Ask(QuestionMode::Text, "Name the bird", "Skua", 5);
        // The mark of 6 lies between the 5 points of the first two questions and the full 10, so
        // the bird alone decides whether AnswerAll passes.
        quiz.quizSettings.scoretopass = 6;
        quiz.quizSettings.Initialize();
    }
    void Ask(QuestionMode mode, std::string text, std::string answer, int points, bool hidden = false) {
        Question question;
        // The id takes the count from before the question is added, so OpenTour makes node1|q0,
        // node1|q1 and node1|q2.
        question.questionid = fmt::format("node1|q{}", quiz.questions.Count());
        question.questionMode = mode;
        question.question = std::move(text);
        question.answers = {{"a", "Port"}, {"b", "Starboard"}};
        question.points = points;
        question.hidefromreport = hidden;
        question.SetAnswer(std::move(answer));
        quiz.questions.Add(question.ToRuntime());
    }
    /// Answering the last open question ends the quiz.
    void Answer(int index, std::vector<std::string> answer) {
        auto question = quiz.questions.GetById(quiz.questions[index].questionid());
        quiz.BeginQuestion(question, view);
        world.Step(2.5);
        quiz.CheckAndScoreAnswer(std::move(answer), [](AnswerResult) {});
        quiz.SettleAnswer();
        quiz.LeaveQuestion();
        LUMOCommands::ExecuteFromString(nullptr, after);
        quiz.OnQuestionClosed(*question);
    }
    /// Answers the first two questions correctly (5 points). The bird is worth 5 more.
    void AnswerAll(std::string bird) {
        Answer(0, {"a"});
        Answer(1, {"b", "a"});
        Answer(2, {std::move(bird)});
    }

    /// The script of each question's end.
    std::string after;
    PlainTour tour;
    // These initialisers run before the constructor's body, so OpenTour already finds its quiz.
    QuizManager& quiz = Object::Create("Quiz").Add<QuizManager>();
    Unseen& view = Object::Create("View").Add<Unseen>();
};

} // namespace lumora
