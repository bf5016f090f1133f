#pragma once

#include "engine/scene/Component.h"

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
    /// Whether the answers in the open tour belong to this lesson.
    bool HearsQuiz();
    /// Reports all answers that count for the score, once for each course: also those given before the connection.
    void TellAnswers();
    void TellResult();
    void EndLesson();
    /// Tells the learner that nobody hears of the answers, once for each quiz.
    void Warn(const char* term);

    std::string platformUrl;
    Ref<StatementQueue> queue;
    Ref<LearningPairing> pairing;
    /// The address of the tour whose quiz the lesson is about; empty before its first answer.
    std::string lessonsTour;
    /// The tour whose quiz was still heard when its lesson ended.
    std::string brokenOff;
    /// What the learner was told last, and of which tour.
    std::string warned;
};

} // namespace lumora
