#pragma once

#include "engine/base/Json.h"
#include "engine/base/OrderedMap.h"

#include <string>
#include <string_view>
#include <vector>

namespace lumora {

/// Reads an object that a person wrote by hand into a record. Names count in any letter case. A missing member leaves
/// its field as it is. 3 and "3" are the same, as are true and "true". An invalid value throws a runtime_error that
/// names the member, but never its value, which may be a key. The names that it is asked for are literals.
class AuthoredJson {
public:
    /// `owner` is whose object it is, as its author is told of mistakes: `The quiz's "Settings"`.
    explicit AuthoredJson(const Json& object, std::string owner = {}) : object(object), owner(std::move(owner)) {}
    /// Throws an error with the member before the fault, and the reason, when the text is no JSON.
    static Json Parse(std::string_view text);

    void Read(std::string_view name, std::string& text) const;
    void Read(std::string_view name, bool& on) const;
    void Read(std::string_view name, int& number) const;
    void Read(std::string_view name, float& number) const;
    /// Adds to the present contents of `texts`.
    void Read(std::string_view name, OrderedMap<std::string>& texts) const;
    /// Null when there is no such object.
    const Json* Nested(std::string_view name) const;
    /// Reads a text that must be one of these words, in any letter case. The author is told of any other.
    void ReadChoice(std::string_view name, std::string& text, const std::vector<std::string_view>& words) const;
    /// Tells the author of members that nobody has read.
    void TellOfUnread() const;

private:
    const Json* Find(std::string_view name) const;
    const Json& object;
    std::string owner;
    mutable std::vector<std::string_view> asked;
};

} // namespace lumora
