#pragma once

#include "engine/base/Files.h"

#include <chrono>
#include <string>
#include <vector>

namespace lumora {

/// A package of a tour that is new or has changed, and the place where its tour will lie. For workers.
struct TourPackage {
    Path file;
    /// Name, size and time of the file, as they are written into the installed tour.
    std::string marker;
    /// The only folder at the archive's top. It becomes the tour's own and keeps its name, so that other tours find it
    /// beside them. Empty: the archive has no such folder, and the tour's folder is named after the archive.
    std::string topFolder;
    int64_t megabytes = 0;
    Path target;
    /// It lies among other archives and can't be read, so nobody knows whether it holds a tour.
    bool mayBeOther = false;
    /// The folder and the XML file of the version that it replaces; empty: there is none.
    Path earlierFolder, earlierTour;

    /// Whether a file is one by its name.
    static bool IsPackage(const Path& file);
    /// Those in a content folder, or in its folder for packages, whose tours are missing or older. A tour that the
    /// user has deleted is missing only if its package has come after that. A package replaces nothing but the folder
    /// that it has installed itself.
    static std::vector<TourPackage> FindNew(const Path& content);
    /// Keeps the packages beside a folder from bringing back what the user has unpacked there, and now deleted.
    static void NoteDeleted(const Path& folder);

    /// Whether the file is another one than when it was found.
    bool HasChanged() const;
    /// Whether the file may be incomplete, since it was still growing a moment ago.
    bool IsBeingCopied(std::chrono::system_clock::time_point now) const;
};

/// The package's name in the text of a marker, with joined accents; empty when a download has left the marker.
std::string PackageNameIn(std::string_view marker);

} // namespace lumora
