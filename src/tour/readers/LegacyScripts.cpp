#include "tour/readers/LegacyScripts.h"

#include "engine/base/Log.h"
#include "engine/base/Texts.h"
#include "scripts/ScriptTexts.h"

#include <algorithm>
#include <string_view>

namespace lumora {

void ParseLegacyVrScript(std::string script, Record& hotspot) {
    static constexpr std::pair<std::string_view, std::string_view> markers[] = {
        {"vrscript-start:", "lumo_h_onstart"},   {"vrscript-onexit:", "lumo_h_onexit"},
        {"vrscript-onenter:", "lumo_h_onenter"}, {"vrscript-onclose:", "lumo_h_onclose"},
        {"vrscript-onclick:", "lumo_h_onclick"}, {"vrscript:", "lumo_h_onclick"},
    };
    for (std::string_view quote : {"«", "»", "“", "”"}) script = Replace(std::move(script), quote, "\"");

    std::string lower = LowerAscii(script);
    for (auto [marker, key] : markers) {
        size_t start = lower.find(marker);
        if (start == std::string::npos) continue;
        start += marker.size();
        size_t end = std::min(lower.find("vrscript", start), lower.find('{', start));
        std::string found = RewriteKillSources(std::string(Trim(script.substr(start, end - start))));
        if (found.empty() || !hotspot[key].empty()) continue;
        Log::Info("[ParseLegacyVrScript] Legacy {} → {}: {}", marker, key, found);
        hotspot.Set(key, std::move(found));
    }
}

} // namespace lumora
