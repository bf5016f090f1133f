#pragma once

#include "engine/base/Json.h"
#include "engine/base/OrderedMap.h"

#include <string>
#include <string_view>

namespace lumora {

/// Reads an object that a person wrote by hand into a record. Names count in any letter case. A missing member leaves
/// its field as it is. 3 and "3" are the same, as are true and "true". An invalid value throws a runtime_error that
/// names the member, but never its value, which may be a key.
class AuthoredJson {
public:
    explicit AuthoredJson(const Json& object) : object(object) {}
    /// Throws an error with place and reason when the text is no JSON.
    static Json Parse(std::string_view text);

    void Read(std::string_view name, std::string& text) const;
    void Read(std::string_view name, bool& on) const;
    void Read(std::string_view name, int& number) const;
    void Read(std::string_view name, float& number) const;
    /// Adds to the present contents of `texts`.
    void Read(std::string_view name, OrderedMap<std::string>& texts) const;
    /// Null when there is no such object.
    const Json* Nested(std::string_view name) const;

private:
    const Json& object;
};

} // namespace lumora
