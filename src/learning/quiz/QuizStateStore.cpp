#include "learning/quiz/QuizStateStore.h"

#include "LUMO-Skin-Core/SealedText.h"
#include "engine/base/Digests.h"
#include "engine/base/KeyValueStore.h"
#include "engine/base/Log.h"
#include "engine/net/Http.h"
#include "foundation/edition/Customization.h"
#include "foundation/language/ProjectTranslation.h"
#include "foundation/preferences/UserName.h"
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

/// The name that the user has given in the quiz itself; empty where it has not asked yet, or never does.
std::string NameGivenIn(const QuizManager& quiz, const OrderedMap<Result>& results) {
    for (auto& question : quiz.questions)
        if (const Result* result = results.Find(question->questionid()); result && question->definition.AsksForUser())
            return Lower(Trim(result->answeredtext));
    return {};
}

/// Leaves out what nobody can choose: to a skin and its scripts, keys are words of the tour.
void DropUnknownKeys(Result& result, const QuestionDefinition& asked) {
    if (asked.Type().input != AnswerInput::Choices) return;
    std::erase_if(result.userAnswer, [&](auto& key) { return !asked.answers.Has(key); });
}

/// The names that older players had for a tour: its folder, or the file by a detour.
bool IsOpenTour(const std::string& olderText) {
    std::string text = WithoutCredentials(Address::OfTour(olderText).Text());
    return text == WithoutCredentials(TourState::tour.Text()) ||
           text == WithoutCredentials(TourState::tour.Folder().Text());
}

} // namespace

QuizStateStore::QuizStateStore(QuizManager& quiz) : quiz(quiz) {
    givenNames.clear();
    SkinRules::onVariablesDeclared.Add(*this, [this] { RestoreVariables(); });
}

std::string QuizStateStore::CurrentUser(const std::string& tour) {
    auto given = givenNames.find(tour);
    return given == givenNames.end() ? GetUserName() : given->second;
}

Path QuizStateStore::PathFor(const std::string& user, const std::string& tour) {
    std::string whose = tour + "|" + user;
    return Path(StorageManager::configPath) / "QuizState" / (Sha256(whose).substr(0, 16) + ".json");
}

bool QuizStateStore::IsResumeAllowed() const {
    return !file.empty() && Customization::Get().appQuestionSettings.allowResume && quiz.quizSettings.allowresume;
}

void QuizStateStore::EnterTour() {
    LeaveTour();
    if (StorageManager::configPath.empty()) return;
    user = CurrentUser();
    file = PathFor(user);
}

void QuizStateStore::LeaveTour() {
    file.clear();
    restoredVariables.Clear();
}

void QuizStateStore::ForgetTour(const std::string& tour) {
    LeaveTour();
    if (StorageManager::configPath.empty()) return;
    disk.Do([file = PathFor(CurrentUser(tour), tour)] { std::filesystem::remove(file); });
    givenNames.erase(tour);
}

// Restoring.

bool QuizStateStore::TryRestore() {
    EnterTour();
    if (!IsResumeAllowed()) return false;
    MoveToNewPlaces();
    AdoptOlderFile();
    std::optional<QuizSnapshot> snapshot = ReadSnapshot();
    if (!snapshot || snapshot->results.Empty()) return false;
    std::string name = FollowsSettings() ? NameGivenIn(quiz, snapshot->results) : "";
    if (!name.empty() && name != user) {
        // The answers wait until this name is given again.
        disk.Do([from = file, to = PathFor(name)] { std::filesystem::rename(from, to); });
        return false;
    }
    return Restore(std::move(*snapshot));
}

bool QuizStateStore::TakeName(const std::string& name, bool isCorrection) {
    if (StorageManager::configPath.empty() || quiz.IsAside()) return false;
    std::string newUser = Lower(Trim(name));
    std::error_code problem;
    // The corrected name may be that of somebody who has saved answers, too: those stay.
    if (isCorrection && std::filesystem::exists(PathFor(newUser), problem)) return false;
    user = givenNames[TourState::tour.Text()] = newUser;
    Path before = std::exchange(file, PathFor(user));
    if (before == file) return false;
    // Without a file before, the answers of the last user have just been left there.
    if (!before.empty()) disk.Do([before] { std::filesystem::remove(before); });
    if (isCorrection || !IsResumeAllowed()) return false;
    std::optional<QuizSnapshot> snapshot = ReadSnapshot();
    return snapshot && Restore(std::move(*snapshot));
}

void QuizStateStore::FollowName() {
    user = CurrentUser();
    Path renamed = PathFor(user);
    std::error_code problem;
    // Somebody may have saved answers under this name, too: those stay.
    if (std::filesystem::exists(renamed, problem)) return;
    disk.Do([from = std::exchange(file, renamed), renamed] {
        std::error_code nothingSaved;
        std::filesystem::rename(from, renamed, nothingSaved);
    });
    SaveSnapshotIfInProgress();
}

