#pragma once

#include "engine/ui/Rectangle.h"
#include "learning/quiz/questions/Question.h"

namespace lumora {

/// The picture, document or film for a question. It fills a frame beside the question, and ends with that.
struct QuestionMedia {
    static constexpr glm::vec2 size{600, 560};
    static void Show(Rectangle& frame, const QuestionDefinition& question);
};

} // namespace lumora
