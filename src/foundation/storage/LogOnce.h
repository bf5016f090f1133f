#pragma once

#include <string_view>

namespace lumora {

/// Logs a message only when it is another one than the last under this key; without a key, its class in square brackets
/// is the key. For what would else be said in every frame. Main thread only.
void LogOnce(std::string_view message, std::string_view key = {});

} // namespace lumora
