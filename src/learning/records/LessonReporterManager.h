#pragma once

#include "engine/scene/Component.h"

#include <string>

namespace lumora {

struct Cmi5Launch;
class LearningPairing;
class StatementQueue;

/// Tells a learning platform how its learner does in a quiz. One code is one lesson: it ends when the tour of the quiz
/// is left, and the next one takes a new code.
class LessonReporterManager : public Component, public Singleton<LessonReporterManager> {
public:
    /// After the quiz and the dialogs. Nothing is made where learning is not allowed, or no platform is named.
    static void Build();
    explicit LessonReporterManager(std::string platformUrl) : platformUrl(std::move(platformUrl)) {}
    void Awake() override;
    void OnQuit() override;

    /// Shows the code.
    void Connect();
    void Disconnect();
    bool IsConnected() const;
    /// The platform's name, as users know it.
    std::string Host() const;
    /// Statements that have not arrived yet.
    size_t Waiting() const;

private:
    Routine Begin(Cmi5Launch launch);
    void ObeyAudioPreference();
    /// All that count for the score, once for each course: also those of a quiz that was begun without it.
    void TellAnswers();
    void TellEnd();
    Routine EndAfterTheQuiz();

    std::string platformUrl;
    Ref<StatementQueue> queue;
    Ref<LearningPairing> pairing;
};

} // namespace lumora
