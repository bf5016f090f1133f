#pragma once

#include "engine/scene/Object.h"

namespace lumora {

/// Keeps a tracked head in its place: turning it turns the view, but a step aside does not leave the middle of the
/// panorama.
class LockPosition : public Component {
public:
    /// `head` is tracked; `offset` stands above it and undoes its steps.
    LockPosition(Object& head, Object& offset) : cameraObject(head), cameraOffset(offset) {}
    void Start() override;
    /// Moves the head back to its place. This also happens by itself with each new pose.
    void Lock();

    bool enableDynamicLocking = true;

private:
    Ref<Object> cameraObject, cameraOffset;
};

} // namespace lumora
