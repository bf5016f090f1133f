#include "engine/xr/DeviceServices.h"

#include "engine/base/System.h"
#include "engine/graphics/Display.h"

#include <SDL.h>
#include <fmt/format.h>

namespace lumora {

static std::shared_ptr<DeviceServices> servicesInUse;

DeviceServices& DeviceServices::Get() {
    if (!servicesInUse) servicesInUse = std::make_shared<DeviceServices>();
    return *servicesInUse;
}

void DeviceServices::Use(std::shared_ptr<DeviceServices> services) { servicesInUse = std::move(services); }

void DeviceServices::HoldWakeLock(bool held) {
    wakeLock = held;
    SettleScreenSaver();
}

void DeviceServices::KeepScreenOn(bool on) {
    screenOn = on;
    SettleScreenSaver();
}

/// A desktop that may not start its screen saver does not fall asleep either.
void DeviceServices::SettleScreenSaver() {
    if (Display::Offscreen()) return;
    if (!saverWasAllowed) saverWasAllowed = SDL_IsScreenSaverEnabled();
    *saverWasAllowed && !wakeLock && !screenOn ? SDL_EnableScreenSaver() : SDL_DisableScreenSaver();
}

void DeviceServices::SetPortrait(bool on) {
    glm::ivec2 size = Display::Size();
    if (std::exchange(portrait, on) != on && on != (size.y > size.x)) Display::Resize(size.y, size.x);
}

std::string DeviceServices::SystemVersion() { return System::OperatingSystem(); }

std::string DeviceServices::BatteryLevel() {
    int percent = -1;
    SDL_GetPowerInfo(nullptr, &percent);
    return percent < 0 ? "" : fmt::format("{}%", percent);
}

} // namespace lumora
