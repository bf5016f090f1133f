#include "foundation/storage/FolderDialog.h"

#include "engine/base/Texts.h"
#include "engine/scene/Object.h"

#include <fcntl.h>
#include <signal.h>
#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

namespace lumora {

bool FolderDialog::Open(const std::string& title, const std::string& start, Chosen chosen) {
    auto& dialog = Object::Create("FolderDialog").Add<FolderDialog>();
    dialog.chosen = std::move(chosen);
    if (dialog.Run({"zenity", "--file-selection", "--directory", "--title=" + title, "--filename=" + start}) ||
        dialog.Run({"kdialog", "--title", title, "--getexistingdirectory", start}))
        return true;
    dialog.GetObject().Destroy();
    return false;
}

bool FolderDialog::Run(std::vector<std::string> command) {
    int ends[2];
    if (pipe2(ends, O_CLOEXEC | O_NONBLOCK) != 0) return false;
    std::vector<char*> arguments;
    for (auto& part : command) arguments.push_back(part.data());
    arguments.push_back(nullptr);
    posix_spawn_file_actions_t actions;
    posix_spawn_file_actions_init(&actions);
    posix_spawn_file_actions_adddup2(&actions, ends[1], STDOUT_FILENO);
    bool started = posix_spawnp(&process, arguments[0], &actions, nullptr, arguments.data(), environ) == 0;
    posix_spawn_file_actions_destroy(&actions);
    close(ends[1]);
    if (started)
        output = ends[0];
    else
        close(ends[0]);
    return started;
}

void FolderDialog::Update() {
    char part[1000];
    ssize_t length = read(output, part, sizeof part);
    if (length > 0) answer.append(part, static_cast<size_t>(length));
    if (length != 0) return; // the window's process closes its end of the pipe when it ends
    GetObject().Destroy();
    if (std::string folder(Trim(answer)); !folder.empty()) chosen(folder);
}

void FolderDialog::OnDestroy() {
    if (output < 0) return;
    close(output);
    kill(process, SIGTERM); // the program ends before the user has chosen
    waitpid(process, nullptr, 0);
}

} // namespace lumora
