#include "learning/records/LessonReporterManager.h"

#include "engine/base/KeyValueStore.h"
#include "engine/base/Log.h"
#include "engine/base/Texts.h"
#include "engine/net/LocalAddress.h"
#include "foundation/edition/Customization.h"
#include "foundation/language/LanguageTools.h"
#include "foundation/ports/Dialogs.h"
#include "foundation/ports/EventManager.h"
#include "foundation/preferences/Preferences.h"
#include "foundation/preferences/UserName.h"
#include "foundation/storage/Addresses.h"
#include "foundation/storage/StorageManager.h"
#include "learning/quiz/QuizManager.h"
#include "learning/quiz/SamePerson.h"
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

/// A key for the open quiz and who takes it, which tells neither.
static std::string QuizKey() { return QuizStateStore::GetSnapshotPath().stem().string(); }

constexpr const char* unpassedQuizzes = "UnpassedQuizzes";

/// The keys of quizzes whose lessons have not been passed yet, also in earlier runs. The latest is the last.
static std::vector<std::string> UnpassedQuizzes() {
    return Split(KeyValueStore::Get().GetText(unpassedQuizzes).value_or(""), " ");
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
        if (WhyUnheard() == "Credited") Warn("Credited"); // who only looks back need not know
    });
    QuizManager::OnQuizEnded.Add(*this, [this] { TellResult(); });
    QuizManager::onLessonOver.Add(*this, [this] { EndLesson(); });
    // Whoever gives another name in a linked tour may go on to the lesson's own. A corrected name is nobody else's.
    QuizManager::onNamed.Add(*this, [this](const std::string& name, bool corrects) {
        if (WhyUnheard() == "Linked" && (anotherCame || !corrects))
            anotherCame = !lessonsName.empty() && lessonsName != Lower(Trim(name));
    });
    // Whoever says that they are somebody else may have connected just before.
    EventManager::onNextVisitor.Add(*this, [this](bool saidSo) {
        if (!saidSo) Disconnect();
    });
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
    connectedUser = GetUserName();
    lessonsTour.clear();
    lessonsName.clear();
    anotherCame = false;
    lessonsQuiz.clear();
    warned.clear();
    ObeyAudioPreference();
    if (!QuizManager::Instance()) co_return;
    QuizManager& quiz = QuizManager::The();
    quiz.TakeLearner({});
    // A guide may be watching somebody else's quiz.
    if (quiz.IsAside() || quiz.run.session.State() == QuizState::Idle) co_return;
    TellAnswers();
    TellResult();
}

void LessonReporterManager::ObeyAudioPreference() {
    const Cmi5Launch* launch = queue->Current();
    if (!launch || launch->audioPreference.empty()) return;
    launch->audioPreference == "off" ? AudioManager::MuteMain() : AudioManager::UnmuteMain();
}

std::string_view LessonReporterManager::WhyUnheard() const {
    const Cmi5Launch* launch = queue->Current();
    if (!launch) return "Over";
    auto hasAttempt = [](auto isMeant) {
        return std::ranges::any_of(QuizManager::The().questions, [&](auto& question) {
            return std::ranges::any_of(question->result.attempts, isMeant);
        });
    };
    // A newer version of the lesson's tour may have come in another folder: the lesson has heard of its answers.
    auto isHeard = [&](const Attempt& attempt) { return attempt.activity == launch->ActivityKey(); };
    if (!lessonsTour.empty() && lessonsTour != TourState::tour.Text() && !hasAttempt(isHeard)) return "Linked";
    auto isAnothers = [&](std::string Attempt::*whose, const std::string& own) {
        return hasAttempt([&](const Attempt& attempt) { return !(attempt.*whose).empty() && attempt.*whose != own; });
    };
    if (isAnothers(&Attempt::learner, launch->LearnerKey())) return "Others";
    return isAnothers(&Attempt::activity, launch->ActivityKey()) ? "Credited" : "";
}

void LessonReporterManager::WarnWhoIsUnheard(std::string_view why) {
    // After a new start, only who has not passed yet expects to be heard.
    bool expectsIt = connectedUser == GetUserName() || std::ranges::count(UnpassedQuizzes(), QuizKey()) > 0;
    if (why == "Over" ? expectsIt && !QuizManager::The().QuizPassed() : why != "Credited") Warn(why);
}

