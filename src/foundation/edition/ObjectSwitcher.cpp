#include "foundation/edition/ObjectSwitcher.h"

#include "foundation/values/ScenePaths.h"

namespace lumora {

void ObjectSwitcher::SwitchObjects() const {
    Switch(objectsToDisable, componentsToDisable, false);
    Switch(objectsToEnable, componentsToEnable, true);
}

void ObjectSwitcher::Switch(const std::vector<std::string>& objects, const std::vector<std::string>& components,
                            bool on) {
    for (auto& path : objects)
        if (Object* object = GetObjectForEdition(path)) object->SetActive(on);
    for (auto& path : components)
        if (Component* component = GetComponentByPath(path)) component->SetEnabled(on);
}

} // namespace lumora
