#include "library/MenuMedia.h"

#include "engine/base/Files.h"
#include "engine/base/Texts.h"
#include "engine/base/Xml.h"
#include "engine/graphics/Camera.h"
#include "engine/graphics/Display.h"
#include "engine/graphics/Renderer.h"
#include "foundation/edition/Customization.h"
#include "foundation/ports/StartupFlags.h"
#include "foundation/ports/StateManager.h"
#include "foundation/ports/ViewDistances.h"
#include "foundation/storage/Addresses.h"
#include "foundation/storage/StorageManager.h"
#include "media/sound/AudioManager.h"
#include "panorama/decor/EffectsManager.h"
#include "panorama/decor/FlareHandler.h"
#include "state/tour/NodeObjects.h"
#include "state/tour/TourState.h"
#include "xr/devices/XRManager.h"

namespace lumora {

static TourState::Records ReadMenuRecords(const pugi::xml_document& file, const char* query) {
    TourState::Records records;
    for (auto& found : file.select_nodes(query)) {
        Record& record = records.emplace_back();
        for (auto& attribute : found.node().attributes()) record.Set(attribute.name(), attribute.value());
        if (record.Has("url")) record.Set("url", FullUrl(record["url"], "file://" + StorageManager::settingsPath));
    }
    return records;
}

void MenuMedia::Init() {
    const std::string& name = Customization::Get().appSettings.menuSettingsFile;
    auto text = name.empty() ? std::nullopt : ReadFile(StorageManager::settingsPath + name);
    if (!text) return;
    // The preferences have read the same file, and have reported its mistakes.
    XmlResult file = ParseXml(RemoveBOM(*text));
    if (!file) return;
    TourState::menuAudioDict = ReadMenuRecords(*file.document, "//menu//sound");
    TourState::menuFlaresDict = ReadMenuRecords(*file.document, "//menu//flare");
    if (TourState::menuAudioDict.empty() && TourState::menuFlaresDict.empty()) return;
    NodeObjects::menuMediaHolder = Object::Create("MenuMedia", GetObject());
    NodeObjects::menuMediaHolder->SetPosition(ViewDistances::menuPosition);
    StartRoutine(Play());
}

Routine MenuMedia::Play() {
    // The rest of the scene has to be built first.
    co_await NextFrame();
    if (!SplashController::splashFinished) {
        // The splash stays with the viewer, who is moved from place to place behind it.
        splash = Object::Create("SplashFlares", NodeObjects::rig.Get());
        CreateLensFlares("splash", *splash);
        for (FlareHandler* flare : splash->GetAllBelow<FlareHandler>()) {
            flare->sortingLayer = SortingLayer::GUI;
            flare->order = 30000;
        }
        shining = Renderer::Overlay().Add([this] { ShineOverSplash(); });
        AudioManager::The().LoadAudio("splash");
        co_await Until([] { return SplashController::splashFinished; });
        // They leave together with the splash, and never shine on the first place.
        constexpr float fading = 1;
        for (FlareHandler* flare : splash->GetAllBelow<FlareHandler>()) flare->FadeOut(fading);
        After(fading, [this] {
            shining.End();
            if (splash) splash->Destroy();
        });
    }
    co_await Until(StateManager::IsMenu);
    CreateLensFlares("menu", *NodeObjects::menuMediaHolder);
    AudioManager::The().LoadAudio("menu");
    // Flares shine at any distance, so those of the menu are switched off outside it.
    for (Object* flare : NodeObjects::menuMediaHolder->Children())
        if (auto* light = flare->Get<FlareHandler>())
            StateManager::appState.onChanged.Add(*light,
                                                 [light](auto, auto) { light->SetEnabled(StateManager::IsMenu()); });
}

/// On a screen the splash covers all that cameras see, so its flares are drawn once more after it. In a headset their
/// order brings them before it.
void MenuMedia::ShineOverSplash() {
    const Camera* viewer = Camera::Main();
    if (!splash || !viewer || XRManager::vrActive) return;
    DrawList list;
    for (FlareHandler* flare : splash->GetAllBelow<FlareHandler>()) flare->Collect(*viewer, list);
    // Flares place themselves: for the renderer they are anywhere on the screen.
    glm::vec2 size = Display::Size();
    for (DrawItem& item : list) item.model = glm::scale(glm::mat4(1), {size, 1});
    Renderer::DrawOverlay(list, Display::Size());
}

void MenuMedia::CreateLensFlares(const std::string& scene, Object& parent) {
    for (size_t i = 0; i < TourState::menuFlaresDict.size(); i++) {
        const Record& record = TourState::menuFlaresDict[i];
        if (EqualsIgnoringCase(record["id"], "splash") != (scene == "splash")) continue;
        Object& flare = EffectsManager::CreateFlare(record, fmt::format("flare_{}_{}", scene, i), parent);
        flare.SetLayer(Layer::BothEyes);
    }
}

} // namespace lumora
