#pragma once

#include "engine/ui/Rectangle.h"
#include "skin/elements/SkinElementSubComponent.h"

#include <pugixml.hpp>

namespace lumora {

/// The type "mark": it stands for one node, and a click leads there. Its looks are copies of other elements, in which
/// the node's placeholders hold.
class SkinElementMarker : public SkinElementSubComponent {
public:
    /// One of a map, at the middle of `place`. Where the skin has no element with this id, it gets the player's own
    /// look.
    static void Create(Rectangle& place, SkinElement& map, const std::string& nodeId, const std::string& lookId);

    void InitElement() override;
    void OnPointerStateChanged() override { ComeToFront(); }

private:
    pugi::xml_node FindLook(const std::string& id) const;
    Ref<Object> CreateSubElement(std::string name, const pugi::xml_node& look);
    void TakePlaceholders();
    void UpdateStatus();
    void ShowStatus();
    /// Over the other markers of its map, while it is the current one or is pointed at.
    void ComeToFront();

    std::string nodeid;
    pugi::xml_node normalLook;
    Ref<Object> normalElement, activeElement;
    bool anchorControlledByMap = false;
};

} // namespace lumora
