#pragma once

#include "foundation/edition/LumoraConfig.h"

#include <string>
#include <vector>

namespace lumora {

/// Fits the one scene to the kind of device that the program was made for.
class BrandHandler : public SettingsClass {
public:
    using SettingsClass::SettingsClass;

    struct BrandElements : SettingsClass {
        using SettingsClass::SettingsClass;
        SETTING(XRDeviceBrand, brandName, XRDeviceBrand::All, "the kind of device");
        SETTING(int, frameRate, 0, "pictures a second; 0: as the device likes");
        SETTING(float, renderScale, 1.5f, "size of the headset's pictures; 0: as the device likes");
        SETTING(std::vector<std::string>, brandObjects, {}, "objects for it alone, by scene path");
        SETTING(std::vector<std::string>, brandComponents, {}, "components for it alone, by path, class and name");
    };
    SETTING(std::vector<BrandElements>, brandSettings, {}, "what differs between kinds of devices");

    /// Hides what is for other devices, then shows what is for this one. Once the scene is built.
    void SwitchObjects() const;
    /// Once the display is open.
    void ApplyFrameRate() const;
    /// 0: as the device likes.
    float RenderScale() const;
};

} // namespace lumora
