#pragma once

#include "engine/scene/Object.h"
#include "foundation/edition/LumoraConfig.h"

namespace lumora {

/// Shows an object only in certain editions, on certain devices, or in certain states of the program. The condition is
/// checked when this component is enabled, and when the splash is over.
class VisibleCondition : public Component, public SettingsClass {
public:
    using SettingsClass::SettingsClass;
    void Awake() override;
    void OnEnable() override { Check(); }
    void Check();

    SETTING(Ref<Object>, targetObject, {}, "what is shown or hidden; none: its own object");
    SETTING(std::string, mustMatchAppName, "", "a part of the program's name");
    SETTING(bool, checkOnUpdate, false, "it also looks in each frame");
    SETTING(bool, hideForStorageOnly, false, "not in an edition of stored tours only");
    SETTING(bool, showInBrandedOnly, false, "only in a client's edition");
    SETTING(bool, showInUnbrandedOnly, false, "only in the others");
    SETTING(bool, showInVROnly, false, "only in a headset");
    SETTING(bool, showInNonVROnly, false, "only outside a headset");
    SETTING(bool, showOnScreenOnly, false, "the same");
    SETTING(bool, showInMenuOnly, false, "only in the menu");
    SETTING(bool, showInTourOnly, false, "only outside the menu");
    SETTING(bool, showDuringSplash, false, "also before the splash is over");
    SETTING(bool, dontShowDuringSettings, false, "not while the settings are open");
    SETTING(XRDeviceBuildTarget, limitToBuildTarget, XRDeviceBuildTarget::All, "only on this system");
    SETTING(XRDeviceBrand, limitToBrand, XRDeviceBrand::All, "only on this kind of device");
    SETTING(XRDeviceName, limitToDevice, XRDeviceName::All, "only on this model");
    SETTING(ViewerMode, limitToViewerMode, ViewerMode::All, "only in this kind of program");

private:
    bool SuitsEdition() const;
    bool SuitsMoment() const;
    Subscription eachFrame;
    bool hidesItself = false;
};

} // namespace lumora
