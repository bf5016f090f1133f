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
    std::error_code problem;
    auto target = std::filesystem::canonical(file, problem);
    return problem ? file : target;
}

} // namespace

FileWriter::FileWriter(const Path& file, FileAccess access) : name(file), target(BehindLinks(file)) {
    static std::atomic<int> count = 0;
    Path folder = target.has_parent_path() ? target.parent_path() : Path(".");
    std::error_code problem;
    std::filesystem::create_directories(folder, problem);
    if (problem) {
        Fail(problem.value());
        return;
    }
    mode_t mode = access == FileAccess::OwnerOnly ? 0600 : 0666;
    if (struct stat old{}; stat(target.c_str(), &old) == 0) mode &= old.st_mode;
    fresh = folder / fmt::format(".{}.{}-{}.new", target.filename().string(), getpid(), ++count);
    unlink(fresh.c_str()); // a run that crashed under the same process number may have left this file
    this->file = open(fresh.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, mode);
    if (this->file < 0) Fail(errno);
}

FileWriter::~FileWriter() {
    Close();
    if (!fresh.empty()) unlink(fresh.c_str());
}

bool FileWriter::Write(std::string_view part) {
    while (error.empty() && !part.empty()) {
        ssize_t count = write(file, part.data(), part.size());
        if (count >= 0)
            part.remove_prefix(size_t(count));
        else if (errno != EINTR)
            Fail(errno);
    }
    return error.empty();
}

bool FileWriter::Sync() {
    if (file >= 0 && error.empty() && fsync(file) != 0) Fail(errno);
    Close();
    return error.empty();
}

bool FileWriter::Commit() {
    if (!Sync()) return false;
    if (rename(fresh.c_str(), target.c_str()) != 0) return Fail(errno);
    fresh.clear();
    return true;
}

bool FileWriter::Fail(int problem) {
    error = fmt::format("\"{}\" could not be written: {}", name.string(), std::generic_category().message(problem));
    return false;
}

void FileWriter::Close() {
    if (int open = std::exchange(file, -1); open >= 0) close(open);
}

} // namespace lumora
