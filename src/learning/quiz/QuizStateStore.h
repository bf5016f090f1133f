#pragma once

#include "engine/base/Files.h"
#include "engine/base/Workers.h"
#include "learning/quiz/QuizSnapshot.h"

#include <deque>

namespace lumora {

class QuizManager;

/// Keeps a quiz in progress on the disk, a file for each tour and user, so that it can go on after whatever has broken
/// it off. The disk is written beside the frame, in the order of the orders, and a file is always whole.
class QuizStateStore : public Referable {
public:
    explicit QuizStateStore(QuizManager& quiz);
    ~QuizStateStore() { Flush(); }

    /// From now on it belongs to the open tour and this user. True when their quiz goes on.
    bool TryRestore();
    /// Their file stays as it is.
    void LeaveTour();
    static Path GetSnapshotPath();

    void SaveSnapshotIfInProgress();
    void DeleteSnapshot();
    /// Whether all that was ordered is done, or has failed.
    bool IsSaved() const { return writing.empty() || writing.back().Ready(); }
    /// Does it now.
    void Flush();

private:
    class Disk;

    bool IsResumeAllowed() const;
    QuizSnapshot BuildSnapshot() const;
    std::optional<QuizSnapshot> ReadSnapshot();
    void RestoreVariables() const;
    /// None: no file.
    void Order(std::optional<QuizSnapshot> snapshot);

    QuizManager& quiz;
    /// Empty while no tour has a quiz.
    Path file;
    /// They are restored once more when the skin has declared its own.
    OrderedMap<QuizSnapshot::CustomVariableEntry> restoredVariables;
    std::shared_ptr<Disk> disk;
    std::shared_ptr<Workers::Lane> lane;
    std::deque<Pending<JobResult<bool>>> writing;
};

} // namespace lumora
