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

/// A side of a comparison. What is no number counts as 0 in a variable and in what an author wrote; any other text is
/// neither lower nor greater than anything.
struct ComparedValue {
    ComparedValue() = default;
    ComparedValue(bool value) : type(VariableType::Boolean), boolean(value) {}
    ComparedValue(float value) : type(VariableType::Number), number(value) {}
    ComparedValue(std::string value) : text(std::move(value)) {}
    ComparedValue(const CustomVariable& variable);
    /// A value as an author wrote it: it takes the type of the other side.
    static ComparedValue Written(std::string value);

    VariableType type = VariableType::Text;
    bool boolean = false;
    float number = std::numeric_limits<float>::quiet_NaN();
    std::string text;
};

class VariableComparer {
public:
    /// The comparison with this name in a skin.
    static Comparison Named(std::string_view name);
    /// `Equal` compares by the type of `value`, lower and greater by the numbers, and searches by the texts, in their
    /// letter case.
    static bool Holds(const ComparedValue& value, Comparison comparison, const ComparedValue& other);
};

} // namespace lumora
