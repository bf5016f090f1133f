#pragma once

#include "editions/workshop/SelfTest.h"
#include "learning/quiz/questions/Question.h"

namespace lumora {

/// Tests what a quiz does after an answer, with its own questions: scripts, replies, attempts, and opening a question
/// again.
class QuizOutcomeTest : public SelfTest {
protected:
    Routine RunTest() override;

private:
    void TestFinalActions();
    void TestAttempts();
    void TestResultTexts();
    void TestDispatch();
    void TestEndActions();
    void TestOpenModes();

    static QuestionRuntime BuildQuestion();
    static QuestionRuntime BuildEndActionsQuestion(std::string afterAction, std::string cancelAction);
};

} // namespace lumora
