/*
 * Answers questions about selection, keys and the first finger from the engine's pointers and this
 * frame's input.
 */
#include "xr/devices/InputHelper.h"

#include "engine/pointers/Pointers.h"
#include "engine/ui/InputField.h"
#include "engine/web/WebView.h"

namespace lumora {

/// The finger that touched first, while it is on the screen.
static const Touch* PrimaryTouch() {
    auto& touches = Input::State().touches;
    // A finger in phase Ended or a later one counts as gone, although it is still in the list.
    return touches.empty() || touches.front().phase >= Touch::Phase::Ended ? nullptr : &touches.front();
}

bool InputHelper::Typing() {
    const Object* selected = Pointers::Get().Selected();
    return selected && (selected->Get<InputField>() || selected->Get<WebView>());
}

bool InputHelper::KeyDownFor(Key key, Object& target) {
    if (!Shortcut(key)) return false;
    // A made-up event with the target as its hit lets the pointers' own filter decide, as if the
    // keys had pointed at the object. Without a filter, keysAllowed alone decides.
    PointerEvent event;
    event.pointer = PointerId::Keys;
    event.hit.object = target;
    auto& pointers = Pointers::Get();
    return pointers.keysAllowed && (!pointers.filter || pointers.filter(event));
}

bool InputHelper::TouchPressed() { return PrimaryTouch() != nullptr; }
bool InputHelper::TouchDown() { return PrimaryTouch() && PrimaryTouch()->phase == Touch::Phase::Began; }
glm::vec2 InputHelper::TouchPosition() { return PrimaryTouch() ? PrimaryTouch()->position : glm::vec2(0); }

} // namespace lumora
