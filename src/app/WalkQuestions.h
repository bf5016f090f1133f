#pragma once

#include "engine/base/Files.h"
#include "engine/base/Json.h"
#include "engine/scene/Object.h"

#include <functional>
#include <map>
#include <string>
#include <vector>

namespace lumora {

/// By the ids of their questions, "node1|Point01": keys, ids of areas, or the one text to type.
using WalkAnswers = std::map<std::string, std::vector<std::string>>;
/// Throws std::runtime_error with one sentence on what is wrong.
WalkAnswers ReadWalkAnswers(const Path& file);

/// Gives them in the player's own dialog, to those questions of the shown node that have no answer yet. `onResult` is
/// waited for while a question's result stands.
Routine AnswerQuestions(WalkAnswers answers, std::function<Routine(std::string hotspotId)> onResult);

/// Tells what happens in a quiz, as lines of a report, for as long as `owner` lives.
void ListenToQuiz(const Referable& owner, std::function<void(const Json&)> write);

} // namespace lumora
