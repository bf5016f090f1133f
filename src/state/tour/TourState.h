#pragma once

#include "engine/base/OrderedMap.h"
#include "engine/net/Address.h"
#include "foundation/storage/TourType.h"
#include "foundation/values/Record.h"
#include "state/tour/TileLevels.h"

#include <chrono>
#include <set>
#include <string>
#include <unordered_map>
#include <vector>

namespace lumora {

/// A tour's information file, "gginfo.json".
struct VedezInfoData {
    /// Paths of the tour's XML file and of the scripts of its skins, seen from the tour's folder.
    std::string configuration, skinJs, vrskinJs;
    /// Scripts that the tour's web page loads from other places. The key for a map service stands in one of them.
    std::vector<std::string> externalJs;
    /// Empty when no script has a key.
    std::string GetGoogleMapsApiKey() const;
};

/// What a tour's author set for the skin, beside the skin's own files.
struct TourSkinData {
    struct MenuTableItem {
        std::string tag, title, description;
    };
    OrderedMap<std::string> parameters;
    /// The tables by the id of the element that is repeated for each row.
    OrderedMap<std::vector<MenuTableItem>> menuTables;
};

/// A variable that the tour brings for its skin and scripts.
struct TourVariable {
    /// "text", "number" or "boolean".
    std::string name, type, value;
};

/// A tour as its file describes it. Records hold the attributes of an element, as far as it has them.
struct TourData {
    using Records = std::vector<Record>;
    using NodeRecords = std::unordered_map<std::string, Records>;

    Record tourDict;
    /// By node id; keys are the element's name, "_" and the attribute's: "userdata_title", "view_start_pan".
    std::unordered_map<std::string, Record> panoDict;
    /// Node sets in the order of the file: one node, or the left eye's and the right eye's.
    std::vector<std::vector<std::string>> eyeNodePairs;
    /// By node id, in the order of the file. Sounds of the whole tour stand under "-1".
    NodeRecords hotspotsDict, flaresDict, webelementsDict, audioDict, imageDict, videoDict;
    /// By node id: first the node's own model, empty when it has none, then those of its hotspots.
    NodeRecords modelDict;
    OrderedMap<Record> mapsDict;
    /// By node id, then map by map.
    NodeRecords mapCoordsDict;
    /// The levels of nodes whose pictures come in several resolutions.
    std::unordered_map<std::string, TileLevels> tileLevels;
    TourSkinData skinData;
    std::vector<TourVariable> variables;

    std::string startNode;
    int startNodeSetIndex = 0;
    int currentFovMode = 2;
    /// `multiRes`: at least one node is in `tileLevels`.
    bool stereoPairs = false, stereoReverse = false, multiRes = false, useTrueNorth = false, tourPreview = false;
    bool tourHasQuestions = false;
    std::string currentXmlString;
};

/// The one open tour. The tour's readers fill it; everybody reads it. Main thread only.
struct TourState {
    using Records = TourData::Records;
    using NodeRecords = TourData::NodeRecords;

    /// All data from the tour's file.
    static inline TourData open;

    /// The node sets that were seen, by the tour's address.
    static inline std::unordered_map<std::string, std::set<int>> visitedDict;
    static inline Records menuAudioDict, menuFlaresDict;

    static inline TourType currentTourType = TourType::Online;
    /// The open tour's file, or that of the tour that is being loaded. Whatever the tour names is asked for as `Named`.
    static inline Address tour;
    static Address Named(std::string_view written) { return tour.Named(written); }
    /// Sets `tour`, and the same as texts.
    static void SetTour(Address tour);
    /// The tour's address as it was asked for, and as it is fetched.
    static inline std::string currentTourXmlOrig, currentTourXml;
    /// The folder, with its last "/", and the file of the tour.
    static inline std::string loadingXmlPath, loadingXmlFile;
    /// "pano2vr", "krpano" or "unknown".
    static inline std::string tourXmlType;
    static inline VedezInfoData currentVedezInfo;
    static inline bool hasVedezInfo = false, ggInfoReady = false;
    static inline std::chrono::system_clock::time_point currentTourStart;

    static void AddVisited(const std::string& tour, int nodeSet);
    static bool IsVisited(const std::string& tour, int nodeSet);
    static void ResetVisited();
    /// Whether viewers can leave for the menu: an edition may have none, or hide it in the tour that starts by itself.
    static bool MenuAllowed();
    /// The record of a node in `panoDict`; an empty one when there is no such node.
    static const Record& NodeValues(const std::string& nodeId);
    /// The node's records in a list of `open`: `RecordsOf(open.imageDict, nodeId)`. Empty when there are none.
    static const Records& RecordsOf(const NodeRecords& all, const std::string& nodeId);
    /// Whether there is anything to see in a node beside its own pictures: a film around the viewer, or media that
    /// stand there.
    static bool HasMedia(const std::string& nodeId);
    /// The node set with this node; -1 where there is none.
    static int NodeSetIndex(const std::string& nodeId);
    /// Sets "distance" of the node's hotspots anew, after a preference or tag has changed how far away they stand.
    static void UpdateHotspotDistances(const std::string& nodeId);
    /// The values of `$(ut)`, `$(ud)` and their like at this node, or at "masternode". Empty without user data.
    static OrderedMap<std::string> UserData(const std::string& nodeId);

    /// Forgets the open tour, its information file and which of its nodes were seen, before the next tour is read.
    static void ResetTour();
    /// As at the start of the program. For tests.
    static void Reset();
};

} // namespace lumora
