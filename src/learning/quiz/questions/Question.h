#pragma once

#include "engine/base/OrderedMap.h"
#include "foundation/ports/Quiz.h"
#include "foundation/values/TimeTexts.h"
#include "hotspots/ButtonCreator.h"

#include <string>
#include <string_view>
#include <vector>

namespace lumora {

/// How many of the listed answers are wanted: the one, all of them, or any of them.
enum class AnswerMode { None, One, More, Any };
enum class MediaType { None, Image, Video, Audio, Text, Pdf };

/// What learning records call this kind of question.
std::string_view ToXApiInteractionType(QuestionMode mode);

/// One confirmed answer.
struct Attempt {
    /// From 1.
    int attemptNumber = 0;
    std::vector<std::string> userAnswer;
    std::string answeredText;
    /// Of this answer, whichever one counts.
    bool correct = false, incomplete = false;
    /// What the question stood at afterwards.
    int pointsEarned = 0;
    WallTime wallClockTime;
    float durationSeconds = 0;

    bool operator==(const Attempt&) const = default;
};

/// How a question stands.
struct Result {
    /// The last answer: keys, ids of areas, or the one text as it was typed.
    std::vector<std::string> userAnswer, lastAnswer;
    /// The same, joined with ",".
    std::string answeredtext;
    bool answered = false, answercorrect = false, answerincomplete = false;
    int pointsearned = 0, attemptsuntilcorrect = 0;
    /// Seconds: when it was last opened and answered, what lay between, and that for all attempts together.
    float timestart = 0, timeend = 0, timeelapsed = 0, timeelapsedabsolute = 0;
    WallTime answerDateTime;
    /// The oldest first.
    std::vector<Attempt> attempts;

    bool operator==(const Result&) const = default;
};

/// A question as its author wrote it. Names in lower case are those of its JSON: docs/tours.md.
struct QuestionDefinition {
    /// Node id, "|", hotspot id.
    std::string questionid;
    std::string nodeid, hotspotid;
    bool isValid = false;
    QuestionMode questionMode = QuestionMode::None;

    std::string title, question, introString, color = "questioncolor";
    /// Key to text: the choices, or what is put in order.
    OrderedMap<std::string> answers;
    std::vector<QuestionButton> buttons;
    MediaType mediaType = MediaType::None;
    std::string mediaPath;
    int videoloop = 1, videoclickmode = 0;
    float scale = 1;
    bool openinfront = false, forcehorizontal = false, randomize = false, hidepolytitles = false, calculator = false;

    /// What is right: as it was written, with "," between its parts, and as a list without blanks.
    std::string writtenAnswer, answer;
    std::vector<std::string> answerList;
    AnswerMode answerMode = AnswerMode::One;
    bool casesensitive = false;
    int fuzzyfactor = 0;
    float tolerance = 0;
    int points = 0;
    bool allowretry = true, pointsonretry = true, hidefromreport = false;

    /// Texts and scripts by "true", "false", "incomplete" or an answer; scripts also by "before", "after", "cancel".
    OrderedMap<std::string> replies, actions;
    std::string showscore, savetovariable;

    bool HasButtons() const { return !buttons.empty(); }
};

/// A question while the tour is open.
struct QuestionRuntime {
    const QuestionDefinition definition;
    Result result;

    const std::string& questionid() const { return definition.questionid; }
};

/// A question while it is being read.
struct Question : QuestionDefinition {
    /// "|" stands between answers of which one will do; "," or "&" between those that are all wanted.
    void SetAnswer(std::string text);
    QuestionRuntime ToRuntime() const { return {*this, {}}; }
};

} // namespace lumora
