#include "tour/Preparation.h"

#include "engine/base/Clock.h"
#include "engine/base/Texts.h"
#include "engine/graphics/Camera.h"
#include "engine/graphics/Display.h"
#include "engine/graphics/Rehearsal.h"
#include "engine/graphics/Renderer.h"
#include "engine/models/Lighting.h"
#include "engine/models/ModelData.h"
#include "engine/scene/Input.h"
#include "engine/sound/SoundMixer.h"
#include "engine/text/GlyphAtlas.h"
#include "engine/ui/CanvasPainter.h"
#include "engine/xr/Headset.h"
#include "foundation/edition/Customization.h"
#include "foundation/ports/EventManager.h"
#include "foundation/ports/StartupFlags.h"
#include "foundation/ports/StateManager.h"
#include "hotspots/HotspotModes.h"
#include "media/sound/AudioManager.h"
#include "panorama/CubeBuilder.h"
#include "panorama/QuadHandler.h"
#include "panorama/decor/FlareHandler.h"
#include "panorama/decor/Particles.h"
#include "state/tour/NodeState.h"
#include "state/tour/TourState.h"
#include "xr/controllers/Tubes.h"

#include <bit>
#include <set>

namespace lumora {

namespace {

bool Any(const TourData::NodeRecords& all, const std::function<bool(const Record&)>& fits) {
    return std::ranges::any_of(all, [&](auto& node) { return std::ranges::any_of(node.second, fits); });
}

/// Wide enough to fill any view.
constexpr glm::vec3 corners[] = {{-9, -9, 0}, {0, 9, 0}, {9, -9, 0}};

void PlaceMesh(Object& place, MeshPtr mesh, MaterialPtr material) {
    auto& renderer = Object::Create("Mesh", place).Add<MeshRenderer>();
    renderer.mesh = std::move(mesh);
    renderer.material = std::move(material);
}

/// A tile of a panorama whose picture has this size, drawn in both ways.
void PlaceTile(Object& place, glm::ivec2 size) {
    TexturePtr picture = Texture::Create(size.x, size.y);
    for (Material& look : QuadHandler::LooksFor(TileRole::Own)) {
        look.Set("_Texture", picture);
        PlaceMesh(place, Mesh::Quad(), std::make_shared<Material>(std::move(look)));
    }
}

/// A picture on a panel, such as a film or a page. It may be drawn in one call with words.
void PlacePicture(Object& place, int side, Texture::Filter filter, bool withWords) {
    auto material = std::make_shared<Material>("interface+FINE");
    material->blend = Material::Blend::Transparent;
    material->Set("_Picture", Texture::Create(side, side, Texture::Format::Colour, filter));
    if (withWords) material->Set("_Glyphs", GlyphAtlas::Page(0));
    Mesh::Data triangle{.attributes = CanvasVertex::attributes, .indices = {0, 1, 2}};
    for (glm::vec3 corner : corners) {
        CanvasVertex vertex{.position = corner, .style = {CanvasVertex::Picture, 0, 0, -1}};
        auto* numbers = reinterpret_cast<const float*>(&vertex);
        triangle.vertices.insert(triangle.vertices.end(), numbers, numbers + sizeof vertex / sizeof *numbers);
    }
    PlaceMesh(place, std::make_shared<Mesh>(std::move(triangle)), material);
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
    Mesh::Data triangle{.attributes = {3, 2, 3, 4}, .indices = {0, 1, 2}};
    for (glm::vec3 corner : corners)
        triangle.vertices.insert(triangle.vertices.end(),
                                 {corner.x, corner.y, corner.z, corner.x, corner.y, 0, 0, -1, 1, 1, 1, 1});
    PlaceMesh(place, std::make_shared<Mesh>(std::move(triangle)), material);
}

/// The soft spot on the floor below a model.
void PlaceShadow(Object& place) {
    auto material = std::make_shared<Material>("unlit");
    material->blend = Material::Blend::Transparent;
    material->Set("_Texture", Texture::Create(8, 8));
    PlaceMesh(place, Mesh::Quad(), material);
}

/// A wall through all of the view. What stands before it is drawn as finely as its edges, and so is what lies behind
/// it.
void PlaceWall(Object& place) {
    Object& wall = Object::Create("Wall", place);
    wall.SetLocalScale(20);
    PlaceMesh(wall, Mesh::Quad(), std::make_shared<Material>("colour"));
}

/// All that the viewer sees now.
struct PresentView : Drawable {
    void Collect(const Camera&, DrawList& list) override {
        if (const Camera* viewer = Camera::Main()) CollectAll(*viewer, list);
    }
};

bool HasModels() {
    auto hasFile = [](const Record& model) { return !model["x_url"].empty(); };
    return Customization::Get().appSettings.allowModels && Any(TourState::open.modelDict, hasFile);
}

void ExpectModels() {
    for (bool beforeWall : {false, true})
        Rehearsal::Expect(beforeWall ? "shadow" : "shadow beside a model", [beforeWall](Object& place) {
            if (beforeWall) PlaceWall(place);
            PlaceShadow(place);
        });
    for (size_t maps : {0, 1, 2})
        Rehearsal::Expect(fmt::format("surface with {} maps", maps),
                          [maps](Object& place) { PlaceSurface(place, maps, false); });
    Rehearsal::Expect("glass", [](Object& place) {
        PlaceSurface(place, 0, false);
        PlaceSurface(place, 0, true);
    });
}

/// Models, or a headset's controllers.
void ExpectSolids() {
    Rehearsal::Expect("place behind solids", [](Object& place) {
        PlaceWall(place);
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

/// All that a headset shows from its first picture on.
void ExpectHeadset() {
    Rehearsal::forEyes = true;
    Rehearsal::Expect("controller", [](Object& place) {
        Tubes tubes;
        tubes.AddRounded({{{0, 0, 0}, 1}, {{0, 1, 0}, 1}});
        PlaceMesh(place, std::make_shared<Mesh>(std::move(tubes.data)), Tubes::Surface(Colour(1)));
    });
    Rehearsal::Expect("ray", [](Object& place) { place.Add<LineRenderer>().SetPoints({{-1, 0, 0}, {1, 0, 0}}); });
    Rehearsal::Expect("view of an eye", [](Object& place) { place.Add<PresentView>(); });
    Rehearsal::Expect("eye in the window", [](Object& place) {
        auto& eye = place.Add<Camera>();
        eye.target = std::make_shared<RenderTarget>(10, 10, false, Texture::Format::ForEyes);
        auto& window = Object::Create("Window", place).Add<Camera>();
        window.viewport.size = 1.0f / glm::vec2(Display::Size());
        Renderer::Forget();
        Renderer::Mirror(eye, window);
    });
}

void ExpectPictures() {
    auto isShown = [](const Record& hotspot) {
        const HotspotMode* mode = HotspotMode::Of(hotspot);
        return !mode->medium.empty() && mode != &HotspotModes::audio;
    };
    if (TourState::open.imageDict.empty() && !Any(TourState::open.hotspotsDict, isShown)) return;
    using enum Texture::Filter;
    Rehearsal::Expect("preview", [](Object& place) { PlacePicture(place, 8, Mipmapped, false); });
    Rehearsal::Expect("photograph", [](Object& place) { PlacePicture(place, 10, Mipmapped, false); });
    Rehearsal::Expect("film's picture", [](Object& place) { PlacePicture(place, 10, Bilinear, false); });
    Rehearsal::Expect("page", [](Object& place) { PlacePicture(place, 10, Bilinear, true); });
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

void ExpectSounds() {
    if (Any(TourState::open.audioDict, AudioManager::HasDirection))
        Rehearsal::Expect("sound from a direction", [](Object&) { SoundMixer::Get().ExpectDirections(); });
}

} // namespace

void Preparation::Awake() {
    EventManager::onTourConfigLoaded.Add(*this, [this](auto&, auto&) {
        bool models = HasModels(), headset = Headset::Get().Real();
        expectsSolids = models || headset;
        if (models) ExpectModels();
        if (headset) ExpectHeadset();
        if (expectsSolids) ExpectSolids();
        ExpectDecor();
        ExpectFilms();
        ExpectPictures();
        ExpectSounds();
    });
    EventManager::onTourTilesReady.Add(*this, [this] { ExpectTiles(); });
}

/// The viewer turns to tiles that were not drawn yet. Some drivers have other programs for sizes that are a power of
/// two, which the tiles at an edge seldom have.
void Preparation::ExpectTiles() const {
    auto alike = [](int side) { return std::has_single_bit(unsigned(side)) ? 8 : 10; };
    std::set<std::pair<int, int>> sizes;
    for (const QuadHandler* tile : CubeBuilder::Tiles())
        if (const TexturePtr& picture = tile->Picture())
            sizes.emplace(alike(picture->Width()), alike(picture->Height()));
    for (auto [width, height] : sizes)
        for (bool behindWall : {true, false}) {
            if (behindWall && !expectsSolids) continue;
            Rehearsal::Expect(fmt::format("tile of {} x {}{}", width, height, behindWall ? " behind solids" : ""),
                              [=](Object& place) {
                                  if (behindWall) PlaceWall(place);
                                  PlaceTile(place, {width, height});
                              });
        }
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
