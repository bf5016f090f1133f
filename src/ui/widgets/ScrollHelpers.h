#pragma once

#include "engine/base/Event.h"
#include "engine/pointers/Pointer.h"
#include "foundation/edition/SettingsClass.h"

#include <optional>
#include <string>
#include <string_view>

namespace lumora {

// Other ways to move a scroll view: with arrows, by looking, and from another device.

/// Beside a button: scrolls while the button is pressed or looked at, and greys it out when there is nothing left to
/// scroll.
class ScrollButton : public Component, public SettingsClass, public PointerHover, public PointerPress {
public:
    using SettingsClass::SettingsClass;
    void Update() override;
    void OnDisable() override { pointerDown = false; }
    void OnPointerEnter(PointerEvent& event) override;
    void OnPointerExit(PointerEvent&) override { pointerDown = false; }
    void OnPointerDown(PointerEvent&) override { pointerDown = true; }
    void OnPointerUp(PointerEvent&) override { pointerDown = false; }

    /// "Down|0.25"
    void ScrollRemote(std::string_view text);

    SETTING(Ref<Object>, scrollRect, {}, "the scroll view that it moves");
    SETTING(std::string, direction, "Up", "Up, Down, Left or Right");
    SETTING(float, scrollSpeed, 0.01f, "the part of the whole way that it goes in a frame");
    SETTING(bool, allowGaze, true, "looking at it scrolls");
    SETTING(bool, sendToRemote, false, "those who watch this device see it scroll");

private:
    bool pointerDown = false;
};

/// Beside a scroll bar: moves the bar's head to the point of the track at which the user looks.
class ScrollBarGaze : public Component, public SettingsClass, public PointerHover {
public:
    using SettingsClass::SettingsClass;
    void OnPointerMove(PointerEvent& event) override;

    SETTING(Ref<Object>, scrollRect, {}, "the scroll view that it moves; none: the one around it");
    SETTING(float, scrollSpeed, 0.5f, "the part of the whole way that it goes in a second");
};

/// Beside a scroll view: reports its position, also to users who watch this device.
class ScrollWatcher : public Component, public SettingsClass {
public:
    using SettingsClass::SettingsClass;
    void Update() override;

    /// "(0.00, 0.53)"
    void ScrollRemote(std::string_view text);
    Event<glm::vec2> OnScrollPositionChanged;
    /// Off: users whom this device's user locks scroll by themselves, as in a question.
    bool sendToLocked = true;

    SETTING(float, threshold, 0.05f, "it tells of a move by more than this part of the whole way");
    SETTING(float, interval, 1, "and after so many seconds in any case");
    SETTING(bool, sendToRemote, true, "those who watch this device see it scroll");

private:
    std::optional<glm::vec2> lastNormalizedPosition;
    double lastInvokeTime = 0;
};

} // namespace lumora
