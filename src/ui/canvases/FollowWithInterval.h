#pragma once

#include "engine/base/Event.h"
#include "engine/pointers/Pointer.h"

#include <optional>
#include <string_view>

namespace lumora {

/// Sits on a pivot at the viewer's head from which a canvas hangs, and decides where it points: fixed in the world,
/// ahead whenever the canvas is shown, or along with the view. If wanted, it holds still under a pointer.
class FollowWithInterval : public Component, public PointerHover {
public:
    enum class FollowMode { World, OnShow, View, Special };
    /// The mode for a word in a stylesheet: "world", "onshow", and View for any other.
    static FollowMode ModeNamed(std::string_view name);

    struct Settings {
        FollowMode panFollowMode = FollowMode::View, tiltFollowMode = FollowMode::View;
        /// As tours count them: to the left and up.
        float panOffset = 0, tiltOffset = 0;
        /// While the head points, the canvas always holds still under it.
        bool freezeWhenHovered = false;
        /// Off: something else turns the pivot.
        bool allowRotation = true;
        /// For a hotspot's canvas, which is never turned but moves along when the viewer walks.
        bool lockToCameraPosition = false;
        /// When the viewer turns by stick, the canvas turns along.
        bool turnsWithRig = false;
    };
    /// `root` is the object on the canvas that is shown and hidden. The canvas does not move before this call.
    void Init(Object& root, const Settings& newSettings);
    const Settings& GetSettings() const { return settings; }

    void OnEnable() override;
    void OnDisable() override;
    void OnPointerMove(PointerEvent& event) override;

    /// Places the canvas as if it had just been shown, and forgets its drags. Called for each new node too.
    void ForceVisible();
    void UpdateCanvasRotation(bool forceVisible);
    /// The step before each picture. A second call in the same frame does nothing.
    void ApplyBeforeRenderPose();
    /// Raised when the canvas was shown and has its new pose.
    Event<> onShown;

    /// On while a drag moves the pivot. It leaves an offset in yaw and pitch.
    bool isDragging = false;
    float panDragOffset = 0, tiltDragOffset = 0;
    /// How many seconds the canvas holds still after the pointer has left.
    float freezeTimeout = 3;

private:
    /// Whoever puts the headset on, or recentres it, finds the canvas where it stands when it has just been shown. The
    /// next picture places it, since only then is the head's pose known.
    void ShowAnew();
    void TurnWithRig();
    bool Frozen() const;

    Settings settings;
    Ref<Object> rootElement;
    bool elementVisible = false;
    /// Yaw and pitch as the modes determine them.
    float pan = 0, tilt = 0, rigHeading = 0;
    std::optional<double> lastHovered;
    long lastFrame = -1;
    Subscription beforeRender, headsetWorn, headsetCentred;
};

} // namespace lumora
