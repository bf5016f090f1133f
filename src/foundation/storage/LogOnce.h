#pragma once

#include <string_view>

namespace lumora {

/// Logs a message only when it differs from the last one under this key. Without a key, the class in square brackets
/// serves as key. For messages that would otherwise come in every frame. Main thread only.
void LogOnce(std::string_view message, std::string_view key = {});

} // namespace lumora
