#include "engine/xr/DeviceServices.h"

#include "engine/graphics/Display.h"

#include <SDL.h>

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

static bool IsUpright(glm::ivec2 size) { return size.y > size.x; }

void DeviceServices::SetOrientation(Orientation wanted) {
    if (wanted == Orientation::Free) return;
    bool upright = wanted == Orientation::Portrait;
    glm::ivec2 size = Display::Size();
    if (std::exchange(portrait, upright) == upright || upright == IsUpright(size)) return;
    // When the window was turned before, the desktop may have had no room for all of it: so the size from then comes
    // back.
    glm::ivec2 before = std::exchange(sizeBeforeTurn, size);
    bool known = before.x > 0 && upright == IsUpright(before);
    known ? Display::Resize(before.x, before.y) : Display::Resize(size.y, size.x);
}

/// A phone that is turned has its top at the left.
Rect DeviceServices::SafeArea() const {
    glm::vec2 size = Display::Size();
    return IsUpright(size) ? Rect{{0, 0}, {size.x, size.y - cutoutHeight}}
                           : Rect{{cutoutHeight, 0}, {size.x - cutoutHeight, size.y}};
}

} // namespace lumora
