#pragma once

#include "engine/physics/RigidBody.h"
#include "engine/ui/PointerPlace.h"
#include "foundation/edition/SettingsClass.h"

namespace lumora {

/// Lets the body beside it be picked up by mouse, finger or laser. The body follows as on a rubber band, and flies on
/// when it is let go in motion. A laser also turns it; the arrow keys move it farther and nearer, and turn it.
class DragRigidBodyVR : public Component,
                        public SettingsClass,
                        public PointerPress,
                        public PointerDrag,
                        public KeyListener {
public:
    using SettingsClass::SettingsClass;
    void Awake() override;
    void Start() override { GiveShape(GetObject()); }
    void FixedUpdate() override;
    void OnDisable() override { Release(); }

    /// True when the body is picked up, false when it is let go.
    Event<bool> onHeld;

    SETTING(float, forceAmount, 500, "how tightly it follows");

    void OnPointerDown(PointerEvent& event) override;
    void OnPointerUp(PointerEvent& event) override;
    void OnPotentialDrag(PointerEvent& event) override { event.useDragThreshold = false; }
    void OnDrag(PointerEvent& event) override;
    bool TakesKeys() const override { return hold.has_value(); }
    bool OnMove(glm::ivec2) override { return hold.has_value(); }

private:
    struct Hold {
        int pointer;
        /// The laser that holds the body; for other pointers, `position` is the place on the screen.
        Ref<Object> source;
        glm::vec2 position;
        /// The distance along the pointer's ray.
        float selectionDistance;
        /// The way from the held point to the body's middle, and the body's rotation, both as seen from the hand.
        glm::vec3 grip;
        glm::quat rotation;
        bool usedGravity;
    };
    Ray HoldingRay() const;
    glm::quat HandRotation() const;
    void FollowKeys();
    void Release();

    Ref<RigidBody> body;
    std::optional<Hold> hold;
};

} // namespace lumora
