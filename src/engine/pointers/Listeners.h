#pragma once

#include "engine/base/Log.h"
#include "engine/scene/Object.h"

#include <vector>

namespace lumora {

/// A component in one of its roles. Code that keeps a Listener over a frame must ask Hears() before the frame's
/// destroyed objects are deleted, and drop the listener when that is false: until then the component can still be told
/// that its part has ended.
template <class Role> struct Listener {
    Role* role = nullptr;
    Component* component = nullptr;
    Ref<Component> living;

    bool Hears() const { return living && component->ActiveAndEnabled(); }
    bool operator==(const Listener& other) const { return component == other.component; }

    template <class... Parameters, class... Args> void Tell(void (Role::*method)(Parameters...), Args&&... args) const {
        try {
            (role->*method)(args...);
        } catch (...) {
            Log::Caught(component->Type().name, component->GetObject().ScenePath());
        }
    }
};

template <class Role> void AddListeners(const Object& object, std::vector<Listener<Role>>& found) {
    for (auto& component : object.Components())
        if (auto* role = dynamic_cast<Role*>(component.get()); role && component->ActiveAndEnabled())
            found.push_back({role, component.get(), component.get()});
}

/// The nearest object, this one or above, that has a listener.
template <class Role> Object* NearestListener(Object* object) {
    for (; object; object = object->Parent())
        for (auto& component : object->Components())
            if (component->ActiveAndEnabled() && dynamic_cast<Role*>(component.get())) return object;
    return nullptr;
}

template <class Role> bool Listens(const Ref<Object>& object) {
    return object && NearestListener<Role>(object.Get()) == object.Get();
}

/// Calls every listener on this object; false when there is none. Listeners may change the object meanwhile.
template <class Role, class... Parameters, class... Args>
bool TellAll(Object* object, void (Role::*method)(Parameters...), Args&&... args) {
    if (!object) return false;
    std::vector<Listener<Role>> listeners;
    AddListeners(*object, listeners);
    for (auto& listener : listeners)
        if (listener.Hears()) listener.Tell(method, args...);
    return !listeners.empty();
}

} // namespace lumora
