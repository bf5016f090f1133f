#pragma once

#include "engine/scene/Object.h"

namespace lumora {

/// Whether the user may point at and click this element now. While a guide holds the headset, only an open question's
/// own elements answer, where the edition allows that. Every clickable thing asks before it reacts.
bool IsInteractionAllowed(const Object& element);

} // namespace lumora
