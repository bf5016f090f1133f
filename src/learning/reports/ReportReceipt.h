#pragma once

#include "engine/base/Files.h"

#include <string>

namespace lumora {

/// A file of a report, still to be written.
struct ReportText {
    std::string content;
    Path file;
};

/// Remembers on the disk where the files of the last report went. A quiz that was killed at its end comes to that end
/// once more, and then knows which of them are there. Made on the main thread, used on any.
class ReportReceipt {
public:
    explicit ReportReceipt(std::string reportId);
    /// The channel's file, if it was written; else an empty path.
    Path Find(const std::string& channel) const;
    /// Before the file is written: it counts once it has this content.
    void Add(const std::string& channel, const ReportText& report) const;

private:
    Path place;
    std::string reportId;
};

} // namespace lumora
