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

    /// What a command takes between its parentheses. Places count from 0.
    struct Takes {
        static constexpr size_t any = 99, none = 99, last = 98;
        /// How many parameters, from the first one on, the command gets opened. In all others, text that a viewer typed
        /// or that only the viewer may read is sealed (SealedText.h). Open none that is stored, or read as a script or
        /// markup.
        size_t opened = 0;
        // The author of a script is told when it has fewer or more parameters, no number, or a mistake in a command.
        size_t least = 0, most = any;
        /// The place of the parameter that must be a number.
        size_t number = none;
        /// The place from which on the parameters are commands.
        size_t scripts = none;
        /// With so many parameters or more, the first one names elements.
        size_t elements = none;
        /// The first parameter names a variable that must be there.
        bool readsVariable = false;
    };

    /// Names count in any letter case, with or without "lumo." before them. Most commands return nothing: then the
    /// script goes on at once.
    template <class F> static void Add(std::string_view name, Takes takes, F command) {
        if constexpr (std::is_void_v<std::invoke_result_t<F, ElementControl*, const Parameters&>>)
            Put(name, takes, [command](ElementControl* caller, const Parameters& parameters) {
                command(caller, parameters);
                return Wait{.over = true};
            });
        else
            Put(name, takes, std::move(command));
    }
    /// For a command with any parameters. All of them stay sealed.
    template <class F> static void Add(std::string_view name, F command) { Add(name, Takes{}, std::move(command)); }

    static Wait Execute(ElementControl* caller, std::string_view name, const Parameters& parameters);
    /// What a script's author must be told before it runs: commands that don't exist, open ends, and values that a
    /// command can't use.
    static std::vector<std::string> FindMistakes(std::string_view script);
    /// An element or a variable that a command names.
    struct Named {
        std::string command, name;
        bool isVariable = false;
    };
    /// What a script names, also in the commands that it may run later.
    static std::vector<Named> FindNames(std::string_view script);
    /// Runs all commands at once, without waiting.
    static void ExecuteFromString(ElementControl* caller, std::string_view commands);

    // Helpers for writing commands.
    /// The text without spaces and quotes at its ends, or without the letters in `around`.
    static std::string CleanParam(std::string_view text, std::string_view around = " \"'");
    /// The elements that the first parameter names; without parameters the caller.
    static std::vector<ElementControl*> GetTargetElements(ElementControl* caller, const Parameters& parameters);

private:
    static void Put(std::string_view name, Takes takes, Command command);
};

} // namespace lumora
