#pragma once

#include <string>
#include <string_view>

namespace lumora {

/// A complete gzip file of these bytes; level 9 packs best, 1 is quickest.
std::string Gzip(std::string_view bytes, int level = 6);

/// Throws std::runtime_error when the bytes are damaged or cut short, or would unpack to more than `longest`.
std::string Gunzip(std::string_view bytes, size_t longest = 32 << 20);

} // namespace lumora
