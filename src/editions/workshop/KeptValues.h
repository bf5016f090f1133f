#pragma once

#include "foundation/preferences/Preference.h"

#include <optional>
#include <string>
#include <vector>

namespace lumora {

/// Restores the stored entries with these keys, and these preferences, when it is destroyed. Tests may
/// overwrite them until then.
class KeptValues {
public:
    explicit KeptValues(std::vector<std::string> keys, std::vector<AnyPreference*> preferences = {});
    ~KeptValues();
    KeptValues(const KeptValues&) = delete;
    KeptValues& operator=(const KeptValues&) = delete;

private:
    struct Entry {
        std::string key;
        std::optional<std::string> text;
        std::optional<int> integer;
        std::optional<float> number;
    };
    std::vector<Entry> entries;
    std::vector<std::pair<AnyPreference*, std::string>> values;
};

} // namespace lumora
