#pragma once

#include "engine/scene/Component.h"

#include <string>

namespace lumora {

struct Cmi5Launch;
class LearningPairing;
class StatementQueue;

/// Reports a learner's progress in a quiz to a learning platform. A code is for one lesson: it ends when the user
/// leaves the quiz's tour, and the next one needs a new code.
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
    /// The platform's name in a form for users.
    std::string Host() const;
    /// The number of statements that have not arrived yet.
    size_t Waiting() const;

private:
    Routine Begin(Cmi5Launch launch);
    void ObeyAudioPreference();
    /// Reports all answers that count for the score, once for each course: also those given before the connection.
    void TellAnswers();
    void TellEnd();
    Routine EndAfterTheQuiz();

    std::string platformUrl;
    Ref<StatementQueue> queue;
    Ref<LearningPairing> pairing;
};

} // namespace lumora
