#pragma once

#include "engine/scene/Object.h"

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
class PreferenceText : public Component {
public:
    explicit PreferenceText(std::string prefName, std::string text = "{0}")
        : prefName(std::move(prefName)), text(std::move(text)) {}
    void Start() override;

private:
    const std::string prefName, text;
};

/// The control can be used, or the object is shown, while a global preference has a certain value.
class PreferenceInteractivity : public Component {
public:
    enum class ResponseType { Interactive, Active };
    void Start() override;

    std::string prefName;
    ResponseType responseType = ResponseType::Interactive;
    /// One of the two is enough; every value contains nothing, which does not count.
    std::string stringMustMatch, stringMustContain;
    bool invertValue = false;
    /// None: its own object.
    Ref<Object> obj;

private:
    void Apply(const std::string& value);
};

} // namespace lumora
