/*
 * Runs a Chromium-like browser as a child process and exchanges JSON messages with it, each ended
 * by a zero byte, over one socket pair. A thread per browser runs Live, which makes a profile
 * folder, spawns the browser, reads until the connection ends, then kills the process group and
 * deletes the folder. Messages pass from that thread to the caller of Receive through an inbox
 * under a mutex, and a full inbox makes the reader wait. Sending needs no thread: what the socket
 * won't take yet stays queued for the next Send or Receive.
 */
#include "engine/web/BrowserProcess.h"

#include "engine/base/Log.h"
#include "engine/base/Texts.h"

#include <csignal>
#include <fcntl.h>
#include <poll.h>
#include <spawn.h>
#include <sys/socket.h>
#include <sys/wait.h>
#include <unistd.h>

namespace lumora {

namespace {

// An unfinished message that reaches 64 MiB ends Listen, and with it the browser.
constexpr size_t mostWaitingMessages = 256, longestMessage = 64 << 20;

std::string SearchPath() {
    const char* path = std::getenv("PATH");
    return path ? path : "";
}

/// A folder such as "1234-0", for the first browser of the player with process number 1234. Folders of players that
/// were killed are deleted.
Path MakeProfile() {
    // Atomic because each browser makes its profile on its own thread.
    static std::atomic<int> count = 0;
    Path all = Folders::Cache() / "browser", profile = all / fmt::format("{}-{}", getpid(), count++);
    std::error_code ignored;
    for (auto& other : std::filesystem::directory_iterator(all, ignored))
        if (auto owner = ReadInteger(Split(other.path().filename().string(), "-").front()))
            if (*owner > 0 && kill(*owner, 0) != 0 && errno == ESRCH) std::filesystem::remove_all(other, ignored);
    // The browser hands links such as "mailto:" to the desktop's openers. These come first on its path, and do nothing.
    std::filesystem::create_directories(profile / "bin", ignored);
    std::filesystem::permissions(profile, std::filesystem::perms::owner_all, ignored);
    for (const char* opener : {"xdg-open", "xdg-email"})
        std::filesystem::create_symlink("/bin/false", profile / "bin" / opener, ignored);
    return profile;
}

std::vector<std::string> EnvironmentFor(const Path& profile) {
    std::vector<std::string> variables{fmt::format("PATH={}:{}", (profile / "bin").string(), SearchPath()),
                                       "CHROME_CONFIG_HOME=" + profile.string()};
    for (char** variable = environ; *variable; variable++)
        if (std::string_view text = *variable; !text.starts_with("PATH=") && !text.starts_with("CHROME_CONFIG_HOME="))
            variables.emplace_back(text);
    return variables;
}

// The pointers lead into `texts`, which must outlive them unchanged. The null at the end is what
// posix_spawn stops at.
std::vector<char*> AsArguments(std::vector<std::string>& texts) {
    std::vector<char*> pointers;
    for (auto& text : texts) pointers.push_back(text.data());
    pointers.push_back(nullptr);
    return pointers;
}

/// A page's texts may hold half a letter, as when a title was cut within an emoji. Our JSON reader refuses those.
std::string WithoutSurrogates(std::string text) {
    for (size_t at = 0; (at = text.find('\\', at)) != text.npos && at + 6 <= text.size(); at += 2)
        if (text.compare(at, 3, "\\ud") == 0 && text[at + 3] >= '8') text.replace(at + 2, 4, "fffd");
    return text;
}

/// Starts the browser, which reads from descriptor 3, writes to 4, and leads a process group of its own. Returns 0 when
/// it did not start.
pid_t Spawn(std::vector<std::string> words, std::vector<std::string> environment, int pipe) {
    posix_spawn_file_actions_t files;
    posix_spawn_file_actions_init(&files);
    for (int number : {3, 4}) posix_spawn_file_actions_adddup2(&files, pipe, number);
    for (int number : {0, 1, 2}) posix_spawn_file_actions_addopen(&files, number, "/dev/null", O_RDWR, 0);
    posix_spawn_file_actions_addclosefrom_np(&files, 5);
    posix_spawnattr_t attributes;
    posix_spawnattr_init(&attributes);
    // With no group given, the child's own number becomes that of its group, which lets Live kill
    // the helpers by `-id`.
    posix_spawnattr_setflags(&attributes, POSIX_SPAWN_SETPGROUP);
    pid_t id = 0;
    int error = posix_spawn(&id, words.front().c_str(), &files, &attributes, AsArguments(words).data(),
                            AsArguments(environment).data());
    posix_spawnattr_destroy(&attributes);
    posix_spawn_file_actions_destroy(&files);
    if (error) Log::Info("[Browser] {} does not start: {}", words.front(), std::generic_category().message(error));
    return error ? 0 : id;
}

} // namespace

Path BrowserProcess::FindProgram() {
    // Tools/setup looks for the same program names.
    for (const char* name : {"chromium", "chromium-browser", "google-chrome", "google-chrome-stable"})
        for (auto& folder : Split(SearchPath(), ":"))
            if (Path program = Path(folder) / name; program.is_absolute() && access(program.c_str(), X_OK) == 0)
                return program;
    return {};
}

BrowserProcess::BrowserProcess(Path program, std::vector<std::string> switches) {
    int ends[2];
    if (socketpair(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0, ends) != 0) {
        // Without a thread nobody else would set these. The destructor then has nothing to join or
        // close.
        silent = gone = true;
        return;
    }
    socket = ends[0];
    thread = std::thread(&BrowserProcess::Live, this, std::move(program), std::move(switches), ends[1]);
}

BrowserProcess::~BrowserProcess() {
    if (!thread.joinable()) return;
    {
        std::lock_guard lock(mutex);
        closing = true;
    }
    // The reader may be waiting in Take for room, where shutting the socket down can't wake it.
    // The socket is closed only after the join, since Listen still uses its number.
    roomMade.notify_one();
    shutdown(socket, SHUT_RDWR);
    thread.join();
    close(socket);
}

void BrowserProcess::Kill() {
    // Set before the shutdown, so that Live, once woken by it, skips its three seconds of
    // patience.
    killed = true;
    shutdown(socket, SHUT_RDWR);
    std::lock_guard lock(mutex);
    closing = true;
    roomMade.notify_one();
}

void BrowserProcess::Send(const Json& message) {
    unsent += WriteJson(message) + '\0';
    Flush();
}

void BrowserProcess::Flush() {
    if (unsent.empty()) return;
    // Never blocks, and a closed far end gives an error instead of a SIGPIPE that would end the
    // player. If 10 of 25 bytes go out, the other 15 stay in front for next time; on an error all
    // stay.
    ssize_t sent = send(socket, unsent.data(), unsent.size(), MSG_DONTWAIT | MSG_NOSIGNAL);
    if (sent > 0) unsent.erase(0, size_t(sent));
}

std::deque<Json> BrowserProcess::Receive() {
    Flush();
    std::lock_guard lock(mutex);
    roomMade.notify_one();
    return std::exchange(inbox, {});
}

// On the thread that reads the pipe.

void BrowserProcess::Live(const Path& program, std::vector<std::string> switches, int farEnd) {
    Path profile = MakeProfile();
    switches.insert(switches.begin(),
                    {program.string(), "--remote-debugging-pipe", "--user-data-dir=" + profile.string()});
    id = Spawn(std::move(switches), EnvironmentFor(profile), farEnd);
    // Once our copy is closed, the far end is held by the browser's side alone, so its closing can
    // reach Listen as an end of file.
    close(farEnd);
    if (id) Listen();
    silent = true;
    if (id) {
        using namespace std::chrono_literals;
        // Gives the browser time to end by itself. HasEnded leaves it unreaped, so `id` can't pass
        // to a stranger before the group is killed.
        for (auto left = 3000ms; left > 0ms && !killed && !HasEnded(); left -= 10ms) std::this_thread::sleep_for(10ms);
        kill(-id, SIGKILL);
        waitpid(id, nullptr, 0);
    }
    std::error_code ignored;
    std::filesystem::remove_all(profile, ignored);
    gone = true;
}

/// A process keeps its number until it is waited for.
bool BrowserProcess::HasEnded() const {
    siginfo_t ended{};
    // While the browser runs, waitid succeeds and leaves `si_pid` at zero. A failure counts as
    // ended.
    return waitid(P_PID, id_t(id), &ended, WEXITED | WNOHANG | WNOWAIT) != 0 || ended.si_pid != 0;
}

void BrowserProcess::Listen() {
    std::string text;
    std::vector<char> piece(256 << 10);
    while (text.size() < longestMessage) {
        // The browser's helper processes may hold the pipe open after its death.
        pollfd waiting{socket, POLLIN, 0};
        if (poll(&waiting, 1, 500) <= 0) {
            if (HasEnded()) return;
            continue;
        }
        ssize_t count = read(socket, piece.data(), piece.size());
        if (count <= 0) return;
        std::string_view rest(piece.data(), size_t(count));
        // A piece may hold several messages or part of one: "ab", zero, "cd" hands over "ab" and
        // keeps "cd" as the start of the next.
        for (size_t end; (end = rest.find('\0')) != rest.npos; rest.remove_prefix(end + 1)) {
            Take(text.append(rest.substr(0, end)));
            text.clear();
        }
        text += rest;
    }
}

void BrowserProcess::Take(std::string_view text) {
    // Pages can log without end, so these are dropped before the cost of parsing or a place in the
    // inbox.
    if (text.starts_with(R"({"method":"Runtime.consoleAPICalled")")) return;
    auto message = ParseJson(text);
    if (!message) message = ParseJson(WithoutSurrogates(std::string(text)));
    std::unique_lock lock(mutex);
    // While the inbox is full nothing more is read, so the socket fills up and holds the browser
    // back. `closing` ends the wait, and the message is then dropped.
    roomMade.wait(lock, [this] { return closing || inbox.size() < mostWaitingMessages; });
    if (message && !closing) inbox.push_back(std::move(*message));
}

} // namespace lumora
