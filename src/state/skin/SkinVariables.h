#pragma once

#include "state/skin/CustomVariable.h"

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
    // The stored value, also of a live variable.
    static float GetNumber(std::string_view name, float fallback = 0);
    static std::string GetText(std::string_view name, std::string_view fallback = {});
    static bool GetBool(std::string_view name, bool fallback = false);
    /// Null for none; good until the next Reset.
    static const CustomVariable* GetVariable(std::string_view name);
    static bool HasVariable(std::string_view name) { return GetVariable(name) != nullptr; }
    static std::vector<std::string> AllVariables();

    /// Placeholders in the operand count with their values. The skin hears of a changed value by the event "variable".
    /// False, with a line in the log, for a missing or a read-only one.
    static bool SetVariableValue(std::string_view name, VariableOperation operation, std::string_view operand,
                                 bool forceOverwrite = false, bool allowCreate = false);
    /// `type` is "text", "number" or "boolean". False, with a line in the log, when the name is taken or empty.
    static bool CreateVariable(std::string_view name, std::string_view type, std::string_view value,
                               std::string_view description = {});

    /// A value that is asked for each time it is read. It outlives a tour; without a function it is stored again.
    static void SetLive(std::string_view name, std::function<std::string()> value);
    /// A variable that commands something each time it is written; the action gets the value. It outlives a tour.
    static void OnWritten(std::string_view name, std::function<void(std::string_view)> action);

    /// Back to the built-in ones with their first values: a new tour.
    static void Reset();
};

} // namespace lumora
