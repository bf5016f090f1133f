#pragma once

#include "skin/elements/ElementHotspot.h"

#include <optional>
#include <string_view>

namespace lumora {

class SkinElement;

/// Variables that exist separately for each hotspot. Names count in any letter case.
class HotspotVariables {
public:
    /// From now on this name means a separate variable for each hotspot. The variables for questions are declared from
    /// the start.
    static void Declare(std::string_view name, VariableType type);
    /// Also sets the value for hotspots to which the tour gives none.
    static void Declare(const CustomVariable& variable);
    static std::optional<VariableType> DeclaredType(std::string_view name);
    /// The declared variable, of hotspots or of the tour, that an undeclared name probably stands for; else empty.
    static std::string MeantBy(std::string_view name);

    /// For `ElementHotspot::variables`: the same object at each visit of the node. At the first, it has those that the
    /// tour has `given`.
    static std::shared_ptr<ElementHotspot::Variables> Of(const std::string& nodeId, const std::string& hotspotId,
                                                         ElementHotspot::Variables given);
    /// Gives a question's hotspot those of its variables that it does not have yet.
    static void InitHotspotQuizVariables(SkinElement& hotspot);

    /// The variable of the element's hotspot; null when there is none.
    static const CustomVariable* Find(const SkinElement& element, std::string_view name);
    /// Creates a missing variable: with the type in the hint, else that of its declaration, else that of the tour's
    /// variable of the same name. Placeholders in the value stay as they are.
    static void SetHotspotVariable(SkinElement& hotspot, std::string_view name, std::string_view value,
                                   std::optional<VariableType> typeHint = {},
                                   VariableOperation operation = VariableOperation::Set);
    /// Writes the variable that this name means for the element: its hotspot's, or else the tour's, which is created
    /// when it is missing. Pass text that a viewer typed as `Seal(text)`.
    static void SetFor(const SkinElement& element, std::string_view name, std::string_view value,
                       VariableOperation operation = VariableOperation::Set);

    /// For the next user: all have the values that the tour has given them. The quiz does so for its questions.
    static void Restart();
    static void Reset();
};

} // namespace lumora
