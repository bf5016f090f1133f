#pragma once

#include "foundation/edition/LumoraConfig.h"

#include <string>
#include <vector>

namespace lumora {

/// Which controller is drawn. ByName: the one that the headset's name tells.
enum class ControllerShape { ByName, Plain, Ringed, Wand };

/// Fits the one scene to the kind of device that the program was made for.
class BrandHandler : public SettingsClass {
public:
    using SettingsClass::SettingsClass;

    struct BrandElements : SettingsClass {
        using SettingsClass::SettingsClass;
        SETTING(XRDeviceBrand, brandName, XRDeviceBrand::All, "the kind of device");
        SETTING(ControllerShape, leftController, ControllerShape::ByName, "how its left controller is drawn");
        SETTING(ControllerShape, rightController, ControllerShape::ByName, "and its right one");
        SETTING(int, frameRate, 0, "pictures a second; 0: as the device likes");
        SETTING(float, renderScale, 1.5f, "size of the headset's pictures; 0: as the device likes");
        SETTING(std::vector<std::string>, brandObjects, {}, "objects for it alone, by scene path");
        SETTING(std::vector<std::string>, brandComponents, {}, "components for it alone, by path, class and name");
    };
    SETTING(std::vector<BrandElements>, brandSettings, {}, "what differs between kinds of devices");

    /// Hides objects for other devices, then shows those for this one. Call it once the scene is built.
    void SwitchObjects() const;
    /// The values in the entries for this kind of device; later entries win. 0: the device decides.
    int FrameRate() const { return Own(&BrandElements::frameRate); }
    float RenderScale() const { return Own(&BrandElements::renderScale); }
    ControllerShape LeftController() const { return Own(&BrandElements::leftController); }
    ControllerShape RightController() const { return Own(&BrandElements::rightController); }

private:
    template <class T> T Own(T BrandElements::*field) const {
        T value{};
        for (auto& entry : brandSettings)
            if (entry.brandName == LumoraConfig::Get().buildForBrand && entry.*field > T{}) value = entry.*field;
        return value;
    }
};

} // namespace lumora
