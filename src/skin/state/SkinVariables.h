#pragma once

#include <functional>
#include <string>
#include <string_view>
#include <vector>

namespace lumora {

enum class VariableType { Boolean, Number, Text };
enum class VariableOperation { Set, Add, Sub, Mul, Div, Mod, Min, Max, And, Or, Not };

/// One variable of the skin and of tour scripts.
struct CustomVariable {
    std::string name, description;
    VariableType type = VariableType::Text;
    bool booleanValue = false;
    float numberValue = 0;
    std::string textValue, initialValue;
    bool readOnly = false, exposed = false;

    /// By the rules of its type; true when the value changed.
    bool Apply(VariableOperation operation, std::string_view operand);
};

/// The variables of the open tour, with the built-in ones whose names begin with "lumo_".
class SkinVariables {
public:
    /// A live value first, then the stored one; empty when there is none.
    static std::string GetValue(std::string_view name);
    static float GetNumber(std::string_view name, float fallback = 0);
    static std::string GetText(std::string_view name, std::string_view fallback = {});
    static bool GetBool(std::string_view name, bool fallback = false);
    static const CustomVariable* GetVariable(std::string_view name);
    static bool HasVariable(std::string_view name);
    static std::vector<std::string> AllVariables();

    /// False, with a line in the log, for a missing or a read-only one.
    static bool SetVariableValue(std::string_view name, VariableOperation operation, std::string_view operand,
                                 bool forceOverwrite = false, bool allowCreate = false);
    static bool CreateVariable(std::string_view name, std::string_view type, std::string_view value,
                               std::string_view description = {});
    /// Makes the text variables "lumo_h_..." of a hotspot.
    static void SetHotspotVariable(std::string_view name, std::string_view value);

    /// A value that is asked for each time it is read.
    static void SetLive(std::string_view name, std::function<std::string()> value);
    /// A variable that commands something when it is written.
    static void OnWritten(std::string_view name, std::function<void(std::string_view)> action);

    /// Back to the built-in ones with their first values: a new tour.
    static void Reset();
};

} // namespace lumora
