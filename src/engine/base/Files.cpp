#include "engine/base/Files.h"

#include <fmt/format.h>
#include <glib.h>

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <atomic>
#include <mutex>

namespace lumora {

namespace {

/// An open file; closed in every case.
class FileHandle {
public:
    explicit FileHandle(int number) : number(number) {}
    FileHandle(const FileHandle&) = delete;
    FileHandle& operator=(const FileHandle&) = delete;
    ~FileHandle() {
        if (number >= 0) close(number);
    }
    operator int() const { return number; }

private:
    int number;
};

std::string Reason(const char* what, const Path& file, int problem = errno) {
    return fmt::format("\"{}\" could not be {}: {}", file.string(), what, std::generic_category().message(problem));
}

bool WriteAll(int file, std::string_view content) {
    while (!content.empty()) {
        ssize_t count = write(file, content.data(), content.size());
        if (count < 0 && errno == EINTR) continue;
        if (count < 0) return false;
        content.remove_prefix(size_t(count));
    }
    return true;
}

/// The name is only safe on the disk when the folder is written too.
void SyncFolder(const Path& folder) {
    FileHandle handle(open(folder.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC));
    if (handle >= 0) fsync(handle);
}

/// The file that is really written: a link stays one.
Path BehindLinks(const Path& file) {
    std::error_code problem;
    auto target = std::filesystem::canonical(file, problem);
    return problem ? file : target;
}

} // namespace

std::optional<std::string> ReadFile(const Path& file, std::string* error) {
    auto fail = [&](int problem) {
        if (error) *error = Reason("read", file, problem);
        return std::nullopt;
    };
    FileHandle handle(open(file.c_str(), O_RDONLY | O_CLOEXEC));
    struct stat about {};
    if (handle < 0 || fstat(handle, &about) != 0) return fail(errno);
    if (S_ISDIR(about.st_mode)) return fail(EISDIR);

    // The size is a first guess only: some files are written meanwhile, others tell none.
    std::string content(size_t(about.st_size) + 1, '\0');
    size_t length = 0;
    for (;;) {
        if (length == content.size()) content.resize(content.size() * 2 + 4096);
        ssize_t count = read(handle, content.data() + length, content.size() - length);
        if (count < 0 && errno == EINTR) continue;
        if (count < 0) return fail(errno);
        if (count == 0) break;
        length += size_t(count);
    }
    content.resize(length);
    return content;
}

bool WriteFile(const Path& name, std::string_view content, std::string* error, FileAccess access) {
    static std::atomic<int> count = 0;
    Path file = BehindLinks(name);
    Path folder = file.has_parent_path() ? file.parent_path() : Path(".");
    Path fresh = folder / fmt::format(".{}.{}-{}.new", file.filename().string(), getpid(), ++count);
    auto fail = [&](int problem) {
        if (error) *error = Reason("written", name, problem);
        unlink(fresh.c_str());
        return false;
    };

    std::error_code problem;
    std::filesystem::create_directories(folder, problem);
    if (problem) return fail(problem.value());
    mode_t mode = access == FileAccess::OwnerOnly ? 0600 : 0666;
    if (struct stat old{}; stat(file.c_str(), &old) == 0) mode &= old.st_mode;
    {
        FileHandle handle(open(fresh.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, mode));
        if (handle < 0 || !WriteAll(handle, content) || fsync(handle) != 0) return fail(errno);
    }
    if (rename(fresh.c_str(), file.c_str()) != 0) return fail(errno);
    SyncFolder(folder);
    return true;
}

namespace {

std::mutex foldersMutex;
Path dataFolder, assetsFolder;

/// Made for the user alone, as both hold what they looked at.
Path Made(const Path& folder) {
    std::error_code problem;
    if (std::filesystem::create_directories(folder, problem))
        std::filesystem::permissions(folder, std::filesystem::perms::owner_all, problem);
    return folder;
}

/// Beside the program where it is installed, above it where it was built.
Path FindAssets() {
    std::error_code problem;
    Path program = std::filesystem::read_symlink("/proc/self/exe", problem);
    for (Path folder = program.parent_path(); folder.has_relative_path(); folder = folder.parent_path())
        for (auto place : {"assets", "share/lumora"})
            if (std::filesystem::is_directory(folder / place, problem)) return folder / place;
    return program.parent_path() / "assets";
}

} // namespace

Path Folders::Data() {
    std::lock_guard lock(foldersMutex);
    return Made(dataFolder.empty() ? Path(g_get_user_data_dir()) / "lumora" : dataFolder);
}

Path Folders::Cache() {
    std::lock_guard lock(foldersMutex);
    return Made(dataFolder.empty() ? Path(g_get_user_cache_dir()) / "lumora" : dataFolder / "cache");
}

Path Folders::Assets() {
    std::lock_guard lock(foldersMutex);
    if (assetsFolder.empty()) assetsFolder = FindAssets();
    return assetsFolder;
}

void Folders::SetData(Path folder) {
    std::lock_guard lock(foldersMutex);
    dataFolder = std::move(folder);
}

void Folders::SetAssets(Path folder) {
    std::lock_guard lock(foldersMutex);
    assetsFolder = std::move(folder);
}

} // namespace lumora
