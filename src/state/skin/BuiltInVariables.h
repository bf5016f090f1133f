#pragma once

#include "LUMO-Skin-Core/CustomVariable.h"

#include <functional>
#include <string>
#include <vector>

namespace lumora {

/// A variable that exists in every tour.
struct BuiltInVariable {
    const char* name;
    VariableType type = VariableType::Text;
    std::string initialValue;
    bool readOnly = true;
    /// Reads the value where this floor can ask for it. Folders above provide others with SkinVariables::SetLive.
    std::function<std::string()> live;
};

/// All built-in variables, with first values that fit this device and edition.
std::vector<BuiltInVariable> BuiltInVariables();
/// Whether a skin's own variable of this name, in lower case, takes the built-in one's place.
bool SkinMayDeclare(std::string_view name);

} // namespace lumora
