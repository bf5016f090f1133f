#include "foundation/preferences/PreferenceText.h"

#include "engine/base/Log.h"
#include "engine/base/Texts.h"

namespace lumora {

/// What is wrong with the text; null when nothing is.
static const char* FaultIn(std::string_view text, char type) {
    bool isSwitch = text == "1" || text == "0" || EqualsIgnoringCase(text, "true") || EqualsIgnoringCase(text, "false");
    if (type == 'b' && !isSwitch) return "neither 1 nor 0";
    if (type == 'i' && !ReadInteger(text)) return "no whole number";
    return type == 'f' && !ReadNumber(text) ? "no number" : nullptr;
}

bool IsValueOf(std::string_view preference, std::string_view text) {
    const char* fault = FaultIn(text, preference.empty() ? 0 : preference.front());
    if (fault) Log::Error("[Preferences] {}: \"{}\" is {}, so it is left out", preference, text, fault);
    return !fault;
}

} // namespace lumora
