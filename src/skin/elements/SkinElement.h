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

/// How a value gets to its target. Milliseconds; without any it is there at once.
struct Transition {
    float time = 0, delay = 0;
    Ease ease = Ease::SineInOut;
};

/// One element of a skin, whatever its type: who it is, where it stands in the tree, and what actions, logic and
/// pointers do with all of them alike.
class SkinElement : public Component {
public:
    /// An object with the rectangles that every element has. Its builder adds the component of its type, fills in
    /// who it is and where it stands, and calls InitElement.
    static SkinElement& Create(std::string name, Object& parent);
    void OnDestroy() override;

    // Who it is.
    std::string skin_id, skin_type;
    pugi::xml_node xmlNode;
    ElementProperties elementDict;

    // Where it stands.
    Ref<SkinElement> parentElement;
    std::vector<Ref<SkinElement>> childElements;
    Ref<SkinCanvasHolder> rootCanvasHolder;
    /// The hotspot and the map's marker that it belongs to, whose placeholders hold in it. A hotspot is its own.
    Ref<SkinElement> parentHotspot, parentMarker;
    Ref<SkinElementClone> parentClone;

    // What stands beside it; each may be missing.
    Ref<SkinElementSubComponent> elementComponent;
    Ref<SkinElementActions> elementActions;
    Ref<SkinElementLogic> elementLogic;
    Ref<ElementControl> elementControl;
    Ref<SkinFlexLayout> flexLayout;

    /// Reads its properties and takes its place, then sets up its type, its logic and its actions. Parents first.
    void InitElement();
    /// Once all below it are set up: orders and lays them out, and shows or hides it.
    void FinishLayout();
    bool initialized = false;

    ElementPosition position;
    ElementAppearance appearance;
    ElementAdvanced advanced;
    ElementRectangle rectangle;
    float marginTop = 0, marginRight = 0, marginBottom = 0, marginLeft = 0;
    float paddingTop = 0, paddingRight = 0, paddingBottom = 0, paddingLeft = 0;
    /// Of a hotspot, an area or a marker; null for all others.
    std::unique_ptr<ElementHotspot> hotspot;

    /// The outer rectangle is anchored and sized; the one within it turns and scales.
    Ref<Rectangle> posTransform, scaleTransform;
    Ref<CanvasGroup> canvasGroup;
    /// Of one whose style blurs what lies behind it.
    Ref<BlurredBackdrop> backdrop;
    /// Where its children hang.
    Rectangle& Content();
    /// For what its type draws: within the border, over the background, below the children.
    Rectangle& AddGraphic(std::string name);

    // What actions and logic do with it.
    void SetVisible(bool visible);
    void SetAlpha(float alpha, Transition transition = {});
    void SetPosition(float x, float y, Transition transition = {});
    /// To lengths of a style sheet, counted as the skin counts from this anchor. They follow the parent's size.
    void SetPositionTransition(std::string x, std::string y, int anchor, Transition transition = {});
    /// For its content, which from now on decides each length that it changes.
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
    /// As it is shown now: within the border; and with it, and with all its clones.
    glm::vec2 Size() const { return shownSize; }
    glm::vec2 OuterSize() const;
    /// What its percentages are of.
    glm::vec2 ReferenceSize() const;
    /// Within the border: lower left, upper left, upper right, lower right.
    glm::vec4 CornerRadii() const;
    /// On its way, while it changes.
    const Colour& ShownBackground() const { return shownRectangle.backgroundcolor; }
    /// Pixels. Its author is told of what is no length.
    float ParseCSSValue(const std::string& css, float reference, float fallback = 0) const;
    /// Shown while it is visible and not wholly faded.
    void CheckVisibility();
    void RecalculateCSSLayout(float parentWidth, float parentHeight);
    /// One with a distance of its own leaves a canvas in space for that distance, and looks as it did from this eye.
    void ApplyZDepth(glm::vec3 eye);
    /// For an element that fits its content.
    void ApplyContentSizing();
    void NotifyContentSizeChanged();
    Event<> onContentSizeChanged;

    // What pointers and timers make of it.
    bool active = false, mouseOver = false, mouseDown = false;
    /// It stands in for the hotspots that `advanced.hotspotproxy` names, or lies in one that does.
    bool isProxy = false, isProxyChild = false;
    /// Those that stand in for its hotspot.
    std::vector<Ref<SkinElement>> proxyList;
    /// All of its tree belongs to this hotspot from now on.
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
    /// From the parent's leading edge along this axis, and from its own place across it.
    void PlaceInFlex(int axis, glm::vec2 offset);

    Ref<Rectangle> contentTransform, graphicTransform;
    Ref<Plate> rectBackground;
    // On their way to what the records say.
    ElementRectangle shownRectangle;
    glm::vec2 shownPlace{0}, shownSize{0};
    float shownAngle = 0;
    /// By actions, from where its lengths put it.
    glm::vec2 moved{0};
    std::array<std::optional<float>, 2> fitted;
    struct FlexPlace {
        int axis;
        glm::vec2 offset;
    };
    std::optional<FlexPlace> flexPlace;
    bool typeReady = false, laidOut = false, sizingToContent = false;
};

} // namespace lumora
