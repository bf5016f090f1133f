/*
 * Decides at the start of a press what it may become, from everything that lies under it. A
 * waiting press can still become a turning one, but one that is over stays so until the next
 * Begin.
 */
#include "xr/turning/ViewPress.h"

#include "engine/pointers/Listeners.h"
#include "engine/ui/Canvas.h"

namespace lumora {

static bool IsOnScreen(const PointerHit& hit) {
    Canvas* canvas = hit.canvas ? hit.canvas->Get<Canvas>() : nullptr;
    return hit.onScreen || (canvas && canvas->Outermost().GetKind() != Canvas::Kind::World);
}

bool IsOverScreenInterface(glm::vec2 position) {
    return std::ranges::any_of(Pointers::Get().AllAt(position), IsOnScreen);
}

void ViewPress::Begin(int newPointer, glm::vec2 position) {
    pointer = newPointer;
    start = position;
    state = State::Turning;
    auto hits = Pointers::Get().AllAt(position);
    if (hits.empty()) return;
    bool wantsDrags = NearestListener<PointerDrag>(hits.front().object.Get()) != nullptr;
    state = wantsDrags || std::ranges::any_of(hits, IsOnScreen) ? State::Over : State::Waiting;
}

bool ViewPress::Turns(glm::vec2 position) {
    // The start is still set here, because TakeStart empties it only in the state Turning.
    if (state == State::Waiting && glm::distance(position, *start) >= Pointers::Get().dragThreshold) {
        Pointers::Get().LetGo(pointer);
        state = State::Turning;
    }
    return state == State::Turning;
}

} // namespace lumora
