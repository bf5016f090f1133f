#pragma once

#include <nlohmann/json_fwd.hpp>

#include <optional>
#include <string>
#include <string_view>

namespace lumora {

/// Members keep their order. Include <nlohmann/json.hpp> in the source file that works with one.
using Json = nlohmann::ordered_json;

/// Reads a text as JSON; when that fails, `error` says what is wrong and where.
std::optional<Json> ParseJson(std::string_view text, std::string* error = nullptr);
/// Writes the members in their order. Bytes that are no UTF-8 become U+FFFD, where the library's own `dump` throws.
std::string WriteJson(const Json& value, bool indented = false);
/// The member with this name in any letter case, the exact one first; null where there is none.
const Json* FindMember(const Json& object, std::string_view name);

/// Fill an existing value from a member in any letter case. When the member is missing or of another type, they leave
/// the value as it is and return false. A null clears a text.
bool Fill(const Json& object, std::string_view name, std::string& value);
bool Fill(const Json& object, std::string_view name, bool& value);
bool Fill(const Json& object, std::string_view name, int& value);
bool Fill(const Json& object, std::string_view name, float& value);
bool Fill(const Json& object, std::string_view name, double& value);

} // namespace lumora
