#pragma once

#include "engine/scene/Object.h"

namespace lumora {

/// A listener that takes clicks for others, or for nobody.
class ClickRelay {
public:
    /// Null where a click would do nothing.
    virtual Object* Clickable() const = 0;

protected:
    ~ClickRelay() = default;
};

/// What a click of this pointer would reach now; null where nothing would answer.
Object* ClickTarget(int pointer);

} // namespace lumora
