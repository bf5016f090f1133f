/*
 * Feeds ray presses, empty clicks of mouse or finger, and the headset's button into Report, which
 * filters them and calls ControllerButtons::EmptyClick.
 */
#include "xr/pointing/EmptyClickDetector.h"

#include "engine/base/Clock.h"
#include "engine/pointers/Listeners.h"
#include "engine/pointers/Pointers.h"
#include "engine/xr/Headset.h"
#include "xr/devices/ControllerButtons.h"

namespace lumora {

/// Whether the hit counts as empty. A shape without listeners, such as a model's wall, is background too.
static bool IsBackground(const PointerHit& hit) {
    Object* object = hit.object.Get();
    // A canvas is never background, even where nothing on it listens.
    return !hit.canvas && !NearestListener<PointerClick>(object) && !NearestListener<PointerPress>(object) &&
           !NearestListener<PointerDrag>(object);
}

void EmptyClickDetector::Start() {
    Pointers& pointers = Pointers::Get();
    pointers.onPress.Add(*this, [this](const PointerEvent& event) {
        if (event.pointer >= PointerId::FirstRay && IsBackground(event.hit)) Report(event);
    });
    pointers.onEmptyClick.Add(*this, [this](const PointerEvent& event) {
        if (event.pointer < PointerId::FirstRay) Report(event);
    });
    Headset::Get().onPoses.Add(*this, [this] {
        bool held = Headset::Get().State().button;
        // The new state is stored before the test, so a button held over many poses clicks only at
        // the first.
        if (!std::exchange(buttonHeld, held) && held) OnHmdActivate();
    });
}

void EmptyClickDetector::OnHmdActivate() {
    Camera* camera = Camera::Main();
    if (!camera) return;
    auto hits = Pointers::Get().AllAlong({camera->GetObject().Position(), camera->GetObject().Forward()});
    // Only the first hit is judged: listeners later in the list don't prevent the click.
    if (hits.empty() || IsBackground(hits.front())) Report({});
}

void EmptyClickDetector::Report(const PointerEvent& event) {
    if (!ActiveAndEnabled() || event.button != MouseButton::Left || event.second) return;
    // Two reports in frame 120: the first changes lastFrame to 120 and clicks, the second finds
    // 120 and does nothing. Events rejected above don't use up the frame.
    if (std::exchange(lastFrame, Time::Frame()) != Time::Frame()) ControllerButtons::EmptyClick();
}

} // namespace lumora
