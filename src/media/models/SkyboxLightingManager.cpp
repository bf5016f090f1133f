#include "media/models/SkyboxLightingManager.h"

#include "engine/base/Log.h"
#include "engine/base/Workers.h"
#include "engine/models/Lighting.h"
#include "engine/net/Http.h"
#include "foundation/ports/EventManager.h"
#include "media/models/ModelLoader.h"
#include "state/tour/TourState.h"

namespace lumora {

static Image PlainSky() {
    Image sky(16, 8);
    for (int y = 0; y < sky.height; y++)
        for (int x = 0; x < sky.width; x++) {
            std::fill_n(sky.Pixel(x, y), 3, uint8_t(90 + 15 * y));
            sky.Pixel(x, y)[3] = 255;
        }
    return sky;
}

void SkyboxLightingManager::Awake() {
    if (!Claim(*this)) return;
    EventManager::onTourBeforeNodeChanged.Add(*this, [this](const std::string& nodeId, auto&) {
        activeLoad.Stop();
        if (!ModelLoader::ModelsOf(nodeId).empty()) activeLoad = StartRoutine(LoadSkyboxFor(nodeId));
    });
}

Routine SkyboxLightingManager::LoadSkyboxFor(std::string nodeId) {
    constexpr int largestSide = 512;
    Lighting::SetIntensities(ambientIntensity * skyboxExposure, reflectionIntensity * skyboxExposure);
    Lighting::SetSurroundings(Surroundings::From(PlainSky()));
    std::string address = TourState::NodeValues(nodeId)["tilevrurl"];
    if (address.empty()) co_return;

    HttpResponse response = co_await Http::Get(TourState::Named(address));
    auto decode = [file = std::move(response.body)](std::stop_token) {
        return Surroundings::From(DecodeImage(file, largestSide));
    };
    auto surroundings = co_await Workers::Run(std::move(decode));
    if (response.Ok() && surroundings) co_return Lighting::SetSurroundings(*surroundings);
    Log::Warning("[SkyboxLightingManager] Failed to load tilevrurl for node {}, will use fallback. Error: {}", nodeId,
                 response.Ok() ? surroundings.error : response.error);
}

} // namespace lumora
