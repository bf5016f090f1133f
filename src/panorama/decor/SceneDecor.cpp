#include "panorama/decor/SceneDecor.h"

#include "engine/base/Log.h"
#include "engine/base/Workers.h"
#include "engine/scene/MethodTable.h"
#include "engine/scene/Tween.h"
#include "foundation/edition/Customization.h"

namespace lumora {

static const bool fadesByName =
    MethodTable::AddRepeatable<FadeController>("FadeIn", [](auto& fader, auto) { fader.FadeIn(); }) &&
    MethodTable::AddRepeatable<FadeController>("FadeOut", [](auto& fader, auto) { fader.FadeOut(); });

void FadeController::Start() {
    if (startHidden) ApplyAlphaImmediate(hiddenAlpha);
}

/// Some things get their shapes late, or new ones.
void FadeController::LateUpdate() {
    auto isNew = [this](auto* renderer) { return renderer->material && !own.contains(renderer->material); };
    if (alpha < 1 && std::ranges::any_of(GetObject().GetAllBelow<MeshRenderer>(true), isNew))
        ApplyAlphaImmediate(alpha);
}

void FadeController::StartFade(float toAlpha, float duration) {
    Tween::Float(*this, "alpha", alpha, toAlpha, {.seconds = duration, .ease = Ease::SineInOut},
                 [this](float now) { ApplyAlphaImmediate(now); });
}

void FadeController::ApplyAlphaImmediate(float to) {
    alpha = to;
    for (auto* renderer : GetObject().GetAllBelow<MeshRenderer>(true)) {
        auto& material = renderer->material;
        if (!material) continue;
        if (!own.contains(material)) {
            material = material->Copy();
            own[material] = {material->blend, material->GetVector("_Colour").a};
        }
        const Before& before = own[material];
        material->blend = to < 1 ? Material::Blend::Transparent : before.blend;
        material->Set("_Colour", glm::vec4(glm::vec3(material->GetVector("_Colour")), before.opacity * to));
    }
    for (auto* line : GetObject().GetAllBelow<LineRenderer>(true)) line->startColour.a = line->endColour.a = to;
}

Mesh::Data CustomSphere::Shape(const Image& depths, glm::ivec2 segments, float white, float black) {
    Mesh::Data data;
    for (int j = 0; j <= segments.y; j++)
        for (int k = 0; k <= segments.x; k++) {
            glm::vec2 place = glm::vec2(k, j) / glm::vec2(segments);
            glm::ivec2 at = glm::round(place * glm::vec2(depths.width - 1, depths.height - 1));
            const uint8_t* pixel = depths.Pixel(at.x, at.y);
            float gray = (0.299f * pixel[0] + 0.587f * pixel[1] + 0.114f * pixel[2]) / 255;
            glm::vec3 point = PanTiltPoint(180 - 360 * place.x, 180 * place.y - 90, glm::mix(black, white, gray));
            data.vertices.insert(data.vertices.end(), {point.x, point.y, point.z, place.x, place.y});
            auto own = uint32_t(j * (segments.x + 1) + k), next = own + uint32_t(segments.x) + 1;
            if (j < segments.y && k < segments.x)
                data.indices.insert(data.indices.end(), {own, next, own + 1, own + 1, next, next + 1});
        }
    return data;
}

void CustomSphere::OnEnable() {
    // Hiding the object ends the work.
    if (!Get<MeshRenderer>()) StartRoutine(Build());
}

Routine CustomSphere::Build() {
    glm::ivec2 segments = glm::clamp(glm::ivec2(longitudeSegments, latitudeSegments), 3, 512);
    auto shape = co_await Workers::Run([file = Customization::Get().File(depthMap), segments, white = whiteDistance,
                                        black = cutoffDistance](std::stop_token) {
        return Shape(file.empty() ? Image(1, 1) : DecodeImage(ReadFile(file).value_or(""), 2 * segments.x), segments,
                     white, black);
    });
    if (!shape) co_return Log::Error("[CustomSphere] {}: {}", depthMap, shape.error);
    auto& renderer = GetObject().Add<MeshRenderer>();
    renderer.mesh = std::make_shared<Mesh>(std::move(*shape));
    renderer.material = std::make_shared<Material>("unlit");
    if (picture.empty()) co_return;
    shown = AnimImageService::Load({Address::OfProgram("file://" + Customization::Get().File(picture).string())},
                                   // A FadeController may have given it another material meanwhile.
                                   [&renderer](auto& image) { renderer.material->Set("_Texture", image.texture); });
}

} // namespace lumora
