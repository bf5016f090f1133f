#include "panorama/QuadHandler.h"

#include "content/TellAuthor.h"
#include "engine/base/Log.h"
#include "engine/base/Texts.h"
#include "engine/base/Workers.h"
#include "engine/graphics/Camera.h"
#include "engine/graphics/Image.h"
#include "foundation/ports/TextureLoadGate.h"
#include "foundation/preferences/Preferences.h"
#include "images/DecodingRoom.h"
#include "panorama/TileMemory.h"
#include "state/tour/NodeState.h"
#include "state/tour/TourState.h"

namespace lumora {

namespace {

/// The share of memory for a tile on its way, from its request to the graphics card. There are enough shares to keep
/// all connections and workers busy; the files of a whole node would take too much.
struct TileInFlight {
    static bool MayStart() { return count < 48; }
    TileInFlight() { count++; }
    TileInFlight(const TileInFlight&) = delete;
    ~TileInFlight() { count--; }
    static inline int count = 0;
};

} // namespace

/// Some servers read a "+" as a blank.
HttpRequest QuadHandler::RequestFor(const lumora::Address& picture) {
    return {.address = picture.ServedAt(Replace(picture.Text(), "+", "%2B"))};
}

std::array<Material, 2> QuadHandler::LooksFor(TileRole role, bool grey) {
    std::array looks{Material(grey ? "unlit+GREY" : "unlit"), Material(grey ? "unlit+FINE+GREY" : "unlit+FINE")};
    for (Material& material : looks) {
        // The picture lies behind everything else, and hides nothing by depth.
        material.writeDepth = false;
        material.testDepth = role == TileRole::Sharper;
        material.queue = role == TileRole::Coarser ? 999 : 1000;
        if (role != TileRole::Sharper) continue;
        material.blend = Material::Blend::Transparent;
        material.Set("_Colour", Colour(1, 1, 1, 0.9f));
    }
    return looks;
}

void QuadHandler::Awake() {
    if (tile.role == TileRole::Sharper)
        loading = StartRoutine(Attempt());
    else if (TexturePtr known = TileMemory::The().TakeBack(tile.address.Text()))
        Show(known);
    else
        loading = StartRoutine(Load());
}

void QuadHandler::Collect(const Camera& camera, DrawList& list) {
    // A node is shown when it is complete: until then the time is better spent on its pictures.
    if (!picture || !NodeState::texturesLoaded || NodeState::filmCoversCube) return;
    const Material& material = materials[grayscale][IsDrawnSmaller(camera)];
    list.push_back(
        {.mesh = Mesh::Quad().get(), .material = &material, .model = GetObject().WorldMatrix(), .order = order});
}

/// Asks at nine points of the tile, since its edges are seen at other angles than its middle.
bool QuadHandler::IsDrawnSmaller(const Camera& camera) const {
    constexpr float noticeable = 1.1f, nearView = 1.5f;
    glm::mat4 toView = camera.ProjectionMatrix() * camera.ViewMatrix() * GetObject().WorldMatrix();
    glm::vec2 texels = tile.shownPart * glm::vec2(picture->Width(), picture->Height()), pixels = camera.PixelSize();
    for (int point = 0; point < 9; point++) {
        glm::vec4 seen = toView * glm::vec4(glm::vec2(point % 3, point / 3) / 2.0f - 0.5f, 0, 1);
        glm::vec2 place = glm::vec2(seen) / seen.w;
        if (seen.w <= 0 || glm::any(glm::greaterThan(glm::abs(place), glm::vec2(nearView)))) continue;
        for (int axis : {0, 1}) {
            // How much of the view the whole tile would take if all of it were seen as at this point.
            glm::vec2 reach = (glm::vec2(toView[axis]) - place * toView[axis].w) / seen.w / 2.0f;
            if (glm::length(reach * pixels) * noticeable < texels[axis]) return true;
        }
    }
    return false;
}

Routine QuadHandler::Load() {
    constexpr int retries = 3;
    constexpr double retryWait = 2;
    co_await Attempt();
    for (int retry = 1; retry <= retries && (failure.MayPass() || damaged); retry++) {
        co_await Seconds(retry * retryWait);
        co_await Attempt();
    }
}

Routine QuadHandler::Attempt() {
    TileMemory::File file = TileMemory::The().Find(tile.address.Text());
    co_await Until(TileInFlight::MayStart);
    TileInFlight inFlight;
    if (!file) {
        HttpResponse response = co_await Http::Send(RequestFor(tile.address));
        damaged = false;
        if (!response.Ok()) co_return Fail(response.error);
        file = std::make_shared<const std::string>(std::move(response.body));
    }

    DecodingRoom room(*file);
    co_await Until([&room] { return room.TryEnter(); });
    auto image =
        co_await Workers::Run([file, side = tile.largestSide](std::stop_token) { return DecodeImage(*file, side); });
    damaged = !image;
    if (damaged) co_return Fail(image.error);

    co_await Until([this] { return MayUpload(); });
    try {
        Show(tile.role == TileRole::Own ? TileMemory::The().Upload(tile.address.Text(), file, *image)
                                        : Texture::Create(*image));
    } catch (const std::runtime_error& error) {
        Fail(FailureOf(error));
    }
}

bool QuadHandler::MayUpload() const {
    if (!tile.multiRes) return !preferences.nodeImageQueue.Get() || TextureLoadGate::TryAcquire();
    return NodeState::texturesLoaded ? TextureLoadGate::TryAcquire(true) : TextureLoadGate::TryAcquireUnseen();
}

void QuadHandler::Show(TexturePtr texture) {
    picture = std::move(texture);
    failure = {};
    for (auto& looks : materials)
        for (Material& look : looks) look.Set("_Texture", picture, tile.shownPart, (1.0f - tile.shownPart) / 2.0f);
    if (tile.role != TileRole::Own) return;
    std::exchange(counted, true) ? NodeState::FailedTileCame() : NodeState::TileCame();
}

/// An address outside the tour's folder was refused, so the author is told the one in the tour.
void QuadHandler::TellOfMissing() const {
    if (tile.address) return TellAuthor("picture of the place", {}, tile.address.Text(), failure);
    const Record& node = TourState::NodeValues(NodeState::currentNodeId);
    TellAuthor("picture of the place", {}, node[tile.multiRes ? "input_leveltileurl" : "input_tile0url"], failure);
}

void QuadHandler::Fail(Failure reason) {
    failure = tile.address ? std::move(reason) : Failure{Failure::Kind::OutsideFolder};
    std::string error =
        fmt::format("[QuadHandler ImageLoadError] Error loading {}: {}", tile.address.ForLog(), failure);
    Log::Warning("X {}", error);
    if (tile.role != TileRole::Own || std::exchange(counted, true)) return;
    if (!failure.MayPass() && NodeState::imagesLoadError.empty()) TellOfMissing();
    NodeState::TileFailed(error);
}

} // namespace lumora
