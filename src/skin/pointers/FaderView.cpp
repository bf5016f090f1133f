#include "skin/pointers/FaderView.h"

#include "engine/graphics/Renderer.h"
#include "skin/elements/SkinElement.h"
#include "skin/pointers/SkinPointerCatcher.h"
#include "ui/look/DrawingOrder.h"

namespace lumora {

static constexpr float blurResolutionScale = 0.25f;

void FaderView::Create(SkinElement& fader, Camera& eye, bool withColour, Object& parent) {
    Object& object = Canvas::CreateOnScreen("FaderCanvas-" + eye.GetObject().Name(), 0, &parent).GetObject();
    // The same distance as the pop-ups, so that a laser ends there.
    constexpr float distance = 2;
    object.Get<Canvas>()->SetKind(Canvas::Kind::Camera, &eye, distance);
    DrawingOrder::Put(*object.Get<Canvas>(), DrawingOrder::Skin);
    object.Add<CanvasGroup>();
    auto& view = object.Add<FaderView>();
    view.fader = fader;
    if (fader.advanced.css_vr_styles.backdropBlur > 0) view.AddBlur(eye);
    if (!withColour) return;
    view.colour = Rectangle::Create("FaderImage", object).Fill().GetObject().Add<Plate>();
    view.colour->pointerTarget = !fader.advanced.permeable;
}

void FaderView::Show(int order) {
    Get<Canvas>()->order = order;
    CanvasGroup::Effect effect = CanvasGroup::On(fader->GetObject());
    Get<CanvasGroup>()->alpha = effect.alpha;
    Get<CanvasGroup>()->blocksRays = effect.blocksRays;
    if (colour && colour->Tint() != fader->ShownBackground()) colour->SetTint(fader->ShownBackground());
}

void FaderView::AddBlur(Camera& eye) {
    blurred = Rectangle::Create("Blurred", GetObject()).Fill().GetObject().Add<Picture>();
    blurred->pointerTarget = false;
    sceneCamera = Object::Create("FaderSceneCam", GetObject()).Add<Camera>();
    sceneCamera->SetEnabled(false);
    blurMaterial.emplace("blur");
    eye.beforeRender.Add(*this, [this, &eye] { RenderBlur(eye); });
}

void FaderView::RenderBlur(const Camera& eye) {
    if (!fader) return;
    glm::ivec2 size = glm::max(glm::ivec2(eye.PixelSize() * blurResolutionScale), 64);
    Camera& scene = *sceneCamera;
    if (!scene.target || glm::ivec2(scene.PixelSize()) != size) {
        scene.target = std::make_shared<RenderTarget>(size.x, size.y);
        between = std::make_unique<RenderTarget>(size.x, size.y, false);
        blurred->SetTexture(scene.target->Picture());
    }
    scene.GetObject().SetPosition(eye.GetObject().Position());
    scene.GetObject().SetRotation(eye.GetObject().Rotation());
    scene.SetWindow(eye.Window());
    scene.farPlane = eye.farPlane;
    scene.mask = eye.mask & (LayerBit(Layer::LeftEye) | LayerBit(Layer::RightEye) | LayerBit(Layer::BothEyes));
    scene.Render();

    glm::vec2 reach = 2 * fader->advanced.css_vr_styles.backdropBlur / eye.PixelSize();
    blurMaterial->Set("_Reach", glm::vec4(reach.x, 0, 0, 0));
    Renderer::Blit(scene.target->Picture(), *between, *blurMaterial);
    blurMaterial->Set("_Reach", glm::vec4(0, reach.y, 0, 0));
    Renderer::Blit(between->Picture(), *scene.target, *blurMaterial);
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
    if (fader && event.button == MouseButton::Left)
        fader->Get<SkinPointerCatcher>()->HandleClick(PointerId::Fader, glm::vec2(0));
}

} // namespace lumora
