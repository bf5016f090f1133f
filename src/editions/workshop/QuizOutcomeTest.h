#pragma once

#include "editions/workshop/SelfTest.h"
#include "learning/quiz/questions/Question.h"

namespace lumora {

/// What a quiz does around an answer, tried on questions of its own: scripts, replies, attempts, and how a question
/// opens again.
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
