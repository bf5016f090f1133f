#pragma once

#include "engine/scene/Object.h"

namespace lumora {

/// Keeps a tracked head in its place: it turns the view, and a step aside does not leave the middle of the panorama.
class LockPosition : public Component {
public:
    /// `head` is tracked; `offset` stands above it and takes its steps back.
    LockPosition(Object& head, Object& offset) : cameraObject(head), cameraOffset(offset) {}
    void Start() override;
    /// It does so itself with each new pose.
    void Lock();

    bool enableDynamicLocking = true;

private:
    Ref<Object> cameraObject, cameraOffset;
};

} // namespace lumora
