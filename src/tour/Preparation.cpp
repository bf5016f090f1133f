#include "tour/Preparation.h"

#include "engine/base/Clock.h"
#include "engine/base/Texts.h"
#include "engine/graphics/Camera.h"
#include "engine/graphics/Rehearsal.h"
#include "engine/graphics/Renderer.h"
#include "engine/models/Lighting.h"
#include "engine/models/ModelData.h"
#include "engine/scene/Input.h"
#include "foundation/edition/Customization.h"
#include "foundation/ports/EventManager.h"
#include "foundation/ports/StartupFlags.h"
#include "foundation/ports/StateManager.h"
#include "hotspots/HotspotModes.h"
#include "panorama/decor/FlareHandler.h"
#include "panorama/decor/Particles.h"
#include "state/tour/NodeState.h"
#include "state/tour/TourState.h"

namespace lumora {

namespace {

bool Any(const TourData::NodeRecords& all, const std::function<bool(const Record&)>& fits) {
    return std::ranges::any_of(all, [&](auto& node) { return std::ranges::any_of(node.second, fits); });
}

/// The surface of a model with its first maps, such as its colours and its bumps.
void PlaceSurface(Object& place, size_t maps, bool transparent) {
    auto material = std::make_shared<Material>("lit");
    Lighting::Light(material);
    TexturePtr around = Texture::Create(LevelsOf(Image(4, 4)));
    around->Repeat();
    material->Set("_Mirrored", around);
    for (const char* map : std::span(ModelData::mapNames).first(maps)) {
        auto format = Texture::TakesCompressed() ? Texture::Format::BC1 : Texture::Format::Colour;
        TexturePtr painted = Texture::Create(4, 4, format, Texture::Filter::Mipmapped);
        painted->Repeat();
        material->Set(map, painted);
    }
    if (transparent) material->blend = Material::Blend::Transparent;
    constexpr glm::vec3 corners[] = {{-1, -1, 0}, {0, 1, 0}, {1, -1, 0}};
    Mesh::Data triangle{.attributes = {3, 2, 3, 4}, .indices = {0, 1, 2}};
    for (glm::vec3 corner : corners)
        triangle.vertices.insert(triangle.vertices.end(),
                                 {corner.x, corner.y, corner.z, corner.x, corner.y, 0, 0, -1, 1, 1, 1, 1});
    auto& surface = Object::Create("Surface", place).Add<MeshRenderer>();
    surface.mesh = std::make_shared<Mesh>(std::move(triangle));
    surface.material = material;
}

/// All that the viewer sees now. Behind a model, it is drawn as finely as the model itself.
struct PresentView : Drawable {
    void Collect(const Camera&, DrawList& list) override {
        if (const Camera* viewer = Camera::Main()) CollectAll(*viewer, list);
    }
};

void ExpectModels() {
    auto hasFile = [](const Record& model) { return !model["x_url"].empty(); };
    if (!Customization::Get().appSettings.allowModels || !Any(TourState::open.modelDict, hasFile)) return;
    for (size_t maps : {0, 1, 2})
        Rehearsal::Expect(fmt::format("surface with {} maps", maps),
                          [maps](Object& place) { PlaceSurface(place, maps, false); });
    Rehearsal::Expect("glass", [](Object& place) {
        PlaceSurface(place, 0, false);
        PlaceSurface(place, 0, true);
    });
    Rehearsal::Expect("place behind a model", [](Object& place) {
        PlaceSurface(place, 0, false);
        place.Add<PresentView>();
    });
}

void ExpectDecor() {
    auto isConfetti = [](const Record& flare) { return LowerAscii(flare["id"]).starts_with("confetti"); };
    if (Any(TourState::open.flaresDict, std::not_fn(isConfetti)))
        Rehearsal::Expect("flare", [](Object& place) { place.Add<FlareHandler>().Initialize(1, Colour(1), 75, 25); });
    bool weather = std::ranges::any_of(TourState::open.panoDict, [](auto& node) {
        return ContainsIgnoringCase(node.second["userdata_tags"], "effect=");
    });
    if (weather || Any(TourState::open.flaresDict, isConfetti))
        Rehearsal::Expect("particles", [](Object& place) { place.Add<Particles>(Particles::Kind::Snow); });
}

void ExpectFilms() {
    auto isFilm = [](const Record& hotspot) { return HotspotModes::video.IsOf(hotspot); };
    if (TourState::open.videoDict.empty() && !Any(TourState::open.hotspotsDict, isFilm)) return;
    Rehearsal::Expect("film", [](Object&) {
        Material conversion("film");
        for (const char* plane : {"_Light", "_Blue", "_Red"})
            conversion.Set(plane, Texture::Create(10, 10, Texture::Format::OneChannel));
        RenderTarget colours(10, 10, false);
        Renderer::Blit(nullptr, colours, conversion);
    });
}

} // namespace

void Preparation::Awake() {
    EventManager::onTourConfigLoaded.Add(*this, [](auto&, auto&) {
        ExpectModels();
        ExpectDecor();
        ExpectFilms();
    });
}

void Preparation::Update() {
    if (Rehearsal::Waits() && NobodyLooksAround()) Rehearsal::Next();
}

bool Preparation::NobodyLooksAround() {
    constexpr double stillFor = 0.5;
    if (SplashController::splashRunning) return NodeState::texturesLoaded;
    const Camera* camera = Camera::Main();
    glm::quat view = camera ? camera->GetObject().Rotation() : lastView;
    const InputState& input = Input::State();
    bool touched = input.keysHeld.any() || input.mouseDelta != glm::vec2(0) || !input.touches.empty();
    if (std::exchange(lastView, view) != view || touched) lastMoved = Time::Real();
    return NodeState::extrasLoaded && StateManager::fadeState == FadeState::Visible &&
           Time::Real() - lastMoved > stillFor;
}

} // namespace lumora
