#pragma once

#include "engine/scene/Component.h"

#include <functional>
#include <string>
#include <string_view>

namespace lumora {

/// The methods that may be called by name: by another device that repeats a click, and by the events of an edition.
class MethodTable {
public:
    using Method = std::function<void(Component&, std::string_view parameter)>;

    /// `static const bool added = MethodTable::Add<VRButton>("OnClicked", [](VRButton& b, std::string_view) { ... });`
    template <class T, class F> static bool Add(std::string_view method, F call) {
        return Add(ComponentType::Of<T>().name, method,
                   [call](Component& component, std::string_view text) { call(static_cast<T&>(component), text); });
    }
    static bool Add(std::string_view component, std::string_view method, Method call);

    /// Calls the method on the object's component of that name; false, with a line in the log, when there is no such
    /// component or method.
    static bool Call(Object& target, std::string_view component, std::string_view method,
                     std::string_view parameter = {});
};

} // namespace lumora
