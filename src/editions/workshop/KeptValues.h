#pragma once

#include <optional>
#include <string>
#include <vector>

namespace lumora {

/// Restores the stored entries with these keys, and the preferences of the same names, when it is destroyed. Tests may
/// overwrite them until then.
class KeptValues {
public:
    explicit KeptValues(const std::vector<std::string>& keys);
    ~KeptValues();
    KeptValues(const KeptValues&) = delete;
    KeptValues& operator=(const KeptValues&) = delete;

private:
    struct Value {
        std::string key;
        std::optional<std::string> text;
        std::optional<int> integer;
        std::optional<float> number;
        std::optional<std::string> preference;
    };
    std::vector<Value> values;
};

} // namespace lumora
