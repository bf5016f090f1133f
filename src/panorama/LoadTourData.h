#pragma once

#include "engine/scene/Component.h"

#include <string>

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
    /// Shows a node. `targetPan` says where to look: an angle, "$fwd" for straight on, "$bwd" for back, or empty for
    /// the node's own start. Pictures that are shown already stay, unless `forceQuadReload` asks for new ones.
    static void OpenPanorama(const std::string& nodeId, const std::string& targetPan = {}, bool forceQuadReload = false,
                             PanoramaCaller caller = PanoramaCaller::User);

    /// Takes away the node and all that the open tour has set: before the next one is read.
    static void ResetTour();
};

} // namespace lumora
