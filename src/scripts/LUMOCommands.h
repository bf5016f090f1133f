#pragma once

#include "engine/scene/Routine.h"

#include <functional>
#include <string>
#include <string_view>
#include <type_traits>
#include <vector>

namespace lumora {

class ElementControl;

/// The commands of tour scripts. Folders above add theirs; until then, the commands for quiz, skin and arrows do
/// nothing.
class LUMOCommands {
public:
    /// The texts between the parentheses, still with their spaces and quotes.
    using Parameters = std::vector<std::string>;
    /// `caller` is the script's owner, or null. The script waits for the returned Wait.
    using Command = std::function<Wait(ElementControl* caller, const Parameters& parameters)>;

    /// How many parameters, from the first one on, a command takes opened. In all others, text that a viewer typed or
    /// that only the viewer may read is sealed (SealedText.h). Open none that is stored, or read as a script or markup.
    struct Opened {
        size_t count;
    };
    static constexpr Opened allOpened{size_t(-1)};

    /// Names count in any letter case, with or without "lumo." before them. Most commands return nothing: then the
    /// script goes on at once.
    template <class F> static void Add(std::string_view name, Opened opened, F command) {
        if constexpr (std::is_void_v<std::invoke_result_t<F, ElementControl*, const Parameters&>>)
            Put(name, opened, [command](ElementControl* caller, const Parameters& parameters) {
                command(caller, parameters);
                return Wait{.over = true};
            });
        else
            Put(name, opened, std::move(command));
    }
    /// All parameters stay sealed.
    template <class F> static void Add(std::string_view name, F command) { Add(name, Opened{0}, std::move(command)); }

    static Wait Execute(ElementControl* caller, std::string_view name, const Parameters& parameters);
    /// What a script's author must be told before it runs: commands that don't exist, open ends, and values that a
    /// command can't use.
    static std::vector<std::string> FindMistakes(std::string_view script);
    /// Runs all commands at once, without waiting.
    static void ExecuteFromString(ElementControl* caller, std::string_view commands);

    // Helpers for writing commands.
    /// The text without spaces and quotes at its ends, or without the letters in `around`.
    static std::string CleanParam(std::string_view text, std::string_view around = " \"'");
    /// The elements that the first parameter names; without parameters the caller.
    static std::vector<ElementControl*> GetTargetElements(ElementControl* caller, const Parameters& parameters);

private:
    static void Put(std::string_view name, Opened opened, Command command);
};

} // namespace lumora
