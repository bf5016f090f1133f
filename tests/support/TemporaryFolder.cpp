/*
 * Makes a uniquely named folder in the system's temporary directory and removes it with its
 * content when the object ends. Before a process makes its first one, it clears away folders whose
 * owning process no longer exists. The process number in the folder's name links the two steps.
 */
#include "support/TemporaryFolder.h"

#include "engine/base/Texts.h"

#include <fmt/format.h>
#include <unistd.h>

#include <cerrno>
#include <csignal>
#include <cstdlib>
#include <mutex>
#include <stdexcept>

namespace lumora {

/// The folder's name is this prefix and the number of the test's process.
static constexpr std::string_view folderPrefix = "lumora-test-";

static void ClearAwayThoseOfKilledTests(const Path& all) {
    std::error_code ignored;
    // From "lumora-test-1234-Ab12Cd" the owner is 1234. Signal 0 only asks whether that process
    // exists. Another error than ESRCH, such as a missing permission, means that it does, so its
    // folder stays.
    for (auto& entry : std::filesystem::directory_iterator(all, ignored))
        if (std::string name = entry.path().filename().string(); name.starts_with(folderPrefix))
            if (auto owner = ReadInteger(Split(name.substr(folderPrefix.size()), "-").front()))
                if (*owner > 0 && kill(*owner, 0) != 0 && errno == ESRCH) std::filesystem::remove_all(entry, ignored);
}

TemporaryFolder::TemporaryFolder() {
    Path all = std::filesystem::temp_directory_path();
    static std::once_flag cleared;
    std::call_once(cleared, ClearAwayThoseOfKilledTests, all);
    std::string name = (all / fmt::format("{}{}-XXXXXX", folderPrefix, getpid())).string();
    if (!mkdtemp(name.data())) throw std::runtime_error("no temporary folder");
    path = name;
}

TemporaryFolder::~TemporaryFolder() {
    std::error_code ignored;
    std::filesystem::remove_all(path, ignored);
}

} // namespace lumora
