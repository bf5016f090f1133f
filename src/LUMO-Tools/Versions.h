#pragma once

#include <string_view>

namespace lumora {

/// Whether something made with version `made` can be used where `supported` is the newest one known. Only the first
/// two numbers count, and only as far as both are there; what is no version is given the benefit of the doubt.
bool IsVersionSupported(std::string_view supported, std::string_view made);

} // namespace lumora
