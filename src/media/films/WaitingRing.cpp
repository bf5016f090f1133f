/*
 * Polls a film every frame and shows or hides a turning ring over it. The component sits on the
 * film's own rectangle, while the ring is a child that starts hidden.
 */
#include "media/films/WaitingRing.h"

#include "ui/look/Look.h"

namespace lumora {

static constexpr float size = 88;

WaitingRing& WaitingRing::AddTo(Rectangle& place, const VideoPlayer& player) {
    auto& ring = place.GetObject().Add<WaitingRing>();
    ring.film = player;
    Rectangle& plate = Rectangle::Create("Waiting", place, glm::vec2(size));
    // A click still meets the film.
    Look::AddPanel(plate).pointerTarget = false;
    Look::AddTurningRing("Ring", plate);
    ring.sign = plate.GetObject();
    ring.sign->SetActive(false);
    return ring;
}

void WaitingRing::Update() {
    bool waits = film && film->IsWaiting();
    if (waits == sign->Active()) return;
    if (waits) onShowing();
    // Over a small film, the ring is smaller.
    glm::vec2 part = Get<Rectangle>()->Size() / glm::vec2(2 * size);
    // Both sides are measured against 176 units, so a film of 88 by 200 gets the ring at half
    // size.
    sign->SetLocalScale(std::clamp(std::min(part.x, part.y), 0.0f, 1.0f));
    sign->SetActive(waits);
}

} // namespace lumora
