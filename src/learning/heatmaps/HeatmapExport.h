#pragma once

#include "learning/heatmaps/HeatmapDataStorage.h"

namespace lumora {

/// Makes what an author looks at: "Export/<tour>/<place>.png" for all that was recorded, and "Viewer/index.html", which
/// lists them and works from a stick.
class HeatmapExport {
public:
    /// Answers with the number of pictures. For a worker; throws what can't be written.
    static int SaveAsPictures(const HeatmapDataStorage& storage);
    static Path ViewerFile(const HeatmapDataStorage& storage) { return storage.Folder() / "Viewer" / "index.html"; }
};

} // namespace lumora
