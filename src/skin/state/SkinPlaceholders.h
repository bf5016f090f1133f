#pragma once

#include "engine/base/OrderedMap.h"

#include <string>
#include <string_view>
#include <vector>

namespace lumora {

/// What `$(name)` and `$(*variable)` in a tour's texts stand for.
class SkinPlaceholders {
public:
    /// Values given along come first; what is not known stays, or goes.
    static std::string FormatWithPlaceholders(std::string_view text, const OrderedMap<std::string>* overrides = nullptr,
                                              bool replaceMissingWithEmpty = false);
    /// Whether its values may change while it is shown.
    static bool HasDynamicPlaceholders(std::string_view text);
    static void SetPlaceholder(std::string_view name, std::string value);
    /// Node, previous, next and back, titles and user data of this node.
    static void SetNodePlaceholders(const std::string& nodeId);

    /// Node ids in the order of the tour.
    static inline std::vector<std::string> nodeOrder;
    static void Reset();
};

} // namespace lumora
