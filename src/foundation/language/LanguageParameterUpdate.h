#pragma once

#include "engine/scene/Component.h"
#include "foundation/edition/SettingsClass.h"

#include <string>
#include <vector>

namespace lumora {

/// Beside a LocalizedText: shows it anew when a value that it names, such as "{[LOCALIP]}", has changed.
class LanguageParameterUpdate : public Component, public SettingsClass {
public:
    using SettingsClass::SettingsClass;
    void Start() override;
    void OnEnable() override;
    void Update() override;

    SETTING(std::vector<std::string>, watchParams, {}, "the values' names");
    SETTING(bool, updateOnEnable, true, "it looks when its object is shown");
    SETTING(bool, updateAlways, true, "and in every frame");

private:
    void CheckValue();
    std::vector<std::string> watchValues;
};

} // namespace lumora
