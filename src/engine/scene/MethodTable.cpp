/*
 * Finds a function by the names of a component class and a method, and runs it on an object's
 * component. Call serves this device; Repeat first checks that the entry is open to other devices,
 * then takes the same way.
 */
#include "engine/scene/MethodTable.h"

#include "engine/base/Log.h"
#include "engine/scene/Object.h"

#include <map>

namespace lumora {

namespace {
using Name = std::pair<std::string, std::string>;
struct Entry {
    MethodTable::Method call;
    bool repeatable = false;
};
// The map is made on first use, so initialisers in different source files can add to it in
// whatever order they run.
std::map<Name, Entry>& Methods() {
    static std::map<Name, Entry> methods; // filled by static initialisers, before main
    return methods;
}

bool Refuse(std::string_view component, std::string_view method) {
    Log::Warning("[MethodTable.Call] {}.{} may not be called by name", component, method);
    return false;
}
} // namespace

bool MethodTable::Add(std::string_view component, std::string_view method, Method call) {
    // Adding the same names again replaces the entry and sets `repeatable` back to false, so
    // AllowOtherDevices has to come after Add.
    Methods()[{std::string(component), std::string(method)}] = {std::move(call)};
    return true;
}

bool MethodTable::AllowOtherDevices(std::string_view component, std::string_view method) {
    return Methods()[{std::string(component), std::string(method)}].repeatable = true;
}

bool MethodTable::Repeat(Object& target, std::string_view component, std::string_view method,
                         std::string_view parameter) {
    auto found = Methods().find({std::string(component), std::string(method)});
    if (found == Methods().end() || !found->second.repeatable) return Refuse(component, method);
    return Call(target, component, method, parameter);
}

bool MethodTable::Call(Object& target, std::string_view component, std::string_view method,
                       std::string_view parameter) {
    auto found = Methods().find({std::string(component), std::string(method)});
    if (found == Methods().end()) return Refuse(component, method);
    // The first living component of that name gets the call, even if the object has several. The
    // entry's static_cast relies on this comparison.
    for (auto& each : target.Components())
        if (each->Type().name == component && !each->IsDestroyed())
            return Guarded(fmt::format("{}.{}", component, method), [&] { found->second.call(*each, parameter); });
    Log::Warning("[MethodTable.Call] \"{}\" has no {}", target.ScenePath(), component);
    return false;
}

} // namespace lumora
