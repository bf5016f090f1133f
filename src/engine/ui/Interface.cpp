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
    if (Pointers::Exists()) Pointers::Get().RemoveCaster(*this);
}

void Interface::Cast(const Ray& ray, std::optional<glm::vec2> position, std::vector<PointerHit>& hits) {
    Canvas::Cast(ray, position, hits);
}

std::optional<glm::vec2> Interface::Middle(const Object& object) const {
    auto* rectangle = object.Get<Rectangle>();
    Canvas* canvas = rectangle && object.ActiveInScene() ? Canvas::Of(object) : nullptr;
    if (!canvas || !CanvasGroup::On(object).blocksRays) return {};
    glm::vec2 middle = rectangle->Local().Centre();
    glm::vec3 point = object.ToWorld({middle, 0});
    Canvas& outermost = canvas->Outermost();
    if (outermost.GetKind() == Canvas::Kind::Screen) return point;
    Camera* seer = outermost.GetKind() == Canvas::Kind::Camera ? outermost.GetCamera() : Camera::Main();
    if (!seer) return {};
    glm::vec3 seen = seer->WorldToScreen(point);
    return seen.z > 0 ? std::optional<glm::vec2>(seen) : std::nullopt;
}

} // namespace lumora
