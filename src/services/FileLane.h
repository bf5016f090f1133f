#pragma once

#include "engine/base/Files.h"
#include "engine/base/Workers.h"

#include <deque>
#include <string>

namespace lumora {

/// Work on files beside the frame, one job after another. No job is ever called off: the lane's destructor waits for
/// them.
class FileLane {
public:
    FileLane() = default;
    FileLane(const FileLane&) = delete;
    ~FileLane() { Finish(); }

    /// An exception from `work` is logged. Then `then` is called on the main thread, with the failure if there was one.
    void Do(std::function<void()> work, std::function<void(const Failure&)> then = {});
    bool Busy() const { return !jobs.empty() && !jobs.back().Ready(); }
    /// Waits until all jobs are done; their `then` functions are posted then.
    void Finish();

private:
    std::shared_ptr<Workers::Lane> lane;
    std::deque<Pending<JobResult<bool>>> jobs;
};

/// Like WriteFile, but throws the reason: for use in such jobs.
void WriteFileOrThrow(const Path& file, std::string_view content, FileAccess access = FileAccess::Usual);
/// The files with this ending, sorted by name; empty when there is no such folder.
std::vector<Path> FilesIn(const Path& folder, std::string_view ending);

} // namespace lumora
