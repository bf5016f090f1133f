#include "learning/quiz/QuizStateStore.h"

#include "LUMO-Skin-Core/SealedText.h"
#include "engine/base/Digests.h"
#include "engine/base/Log.h"
#include "engine/net/Http.h"
#include "foundation/edition/Customization.h"
#include "foundation/preferences/Preferences.h"
#include "foundation/storage/StorageManager.h"
#include "learning/quiz/QuizManager.h"
#include "skin/logic/SkinRules.h"
#include "state/skin/SkinVariables.h"
#include "state/tour/NodeState.h"
#include "state/tour/TourState.h"

namespace lumora {

namespace {

/// Whether the variable is saved: writing a command would run it, and the quiz saves its own variables.
bool BelongsInSnapshot(std::string_view name) {
    std::string lower = Lower(name);
    if (lower == "vrscript" || lower == "score" || lower.starts_with("lumo_cmd") || lower.starts_with("lumo_quiz_"))
        return false;
    const CustomVariable* variable = SkinVariables::GetVariable(name);
    return !SkinVariables::IsLive(name) && !(variable && variable->readOnly);
}

} // namespace

QuizStateStore::QuizStateStore(QuizManager& quiz) : quiz(quiz) {
    SkinRules::onVariablesDeclared.Add(*this, [this] { RestoreVariables(); });
}

Path QuizStateStore::GetSnapshotPath() {
    // The tour's final address is used, since the menu and "Start again" may name the same tour differently.
    std::string whose = TourState::currentTourXml + "|" + preferences.userName.Get();
    return Path(StorageManager::configPath) / "QuizState" / (Sha256(whose).substr(0, 16) + ".json");
}

bool QuizStateStore::IsResumeAllowed() const {
    return !file.empty() && Customization::Get().appQuestionSettings.allowResume && quiz.quizSettings.allowresume;
}

void QuizStateStore::EnterTour() {
    LeaveTour();
    if (!StorageManager::configPath.empty()) file = GetSnapshotPath();
}

void QuizStateStore::LeaveTour() {
    file.clear();
    restoredVariables.Clear();
}

void QuizStateStore::ForgetTour() {
    EnterTour();
    DeleteSnapshot();
    LeaveTour();
}

// Restoring.

bool QuizStateStore::TryRestore() {
    EnterTour();
    std::optional<QuizSnapshot> snapshot = IsResumeAllowed() ? ReadSnapshot() : std::nullopt;
    if (!snapshot || snapshot->results.Empty()) return false;

    int restored = 0;
    for (auto& question : quiz.questions) {
        const auto* wording = snapshot->wordings.Find(question->questionid());
        Result* stored = snapshot->results.Find(question->questionid());
        if (!stored || (wording && !wording->Fits(question->definition))) continue;
        question->result = std::move(*stored);
        restored++;
        // An update of the tour may have changed what the question is worth.
        if (question->result.answercorrect) question->result.pointsearned = question->definition.points;
    }
    if (snapshot->quizStarted) quiz.session.RestoreSession(snapshot->startTime);
    SkinVariables::SetVariableValue("lumo_quiz_deltascore", VariableOperation::Set, WriteNumber(snapshot->deltaScore),
                                    true, true);
    restoredVariables = std::move(snapshot->customVariables);
    RestoreVariables();
    Log::Info("[QuizStateStore] Restored {} answers from snapshot (saved {})", restored,
              GetDateTime(snapshot->savedAt));
    return true;
}

std::optional<QuizSnapshot> QuizStateStore::ReadSnapshot() {
    Flush();
    auto text = ReadFile(file);
    if (!text) return {};
    auto snapshot = QuizSnapshot::FromJson(*text);
    if (!snapshot) {
        Log::Error("[QuizStateStore] Failed to restore snapshot: {} is damaged, and is put aside", file.string());
        std::error_code ignored;
        std::filesystem::rename(file, Path(file) += ".damaged", ignored);
    } else if (snapshot->version != QuizSnapshot::currentVersion || snapshot->quizEnded) {
        DeleteSnapshot();
        snapshot.reset();
    }
    return snapshot;
}

void QuizStateStore::RestoreVariables() const {
    // The map is copied: the skin reacts to each variable, and may open another tour.
    for (auto& [name, entry] : OrderedMap(restoredVariables)) {
        if (!BelongsInSnapshot(name)) continue;
        std::string value = entry.sealed ? Seal(entry.value) : entry.value;
        // Variables that scripts create don't exist yet; they are created later.
        if (SkinVariables::HasVariable(name))
            SkinVariables::SetVariableValue(name, VariableOperation::Set, value);
        else
            SkinVariables::CreateVariable(name, entry.type, value);
    }
}

// Saving.

QuizSnapshot QuizStateStore::BuildSnapshot() const {
    QuizSnapshot snapshot{.tourId = WithoutSecrets(TourState::currentTourXml),
                          .username = preferences.userName.Get(),
                          .currentNodeId = NodeState::currentNodeId,
                          .savedAt = Time::Wall(),
                          .startTime = quiz.session.StartTimeUtc(),
                          .endTime = Time::Wall(),
                          .quizStarted = true,
                          .deltaScore = SkinVariables::GetNumber("lumo_quiz_deltascore")};
    for (auto& question : quiz.questions) {
        if (question->result.answered) {
            snapshot.results[question->questionid()] = question->result;
            snapshot.wordings[question->questionid()] = QuizSnapshot::Wording::Of(question->definition);
        }
        snapshot.quizScore += float(question->result.pointsearned);
    }
    for (auto& name : SkinVariables::AllVariables()) {
        if (!BelongsInSnapshot(name)) continue;
        const CustomVariable& variable = *SkinVariables::GetVariable(name);
        snapshot.customVariables[name] = {LowerAscii(NameOf(variable.type)), variable.textValue,
                                          !variable.sealedValue.empty()};
    }
    return snapshot;
}

void QuizStateStore::SaveSnapshotIfInProgress() {
    if (!quiz.session.IsRunning() || quiz.IsLookingBack() || !IsResumeAllowed()) return;
    disk.Do([file = file, snapshot = BuildSnapshot()] {
        if (std::string error; !WriteFile(file, snapshot.ToJson(), &error))
            Log::Error("[QuizStateStore] Failed to save snapshot: {}", error);
    });
}

void QuizStateStore::DeleteSnapshot() {
    restoredVariables.Clear();
    if (!file.empty()) disk.Do([file = file] { std::filesystem::remove(file); });
}

} // namespace lumora
