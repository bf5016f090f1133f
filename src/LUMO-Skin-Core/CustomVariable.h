#pragma once

#include <string>
#include <string_view>

namespace lumora {

enum class VariableType { Boolean, Number, Text };
enum class VariableOperation { Set, Add, Sub, Mul, Div, Mod, Min, Max, And, Or, Not };

/// A share of the memory that the texts of all variables have together. It is free again when this object ends.
class TextAllowance {
public:
    TextAllowance() = default;
    TextAllowance(const TextAllowance& other) { Hold(other.bytes); }
    TextAllowance& operator=(const TextAllowance& other) {
        Hold(other.bytes);
        return *this;
    }
    ~TextAllowance() { Hold(0); }
    /// Replaces the present share by this one. False, and nothing changes, when there is not so much room.
    bool Take(size_t wanted);

private:
    void Hold(size_t wanted);
    size_t bytes = 0;
};

/// A variable of the skin and of tour scripts.
struct CustomVariable {
    static CustomVariable Make(std::string_view name, VariableType type, std::string_view value);

    std::string name;
    VariableType type = VariableType::Text;
    bool booleanValue = false;
    float numberValue = 0;
    /// The value of every type as a text: "True", "12.5". What only the viewer may read is left out.
    std::string textValue;
    bool readOnly = false;
    /// Empty unless a part of the text came from outside.
    std::string sealedValue;
    TextAllowance allowance;

    /// The value for scripts and other variables: text from outside stays sealed.
    const std::string& SealedValue() const { return sealedValue.empty() ? textValue : sealedValue; }
    /// Changes the value by the rules of its type. An operation that the type does not know changes nothing. True when
    /// the value has changed.
    bool Apply(VariableOperation operation, std::string_view operand);

    /// "boolean", "number"; everything else is text.
    static VariableType ParseType(std::string_view name);
    /// "true" in any letter case, or a whole number other than 0.
    static bool ReadBoolean(std::string_view text);
};

} // namespace lumora
