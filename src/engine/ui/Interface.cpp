/*
 * Joins the user interface to the engine's frame, renderer and pointers. The constructor registers
 * a layout step, an overlay that draws the screen canvases, and itself as a caster for pointer
 * hits. The remaining methods work out where a camera's part of the window lies and where, and how
 * large, an object appears on the screen.
 */
#include "engine/ui/Interface.h"

#include "engine/graphics/Display.h"
#include "engine/graphics/Renderer.h"
#include "engine/scene/World.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/CanvasContent.h"
#include "engine/ui/LayoutPass.h"

namespace lumora {

Interface::Interface()
    : layout(World::Get().At(Stage::Layout,
                             [this] {
                                 keyRing.Follow();
                                 Canvas::FitAll();
                                 LayoutPass::Run();
                             })),
      overlay(Renderer::Overlay().Add([] {
          DrawList list;
          Canvas::DrawScreen(list);
          Renderer::DrawOverlay(list, Display::Size());
      })) {
    Pointers::Get().AddCaster(*this);
    viewIsFlat = true;
}

Interface::~Interface() {
    // The pointers may be gone already when the program ends; otherwise they must not keep this
    // caster.
    if (Pointers::Exists()) Pointers::Get().RemoveCaster(*this);
}

Rect Interface::PartOfWindow(const Camera& lens) {
    const Camera* main = Camera::Main();
    if (!main) return {};
    Rect whole = main->Window(), part = lens.Window();
    // Converts units of the window to pixels. If the main camera spans 0 to 1 over 1920 pixels, a
    // lens from 0.5 with width 0.5 begins at pixel 960 and is 960 wide.
    glm::vec2 pixels = main->PixelSize() / whole.size;
    return {(part.min - whole.min) * pixels, part.size * pixels};
}

void Interface::DrawOver(const Camera& lens) {
    Rect part = PartOfWindow(lens);
    if (part.size.x <= 0) return;
    DrawList list;
    Canvas::DrawScreen(list, ~lens.mask);
    Renderer::DrawOverlay(list, part, lens);
}

void Interface::Cast(const Ray& ray, std::optional<glm::vec2> position, std::vector<PointerHit>& hits) {
    Canvas::Cast(ray, position, hits);
}

/// Where a point of a rectangle is seen.
static std::optional<glm::vec2> SeenAt(const Object& object, glm::vec2 inside) {
    auto* rectangle = object.Get<Rectangle>();
    Canvas* canvas = rectangle && object.ActiveInScene() ? Canvas::Of(object) : nullptr;
    if (!canvas) return {};
    glm::vec3 point = object.ToWorld({inside, 0});
    Canvas& outermost = canvas->Outermost();
    // On a screen canvas, world positions are already positions on the screen, so no camera is
    // needed.
    if (outermost.GetKind() == Canvas::Kind::Screen) return point;
    Camera* seer = outermost.GetKind() == Canvas::Kind::Camera ? outermost.GetCamera() : Camera::Main();
    if (!seer) return {};
    glm::vec3 seen = seer->WorldToScreen(point);
    // A point behind the camera also projects to some position, but it is not seen.
    return seen.z > 0 ? std::optional<glm::vec2>(seen) : std::nullopt;
}

std::optional<glm::vec2> Interface::Middle(const Object& object) const {
    auto* rectangle = object.Get<Rectangle>();
    // An object whose group lets rays through has no middle to point at, even if it is visible.
    if (!rectangle || !CanvasGroup::On(object).blocksRays) return {};
    return SeenAt(object, rectangle->Local().Centre());
}

glm::vec2 Interface::SeenSize(const Object& object) const {
    auto* rectangle = object.Get<Rectangle>();
    if (!rectangle) return {0, 0};
    auto lower = SeenAt(object, rectangle->Local().min), upper = SeenAt(object, rectangle->Local().Max());
    // Both corners must be seen, or the size is zero. A turned rectangle may have its corners
    // swapped, hence the absolute value.
    return lower && upper ? glm::abs(*upper - *lower) : glm::vec2(0);
}

} // namespace lumora
