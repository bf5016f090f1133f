#pragma once

#include "engine/scene/Routine.h"

#include <functional>
#include <string>
#include <string_view>
#include <type_traits>
#include <vector>

namespace lumora {

class ElementControl;

/// The commands of tour scripts. Folders above add theirs; until then, those of quiz, skin and arrows do nothing.
class LUMOCommands {
public:
    /// As they stand between the parentheses, with spaces and quotes.
    using Parameters = std::vector<std::string>;
    /// `caller` is the script's owner, or null. The script goes on when the answer says so.
    using Command = std::function<Wait(ElementControl* caller, const Parameters& parameters)>;

    /// Names count in any letter case, with or without "lumo." before them. Most commands return nothing: the script
    /// goes on at once.
    template <class F> static void Add(std::string_view name, F command) {
        if constexpr (std::is_void_v<std::invoke_result_t<F, ElementControl*, const Parameters&>>)
            Put(name, [command](ElementControl* caller, const Parameters& parameters) {
                command(caller, parameters);
                return Wait{.over = true};
            });
        else
            Put(name, std::move(command));
    }

    static Wait Execute(ElementControl* caller, std::string_view name, const Parameters& parameters);
    /// All commands at once, without waiting.
    static void ExecuteFromString(ElementControl* caller, std::string_view commands);

    // For those who write commands.
    /// Without spaces and quotes around it, or without any of these letters.
    static std::string CleanParam(std::string_view text, std::string_view around = " \"'");
    /// Those that the first parameter names; without parameters the caller.
    static std::vector<ElementControl*> GetTargetElements(ElementControl* caller, const Parameters& parameters);

private:
    static void Put(std::string_view name, Command command);
};

} // namespace lumora
