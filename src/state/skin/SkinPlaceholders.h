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
    /// Values given along come first, under "$(name)" and, in lower case, "$(*variable)". What is not known stays, or
    /// goes.
    static std::string FormatWithPlaceholders(std::string_view text, const OrderedMap<std::string>* overrides = nullptr,
                                              bool replaceMissingWithEmpty = false);
    /// Values that hold only for the one who asks, by the same tokens; null for none.
    using Overrides = std::function<const std::string*(std::string_view token)>;
    /// For a text that may be run or stored: what came from outside stays sealed (SealedText.h).
    static std::string FormatSealed(std::string_view text, const Overrides& overrides = {},
                                    bool replaceMissingWithEmpty = false);

    /// What a text names: variables by their names, the others as "$(name)".
    struct Names {
        std::vector<std::string> variables, tokens;
    };
    static Names NamedIn(std::string_view text);
    /// Whether it tells where the camera looks, or names a live variable: its values change without an event.
    static bool HasDynamicPlaceholders(std::string_view text);
    /// `name` with its sign and parentheses: "$(node)". The skin hears of another value by the event "placeholder".
    static void SetPlaceholder(std::string_view name, std::string value);
    /// Node, previous, next and back, titles and user data of this node. What its author stored under a name of their
    /// own becomes the variable of that name.
    static void SetNodePlaceholders(const std::string& nodeId);

    /// Node ids in the order of the tour.
    static inline std::vector<std::string> nodeOrder;
    static void Reset();
};

} // namespace lumora
