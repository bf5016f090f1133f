#pragma once

#include "engine/scene/Object.h"

namespace lumora {

/// What a click of this pointer would reach now; null where nothing would answer.
Object* ClickTarget(int pointer);

} // namespace lumora
