#pragma once

#include <string>
#include <string_view>

namespace lumora {

/// A Lottie file as the renderer may have it: compositions have a size, and no picture names a file. Throws
/// std::runtime_error for what is no JSON, or has numbers that nobody could draw. Any thread.
std::string PrepareLottie(std::string_view json);

} // namespace lumora
