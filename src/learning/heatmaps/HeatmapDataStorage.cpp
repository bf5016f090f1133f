/*
 * Keeps recorded looks as compressed JSON, one file for a place in a session, beside a list of
 * sessions, the runs and the pictures of places. Names have the form session_tourKey_nodeKey.dat,
 * so that files can be found and dated without opening them. Saving merges with what the file
 * holds, and LoadAllPlaces merges the sessions of a place. Nothing here locks, so saves and
 * removals must follow one another.
 */
#include "learning/heatmaps/HeatmapDataStorage.h"

#include "engine/base/Gzip.h"
#include "engine/base/Log.h"
#include "engine/base/Texts.h"
#include "foundation/storage/StorageManager.h"
#include "foundation/values/TimeTexts.h"
#include "services/FileLane.h"

#include <nlohmann/json.hpp>

namespace lumora {

namespace {

// A missing or damaged file, or one with another kind of value, reads as an empty object, so
// callers fall back to their defaults.
Json ObjectInFile(const Path& file) {
    Json read = ParseJson(WithoutBom(ReadFile(file).value_or(""))).value_or(Json());
    return read.is_object() ? read : Json::object();
}

} // namespace

HeatmapDataStorage::HeatmapDataStorage()
    : folder((Path(StorageManager::preferredStoragePath) / ".." / "Analytics").lexically_normal()) {}

HeatmapDataStorage::Settings HeatmapDataStorage::ReadSettings() const {
    Settings settings;
    Json json = ObjectInFile(DataFolder() / "HeatmapSettings.json");
    Fill(json, "spread", settings.spread);
    Fill(json, "keepDays", settings.keepDays);
    // A spread of 0 would divide by zero in the pictures' bell curve. Below, a negative number of
    // days becomes 0, which keeps sessions for ever.
    settings.spread = std::clamp(settings.spread, 0.25f, 20.0f);
    settings.keepDays = std::clamp(settings.keepDays, 0, 10'000);
    return settings;
}

Json HeatmapDataStorage::SessionsBut(const std::function<bool(const std::string&)>& leftOut) const {
    Json sessions = Json::array();
    for (const Json& one : ObjectInFile(DataFolder() / "session_metadata.json").value("Items", Json::array()))
        if (std::string id; Fill(one, "session", id) && !leftOut(id)) sessions.push_back(one);
    return sessions;
}

void HeatmapDataStorage::WriteSessions(const Json& sessions) const {
    WriteFileOrThrow(DataFolder() / "session_metadata.json", WriteJson({{"Items", sessions}}, true));
}

void HeatmapDataStorage::BeginSession(const std::string& session, const Json& about) const {
    RemoveOldSessions();
    // An earlier entry with the same id is replaced, not doubled.
    Json sessions = SessionsBut([&](const std::string& id) { return id == session; });
    sessions.push_back(about);
    WriteSessions(sessions);
}

void HeatmapDataStorage::RemoveOldSessions() const {
    int days = ReadSettings().keepDays;
    if (days == 0) return;
    // Session ids have this same form, from the year down to the second, so comparing names as
    // text compares their times.
    std::string oldest = FormatTime("%Y%m%d-%H%M%S", Time::Wall() - std::chrono::days(days));
    for (const Path& file : FilesIn(DataFolder(), ".dat"))
        if (file.filename().string() < oldest) std::filesystem::remove(file);
    for (const Path& file : FilesIn(DataFolder(), ".json"))
        if (std::string name = file.filename().string(); name.starts_with("Run_") && name < "Run_" + oldest)
            std::filesystem::remove(file);
    bool any = false;
    // The assignment runs just for ids that are too old, so `any` tells whether the list needs
    // writing.
    Json sessions = SessionsBut([&](const std::string& id) { return id < oldest && (any = true); });
    if (any) WriteSessions(sessions);
}

void HeatmapDataStorage::Save(HeatmapData data) const {
    Path file = DataFolder() / fmt::format("{}_{}.dat", data.session, data.PlaceKey());
    // The file's counts are added to the new ones, so the caller must hand over a sample once.
    // Checking for the file first keeps a first save from logging a read error.
    if (auto before = std::filesystem::exists(file) ? Load(file) : std::nullopt) data.Add(*before);
    WriteFileOrThrow(file, Gzip(WriteJson(data.ToJson())));
}

void HeatmapDataStorage::SaveRun(const std::string& session, int number, const Json& run) const {
    WriteFileOrThrow(DataFolder() / fmt::format("Run_{}_{}.json", session, number), WriteJson(run, true));
}

Path HeatmapDataStorage::BackdropFile(const std::string& placeKey) const {
    return DataFolder() / "Places" / (placeKey + ".jpg");
}

std::optional<Json> HeatmapDataStorage::TryReadCompressedJson(const Path& filePath, std::string_view context) {
    std::string error;
    try {
        Failure unread;
        auto bytes = ReadFile(filePath, &unread);
        error = unread.ForLog();
        if (auto json = bytes ? ParseJson(Gunzip(*bytes), &error) : std::nullopt)
            return json->is_null() ? std::nullopt : json;
    } catch (const std::exception& failure) {
        error = failure.what();
    }
    Log::Error("[HeatmapDataStorage] Failed to read compressed JSON for {}: {} - {}", context, filePath.string(),
               error);
    return {};
}

std::optional<HeatmapData> HeatmapDataStorage::Load(const Path& file) {
    try {
        // The name splits into session, tour key and node key, so part 1 is the tour key. Without
        // an underscore, at() throws, and this file alone is left out.
        if (auto json = TryReadCompressedJson(file, "a place"))
            return HeatmapData::FromJson(*json, Split(file.stem().string(), "_").at(1));
    } catch (const std::exception& error) {
        Log::Error("[HeatmapDataStorage] {} is left out: {}", file.string(), error.what());
    }
    return {};
}

std::optional<HeatmapData> HeatmapDataStorage::LoadPanoramaDataByNodeId(const std::string& sessionId,
                                                                        const std::string& nodeId,
                                                                        const std::string& openTourKey) const {
    std::string ending = "_" + HeatmapData::KeyOf(nodeId);
    Path latest;
    for (const Path& file : FilesIn(DataFolder(), ".dat")) {
        std::string name = file.stem().string();
        if (!name.starts_with(sessionId + "_") || !name.ends_with(ending)) continue;
        // The exact name wins at once. Otherwise the loop runs on, and the file written last is
        // taken, whichever tour it belongs to.
        if (name == sessionId + "_" + openTourKey + ending) return Load(file);
        if (latest.empty() || last_write_time(file) > last_write_time(latest)) latest = file;
    }
    return latest.empty() ? std::nullopt : Load(latest);
}

std::vector<HeatmapData> HeatmapDataStorage::LoadAllPlaces() const {
    std::vector<HeatmapData> places;
    std::map<std::string, size_t> known;
    // The latest files come first, since the titles are taken from them.
    std::vector<Path> files = FilesIn(DataFolder(), ".dat");
    for (auto file = files.rbegin(); file != files.rend(); file++) {
        auto data = Load(*file);
        if (!data) continue;
        // `known` holds positions, which stay valid when `places` grows. With files of places A,
        // B, A, the third finds position 0 and is added there.
        auto [place, isNew] = known.try_emplace(data->PlaceKey(), places.size());
        isNew ? places.push_back(std::move(*data)) : places[place->second].Add(*data);
    }
    return places;
}

} // namespace lumora
