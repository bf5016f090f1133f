#pragma once

#include "engine/scene/Object.h"

namespace lumora {

/// The object that a click of this pointer would reach now; null when nothing would answer.
Object* ClickTarget(int pointer);

} // namespace lumora