constexpr const char* movedTours = "MovedTours";

void QuizStateStore::FollowTour(const std::string& from, const std::string& to) {
    std::string before = Address::OfTour(from).Text(), now = Address::OfTour(to).Text();
    if (before == now) return;
    KeyValueStore& store = KeyValueStore::Get();
    store.SetText(movedTours, store.GetText(movedTours).value_or("") + before + "\n" + now + "\n");
}

/// By now the tour that was open while its newer version came has been left, with the last answers there.
void QuizStateStore::MoveToNewPlaces() {
    std::vector<std::string> moved = Split(KeyValueStore::Get().GetText(movedTours).value_or(""), "\n");
    if (moved.size() < 2) return;
    Flush();
    for (const Path& saved : FilesIn(file.parent_path(), ".json")) {
        auto snapshot = QuizSnapshot::FromJson(ReadFile(saved).value_or(""));
        if (!snapshot) continue;
        std::string before = Address::OfTour(snapshot->tourId).Text(), now = before;
        for (size_t i = 0; i + 1 < moved.size(); i += 2)
            if (now == moved[i] || (moved[i].ends_with('/') && now.starts_with(moved[i])))
                now = moved[i + 1] + now.substr(moved[i].size());
        std::error_code problem;
        Path place = PathFor(snapshot->username, now);
        if (now == before || std::filesystem::exists(place, problem)) continue;
        snapshot->tourId = now;
        if (WriteFile(place, snapshot->ToJson())) std::filesystem::remove(saved, problem);
    }
    KeyValueStore::Get().Remove(movedTours);
}

/// Takes over answers that an older player has saved under another text of this tour's address.
void QuizStateStore::AdoptOlderFile() const {
    std::error_code problem;
    if (std::filesystem::exists(file, problem)) return;
    std::string folder = TourState::tour.Folder().Text();
    folder = folder.substr(folder.rfind('/', folder.size() - 2) + 1);
    for (const Path& other : FilesIn(file.parent_path(), ".json")) {
        auto text = ReadFile(other);
        if (!text || text->find(folder) == text->npos) continue; // this is quicker than reading the JSON
        auto snapshot = QuizSnapshot::FromJson(*text);
        if (snapshot && snapshot->username == user && IsOpenTour(snapshot->tourId))
            return std::filesystem::rename(other, file, problem);
    }
}

int QuizStateStore::RestoreAnswers(QuizSnapshot& snapshot) const {
    int restored = 0;
    for (auto& question : quiz.questions) {
        const auto* wording = snapshot.wordings.Find(question->questionid());
        Result* stored = snapshot.results.Find(question->questionid());
        if (!stored || question->result.answered || (wording && !wording->Fits(question->definition))) continue;
        question->result = std::move(*stored);
        // The tour's author may have corrected the key, or the points.
        QuizScoreEngine::CheckAgain(question->definition, question->result, quiz.quizSettings.scoreretention);
        restored++;
    }
    return restored;
}

bool QuizStateStore::Restore(QuizSnapshot snapshot) {
    int restored = RestoreAnswers(snapshot);
    if (ProjectTranslation::HasLanguage(snapshot.language)) ProjectTranslation::SetLanguage(snapshot.language);
    if (snapshot.quizStarted)
        quiz.run.session.RestoreSession(snapshot.startTime, snapshot.secondsAway,
                                        snapshot.quizEnded ? std::optional(snapshot.endTime) : std::nullopt);
    SkinVariables::SetVariableValue("lumo_quiz_deltascore", VariableOperation::Set, WriteNumber(snapshot.deltaScore),
                                    true, true);
    quiz.run.masteryScore = snapshot.masteryScore;
    restoredVariables = std::move(snapshot.customVariables);
    RestoreVariables();
    if (snapshot.quizStarted)
        Log::Info("[QuizStateStore] Restored {} answers from snapshot (saved {})", restored,
                  GetDateTime(snapshot.savedAt));
    return true;
}

QuizSnapshot QuizStateStore::BuildShared() const {
    QuizSnapshot whole = BuildSnapshot();
    whole.quizStarted = quiz.Clock().State() != QuizState::Idle;
    whole.username.clear();
    for (auto& [name, variable] : whole.customVariables)
        if (variable.forViewer) variable = {variable.type, SkinVariables::GetText(name)};
    return whole;
}

std::vector<std::string> QuizStateStore::WriteParts() const {
    std::vector<std::string> parts;
    for (auto& part : BuildShared().Parts()) parts.push_back(part.ToJson(true));
    return parts;
}

std::map<std::string, std::string> QuizStateStore::WriteVariables() const {
    std::map<std::string, std::string> variables;
    for (auto& part : BuildShared().Parts())
        for (auto& [name, variable] : part.customVariables) variables[name] = part.ToJson(true);
    return variables;
}

