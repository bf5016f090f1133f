#include "engine/base/System.h"

#include "engine/base/Digests.h"
#include "engine/base/KeyValueStore.h"
#include "engine/base/Log.h"
#include "engine/base/Random.h"
#include "engine/base/Texts.h"

#include <gio/gio.h>

#include <fcntl.h>
#include <malloc.h>
#include <sys/utsname.h>
#include <unistd.h>

#include <cstring>

namespace lumora {

namespace {

std::string FirstLine(const Path& file) {
    auto content = ReadFile(file).value_or("");
    return std::string(Trim(std::string_view(content).substr(0, content.find('\n'))));
}

} // namespace

std::string System::DeviceModel() {
    std::string model = FirstLine("/sys/class/dmi/id/product_name");
    return model.empty() ? "PC" : model;
}

std::string System::OperatingSystem() {
    std::unique_ptr<gchar, decltype(&g_free)> name(g_get_os_info(G_OS_INFO_KEY_PRETTY_NAME), g_free);
    utsname kernel{};
    uname(&kernel);
    return name ? name.get() : std::string(kernel.sysname) + " " + kernel.release;
}

std::string System::DeviceId() {
    // The machine's own number must stay secret, so only a digest of it is used: the number can't be worked out from
    // that.
    if (auto machine = FirstLine("/etc/machine-id"); !machine.empty())
        return HmacSha256(machine, "lumora device").substr(0, 32);
    auto& store = KeyValueStore::Get();
    if (!store.Has("DeviceId")) store.SetText("DeviceId", Replace(NewUuid(), "-", ""));
    return store.GetText("DeviceId").value_or("");
}

std::string System::Language() {
    // "de_AT.UTF-8" is "de-AT"; "C" and "POSIX" name no language.
    std::string_view name = g_get_language_names()[0];
    name = name.substr(0, name.find_first_of(".@"));
    return name.size() < 2 || name == "POSIX" ? "en" : Replace(std::string(name), "_", "-");
}

std::optional<int64_t> System::FreeMegabytes(const Path& path) {
    std::error_code problem;
    Path folder = std::filesystem::absolute(path, problem);
    while (folder.has_relative_path() && !std::filesystem::exists(folder, problem)) folder = folder.parent_path();
    auto space = std::filesystem::space(folder, problem);
    if (problem) return {};
    return int64_t(space.available / (1024 * 1024));
}

bool System::OpenOutside(const std::string& address) {
    // Written as a full address, the file can't be taken for an option of the program that opens it.
    GFile* target = g_file_new_for_commandline_arg(address.c_str());
    std::unique_ptr<gchar, decltype(&g_free)> full(g_file_get_uri(target), g_free);
    g_object_unref(target);
    const gchar* command[] = {"xdg-open", full.get(), nullptr};
    GError* problem = nullptr;
    auto flags = GSpawnFlags(G_SPAWN_SEARCH_PATH | G_SPAWN_STDOUT_TO_DEV_NULL | G_SPAWN_STDERR_TO_DEV_NULL);
    if (g_spawn_async(nullptr, const_cast<gchar**>(command), nullptr, flags, nullptr, nullptr, nullptr, &problem))
        return true;
    Log::Info("[System.OpenOutside] {}", problem->message);
    g_error_free(problem);
    return false;
}

void System::KeepFreedMemory() {
    mallopt(M_ARENA_MAX, 1);
    mallopt(M_MMAP_THRESHOLD, 32 << 20);
    mallopt(M_TRIM_THRESHOLD, 128 << 20);
}

size_t System::MemoryInUse() {
    static const int file = open("/proc/self/statm", O_RDONLY | O_CLOEXEC);
    // The file counts in pages: first the reserved memory, then the memory in use.
    char text[64] = {};
    if (pread(file, text, sizeof text - 1, 0) <= 0) return 0;
    const char* held = std::strchr(text, ' ');
    return held ? std::strtoull(held, nullptr, 10) * size_t(sysconf(_SC_PAGESIZE)) : 0;
}

void System::ReleaseFreedMemory() { malloc_trim(0); }

} // namespace lumora
