#include "ui/look/PointerLooks.h"

#include "foundation/edition/Customization.h"
#include "foundation/ports/ViewDistances.h"
#include "ui/canvases/Fades.h"
#include "ui/look/Look.h"
#include "xr/pointing/ControllerHandler.h"

namespace lumora {

namespace {

constexpr float dotSize = 12, ringSize = 40, ringWidth = 5, inkEdge = 2, laserWidth = 2;

/// A pointer ends at the first object in its way, so nothing lies before it: it can be drawn over everything, without a
/// depth test.
void DrawOnTop(Drawable& drawn, int order) {
    drawn.sortingLayer = SortingLayer::GUI;
    drawn.order = order;
}

void AddName(ReticleHandler& reticle, Rectangle& canvas) {
    Rectangle& plate = Rectangle::Create("Title", canvas);
    Look::AddSmallPlate(plate);
    reticle.textPlate = plate;
    reticle.reticleText = Look::AddText("Text", plate, {}, Look::name);
}

void AddReticle(Object& pointer) {
    auto& reticle = Object::Create("Reticle", pointer).Add<ReticleHandler>();
    Object& object = Object::Create("Canvas", reticle.GetObject());
    object.SetLayer(Layer::NotMagnified);
    Rectangle& canvas = object.Add<Rectangle>();
    auto& drawn = object.Add<Canvas>();
    drawn.SetKind(Canvas::Kind::World);
    DrawOnTop(drawn, 30000);
    // The name of an area is read in a window, too, where the hint or a skin's bar lies over the area.
    drawn.amongScreens = true;
    reticle.reticleCanvas = object.Add<CanvasGroup>();
    reticle.reticleCanvas->alpha = 0;
    reticle.reticleCanvas->blocksRays = false;

    AddName(reticle, canvas);
    // Objects that the user looks at may have the ring's own colour, so the track gives the ring a dark edge.
    Ring& ring = Look::AddProgressRing("Loader", canvas, ringSize + 2 * inkEdge, ringWidth + 2 * inkEdge, Look::ink);
    ring.SetThickness(ringWidth).Place().Fill(inkEdge, inkEdge, inkEdge, inkEdge);
    reticle.reticleLoader = ring;
    reticle.loaderTrack = ring.GetObject().Parent();
    Rectangle& dot = Rectangle::Create("Dot", canvas, glm::vec2(dotSize));
    Look::AddPlate(dot, dotSize / 2, Look::white, inkEdge, Look::ink);
    reticle.reticleDot = dot.GetObject();
}

void Dress(Object& pointer) {
    AddReticle(pointer);
    auto* laser = pointer.Get<LineRenderer>();
    if (!laser) return;
    laser->width = 0;
    laser->widening = laserWidth * ViewDistances::headsetUnit;
    laser->startColour = laser->endColour = Look::Hex(0xffffff, 0.7f);
    DrawOnTop(*laser, 29999);
}

/// At the end of a laser, an edition may show a picture instead of the dot.
void ShowReticleSprite(const ControllerHandler& handler) {
    TexturePtr sprite = LoadEditionPicture(Customization::Get().appSettings.reticleSprite);
    if (!sprite) return;
    for (auto& laser : {handler.leftController, handler.rightController, handler.leftHandTracking,
                        handler.rightHandTracking, handler.playerController}) {
        Object& dot = *laser->GetBelow<ReticleHandler>(true)->reticleDot;
        dot.Get<Plate>()->Destroy();
        dot.Get<Rectangle>()->SetSizeOffset(glm::vec2(ringSize));
        dot.Add<Picture>().SetTexture(sprite);
    }
}

} // namespace

void BuildPointers(const CameraRig& rig) { ShowReticleSprite(ControllerHandler::Build(rig, Dress)); }

} // namespace lumora
