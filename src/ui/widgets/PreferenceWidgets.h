#pragma once

#include "engine/scene/Object.h"
#include "foundation/edition/SettingsClass.h"

#include <string>

namespace lumora {

// Components that bind what stands beside them on their object to one preference.

/// The toggle shows a preference that is on or off, sets it and saves it. That concerns this device only: no other one
/// repeats it.
class VRSettingsToggle : public Component {
public:
    explicit VRSettingsToggle(std::string settingsName, std::string settingsType = "global", bool inverted = false)
        : settingsName(std::move(settingsName)), settingsType(std::move(settingsType)), inverted(inverted) {}
    void Awake() override;
    void OnEnable() override { Show(); }

private:
    void Show();
    /// The key, and its layer.
    const std::string settingsName, settingsType;
    /// It is on while the preference is off.
    const bool inverted;
};

/// The label shows a global preference, in place of "{0}" in its text.
class PreferenceText : public Component, public SettingsClass {
public:
    using SettingsClass::SettingsClass;
    void Start() override;

    SETTING(std::string, prefName, "", "the preference's key");
    SETTING(std::string, text, "{0}", "what is shown, with the value in place of {0}");
};

/// The control can be used, or the object is shown, while a global preference has a certain value.
class PreferenceInteractivity : public Component, public SettingsClass {
public:
    using SettingsClass::SettingsClass;
    void Start() override;

    enum class ResponseType { Interactive, Active };
    SETTING(std::string, prefName, "", "the preference's key");
    SETTING(ResponseType, responseType, ResponseType::Interactive, "the control can be used, or the object is shown");
    SETTING(std::string, stringMustMatch, "", "while the value is this");
    SETTING(std::string, stringMustContain, "", "or while this is a part of it; empty: none is");
    SETTING(bool, invertValue, false, "the other way round");
    SETTING(Ref<Object>, obj, {}, "the object; none: its own");

private:
    void Apply(const std::string& value);
};

} // namespace lumora
