/*
 * Changes variables by the rules of their type and keeps their text form in step with the typed
 * value. Make and Apply lead to one helper for each type. Texts must first get room from an
 * allowance, and all allowances draw on one common count. That count has no lock, so variables
 * must be changed, copied and destroyed on one thread.
 */
#include "LUMO-Skin-Core/CustomVariable.h"

#include "LUMO-Skin-Core/SealedText.h"
#include "engine/base/Log.h"
#include "engine/base/Texts.h"

#include <algorithm>
#include <cmath>

namespace lumora {

namespace {

/// Without these limits, a script that adds a text to itself again and again would fill the memory.
constexpr size_t longestText = 1 << 20, allTexts = 32 << 20;
// The sum of the shares of all living TextAllowance objects. Copies add their own share.
size_t textsInUse = 0;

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
    // A zero operand leaves the value alone, here and in Mod: 5 divided by 0 stays 5 instead of
    // becoming infinite.
    case VariableOperation::Div: return operand == 0 ? value : value / operand;
    case VariableOperation::Mod: return operand == 0 ? value : std::fmod(value, operand);
    case VariableOperation::Min: return std::min(value, operand);
    case VariableOperation::Max: return std::max(value, operand);
    default: return value;
    }
}

void ApplyText(CustomVariable& variable, std::string_view operand, VariableOperation operation) {
    if (operation != VariableOperation::Set && operation != VariableOperation::Add) return;
    // Adding starts from the sealed form, so that text from outside is still marked after it has
    // been joined with other text.
    std::string text = operation == VariableOperation::Add ? variable.SealedValue() : std::string();
    text += operand;
    // The length is tested first, because Take already changes the share when it succeeds.
    if (text.size() > longestText || !variable.allowance.Take(text.size())) {
        Log::Error("[CustomVariable] The text of {} would become too long: it stays as it is", variable.name);
        return;
    }
    // Swapped rather than assigned: an assigned text would keep the memory of the longer one before.
    Unseal(text).swap(variable.textValue);
    (HasSeal(text) ? std::move(text) : std::string()).swap(variable.sealedValue);
}

} // namespace

bool TextAllowance::Take(size_t wanted) {
    // The present share is taken out before the new one is added: with 100 in use, 10 of them
    // here, a wish for 30 is tested as 120. Shrinking is granted even above the limit, which
    // copies can pass because they hold their share without this test.
    if (wanted > bytes && textsInUse - bytes + wanted > allTexts) return false;
    Hold(wanted);
    return true;
}

void TextAllowance::Hold(size_t wanted) {
    // Subtracting first cannot go below zero, as the total contains this share.
    textsInUse = textsInUse - bytes + wanted;
    bytes = wanted;
}

CustomVariable CustomVariable::Make(std::string_view name, VariableType type, std::string_view value) {
    CustomVariable variable{.name = std::string(name), .type = type};
    // Going through Apply gives the first value the same conversion and limits as later ones. A
    // text that is refused leaves the variable empty.
    variable.Apply(VariableOperation::Set, value);
    return variable;
}

bool CustomVariable::Apply(VariableOperation operation, std::string_view operand) {
    // A copy, not a reference, because the string behind it is overwritten below.
    std::string old = SealedValue();
    if (type == VariableType::Text) {
        ApplyText(*this, operand, operation);
    } else if (type == VariableType::Number) {
        // An operand that cannot be read counts as 0, so Set and Mul give 0 while Add and Div
        // change nothing.
        numberValue = ApplyNumber(numberValue, static_cast<float>(ReadNumber(Unseal(operand)).value_or(0)), operation);
        textValue = WriteNumber(numberValue);
    } else {
        booleanValue = ApplyBoolean(booleanValue, ReadBoolean(Unseal(operand)), operation);
        textValue = booleanValue ? "True" : "False";
    }
    return SealedValue() != old;
}

VariableType CustomVariable::ParseType(std::string_view name) {
    if (EqualsIgnoringCase(name, "boolean")) return VariableType::Boolean;
    return EqualsIgnoringCase(name, "number") ? VariableType::Number : VariableType::Text;
}

bool CustomVariable::ReadBoolean(std::string_view text) {
    return EqualsIgnoringCase(Trim(text), "true") || ReadInteger(text).value_or(0) != 0;
}

} // namespace lumora
