#include "LUMO-Zip/StagedFolder.h"

#include <cstdio>
#include <fcntl.h>
#include <unistd.h>

namespace lumora {

namespace {

/// Gives the old folder's files a second name in the new one, or a copy where the disk knows no such names.
void CarryOver(const Path& old, const Path& fresh, bool oldWins) {
    using namespace std::filesystem;
    for (auto& entry : directory_iterator(old)) {
        Path twin = fresh / entry.path().filename();
        bool isFolder = is_directory(entry.symlink_status());
        if (exists(twin) && !(isFolder && is_directory(twin))) {
            if (!oldWins) continue;
            remove_all(twin);
        }
        if (isFolder) {
            create_directory(twin);
            CarryOver(entry, twin, oldWins);
        } else if (link(entry.path().c_str(), twin.c_str()) != 0) {
            copy(entry, twin, copy_options::copy_symlinks);
        }
    }
}

} // namespace

StagedFolder::StagedFolder(const Path& place) : target((std::filesystem::weakly_canonical(place) / "").parent_path()) {
    staged = target.string() + std::string(ending);
    std::filesystem::create_directories(staged);
    if (!lock.Take(staged))
        throw std::filesystem::filesystem_error("", staged, std::make_error_code(std::errc::device_or_resource_busy));
    std::error_code problem;
    for (auto& leftover : std::filesystem::directory_iterator(staged, problem))
        std::filesystem::remove_all(leftover, problem);
}

StagedFolder::~StagedFolder() {
    std::error_code problem;
    if (!staged.empty()) std::filesystem::remove_all(staged, problem);
}

bool StagedFolder::IsBeingFilled(const Path& staged) { return !FolderLock().Take(staged); }

void StagedFolder::MoveIn(OldFiles old) {
    if (!std::filesystem::exists(target)) {
        std::filesystem::rename(staged, target);
        staged.clear(); // from now on, another player may have a folder of this name
        return;
    }
    if (!std::filesystem::is_directory(target))
        throw std::filesystem::filesystem_error("", target, std::make_error_code(std::errc::not_a_directory));
    if (old != OldFiles::Dropped) CarryOver(target, staged, old == OldFiles::KeptInstead);
    Flush();
    // The old folder gets the staged one's name, and is deleted under that.
    lockOfOld.Take(target);
    if (renameat2(AT_FDCWD, staged.c_str(), AT_FDCWD, target.c_str(), RENAME_EXCHANGE) == 0) return;

    // This disk can't swap two names: for a moment there is no target, and the old one lies beside it under a name that
    // would survive a crash.
    Path aside = target.string() + ".old";
    std::filesystem::rename(target, aside);
    std::filesystem::rename(staged, target);
    std::filesystem::rename(aside, staged);
}

/// Writes the new files to the disk before the old ones are deleted, so that a power cut can't take both.
void StagedFolder::Flush() const {
    int folder = open(staged.c_str(), O_RDONLY | O_CLOEXEC);
    if (folder < 0) return;
    syncfs(folder);
    close(folder);
}

} // namespace lumora
