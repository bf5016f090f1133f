#include "ui/look/DrawingOrder.h"

#include "engine/ui/Graphic.h"

namespace lumora {

namespace {

/// The canvases that lie before the skin.
std::vector<Ref<Canvas>>& InFront() {
    static std::vector<Ref<Canvas>> canvases;
    return canvases;
}

void Forget(const Canvas& canvas) {
    std::erase_if(InFront(), [&](auto& other) { return !other || other == &canvas; });
}

/// The part of the window where the graphics of an object are seen.
std::optional<Rect> SeenAt(const Object& object) {
    const Camera* camera = Camera::Main();
    std::optional<Rect> seen;
    for (Graphic* graphic : object.GetAllBelow<Graphic>()) {
        Canvas* canvas = Canvas::Of(graphic->GetObject());
        bool onScreen = canvas && canvas->Outermost().GetKind() == Canvas::Kind::Screen;
        for (glm::vec3 corner : graphic->Place().WorldCorners()) {
            if (!onScreen && camera) corner = camera->WorldToScreen(corner);
            if (!onScreen && corner.z <= 0) continue;
            glm::vec2 low = seen ? glm::min(seen->min, glm::vec2(corner)) : glm::vec2(corner);
            glm::vec2 high = seen ? glm::max(seen->Max(), glm::vec2(corner)) : glm::vec2(corner);
            seen = Rect{low, high - low};
        }
    }
    return seen;
}

bool Overlap(const Rect& a, const Rect& b) {
    return glm::all(glm::lessThan(a.min, b.Max())) && glm::all(glm::lessThan(b.min, a.Max()));
}

} // namespace

void DrawingOrder::Put(Drawable& drawn, Place place) {
    drawn.sortingLayer = place.layer;
    drawn.order = place.order;
}

void DrawingOrder::BringToFront(Canvas& canvas) {
    static int latest = 0;
    Forget(canvas);
    InFront().emplace_back(canvas);
    Put(canvas, Opened + latest++);
    canvas.amongScreens = true;
}

void DrawingOrder::PutBack(Canvas& canvas, Place usual) {
    Forget(canvas);
    Put(canvas, usual);
    canvas.amongScreens = false;
}

void DrawingOrder::PutBehindSkin(const Object& appeared) {
    if (InFront().empty()) return;
    auto covered = SeenAt(appeared);
    std::erase_if(InFront(), [&](auto& canvas) {
        auto seen = canvas && covered ? SeenAt(canvas->GetObject()) : std::nullopt;
        if (!seen || !Overlap(*seen, *covered)) return !canvas;
        canvas->order = BehindSkin.order + (canvas->order - Opened.order);
        return true;
    });
}

DrawingOrder::Place DrawingOrder::Of(const Object& object) {
    auto canvases = object.GetAllBelow<Canvas>();
    if (Canvas* around = Canvas::Of(object)) canvases.push_back(&around->Outermost());
    Place foremost = BehindSkin;
    for (Canvas* canvas : canvases) foremost = std::max(foremost, Place{canvas->sortingLayer, canvas->order});
    return foremost;
}

} // namespace lumora
