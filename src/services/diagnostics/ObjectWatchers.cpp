/*
 * Shows or logs the state of other objects by asking for it in each frame. DebugActive compares
 * the state with the last one it saw and logs only differences; the two text components build
 * their whole text anew in Update and hand it to a ProbeText made in Start.
 */
#include "services/diagnostics/ObjectWatchers.h"

#include "engine/base/Log.h"
#include "engine/ui/Canvas.h"
#include "engine/xr/Headset.h"

namespace lumora {

void DebugActive::CheckState(std::string_view when) {
    // Since lastState begins as true, an object that is already off at the first check is logged
    // as a change.
    if (!CheckObject || CheckObject->Active() == lastState) return;
    lastState = CheckObject->Active();
    Log::Error("[DebugActive] [{}] Object {} active state changed to: {}", when, CheckObject->Name(),
               YesOrNo(lastState));
}

void DebugActive::Awake() {
    // Decided once, so an object assigned later does not stop the reports about this component's
    // own object.
    watchesItself = !CheckObject;
    CheckState("Awake");
}

void DebugActive::OnEnable() {
    if (watchesItself) Log::Error("[DebugActive] [OnEnable] {} active state changed to: true", GetObject().Name());
    CheckState("OnEnable");
}

void DebugActive::OnDisable() {
    if (watchesItself) Log::Error("[DebugActive] [OnDisable] {} active state changed to: false", GetObject().Name());
}

void DebugTextPanel::Update() {
    std::string lines;
    for (Side side : bothSides) {
        auto& controller = Headset::Get().State().controllers[side];
        bool pressed = controller && controller->stickPressed.value_or(false);
        // Stored before the side can be skipped, so the memory of the press stays current even
        // while a controller or its stick is missing.
        bool wasPressed = std::exchange(lastClickState[side], pressed);
        if (!controller || !controller->stick) continue;
        // Counts the moment of pressing: a stick held for 60 frames adds 1. Both sides share the
        // counter.
        if (pressed && !wasPressed) clickCounter++;
        lines += fmt::format("{}{}\nStick ({:.2f}, {:.2f})\nPressed: {} Count: {}", lines.empty() ? "" : "\n",
                             controller->name, controller->stick->x, controller->stick->y,
                             controller->stickPressed ? YesOrNo(pressed) : "No value", clickCounter);
    }
    text->Show(lines.empty() ? "No controller" : lines);
}

void DebugTransforms::Update() {
    std::string lines;
    for (auto& entry : objectsToDebug)
        if (entry.target) lines += (lines.empty() ? "" : "\n") + entry.target->Name() + "  " + entry.ValueText();
    text->Show(lines);
}

std::string DebugTransforms::TransformData::ValueText() const {
    switch (transformType) {
    case TransformType::LocalPosition: return "[LP] " + VectorText(target->LocalPosition());
    case TransformType::WorldPosition: return "[WP] " + VectorText(target->Position());
    case TransformType::LocalRotation: return "[LR] " + VectorText(EulerAngles(target->LocalRotation()));
    case TransformType::LocalScale: return "[LS] " + VectorText(target->LocalScale());
    case TransformType::Active:
        return fmt::format("Active: {} Self: {}", YesOrNo(target->ActiveInScene()), YesOrNo(target->Active()));
    // Leaves the switch for the canvas text below, which needs a component that the object may
    // lack.
    case TransformType::CanvasType: break;
    }
    auto* canvas = target->Get<Canvas>();
    return fmt::format("Canvas: {}", canvas ? NameOf(canvas->GetKind()) : "None");
}

} // namespace lumora
