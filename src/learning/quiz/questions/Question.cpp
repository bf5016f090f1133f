/*
 * Splits an author's answer into the parts that count, and recognises the question that asks for
 * the user's name.
 */
#include "learning/quiz/questions/Question.h"

#include "foundation/values/TextValues.h"

namespace lumora {

bool QuestionDefinition::AsksForUser() const { return EqualsIgnoringCase(savetovariable, "username"); }

void Question::SetAnswer(std::string text) {
    writtenAnswer = std::move(text);
    bool any = writtenAnswer.find('|') != std::string::npos;
    bool more = writtenAnswer.find_first_of(",&") != std::string::npos;
    answerMode = any ? AnswerMode::Any : more ? AnswerMode::More : AnswerMode::One;
    // Beside a "|", an "&" is just a letter: "salt & oil|wine" gives two answers, either of which
    // is enough.
    answer = Replace(writtenAnswer, any ? "|" : "&", ",");
    answerList = StringToStringList(answer, true, true);
}

} // namespace lumora