void LessonReporterManager::TellAnswers() {
    QuizManager& quiz = QuizManager::The();
    if (!quiz.QuizAvailable()) return;
    if (anotherCame && WhyUnheard().empty()) EndLesson();
    if (std::string_view why = WhyUnheard(); !why.empty()) return WarnWhoIsUnheard(why);
    // What a name brings back that was given since the code is the learner's.
    bool mayBeAnothers = !queue->Initialized() && quiz.HasUnclaimedAnswers(connectedUser.value_or(""));
    if (mayBeAnothers && SamePerson::Instance()) return AskWhoseAnswers();
    TakeQuiz();
    lessonsTour = TourState::tour.Text();
    Remember(queue->Knows("passed"));
    queue->Tell(Statement::Initialized());
    std::multimap<WallTime, Statement> untold;
    for (auto& question : quiz.questions) {
        if (question->definition.AsksForUser() && question->result.answered)
            lessonsName = Lower(Trim(question->result.answeredtext));
        for (const Attempt& attempt : question->result.attempts)
            if (!queue->Knows(Statement::AttemptKey(question->definition, attempt)))
                untold.emplace(attempt.wallClockTime, Statement::Answered(question->definition, attempt));
    }
    for (auto& [time, statement] : untold) queue->Tell(std::move(statement));
}

void LessonReporterManager::TakeQuiz() {
    const Cmi5Launch& launch = *queue->Current();
    QuizManager::The().TakeLearner(launch.LearnerKey(), launch.ActivityKey(), launch.masteryScore);
}

/// Until it is known, the lesson hears nothing.
void LessonReporterManager::AskWhoseAnswers() {
    if (SamePerson::The().IsAsking()) return;
    SamePerson::The().Ask([self = Ref(this)](std::optional<bool> same) {
        if (!self || !self->queue->Current()) return;
        if (!same) return self->Disconnect();
        if (!*same) return QuizManager::The().BeginForLearner();
        self->TakeQuiz();
        self->TellAnswers();
        self->TellResult();
    });
}

/// "Passed" is final, and leaves at once. Whoever has not passed may still correct an answer; and while the last result
/// is shown, the quiz has not ended yet. So the rest is only foreseen.
void LessonReporterManager::TellResult() {
    QuizManager& quiz = QuizManager::The();
    bool ended = quiz.Clock().HasEnded();
    // A learner who only leaves has not failed.
    if (!queue->Initialized() || !quiz.QuizAvailable() || !WhyUnheard().empty() || !quiz.IsForCredit() ||
        quiz.IsLeavingTour())
        return;
    if (!ended && !quiz.QuizCompleted()) return;
    double seconds = quiz.Clock().Elapsed();
    std::vector<Statement> result;
    if (quiz.QuizCompleted()) result.push_back(Statement::Completed(seconds));
    result.push_back(Statement::Judged(quiz.LatestScore(), quiz.QuizPassed(), seconds));
    Remember(result.back().verb == "passed" || queue->Knows("passed"));
    if (ended)
        std::erase_if(result, [this](Statement& statement) {
            if (statement.verb != "failed") queue->Tell(statement);
            return statement.verb != "failed";
        });
    queue->Foresee(std::move(result));
    if (ended && quiz.QuizPassed() && queue->Knows("passed")) quiz.run.toldAsPassed = true;
    if (ended && IsRefused()) Warn("Refused");
}

void LessonReporterManager::EndLesson() {
    if (queue->Initialized()) Disconnect();
}

void LessonReporterManager::Remember(bool passed) {
    constexpr size_t most = 100;
    std::vector<std::string> unpassed = UnpassedQuizzes(), before = unpassed;
    std::string key = QuizKey();
    // The quiz may have asked for another name meanwhile.
    std::erase_if(unpassed, [&](auto& known) { return known == key || known == lessonsQuiz; });
    lessonsQuiz = key;
    if (!passed) unpassed.push_back(key);
    if (unpassed.size() > most) unpassed.erase(unpassed.begin());
    if (unpassed != before) KeyValueStore::Get().SetText(unpassedQuizzes, Join(unpassed, " "));
}

void LessonReporterManager::Warn(std::string_view term) {
    if (!warned.insert(std::string(term) + TourState::tour.Text()).second) return;
    // A question that opens now does so first, and has the keys again afterwards.
    After(0, [text = LanguageTools::GetTranslation(fmt::format("Learning/{}Text", term), {}, {Host()}),
              title = LanguageTools::GetTranslation(fmt::format("Learning/{}Title", term))] {
        Dialogs::Get().ShowError(text, title);
    });
}

} // namespace lumora
