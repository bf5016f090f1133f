#pragma once

#include "engine/base/Failure.h"

#include <string>
#include <string_view>

namespace lumora {

/// The reason of a failure as a sentence for users, in their language.
std::string ReasonForUser(const Failure& failure);
/// A file by its name alone, as users read it: without folder, query and escapes.
std::string FileNameForUser(std::string_view address);

} // namespace lumora
