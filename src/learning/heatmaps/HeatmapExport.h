#pragma once

#include "learning/heatmaps/HeatmapDataStorage.h"

#include <map>
#include <string>

namespace lumora {

/// Makes pictures for authors: "Export/<tour>/<place>.png" for everything that was recorded, and "Viewer/index.html",
/// which lists them and works from a USB stick. They take the place of those that this page has listed before.
class HeatmapExport {
public:
    /// The page's own words, by the end of their terms.
    using Words = std::map<std::string, std::string>;

    /// In the language that the user reads now. For the main thread.
    static Words PageWords();
    /// Returns the number of pictures. For a worker; throws when something can't be written.
    static int SaveAsPictures(const HeatmapDataStorage& storage, const Words& words);
    static Path ViewerFile(const HeatmapDataStorage& storage) { return storage.Folder() / "Viewer" / "index.html"; }
};

} // namespace lumora
