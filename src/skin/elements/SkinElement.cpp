#include "skin/elements/SkinElement.h"

#include "engine/ui/Graphic.h"
#include "skin/SkinGlobals.h"
#include "skin/elements/SkinCanvasHolder.h"
#include "skin/logic/SkinElementActions.h"
#include "skin/logic/SkinElementLogic.h"
#include "skin/pointers/HotspotProxies.h"
#include "skin/pointers/SkinPointerCatcher.h"
#include "skin/reading/SkinCreator.h"
#include "skin/types/SkinElementScrollArea.h"
#include "state/tour/NodeState.h"
#include "ui/look/DrawingOrder.h"

#include <fmt/format.h>

namespace lumora {

SkinElement& SkinElementSubComponent::Element() const { return *Get<SkinElement>(); }

glm::vec2 SkinElementSubComponent::GetContentSize() const { return Element().Size(); }

SkinElement& SkinElement::Create(std::string name, Object& parent) {
    Rectangle& outer = Rectangle::Create(std::move(name), parent);
    auto& element = outer.GetObject().Add<SkinElement>();
    element.posTransform = outer;
    element.scaleTransform = Rectangle::Create("Scale", outer).Fill();
    element.canvasGroup = outer.GetObject().Add<CanvasGroup>();
    outer.GetObject().Add<SkinPointerCatcher>();
    return element;
}

void SkinElement::OnDestroy() { SkinGlobals::RemoveElement(*this); }

void SkinElement::InitElement() {
    position = ParsePosition(elementDict);
    appearance = ParseAppearance(elementDict);
    advanced = ParseAdvanced(elementDict);
    shownRectangle = rectangle = ParseRectangle(elementDict);
    const CssVRStyles& styles = advanced.css_vr_styles;
    marginTop = styles.margin[0], marginRight = styles.margin[1];
    marginBottom = styles.margin[2], marginLeft = styles.margin[3];
    paddingTop = styles.padding[0], paddingRight = styles.padding[1];
    paddingBottom = styles.padding[2], paddingLeft = styles.padding[3];
    JoinHotspotProxies(*this);
    SetTransforms();
    typeReady = true;
    if (elementComponent) elementComponent->InitElement();
    StartElementRules(*this);
    initialized = true;
}

void SkinElement::SetTransforms() {
    UpdateTargets(ReferenceSize());
    shownPlace = {position.x, position.y};
    shownSize = {position.width, position.height};
    scaleTransform->SetPivot(AnchorPoint(appearance.center)).Fill();
    scaleTransform->GetObject().SetLocalScale(glm::vec3(appearance.scalex, appearance.scaley, 1));
    scaleTransform->GetObject().SetLocalRotation(Euler(0, 0, -(shownAngle = appearance.angle)));
    canvasGroup->alpha = appearance.alpha;
    ApplyPlace();
    SetRectangle();
}

Rectangle& SkinElement::Content() {
    if (!contentTransform) {
        contentTransform = Inset(Rectangle::Create("ContentArea", *scaleTransform));
        SetMask();
    }
    return *contentTransform;
}

Rectangle& SkinElement::AddGraphic(std::string name) {
    Object& inner = scaleTransform->GetObject();
    if (!graphicTransform) {
        graphicTransform = Inset(Rectangle::Create("Graphics", inner));
        graphicTransform->GetObject().SetSiblingIndex(int(bool(backdrop)) + int(bool(rectBackground)));
        SetMask();
    }
    return Rectangle::Create(std::move(name), *graphicTransform).Fill();
}

TweenOptions SkinElement::Timing(Transition transition) const {
    // Logic that runs while the element is being made sets its first state, without a transition.
    if (!initialized) return {};
    auto seconds = [](float milliseconds) { return milliseconds > 0 ? std::min(milliseconds / 1000, 1e6f) : 0; };
    return {seconds(transition.time), seconds(transition.delay), transition.ease};
}

Ease SkinElement::GetEaseType(std::string_view timingFunction) {
    if (timingFunction == "linear" || timingFunction == "step") return Ease::Linear;
    if (timingFunction == "easein") return Ease::SineIn;
    if (timingFunction == "easeout") return Ease::SineOut;
    return timingFunction == "easeinout" ? Ease::CubicInOut : Ease::SineInOut;
}

void SkinElement::CheckVisibility() {
    bool shown = appearance.visible && (canvasGroup->alpha > 0 || appearance.alpha > 0);
    if (shown == GetObject().Active()) return;
    Ref<SkinElement> self = this;
    GetObject().SetActive(shown);
    if (!self) return;
    // While a place opens, its skin appears as a whole: nothing was opened after anything else.
    bool onSkin = rootCanvasHolder && rootCanvasHolder->canvasType == SkinCanvasHolder::CanvasType::Canvas;
    if (shown && onSkin && initialized && !advanced.permeable && !NodeState::nodesLoading)
        DrawingOrder::PutBehindSkin(GetObject());
    if (elementComponent) shown ? elementComponent->OnShow() : elementComponent->OnHide();
    if (!self || !parentElement) return;
    parentElement->ApplyContentSizing();
    // A scroll area must know about elements that appear in it.
    if (auto* area = parentElement->Get<SkinElementScrollArea>()) area->ContentChanged();
}

void SkinElement::SetVisible(bool visible) {
    if (std::exchange(appearance.visible, visible) != visible) CheckVisibility();
}

void SkinElement::SetAlpha(float alpha, Transition transition) {
    alpha = alpha > 0 ? std::min(alpha, 1.0f) : 0;
    if (std::exchange(appearance.alpha, alpha) == alpha) return;
    // An invisible element does not fade: it has its opacity at once.
    TweenOptions timing = appearance.visible ? Timing(transition) : TweenOptions();
    timing.done = [this] { CheckVisibility(); };
    Ref<SkinElement> self = this;
    Tween::Float(*this, "alpha", canvasGroup->alpha, alpha, timing, [this](float now) { canvasGroup->alpha = now; });
    if (self) CheckVisibility();
}

void SkinElement::SetScale(float x, float y, Transition transition) {
    if (!std::isfinite(x + y) || (x == appearance.scalex && y == appearance.scaley)) return;
    appearance.scalex = x, appearance.scaley = y;
    Tween::Scale(scaleTransform->GetObject(), {x, y, 1}, Timing(transition));
}

void SkinElement::SetAngle(float degrees, Transition transition) {
    if (!std::isfinite(degrees) || std::exchange(appearance.angle, degrees) == degrees) return;
    Tween::Float(*this, "angle", shownAngle, degrees, Timing(transition),
                 [this](float now) { scaleTransform->GetObject().SetLocalRotation(Euler(0, 0, -(shownAngle = now))); });
}

void SkinElement::SetValue(const std::string& actionvalue, const std::string& actionvalue2) {
    if (elementComponent && elementComponent->SetValue(actionvalue, actionvalue2)) return;
    SkinCreator::ReportMistake(fmt::format("The element \"{}\" is a {}, which takes no value", skin_id, skin_type));
}

void SkinElement::SetHotspotContext(SkinElement* hotspotContext) {
    parentHotspot = hotspotContext;
    MarkLogicDirty(*this);
    if (elementComponent) elementComponent->OnContextChanged();
    for (auto& child : std::vector(childElements))
        if (child) child->SetHotspotContext(hotspotContext);
}

} // namespace lumora
