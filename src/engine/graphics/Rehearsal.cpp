#include "engine/graphics/Rehearsal.h"

#include "engine/base/Log.h"
#include "engine/graphics/Camera.h"
#include "engine/graphics/Display.h"
#include "engine/graphics/Drawable.h"
#include "engine/graphics/Renderer.h"

#include <deque>
#include <set>

namespace lumora {

namespace {

struct Piece {
    std::string kind;
    std::function<void(Object&)> place;
};

/// What a display's driver has made is lost with the display.
struct Programme {
    int session = 0;
    std::set<std::string> known;
    std::deque<Piece> waiting;
};

Programme& Current() {
    static Programme programme;
    if (programme.session != Display::Session()) programme = {.session = Display::Session()};
    return programme;
}

void Perform(Object& stage, const Piece& piece) {
    Object& place = Object::Create("Place", stage);
    place.SetLocalPosition({0, 0, 2});
    piece.place(place);

    auto& camera = stage.Add<Camera>();
    if (Camera* main = Camera::Main()) {
        camera.fieldOfView = main->fieldOfView;
        camera.aspect = main->Aspect();
    }
    DrawList list;
    for (Drawable* drawable : place.GetAllBelow<Drawable>(true)) drawable->Collect(camera, list);
    bool solid = std::ranges::any_of(list, [](const DrawItem& item) {
        return item.material->blend == Material::Blend::Opaque && item.material->writeDepth;
    });
    if (solid) {
        // Some drivers have other programs for sizes that are a power of two, which views seldom have.
        camera.target = std::make_shared<RenderTarget>(300, 300);
    } else {
        // In the picture's own format, for which some drivers make programs of their own: one pixel, which the next
        // frame covers.
        camera.viewport.size = 1.0f / glm::vec2(Display::Size());
        camera.clearColour.reset();
        Renderer::Forget();
    }
    Renderer::Draw(camera, list);
    if (solid || !Rehearsal::forEyes) return;
    camera.viewport = {{0, 0}, {1, 1}};
    camera.target = std::make_shared<RenderTarget>(10, 10);
    Renderer::Draw(camera, list);
}

} // namespace

void Rehearsal::Expect(const std::string& kind, std::function<void(Object& stage)> place) {
    if (Display::IsOpen() && Current().known.insert(kind).second)
        Current().waiting.push_front({kind, std::move(place)});
}

bool Rehearsal::Waits() { return !Current().waiting.empty(); }

void Rehearsal::Next() {
    if (!Waits()) return;
    Piece piece = std::move(Current().waiting.front());
    Current().waiting.pop_front();
    Object& stage = Object::CreateInactive("Rehearsal");
    if (Camera* main = Camera::Main()) {
        stage.SetPosition(main->GetObject().Position());
        stage.SetRotation(main->GetObject().Rotation());
    }
    Guarded("[Rehearsal.Next]", [&] { Perform(stage, piece); });
    stage.Destroy();
}

} // namespace lumora
