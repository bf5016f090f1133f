/*
 * Decides whether two values stand in a given relation, such as one being lower than the other or
 * containing it. Each side carries a boolean, a number and a text beside its type, so a comparison
 * picks the form it needs and converts nothing itself. A name from a skin first becomes a
 * `Comparison`, which `Holds` then applies to both sides. An unknown name raises no error: its
 * comparison is simply false.
 */
#include "LUMO-Skin-Core/VariableComparer.h"

#include "engine/base/Texts.h"

namespace lumora {

namespace {

// The type of `value` alone decides, so the order of the sides matters. A number variable 7 equals
// a written "7.0" by number; with the sides swapped, the texts would be compared.
bool AreEqual(const ComparedValue& value, const ComparedValue& other) {
    if (value.type == VariableType::Boolean) return value.boolean == other.boolean;
    return value.type == VariableType::Number ? value.number == other.number : value.text == other.text;
}

} // namespace

ComparedValue::ComparedValue(const CustomVariable& variable)
    : type(variable.type), boolean(variable.booleanValue), number(variable.numberValue), text(variable.textValue) {}

ComparedValue ComparedValue::Written(std::string value) {
    ComparedValue written(std::move(value));
    // Both other forms are read from `written.text`, since `value` has been moved from.
    written.boolean = CustomVariable::ReadBoolean(written.text);
    written.number = static_cast<float>(ReadNumber(written.text).value_or(0));
    return written;
}

Comparison VariableComparer::Named(std::string_view name) {
    using enum Comparison;
    static constexpr std::pair<std::string_view, Comparison> names[] = {{"equal", Equal},
                                                                        {"notequal", NotEqual},
                                                                        {"lower", Lower},
                                                                        {"lowerequal", LowerEqual},
                                                                        {"greater", Greater},
                                                                        {"greaterequal", GreaterEqual},
                                                                        {"contains", Contains},
                                                                        {"contain", Contains},
                                                                        {"notcontains", NotContains},
                                                                        {"notcontain", NotContains},
                                                                        {"startwith", StartsWith},
                                                                        {"endwith", EndsWith}};
    for (auto [known, comparison] : names)
        if (known == name) return comparison;
    return Unknown;
}

bool VariableComparer::Holds(const ComparedValue& value, Comparison comparison, const ComparedValue& other) {
    switch (comparison) {
    case Comparison::Equal: return AreEqual(value, other);
    // A number is unequal to a plain text, whose number is NaN.
    case Comparison::NotEqual: return !AreEqual(value, other);
    case Comparison::Lower: return value.number < other.number;
    case Comparison::LowerEqual: return value.number <= other.number;
    case Comparison::Greater: return value.number > other.number;
    case Comparison::GreaterEqual: return value.number >= other.number;
    // An empty `other.text` is found in every text, so this holds then, as do the checks of start
    // and end.
    case Comparison::Contains: return value.text.find(other.text) != std::string::npos;
    case Comparison::NotContains: return value.text.find(other.text) == std::string::npos;
    case Comparison::StartsWith: return value.text.starts_with(other.text);
    case Comparison::EndsWith: return value.text.ends_with(other.text);
    case Comparison::Unknown: break;
    }
    return false;
}

} // namespace lumora
