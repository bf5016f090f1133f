#pragma once

#include "engine/scene/Component.h"

#include <set>
#include <string>
#include <vector>

namespace lumora {

/// The origin of a request for a node.
enum class PanoramaCaller {
    User,      ///< a hotspot, a button, a script: a guide who leads this device comes first
    Session,   ///< the guided session itself
    TourStart, ///< the tour has just been read, behind a black view
};

/// The node loader: places one node of the open tour after another around the viewer. Its progress is stored in
/// NodeState, the objects that it places in NodeObjects. When a node can't be loaded, the user is told and ends at
/// another node or in the menu.
class LoadTourData : public Component, public Singleton<LoadTourData> {
public:
    /// Shows a node. `targetPan` says where to look: "pan", "pan/tilt/fov", "$fwd" for straight on, "$bwd" for back, or
    /// empty for the node's own start. Pictures that are shown already are kept, unless `forceQuadReload` asks for new
    /// ones.
    static void OpenPanorama(const std::string& nodeId, const std::string& targetPan = {}, bool forceQuadReload = false,
                             PanoramaCaller caller = PanoramaCaller::User);

    /// Removes the node and everything that the open tour has set. Call this before the next tour is read.
    static void ResetTour();

    void Awake() override;

private:
    struct Request {
        std::string nodeId, targetPan;
        bool forceQuadReload = false;
        PanoramaCaller caller = PanoramaCaller::User;
        bool comesBack = false;
        /// The tour's own start shows nothing.
        bool isSecondChoice = false;
    };

    void Open(const Request& request);
    bool GuideComesFirst(const Request& request) const;
    /// Whether the new node has the same pictures as the present one.
    bool KeepsCube(const Request& request) const;
    Routine LoadAfterFade(Request request);

    /// Removes the old node and starts loading the new one.
    void LoadPanorama(const Request& request);
    void ResetPanorama(bool keepCube);
    void LoadNodes(const std::vector<std::string>& nodes);
    /// Loads the right eye's pictures when a headset is used. On a flat screen they would double memory and traffic for
    /// nothing.
    Routine OpenRightEye();
    /// Runs until the view is open.
    Routine ShowWhenLoaded(Request request, bool keptCube);
    void LoadExtras();
    Routine CreateAllHotspots(std::string nodeId, int nodeSet);

    void RefuseUnknown(const Request& request);
    Routine LeaveDark(Request request, bool& left);
    void ShowInstead(const std::string& node);
    static void TellOfDark(const Request& request, const std::string& message, bool mayHelpToRepeat);
    Routine AskForMissingTiles();

    /// The last node that was seen, and the user's way to it: the user stays there when the next node can't be loaded.
    struct Seen {
        std::string node, previousNode;
        std::set<std::string> nodesVisited;
        std::vector<std::string> nodesVisitOrder;
    };
    Seen seen;
    void NoteSeen(const std::string& node);
    /// The routines that are under way, at most one of each kind: a newer one ends the older one.
    RoutineHandle fading, loading, hotspots, openingRightEye;
    /// The node whose pictures for the right eye were not requested yet.
    std::string closedRightEye;
    /// On while listeners and scripts are told about a new node.
    bool changingNode = false;
};

} // namespace lumora
