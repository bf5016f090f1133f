#pragma once

#include "engine/scene/Component.h"

#include <functional>
#include <string>
#include <string_view>

namespace lumora {

/// The methods that may be called by name: by the events of an edition and, where they say so, by other devices.
class MethodTable {
public:
    using Method = std::function<void(Component&, std::string_view parameter)>;

    /// `static const bool added = MethodTable::Add<VRButton>("OnClicked", [](VRButton& b, std::string_view) { ... });`
    template <class T, class F> static bool Add(std::string_view method, F call) {
        return Add(ComponentType::Of<T>().name, method,
                   [call](Component& component, std::string_view text) { call(static_cast<T&>(component), text); });
    }
    static bool Add(std::string_view component, std::string_view method, Method call);
    /// The same for a method that other devices may call too: they repeat this device's clicks, or control what an
    /// edition has placed.
    template <class T, class F> static bool AddRepeatable(std::string_view method, F call) {
        return Add<T>(method, std::move(call)) && AllowOtherDevices(ComponentType::Of<T>().name, method);
    }

    /// Calls the method on the object's component of that name; false, with a line in the log, when there is no such
    /// component or method.
    static bool Call(Object& target, std::string_view component, std::string_view method,
                     std::string_view parameter = {});
    /// Does the same for another device.
    static bool Repeat(Object& target, std::string_view component, std::string_view method,
                       std::string_view parameter = {});

private:
    static bool AllowOtherDevices(std::string_view component, std::string_view method);
};

} // namespace lumora
