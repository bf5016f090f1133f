#pragma once

#include "skin/elements/ElementHotspot.h"

#include <optional>
#include <string_view>

namespace lumora {

class SkinElement;

/// Variables of which each hotspot has its own. Names count in any letter case.
class HotspotVariables {
public:
    /// From now on this name means a hotspot's own variable. Those of questions are declared from the start.
    static void Declare(std::string_view name, VariableType type);
    /// The same; a hotspot that the tour gives no value has this one.
    static void Declare(const CustomVariable& variable);
    static std::optional<VariableType> DeclaredType(std::string_view name);

    /// For `ElementHotspot::variables`: the same ones at each visit of the node, and empty at the first.
    static std::shared_ptr<ElementHotspot::Variables> Of(const std::string& nodeId, const std::string& hotspotId);
    /// Gives a question's hotspot those of its variables that it does not have yet.
    static void InitHotspotQuizVariables(SkinElement& hotspot);

    /// Of the hotspot that the element belongs to; null for none.
    static const CustomVariable* Find(const SkinElement& element, std::string_view name);
    /// A missing one is made: with the type of the hint, else of its declaration, else of the tour's variable of that
    /// name. Placeholders in the value stay as they are.
    static void SetHotspotVariable(SkinElement& hotspot, std::string_view name, std::string_view value,
                                   std::optional<VariableType> typeHint = {},
                                   VariableOperation operation = VariableOperation::Set);
    /// Writes the variable that this name means to the element: its hotspot's, or else the tour's, which is made when
    /// it is missing. What a viewer typed is given as `Seal(text)`.
    static void SetFor(const SkinElement& element, std::string_view name, std::string_view value,
                       VariableOperation operation = VariableOperation::Set);

    static void Reset();
};

} // namespace lumora
