#include "skin/logic/ElementLogicBlock.h"

#include "engine/base/Texts.h"
#include "foundation/values/ColourText.h"
#include "scripts/ElementControl.h"
#include "skin/logic/ActionValues.h"
#include "skin/logic/ElementTexts.h"
#include "skin/reading/SkinCreator.h"
#include "skin/types/SkinElementCloner.h"
#include "skin/types/SkinElementText.h"

#include <fmt/format.h>

#include <algorithm>

namespace lumora {

/// A property of an element that logic can set.
struct LogicProperty {
    std::string_view name;
    /// Without a value, the property returns to the authored one.
    void (*set)(SkinElement& element, const std::string* value, Transition transition);
    /// The authored value plus all of these; only for properties that can be added.
    std::string (*sum)(const SkinElement& element, const std::vector<std::string>& values) = nullptr;
    /// The names of the properties with the units of the two parts.
    const char *firstUnit = nullptr, *secondUnit = nullptr;
};

namespace {

using LogicValue = const std::string*;
using Addends = std::vector<std::string>;

/// A value with a single part is used for both axes.
std::string PartOf(const std::string& value, size_t axis) {
    auto parts = SplitParts(value);
    return parts[std::min(axis, parts.size() - 1)];
}

std::string LengthOr(LogicValue value, size_t axis, const std::string& authored) {
    auto parts = SplitParts(value ? *value : "");
    return axis < parts.size() && !parts[axis].empty() ? parts[axis] : authored;
}

float LogicNumber(LogicValue value, float authored) {
    if (!value) return authored;
    return EqualsIgnoringCase(*value, "true") ? 1 : NumberOr(PartOf(*value, 0), 0);
}

int LogicInteger(LogicValue value, int authored) { return value ? ReadInteger(*value).value_or(0) : authored; }
Colour LogicColour(LogicValue value, Colour authored) { return value ? GetColorFromString(*value) : authored; }

/// What a script has hidden of the tour's hotspots stays hidden until a script shows it.
void LogicVisible(SkinElement& element, LogicValue value, Transition) {
    bool hiddenByScript = element.skin_type == "hotspot" && element.elementControl && element.elementControl->Hidden();
    element.SetVisible(LogicNumber(value, element.appearance.default_visible) != 0 && !hiddenByScript);
}

void LogicPosition(SkinElement& element, LogicValue value, Transition transition) {
    const ElementPosition& place = element.position;
    element.SetPositionTransition(LengthOr(value, 0, place.default_xposcss), LengthOr(value, 1, place.default_yposcss),
                                  place.anchor, transition);
}

void LogicSize(SkinElement& element, LogicValue value, Transition transition) {
    element.SetSizeTransition(LengthOr(value, 0, element.position.default_widthcss),
                              LengthOr(value, 1, element.position.default_heightcss), transition);
}

void LogicScale(SkinElement& element, LogicValue value, Transition transition) {
    auto scale = [&](size_t axis, float authored) {
        return value ? NumberOr(PartOf(*value, axis), authored) : authored;
    };
    element.SetScale(scale(0, element.appearance.default_scalex), scale(1, element.appearance.default_scaley),
                     transition);
}

void LogicText(SkinElement& element, LogicValue value, Transition) {
    if (auto* text = element.Get<SkinElementText>())
        text->SetText(value ? *value : element.elementDict.GetDictString("text"));
}

void LogicTextColor(SkinElement& element, LogicValue value, Transition transition) {
    if (auto* text = element.Get<SkinElementText>())
        text->SetTextColor(LogicColour(value, text->text.default_textcolor), transition);
}

void LogicClonerRepeat(SkinElement& element, LogicValue value, Transition) {
    if (auto* cloner = element.Get<SkinElementCloner>())
        cloner->SetClonerRepeat(std::max(LogicInteger(value, cloner->clonerRepeatDefault), 1));
}

/// The sum is a length of a style sheet again, so that it still follows the parent's size.
std::string SumOfLengths(std::string sum, const Addends& values, size_t axis) {
    for (auto& value : values)
        if (std::string part = PartOf(value, axis); !part.empty()) sum += fmt::format(" + ({})", part);
    return fmt::format("calc({})", sum);
}

std::string SumOfNumbers(float sum, const Addends& values, size_t axis) {
    for (auto& value : values) sum += NumberOr(PartOf(value, axis), 0);
    return WriteNumber(sum);
}

std::string SumOfPositions(const SkinElement& element, const Addends& values) {
    return SumOfLengths(element.position.default_xposcss, values, 0) + "/" +
           SumOfLengths(element.position.default_yposcss, values, 1);
}

std::string SumOfSizes(const SkinElement& element, const Addends& values) {
    return SumOfLengths(element.position.default_widthcss, values, 0) + "/" +
           SumOfLengths(element.position.default_heightcss, values, 1);
}

std::string SumOfScales(const SkinElement& element, const Addends& values) {
    return SumOfNumbers(element.appearance.default_scalex, values, 0) + "/" +
           SumOfNumbers(element.appearance.default_scaley, values, 1);
}

std::string SumOfAngles(const SkinElement& element, const Addends& values) {
    return SumOfNumbers(element.appearance.default_angle, values, 0);
}

constexpr LogicProperty logicProperties[] = {
    {"position", LogicPosition, SumOfPositions, "xunit", "yunit"},
    {"size", LogicSize, SumOfSizes, "wunit", "hunit"},
    {"scaling", LogicScale, SumOfScales},
    {"angle",
     [](SkinElement& element, LogicValue value, Transition transition) {
         element.SetAngle(LogicNumber(value, element.appearance.default_angle), transition);
     },
     SumOfAngles},
    {"alpha",
     [](SkinElement& element, LogicValue value, Transition transition) {
         element.SetAlpha(LogicNumber(value, element.appearance.default_alpha), transition);
     }},
    {"visible", LogicVisible},
    {"text", LogicText},
    {"textcolor", LogicTextColor},
    {"backgroundcolor",
     [](SkinElement& element, LogicValue value, Transition transition) {
         element.SetBackgroundColor(LogicColour(value, element.rectangle.default_backgroundcolor), transition);
     }},
    {"bordercolor",
     [](SkinElement& element, LogicValue value, Transition transition) {
         element.SetBorderColor(LogicColour(value, element.rectangle.default_bordercolor), transition);
     }},
    {"borderwidth",
     [](SkinElement& element, LogicValue value, Transition transition) {
         element.SetBorderWidth(LogicInteger(value, element.rectangle.default_borderwidth), transition);
     }},
    {"borderradius",
     [](SkinElement& element, LogicValue value, Transition transition) {
         element.SetBorderRadius(LogicInteger(value, element.rectangle.default_borderradius), transition);
     }},
    {"clonerrepeat", LogicClonerRepeat},
};

/// A bare number is in the element's own unit, and "-" leaves that part as it was authored.
std::string ToCssValue(const std::string& value, std::string_view unit) {
    if (value == "-") return {};
    return ReadNumber(value) ? value + (unit == "percent" ? "%" : "px") : value;
}

void FixLogicBlockUnits(std::string& value, const LogicProperty& property, const ElementProperties& units) {
    auto parts = SplitParts(value);
    if (parts.size() != 2) return;
    value = ToCssValue(parts[0], units.GetDictString(property.firstUnit)) + "/" +
            ToCssValue(parts[1], units.GetDictString(property.secondUnit));
}

} // namespace

std::optional<ElementLogicBlock> ElementLogicBlock::Read(const pugi::xml_node& node, const SkinElement& element) {
    std::string_view name = node.child_value("logicproperty");
    auto property = std::ranges::find(logicProperties, name, &LogicProperty::name);
    if (property == std::end(logicProperties)) {
        if (name != "tabindex" && name != "cssclasses")
            SkinCreator::ReportMistake(node, fmt::format("logic sets \"{:.60}\", which is not known", name));
        return {};
    }
    ElementLogicBlock block;
    block.logicproperty = property;
    block.additivemode = CustomVariable::ReadBoolean(node.child_value("additivemode"));
    if (block.additivemode && !property->sum) return {};
    if (CustomVariable::ReadBoolean(node.child_value("transitionenabled")))
        block.transition = ReadTransition(node, "transition");
    block.expressions = ElementExpression::ReadAll(node, "expression");
    if (property->firstUnit)
        for (auto& expression : block.expressions)
            FixLogicBlockUnits(expression.newvalue, *property, element.elementDict);
    return block;
}

void ElementLogicBlock::AddInputs(ConditionInputs& inputs) const {
    for (auto& expression : expressions) expression.AddInputs(inputs);
}

void ElementLogicBlock::Check(SkinElement& element, bool anyway) {
    std::vector<std::string> values;
    const ElementExpression* last = nullptr;
    for (auto& expression : expressions) {
        if (!expression.Holds(&element)) continue;
        last = &expression;
        values.push_back(FormatPlaceholders(expression.newvalue, element));
        if (!additivemode) break;
    }
    if (!anyway && last == currentState && values == currentResolvedValues) return;
    currentState = last;
    currentResolvedValues = values;
    if (!last) return logicproperty->set(element, nullptr, transition);
    // A text translates its value, and fills in the placeholders itself.
    std::string value = logicproperty->set == LogicText ? last->newvalue
                        : additivemode                  ? logicproperty->sum(element, values)
                                                        : values.front();
    logicproperty->set(element, &value, transition);
}

} // namespace lumora
