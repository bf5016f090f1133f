#pragma once

#include "engine/base/Files.h"
#include "learning/quiz/QuizSettings.h"

namespace lumora {

/// Where a report goes. Named on the main thread, written on any; failures are thrown with their reason.
class ReportFile {
public:
    /// `pattern` is from the configuration folder, with placeholders. What they bring chooses no folder, and the name
    /// always ends in `extension`: a tour writes no other kind of file.
    ReportFile(std::string_view pattern, std::string_view extension);
    /// Throws for one outside the program's folders.
    const Path& Allowed() const;
    /// "Report-2.html"; number 1 is the file itself.
    Path Numbered(int number) const;

    /// Answers with where it can be written now. `ownEarlier` is what the same quiz wrote before: any other file that is
    /// in the way is another visitor's, and is kept unless the settings say both to overwrite and not to count up.
    Path MakeRoom(const Report& settings, const Path& ownEarlier) const;

private:
    Path FirstFree() const;
    void MoveAside() const;

    Path file;
    std::vector<std::string> allowedFolders;
};

} // namespace lumora
