#include "engine/base/Files.h"

#include "engine/base/FileWriter.h"

#include <fmt/format.h>
#include <glib.h>

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <mutex>

namespace lumora {

namespace {

/// An open file, closed when this is destroyed.
struct FileHandle {
    int number;
    ~FileHandle() {
        if (number >= 0) close(number);
    }
};

} // namespace

std::optional<std::string> ReadFile(const Path& file, Failure* error) {
    auto fail = [&](int problem) {
        if (error) *error = Failure::OfSystem(problem, file.string());
        return std::nullopt;
    };
    FileHandle handle{open(file.c_str(), O_RDONLY | O_CLOEXEC)};
    struct stat about {};
    if (handle.number < 0 || fstat(handle.number, &about) != 0) return fail(errno);
    if (S_ISDIR(about.st_mode)) return fail(EISDIR);

    // The size is a first guess only: some files grow while they are read, others report no size.
    std::string content(size_t(about.st_size) + 1, '\0');
    size_t length = 0;
    for (;;) {
        if (length == content.size()) content.resize(content.size() * 2 + 4096);
        ssize_t count = read(handle.number, content.data() + length, content.size() - length);
        if (count < 0 && errno == EINTR) continue;
        if (count < 0) return fail(errno);
        if (count == 0) break;
        length += size_t(count);
    }
    content.resize(length);
    return content;
}

bool WriteFile(const Path& file, std::string_view content, Failure* error, FileAccess access) {
    FileWriter writer(file, access);
    bool written = writer.Write(content) && writer.Commit();
    if (!written && error) *error = writer.Error();
    return written;
}

namespace {

std::mutex foldersMutex;
Path dataFolder, assetsFolder;

/// Makes a folder that only the user can read: the data and the cache show what the user has looked at.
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
    if (!dataFolder.empty()) return Made(dataFolder / "cache");
    Path usual = Made(Path(g_get_user_cache_dir()) / "lumora");
    // Web pages need a cache also where nothing can be written at home, as on a machine that is locked for its
    // visitors.
    return access(usual.c_str(), W_OK) == 0 ? usual : Made(Path(g_get_user_runtime_dir()) / "lumora");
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
