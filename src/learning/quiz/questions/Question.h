#pragma once

#include "engine/base/OrderedMap.h"
#include "foundation/values/TimeTexts.h"
#include "hotspots/ButtonCreator.h"
#include "learning/quiz/questions/QuestionTypes.h"

#include <algorithm>
#include <string>
#include <string_view>
#include <vector>

namespace lumora {

/// How many of the listed answers are required: the only one, all of them, or any of them.
enum class AnswerMode { None, One, More, Any };
enum class MediaType { None, Image, Video, Audio, Text, Pdf };

/// A confirmed answer. QuizSnapshot.cpp lists what is kept of it on the disk.
struct Attempt {
    /// Counts from 1.
    int attemptNumber = 0;
    std::vector<std::string> userAnswer;
    std::string answeredText;
    /// The judgement of this answer, even if another one counts.
    bool correct = false, incomplete = false;
    /// The question's points after this answer.
    int pointsEarned = 0;
    WallTime wallClockTime;
    float durationSeconds = 0;
    /// The learner for whom it was given, and the activity that has heard of it (keys of `Cmi5Launch`); empty: nobody
    /// has connected yet. Older players didn't keep the activity.
    std::string learner, activity;

    bool operator==(const Attempt&) const = default;
};

/// The state of a question, which is kept in the same way.
struct Result {
    /// The last answer: keys, ids of areas, or the typed text.
    std::vector<std::string> userAnswer, lastAnswer;
    /// The last answer as one text, joined with ",".
    std::string answeredtext;
    /// The answer that counts: the retention decides which one that is.
    std::vector<std::string> countedAnswer;
    bool answered = false, answercorrect = false, answerincomplete = false;
    int pointsearned = 0, attemptsuntilcorrect = 0;
    /// In seconds: when the question was last opened and answered, the time between, and that time for all attempts
    /// together.
    float timestart = 0, timeend = 0, timeelapsed = 0, timeelapsedabsolute = 0;
    WallTime answerDateTime;
    /// Whether the last answer came from the user who led this device.
    bool byLeader = false;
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
    /// Key to text: the answers to choose from, or the items to put in order.
    OrderedMap<std::string> answers;
    std::vector<QuestionButton> buttons;
    MediaType mediaType = MediaType::None;
    /// Its address as the author wrote it, by which its translation is found, and that address resolved.
    std::string mediaUrl, mediaPath;
    int videoloop = 1, videoclickmode = 0;
    float scale = 1;
    bool openinfront = false, forcehorizontal = false, randomize = false, hidepolytitles = false, calculator = false;

    /// The right answer: as it was written, with "," between its parts; and the same without blanks.
    std::string writtenAnswer, answer;
    std::vector<std::string> answerList;
    AnswerMode answerMode = AnswerMode::One;
    bool casesensitive = false;
    int fuzzyfactor = 0;
    float tolerance = 0;
    int points = 0;
    bool allowretry = true, pointsonretry = true, hidefromreport = false;

    /// Texts and scripts, by "true", "false", "incomplete" or an answer; scripts also by "before", "after", "cancel".
    OrderedMap<std::string> replies, actions;
    std::string showscore, savetovariable;

    const QuestionType& Type() const { return TypeOf(questionMode); }
    /// Whether the quiz asks its user for a name here.
    bool AsksForUser() const;
    /// Whether no answer is right, and so none is wrong.
    bool IsSurvey() const { return std::ranges::all_of(answerList, &std::string::empty); }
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
    /// "|" separates answers of which one is enough; "," or "&" separate answers that are all required.
    void SetAnswer(std::string text);
    QuestionRuntime ToRuntime() const { return {*this, {}}; }
};

} // namespace lumora
