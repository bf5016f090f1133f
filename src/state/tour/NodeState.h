#pragma once

#include "engine/scene/Object.h"

#include <string>

namespace lumora {

/// The node that is shown, the one that is asked for, and how far it has come. Main thread only.
struct NodeState {
    // Shown.
    static inline std::string currentNodeId;
    static inline int currentNodeSetIndex = -1;
    /// Node id, "|" and node set.
    static inline std::string currentTourNode;
    static inline std::string previousTourNode;
    static inline std::string currentPreviewUrl;
    static inline float currentNorthPan = 0;
    /// A film takes the cube's place; and it is seen now, so that the cube is not.
    static inline bool panoramaVideo = false, filmCoversCube = false;
    /// The user is back because the next node did not come: what the node does by itself at its start is not repeated.
    static inline bool cameBack = false;

    // Asked for.
    static inline std::string nodeToLoad;
    /// Instead of the start node, when the next tour has been read.
    static inline std::string forceNode;
    /// "pan", "pan/tilt/fov", "$fwd" or empty.
    static inline std::string targetNodePan;
    static inline std::string targetNodeIdClean;
    static inline bool tourFromGuide = false;

    // The viewer's rig, degrees.
    static inline float clickViewPan = 0, currentRigPanTour = 0;
    /// For a viewer who lies down. It belongs to the viewer, and outlasts Reset.
    static inline float currentRigTilt = 0;

    // Progress.
    static inline bool nodesLoading = false, texturesLoaded = false, extrasLoaded = false, tourLoaded = false;
    static inline bool panoShownThisTour = false;
    /// Tiles that the node needs, for both eyes; those that have come or have failed once; those that have failed once,
    /// and how many of them came later.
    static inline int totalImages = 0, imagesLoaded = 0, imagesLoadErrors = 0, imagesLoadFixes = 0;
    /// What went wrong with the last one.
    static inline std::string imagesLoadError;
    static int TilesShown() { return imagesLoaded - imagesLoadErrors + imagesLoadFixes; }
    /// Of a node that is shown: worth another try when there is a connection again.
    static bool TilesMissing() { return TilesShown() < totalImages; }

    // Media.
    static inline bool pauseVideos = false, mediaPlayingIsolated = false, positionAway = false;
    static inline Ref<Object> mediaPlayingIsolatedObj;

    /// As at the start of the program: before another tour.
    static void Reset();
};

} // namespace lumora
