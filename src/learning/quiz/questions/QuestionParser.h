#pragma once

#include "learning/quiz/QuizSettings.h"
#include "learning/quiz/questions/Question.h"
#include "state/tour/TourState.h"

namespace lumora {

/// Reads the quiz from a tour's hotspots. Their "lumo_question" holds an intro, then blocks in braces: a question, its
/// "buttons", the quiz's "Settings". A mistake affects only its own question, never the tour.
class QuestionParser {
public:
    struct ParseResult {
        /// The questions in the order of the tour, also invalid ones.
        std::vector<Question> questions;
        QuizSettings settings;
        /// For the tour's author: the questions with mistakes, and the reasons.
        std::vector<std::string> errors;
        /// On: the tour's scripts end the quiz, or make the report, themselves.
        bool hasEndQuiz = false, hasCreateReport = false;
    };

    static ParseResult ParseAll(const TourData::NodeRecords& hotspotsDict, const std::vector<std::string>& nodeOrder,
                                std::string_view xmlString);
};

} // namespace lumora
