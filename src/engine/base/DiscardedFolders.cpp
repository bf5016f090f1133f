/*
 * Renames a folder to a prefixed name beside it, then has a worker delete everything with that
 * prefix in the same parent. The prefix is the only record of what is to be deleted, so leftovers
 * of earlier runs go too.
 */
#include "engine/base/DiscardedFolders.h"

#include "engine/base/Digests.h"
#include "engine/base/Workers.h"

#include <map>

namespace lumora {

static constexpr std::string_view discardedPrefix = ".lumora-deleted-";

std::string DiscardedFolders::Discard(const Path& folder) {
    std::error_code ignored;
    if (!std::filesystem::exists(folder, ignored)) return {};
    Path shelf = folder.parent_path();
    std::string problem = SetAside(folder, shelf);
    static const auto lane = Workers::NewLane();
    static std::map<Path, Pending<JobResult<bool>>> deleting;
    auto remove = [shelf](std::stop_token) {
        DeleteFrom(shelf);
        return true;
    };
    // Runs even if the rename failed, as the shelf may still hold older folders. The map keeps one
    // pending job per shelf.
    deleting[shelf] = Workers::Run(std::move(remove), lane);
    return problem;
}

std::string DiscardedFolders::SetAside(const Path& folder, const Path& shelf) {
    std::error_code problem;
    // The digest turns random bytes into letters and digits that fit a file name, so discarded
    // folders don't collide.
    std::filesystem::rename(folder, shelf / (std::string(discardedPrefix) + Md5(RandomBytes(8))), problem);
    return problem ? problem.message() : std::string();
}

void DiscardedFolders::DeleteFrom(const Path& shelf) {
    std::error_code ignored;
    for (std::filesystem::directory_iterator entry(shelf, ignored), end; entry != end; entry.increment(ignored))
        if (entry->path().filename().string().starts_with(discardedPrefix))
            std::filesystem::remove_all(entry->path(), ignored);
}

} // namespace lumora
