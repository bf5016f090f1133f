#include "session/LaserMimic.h"

#include "engine/graphics/Camera.h"
#include "foundation/ports/ViewDistances.h"
#include "ui/look/Look.h"

namespace lumora {

LaserMimic& LaserMimic::Build(Object& start, Object& end) {
    Object& object = Object::CreateInactive("LaserPointer", &start);
    auto& mimic = object.Add<LaserMimic>();
    mimic.end = end;
    mimic.line = object.Add<LineRenderer>();
    mimic.line->inWorld = true;
    mimic.line->width = 0;
    mimic.line->widening = 3 * ViewDistances::headsetUnit;
    mimic.line->startColour = mimic.line->endColour = Look::sun;
    mimic.line->sortingLayer = SortingLayer::Hotspots;

    Object& canvas = Object::Create("Canvas", object);
    mimic.canvas = canvas;
    Rectangle& place = canvas.Add<Rectangle>();
    auto& drawn = canvas.Add<Canvas>();
    drawn.SetKind(Canvas::Kind::World);
    drawn.sortingLayer = SortingLayer::GUI;
    drawn.amongScreens = true;
    canvas.Add<CanvasGroup>().blocksRays = false;
    Look::AddPlate(Rectangle::Create("Dot", place, glm::vec2(14)), 7, Look::sun, 2, Look::ink);
    LineLayout& row = Look::AddRow("Name", place);
    row.padding = {12, 4, 12, 4};
    row.GetObject().Add<FitContent>().width = true;
    Rectangle& plate = row.Get<Rectangle>()->SetPivot({0, 0.5f}).SetPosition({18, 0}).SetSizeOffset({0, 34});
    Look::AddSmallPlate(plate);
    mimic.name = Look::AddText("Text", plate, {}, Look::OneLine(Look::Plain(Look::name)));
    return mimic;
}

void LaserMimic::SetName(std::string_view text) { name->SetText(std::string(text)); }

void LaserMimic::LateUpdate() {
    Camera* camera = Camera::Main();
    if (!camera || !end) return;
    glm::vec3 point = end->Position(), way = point - camera->GetObject().Position();
    line->SetPoints({GetObject().Position(), point});
    if (glm::length(way) < 0.01f) return;
    canvas->SetPosition(point);
    canvas->SetRotation(LookRotation(way));
    canvas->SetLocalScale(glm::length(way) * ViewDistances::headsetUnit);
}

} // namespace lumora
