#include "skin/elements/SkinFlexLayout.h"

#include "skin/elements/SkinElement.h"
#include "skin/elements/SkinElementClone.h"

namespace lumora {

void SkinFlexLayout::DoLayout() {
    if (std::exchange(isLayingOut, true)) return;
    SkinElement& element = *Get<SkinElement>();
    const CssVRStyles& styles = element.advanced.css_vr_styles;
    // Sides are in the order top, right, bottom, left.
    const int axis = styles.flexDirection.starts_with("row") ? 0 : 1, across = 1 - axis;
    const int lead = axis == 0 ? 3 : 0, trail = axis == 0 ? 1 : 2;
    const float forward = axis == 0 ? 1 : -1;
    const float lowPadding = styles.padding[axis == 0 ? 2 : 3], highPadding = styles.padding[axis == 0 ? 0 : 1];

    std::vector<Object*> children(element.Content().GetObject().Children());
    std::erase_if(children, [](Object* child) { return !child->Active(); });
    if (styles.flexDirection.ends_with("-reverse")) std::ranges::reverse(children);
    float offset = styles.padding[lead];
    for (Object* object : children) {
        if (auto* child = object->Get<SkinElement>()) {
            const glm::vec4& margin = child->advanced.css_vr_styles.margin;
            glm::vec2 place;
            place[axis] = forward * (offset + margin[lead]);
            place[across] = glm::mix(lowPadding, -highPadding, AnchorPoint(child->position.anchor)[across]);
            child->PlaceInFlex(axis, place);
            offset += margin[lead] + child->OuterSize()[axis] + margin[trail] + styles.flexGap;
        } else if (auto* clone = object->Get<SkinElementClone>()) {
            Rectangle& cell = *object->Get<Rectangle>();
            glm::vec2 point = cell.Pivot(), place = cell.Position();
            point[axis] = float(axis), place[axis] = forward * offset;
            if (!clone->isDragging) cell.Pin(point, place, cell.Size());
            offset += cell.Size()[axis] + styles.flexGap;
        }
    }
    // The size of a cloner is that of a single cell.
    if (!children.empty() && element.skin_type != "cloner") {
        glm::vec2 size = element.Size();
        size[axis] = offset - styles.flexGap + styles.padding[trail];
        element.SetSize(size.x, size.y);
    }
    isLayingOut = false;
}

} // namespace lumora
