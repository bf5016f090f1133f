#pragma once

#include "engine/base/Files.h"
#include "engine/base/Workers.h"

#include <deque>
#include <string>

namespace lumora {

/// Work on files beside the frame, one job after another. None is ever called off: the lane's end waits for them.
class FileLane {
public:
    FileLane() = default;
    FileLane(const FileLane&) = delete;
    ~FileLane() { Finish(); }

    /// What `work` throws is logged. `then` follows on the main thread with that reason, or with an empty one.
    void Do(std::function<void()> work, std::function<void(const std::string& error)> then = {});
    bool Busy() const { return !jobs.empty() && !jobs.back().Ready(); }
    /// Waits until all work is done; what follows it is posted then.
    void Finish();

private:
    std::shared_ptr<Workers::Lane> lane;
    std::deque<Pending<JobResult<std::string>>> jobs;
};

/// WriteFile for such work: it throws the reason.
void WriteFileOrThrow(const Path& file, std::string_view content, FileAccess access = FileAccess::Usual);
/// Those with this ending, by name; none where there is no such folder.
std::vector<Path> FilesIn(const Path& folder, std::string_view ending);

} // namespace lumora
