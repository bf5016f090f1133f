#pragma once

#include "engine/scene/Component.h"

#include <set>
#include <string>
#include <vector>

namespace lumora {

/// Who asks for a node.
enum class PanoramaCaller {
    User,      ///< a hotspot, a button, a script: a guide who leads this device comes first
    Session,   ///< the guided session itself
    TourStart, ///< the tour has just been read, behind a black view
};

/// The node loader: one node of the open tour after another stands around the viewer. How far it has come stands in
/// NodeState, what it placed in NodeObjects. Whatever goes wrong with a node, the user is told and ends at another one
/// or in the menu.
class LoadTourData : public Component, public Singleton<LoadTourData> {
public:
    /// Shows a node. `targetPan` says where to look: "pan", "pan/tilt/fov", "$fwd" for straight on, "$bwd" for back, or
    /// empty for the node's own start. Pictures that are shown already stay, unless `forceQuadReload` asks for new
    /// ones.
    static void OpenPanorama(const std::string& nodeId, const std::string& targetPan = {}, bool forceQuadReload = false,
                             PanoramaCaller caller = PanoramaCaller::User);

    /// Takes away the node and all that the open tour has set: before the next one is read.
    static void ResetTour();

    void Awake() override;

private:
    struct Request {
        std::string nodeId, targetPan;
        bool forceQuadReload = false;
        PanoramaCaller caller = PanoramaCaller::User;
        bool comesBack = false;
    };

    void Open(const Request& request);
    bool GuideComesFirst(const Request& request) const;
    /// Whether the pictures that are shown are also those of this node.
    bool KeepsCube(const Request& request) const;
    Routine LoadAfterFade(Request request);

    /// Takes the old node away and asks for everything of the new one.
    void LoadPanorama(const Request& request);
    void ResetPanorama(bool keepCube);
    void LoadNodes(const std::vector<std::string>& nodes);
    /// On a flat screen its pictures would be half of all memory and traffic for nothing: they come with a headset.
    Routine OpenRightEye();
    /// Goes on until the view is open.
    Routine ShowWhenLoaded(Request request, bool keptCube);
    void LoadExtras();
    Routine CreateAllHotspots(std::string nodeId, int nodeSet);

    void RefuseUnknown(const Request& request);
    bool GoBackFrom(const Request& request);
    Routine AskForMissingTiles();

    /// The last node that was seen, and how the user had come there: they stay there when the next one does not come.
    struct Seen {
        std::string node, previousNode;
        std::set<std::string> nodesVisited;
        std::vector<std::string> nodesVisitOrder;
    };
    Seen seen;
    /// At most one of each is under way; a newer one ends the older one.
    RoutineHandle fading, loading, hotspots, openingRightEye;
    /// The node whose pictures for the right eye have not been asked for.
    std::string closedRightEye;
    /// Listeners and scripts are being told of a new node.
    bool changingNode = false;
};

} // namespace lumora
