#pragma once

#include "engine/base/Files.h"
#include "learning/reports/ReportColumns.h"

namespace lumora {

/// The file for a report. It is named on the main thread, and written on any. Failures are thrown with their reason.
class ReportFile {
public:
    /// `pattern` names a file below this folder, and may begin with the folder's own name. It may have placeholders.
    /// Their values can't choose a folder, and the name always ends in `extension`, so a tour can write no other kind
    /// of file.
    ReportFile(std::string_view pattern, std::string_view extension, ReportReader reader, Path below = UsualFolder());
    /// "Reports" in the configuration folder.
    static Path UsualFolder();
    /// Throws for a file that a link leads out of the folder.
    const Path& Allowed() const;
    /// "Report-2.html"; number 1 is the file itself.
    Path Numbered(int number) const;

    /// Returns a path that can be written now. `ownEarlier` is the last file of the same quiz. Any other file in the
    /// way is another visitor's or another tour's, and is kept under another name. For other readers the file is only
    /// mailed, so nothing is in its way.
    Path MakeRoom(const Report& settings, const Path& ownEarlier) const;

private:
    Path FirstFree() const;
    void MoveAside() const;

    ReportReader reader;
    Path folder, file;
};

} // namespace lumora
