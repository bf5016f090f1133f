#include "learning/quiz/questions/Question.h"

#include "foundation/values/TextValues.h"

namespace lumora {

std::string_view ToXApiInteractionType(QuestionMode mode) {
    switch (mode) {
    case QuestionMode::MultipleChoice:
    case QuestionMode::YesNo: return "choice";
    case QuestionMode::Order: return "sequencing";
    case QuestionMode::Text: return "fill-in";
    case QuestionMode::Number: return "numeric";
    default: return "other";
    }
}

void Question::SetAnswer(std::string text) {
    writtenAnswer = std::move(text);
    bool any = writtenAnswer.find('|') != std::string::npos;
    bool more = writtenAnswer.find_first_of(",&") != std::string::npos;
    answerMode = any ? AnswerMode::Any : more ? AnswerMode::More : AnswerMode::One;
    answer = Replace(writtenAnswer, any ? "|" : "&", ",");
    answerList = StringToStringList(answer, true, true);
}

} // namespace lumora
