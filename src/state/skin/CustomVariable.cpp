#include "state/skin/CustomVariable.h"

#include "engine/base/Log.h"
#include "engine/base/Texts.h"

#include <algorithm>
#include <cmath>

namespace lumora {

namespace {

/// A script that adds a text to itself again and again would else fill the memory.
constexpr size_t longestText = 1 << 20;

bool ApplyBoolean(bool value, bool operand, VariableOperation operation) {
    switch (operation) {
    case VariableOperation::Set: return operand;
    case VariableOperation::And: return value && operand;
    case VariableOperation::Or: return value || operand;
    case VariableOperation::Not: return !value;
    default: return value;
    }
}

float ApplyNumber(float value, float operand, VariableOperation operation) {
    switch (operation) {
    case VariableOperation::Set: return operand;
    case VariableOperation::Add: return value + operand;
    case VariableOperation::Sub: return value - operand;
    case VariableOperation::Mul: return value * operand;
    case VariableOperation::Div: return operand == 0 ? value : value / operand;
    case VariableOperation::Mod: return operand == 0 ? value : std::fmod(value, operand);
    case VariableOperation::Min: return std::min(value, operand);
    case VariableOperation::Max: return std::max(value, operand);
    default: return value;
    }
}

std::string ApplyText(const std::string& value, std::string_view operand, VariableOperation operation) {
    if (operation == VariableOperation::Set) return std::string(operand);
    return operation == VariableOperation::Add ? value + std::string(operand) : value;
}

} // namespace

bool CustomVariable::Apply(VariableOperation operation, std::string_view operand) {
    std::string old = textValue;
    if (type == VariableType::Text) {
        std::string text = ApplyText(textValue, operand, operation);
        if (text.size() > longestText)
            Log::Error("[CustomVariable] The text of {} would become too long: it stays as it is", name);
        else
            textValue = std::move(text);
    } else if (type == VariableType::Number) {
        numberValue = ApplyNumber(numberValue, static_cast<float>(ReadNumber(operand).value_or(0)), operation);
        textValue = WriteNumber(numberValue);
    } else {
        booleanValue = ApplyBoolean(booleanValue, ReadBoolean(operand), operation);
        textValue = booleanValue ? "True" : "False";
    }
    return textValue != old;
}

VariableType CustomVariable::ParseType(std::string_view name) {
    if (EqualsIgnoringCase(name, "boolean")) return VariableType::Boolean;
    return EqualsIgnoringCase(name, "number") ? VariableType::Number : VariableType::Text;
}

bool CustomVariable::ReadBoolean(std::string_view text) {
    return EqualsIgnoringCase(Trim(text), "true") || ReadInteger(text).value_or(0) != 0;
}

} // namespace lumora
