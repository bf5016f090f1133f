#include "engine/pointers/PointerTrack.h"

#include "engine/base/Clock.h"

namespace lumora {

namespace {

constexpr std::array allButtons{MouseButton::Left, MouseButton::Right, MouseButton::Middle};

/// Where the main camera sees a point; `otherwise` when it lies behind.
glm::vec2 SeenAt(glm::vec3 point, glm::vec2 otherwise) {
    Camera* camera = Camera::Main();
    if (!camera) return otherwise;
    glm::vec3 seen = camera->WorldToScreen(point);
    return seen.z > 0 ? glm::vec2(seen) : otherwise;
}

bool Contains(const std::vector<Listener<PointerHover>>& listeners, const Listener<PointerHover>& one) {
    return std::ranges::find(listeners, one) != listeners.end();
}

bool KeepsSelection(const Object* object, const Object& selected) {
    for (; object; object = object->Parent())
        if (object == &selected || object->Get<SelectionKeeper>()) return true;
    return false;
}

bool TakeTurns(const Ref<Object>& one, const Ref<Object>& other) {
    return one && other && one->Get<TakesTurns>() && other->Get<TakesTurns>();
}

} // namespace

PressTargets PressTargets::At(Object* met) {
    return {NearestListener<PointerPress>(met), NearestListener<PointerClick>(met), NearestListener<PointerDrag>(met)};
}

void PointerTrack::Step(const PointerSample& sample) {
    left = false;
    Place(sample);
    bool refused = !byCode && event.hit.object && pointers.filter && !pointers.filter(event);
    over = refused ? Ref<Object>() : event.hit.object;
    Hover();
    for (auto& listener : std::vector(entered)) {
        PointerEvent told = event;
        if (listener.Hears()) listener.Tell(&PointerHover::OnPointerMove, told);
    }

    for (MouseButton button : allButtons) {
        if (left) return;
        const ButtonState& state = sample.buttons[static_cast<size_t>(button)];
        if (PressOf(button).held) {
            Move(button);
            if (state.up || !state.held) Up(button);
        }
        if (state.down) {
            Down(button);
            if (!state.held) Up(button);
        }
    }
    if (sample.scroll != glm::vec2(0)) {
        PointerEvent told = event;
        told.scroll = sample.scroll;
        TellAll(NearestListener<PointerScroll>(over.Get()), &PointerScroll::OnPointerScroll, told);
    }
}

void PointerTrack::Place(const PointerSample& sample) {
    event.hit = sample.hit.value_or(PointerHit{});
    event.enterCamera = event.hit.camera;
    event.ray = sample.ray;
    event.source = sample.source;
    glm::vec2 before = event.position;
    if (sample.position) {
        event.position = *sample.position;
    } else {
        // A pressed ray keeps its length, and all its places are seen from where the head is now: so only a movement of
        // the hand drags.
        auto pressed = std::ranges::find_if(presses, &Press::held);
        if (pressed == presses.end() && event.hit.object) reach = event.hit.distance;
        before = SeenAt(point, before);
        for (Press& press : presses) press.position = SeenAt(press.point, press.position);
        point = sample.ray.At(reach);
        event.position = SeenAt(point, event.position);
    }
    event.delta = placed ? event.position - before : glm::vec2(0);
    placed = true;
}

void PointerTrack::Hover() {
    std::vector<Listener<PointerHover>> now;
    for (Object* object = over.Get(); object; object = object->Parent()) AddListeners(*object, now);
    if (now == entered) return;

    for (auto& listener : std::vector(entered)) {
        if (Contains(now, listener) || !std::erase(entered, listener)) continue;
        PointerEvent told = event;
        listener.Tell(&PointerHover::OnPointerExit, told);
    }
    for (auto& listener : now) {
        if (left || Contains(entered, listener) || !listener.Hears()) continue;
        entered.push_back(listener);
        PointerEvent told = event;
        listener.Tell(&PointerHover::OnPointerEnter, told);
    }
    std::erase_if(now, [&](auto& listener) { return !Contains(entered, listener); });
    entered = std::move(now);
}

void PointerTrack::Down(MouseButton button) {
    Press& press = PressOf(button);
    PressTargets met = PressTargets::At(over.Get());
    press = Press{met};
    press.held = true;
    press.position = event.position;
    press.point = point;
    press.camera = event.hit.camera;
    press.met = met;
    press.empty = !event.hit.object;
    if (IsSoonAfterFirst(button)) LeaveToFirst(press);

    PointerEvent told = EventFor(button);
    if (!byCode) {
        pointers.onPress(told);
        if (press.empty) pointers.onEmptyPress(told);
        Object* selected = pointers.Selected();
        bool refused = !over && !press.empty;
        // What is selected after a first click was selected by it.
        if (selected && !refused && !press.second && !KeepsSelection(over.Get(), *selected)) {
            bool mayTurnView = event.pointer == PointerId::Mouse && !event.hit.onScreen && !press.drag;
            if (mayTurnView && selected->Get<KeptWhileLooking>())
                press.deselects = selected;
            else
                pointers.Select(nullptr);
        }
    }

    TellAll(press.down.Get(), &PointerPress::OnPointerDown, told);
    TellAll(press.drag.Get(), &PointerDrag::OnPotentialDrag, told);
    press.useThreshold = told.useDragThreshold;
}

bool PointerTrack::IsSoonAfterFirst(MouseButton button) const {
    constexpr double longestPause = 0.5;
    constexpr float widestAngle = 2;
    if (!first || !*first) return false;
    const FirstClick& before = **first;
    // It was made at some time since the last frame, which may have taken long.
    double earliest = Time::UnscaledNow() - Time::UnscaledDelta();
    if (before.button != button || earliest - before.time > longestPause) return false;
    if (event.pointer < PointerId::FirstRay)
        return glm::distance(event.position, before.position) <= pointers.dragThreshold;
    return glm::dot(event.ray.direction, before.ray.direction) >= std::cos(glm::radians(widestAngle));
}

/// Makes a press the second one of a double click: only what took the first click hears of it.
void PointerTrack::LeaveToFirst(Press& press) const {
    const FirstClick& before = **first;
    const PressTargets &now = press, &then = before.targets;
    if (!(now == then) || press.empty != before.empty) {
        // Where all is as it was, the pointer has moved on to a neighbour.
        bool onScreen = event.pointer < PointerId::FirstRay;
        auto hits = onScreen ? pointers.AllAt(before.position) : pointers.AllAlong(before.ray);
        Object* there = hits.empty() ? nullptr : hits.front().object.Get();
        if (!there == before.empty && PressTargets::At(there) == then) return;
    }
    press.second = true;
    if (TakeTurns(now.click, then.click)) return;
    for (auto target : {&PressTargets::down, &PressTargets::click, &PressTargets::drag}) {
        if (now.*target == then.*target) continue;
        press.*target = nullptr;
        press.unheard = true;
    }
}

void PointerTrack::Move(MouseButton button) {
    Press& press = PressOf(button);
    float moved = glm::distance(event.position, press.position);
    bool far = moved >= (press.useThreshold ? pointers.dragThreshold : 0.001f);
    if (far && press.unheard) {
        // It is no click, but a drag of its own.
        first->reset();
        return Down(button);
    }
    press.moved |= moved >= pointers.dragThreshold;
    if (far && press.drag && !press.dragging) BeginDrag(button);
    if (!press.dragging || event.delta == glm::vec2(0)) return;
    PointerEvent told = EventFor(button);
    TellAll(press.drag.Get(), &PointerDrag::OnDrag, told);
}

void PointerTrack::BeginDrag(MouseButton button) {
    Press& press = PressOf(button);
    press.dragging = true;
    press.click = nullptr;
    if (press.down && !(press.down == press.drag)) {
        PointerEvent told = EventFor(button);
        TellAll(std::exchange(press.down, nullptr).Get(), &PointerPress::OnPointerUp, told);
    }
    PointerEvent told = EventFor(button);
    TellAll(press.drag.Get(), &PointerDrag::OnBeginDrag, told);
}

void PointerTrack::Up(MouseButton button, bool withClick) {
    PointerEvent told = EventFor(button);
    Press press = std::exchange(PressOf(button), {});
    if (first && withClick && !press.second) {
        first->reset();
        if (!press.moved)
            *first = FirstClick{Time::UnscaledNow(), button, event.position, event.ray, press.empty, press.met};
    }
    if (press.deselects && press.deselects == pointers.Selected() && withClick && !press.moved)
        pointers.Select(nullptr);
    TellAll(press.down.Get(), &PointerPress::OnPointerUp, told);
    if (press.dragging) TellAll(press.drag.Get(), &PointerDrag::OnEndDrag, told);
    if (!withClick) return;
    if (Object* clicked = ClickedBy(press))
        TellAll(clicked, &PointerClick::OnPointerClick, told);
    else if (press.empty && !press.moved && !event.hit.object)
        pointers.onEmptyClick(told);
}

/// Where things have taken turns since the button went down, what holds them both is clicked: a tour's marks show
/// another picture once the pointer is on them.
Object* PointerTrack::ClickedBy(const Press& press) const {
    Object* released = NearestListener<PointerClick>(over.Get());
    if (press.click && press.click == released) return released;
    bool stayed = !press.dragging && !press.moved && !press.unheard;
    if (!stayed || !TakeTurns(press.met.click, released)) return nullptr;
    while (released && press.met.click != released && !press.met.click->IsBelow(*released))
        released = NearestListener<PointerClick>(released->Parent());
    return TakeTurns(press.met.click, released) ? released : nullptr;
}

void PointerTrack::LetGo() {
    for (MouseButton button : allButtons)
        if (PressOf(button).held) Up(button, false);
}

void PointerTrack::Leave() {
    left = true;
    LetGo();
    event.hit = {};
    over = nullptr;
    Hover();
}

void PointerTrack::LeaveLost() {
    for (Press& press : presses) {
        if (!Listens<PointerPress>(press.down)) press.down = nullptr;
        if (!Listens<PointerClick>(press.click)) press.click = nullptr;
        if (!Listens<PointerDrag>(press.drag)) press.drag = nullptr;
    }
    auto lost = std::ranges::stable_partition(entered, [](auto& listener) { return listener.Hears(); });
    std::vector gone(lost.begin(), lost.end());
    entered.erase(lost.begin(), lost.end());
    for (auto& listener : gone) {
        PointerEvent told = event;
        listener.Tell(&PointerHover::OnPointerExit, told);
    }
}

void PointerTrack::ForgetDead() {
    std::erase_if(entered, [](auto& listener) { return !listener.living; });
}

std::optional<PointerHit> PointerTrack::Under() const {
    return event.hit.object ? std::optional(event.hit) : std::nullopt;
}

PointerEvent PointerTrack::EventFor(MouseButton button) const {
    PointerEvent told = event;
    const Press& press = presses[static_cast<size_t>(button)];
    told.button = button;
    told.pressPosition = press.position;
    told.pressCamera = press.camera;
    told.second = press.second;
    return told;
}

} // namespace lumora
