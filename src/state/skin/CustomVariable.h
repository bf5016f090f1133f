#pragma once

#include <string>
#include <string_view>

namespace lumora {

enum class VariableType { Boolean, Number, Text };
enum class VariableOperation { Set, Add, Sub, Mul, Div, Mod, Min, Max, And, Or, Not };

/// One variable of the skin and of tour scripts.
struct CustomVariable {
    std::string name, description;
    VariableType type = VariableType::Text;
    bool booleanValue = false;
    float numberValue = 0;
    /// The value of every type as a text: "True", "12.5".
    std::string textValue;
    std::string initialValue;
    bool readOnly = false, exposed = false;

    /// By the rules of its type; an operation that the type does not know leaves it as it is. True when it changed.
    bool Apply(VariableOperation operation, std::string_view operand);

    /// "boolean", "number"; everything else is text.
    static VariableType ParseType(std::string_view name);
    /// "true" in any letter case, or a whole number other than 0.
    static bool ReadBoolean(std::string_view text);
};

} // namespace lumora
