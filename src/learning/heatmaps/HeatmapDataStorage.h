#pragma once

#include "engine/base/Files.h"
#include "learning/heatmaps/HeatmapData.h"

#include <functional>
#include <optional>
#include <vector>

namespace lumora {

/// Reads and writes the files of heatmaps. Made on the main thread, and used on one worker at a time; a failure to
/// write throws.
class HeatmapDataStorage {
public:
    /// "Analytics", beside the folder for tours.
    HeatmapDataStorage();
    const Path& Folder() const { return folder; }

    /// "HeatmapSettings.json"
    struct Settings {
        /// The degrees over which a look is spread in the pictures.
        float spread = 2.5f;
        /// 0: sessions are kept for ever.
        int keepDays = 0;
    };
    Settings ReadSettings() const;

    /// Removes the sessions that are older than the settings allow.
    void RemoveOldSessions() const;
    /// Adds the session to "session_metadata.json", and removes old ones.
    void BeginSession(const std::string& session, const Json& about) const;
    /// Adds the data to those of the same place in the same session.
    void Save(HeatmapData data) const;
    void SaveRun(const std::string& session, int number, const Json& run) const;
    /// A small picture of the place itself.
    Path BackdropFile(const std::string& placeKey) const;

    /// Every tour may have a "node1": the one in this tour is preferred, else the one that the session saw last.
    std::optional<HeatmapData> LoadPanoramaDataByNodeId(const std::string& sessionId, const std::string& nodeId,
                                                        const std::string& openTourKey = {}) const;
    /// The data of all places, with all sessions of a place added up.
    std::vector<HeatmapData> LoadAllPlaces() const;
    /// Empty, with a line in the log, when the file is missing or damaged.
    static std::optional<Json> TryReadCompressedJson(const Path& filePath, std::string_view context);

private:
    Path DataFolder() const { return folder / "HeatmapData"; }
    static std::optional<HeatmapData> Load(const Path& file);
    /// What "session_metadata.json" says of all sessions but these.
    Json SessionsBut(const std::function<bool(const std::string&)>& leftOut) const;
    void WriteSessions(const Json& sessions) const;

    Path folder;
};

} // namespace lumora
