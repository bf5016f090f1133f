/*
 * Compares two version texts number by number, and lets the first pair that differs decide.
 */
#include "LUMO-Tools/Versions.h"

#include "engine/base/Log.h"
#include "engine/base/Texts.h"

#include <optional>
#include <vector>

namespace lumora {

bool IsVersionSupported(std::string_view supported, std::string_view made) {
    if (supported.empty() || made.empty()) return true;
    auto numbers = [](std::string_view version) {
        std::vector<std::optional<int>> parts;
        // Stops at the first letter that is no digit or point: "7.1beta2" counts as 7 and 1.
        for (auto& part : Split(version.substr(0, version.find_first_not_of("0123456789.")), "."))
            parts.push_back(ReadInteger(part));
        return parts;
    };
    auto known = numbers(supported), asked = numbers(made);
    for (size_t part = 0; part < 2 && part < known.size() && part < asked.size(); part++) {
        if (!known[part] || !asked[part]) {
            Log::Error("[IsVersionSupported] Can't compare the versions \"{}\" and \"{}\"", supported, made);
            return true;
        }
        // With 7.1 known, 7.0 passes by its second number, and 8.0 fails at the first.
        if (known[part] != asked[part]) return asked[part] < known[part];
    }
    return true;
}

} // namespace lumora
