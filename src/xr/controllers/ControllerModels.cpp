#include "xr/controllers/ControllerModels.h"

#include "engine/base/Texts.h"
#include "foundation/edition/Customization.h"
#include "foundation/ports/AppInfo.h"
#include "xr/devices/XRManager.h"
#include "xr/pointing/ControllerHandler.h"

namespace lumora {

void ControllerModels::OnEnable() {
    if (auto* handler = ControllerHandler::Instance()) handler->RegisterControllerModel(GetObject());
    // Hiding this component ends the wait.
    if (!modelLoaded) StartRoutine(LoadModel());
}

Routine ControllerModels::LoadModel() {
    co_await XRManager::WaitForXRStartup(30);
    const BrandHandler& brand = Customization::Get().brandHandler;
    ControllerShape shape = hand == Side::Left ? brand.LeftController() : brand.RightController();
    modelLoaded = true;
    build(GetObject(), hand, shape == ControllerShape::ByName ? GetControllerModel(AppInfo::userDeviceName) : shape);
}

ControllerShape ControllerModels::GetControllerModel(std::string_view deviceName) {
    using enum ControllerShape;
    constexpr std::pair<const char*, ControllerShape> known[] = {
        {"quest 2", Ringed}, {"quest2", Ringed}, {"quest", Plain}, {"vive xr", Ringed},
        {"vive", Wand},      {"wvr", Wand},      {"htc", Wand}};
    for (auto [part, shape] : known)
        if (ContainsIgnoringCase(deviceName, part)) return shape;
    return Plain;
}

} // namespace lumora
