#pragma once

#include "engine/base/Files.h"
#include "engine/base/Json.h"
#include "engine/scene/Object.h"

#include <functional>
#include <map>
#include <string>
#include <vector>

namespace lumora {

/// Answers by the ids of their questions, "node1|Point01": keys, ids of areas, or a text to type.
using WalkAnswers = std::map<std::string, std::vector<std::string>>;
/// Throws std::runtime_error with one sentence on what is wrong.
WalkAnswers ReadWalkAnswers(const Path& file);

/// Answers all open questions of the present node, in the player's own dialog or in the tour's skin. Waits for
/// `onResult` while a question's result is shown.
Routine AnswerQuestions(WalkAnswers answers, std::function<Routine(std::string hotspotId)> onResult,
                        std::function<void(std::string)> onProblem);

/// Writes the events of a quiz as lines of a report, for as long as `owner` lives.
void ListenToQuiz(const Referable& owner, std::function<void(const Json&)> write);

} // namespace lumora
