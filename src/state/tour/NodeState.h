#pragma once

#include "engine/scene/Object.h"

#include <string>

namespace lumora {

/// The node that is shown, the node that was asked for, and how far that has come. Main thread only.
struct NodeState {
    // The node that is shown.
    static inline std::string currentNodeId;
    static inline int currentNodeSetIndex = -1;
    /// Node id, "|" and node set.
    static inline std::string currentTourNode;
    static inline std::string previousTourNode;
    static inline std::string currentPreviewUrl;
    static inline float currentNorthPan = 0;
    /// `panoramaVideo`: a film takes the cube's place. `filmCoversCube`: the film is visible now, so the cube is not.
    static inline bool panoramaVideo = false, filmCoversCube = false;
    /// The next node could not be loaded and the user is back here: actions at the node's start are not repeated.
    static inline bool cameBack = false;

    // The node that was asked for.
    static inline std::string nodeToLoad;
    /// Opens this node instead of the start node when the next tour has been read.
    static inline std::string forceNode;
    /// Where to look in it: "pan", "pan/tilt/fov", "$fwd" or empty.
    static inline std::string targetNodePan;
    static inline std::string targetNodeIdClean;
    static inline bool tourFromGuide = false;

    // The directions of the viewer's rig, in degrees.
    static inline float clickViewPan = 0, currentRigPanTour = 0;
    /// The tilt for a viewer who lies down. It belongs to the viewer, and outlasts Reset.
    static inline float currentRigTilt = 0;

    // The progress of loading.
    static inline bool nodesLoading = false, texturesLoaded = false, extrasLoaded = false, tourLoaded = false;
    static inline bool panoShownThisTour = false;
    /// Counts of tiles, for both eyes: all that the node needs; those that have come or have failed once; those that
    /// have failed once; and those of the latter that came later.
    static inline int totalImages = 0, imagesLoaded = 0, imagesLoadErrors = 0, imagesLoadFixes = 0;
    /// The reason of the last failure.
    static inline std::string imagesLoadError;
    static int TilesShown() { return imagesLoaded - imagesLoadErrors + imagesLoadFixes; }
    /// Whether a node that is shown lacks tiles: then it is worth asking again when there is a connection.
    static bool TilesMissing() { return TilesShown() < totalImages; }

    // The state of media.
    static inline bool pauseVideos = false, mediaPlayingIsolated = false, positionAway = false;
    static inline Ref<Object> mediaPlayingIsolatedObj;

    /// Returns to the state at the program's start, before another tour.
    static void Reset();
};

} // namespace lumora
