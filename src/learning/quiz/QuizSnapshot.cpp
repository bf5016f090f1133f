#include "learning/quiz/QuizSnapshot.h"

#include "engine/base/Digests.h"
#include "engine/base/Json.h"

#include <nlohmann/json.hpp>

namespace lumora {

namespace {

// A record lists its members once, for both writing and reading.

void VisitMembers(Attempt& attempt, auto visit) {
    visit("attemptNumber", attempt.attemptNumber);
    visit("userAnswer", attempt.userAnswer);
    visit("answeredText", attempt.answeredText);
    visit("correct", attempt.correct);
    visit("incomplete", attempt.incomplete);
    visit("pointsEarned", attempt.pointsEarned);
    visit("wallClockTime", attempt.wallClockTime);
    visit("durationSeconds", attempt.durationSeconds);
}

void VisitMembers(Result& result, auto visit) {
    visit("userAnswer", result.userAnswer);
    visit("lastAnswer", result.lastAnswer);
    visit("answeredtext", result.answeredtext);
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
    visit("attempts", result.attempts);
}

void VisitMembers(QuizSnapshot::CustomVariableEntry& variable, auto visit) {
    visit("type", variable.type);
    visit("value", variable.value);
    visit("sealed", variable.sealed);
}

void VisitMembers(QuizSnapshot::Wording& wording, auto visit) {
    visit("question", wording.question);
    visit("answers", wording.answers);
}

void VisitMembers(QuizSnapshot& snapshot, auto visit) {
    visit("version", snapshot.version);
    visit("tourId", snapshot.tourId);
    visit("username", snapshot.username);
    visit("savedAt", snapshot.savedAt);
    visit("quizStarted", snapshot.quizStarted);
    visit("quizEnded", snapshot.quizEnded);
    visit("startTime", snapshot.startTime);
    visit("endTime", snapshot.endTime);
    visit("currentNodeId", snapshot.currentNodeId);
    visit("results", snapshot.results);
    visit("quizScore", snapshot.quizScore);
    visit("deltaScore", snapshot.deltaScore);
    visit("customVariables", snapshot.customVariables);
    visit("wordings", snapshot.wordings);
}

template <class T> constexpr bool isPlainMember = std::is_arithmetic_v<T> || std::is_same_v<T, std::string>;

template <class T> Json WriteMember(T& value) {
    Json json;
    if constexpr (isPlainMember<T>) {
        json = value;
    } else if constexpr (std::is_same_v<T, WallTime>) {
        json = WriteIsoTime(value);
    } else if constexpr (requires { value.emplace_back(); }) {
        json = Json::array();
        for (auto& entry : value) json.push_back(WriteMember(entry));
    } else if constexpr (requires { value.Find(""); }) {
        json = Json::object();
        for (auto& [key, entry] : value) json[key] = WriteMember(entry);
    } else {
        VisitMembers(value, [&json](const char* name, auto& member) { json[name] = WriteMember(member); });
    }
    return json;
}

/// Throws when the member has another type.
template <class T> void ReadMember(const Json& json, T& value) {
    if (json.is_null()) return;
    if constexpr (std::is_same_v<T, int>) {
        value = int(std::clamp(json.get<double>(), -1e9, 1e9));
    } else if constexpr (isPlainMember<T>) {
        json.get_to(value);
    } else if constexpr (std::is_same_v<T, WallTime>) {
        value = ReadIsoTime(json.get<std::string>()).value_or(WallTime());
    } else if constexpr (requires { value.emplace_back(); }) {
        for (auto& entry : json) ReadMember(entry, value.emplace_back());
    } else if constexpr (requires { value.Find(""); }) {
        for (auto& [key, entry] : json.items()) ReadMember(entry, value[key]);
    } else {
        VisitMembers(value, [&json](const char* name, auto& member) {
            if (const Json* found = FindMember(json, name)) ReadMember(*found, member);
        });
    }
}

} // namespace

QuizSnapshot::Wording QuizSnapshot::Wording::Of(const QuestionDefinition& asked) {
    std::string type = fmt::format("{}\n", int(asked.questionMode)), answers = type + asked.writtenAnswer;
    for (auto& [key, text] : asked.answers) answers += fmt::format("\n{}: {}", key, text);
    return {Md5(type + asked.question), Md5(answers)};
}

bool QuizSnapshot::Wording::Fits(const QuestionDefinition& asked) const {
    Wording now = Of(asked);
    return question == now.question || answers == now.answers;
}

std::string QuizSnapshot::ToJson() const {
    QuizSnapshot visited = *this;
    return WriteJson(WriteMember(visited), true);
}

std::optional<QuizSnapshot> QuizSnapshot::FromJson(std::string_view text) {
    auto json = ParseJson(text);
    if (!json || !json->is_object()) return {};
    QuizSnapshot snapshot;
    // Another version may use the same names for other members.
    if (Fill(*json, "version", snapshot.version) && snapshot.version != currentVersion) return snapshot;
    try {
        ReadMember(*json, snapshot);
    } catch (const Json::exception&) {
        return {};
    }
    return snapshot;
}

} // namespace lumora
