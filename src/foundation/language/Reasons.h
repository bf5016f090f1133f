#pragma once

#include "engine/base/Failure.h"

#include <string>

namespace lumora {

/// The reason of a failure as a sentence for users, in their language.
std::string ReasonForUser(const Failure& failure);

} // namespace lumora
