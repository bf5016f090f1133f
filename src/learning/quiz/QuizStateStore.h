#pragma once

#include "learning/quiz/QuizSnapshot.h"
#include "services/FileLane.h"

namespace lumora {

class QuizManager;

/// Keeps a quiz in progress on the disk, a file for each tour and user, so that it can go on after whatever has broken
/// it off. The disk is written beside the frame, in the order of the orders, and a file is always whole.
class QuizStateStore : public Referable {
public:
    explicit QuizStateStore(QuizManager& quiz);

    /// From now on it belongs to the open tour and this user. True when their quiz goes on.
    bool TryRestore();
    /// Their file stays as it is.
    void LeaveTour();
    /// Before the tour is read: its quiz will not go on.
    void ForgetTour();
    static Path GetSnapshotPath();

    void SaveSnapshotIfInProgress();
    void DeleteSnapshot();
    /// Whether all that was ordered is done, or has failed.
    bool IsSaved() const { return !disk.Busy(); }
    /// Waits for that.
    void Flush() { disk.Finish(); }

private:
    void EnterTour();
    bool IsResumeAllowed() const;
    QuizSnapshot BuildSnapshot() const;
    std::optional<QuizSnapshot> ReadSnapshot();
    void RestoreVariables() const;

    QuizManager& quiz;
    /// Empty while no tour has a quiz.
    Path file;
    /// They are restored once more when the skin has declared its own.
    OrderedMap<QuizSnapshot::CustomVariableEntry> restoredVariables;
    FileLane disk;
};

} // namespace lumora
