#include "learning/quiz/QuizStateStore.h"

#include "LUMO-Skin-Core/SealedText.h"
#include "engine/base/Log.h"
#include "engine/base/Pattern.h"
#include "foundation/edition/Customization.h"
#include "foundation/language/ProjectTranslation.h"
#include "foundation/preferences/UserName.h"
#include "foundation/storage/StorageManager.h"
#include "learning/quiz/QuizManager.h"
#include "learning/quiz/QuizOutcome.h"
#include "learning/quiz/SavedQuizzes.h"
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

/// Seals another device's text, but for the tags that only format it. Links and pictures must not come from there.
std::string SealAllButFormat(std::string_view text) {
    // The player itself writes headings with a size in per cent.
    static const Pattern format(
        R"(</?(?:[bisu]|br|p|em|strong|su[bp]|div|h[1-6]|[ou]l|li|size(?:=[12]?\d\d%)?) ?/?>\s*)", Pattern::IgnoreCase);
    std::string sealed;
    size_t done = 0;
    for (auto& tag : format.FindAll(text)) {
        sealed += Seal(text.substr(done, tag.start - done)) + tag[0];
        done = tag.end;
    }
    return sealed + Seal(text.substr(done));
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

Path QuizStateStore::GetSnapshotPath() { return SavedQuizzes::PathFor(CurrentUser()); }

bool QuizStateStore::IsResumeAllowed() const {
    return !file.empty() && Customization::Get().appQuestionSettings.allowResume && quiz.quizSettings.allowresume;
}

void QuizStateStore::EnterTour(const std::string& whose) {
    LeaveTour();
    if (StorageManager::configPath.empty()) return;
    user = whose;
    file = SavedQuizzes::PathFor(user);
}

void QuizStateStore::LeaveTour() {
    file.clear();
    restoredVariables.Clear();
}

void QuizStateStore::ForgetTour(const std::string& tour) {
    LeaveTour();
    if (StorageManager::configPath.empty()) return;
    // Somebody may have answered before the quiz got a name. That would come back now in place of a new beginning.
    for (const std::string& whose : {CurrentUser(tour), GetUserName()})
        disk.Do([file = SavedQuizzes::PathFor(whose, tour)] { std::filesystem::remove(file); });
    givenNames.erase(tour);
}

// Restoring.

bool QuizStateStore::TryRestore() {
    EnterTour(CurrentUser());
    if (!IsResumeAllowed()) return false;
    Flush();
    SavedQuizzes::MoveToNewPlaces();
    SavedQuizzes::AdoptOlderFile(file, user);
    std::optional<QuizSnapshot> snapshot = ReadSnapshot();
    if (!snapshot || snapshot->results.Empty()) return false;
    std::string name = FollowsSettings() ? NameGivenIn(quiz, snapshot->results) : "";
    if (!name.empty() && name != user) {
        // The answers wait until this name is given again.
        snapshot->username = name;
        disk.Do([from = file, to = SavedQuizzes::PathFor(name), quiz = std::move(*snapshot)] {
            if (WriteFile(to, quiz.ToJson())) std::filesystem::remove(from);
        });
        return false;
    }
    return Restore(std::move(*snapshot));
}

bool QuizStateStore::TakeName(const std::string& name, bool goesOn) {
    if (StorageManager::configPath.empty() || quiz.IsAside()) return false;
    const std::string given = Lower(Trim(name));
    // Somebody else is here now: what the others have answered waits until their names are given again.
    if (!goesOn) std::erase_if(givenNames, [&](auto& other) { return other.second != given; });
    givenNames[TourState::tour.Text()] = given;
    return FollowName(goesOn);
}

void QuizStateStore::ReturnToName() {
    std::string name = file.empty() ? "" : NameGivenIn(quiz, BuildSnapshot().results);
    if (name.empty() || name == user) return;
    givenNames[TourState::tour.Text()] = name;
    EnterTour(name);
}

bool QuizStateStore::FollowName(bool goesOn) {
    Flush();
    user = CurrentUser();
    const Path before = std::exchange(file, SavedQuizzes::PathFor(user));
    if (before == file || !IsResumeAllowed()) return false;
    std::optional<QuizSnapshot> earlier = ReadSnapshot();
    if (earlier) goesOn ? void(RestoreAnswers(*earlier)) : void(Restore(std::move(*earlier)));
    std::error_code problem;
    // Without a file before, the answers of the last user have just been left there.
    bool wasSaved = !before.empty() && std::filesystem::exists(before, problem);
    if (wasSaved || quiz.Clock().IsRunning()) SaveSnapshot();
    if (wasSaved) disk.Do([before] { std::filesystem::remove(before); });
    return earlier.has_value();
}

void QuizStateStore::FollowUser(const std::string& from) { SavedQuizzes::FollowUser(disk, from, GetUserName()); }

void QuizStateStore::AddTries(QuestionRuntime& question, const std::vector<Attempt>& since) const {
    Result& result = question.result;
    for (const Attempt& attempt : since) {
        if (!quiz.HasAttemptsRemaining(question)) return;
        // The saved answers may be these.
        bool isKnown = std::ranges::count(result.attempts, attempt.wallClockTime, &Attempt::wallClockTime);
        if (!isKnown) QuizOutcome::AddAttempt(result, attempt);
    }
}

int QuizStateStore::RestoreAnswers(QuizSnapshot& snapshot) const {
    int restored = 0;
    for (auto& question : quiz.questions) {
        const auto* wording = snapshot.wordings.Find(question->questionid());
        Result* stored = snapshot.results.Find(question->questionid());
        // With the tries of all days, nobody could give their name any more after some of them.
        bool isNameNow = question->result.answered && question->definition.AsksForUser();
        if (!stored || isNameNow || (wording && !wording->Fits(question->definition))) continue;
        // The tour's author may have corrected the key, or the points.
        auto judge = [&] {
            QuizScoreEngine::CheckAgain(question->definition, question->result, quiz.quizSettings.scoreretention);
        };
        const Result since = std::exchange(question->result, std::move(*stored));
        question->result.timestart = since.timestart; // it may be open now
        judge();
        if (!question->result.answercorrect) AddTries(*question, since.attempts), judge();
        restored++;
    }
    return restored;
}

bool QuizStateStore::Restore(QuizSnapshot snapshot) {
    int restored = RestoreAnswers(snapshot);
    if (ProjectTranslation::HasLanguage(snapshot.language)) ProjectTranslation::TakeOver(snapshot.language);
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

std::map<std::string, std::string> QuizStateStore::WriteVariables(bool asGiven) const {
    std::map<std::string, std::string> variables;
    for (auto& part : BuildShared().Parts())
        for (auto& [name, variable] : part.customVariables) {
            auto* given = asGiven && restoredVariables.Has(name) ? SkinVariables::GetGiven(name) : nullptr;
            // What the user has typed stays, and so does a text with the user's name.
            if (given && SkinVariables::GetVariable(name)->sealedValue.empty()) variable.value = given->textValue;
            variables[name] = part.ToJson(true);
        }
    return variables;
}

void QuizStateStore::TakePart(std::string_view json) {
    auto part = QuizSnapshot::FromJson(json);
    if (!part) return Log::Error("[QuizStateStore] This is no part of a quiz: {:.200}", json);
    for (auto& question : quiz.questions)
        if (question->result.answered)
            part->results.Remove(question->questionid()); // that answer stays as it is
        else if (Result* answered = part->results.Find(question->questionid()))
            DropUnknownKeys(*answered, question->definition);
    RestoreAnswers(*part);
    for (auto& [name, variable] : part->customVariables) {
        const CustomVariable* own = SkinVariables::GetVariable(name);
        if (own && own->textValue == variable.value) continue;
        restoredVariables.Clear();
        // Numbers and switches open the seal themselves.
        restoredVariables[name] = {variable.type, SealAllButFormat(variable.value)};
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
    std::error_code ignored;
    if (!snapshot) {
        Log::Error("[QuizStateStore] Failed to restore snapshot: {} is damaged, and is put aside", file.string());
        std::filesystem::rename(file, Path(file) += ".damaged", ignored);
    } else if (snapshot->version != QuizSnapshot::currentVersion) {
        std::filesystem::remove(file, ignored);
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
    file = SavedQuizzes::PathFor(user);
}

} // namespace lumora
