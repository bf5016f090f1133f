#pragma once

#include "engine/scene/Tween.h"
#include "engine/ui/Rectangle.h"
#include "skin/elements/ElementHotspot.h"
#include "skin/elements/ElementRecords.h"
#include "skin/elements/SkinElementSubComponent.h"
#include "skin/reading/ElementProperties.h"

#include <array>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

namespace lumora {

class BlurredBackdrop;
class CanvasGroup;
class ElementControl;
class Plate;
class SkinCanvasHolder;
class SkinElementActions;
class SkinElementClone;
class SkinElementLogic;
class SkinFlexLayout;

/// How a value reaches its target. In milliseconds; with zeros it is there at once.
struct Transition {
    float time = 0, delay = 0;
    Ease ease = Ease::SineInOut;
};

/// An element of a skin, of any type: its ids, its place in the tree, and the functions that actions, logic and
/// pointers use for all types.
class SkinElement : public Component {
public:
    /// Makes an object with the rectangles that every element has. The caller adds the component of its type, fills in
    /// its ids and its place, and calls InitElement.
    static SkinElement& Create(std::string name, Object& parent);
    void OnDestroy() override;

    // Ids and type.
    std::string skin_id, skin_type;
    pugi::xml_node xmlNode;
    ElementProperties elementDict;

    // Place in the tree.
    Ref<SkinElement> parentElement;
    std::vector<Ref<SkinElement>> childElements;
    Ref<SkinCanvasHolder> rootCanvasHolder;
    /// The hotspot and the map's marker to which the element belongs, and whose placeholders are valid in it. For a
    /// hotspot, this is the element itself.
    Ref<SkinElement> parentHotspot, parentMarker;
    Ref<SkinElementClone> parentClone;

    // Other components of the element; each of them may be missing.
    Ref<SkinElementSubComponent> elementComponent;
    Ref<SkinElementActions> elementActions;
    Ref<SkinElementLogic> elementLogic;
    Ref<ElementControl> elementControl;
    Ref<SkinFlexLayout> flexLayout;

    /// Reads the properties and places the element, then sets up its type, its logic and its actions. Call it for
    /// parents first.
    void InitElement();
    /// Call this once all elements below are set up: sorts and places them, and shows or hides this element.
    void FinishLayout();
    bool initialized = false;

    ElementPosition position;
    ElementAppearance appearance;
    ElementAdvanced advanced;
    ElementRectangle rectangle;
    float marginTop = 0, marginRight = 0, marginBottom = 0, marginLeft = 0;
    float paddingTop = 0, paddingRight = 0, paddingBottom = 0, paddingLeft = 0;
    /// Set for a hotspot, an area or a marker; null for all others.
    std::unique_ptr<ElementHotspot> hotspot;

    /// The outer rectangle is anchored and sized; the one within it turns and scales.
    Ref<Rectangle> posTransform, scaleTransform;
    Ref<CanvasGroup> canvasGroup;
    /// Set for an element whose style blurs the things behind it.
    Ref<BlurredBackdrop> backdrop;
    /// The parent of the element's children.
    Rectangle& Content();
    /// Adds a rectangle for drawings of the element's type: within the border, over the background, below the children.
    Rectangle& AddGraphic(std::string name);

    // For actions and logic.
    void SetVisible(bool visible);
    void SetAlpha(float alpha, Transition transition = {});
    void SetPosition(float x, float y, Transition transition = {});
    /// Moves to lengths of a style sheet, counted from this anchor as skins do. They follow the parent's size.
    void SetPositionTransition(std::string x, std::string y, int anchor, Transition transition = {});
    /// For the element's content, which from now on decides about each length that it changes.
    void SetSize(float width, float height);
    void SetSizeTransition(std::string width, std::string height, Transition transition = {});
    void SetScale(float x, float y, Transition transition = {});
    void SetAngle(float degrees, Transition transition = {});
    void SetBackgroundColor(Colour colour, Transition transition = {});
    void SetBorderColor(Colour colour, Transition transition = {});
    void SetBorderWidth(int width, Transition transition = {});
    void SetBorderRadius(int radius, Transition transition = {});
    void SetValue(const std::string& actionvalue, const std::string& actionvalue2 = {});
    static Ease GetEaseType(std::string_view timingFunction);

    // Layout.
    /// The present size: within the border; with the border; and with all clones.
    glm::vec2 Size() const { return shownSize; }
    glm::vec2 OuterSize() const;
    /// The size to which percentages refer.
    glm::vec2 ReferenceSize() const;
    /// Within the border: lower left, upper left, upper right, lower right.
    glm::vec4 CornerRadii() const;
    /// The present colour, also during a transition.
    const Colour& ShownBackground() const { return shownRectangle.backgroundcolor; }
    /// In pixels. A text that is no length is reported to the author.
    float ParseCSSValue(const std::string& css, float reference, float fallback = 0) const;
    /// Shows the element if it is visible and not fully faded.
    void CheckVisibility();
    void RecalculateCSSLayout(float parentWidth, float parentHeight);
    /// Shows the element this far from its place, and in another size, without a change to what its skin knows.
    void MoveAside(glm::vec2 way, float scale);
    /// In a headset, moves an element with a distance of its own out of its canvas to that distance. From this eye it
    /// looks the same as before.
    void ApplyZDepth(glm::vec3 eye);
    /// Adapts the size of an element that fits its content.
    void ApplyContentSizing();
    void NotifyContentSizeChanged();
    Event<> onContentSizeChanged;

    // The state that pointers and timers have set.
    bool active = false, mouseOver = false, mouseDown = false;
    /// The element replaces the hotspots that `advanced.hotspotproxy` names, or is part of such an element.
    bool isProxy = false, isProxyChild = false;
    /// The elements that replace this element's hotspot.
    std::vector<Ref<SkinElement>> proxyList;
    /// Makes the element and everything below it belong to this hotspot.
    void SetHotspotContext(SkinElement* hotspotContext);

private:
    friend class SkinFlexLayout;
    void SetTransforms();
    void SetRectangle();
    void SetMask();
    Rectangle& Inset(Rectangle& place) const;
    TweenOptions Timing(Transition transition) const;
    void UpdateTargets(glm::vec2 reference);
    void MovePlace(glm::vec2 formerTarget, Transition transition);
    void MoveSize(glm::vec2 formerTarget, Transition transition);
    void ApplyPlace();
    void ApplySize(glm::vec2 size);
    /// The place along this axis from the parent's leading edge, and across it from the element's own place.
    void PlaceInFlex(int axis, glm::vec2 offset);

    Ref<Rectangle> contentTransform, graphicTransform;
    Ref<Plate> rectBackground;
    // The present values, on their way to those in the records.
    ElementRectangle shownRectangle;
    glm::vec2 shownPlace{0}, shownSize{0};
    float shownAngle = 0;
    /// The way that actions have moved the element from the place that its lengths give.
    glm::vec2 moved{0};
    glm::vec2 aside{0};
    std::array<std::optional<float>, 2> fitted;
    struct FlexPlace {
        int axis;
        glm::vec2 offset;
    };
    std::optional<FlexPlace> flexPlace;
    bool typeReady = false, laidOut = false, sizingToContent = false;
};

} // namespace lumora
