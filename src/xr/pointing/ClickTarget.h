#pragma once

#include "engine/pointers/Pointer.h"

namespace lumora {

/// The object that a click of this pointer would reach now; null when nothing would answer.
Object* ClickTarget(int pointer);
/// The same for a pointer that were on `hit`.
Object* ClickTarget(int pointer, const PointerHit& hit);

} // namespace lumora
