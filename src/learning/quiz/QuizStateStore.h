#pragma once

#include "learning/quiz/QuizSnapshot.h"
#include "services/FileLane.h"
#include "state/tour/TourState.h"

#include <map>

namespace lumora {

class QuizManager;

/// Saves a quiz in progress, in a file for each tour and user, so that it can go on after any interruption. Files are
/// written beside the frame, in the order of the calls, and are never half written.
class QuizStateStore : public Referable {
public:
    explicit QuizStateStore(QuizManager& quiz);

    /// Enters the open tour. True when an interrupted quiz goes on.
    bool TryRestore();
    /// Leaves the tour; its file stays as it is.
    void LeaveTour();
    /// Call this while no tour with a quiz is open: then this tour's interrupted quiz does not go on.
    void ForgetTour(const std::string& tour);
    /// Whether a quiz that is left now can go on later.
    bool IsResumeAllowed() const;

    /// Call this when the user has answered the quiz's question for a name: from now on the answers are saved under it.
    /// For the rest, see FollowName.
    bool TakeName(const std::string& name, bool goesOn);
    /// Call this when a quiz that had ended goes on: it is saved under the name that was given in it again. By now,
    /// another user's answers may lie under the settings' name.
    void ReturnToName();
    /// Call this when the same user has another name in the settings. What is saved under it already comes back, and
    /// the result is true. Whoever has answered something, and so goes on, keeps that with the clock and the variables.
    bool FollowName(bool goesOn);
    /// Then call this too: what the user has saved in other tours follows, unless the new name has saved something
    /// there.
    void FollowUser(const std::string& from);
    /// Whether the answers are saved under the settings' name, and not under one that the quiz has asked for.
    bool FollowsSettings() const { return !file.empty() && !givenNames.contains(TourState::tour.Text()); }
    /// Whether the settings name another user than the one whose answers these are.
    bool IsForAnotherUser() const { return !file.empty() && user != CurrentUser(); }
    /// The next person gives their own names in the quizzes.
    static void ForgetNames() { givenNames.clear(); }
    static Path GetSnapshotPath();

    // For another device's view of the quiz.
    /// The whole quiz as it is now.
    QuizSnapshot BuildSnapshot() const;
    /// Answers that were given meanwhile are further tries.
    bool Restore(QuizSnapshot snapshot);
    /// Returns the variables that would be saved to the values that the tour has given them.
    static void RestartVariables();
    /// Takes away the variables that would be saved, but for these.
    static void RemoveVariablesBut(const OrderedMap<QuizSnapshot::CustomVariableEntry>& kept);
    /// The same as parts for another device, without what only this user may read.
    std::vector<std::string> WriteParts() const;
    /// The parts with the tour's variables alone, by their names.
    std::map<std::string, std::string> WriteVariables(bool asGiven = false) const;
    /// Takes over a part of another user's quiz. Whatever it holds, it commands nothing here.
    void TakePart(std::string_view json);
    /// From now on the store belongs to the open tour and this user.
    void EnterTour(const std::string& whose);

    void SaveSnapshotIfInProgress();
    /// Also for a quiz that has ended, and can go on later.
    void SaveSnapshot();
    void DeleteSnapshot();
    /// Whether everything has been written, or has failed.
    bool IsSaved() const { return !disk.Busy(); }
    /// Waits until everything has been written.
    void Flush() { disk.Finish(); }

private:
    static std::string CurrentUser(const std::string& tour = TourState::tour.Text());
    QuizSnapshot BuildShared() const;
    std::optional<QuizSnapshot> ReadSnapshot();
    int RestoreAnswers(QuizSnapshot& snapshot) const;
    void AddTries(QuestionRuntime& question, const std::vector<Attempt>& since) const;
    void RestoreVariables() const;

    /// The names that quizzes have asked for in this run, by their tours. After the next start, somebody else may sit
    /// here.
    static inline std::map<std::string, std::string> givenNames;

    QuizManager& quiz;
    /// Empty while the open tour has no quiz.
    Path file;
    std::string user;
    /// The saved variables: they are restored once more when the skin has declared its own.
    OrderedMap<QuizSnapshot::CustomVariableEntry> restoredVariables;
    FileLane disk;
};

} // namespace lumora
