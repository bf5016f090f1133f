/*
 * Shows a fader on a canvas bound to one eye's camera and passes pointer events on to the fader's
 * own catcher. Create builds the layers once; Show then copies order, opacity, ray blocking and
 * colour from the fader, so that its fades and colour changes are seen here too.
 */
#include "skin/pointers/FaderView.h"

#include "engine/ui/BlurredBackdrop.h"
#include "skin/elements/SkinElement.h"
#include "skin/pointers/SkinPointerCatcher.h"
#include "ui/look/DrawingOrder.h"

namespace lumora {

void FaderView::Create(SkinElement& fader, Camera& eye, Object& parent) {
    Object& object = Canvas::CreateOnScreen("FaderCanvas-" + eye.GetObject().Name(), 0, &parent).GetObject();
    // The same distance as the pop-ups, so that a laser ends there.
    constexpr float distance = 2;
    object.Get<Canvas>()->SetKind(Canvas::Kind::Camera, &eye, distance);
    DrawingOrder::Put(*object.Get<Canvas>(), DrawingOrder::Skin);
    object.Add<CanvasGroup>();
    auto& view = object.Add<FaderView>();
    view.fader = fader;
    // The blur is made before the colour so that it lies behind it. Without a blur radius there is
    // no such layer.
    if (float blur = fader.advanced.css_vr_styles.backdropBlur; blur > 0)
        Rectangle::Create("Blurred", object).Fill().GetObject().Add<BlurredBackdrop>().SetLook(blur, glm::vec4(0));
    view.colour = Rectangle::Create("FaderImage", object).Fill().GetObject().Add<Plate>();
    // A permeable fader lets pointers through to what lies behind.
    view.colour->pointerTarget = !fader.advanced.permeable;
}

void FaderView::Show(int order) {
    Get<Canvas>()->order = order;
    // Unlike the pointer handlers, this needs a fader that still exists.
    CanvasGroup::Effect effect = CanvasGroup::On(fader->GetObject());
    Get<CanvasGroup>()->alpha = effect.alpha;
    Get<CanvasGroup>()->blocksRays = effect.blocksRays;
    if (colour->Tint() != fader->ShownBackground()) colour->SetTint(fader->ShownBackground());
}

void FaderView::OnPointerEnter(PointerEvent& event) {
    if (fader) fader->Get<SkinPointerCatcher>()->HandleEnter(event.pointer, event.source.Get());
}

void FaderView::OnPointerExit(PointerEvent& event) {
    if (fader) fader->Get<SkinPointerCatcher>()->HandleExit(event.pointer);
}

void FaderView::OnPointerDown(PointerEvent& event) {
    if (fader && event.button == MouseButton::Left) fader->Get<SkinPointerCatcher>()->HandleDown(event.pointer);
}

void FaderView::OnPointerUp(PointerEvent& event) {
    if (fader && event.button == MouseButton::Left)
        fader->Get<SkinPointerCatcher>()->HandleUp(event.pointer, fader.Get());
}

void FaderView::OnPointerClick(PointerEvent& event) {
    // The click carries a pointer id of its own and a zero position, not those of the event.
    if (fader && event.button == MouseButton::Left)
        fader->Get<SkinPointerCatcher>()->HandleClick(PointerId::Fader, glm::vec2(0));
}

} // namespace lumora
