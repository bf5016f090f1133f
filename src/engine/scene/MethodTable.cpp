#include "engine/scene/MethodTable.h"

#include "engine/base/Log.h"
#include "engine/scene/Object.h"

#include <map>

namespace lumora {

namespace {
using Name = std::pair<std::string, std::string>;
std::map<Name, MethodTable::Method>& Methods() {
    static std::map<Name, MethodTable::Method> methods; // filled by static initialisers, before main
    return methods;
}
} // namespace

bool MethodTable::Add(std::string_view component, std::string_view method, Method call) {
    Methods()[{std::string(component), std::string(method)}] = std::move(call);
    return true;
}

bool MethodTable::Call(Object& target, std::string_view component, std::string_view method,
                       std::string_view parameter) {
    auto found = Methods().find({std::string(component), std::string(method)});
    if (found == Methods().end()) {
        Log::Warning("[MethodTable.Call] {}.{} may not be called by name", component, method);
        return false;
    }
    for (auto& each : target.Components())
        if (each->Type().name == component && !each->IsDestroyed())
            return Guarded(fmt::format("{}.{}", component, method), [&] { found->second(*each, parameter); });
    Log::Warning("[MethodTable.Call] \"{}\" has no {}", target.ScenePath(), component);
    return false;
}

} // namespace lumora
