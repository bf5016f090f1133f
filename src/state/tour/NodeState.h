#pragma once

#include "engine/scene/Object.h"

#include <string>

namespace lumora {

/// The node that is shown, the node that was asked for, and how far that has come. Everybody reads these values; only
/// the operations below change them, and each operation changes all that belongs together. Main thread only.
class NodeState {
    struct Values {
        std::string currentNodeId, currentTourNode, previousTourNode, currentPreviewUrl, nodeToLoad, targetNodePan;
        int currentNodeSetIndex = -1;
        float currentNorthPan = 0;
        bool cameBack = false, panoramaVideo = false, filmCoversCube = false;
        bool nodesLoading = false, texturesLoaded = false, extrasLoaded = false, tourLoaded = false;
        int totalImages = 0, imagesLoaded = 0, imagesLoadErrors = 0, imagesLoadFixes = 0;
        std::string imagesLoadError;
        bool mediaPlayingIsolated = false, positionAway = false;
        Ref<Object> mediaPlayingIsolatedObj;
    };
    static Values now;

public:
    // The node that is shown.
    static constexpr const std::string& currentNodeId = now.currentNodeId;
    static constexpr const int& currentNodeSetIndex = now.currentNodeSetIndex;
    /// Node id, "|" and node set.
    static constexpr const std::string& currentTourNode = now.currentTourNode;
    static constexpr const std::string& previousTourNode = now.previousTourNode;
    static constexpr const std::string& currentPreviewUrl = now.currentPreviewUrl;
    static constexpr const float& currentNorthPan = now.currentNorthPan;
    /// The next node could not be loaded and the user is back here: scripts at the node's start only show marks again.
    static constexpr const bool& cameBack = now.cameBack;
    /// `panoramaVideo`: a film takes the cube's place. `filmCoversCube`: the film is visible now, so the cube is not.
    static constexpr const bool &panoramaVideo = now.panoramaVideo, &filmCoversCube = now.filmCoversCube;

    // The node that was asked for. Both texts are empty once it is open.
    static constexpr const std::string& nodeToLoad = now.nodeToLoad;
    /// Where to look in it: "pan", "pan/tilt/fov", "$fwd" or empty.
    static constexpr const std::string& targetNodePan = now.targetNodePan;

    // The progress of loading.
    static constexpr const bool &nodesLoading = now.nodesLoading, &texturesLoaded = now.texturesLoaded;
    static constexpr const bool& extrasLoaded = now.extrasLoaded;
    /// Whether a node of the open tour has been shown.
    static constexpr const bool& tourLoaded = now.tourLoaded;
    /// Counts of tiles, for both eyes: all that the node needs; and those that have come or have failed once.
    static constexpr const int &totalImages = now.totalImages, &imagesLoaded = now.imagesLoaded;
    /// The reason of the last failure.
    static constexpr const std::string& imagesLoadError = now.imagesLoadError;
    static int TilesShown() { return now.imagesLoaded - now.imagesLoadErrors + now.imagesLoadFixes; }
    /// Whether a node that is shown lacks tiles: then it is worth asking again when there is a connection.
    static bool TilesMissing() { return TilesShown() < totalImages; }

    /// `mediaPlayingIsolated`: the viewer sees one medium alone, and the node's films pause. `positionAway`: the rig
    /// has left the node for it.
    static constexpr const bool &mediaPlayingIsolated = now.mediaPlayingIsolated, &positionAway = now.positionAway;
    static constexpr const Ref<Object>& mediaPlayingIsolatedObj = now.mediaPlayingIsolatedObj;

    /// The heading of the viewer's rig in the tour, in degrees. Code that turns the rig there notes the new heading
    /// here, and the way back from the menu restores it.
    static inline float currentRigPanTour = 0;
    /// The tilt for a viewer who lies down. It belongs to the viewer, and outlasts Reset.
    static inline float currentRigTilt = 0;

    // The steps in a node's life, in their order.
    static void AskFor(const std::string& node) { now.nodeToLoad = node; }
    /// Makes the node the current one. `previousNode` is the node to which "back" leads.
    static void Begin(const std::string& node, int nodeSet, const std::string& previousNode = {},
                      const std::string& targetPan = {}, bool cameBack = false);
    /// Not called when the new node shows the same tiles as the last one.
    static void ForgetTiles();
    static void ExpectTiles(int count) { now.totalImages += count; }
    /// Each tile counts once, as come or as failed. FailedTileCame is for a failed tile that comes after all.
    static void TileCame() { now.imagesLoaded++; }
    static void TileFailed(const std::string& reason);
    static void FailedTileCame() { now.imagesLoadFixes++; }
    /// Called when nobody waits for more tiles, even if some are missing.
    static void ShowTiles() { now.texturesLoaded = now.tourLoaded = true; }
    /// From now on the viewer can look around and go on to another node.
    static void Open();
    /// Called when the node's hotspots stand, too.
    static void Complete() { now.extrasLoaded = true; }

    // What a node has beside its tiles.
    static void SetPreview(const std::string& address) { now.currentPreviewUrl = address; }
    static void SetNorth(float pan) { now.currentNorthPan = pan; }
    static void ExpectFilm() { now.panoramaVideo = true; }
    static void CoverCube(bool withFilm) { now.filmCoversCube = withFilm; }

    /// Shows this medium alone, in place of another one. `away`: the rig leaves the node.
    static void Isolate(Object& medium, bool away = false);
    /// Does nothing when another medium has taken this one's place.
    static void EndIsolation(const Object* medium);

    /// Resets all values as at the start of the program. Call this before another tour.
    static void Reset();
};

} // namespace lumora
