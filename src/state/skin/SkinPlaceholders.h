#pragma once

#include "engine/base/OrderedMap.h"

#include <functional>
#include <string>
#include <string_view>
#include <vector>

namespace lumora {

/// What `$(name)` and `$(*variable)` in a tour's texts stand for; `$name` is the same as `$(name)`.
class SkinPlaceholders {
public:
    /// `overrides` come first, under "$(name)" and, in lower case, "$(*variable)". An unknown name stays in the text,
    /// or is removed.
    static std::string FormatWithPlaceholders(std::string_view text, const OrderedMap<std::string>* overrides = nullptr,
                                              bool replaceMissingWithEmpty = false);
    /// Values for the caller alone, by the same tokens; null when there is none.
    using Overrides = std::function<const std::string*(std::string_view token)>;
    /// For a text that will be run or stored: parts from outside stay sealed (SealedText.h).
    static std::string FormatSealed(std::string_view text, const Overrides& overrides = {},
                                    bool replaceMissingWithEmpty = false);

    /// The last step before a text is shown. Opens what is sealed, and fills in what still has the form "{[name]}" or
    /// `$(*name)`: a variable, or else a value of the program such as "{[APPNAME]}". Nothing stands in the place of
    /// an unknown name.
    static std::string ForReaders(std::string_view filledIn);
    /// The same for the title of a tour or of a place, in the reader's language.
    static std::string TitleForReaders(std::string_view authored);

    /// The names in a text: variables by their names, other placeholders as "$(name)".
    struct Names {
        std::vector<std::string> variables, tokens;
    };
    static Names NamedIn(std::string_view text);
    /// Whether the text tells where the camera looks, or names a live variable. Such values change without an event.
    static bool HasDynamicPlaceholders(std::string_view text);
    /// `name` includes its sign and parentheses: "$(node)". A change raises the event "placeholder".
    static void SetPlaceholder(std::string_view name, std::string value);
    /// Sets the placeholders for this node: its own id, those of the previous and next node, titles and user data. User
    /// data that the author stored under other names become variables of those names.
    static void SetNodePlaceholders(const std::string& nodeId);

    /// Node ids in the order of the tour.
    static inline std::vector<std::string> nodeOrder;
    static void Reset();
};

} // namespace lumora