void QuizStateStore::TakePart(std::string_view json) {
    auto part = QuizSnapshot::FromJson(json);
    if (!part) return Log::Error("[QuizStateStore] This is no part of a quiz: {:.200}", json);
    for (auto& question : quiz.questions)
        if (Result* answered = part->results.Find(question->questionid()))
            DropUnknownKeys(*answered, question->definition);
    RestoreAnswers(*part);
    for (auto& [name, variable] : part->customVariables) {
        const CustomVariable* own = SkinVariables::GetVariable(name);
        if (own && own->textValue == variable.value) continue;
        restoredVariables.Clear();
        // Numbers and switches open the seal themselves.
        restoredVariables[name] = {variable.type, variable.value, true};
        RestoreVariables();
    }
    restoredVariables.Clear();
    if (part->savedAt == WallTime()) return;
    // The other device's clock may show another time.
    auto ahead = Time::Wall() - part->savedAt;
    if (part->quizStarted)
        quiz.run.session.RestoreSession(part->startTime + ahead, part->secondsAway,
                                        part->quizEnded ? std::optional(part->endTime + ahead) : std::nullopt);
    // A led user's own course keeps its mark.
    if (quiz.IsAside()) quiz.run.masteryScore = part->masteryScore;
    SkinVariables::SetVariableValue("lumo_quiz_deltascore", VariableOperation::Set, WriteNumber(part->deltaScore), true,
                                    true);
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
    } else if (snapshot->version != QuizSnapshot::currentVersion) {
        DeleteSnapshot();
        snapshot.reset();
    }
    return snapshot;
}

void QuizStateStore::RestartVariables() {
    for (auto& name : SkinVariables::AllVariables())
        if (BelongsInSnapshot(name)) SkinVariables::Restart(name);
}

void QuizStateStore::RemoveVariablesBut(const OrderedMap<QuizSnapshot::CustomVariableEntry>& kept) {
    for (auto& name : SkinVariables::AllVariables())
        if (BelongsInSnapshot(name) && !kept.Has(name)) SkinVariables::Remove(name);
}

void QuizStateStore::RestoreVariables() const {
    // The map is copied: the skin reacts to each variable, and may open another tour.
    for (auto& [name, entry] : OrderedMap(restoredVariables)) {
        if (!BelongsInSnapshot(name)) continue;
        std::string value = entry.forViewer ? SealForViewer(entry.value)
                            : entry.sealed  ? Seal(entry.value)
                                            : entry.value;
        // Variables that scripts create don't exist yet; they are created later.
        if (SkinVariables::HasVariable(name))
            SkinVariables::SetVariableValue(name, VariableOperation::Set, value);
        else
            SkinVariables::CreateForUser(name, entry.type, value);
    }
}

// Saving.

QuizSnapshot QuizStateStore::BuildSnapshot() const {
    const QuizSessionManager& clock = quiz.Clock();
    QuizSnapshot snapshot{.tourId = TourState::tour.ForLog(),
                          .username = user,
                          .currentNodeId = NodeState::currentNodeId,
                          .language = ProjectTranslation::GetCurrentLanguage(),
                          .savedAt = Time::Wall(),
                          .startTime = clock.StartTimeUtc(),
                          .endTime = clock.EndTimeUtc().value_or(Time::Wall()),
                          .quizStarted = true,
                          .quizEnded = clock.HasEnded(),
                          .secondsAway = clock.SecondsAway(),
                          .deltaScore = SkinVariables::GetNumber("lumo_quiz_deltascore"),
                          .masteryScore = quiz.run.masteryScore};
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
        std::string value = UnsealAll(variable.SealedValue());
        bool forViewer = value != variable.textValue;
        snapshot.customVariables[name] = {LowerAscii(NameOf(variable.type)), std::move(value),
                                          !variable.sealedValue.empty(), forViewer};
    }
    return snapshot;
}

void QuizStateStore::SaveSnapshotIfInProgress() {
    if (quiz.Clock().IsRunning()) SaveSnapshot();
}

void QuizStateStore::SaveSnapshot() {
    if (!IsResumeAllowed()) return;
    disk.Do([file = file, snapshot = BuildSnapshot()] {
        if (Failure error; !WriteFile(file, snapshot.ToJson(), &error))
            Log::Error("[QuizStateStore] Failed to save snapshot: {}", error);
    });
}

void QuizStateStore::DeleteSnapshot() {
    restoredVariables.Clear();
    if (file.empty()) return;
    disk.Do([file = file] { std::filesystem::remove(file); });
    // Whoever begins anew may be somebody else.
    givenNames.erase(TourState::tour.Text());
    user = CurrentUser();
    file = PathFor(user);
}

} // namespace lumora
