/*
 * Reduces all fingers on the screen to their middle and hands it to the dragging of the base
 * class, once the press of the first finger is allowed to turn the view.
 */
#include "xr/turning/TouchCameraRotation.h"

#include "xr/devices/InputHelper.h"

namespace lumora {

void TouchCameraRotation::Update() {
    int count = 0;
    glm::vec2 middle{0};
    for (int i = 0; i < InputHelper::TouchCount(); i++) {
        const Touch& touch = InputHelper::GetTouch(i);
        if (touch.phase >= Touch::Phase::Ended) continue;
        if (touch.phase == Touch::Phase::Began && !fingers && !count) press.Begin(touch.id, touch.position);
        middle += touch.position;
        count++;
    }
    if (!count) {
        press.End();
        fingers = 0;
        return Follow({});
    }
    middle /= count;
    bool turns = press.Turns(middle);
    // When a finger comes or goes, the middle between the fingers jumps: so the panorama is grabbed anew.
    if (count != fingers) Stop();
    // When another finger joins, all fingers let go of what they pressed.
    if (turns && count > fingers && count > 1)
        for (int i = 0; i < InputHelper::TouchCount(); i++) Pointers::Get().LetGo(InputHelper::GetTouch(i).id);
    // Following the start and then the middle in the same frame makes up for the movement made
    // while the press was waiting.
    if (auto start = press.TakeStart(); start && count == 1) Follow(start);
    fingers = count;
    Follow(turns ? std::optional(middle) : std::nullopt);
}

void TouchCameraRotation::OnDisable() {
    press.End();
    fingers = 0;
    Stop();
}

} // namespace lumora
