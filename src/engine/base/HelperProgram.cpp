/*
 * Runs one helper process at a time, with nothing of the player's but the files it is given. Start
 * launches it, HasEnded polls for its end, and Kill forces that. `process` is above zero from a
 * successful start until the process has been reaped.
 */
#include "engine/base/HelperProgram.h"

#include "engine/base/Files.h"

#include <csignal>
#include <fcntl.h>
#include <spawn.h>
#include <sys/wait.h>
#include <system_error>
#include <unistd.h>

namespace lumora {

/// Helper programs lie in the install prefix, or in the build folder when the player runs from there.
static std::string PathOfHelper(std::string_view name) {
    std::error_code ignored;
    Path own = std::filesystem::read_symlink("/proc/self/exe", ignored);
    // A player at /usr/bin looks in /usr/libexec.
    Path installed = own.parent_path().parent_path() / "libexec" / name;
    return std::filesystem::exists(installed, ignored) ? installed : Path(LUMORA_HELPERS) / name;
}

void HelperProgram::Start(std::string_view name, int input, int output) {
    Kill();
    std::string program = PathOfHelper(name);
    posix_spawn_file_actions_t actions;
    posix_spawn_file_actions_init(&actions);
    posix_spawn_file_actions_adddup2(&actions, input, STDIN_FILENO);
    if (output >= 0)
        posix_spawn_file_actions_adddup2(&actions, output, STDOUT_FILENO);
    else
        posix_spawn_file_actions_addopen(&actions, STDOUT_FILENO, "/dev/null", O_WRONLY, 0);
    posix_spawn_file_actions_addopen(&actions, STDERR_FILENO, "/dev/null", O_WRONLY, 0);
    // Handles without close-on-exec would otherwise stay open in the helper.
    posix_spawn_file_actions_addclosefrom_np(&actions, STDERR_FILENO + 1);
    char *arguments[] = {program.data(), nullptr}, *noEnvironment[] = {nullptr};
    int failure = posix_spawn(&process, program.c_str(), &actions, nullptr, arguments, noEnvironment);
    posix_spawn_file_actions_destroy(&actions);
    // posix_spawn returns its error number and does not report it through errno.
    if (!failure) return;
    process = 0;
    throw std::system_error(failure, std::generic_category(), program);
}

bool HelperProgram::HasEnded(int& signal) {
    int status = 0;
    // With WNOHANG, waitpid returns 0 while the helper still runs.
    if (process <= 0 || waitpid(process, &status, WNOHANG) != process) return false;
    // Once reaped, the number may go to a foreign process, which a later Kill must not hit.
    process = 0;
    signal = WIFSIGNALED(status) ? WTERMSIG(status) : 0;
    return true;
}

void HelperProgram::Kill(bool wait) {
    if (process <= 0) return;
    kill(process, SIGKILL);
    // `process` stays set here, so that HasEnded can still reap the helper; until then it remains
    // as a zombie.
    if (!wait) return;
    waitpid(process, nullptr, 0);
    process = 0;
}

} // namespace lumora
