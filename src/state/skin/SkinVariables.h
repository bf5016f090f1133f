#pragma once

#include "LUMO-Skin-Core/CustomVariable.h"

#include <algorithm>
#include <functional>
#include <set>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace lumora {

/// The variables of the open tour, with the built-in ones whose names begin with "lumo_". Names count in any letter
/// case.
class SkinVariables {
public:
    /// The live value if there is one, else the stored one; empty when there is no such variable. For whatever decides:
    /// what only the viewer may read is left out.
    static std::string GetValue(std::string_view name);
    /// The value for scripts and other variables: text from outside stays sealed.
    static std::string GetSealedValue(std::string_view name);
    /// Whether the value is asked for each time it is read. No event tells of its changes.
    static bool IsLive(std::string_view name);
    // The stored value, also of a live variable.
    static float GetNumber(std::string_view name, float fallback = 0);
    static std::string GetText(std::string_view name, std::string_view fallback = {});
    static bool GetBool(std::string_view name, bool fallback = false);
    /// Null when there is no such variable. The pointer is valid until it is removed, or the next Reset.
    static const CustomVariable* GetVariable(std::string_view name);
    /// The same variable as the tour and the program have set it.
    static const CustomVariable* GetGiven(std::string_view name);
    static bool HasVariable(std::string_view name) { return GetVariable(name) != nullptr; }
    static std::vector<std::string> AllVariables();

    /// Placeholders in the operand are replaced by their values. A changed value raises the event "variable". Returns
    /// false, with a line in the log, when the variable is missing or read-only. Pass text that a viewer typed as
    /// `Seal(text)`. `forceOverwrite` is for what the tour or the program tells: Restart keeps it.
    static bool SetVariableValue(std::string_view name, VariableOperation operation, std::string_view operand,
                                 bool forceOverwrite = false, bool allowCreate = false);
    /// `type` is "text", "number" or "boolean". False, with a line in the log, when the name is taken or empty, or
    /// when there are too many.
    static bool CreateVariable(std::string_view name, std::string_view type, std::string_view value);
    /// The same for one that a script makes: Restart takes it away, unless the tour has run that by itself.
    static bool CreateForUser(std::string_view name, std::string_view type, std::string_view value);
    /// Adds a variable of the skin, in place of any with that name. False for built-in variables that must stay as they
    /// are.
    static bool SetVariable(CustomVariable variable);
    /// Takes a variable away; built-in ones stay.
    static void Remove(std::string_view name);
    /// For the next user: returns a variable to the value that the tour or the program has given it.
    static void Restart(std::string_view name);
    /// While one exists, a timer of the tour acts: once on each device, or for ever, as one that switches to and fro.
    /// What comes again for ever, the next user has anyway: Restart keeps nothing of it.
    class ByTimer {
    public:
        enum class Kind { None, Once, Endless };
        explicit ByTimer(Kind kind) : before(std::exchange(now, std::max(now, kind))) {}
        ByTimer(const ByTimer&) = delete;
        ~ByTimer() { now = before; }
        static Kind Now() { return now; }

    private:
        const Kind before;
        static inline Kind now = Kind::None;
    };
    /// The names, in lower case, of those that timers have set which act once on each device, each in its own time.
    static const std::set<std::string>& SetByTimers();

    /// Makes a variable ask for its value each time it is read. This outlives a tour. An empty function makes it a
    /// stored variable again.
    static void SetLive(std::string_view name, std::function<std::string()> value);
    /// Runs an action each time the variable is written; the action gets the value, sealed. This outlives a tour.
    static void OnWritten(std::string_view name, std::function<void(std::string_view)> action);

    /// Returns to the built-in variables with their first values, for a new tour.
    static void Reset();
};

} // namespace lumora
