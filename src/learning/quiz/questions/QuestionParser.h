#pragma once

#include "learning/quiz/QuizSettings.h"
#include "learning/quiz/questions/Question.h"
#include "state/tour/TourState.h"

namespace lumora {

/// Reads the quiz out of a tour's hotspots. Their "lumo_question" holds an intro, then blocks in braces: a question,
/// its "buttons", the quiz's "Settings". A mistake costs its own question, never the tour.
class QuestionParser {
public:
    struct ParseResult {
        /// In the order of the tour, also those that are not valid.
        std::vector<Question> questions;
        QuizSettings settings;
        /// For the tour's author: which question, and why.
        std::vector<std::string> errors;
        /// The tour's scripts do these themselves.
        bool hasEndQuiz = false, hasCreateReport = false;
    };

    static ParseResult ParseAll(const TourData::NodeRecords& hotspotsDict, const std::vector<std::string>& nodeOrder,
                                std::string_view xmlString);
};

} // namespace lumora
