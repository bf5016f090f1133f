#pragma once

#include "engine/ui/Rectangle.h"
#include "skin/elements/SkinElementSubComponent.h"

#include <pugixml.hpp>

namespace lumora {

/// The type "mark": it represents a node, and a click leads there. Its looks are copies of other elements, in which the
/// node's placeholders are valid.
class SkinElementMarker : public SkinElementSubComponent {
public:
    /// Makes a marker of a map, at the middle of `place`. When the skin has no element with this id, the marker gets
    /// the player's own look.
    static void Create(Rectangle& place, SkinElement& map, const std::string& nodeId, const std::string& lookId);

    void InitElement() override;
    void Start() override;
    void OnPointerStateChanged() override { ComeToFront(); }

private:
    pugi::xml_node FindLook(const std::string& id) const;
    Ref<Object> CreateSubElement(std::string name, const pugi::xml_node& look);
    void TakePlaceholders();
    void UpdateStatus();
    void ShowStatus();
    /// Draws the marker over the others, while it is the current one or a pointer is on it.
    void ComeToFront();

    std::string nodeid;
    pugi::xml_node normalLook;
    Ref<Object> normalElement, activeElement;
    bool anchorControlledByMap = false;
    /// Whether the "activate" actions ran last, or the "deactivate" ones.
    bool activated = false;
};

} // namespace lumora
