#pragma once

#include <pugixml.hpp>

#include <string>
#include <string_view>
#include <vector>

namespace lumora {

/// The values of an element or the like in the skin's file: the texts of its child nodes by their names, in any letter
/// case. A later one wins; repeated "splitvalues" are joined by "|".
class ElementProperties {
public:
    ElementProperties() = default;
    explicit ElementProperties(const pugi::xml_node& node);

    bool Has(std::string_view key) const;
    /// A missing one is empty, but for the few that have a default.
    const std::string& GetDictString(std::string_view key) const;
    /// What is missing, or no finite number, gives the fallback.
    int GetDictInt(std::string_view key, int fallback = 0) const;
    float GetDictFloat(std::string_view key, float fallback = 0) const;
    /// Exactly "1".
    bool GetDictBool(std::string_view key) const;
    /// "true" in any letter case, or a whole number other than 0.
    bool GetSwitch(std::string_view key) const;
    void Set(std::string_view key, std::string value);

private:
    /// Sorted by their keys, which are in lower case.
    std::vector<std::pair<std::string, std::string>> entries;
};

} // namespace lumora
