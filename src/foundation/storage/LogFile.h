#pragma once

#include "engine/base/Files.h"

#include <condition_variable>
#include <mutex>
#include <string>
#include <thread>

namespace lumora {

/// A text file that grows line by line, written on a thread of its own once a second. It starts empty. Of a long log
/// only the newest megabytes stay. When it can't be written, the user is told once and all further lines are dropped.
class LogFile {
public:
    LogFile(Path file, std::string header);
    /// Writes the lines that still wait.
    ~LogFile();

    /// Any thread. `soon`: the line is written at once, not within a second.
    void Add(std::string_view line, bool soon = false);

private:
    void Run();
    bool Write(std::FILE* out, const std::string& text);
    /// The header and the newest lines of the file.
    std::string Newest() const;
    void Close();

    Path file;
    const std::string header;
    std::mutex mutex;
    std::condition_variable wake;
    std::string waiting;
    bool urgent = false, ending = false, closed = false;
    std::thread thread;
};

} // namespace lumora
