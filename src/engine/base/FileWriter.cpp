/*
 * Collects new content in a file of its own in the target's folder and swaps it in with a rename,
 * so readers see either the old file or the whole new one. The constructor opens that file, Write
 * fills it, and Commit syncs, names and renames it. The first failure stays in `error`, which
 * every later Write and Sync checks before touching the disk.
 */
#include "engine/base/FileWriter.h"

#include <fmt/format.h>

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <atomic>
#include <utility>

namespace lumora {

namespace {

/// The file that a symbolic link leads to: writing through a link must not replace the link.
Path BehindLinks(const Path& file) {
    // Fails for a file that does not exist yet; the path is then used as given.
    std::error_code problem;
    auto target = std::filesystem::canonical(file, problem);
    return problem ? file : target;
}

Path FolderOf(const Path& file) { return file.has_parent_path() ? file.parent_path() : Path("."); }

/// A free name beside the file.
Path HiddenName(const Path& file) {
    static std::atomic<int> count = 0;
    // It has to be in the target's folder, since neither a link nor a rename can cross file
    // systems.
    Path hidden = FolderOf(file) / fmt::format(".{}.{}-{}.new", file.filename().string(), getpid(), ++count);
    unlink(hidden.c_str()); // a run that crashed under the same process number may have left this file
    return hidden;
}

} // namespace

Failure WhyNotWritten(int number, const std::string& file) {
    bool isFull = Failure::OfSystem(number) == Failure::Kind::NoRoom;
    return {isFull ? Failure::Kind::NoRoom : Failure::Kind::NotSaved,
            fmt::format("\"{}\": {}", file, std::generic_category().message(number))};
}

FileWriter::FileWriter(const Path& file, FileAccess access) : name(file), target(BehindLinks(file)) {
    Path folder = FolderOf(target);
    std::error_code problem;
    std::filesystem::create_directories(folder, problem);
    if (problem) {
        Fail(problem.value());
        return;
    }
    mode_t mode = access == FileAccess::OwnerOnly ? 0600 : 0666;
    // An old file can only narrow the rights: 0666 with an old 0600 gives 0600, and with 0755
    // gives 0644.
    if (struct stat old{}; stat(target.c_str(), &old) == 0) mode &= old.st_mode;
    this->file = open(folder.c_str(), O_WRONLY | O_TMPFILE | O_CLOEXEC, mode);
    if (this->file < 0) {
        fresh = HiddenName(target);
        this->file = open(fresh.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, mode);
    }
    if (this->file < 0) Fail(errno);
}

FileWriter::~FileWriter() {
    Close();
    if (!fresh.empty()) unlink(fresh.c_str());
}

bool FileWriter::Write(std::string_view part) {
    while (!error && !part.empty()) {
        // The system may take only a part, so the loop goes on with the rest.
        ssize_t count = write(file, part.data(), part.size());
        if (count >= 0)
            part.remove_prefix(size_t(count));
        else if (errno != EINTR)
            Fail(errno);
    }
    return !error;
}

bool FileWriter::Sync() {
    // Set before the attempt, so fsync runs once at most: write everything before the first Sync.
    if (!std::exchange(synced, true) && !error && fsync(file) != 0) Fail(errno);
    return !error;
}

bool FileWriter::Commit() {
    if (!Sync()) return false;
    // A link can't replace an existing file but a rename can, so the nameless file first gets a
    // hidden name.
    if (fresh.empty()) {
        fresh = HiddenName(target);
        std::string unnamed = fmt::format("/proc/self/fd/{}", file);
        if (linkat(AT_FDCWD, unnamed.c_str(), AT_FDCWD, fresh.c_str(), AT_SYMLINK_FOLLOW) != 0) return Fail(errno);
    }
    if (rename(fresh.c_str(), target.c_str()) != 0) return Fail(errno);
    // The hidden name is gone now, and the destructor must not look for it.
    fresh.clear();
    Close();
    return true;
}

bool FileWriter::Fail(int problem) {
    error = WhyNotWritten(problem, name.string());
    return false;
}

void FileWriter::Close() {
    if (int open = std::exchange(file, -1); open >= 0) close(open);
}

} // namespace lumora
