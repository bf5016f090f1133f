// An element's place and size. `position` holds the wanted values, and follows the parent; the visible values move
// towards it.
#include "LUMO-Tools/ParseCSS.h"
#include "skin/SkinGlobals.h"
#include "skin/elements/SkinCanvasHolder.h"
#include "skin/elements/SkinElement.h"
#include "skin/elements/SkinFlexLayout.h"
#include "skin/elements/SkinSortingOrder.h"
#include "skin/logic/ElementTexts.h"
#include "skin/reading/SkinCreator.h"
#include "skin/types/SkinElementText.h"

#include <fmt/format.h>

namespace lumora {

namespace {

constexpr float longestElement = 1e6;

/// A move that turns back halfway takes half its time.
Transition ForRemainingWay(Transition transition, glm::vec2 shown, glm::vec2 formerTarget, glm::vec2 target) {
    if (float whole = glm::distance(formerTarget, target); whole > 0)
        transition.time *= std::min(glm::distance(shown, target) / whole, 1.0f);
    return transition;
}

} // namespace

float SkinElement::ParseCSSValue(const std::string& css, float reference, float fallback) const {
    bool formatted = css.find("$(") != css.npos;
    auto length =
        ParseCSS::ParseCalcExpression(formatted ? FormatPlaceholders(css, *this) : css, reference,
                                      rootCanvasHolder ? rootCanvasHolder->Viewport() : SkinGlobals::RootCanvas);
    if (length && std::abs(*length) <= longestElement) return *length;
    // The value of a placeholder may be set later.
    if (!formatted && !css.empty())
        SkinCreator::ReportMistake(fmt::format("The element \"{}\" can't be \"{:.60}\" long", skin_id, css));
    return fallback;
}

glm::vec2 SkinElement::ReferenceSize() const {
    if (parentElement) return parentElement->Size();
    return rootCanvasHolder ? rootCanvasHolder->Viewport() : SkinGlobals::RootCanvas;
}

void SkinElement::UpdateTargets(glm::vec2 reference) {
    ElementPosition& p = position;
    auto lengths = [&](const std::string& x, const std::string& y, glm::vec2 fallback) {
        return glm::vec2(ParseCSSValue(x, reference.x, fallback.x), ParseCSSValue(y, reference.y, fallback.y));
    };
    auto place = [&](const std::string& x, const std::string& y, glm::vec2 fallback) {
        return GetCorrectPos(lengths(x, y, GetCorrectPos(fallback, p.anchor)), p.anchor);
    };
    glm::vec2 wanted = place(p.xposcss, p.yposcss, glm::vec2(p.x, p.y) - moved), authored = wanted;
    if (p.xposcss != p.default_xposcss || p.yposcss != p.default_yposcss)
        authored = place(p.default_xposcss, p.default_yposcss, {p.default_x, p.default_y});
    p.x = wanted.x + moved.x, p.y = wanted.y + moved.y;
    p.default_x = authored.x, p.default_y = authored.y;

    authored = wanted = lengths(p.widthcss, p.heightcss, {p.width, p.height});
    if (p.widthcss != p.default_widthcss || p.heightcss != p.default_heightcss)
        authored = lengths(p.default_widthcss, p.default_heightcss, {p.default_width, p.default_height});
    if (!initialized && (p.widthcss.starts_with('-') || p.heightcss.starts_with('-')))
        SkinCreator::ReportMistake(fmt::format("The element \"{}\" is smaller than nothing", skin_id));
    p.width = fitted[0].value_or(std::max(wanted.x, 0.0f)), p.height = fitted[1].value_or(std::max(wanted.y, 0.0f));
    p.default_width = authored.x, p.default_height = authored.y;
}

void SkinElement::ApplyPlace() {
    glm::vec2 point = AnchorPoint(position.anchor), place = shownPlace + aside + glm::vec2(marginLeft, -marginTop);
    // A centred text with a box of its own grows to both sides.
    auto* words = fitted[0] ? Get<SkinElementText>() : nullptr;
    if (words && words->text.autosize && words->text.textalign == AlignX::Centre)
        place.x += (position.default_width - shownSize.x) * (0.5f - point.x);
    if (flexPlace) {
        point[flexPlace->axis] = float(flexPlace->axis);
        place = shownPlace + flexPlace->offset;
        place[flexPlace->axis] = flexPlace->offset[flexPlace->axis];
    }
    posTransform->Pin(point, place, shownSize + 2.0f * float(shownRectangle.borderwidth));
}

void SkinElement::ApplySize(glm::vec2 size) {
    if (std::exchange(shownSize, size) == size) return;
    ApplyPlace();
    // A text may need another height for this width.
    if (typeReady && elementComponent) elementComponent->UpdateSize(size.x, size.y);
    for (auto& child : std::vector(childElements))
        if (child && child->typeReady) child->RecalculateCSSLayout(shownSize.x, shownSize.y);
    NotifyContentSizeChanged();
}

void SkinElement::MovePlace(glm::vec2 formerTarget, Transition transition) {
    glm::vec2 target(position.x, position.y);
    if (target == formerTarget) return;
    Tween::Float(*this, "place", 0, 1, Timing(ForRemainingWay(transition, shownPlace, formerTarget, target)),
                 [this, from = shownPlace](float progress) {
                     shownPlace = glm::mix(from, {position.x, position.y}, progress);
                     ApplyPlace();
                 });
}

void SkinElement::MoveSize(glm::vec2 formerTarget, Transition transition) {
    glm::vec2 target(position.width, position.height);
    if (target == formerTarget) return;
    Tween::Float(*this, "size", 0, 1, Timing(ForRemainingWay(transition, shownSize, formerTarget, target)),
                 [this, from = shownSize](float progress) {
                     glm::vec2 now = glm::mix(from, {position.width, position.height}, progress);
                     ApplySize({fitted[0].value_or(now.x), fitted[1].value_or(now.y)});
                 });
}

void SkinElement::SetPosition(float x, float y, Transition transition) {
    if (!(std::abs(x) + std::abs(y) <= longestElement)) return;
    glm::vec2 former(position.x, position.y);
    moved += glm::vec2(x, y) - former;
    position.x = x, position.y = y;
    MovePlace(former, transition);
}

void SkinElement::SetPositionTransition(std::string x, std::string y, int anchor, Transition transition) {
    glm::vec2 former(position.x, position.y);
    position.xposcss = std::move(x), position.yposcss = std::move(y);
    position.anchor = anchor;
    moved = {};
    UpdateTargets(ReferenceSize());
    MovePlace(former, transition);
}

void SkinElement::SetSizeTransition(std::string width, std::string height, Transition transition) {
    glm::vec2 former(position.width, position.height);
    position.widthcss = std::move(width), position.heightcss = std::move(height);
    UpdateTargets(ReferenceSize());
    MoveSize(former, transition);
}

void SkinElement::SetSize(float width, float height) {
    glm::vec2 size(width, height);
    for (int axis : {0, 1}) {
        size[axis] = size[axis] > 0 ? std::min(size[axis], longestElement) : 0;
        if (size[axis] == shownSize[axis]) continue;
        fitted[size_t(axis)] = (axis == 0 ? position.width : position.height) = size[axis];
    }
    ApplySize(size);
}

void SkinElement::RecalculateCSSLayout(float parentWidth, float parentHeight) {
    UpdateTargets({parentWidth, parentHeight});
    if (!Tween::Running(*this, "place")) shownPlace = {position.x, position.y};
    ApplyPlace();
    if (!Tween::Running(*this, "size")) ApplySize({position.width, position.height});
}

void SkinElement::MoveAside(glm::vec2 way, float scale) {
    aside = way;
    GetObject().SetLocalScale(scale);
    ApplyPlace();
}

void SkinElement::ApplyZDepth(glm::vec3 eye) {
    Object& object = GetObject();
    posTransform->SetDepth(0);
    ApplyPlace();
    object.SetLocalScale(1);
    float wanted = advanced.css_vr_styles.distance;
    if (wanted <= 0 || !rootCanvasHolder || rootCanvasHolder->GetCanvas().GetKind() != Canvas::Kind::World) return;
    glm::vec3 sight = object.Position() - eye;
    float depth = glm::dot(sight, rootCanvasHolder->Content().Rotation() * glm::vec3(0, 0, 1));
    if (depth <= 0) return;
    object.SetPosition(eye + sight * (wanted / depth));
    object.SetLocalScale(wanted / depth);
}

void SkinElement::PlaceInFlex(int axis, glm::vec2 offset) {
    flexPlace = {axis, offset};
    ApplyPlace();
}

void SkinElement::FinishLayout() {
    SkinSortingOrder::ReorderSiblingsByZindex(*this);
    SkinSortingOrder::RefreshElementDistance(*this);
    if (advanced.css_vr_styles.isFlex && !flexLayout) flexLayout = GetObject().Add<SkinFlexLayout>();
    if (elementComponent) elementComponent->OnChildrenReady();
    laidOut = true;
    ApplyContentSizing();
    CheckVisibility();
}

void SkinElement::ApplyContentSizing() {
    const CssVRStyles& styles = advanced.css_vr_styles;
    if (!laidOut || !(flexLayout || styles.fitContentWidth || styles.fitContentHeight)) return;
    if (std::exchange(sizingToContent, true)) return;
    if (flexLayout) flexLayout->DoLayout();
    glm::vec2 reach(0);
    for (auto& child : childElements) {
        if (!child || !child->GetObject().Active()) continue;
        glm::vec2 margin(child->marginRight, child->marginBottom);
        reach = glm::max(reach, glm::abs(child->posTransform->Position()) + child->OuterSize() + margin);
    }
    SetSize(styles.fitContentWidth && reach.x > 0 ? reach.x + paddingRight : shownSize.x,
            styles.fitContentHeight && reach.y > 0 ? reach.y + paddingBottom : shownSize.y);
    sizingToContent = false;
}

glm::vec2 SkinElement::OuterSize() const {
    glm::vec2 size = skin_type == "cloner" && typeReady ? elementComponent->GetContentSize() : shownSize;
    return size + 2.0f * float(shownRectangle.borderwidth);
}

void SkinElement::NotifyContentSizeChanged() {
    onContentSizeChanged();
    if (parentElement) parentElement->ApplyContentSizing();
}

} // namespace lumora
