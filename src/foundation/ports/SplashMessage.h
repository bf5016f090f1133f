#pragma once

#include "engine/base/Event.h"

#include <string>

namespace lumora {

/// The line below the splash's picture. A server can set it, for this start and the next ones.
struct SplashMessage {
    /// An empty text restores the usual line.
    static void Set(const std::string& text);
    static inline Event<const std::string&> onChanged;
};

} // namespace lumora
