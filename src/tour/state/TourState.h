#pragma once

#include "foundation/Record.h"
#include "foundation/TourType.h"

#include <chrono>
#include <map>
#include <string>
#include <unordered_map>
#include <vector>

namespace lumora {

/// A tour's information file, "gginfo.json".
struct VedezInfoData {
    std::string version, type, creationdate, configuration;
    std::string externalJs, externalCss, skinJs, vrskinJs, playerJs;
    std::string previewImage;
    int previewWidth = 0, previewHeight = 0;
};

/// The resolutions of one node's tiles, from the smallest up.
struct TileLevels {
    std::vector<int> widths, heights;
    /// Zoom at which a level is as sharp as the screen.
    std::vector<float> widthFactors;
    int chosen = 0;
    bool ascending = true;
};

/// The one open tour as its file tells it. The tour's readers fill it; everybody reads it. Main thread only.
struct TourState {
    using Records = std::vector<Record>;
    using NodeRecords = std::unordered_map<std::string, Records>;

    static inline Record tourDict;
    /// By node id; keys are the element's name, "_" and the attribute's: "userdata_title", "view_start_pan".
    static inline std::unordered_map<std::string, Record> panoDict;
    /// Node sets in the order of the file: one node, or the left eye's and the right eye's.
    static inline std::vector<std::vector<std::string>> eyeNodePairs;
    /// By node id, in the order of the file. Sounds of the whole tour stand under "-1".
    static inline NodeRecords hotspotsDict, flaresDict, webelementsDict, audioDict, imageDict, videoDict, modelDict;
    static inline std::map<std::string, Record> mapsDict;
    /// By node id, then map by map.
    static inline NodeRecords mapCoordsDict;
    static inline std::unordered_map<std::string, TileLevels> tileLevels;
    /// Tour address to the node sets that were seen.
    static inline std::unordered_map<std::string, std::map<int, bool>> visitedDict;
    static inline Records menuAudioDict, menuFlaresDict;

    static inline TourType currentTourType = TourType::Online;
    /// As it was asked for, and as it is fetched.
    static inline std::string currentTourXmlOrig, currentTourXml;
    /// Folder with its last "/", and file, of the tour that is being loaded.
    static inline std::string loadingXmlPath, loadingXmlFile;
    static inline std::string currentXmlString;
    /// "pano2vr", "krpano" or "unknown".
    static inline std::string tourXmlType;
    static inline VedezInfoData currentVedezInfo;
    static inline bool hasVedezInfo = false, ggInfoReady = false;
    static inline std::chrono::system_clock::time_point currentTourStart;

    static inline std::string startNode;
    static inline int startNodeSetIndex = 0;
    static inline int currentFovMode = 2;
    static inline bool stereoPairs = false, stereoReverse = false, multiRes = false, useTrueNorth = false,
                       tourPreview = false;
    static inline bool tourHasQuestions = false;

    static void AddVisited(const std::string& tour, int nodeSet);
    static bool IsVisited(const std::string& tour, int nodeSet);
    static void ResetVisited();
    /// The node set with this node; -1 where there is none.
    static int NodeSetIndex(const std::string& nodeId);

    /// Forgets what belongs to the open tour: before the next one is read.
    static void ResetTour();
    /// As at the start of the program. For tests.
    static void Reset();
};

} // namespace lumora
