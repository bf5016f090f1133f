#include "learning/records/LessonReporterManager.h"

#include "engine/base/Log.h"
#include "engine/base/Texts.h"
#include "engine/net/LocalAddress.h"
#include "foundation/edition/Customization.h"
#include "foundation/language/LanguageTools.h"
#include "foundation/ports/Dialogs.h"
#include "foundation/ports/EventManager.h"
#include "foundation/preferences/Preferences.h"
#include "foundation/storage/Addresses.h"
#include "foundation/storage/StorageManager.h"
#include "learning/quiz/QuizManager.h"
#include "learning/records/LearningPairing.h"
#include "learning/records/StatementQueue.h"
#include "media/sound/AudioManager.h"

namespace lumora {

static std::string FindPlatformUrl() {
    std::string url = Customization::Get().appLrsSettings.platformUrl, error;
    if (auto text = ReadFile(StorageManager::settingsPath + "lrs-config.json")) {
        if (auto config = ParseJson(RemoveBOM(*text), &error))
            Fill(*config, "platformUrl", url);
        else
            Log::Error("[LessonReporterManager] lrs-config.json can't be read: {}", error);
    }
    url = std::string(Trim(url));
    while (url.ends_with('/')) url.pop_back();
    if (url.empty() || IsSafeAddress(url)) return url;
    Log::Error("[LessonReporterManager] A learning platform's address must begin with https://");
    return {};
}

void LessonReporterManager::Build() {
    if (!preferences.allowLearning.Get()) return;
    if (std::string url = FindPlatformUrl(); !url.empty())
        Object::Create("LessonReporterManager").Add<LessonReporterManager>(url);
}

void LessonReporterManager::Awake() {
    if (!Claim(*this)) return;
    queue = GetObject().Add<StatementQueue>();
    pairing = GetObject().Add<LearningPairing>(platformUrl);
    pairing->onPaired.Add(*this, [this](const Cmi5Launch& launch) { StartRoutine(Begin(launch)); });
    queue->onExpired.Add(*this, [this] {
        Dialogs::Get().ShowError(LanguageTools::GetTranslation("Learning/ExpiredText", {}, {Host()}),
                                 LanguageTools::GetTranslation("Learning/ExpiredTitle"));
    });
    QuizManager::OnQuizStarted.Add(*this, [this] { TellAnswers(); });
    QuizManager::OnQuizResumed.Add(*this, [this] { TellAnswers(); });
    QuizManager::OnAttemptRecorded.Add(*this, [this](auto&) { TellAnswers(); });
    QuizManager::OnQuizEnded.Add(*this, [this] { TellEnd(); });
    // Every tour begins with its sound on.
    EventManager::onTourConfigLoaded.Add(*this, [this](auto&, auto&) { ObeyAudioPreference(); });
    EventManager::onResetTour.Add(*this, [this] {
        if (queue->Initialized()) StartRoutine(EndAfterTheQuiz());
    });
}

void LessonReporterManager::OnQuit() {
    queue->End();
    queue->Flush();
}

void LessonReporterManager::Connect() { pairing->Show(); }
void LessonReporterManager::Disconnect() { queue->End(); }
bool LessonReporterManager::IsConnected() const { return queue->Current() && !queue->Current()->expired; }
std::string LessonReporterManager::Host() const { return GetMainAddress(platformUrl); }
size_t LessonReporterManager::Waiting() const { return queue->Waiting(); }

Routine LessonReporterManager::Begin(Cmi5Launch launch) {
    co_await queue->Begin(std::move(launch));
    Log::Info("[LessonReporterManager] Connected to {}", Host());
    ObeyAudioPreference();
    if (QuizManager::Instance() && QuizManager::Instance()->session.IsRunning()) TellAnswers();
}

void LessonReporterManager::ObeyAudioPreference() {
    const Cmi5Launch* launch = queue->Current();
    if (!launch || launch->audioPreference.empty()) return;
    launch->audioPreference == "off" ? AudioManager::MuteMain() : AudioManager::UnmuteMain();
}

void LessonReporterManager::TellAnswers() {
    const QuizManager& quiz = *QuizManager::Instance();
    if (!queue->Current() || !quiz.QuizAvailable()) return;
    queue->Tell(Statement::Initialized());
    std::multimap<WallTime, Statement> untold;
    for (auto& question : quiz.questions)
        for (const Attempt& attempt : question->result.attempts)
            if (!queue->Knows(Statement::AttemptKey(question->definition, attempt)))
                untold.emplace(attempt.wallClockTime, Statement::Answered(question->definition, attempt));
    for (auto& [time, statement] : untold) queue->Tell(std::move(statement));
}

void LessonReporterManager::TellEnd() {
    const QuizManager& quiz = *QuizManager::Instance();
    if (!queue->Initialized() || !quiz.session.HasEnded() || !quiz.IsForCredit()) return;
    double seconds = quiz.session.Elapsed();
    if (quiz.QuizCompleted()) queue->Tell(Statement::Completed(seconds));
    // A learner who only leaves has not failed.
    if (!quiz.IsLeavingTour())
        queue->Tell(Statement::Judged(*queue->Current(), quiz.latestScore, quiz.QuizPassed(), seconds));
}

/// The quiz also ends with the tour, and may still report something.
Routine LessonReporterManager::EndAfterTheQuiz() {
    co_await NextFrame();
    queue->End();
}

} // namespace lumora
