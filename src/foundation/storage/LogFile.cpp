#include "foundation/storage/LogFile.h"

#include "engine/base/Log.h"
#include "engine/base/Texts.h"
#include "engine/base/Workers.h"
#include "foundation/ports/Dialogs.h"

#include <cerrno>
#include <cstdio>
#include <cstring>
#include <memory>

namespace lumora {

LogFile::LogFile(Path path, std::string header) : file(std::move(path)), waiting(std::move(header)), urgent(true) {
    thread = std::thread([this] { Run(); });
}

LogFile::~LogFile() {
    {
        std::lock_guard lock(mutex);
        ending = true;
    }
    wake.notify_one();
    thread.join();
}

void LogFile::Add(std::string_view line, bool soon) {
    {
        std::lock_guard lock(mutex);
        if (closed) return;
        waiting.append(line) += '\n';
        urgent |= soon;
    }
    if (soon) wake.notify_one();
}

void LogFile::Run() {
    std::unique_ptr<std::FILE, int (*)(std::FILE*)> out(std::fopen(file.c_str(), "wb"), std::fclose);
    if (!out) {
        std::string reason = std::strerror(errno);
        Close();
        Log::Error("[FileLog] Could not write to log file: {}: {}", file.string(), reason);
        return;
    }
    std::unique_lock lock(mutex);
    while (!ending || !waiting.empty()) {
        wake.wait_for(lock, std::chrono::seconds(1), [&] { return urgent || ending; });
        urgent = false;
        std::string text = std::exchange(waiting, {});
        lock.unlock();
        if (!Write(out.get(), text)) return;
        lock.lock();
    }
}

bool LogFile::Write(std::FILE* out, const std::string& text) {
    if (std::fwrite(text.data(), 1, text.size(), out) == text.size() && std::fflush(out) == 0) return true;
    std::string reason = std::strerror(errno);
    Close(); // before anybody logs that it failed
    std::string lastLine = Split(Trim(text), "\n").back();
    auto message = fmt::format("Could not write to log file: {}\nMessage: {}\n{}", file.string(), lastLine, reason);
    PostToMain([message] { Dialogs::Get().ShowError(message, "Log error", 0, {}, {}, "red"); });
    return false;
}

void LogFile::Close() {
    std::lock_guard lock(mutex);
    closed = true;
    waiting.clear();
}

} // namespace lumora
