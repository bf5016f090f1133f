#pragma once

#include <functional>
#include <optional>
#include <string>
#include <string_view>

namespace lumora {

/// Values of the running program that texts name as "{[NAME]}", in any letter case. Each is asked for anew whenever a
/// text is made.
class LanguageParameters {
public:
    /// Whoever knows a value gives it; until then, and with an empty function, it is an empty text.
    static void Provide(std::string_view name, std::function<std::string()> value);

    /// Nothing for a name that no text may use.
    static std::optional<std::string> GetParameterValue(std::string_view name);
    /// With all values in their places; an unknown name stays as it stands.
    static std::string FormatText(std::string_view text);
};

} // namespace lumora
