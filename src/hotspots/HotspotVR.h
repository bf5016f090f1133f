#pragma once

#include "engine/scene/Object.h"
#include "foundation/Record.h"

#include <string>
#include <string_view>

namespace lumora {

class DescriptionHandler;
class HotspotMark;

/// A mark on the picture, an arrow on the ground, or an area of the picture.
enum class HotspotType { Normal, Arrow, Poly };

/// Where a description opens, from its mark. Center: wherever there is room.
enum class ImageAlignment { Center, Left, Right, Top, Bottom };

/// What lies over what among the things of a node.
namespace HotspotOrder {
inline constexpr int Area = -10, Mark = 0, Hovered = 1, Open = 2;
}

/// A hotspot of the node that is shown. It knows what the tour says of it, shows its name under the pointer, and a
/// click on it leads on: to another place, to what it has to show, or to its description.
class HotspotVR : public Component {
public:
    void Awake() override;

    // What its creator knows.
    HotspotType hotspotType = HotspotType::Normal;
    std::string nodeId;
    int nodeSetIndex = -1, targetNodeSetIndex = -1;
    /// Degrees and metres.
    float pan = 0, tilt = 0, distance = 0;
    /// The name of the same hotspot's object for the other eye.
    std::string otherHotspot;
    /// All that the tour says of it.
    Record hotspotDict;
    /// The hotspot in whose description it stands.
    Ref<HotspotVR> parentHotspot;

    /// Reads the rest from `hotspotDict`. Once, when everything above stands.
    void Init();

    // What Init has read. Titles and descriptions are in the tour's own language.
    std::string hotspotId, hotspotSkinId, x_mode, x_url, x_targetnode, targetTitle, targetDesc, targetNodePan;
    std::string vrScriptOnStart, vrScriptOnClick, vrScriptOnClose, vrScriptOnEnter, vrScriptOnExit;
    ImageAlignment imageAlignment = ImageAlignment::Center;

    // What pointers do.
    void MyPointerEnter();
    void MyPointerLeave();
    /// Also called by scripts, by its own timer, and for a click on another device.
    void MyClick();

    // What it shows.
    void SetTitle(std::string_view title);
    void SetVisited(bool visited);
    bool IsOpen() const { return isOpen; }
    /// Called by what it has opened, when that closes.
    void Close();
    void CloseDescription();

    // How it stands, for somebody who watches this device: JSON.
    std::string GetState() const;
    void SetState(std::string_view json);

private:
    bool isOpen = false;
};

} // namespace lumora
