#pragma once

#include "engine/base/Files.h"
#include "learning/heatmaps/HeatmapData.h"

#include <optional>
#include <vector>

namespace lumora {

/// The files of heatmaps. Made on the main thread, and used on one worker at a time; what fails to be written throws.
class HeatmapDataStorage {
public:
    /// "Analytics", beside the folder for tours.
    HeatmapDataStorage();
    const Path& Folder() const { return folder; }

    /// "HeatmapSettings.json"
    struct Settings {
        /// Degrees over which a look is spread in the pictures.
        float spread = 2.5f;
        /// 0: for ever.
        int keepDays = 0;
    };
    Settings ReadSettings() const;

    /// Names it in "session_metadata.json", and removes the sessions that are older than the settings want.
    void BeginSession(const std::string& session, const Json& about) const;
    /// Adds to what its session has of the place.
    void Save(HeatmapData data) const;
    void SaveRun(const std::string& session, int number, const Json& run) const;
    /// A small picture of the place itself.
    Path BackdropFile(const std::string& placeKey) const;

    /// Every tour has a "node1": that of this tour, else the one that the session saw last.
    std::optional<HeatmapData> LoadPanoramaDataByNodeId(const std::string& sessionId, const std::string& nodeId,
                                                        const std::string& openTourKey = {}) const;
    /// Each place once, with all its sessions added up.
    std::vector<HeatmapData> LoadAllPlaces() const;
    /// None, and a line in the log, for what is missing or damaged.
    static std::optional<Json> TryReadCompressedJson(const Path& filePath, std::string_view context);

private:
    Path DataFolder() const { return folder / "HeatmapData"; }
    static std::optional<HeatmapData> Load(const Path& file);
    void RemoveSessionsBefore(const std::string& oldest) const;

    Path folder;
};

} // namespace lumora
