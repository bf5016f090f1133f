#pragma once

#include <functional>
#include <optional>
#include <string>
#include <string_view>

namespace lumora {

/// Values of the running program that texts name as "{[NAME]}", in any letter case. They are asked for anew whenever a
/// text is made.
class LanguageParameters {
public:
    /// Sets the function that gives a value. Without one, or with an empty function, the value is an empty text.
    static void Provide(std::string_view name, std::function<std::string()> value);

    /// Empty for a name that texts may not use.
    static std::optional<std::string> GetParameterValue(std::string_view name);
    /// Whether the value tells who the user is.
    static bool IsPersonal(std::string_view name);
    /// Replaces the names by their values; an unknown name stays as it is.
    static std::string FormatText(std::string_view text);
};

} // namespace lumora
