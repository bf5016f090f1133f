#pragma once

#include "foundation/edition/SettingsClass.h"

#include <string>
#include <vector>

namespace lumora {

/// The objects and components that the edition hides and shows. Objects are named by their scene path, components by
/// path, class and name: "Menu/Panel/Button:Panel".
class ObjectSwitcher : public SettingsClass {
public:
    using SettingsClass::SettingsClass;

    SETTING(std::vector<std::string>, objectsToDisable, {}, "objects that are hidden");
    SETTING(std::vector<std::string>, componentsToDisable, {}, "components that are switched off");
    SETTING(std::vector<std::string>, objectsToEnable, {}, "objects that are shown");
    SETTING(std::vector<std::string>, componentsToEnable, {}, "components that are switched on");

    /// Call this once the scene is built.
    void SwitchObjects() const;
    /// The log names objects and components that don't exist.
    static void Switch(const std::vector<std::string>& objects, const std::vector<std::string>& components, bool on);
};

} // namespace lumora
