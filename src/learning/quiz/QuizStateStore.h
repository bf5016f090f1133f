#pragma once

#include "learning/quiz/QuizSnapshot.h"
#include "services/FileLane.h"

namespace lumora {

class QuizManager;

/// Saves a quiz in progress, in a file for each tour and user, so that it can go on after any interruption. Files are
/// written beside the frame, in the order of the calls, and are never half written.
class QuizStateStore : public Referable {
public:
    explicit QuizStateStore(QuizManager& quiz);

    /// From now on the store belongs to the open tour and this user. True when an interrupted quiz goes on.
    bool TryRestore();
    /// Leaves the tour; its file stays as it is.
    void LeaveTour();
    /// Call this before a tour is read: then its interrupted quiz does not go on.
    void ForgetTour();
    static Path GetSnapshotPath();

    void SaveSnapshotIfInProgress();
    void DeleteSnapshot();
    /// Whether everything has been written, or has failed.
    bool IsSaved() const { return !disk.Busy(); }
    /// Waits until everything has been written.
    void Flush() { disk.Finish(); }

private:
    void EnterTour();
    bool IsResumeAllowed() const;
    QuizSnapshot BuildSnapshot() const;
    std::optional<QuizSnapshot> ReadSnapshot();
    void RestoreVariables() const;

    QuizManager& quiz;
    /// Empty while the open tour has no quiz.
    Path file;
    /// The saved variables: they are restored once more when the skin has declared its own.
    OrderedMap<QuizSnapshot::CustomVariableEntry> restoredVariables;
    FileLane disk;
};

} // namespace lumora
