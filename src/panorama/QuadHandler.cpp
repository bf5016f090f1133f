#include "panorama/QuadHandler.h"

#include "engine/base/Log.h"
#include "engine/base/Texts.h"
#include "engine/base/Workers.h"
#include "engine/graphics/Image.h"
#include "engine/net/Http.h"
#include "foundation/EventManager.h"
#include "foundation/Preferences.h"
#include "foundation/TextureLoadGate.h"
#include "panorama/TileMemory.h"
#include "tour/state/NodeState.h"

namespace lumora {

/// Whether the same request may end otherwise in a moment: not when the server or the disk has given a clear answer.
static bool MayHelpToRepeat(const HttpResponse& response) {
    switch (response.failure) {
    case HttpResponse::Failure::Connection:
    case HttpResponse::Failure::Timeout: return true;
    case HttpResponse::Failure::Status:
        return response.status >= 500 || response.status == 408 || response.status == 429;
    default: return false;
    }
}

void QuadHandler::Awake() {
    static const MaterialPtr look = [] {
        auto material = std::make_shared<Material>("unlit");
        // Neighbours lie in one plane and over each other by a few pixels: none may hide another by depth.
        material->testDepth = material->writeDepth = false;
        material->queue = 1000;
        return material;
    }();
    material = look->Copy();
    EventManager::onGrayscaleChanged.Add(*this, [this](bool on) { material->Set("_Grayscale", on ? 1 : 0); });
    StartRoutine(Load());
}

Routine QuadHandler::Load() {
    auto* memory = GetObject().GetAbove<TileMemory>();
    if (TexturePtr known = memory ? memory->Find(address) : nullptr) {
        Show(known);
        co_return;
    }
    bool queued = multiRes || Preferences::GetBool("pano", "bNodeImageQueue");
    for (int attempt = 0; attempt < 4; attempt++) {
        if (attempt > 0) co_await Seconds(2 * attempt);
        HttpResponse response = co_await Http::Get(Replace(address, "+", "%2B"));
        if (!response.Ok()) {
            Failed(response.error);
            if (!MayHelpToRepeat(response)) co_return;
            continue;
        }
        auto image =
            co_await Workers::Run([data = std::move(response.body)](std::stop_token) { return DecodeImage(data); });
        if (!image) {
            Failed(image.error);
            continue;
        }
        if (queued) co_await Until([this] { return TextureLoadGate::TryAcquire(multiRes); });
        Show(Texture::Create(*image));
        co_return;
    }
}

void QuadHandler::Show(const TexturePtr& texture) {
    material->Set("_Texture", texture);
    auto& renderer = GetObject().Add<MeshRenderer>();
    renderer.mesh = Mesh::Quad();
    renderer.material = material;
    if (failures == 0)
        NodeState::imagesLoaded++;
    else
        NodeState::imagesLoadFixes++;
}

void QuadHandler::Failed(const std::string& reason) {
    NodeState::imagesLoadError =
        fmt::format("[QuadHandler ImageLoadError] Error loading {}: {}", WithoutCredentials(address), reason);
    Log::Warning("X {}", NodeState::imagesLoadError);
    if (failures++ > 0) return;
    NodeState::imagesLoaded++;
    NodeState::imagesLoadErrors++;
}

} // namespace lumora
