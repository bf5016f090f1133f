#pragma once

#include "engine/scene/Component.h"

#include <optional>
#include <set>
#include <string>

namespace lumora {

struct Cmi5Launch;
class LearningPairing;
class StatementQueue;

/// Reports a learner's progress in a quiz to a learning platform. A code is for one lesson, in one tour: links to
/// others and back don't end it. It ends when somebody else may come ("Start again", a tour from the menu), and the
/// next one needs a new code.
class LessonReporterManager : public Component, public Singleton<LessonReporterManager> {
public:
    /// Call this after the quiz and the dialogs are made. Does nothing when learning is not allowed, or no platform is
    /// set.
    static void Build();
    explicit LessonReporterManager(std::string platformUrl) : platformUrl(std::move(platformUrl)) {}
    void Awake() override;
    void OnQuit() override;

    /// Shows the code for the learner.
    void Connect();
    void Disconnect();
    bool IsConnected() const;
    /// Whether the platform has refused results of this lesson.
    bool IsRefused() const;
    /// The platform's name in a form for users.
    std::string Host() const;
    /// The number of statements that have not arrived yet.
    size_t Waiting() const;

private:
    Routine Begin(Cmi5Launch launch);
    void ObeyAudioPreference();
    /// Why no lesson hears the open tour's quiz, as the beginning of terms for Warn; empty: one does.
    std::string_view WhyUnheard() const;
    void WarnWhoIsUnheard(std::string_view why);
    /// Reports all answers that count for the score, once for each course: also those given before the connection.
    void TellAnswers();
    void TakeQuiz();
    void AskWhoseAnswers();
    void TellResult();
    void EndLesson();
    /// Keeps for later runs whether the lesson's quiz is passed.
    void Remember(bool passed);
    /// Tells the learner that nobody hears of the answers, once for each quiz.
    void Warn(std::string_view term);

    std::string platformUrl;
    Ref<StatementQueue> queue;
    Ref<LearningPairing> pairing;
    /// The address of the tour whose quiz the lesson is about; empty before its first answer.
    std::string lessonsTour;
    /// The name that was given to that quiz, in lower case; empty where none was.
    std::string lessonsName;
    /// Whether the last name that was given in a linked tour is another one.
    bool anotherCame = false;
    /// What Remember has kept for this lesson last.
    std::string lessonsQuiz;
    /// The user who has connected last in this run.
    std::optional<std::string> connectedUser;
    /// What the learner has been told since, and of which tours.
    std::set<std::string> warned;
};

} // namespace lumora
