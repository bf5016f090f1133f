#include "learning/quiz/QuizSnapshot.h"

#include "engine/base/Digests.h"
#include "foundation/values/StoredRecord.h"

#include <set>

namespace lumora {

static void VisitMembers(Attempt& attempt, auto visit) {
    visit("attemptNumber", attempt.attemptNumber);
    visit("userAnswer", attempt.userAnswer);
    visit("answeredText", attempt.answeredText);
    visit("correct", attempt.correct);
    visit("incomplete", attempt.incomplete);
    visit("pointsEarned", attempt.pointsEarned);
    visit("wallClockTime", attempt.wallClockTime);
    visit("durationSeconds", attempt.durationSeconds);
    visit("learner", attempt.learner);
    visit("activity", attempt.activity);
}

static void VisitMembers(Result& result, auto visit) {
    visit("userAnswer", result.userAnswer);
    visit("lastAnswer", result.lastAnswer);
    visit("answeredtext", result.answeredtext);
    visit("countedAnswer", result.countedAnswer);
    visit("answered", result.answered);
    visit("answercorrect", result.answercorrect);
    visit("answerincomplete", result.answerincomplete);
    visit("pointsearned", result.pointsearned);
    visit("attemptsuntilcorrect", result.attemptsuntilcorrect);
    visit("timestart", result.timestart);
    visit("timeend", result.timeend);
    visit("timeelapsed", result.timeelapsed);
    visit("timeelapsedabsolute", result.timeelapsedabsolute);
    visit("answerDateTime", result.answerDateTime);
    visit("byLeader", result.byLeader);
    visit("attempts", result.attempts);
}

static void VisitMembers(QuizSnapshot::CustomVariableEntry& variable, auto visit) {
    visit("type", variable.type);
    visit("value", variable.value);
    visit("sealed", variable.sealed);
    visit("forViewer", variable.forViewer);
}

static void VisitMembers(QuizSnapshot::Wording& wording, auto visit) {
    visit("question", wording.question);
    visit("options", wording.options);
    visit("key", wording.key);
    visit("answers", wording.answers);
}

static void VisitMembers(QuizSnapshot& snapshot, auto visit) {
    visit("version", snapshot.version);
    visit("tourId", snapshot.tourId);
    visit("username", snapshot.username);
    visit("savedAt", snapshot.savedAt);
    visit("quizStarted", snapshot.quizStarted);
    visit("quizEnded", snapshot.quizEnded);
    visit("startTime", snapshot.startTime);
    visit("endTime", snapshot.endTime);
    visit("secondsAway", snapshot.secondsAway);
    visit("currentNodeId", snapshot.currentNodeId);
    visit("language", snapshot.language);
    visit("results", snapshot.results);
    visit("quizScore", snapshot.quizScore);
    visit("deltaScore", snapshot.deltaScore);
    visit("masteryScore", snapshot.masteryScore);
    visit("customVariables", snapshot.customVariables);
    visit("wordings", snapshot.wordings);
}

QuizSnapshot::Wording QuizSnapshot::Wording::Of(const QuestionDefinition& asked) {
    std::string type = fmt::format("{}\n", int(asked.questionMode)), answers = type + asked.writtenAnswer;
    std::set<std::string> sorted;
    for (auto& [key, text] : asked.answers) {
        std::string option = fmt::format("\n{}: {}", key, text);
        answers += option;
        sorted.insert(std::move(option));
    }
    std::string options = type;
    for (const std::string& option : sorted) options += option;
    return {Md5(type + asked.question), Md5(options), Md5(type + asked.writtenAnswer), Md5(answers)};
}

bool QuizSnapshot::Wording::Fits(const QuestionDefinition& asked) const {
    Wording now = Of(asked);
    if (options.empty()) return answers == now.answers || (asked.answers.Empty() && question == now.question);
    return options == now.options && (question == now.question || key == now.key);
}

std::vector<QuizSnapshot> QuizSnapshot::Parts() const {
    QuizSnapshot clock = *this;
    clock.results.Clear();
    clock.wordings.Clear();
    clock.customVariables.Clear();
    std::vector<QuizSnapshot> parts{std::move(clock)};
    for (auto& [name, variable] : customVariables) parts.emplace_back().customVariables[name] = variable;
    for (auto& [id, result] : results) {
        parts.emplace_back().results[id] = result;
        if (auto* wording = wordings.Find(id)) parts.back().wordings[id] = *wording;
    }
    return parts;
}

std::string QuizSnapshot::ToJson(bool brief) const {
    Json json = StoredRecord::Write(*this);
    if (!brief) return WriteJson(json, true);
    const Json defaults = StoredRecord::Write(QuizSnapshot{});
    for (auto& [name, value] : defaults.items())
        if (json[name] == value) json.erase(name);
    return WriteJson(json);
}

std::optional<QuizSnapshot> QuizSnapshot::FromJson(std::string_view text) {
    auto json = ParseJson(text);
    if (!json || !json->is_object()) return {};
    QuizSnapshot snapshot;
    // Another version may use the same names for other members.
    if (Fill(*json, "version", snapshot.version) && snapshot.version != currentVersion) return snapshot;
    try {
        return StoredRecord::Read<QuizSnapshot>(*json);
    } catch (const Json::exception&) {
        return {};
    }
}

} // namespace lumora
