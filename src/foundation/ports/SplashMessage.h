#pragma once

#include "engine/base/Event.h"

#include <string>

namespace lumora {

/// The line below the splash's picture, as a server may set it: at this start and the next ones.
struct SplashMessage {
    /// Empty: the usual one again.
    static void Set(const std::string& text);
    static inline Event<const std::string&> onChanged;
};

} // namespace lumora
