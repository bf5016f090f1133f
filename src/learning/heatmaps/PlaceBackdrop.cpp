#include "learning/heatmaps/PlaceBackdrop.h"

#include "engine/graphics/Renderer.h"
#include "foundation/ports/ViewDistances.h"

namespace lumora {

namespace {

constexpr int backdropSide = 256;

glm::quat BackdropTurn(size_t view) { return view < 4 ? Euler(0, 90.0f * view, 0) : Euler(view == 4 ? -90 : 90, 0, 0); }

void DrawPanoramaAlone(const glm::quat& turn, std::shared_ptr<RenderTarget> target) {
    // Tiles and panorama films are drawn before all else.
    constexpr int panoramaQueue = 1000;
    Object& object = Object::CreateInactive("BackdropCamera");
    object.SetPosition(ViewDistances::tourPosition);
    object.SetRotation(turn);
    auto& camera = object.Add<Camera>();
    camera.fieldOfView = 90;
    camera.mask = LayerBit(Layer::LeftEye) | LayerBit(Layer::BothEyes);
    camera.target = std::move(target);
    DrawList list;
    Drawable::CollectAll(camera, list);
    std::erase_if(list, [](const DrawItem& item) { return item.material->queue != panoramaQueue; });
    Renderer::Draw(camera, list);
    object.Destroy();
}

} // namespace

Routine PlaceBackdrop::Take() {
    // The view is drawn at twice the final size: tiles have no smaller copies, and would flicker.
    auto large = std::make_shared<RenderTarget>(2 * backdropSide, 2 * backdropSide, false);
    RenderTarget kept(backdropSide, backdropSide, false);
    Material copy("unlit");
    for (size_t view = 0; view < views.size(); view++) {
        co_await NextFrame();
        DrawPanoramaAlone(BackdropTurn(view), large);
        co_await NextFrame();
        Renderer::Blit(large->Picture(), kept, copy);
        // After this many frames the pictures are ready, so reading them does not wait.
        co_await Frames(2);
        views[view] = kept.Read();
    }
}

Image PlaceBackdrop::Unrolled() const {
    std::array<glm::mat3, 6> intoView;
    for (size_t view = 0; view < views.size(); view++)
        intoView[view] = glm::mat3_cast(glm::conjugate(BackdropTurn(view)));
    Image whole(4 * backdropSide, 2 * backdropSide);
    std::vector<glm::vec3> horizon;
    for (int x = 0; x < whole.width; x++) horizon.push_back(PanTiltPoint(180 - 360 * (x + 0.5f) / whole.width, 0, 1));
    auto facing = intoView.begin();
    for (int y = 0; y < whole.height; y++) {
        glm::vec3 row = PanTiltPoint(0, 180 * (y + 0.5f) / whole.height - 90, 1);
        for (int x = 0; x < whole.width; x++) {
            glm::vec3 direction(horizon[x].x * row.z, row.y, horizon[x].z * row.z);
            // Usually this is the same view as for the pixel before.
            if (glm::vec3 ahead = *facing * direction; ahead.z < std::max(std::abs(ahead.x), std::abs(ahead.y)))
                facing = std::ranges::max_element(intoView, {}, [&](auto& turn) { return (turn * direction).z; });
            glm::vec3 seen = *facing * direction;
            glm::ivec2 at =
                glm::clamp(glm::ivec2((glm::vec2(seen) / seen.z + 1.0f) * (backdropSide / 2.0f)), 0, backdropSide - 1);
            std::copy_n(views[size_t(facing - intoView.begin())].Pixel(at.x, at.y), 4, whole.Pixel(x, y));
        }
    }
    return whole;
}

} // namespace lumora
