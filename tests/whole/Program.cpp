/*
 * Runs a program and, on request, a weston desktop as child processes, and drives them through
 * signals, files and simulated input. Start builds one command line from the test's folder, screen
 * and environment; output and report are read back from that folder. The waiting methods rest on
 * WaitUntil, which polls a condition while Running says that the program is there, and Running
 * also collects exit status and memory use. A process id of 0 stands for "no process".
 */
#include "whole/Program.h"

#include "engine/base/Texts.h"
#include "support/TestPaths.h"

#include <fcntl.h>
#include <spawn.h>
#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

#include <csignal>
#include <thread>

namespace lumora {

namespace {

constexpr std::chrono::minutes longestWait{8};

int Spawn(std::vector<std::string> words, const Path& output) {
    std::vector<char*> pointers;
    for (auto& word : words) pointers.push_back(word.data());
    pointers.push_back(nullptr);
    posix_spawn_file_actions_t files;
    posix_spawn_file_actions_init(&files);
    posix_spawn_file_actions_addopen(&files, STDOUT_FILENO, output.c_str(), O_WRONLY | O_CREAT | O_TRUNC, 0600);
    posix_spawn_file_actions_adddup2(&files, STDOUT_FILENO, STDERR_FILENO);
    pid_t process = 0;
    int failure = posix_spawnp(&process, pointers[0], &files, nullptr, pointers.data(), environ);
    posix_spawn_file_actions_destroy(&files);
    if (failure) throw std::runtime_error(words[0] + " can not be started");
    return process;
}

// Without the first check, kill would take process 0 as the test's own process group. waitpid
// blocks until the child has really ended, so nothing of it still runs when the caller goes on.
void Stop(int process, int signal) {
    if (process && kill(process, signal) == 0) waitpid(process, nullptr, 0);
}

} // namespace

Program::~Program() {
    Stop(process, SIGKILL);
    CloseDesktop();
}

void Program::OpenDesktop(int scale, const std::string& keyboard, const std::string& shell) {
    constexpr int width = 1280, height = 720;
    OpenScreen(width, height);
    // Sockets have short paths, and are for their owner only.
    std::string place = folder / "desktop", display = "DISPLAY=" + screen->Name(), sockets = "XDG_RUNTIME_DIR=" + place;
    std::filesystem::create_directory(place);
    std::filesystem::permissions(place, std::filesystem::perms::owner_all);
    if (std::system(fmt::format("{} setxkbmap {}", display, keyboard).c_str()) != 0)
        throw std::runtime_error("there is no keyboard " + keyboard);
    // weston is itself a window on the X screen. Its size is given before scaling: at scale 2 it
    // is told 640 by 360, which covers the 1280 by 720 pixels again.
    desktop = Spawn({"setpriv", "--pdeathsig", "TERM", "env", display, sockets, "weston", "--no-config",
                     "--backend=x11-backend.so", "--use-pixman", fmt::format("--shell={}-shell.so", shell),
                     "--xwayland", "--idle-time=0", "--socket=wayland", fmt::format("--width={}", width / scale),
                     fmt::format("--height={}", height / scale), fmt::format("--scale={}", scale)},
                    folder / "desktop/said");
    std::string said, announced = "listening on display ";
    while (said.find(announced) == said.npos || !std::filesystem::exists(folder / "desktop/wayland")) {
        // waitpid gives 0 as long as the desktop runs. Otherwise the child is already collected,
        // and `desktop = 0`, passed as an argument that the text does not use, keeps the
        // destructor from signalling an id that may belong to another process by then.
        if (waitpid(desktop, nullptr, WNOHANG) != 0)
            throw std::runtime_error(fmt::format("the desktop has ended:\n{}", said, desktop = 0));
        std::this_thread::sleep_for(std::chrono::milliseconds(20));
        said = ReadFile(folder / "desktop/said").value_or("");
    }
    std::string number = Split(said.substr(said.find(announced) + announced.size()), "\n").front();
    // The window library's Wayland driver leaks what it knows of the screens.
    environment.insert(environment.end(),
                       {sockets, "WAYLAND_DISPLAY=wayland", "DISPLAY=" + number, "ASAN_OPTIONS=detect_leaks=0"});
}

void Program::CloseDesktop() { Stop(std::exchange(desktop, 0), SIGTERM); }

void Program::AddEdition(const std::string& name, const std::string& text) {
    // The program looks for editions next to its own file, so install it into the test's folder.
    if (Path editions = folder / "assets/editions"; !std::filesystem::exists(editions)) {
        std::filesystem::create_directories(editions);
        for (auto& entry : std::filesystem::directory_iterator(TestPaths::assets))
            if (entry.path().filename() != "editions")
                std::filesystem::create_symlink(entry, folder / "assets" / entry.path().filename());
        std::filesystem::create_symlink(Path(TestPaths::assets) / "editions/lumora", editions / "lumora");
        std::filesystem::copy_file(LUMORA_PROGRAM, program = folder / "lumora");
    }
    WriteFile(folder / "assets/editions" / name / "edition.json", text);
}

void Program::Start(std::vector<std::string> words) {
    std::string home = folder.Get().string();
    // The program ends with the test, even if the test is killed.
    std::vector<std::string> command = {"setpriv", "--pdeathsig", "KILL", "env", "-C", home};
    for (auto* name : {"DISPLAY", "WAYLAND_DISPLAY", "DBUS_SESSION_BUS_ADDRESS", "XDG_CACHE_HOME"})
        command.insert(command.end(), {"-u", name});
    command.insert(command.end(), {"HOME=" + home, "XDG_DATA_HOME=" + home + "/data",
                                   "XDG_CONFIG_HOME=" + home + "/config", "SDL_AUDIODRIVER=dummy", "LANGUAGE=en"});
    // Tests must not use the developer's real headset.
    command.push_back("XR_RUNTIME_JSON=" + runtime.string());
    if (screen) command.push_back("DISPLAY=" + screen->Name());
    // Of two assignments to one name, env keeps the later. So the DISPLAY that OpenDesktop adds
    // replaces that of the outer screen, and a test can replace SDL_AUDIODRIVER.
    command.insert(command.end(), environment.begin(), environment.end());
    command.push_back(program.string());
    if (!networking) command.insert(command.end(), {"--set", "AppSettings.allowNetworking=false"});
    command.insert(command.end(), words.begin(), words.end());
    eventsSeen = 0;
    // setpriv and env each replace themselves with the next command, so this id becomes the
    // program's own and signals reach it directly. An earlier run must have ended before, as its
    // id is overwritten here.
    process = Spawn(std::move(command), folder / "said");
}

bool Program::Running() {
    // wait4 with process 0 would collect some other child, such as the desktop, hence the check
    // before it. The exit can be collected once only, so `status` keeps it for Wait. Linux counts
    // ru_maxrss in KiB: 2048 becomes 2097152 bytes.
    if (rusage used; process && wait4(process, &status, WNOHANG, &used) == process) {
        process = 0;
        peakMemory = size_t(used.ru_maxrss) * 1024;
    }
    return process != 0;
}

int Program::Wait() {
    WaitUntil([] { return false; });
    // An exit with code 3 gives 3. A death by signal gives -1, and so does a program that still
    // runs when WaitUntil reaches its limit.
    return !Running() && WIFEXITED(status) ? WEXITSTATUS(status) : -1;
}

int Program::Complete(std::vector<std::string> words) {
    Start(std::move(words));
    return Wait();
}

void Program::Kill() { Stop(std::exchange(process, 0), SIGKILL); }

int Program::End() {
    if (Running()) kill(process, SIGTERM);
    return Wait();
}

std::string Program::Said() const { return std::string(Trim(ReadFile(folder / "said").value_or(""))); }

std::vector<Json> Program::Events(const Path& report) const {
    std::vector<Json> events;
    // The report is read anew at each call, perhaps while the program writes to it. A last line
    // that is not yet valid JSON is left out and appears in a later call.
    for (auto& line : Split(ReadFile(folder / report).value_or(""), "\n"))
        if (auto event = ParseJson(line)) events.push_back(std::move(*event));
    return events;
}

bool Program::WaitFor(const std::string& name, const Json& values) {
    auto fits = [&](const Json& event) {
        for (auto& [key, value] : values.items())
            if (!event.contains(key) || event[key] != value) return false;
        return event["event"] == name;
    };
    // Events that do not fit are passed over for good, so waits must follow the order of the
    // report. After "node", "answered", a wait for "answered" sets eventsSeen to 2, and a wait for
    // "node" then needs a new one.
    return WaitUntil([&] {
        for (auto events = Events(); eventsSeen < events.size();)
            if (fits(events[eventsSeen++])) return true;
        return false;
    });
}

bool Program::WaitUntil(const std::function<bool()>& condition) {
    auto limit = std::chrono::steady_clock::now() + longestWait;
    while (Running() && std::chrono::steady_clock::now() < limit) {
        if (condition()) return true;
        std::this_thread::sleep_for(std::chrono::milliseconds(20));
    }
    // The last check counts what happened during the final sleep or just before the program ended.
    // It also lets a test look for events after the program has ended.
    return condition();
}

bool Program::Act(const std::string& words) const {
    return std::system(fmt::format("DISPLAY={} xdotool {}", screen->Name(), words).c_str()) == 0;
}

bool Program::Click(glm::ivec2 place) const {
    return Act(fmt::format("mousemove {} {} sleep 0.5 click 1 sleep 0.5", place.x, place.y));
}

bool Program::Press(glm::ivec2 place, glm::ivec2 aside) {
    constexpr glm::ivec3 lit{255, 203, 71};
    return Act(fmt::format("mousemove {} {}", place.x, place.y)) && Shows(place + aside, lit) && Act("click 1");
}

bool Program::Shows(glm::ivec2 place, glm::ivec3 colour) {
    // The distance is taken over the three channels together: 10 off in one channel still fits,
    // but 10 off in two gives about 14.1 and does not.
    return WaitUntil([&] { return glm::distance(glm::vec3(Pixel(place.x, place.y)), glm::vec3(colour)) < 12; });
}

} // namespace lumora
