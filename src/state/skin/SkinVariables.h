#pragma once

#include "LUMO-Skin-Core/CustomVariable.h"

#include <functional>
#include <string>
#include <string_view>
#include <vector>

namespace lumora {

/// The variables of the open tour, with the built-in ones whose names begin with "lumo_". Names count in any letter
/// case.
class SkinVariables {
public:
    /// A live value first, then the stored one; empty when there is none.
    static std::string GetValue(std::string_view name);
    /// The same for scripts and other variables: what came from outside stays sealed.
    static std::string GetSealedValue(std::string_view name);
    /// Its value is asked for each time, and no event tells of a change.
    static bool IsLive(std::string_view name);
    // The stored value, also of a live variable.
    static float GetNumber(std::string_view name, float fallback = 0);
    static std::string GetText(std::string_view name, std::string_view fallback = {});
    static bool GetBool(std::string_view name, bool fallback = false);
    /// Null for none; good until the next Reset.
    static const CustomVariable* GetVariable(std::string_view name);
    static bool HasVariable(std::string_view name) { return GetVariable(name) != nullptr; }
    static std::vector<std::string> AllVariables();

    /// Placeholders in the operand count with their values. The skin hears of a changed value by the event "variable".
    /// False, with a line in the log, for a missing or a read-only one. What a viewer typed is given as `Seal(text)`.
    static bool SetVariableValue(std::string_view name, VariableOperation operation, std::string_view operand,
                                 bool forceOverwrite = false, bool allowCreate = false);
    /// `type` is "text", "number" or "boolean". False, with a line in the log, when the name is taken or empty, or
    /// when there are too many.
    static bool CreateVariable(std::string_view name, std::string_view type, std::string_view value);
    /// A skin's own, in place of any of that name. False for the built-in ones that must stay as they are.
    static bool SetVariable(CustomVariable variable);

    /// A value that is asked for each time it is read. It outlives a tour; without a function it is stored again.
    static void SetLive(std::string_view name, std::function<std::string()> value);
    /// A variable that commands something each time it is written; the action gets the value, sealed. It outlives a
    /// tour.
    static void OnWritten(std::string_view name, std::function<void(std::string_view)> action);

    /// Back to the built-in ones with their first values: a new tour.
    static void Reset();
};

} // namespace lumora
