#pragma once

#include <string_view>

namespace lumora {

/// Whether something made with version `made` can be used where `supported` is the newest version known. Only the first
/// two numbers count, and only as far as both versions have them. A text that is no version counts as supported.
bool IsVersionSupported(std::string_view supported, std::string_view made);

} // namespace lumora
