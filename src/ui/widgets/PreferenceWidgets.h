#pragma once

#include "engine/scene/Object.h"
#include "foundation/edition/SettingsClass.h"
#include "foundation/preferences/Preference.h"

#include <string>

namespace lumora {

// Components that connect a widget beside them on their object to a preference.

/// Makes the toggle show a preference that is on or off, set it and save it. Only this device changes: others do not
/// repeat it.
class VRSettingsToggle : public Component {
public:
    explicit VRSettingsToggle(UserChoice<bool>& preference, bool inverted = false)
        : preference(preference), inverted(inverted) {}
    void Awake() override;
    void OnEnable() override { Show(); }

private:
    void Show();
    UserChoice<bool>& preference;
    /// Whether the toggle is on while the preference is off.
    const bool inverted;
};

/// Makes the label show a preference, in place of "{0}" in its text.
class PreferenceText : public Component, public SettingsClass {
public:
    using SettingsClass::SettingsClass;
    void Start() override;

    SETTING(std::string, prefName, "", "the preference's name");
    SETTING(std::string, text, "{0}", "what is shown, with the value in place of {0}");
};

/// Enables a control, or shows an object, while a global preference has a certain value.
class PreferenceInteractivity : public Component, public SettingsClass {
public:
    using SettingsClass::SettingsClass;
    void Start() override;

    enum class ResponseType { Interactive, Active };
    SETTING(std::string, prefName, "", "the preference's name");
    SETTING(ResponseType, responseType, ResponseType::Interactive, "the control can be used, or the object is shown");
    SETTING(std::string, stringMustMatch, "", "while the value is this");
    SETTING(std::string, stringMustContain, "", "or while this is a part of it; empty: none is");
    SETTING(bool, invertValue, false, "the other way round");
    SETTING(Ref<Object>, obj, {}, "the object; none: its own");

private:
    void Apply(const std::string& value);
};

} // namespace lumora
