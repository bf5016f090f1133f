#include "foundation/storage/LogFile.h"

#include "engine/base/Log.h"
#include "engine/base/Texts.h"
#include "engine/base/Workers.h"
#include "foundation/ports/Dialogs.h"

#include <sys/file.h>

#include <cerrno>
#include <cstdio>
#include <cstring>
#include <memory>

namespace lumora {

static constexpr size_t largestLog = 8 << 20;

/// Opens an empty file for this run alone. When another player writes to it, "log-2.txt" and so on are tried.
static std::FILE* OpenOwn(Path& file) {
    constexpr int mostPlayers = 100;
    const Path wanted = file;
    for (int player = 2; player <= mostPlayers; player++) {
        std::FILE* out = std::fopen(file.c_str(), "abe");
        if (!out) return nullptr;
        if (flock(fileno(out), LOCK_EX | LOCK_NB) == 0 || errno != EWOULDBLOCK) {
            std::error_code noPlainFile;
            std::filesystem::resize_file(file, 0, noPlainFile);
            return out;
        }
        std::fclose(out);
        file.replace_filename(fmt::format("{}-{}{}", wanted.stem().string(), player, wanted.extension().string()));
    }
    return nullptr;
}

LogFile::LogFile(Path path, std::string first)
    : file(std::move(path)), header(std::move(first)), waiting(header), urgent(true) {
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
        // More than that in a second can only be an endless complaint.
        if (closed || waiting.size() > 2 * largestLog) return;
        waiting.append(line) += '\n';
        urgent |= soon;
    }
    if (soon) wake.notify_one();
}

void LogFile::Run() {
    std::unique_ptr<std::FILE, int (*)(std::FILE*)> out(OpenOwn(file), std::fclose);
    if (!out) {
        std::string reason = std::strerror(errno);
        Close();
        Log::Error("[FileLog] Could not write to log file: {}: {}", file.string(), reason);
        return;
    }
    size_t size = 0;
    std::unique_lock lock(mutex);
    while (!ending || !waiting.empty()) {
        wake.wait_for(lock, std::chrono::seconds(1), [&] { return urgent || ending; });
        urgent = false;
        std::string text = std::exchange(waiting, {});
        lock.unlock();
        if (!Write(out.get(), text)) return;
        if (size += text.size(); size > largestLog) {
            text = Newest();
            size = text.size();
            std::error_code noPlainFile;
            std::filesystem::resize_file(file, 0, noPlainFile);
            if (!Write(out.get(), text)) return;
        }
        lock.lock();
    }
}

std::string LogFile::Newest() const {
    std::string text = ReadFile(file).value_or("");
    size_t begin = text.size() - std::min(text.size(), largestLog / 2);
    return header + "*** Earlier lines are left out ***" + text.substr(std::min(text.find('\n', begin), text.size()));
}

bool LogFile::Write(std::FILE* out, const std::string& text) {
    if (std::fwrite(text.data(), 1, text.size(), out) == text.size() && std::fflush(out) == 0) return true;
    std::string reason = std::strerror(errno);
    Close(); // closed first, since the error is logged too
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
