#pragma once

#include "foundation/preferences/Preference.h"

#include <functional>
#include <string>

namespace lumora {

/// What a user types for a preference may need their confirmation.
struct TypedChange {
    /// False: the preference stays as it is, and whoever was asked sets it later, or never.
    static inline std::function<bool(AnyPreference& preference, const std::string& typed)> mayApply;
};

} // namespace lumora
