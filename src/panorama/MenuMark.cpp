#include "panorama/MenuMark.h"

#include "engine/graphics/Camera.h"
#include "foundation/edition/LumoraConfig.h"
#include "foundation/language/LanguageTools.h"
#include "foundation/preferences/Preferences.h"
#include "panorama/DefaultHotspots.h"
#include "state/tour/Navigator.h"
#include "state/tour/NodeState.h"
#include "state/tour/TourState.h"
#include "xr/devices/XRManager.h"
#include "xr/pointing/ControllerHandler.h"

namespace lumora {

static constexpr float degreesBelow = 60;

void MenuMark::Update() {
    bool wanted = IsWanted();
    if (!mark && wanted)
        mark = Create();
    else if (mark && !wanted)
        mark->GetObject().Destroy();
    else if (mark && XRManager::vrActive)
        StayBeforeViewer();
}

bool MenuMark::IsWanted() {
    if (NodeState::nodesLoading || !NodeState::tourLoaded) return false;
    if (ControllerHandler::LacksButtons()) return Navigator::Get().HasMenu();
    return TourState::MenuAllowed() &&
           (LumoraConfig::Get().buildForBrand == XRDeviceBrand::Cardboard || preferences.hotspotsAddMenuHotspot.Get());
}

HotspotVR& MenuMark::Create() {
    Record record;
    record.Set("id", id);
    HotspotModes::menu.GiveTo(record);
    auto name = [] { return LanguageTools::GetTranslation("Hotspot/Menu"); };
    record.Set("title", name());
    record.Set("tilt", fmt::format("{}", -degreesBelow));
    HotspotVR& made = CreateHotspot(record, 0, NodeState::currentNodeId, NodeState::currentNodeSetIndex);
    made.elementControl->Destroy();
    LanguageTools::onLanguageChanged.Add(made, [&made, name] { made.SetTitle(name()); });
    return made;
}

/// A viewer who looks down finds the mark in every direction. It moves only while it is out of sight.
void MenuMark::StayBeforeViewer() const {
    constexpr float outOfSight = 60;
    const Object& eye = Camera::Main()->GetObject();
    glm::vec3 way = Normalised(mark->GetObject().Child("Visual")->Position() - eye.Position());
    if (glm::dot(way, eye.Forward()) < std::cos(glm::radians(outOfSight)))
        mark->GetObject().SetLocalRotation(Euler(degreesBelow, EulerAngles(eye.Rotation()).y, 0));
}

} // namespace lumora
