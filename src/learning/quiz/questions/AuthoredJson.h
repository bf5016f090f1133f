#pragma once

#include "engine/base/Json.h"
#include "engine/base/OrderedMap.h"

#include <string>
#include <string_view>

namespace lumora {

/// An object that somebody wrote by hand, poured into a record. Names count in any letter case; a member that is not
/// there leaves its field; 3 and "3" are the same, as are true and "true". What does not fit throws a runtime_error
/// that names the member, and never its value: that may be a key.
class AuthoredJson {
public:
    explicit AuthoredJson(const Json& object) : object(object) {}
    /// Throws where and why a text is no JSON.
    static Json Parse(std::string_view text);

    void Read(std::string_view name, std::string& text) const;
    void Read(std::string_view name, bool& on) const;
    void Read(std::string_view name, int& number) const;
    void Read(std::string_view name, float& number) const;
    /// Adds to what it holds.
    void Read(std::string_view name, OrderedMap<std::string>& texts) const;
    /// Null where there is none.
    const Json* Nested(std::string_view name) const;

private:
    const Json& object;
};

} // namespace lumora
