#include "foundation/storage/PersonalData.h"

#include "engine/base/Log.h"
#include "engine/base/Texts.h"
#include "foundation/preferences/Preferences.h"

#include <algorithm>
#include <mutex>
#include <set>

namespace lumora {

static std::mutex lentMutex;
static std::set<std::string> lentValues;

std::string PersonalData::Lend(std::string value) {
    // Shorter texts reveal nothing, and stand in many addresses by chance.
    constexpr size_t shortest = 3;
    if (preferences.consentDataStorage.Get()) {
        Forget();
    } else if (value.size() >= shortest) {
        std::lock_guard lock(lentMutex);
        lentValues.insert(value);
    }
    return value;
}

bool PersonalData::IsIn(std::string_view text) {
    std::lock_guard lock(lentMutex);
    if (lentValues.empty()) return false;
    std::string decoded = UnescapeUrl(text);
    return std::ranges::any_of(
        lentValues, [&](auto& value) { return text.find(value) != text.npos || decoded.find(value) != decoded.npos; });
}

bool PersonalData::MayLeave(std::string_view address) {
    if (!IsIn(address)) return true;
    Log::Error("[PersonalData] Refused an address that tells who the viewer is, without their consent");
    return false;
}

void PersonalData::Forget() {
    std::lock_guard lock(lentMutex);
    lentValues.clear();
}

} // namespace lumora
