#pragma once

#include "engine/base/Maths.h"
#include "engine/base/Pending.h"

#include <memory>
#include <optional>
#include <string>

namespace lumora {

/// What a headset or a phone can do beyond showing pictures. These bodies do what a desktop can; a device's own system,
/// or a test, derives from it.
class DeviceServices {
public:
    virtual ~DeviceServices() = default;
    static DeviceServices& Get();
    /// Replaces the services; null: those of a desktop again.
    static void Use(std::shared_ptr<DeviceServices> services);

    /// Reaches the service for managing many headsets. The calls below may throw before it has answered.
    virtual Pending<bool> Bind() { return Pending<bool>::Of(true); }
    virtual void Unbind() {}

    // Keys. False: the device did not do it.
    enum class Click { Single, Double };
    virtual bool ResetKeys() { return true; }
    virtual bool DisableHomeKey(Click) { return false; }
    virtual bool DisableVolumeKeys() { return false; }
    /// From 0 to 1.
    virtual void SetVolume(float) {}

    // Sleep. Delays are seconds.
    virtual void SetScreenOffDelay(int) {}
    virtual void SetSleepDelay(int) {}
    virtual void HoldWakeLock(bool held);
    virtual void KeepScreenOn(bool on);

    // The screen.
    enum class Orientation { Portrait, Landscape, Free };
    /// A desktop turns its window. `Free` leaves it as it is.
    virtual void SetOrientation(Orientation wanted);
    /// The part of the picture that no camera and no round corner covers: pixels from the lower left.
    virtual Rect SafeArea() const;
    /// For a desktop in a phone's place: pixels that the camera covers at the top of its upright screen.
    float cutoutHeight = 0;

    // What the device tells about itself; empty where it does not.
    virtual std::string BuildSerial() { return {}; }
    virtual std::string EquipmentSerial() { return {}; }
    /// How the device is turned in the room, by its gyroscope. Its forward direction is arbitrary.
    virtual std::optional<glm::quat> Attitude() { return {}; }

private:
    void SettleScreenSaver();
    bool wakeLock = false, screenOn = false, portrait = false;
    glm::ivec2 sizeBeforeTurn{0};
    std::optional<bool> saverWasAllowed;
};

} // namespace lumora
