#include "tour/TourSettings.h"

#include "engine/base/Log.h"
#include "engine/base/Texts.h"
#include "engine/base/Xml.h"
#include "engine/net/Http.h"
#include "foundation/edition/Customization.h"
#include "foundation/ports/EventManager.h"
#include "foundation/ports/StateManager.h"
#include "foundation/storage/Addresses.h"
#include "state/tour/TourState.h"

#include <algorithm>

namespace lumora {

void TourSettings::Awake() {
    screenMenuHolder = Object::Create("ScreenMenuHolder", GetObject());
    EventManager::onResetTour.Add(*this, [this] { ResetAll(); });
    EventManager::onTourConfigLoaded.Add(*this, [this](auto&, auto&) {
        const std::string& file = Customization::Get().appSettings.tourSettingsFile;
        if (!file.empty()) GetTourSettingsXML(TourState::Named(file));
    });
}

void TourSettings::Update() {
    if (Customization::Get().appSettings.allowTourOverlays) screenMenuHolder->SetActive(!StateManager::IsMenu());
}

void TourSettings::GetTourSettingsXML(Address address) {
    if (Customization::Get().appSettings.allowTourOverlays) StartRoutine(Load(std::move(address)));
}

Routine TourSettings::Load(Address address) {
    HttpResponse answer = co_await Http::Get(address);
    std::string text = RemoveBOM(answer.body), name = address.ForLog();
    // Most tours have no such file, and some servers answer with a web page instead.
    if (!answer.Ok() || !text.starts_with("<?xml")) {
        Log::Info("X [TourSettings] Tour settings file not found or invalid xml: {} {}", name, answer.error);
    } else if (auto xml = ParseXml(text)) {
        ParseTourSettings(*xml.document);
        settingsLoaded = true;
        Log::Info("[TourSettings] XML loaded: {}", name);
    } else {
        Log::Error("[TourSettings] Error parsing {}: {}", name, xml.error);
        EventManager::onAuthorError(fmt::format("The file {} can't be read: {}", name, xml.error));
    }
}

void TourSettings::ResetAll() {
    // A file that is still being fetched belongs to the old tour.
    StopRoutines();
    static_cast<TourOverlays&>(*this) = {};
    for (Object* child : std::vector(screenMenuHolder->Children()))
        if (ContainsIgnoringCase(child->Name(), "menu") || ContainsIgnoringCase(child->Name(), "overlay"))
            child->Destroy();
}

void TourSettings::SetProperties(Rectangle& rectangle, int anchor, float x, float y, float width, float height) {
    int place = std::clamp(anchor, 0, 8), column = place % 3, row = place / 3;
    rectangle.Pin({column / 2.f, 1 - row / 2.f}, {column == 2 ? -x : x, row == 2 ? y : -y}, {width, height});
}

} // namespace lumora
