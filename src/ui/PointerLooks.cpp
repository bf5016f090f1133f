/*
 * Gives pointers their look. BuildPointers passes Dress to ControllerHandler::Build, and Dress
 * puts a reticle on the pointer object it is given and styles the laser if there is one. The parts
 * of the reticle are built here, but they are stored in the fields of its ReticleHandler.
 */
#include "ui/PointerLooks.h"

#include "ui/Look.h"
#include "xr/ControllerHandler.h"

namespace lumora {

namespace {

/// A pointer ends on the first thing that it meets, so it lies before all that is drawn without depth.
void DrawOnTop(Drawable& drawn, int order) {
    drawn.sortingLayer = SortingLayer::GUI;
    drawn.order = order;
}

void AddName(ReticleHandler& reticle, Rectangle& canvas) {
    constexpr float height = 36, aside = 20, inset = 15;
    LineLayout& row = Look::AddRow("Title", canvas);
    row.padding = {inset, 0, inset, 0};
    row.GetObject().Add<FitContent>().width = true;
    // The pivot is in the middle of the left edge, so a longer name grows to the right and its
    // plate stays 20 units from the centre. The width comes from FitContent, hence the 0 here.
    Rectangle& plate = row.Get<Rectangle>()->SetPivot({0, 0.5f}).SetPosition({aside, 0}).SetSizeOffset({0, height});
    Look::AddSmallPlate(plate);
    reticle.textPlate = plate;
    reticle.reticleText = Look::AddText("Text", plate, {}, Look::name);
}

void AddReticle(Object& pointer) {
    constexpr float dotSize = 12, ringSize = 40, ringWidth = 5;
    auto& reticle = Object::Create("Reticle", pointer).Add<ReticleHandler>();
    Object& object = Object::Create("Canvas", reticle.GetObject());
    object.SetLayer(Layer::NotMagnified);
    Rectangle& canvas = object.Add<Rectangle>();
    auto& drawn = object.Add<Canvas>();
    drawn.SetKind(Canvas::Kind::World);
    // One above the laser's 29999, so that the reticle is drawn over the end of the line.
    DrawOnTop(drawn, 30000);
    reticle.reticleCanvas = object.Add<CanvasGroup>();
    // The reticle starts out invisible.
    reticle.reticleCanvas->alpha = 0;
    // It lies where the pointer ends, so it must not catch the rays meant for the things behind
    // it.
    reticle.reticleCanvas->blocksRays = false;

    AddName(reticle, canvas);
    reticle.reticleLoader = Look::AddProgressRing("Loader", canvas, ringSize, ringWidth, Look::ink);
    reticle.loaderTrack = reticle.reticleLoader->GetObject().Parent();
    Rectangle& dot = Rectangle::Create("Dot", canvas, glm::vec2(dotSize));
    Look::AddPlate(dot, dotSize / 2, Look::white, 2, Look::ink);
    reticle.reticleDot = dot.GetObject();
}

void Dress(Object& pointer) {
    AddReticle(pointer);
    auto* laser = pointer.Get<LineRenderer>();
    // A pointer without a line still has its reticle, which was added before this test.
    if (!laser) return;
    laser->width = 0.003f;
    laser->startColour = laser->endColour = Look::Hex(0xffffff, 0.7f);
    DrawOnTop(*laser, 29999);
}

} // namespace

void BuildPointers(const CameraRig& rig) { ControllerHandler::Build(rig, Dress); }

} // namespace lumora
