#pragma once

#include "learning/heatmaps/HeatmapDataStorage.h"

namespace lumora {

/// Makes pictures for authors: "Export/<tour>/<place>.png" for everything that was recorded, and "Viewer/index.html",
/// which lists them and works from a USB stick.
class HeatmapExport {
public:
    /// Returns the number of pictures. For a worker; throws when something can't be written.
    static int SaveAsPictures(const HeatmapDataStorage& storage);
    static Path ViewerFile(const HeatmapDataStorage& storage) { return storage.Folder() / "Viewer" / "index.html"; }
};

} // namespace lumora
