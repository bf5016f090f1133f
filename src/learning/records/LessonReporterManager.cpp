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
#include "state/tour/TourState.h"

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
    QuizManager::OnAttemptRecorded.Add(*this, [this](auto&) {
        TellAnswers();
        TellResult();
    });
    QuizManager::OnQuizEnded.Add(*this, [this] { TellResult(); });
    QuizManager::onUserLeft.Add(*this, [this] { EndLesson(); });
    queue->onRefused.Add(*this, [this] {
        if (QuizManager::The().Clock().HasEnded()) Warn("Refused");
    });
    // Every tour begins with its sound on.
    EventManager::onTourConfigLoaded.Add(*this, [this](auto&, auto&) { ObeyAudioPreference(); });
}

void LessonReporterManager::OnQuit() {
    queue->End();
    queue->Flush();
}

void LessonReporterManager::Connect() { pairing->Show(); }
void LessonReporterManager::Disconnect() {
    queue->End();
    QuizManager::The().TakeLearner({});
}
bool LessonReporterManager::IsRefused() const { return queue->IsRefused(); }
bool LessonReporterManager::IsConnected() const { return queue->Current() && !queue->Current()->expired; }
std::string LessonReporterManager::Host() const { return GetMainAddress(platformUrl); }
size_t LessonReporterManager::Waiting() const { return queue->Waiting(); }

Routine LessonReporterManager::Begin(Cmi5Launch launch) {
    co_await queue->Begin(std::move(launch));
    Log::Info("[LessonReporterManager] Connected to {}", Host());
    lessonsTour.clear();
    brokenOff.clear();
    warned.clear();
    ObeyAudioPreference();
    if (!QuizManager::Instance() || QuizManager::The().run.session.State() == QuizState::Idle) co_return;
    QuizManager::The().TakeLearner({});
    TellAnswers();
    TellResult();
}

void LessonReporterManager::ObeyAudioPreference() {
    const Cmi5Launch* launch = queue->Current();
    if (!launch || launch->audioPreference.empty()) return;
    launch->audioPreference == "off" ? AudioManager::MuteMain() : AudioManager::UnmuteMain();
}

bool LessonReporterManager::HearsQuiz() {
    QuizManager& quiz = QuizManager::The();
    const std::string& tour = TourState::tour.Text();
    if (!quiz.QuizAvailable()) return false;
    if (const Cmi5Launch* launch = queue->Current()) {
        if (!lessonsTour.empty() && lessonsTour != tour) return false;
        if (quiz.TakeLearner(launch->LearnerKey())) return true;
        Warn("Others");
        return false;
    }
    auto isHeard = [](auto& question) {
        return std::ranges::any_of(question->result.attempts, [](auto& one) { return !one.learner.empty(); });
    };
    if (!quiz.QuizPassed() && (tour == brokenOff || std::ranges::any_of(quiz.questions, isHeard))) Warn("Over");
    return false;
}

void LessonReporterManager::TellAnswers() {
    if (!HearsQuiz()) return;
    lessonsTour = TourState::tour.Text();
    queue->Tell(Statement::Initialized());
    std::multimap<WallTime, Statement> untold;
    for (auto& question : QuizManager::The().questions)
        for (const Attempt& attempt : question->result.attempts)
            if (!queue->Knows(Statement::AttemptKey(question->definition, attempt)))
                untold.emplace(attempt.wallClockTime, Statement::Answered(question->definition, attempt));
    for (auto& [time, statement] : untold) queue->Tell(std::move(statement));
}

/// "Passed" is final, and leaves at once. Whoever has not passed may still correct an answer; and while the last result
/// is shown, the quiz has not ended yet. So the rest is only foreseen.
void LessonReporterManager::TellResult() {
    const QuizManager& quiz = QuizManager::The();
    bool ended = quiz.Clock().HasEnded();
    // A learner who only leaves has not failed.
    if (!queue->Initialized() || !HearsQuiz() || !quiz.IsForCredit() || quiz.IsLeavingTour()) return;
    if (!ended && !quiz.QuizCompleted()) return;
    double seconds = quiz.Clock().Elapsed();
    std::vector<Statement> result;
    if (quiz.QuizCompleted()) result.push_back(Statement::Completed(seconds));
    result.push_back(Statement::Judged(*queue->Current(), quiz.LatestScore(), quiz.QuizPassed(), seconds));
    if (ended)
        std::erase_if(result, [this](Statement& statement) {
            if (statement.verb != "failed") queue->Tell(statement);
            return statement.verb != "failed";
        });
    queue->Foresee(std::move(result));
    if (ended && IsRefused()) Warn("Refused");
}

void LessonReporterManager::EndLesson() {
    if (!queue->Initialized()) return;
    if (!queue->Knows("passed")) brokenOff = lessonsTour;
    queue->End();
}

void LessonReporterManager::Warn(const char* term) {
    std::string what = term + TourState::tour.Text();
    if (std::exchange(warned, what) == what) return;
    Dialogs::Get().ShowError(LanguageTools::GetTranslation(fmt::format("Learning/{}Text", term), {}, {Host()}),
                             LanguageTools::GetTranslation(fmt::format("Learning/{}Title", term)));
}

} // namespace lumora
