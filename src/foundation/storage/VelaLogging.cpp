/*
 * Writes time-stamped lines to a log file that is separate from the program's own log. A line
 * passes the level check in Write and then goes to the file, or to a buffer while no file is open;
 * Awake moves the buffer into the header of the new file. The flag and the level are atomic, so
 * the check needs no lock, whereas file and buffer are touched only under the mutex. OnDestroy
 * puts this shared state back to its start.
 */
#include "foundation/storage/VelaLogging.h"

#include "engine/base/Log.h"
#include "engine/scene/Object.h"
#include "foundation/edition/Customization.h"
#include "foundation/edition/LumoraConfig.h"
#include "foundation/preferences/Preferences.h"
#include "foundation/storage/LogFile.h"
#include "foundation/values/TimeTexts.h"

#include <atomic>
#include <memory>
#include <mutex>
#include <vector>

namespace lumora {

namespace {

/// Lines that were written before the file is open.
constexpr size_t mostBuffered = 200;

std::atomic<bool> velaLogStands = false;
std::atomic<VelaLogging::VelaLogLevel> velaLevel = VelaLogging::VelaLogLevel::Message;
std::mutex velaLogMutex;
std::unique_ptr<LogFile> velaLog;
std::vector<std::string> bufferedEntries;

std::string WithSpeaker(std::string_view message, std::string_view className, std::string_view methodName) {
    if (className.empty()) return std::string(message);
    return fmt::format("[{}{}{}] {}", className, methodName.empty() ? "" : " ", methodName, message);
}

} // namespace

void VelaLogging::Log(std::string_view message, std::string_view className, std::string_view methodName) {
    Write(VelaLogLevel::Message, "MSG", message, className, methodName);
}

void VelaLogging::Warning(std::string_view message, std::string_view className, std::string_view methodName) {
    Write(VelaLogLevel::Warning, "WRN", message, className, methodName);
}

void VelaLogging::Error(std::string_view message, std::string_view className, std::string_view methodName) {
    // Comes without any check of flag or level, so an error reaches the program's log even while
    // no component stands.
    lumora::Log::Write(LogType::Error, WithSpeaker(message, className, methodName));
    Write(VelaLogLevel::Error, "ERR", message, className, methodName);
}

void VelaLogging::Write(VelaLogLevel needed, const char* tag, std::string_view message, std::string_view className,
                        std::string_view methodName) {
    // Levels rise from Error over Message to Warning. At Message an error passes (1 >= 0) and a
    // warning does not (1 >= 2). The test precedes the formatting, which a refused line thus never
    // costs.
    if (velaLogStands && velaLevel >= needed)
        WriteToFile(fmt::format("[{}] [{}] {}", TimeWithMilliseconds("%H:%M:%S"), tag,
                                WithSpeaker(message, className, methodName)));
}

void VelaLogging::WriteToFile(const std::string& line) {
    std::lock_guard lock(velaLogMutex);
    // Without a file the first 200 lines are kept and later ones dropped, so the buffer cannot
    // grow without end.
    if (velaLog)
        velaLog->Add(line, true);
    else if (bufferedEntries.size() < mostBuffered)
        bufferedEntries.push_back(line);
}

void VelaLogging::Awake() {
    if (!Claim(*this)) return;
    // Set before the file is opened, so that lines from other threads are buffered from here on.
    velaLogStands = true;
    if (!Customization::Get().appSettings.allowVelaStreaming) return GetObject().SetActive(false);
    bool broadcasts = LumoraConfig::Get().viewerMode == ViewerMode::Player;
    std::string header = fmt::format("\n=== Vela Log Session ===\nRole: {}\nTime: {}\n===\n",
                                     broadcasts ? "Broadcaster (Server / VR Headset)" : "Receiver (Client / Tablet)",
                                     TimeWithMilliseconds("%Y-%m-%d %H:%M:%S"));
    {
        // Emptying the buffer and setting the file must happen under one lock. A line written
        // between them would land in the emptied buffer and miss the file.
        std::lock_guard lock(velaLogMutex);
        for (auto& line : std::exchange(bufferedEntries, {})) header += line + "\n";
        Path file = Folders::Data() / (broadcasts ? "VelaLog-broadcaster.log" : "VelaLog-receiver.log");
        velaLog = std::make_unique<LogFile>(file, header);
    }
    // Stays outside the locked block: the handler logs a line and so takes the mutex, which is not
    // recursive.
    preferences.debugLogging.Follow(*this, OnDebugLoggingChanged);
}

void VelaLogging::OnDebugLoggingChanged(bool all) {
    // The new level is set first, so the line below is already judged by it; as a message it
    // passes at either level.
    velaLevel = all ? VelaLogLevel::Warning : VelaLogLevel::Message;
    Log(fmt::format("Log level set to {} based on preference change", all ? "Warning" : "Message"), "VelaLogging",
        "OnDebugLoggingChanged");
}

void VelaLogging::WriteBanner(const char* banner) {
    // Goes past the level check, so banners do not depend on the preference.
    WriteToFile(fmt::format("[{}] {}", TimeWithMilliseconds("%H:%M:%S"), banner));
    lumora::Log::Warning("{}", banner);
}

void VelaLogging::OnPause(bool paused) {
    WriteBanner(paused ? "=== APPLICATION PAUSED ===" : "=== APPLICATION RESUMED ===");
}

void VelaLogging::OnQuit() { WriteBanner("=== APPLICATION QUITTING ==="); }

void VelaLogging::OnDestroy() {
    // An instance that is not the current one must leave the log of the current one open.
    if (Instance() && Instance() != this) return;
    // Declared before the lock, so it is destroyed after it: the file closes when the mutex is
    // already free.
    std::unique_ptr<LogFile> ended;
    std::lock_guard lock(velaLogMutex);
    ended.swap(velaLog);
    bufferedEntries.clear();
    velaLogStands = false;
    velaLevel = VelaLogLevel::Message;
}

} // namespace lumora
