/*
 * Turns a learner's actions into statements, and statements into the JSON that a platform
 * receives. The factory functions fill in only what the action itself says; the queue adds id,
 * launch and time later. From there a statement goes two ways: Store and Load carry it to the disk
 * and back through VisitMembers, while ToXApi joins it with a launch, which brings the actor and
 * the context. Key decides which statements count as the same one within a course.
 */
#include "learning/records/Statement.h"

#include "engine/base/Texts.h"
#include "foundation/values/StoredRecord.h"
#include "learning/reports/QuizReportData.h"

#include <fmt/format.h>

namespace lumora {

namespace {

/// A waiting statement has no data that identify the learner.
Json InAnyLanguage(const std::string& text) { return {{"und", QuizReportData::AsRead(text, ReportReader::Other)}}; }

bool HasChoices(const QuestionDefinition& question) {
    AnswerInput input = question.Type().input;
    return input == AnswerInput::Choices || input == AnswerInput::Order;
}

Json InteractionOf(const QuestionDefinition& question) {
    Json definition{{"type", "http://adlnet.gov/expapi/activities/cmi.interaction"},
                    {"interactionType", question.Type().interactionType},
                    {"description", InAnyLanguage(question.question)}};
    if (!question.title.empty()) definition["name"] = InAnyLanguage(question.title);
    if (HasChoices(question))
        for (auto& [key, text] : question.answers)
            definition["choices"].push_back({{"id", key}, {"description", InAnyLanguage(text)}});
    return definition;
}

/// Adds a category, and keeps the platform's own entries.
void AddCategory(Json& context, std::string_view name) {
    // The template may hold a single object, a list or nothing here. An object is wrapped in a
    // list first; a missing entry starts as null, which has no elements and becomes a list at
    // push_back.
    Json& categories = context["contextActivities"]["category"];
    if (categories.is_object()) categories = Json::array({categories});
    std::string id = fmt::format("https://w3id.org/xapi/cmi5/context/categories/{}", name);
    if (std::ranges::none_of(categories, [&](const Json& known) { return known.value("id", "") == id; }))
        categories.push_back({{"id", id}});
}

} // namespace

// These names are the format of the waiting statements, for writing and reading alike.
// StatementQueue also looks up "launch" and "held" directly in the stored JSON, so a name changed
// here must change there too.
static void VisitMembers(Statement& statement, auto visit) {
    visit("id", statement.id);
    visit("launch", statement.launchId);
    visit("time", statement.time);
    visit("verb", statement.verb);
    visit("result", statement.result);
    visit("attempt", statement.attempt);
    visit("question", statement.questionId);
    visit("definition", statement.definition);
    visit("held", statement.held);
}

Statement Statement::Answered(const QuestionDefinition& question, const Attempt& attempt) {
    // The answers "a" and "c" become "a[,]c", or "a,c" for a typed question.
    Json result{{"response", Join(attempt.userAnswer, question.Type().IsTyped() ? "," : "[,]")}};
    if (!question.IsSurvey()) {
        result["success"] = attempt.correct;
        result["score"] = {{"scaled", attempt.correct ? 1 : 0}};
    }
    result["duration"] = Duration(attempt.durationSeconds);
    return {.verb = "answered",
            .result = std::move(result),
            .attempt = AttemptKey(question, attempt),
            .questionId = question.questionid,
            .definition = InteractionOf(question)};
}

Statement Statement::Completed(double seconds) {
    return {.verb = "completed", .result = {{"completion", true}, {"duration", Duration(seconds)}}};
}

Statement Statement::Judged(const QuizScore& score, bool passed, double seconds) {
    Json result = Json::object();
    // Without points to reach, the score is left out. Otherwise raw is kept between min and max:
    // -2 of 10 counts as 0.
    if (score.max > 0)
        result["score"] = {{"raw", QuizReportData::ShortNumber(std::clamp(score.raw, 0.0f, score.max))},
                           {"min", 0},
                           {"max", QuizReportData::ShortNumber(score.max)},
                           {"scaled", score.Share()}};
    result["success"] = passed;
    result["duration"] = Duration(seconds);
    return {.verb = passed ? "passed" : "failed", .result = result};
}

Statement Statement::Terminated(double seconds) {
    return {.verb = "terminated", .result = {{"duration", Duration(seconds)}}};
}

// The same attempt gives the same key however often it is reported, which lets the queue drop the
// repetitions.
std::string Statement::AttemptKey(const QuestionDefinition& question, const Attempt& attempt) {
    // Only whole seconds are used, since a resumed quiz has no more exact times.
    return fmt::format("{}/{}/{}", question.questionid, attempt.attemptNumber,
                       attempt.wallClockTime.time_since_epoch() / std::chrono::seconds(1));
}

std::string Statement::Key() const {
    if (!IsAboutLesson()) return attempt;
    // "completed" and "passed" can occur once in a course, so their keys are the bare verbs. The
    // others can occur once in each launch: "failed" in launch L1 has the key "L1/failed". The
    // launch id must therefore be set before the key is asked for.
    return verb == "completed" || verb == "passed" ? verb : launchId + "/" + verb;
}

Json Statement::ToXApi(const Cmi5Launch& launch) const {
    Json context = launch.contextTemplate;
    context["registration"] = launch.registration;
    Json object{{"objectType", "Activity"}, {"id", launch.activityId}};
    if (!IsAboutLesson()) {
        object["id"] = launch.activityId + "/question/" + EscapeUrl(questionId);
        object["definition"] = definition;
    } else {
        AddCategory(context, "cmi5");
        if (!FramesLaunch()) AddCategory(context, "moveon");
        // Among the statements about the lesson, only "passed" and "failed" have a success, so
        // only they carry the mastery score.
        if (launch.masteryScore && result.contains("success"))
            context["extensions"]["https://w3id.org/xapi/cmi5/context/extensions/masteryscore"] = *launch.masteryScore;
    }
    // The milliseconds are padded to three digits below: a rest of 42 must become ".042", since
    // ".42" would mean 420.
    WallTime when{std::chrono::milliseconds(time)};
    Json statement{{"id", id},
                   {"actor", launch.actor},
                   {"verb", {{"id", "http://adlnet.gov/expapi/verbs/" + verb}, {"display", {{"en-US", verb}}}}},
                   {"object", object},
                   {"context", context},
                   {"timestamp", fmt::format("{}.{:03}Z", FormatUtc("%Y-%m-%dT%H:%M:%S", when), time % 1000)}};
    if (!result.is_null()) statement["result"] = result;
    return statement;
}

Json Statement::Store() const { return StoredRecord::Write(*this); }

Statement Statement::Load(const Json& stored) {
    auto statement = StoredRecord::Read<Statement>(stored);
    if (statement.verb.empty() || statement.launchId.empty()) throw std::runtime_error("It is no learning record");
    return statement;
}

std::string Statement::Duration(double seconds) {
    // Rounding comes before the split into units, so 59.999 seconds become 6000 hundredths, which
    // is one full minute and no "60S". For 272.5 seconds, 27250 hundredths give 4 minutes and a
    // rest of 3250, so "PT4M32.5S". Negative times count as 0.
    long long hundredths = std::llround(std::max(seconds, 0.0) * 100), minutes = hundredths / 6000;
    std::string text = "PT";
    if (minutes >= 60) text += fmt::format("{}H", minutes / 60);
    if (minutes % 60 > 0) text += fmt::format("{}M", minutes % 60);
    return text + WriteRounded(double(hundredths % 6000) / 100, 2) + "S";
}

} // namespace lumora
