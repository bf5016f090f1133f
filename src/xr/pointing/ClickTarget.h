#pragma once

#include "engine/scene/Object.h"

namespace lumora {

/// A listener that passes clicks on to others, or swallows them.
class ClickRelay {
public:
    /// The object that a click would reach; null when a click would do nothing.
    virtual Object* Clickable() const = 0;

protected:
    ~ClickRelay() = default;
};

/// The object that a click of this pointer would reach now; null when nothing would answer.
Object* ClickTarget(int pointer);

} // namespace lumora
