#pragma once

#include "engine/base/Event.h"
#include "engine/pointers/Pointer.h"

#include <optional>
#include <string_view>

namespace lumora {

/// Sits on a pivot at the viewer's head from which a canvas hangs, and decides where it points: fixed in the world,
/// ahead whenever the canvas is shown, or along with the view. It holds still under a pointer where that is wanted.
class FollowWithInterval : public Component, public PointerHover {
public:
    enum class FollowMode { World, OnShow, View, Special };
    /// A stylesheet's word: "world", "onshow", and View for any other.
    static FollowMode ModeNamed(std::string_view name);

    struct Settings {
        FollowMode panFollowMode = FollowMode::View, tiltFollowMode = FollowMode::View;
        /// As tours count them: to the left and up.
        float panOffset = 0, tiltOffset = 0;
        /// Always so while the head points.
        bool freezeWhenHovered = false;
        /// Off where something else turns the pivot.
        bool allowRotation = true;
        /// A hotspot's canvas: it is never turned, but goes along when the viewer walks.
        bool lockToCameraPosition = false;
    };
    /// `root` is what is shown and hidden on the canvas. Nothing moves before this.
    void Init(Object& root, const Settings& newSettings);
    const Settings& GetSettings() const { return settings; }

    void OnEnable() override;
    void OnDisable() override;
    void OnPointerMove(PointerEvent& event) override;

    /// As if it had just been shown, without what drags have left: also with each new node.
    void ForceVisible();
    void UpdateCanvasRotation(bool forceVisible);
    /// The step before each picture. A second call in one frame does nothing.
    void ApplyBeforeRenderPose();
    /// It has been posed after being shown.
    Event<> onShown;

    /// A drag owns the pivot meanwhile, and leaves an offset in yaw and pitch.
    bool isDragging = false;
    float panDragOffset = 0, tiltDragOffset = 0;
    /// Seconds that it stays after the pointer has left.
    float freezeTimeout = 3;

private:
    bool Frozen() const;

    Settings settings;
    Ref<Object> rootElement;
    bool elementVisible = false;
    /// Yaw and pitch as the modes want them.
    float pan = 0, tilt = 0;
    std::optional<double> lastHovered;
    long lastFrame = -1;
    Subscription beforeRender;
};

} // namespace lumora
