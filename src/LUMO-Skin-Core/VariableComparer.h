#pragma once

#include "LUMO-Skin-Core/CustomVariable.h"

#include <limits>
#include <string>
#include <string_view>

namespace lumora {

enum class Comparison {
    Unknown,
    Equal,
    NotEqual,
    Lower,
    LowerEqual,
    Greater,
    GreaterEqual,
    Contains,
    NotContains,
    StartsWith,
    EndsWith
};

/// One side of a comparison. What is no number is neither lower nor greater than anything.
struct ComparedValue {
    ComparedValue() = default;
    ComparedValue(bool value) : type(VariableType::Boolean), boolean(value) {}
    ComparedValue(float value) : type(VariableType::Number), number(value) {}
    ComparedValue(std::string value) : text(std::move(value)) {}
    ComparedValue(const CustomVariable& variable);
    /// As an author wrote it: it is whatever the other side is.
    static ComparedValue Written(std::string value);

    VariableType type = VariableType::Text;
    bool boolean = false;
    float number = std::numeric_limits<float>::quiet_NaN();
    std::string text;
};

class VariableComparer {
public:
    /// By the skin's word for it.
    static Comparison Named(std::string_view name);
    /// Equal goes by the type of `value`, order by the numbers, searches by the texts, in their letter case.
    static bool Holds(const ComparedValue& value, Comparison comparison, const ComparedValue& other);
};

} // namespace lumora
