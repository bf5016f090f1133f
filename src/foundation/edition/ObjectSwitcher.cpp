/*
 * Applies an edition's lists of scene paths: objects are made active or inactive, components
 * enabled or disabled. A path that leads nowhere is skipped, and the rest still takes effect.
 */
#include "foundation/edition/ObjectSwitcher.h"

#include "engine/base/Log.h"
#include "foundation/values/ScenePaths.h"

namespace lumora {

void ObjectSwitcher::SwitchObjects() const {
    // Off comes before on, so a path in both lists ends up on.
    Switch(objectsToDisable, componentsToDisable, false);
    Switch(objectsToEnable, componentsToEnable, true);
}

void ObjectSwitcher::Switch(const std::vector<std::string>& objects, const std::vector<std::string>& components,
                            bool on) {
    for (auto& path : objects)
        if (Object* object = GetObjectForEdition(path)) object->SetActive(on);
    for (auto& path : components) {
        Component* component = GetComponentByPath(path);
        component ? component->SetEnabled(on) : Log::Error("[ObjectSwitcher] Component not found: {}", path);
    }
}

} // namespace lumora
