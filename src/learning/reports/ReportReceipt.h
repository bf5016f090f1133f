#pragma once

#include "engine/base/Files.h"

#include <string>

namespace lumora {

/// A file of a report that is still to be written.
struct ReportText {
    std::string content;
    Path file;
};

/// Stores on the disk which files the last report has. When the program was killed at a quiz's end, the quiz ends once
/// more, and then knows which files are there. Made on the main thread, used on any.
class ReportReceipt {
public:
    explicit ReportReceipt(std::string reportId);
    /// The channel's file if it was written; else an empty path.
    Path Find(const std::string& channel) const;
    /// Call this before the file is written: the entry is valid once the file has this content.
    void Add(const std::string& channel, const ReportText& report) const;

private:
    Path place;
    std::string reportId;
};

} // namespace lumora
