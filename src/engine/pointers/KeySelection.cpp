#include "engine/pointers/KeySelection.h"

#include "engine/base/Clock.h"
#include "engine/scene/World.h"

namespace lumora {

namespace {

constexpr double firstRepeat = 0.5, laterRepeats = 0.12;

bool ModifierHeld() {
    return Input::Held(Key::LeftControl) || Input::Held(Key::RightControl) || Input::Held(Key::LeftAlt) ||
           Input::Held(Key::RightAlt) || Input::Held(Key::LeftCommand) || Input::Held(Key::RightCommand);
}

int Steps(Key forward, Key backward, float stick) {
    auto on = [](Key key) { return Input::Held(key) || Input::Down(key); };
    return std::clamp(on(forward) - on(backward) + (stick > 0.5f) - (stick < -0.5f), -1, 1);
}

bool IsAtOrBelow(const Object* object, const Object& ancestor) {
    return object && (object == &ancestor || object->IsBelow(ancestor));
}

} // namespace

void KeySelection::Select(Object* object) {
    if (selected == object) return;
    selected = object;
    for (auto& listener : std::exchange(listeners, {})) listener.Tell(&KeyListener::OnDeselect);
    if (!object || !(selected == object)) return; // a listener has selected another object meanwhile
    AddListeners(*object, listeners);
    for (auto& listener : std::vector(listeners))
        if (listener.Hears()) listener.Tell(&KeyListener::OnSelect);
}

std::optional<PointerHit> KeySelection::Hit() const {
    if (!selected || Listens<KeyListener>(selected)) return {};
    return PointerHit{.object = selected, .point = selected->Position(), .camera = Camera::Main()};
}

void KeySelection::LeaveLost() {
    // A hidden object loses the selection. A destroyed one must be told now, as it can't be told later.
    bool lost = !selected || !selected->ActiveInScene();
    if (lost && (selected || !listeners.empty())) {
        selected = nullptr;
        for (auto& listener : std::exchange(listeners, {})) listener.Tell(&KeyListener::OnDeselect);
    }
}

void KeySelection::ForgetDead() {
    std::erase_if(listeners, [](auto& listener) { return !listener.living; });
}

void KeySelection::Step() {
    glm::ivec2 direction = Direction();
    if (!pointers.keysAllowed || ModifierHeld()) return;
    if (Input::Down(Key::Enter) || Input::Down(Key::KeypadEnter) || Input::State().gamepadSouth.down) Submit();
    auto keepsTab = [](auto& listener) { return listener.Hears() && listener.role->KeepsTab(); };
    if (Input::Down(Key::Tab) && std::ranges::none_of(listeners, keepsTab))
        MoveInOrder(Input::Held(Key::LeftShift) || Input::Held(Key::RightShift));
    else if (direction != glm::ivec2(0))
        MoveBy(direction);
}

void KeySelection::Submit() {
    if (selected && Accepts(*selected))
        for (auto& listener : std::vector(listeners))
            if (listener.Hears()) listener.Tell(&KeyListener::OnSubmit);
}

glm::ivec2 KeySelection::Direction() {
    glm::vec2 stick = Input::State().gamepadLeftStick;
    glm::ivec2 now{Steps(Key::Right, Key::Left, stick.x), Steps(Key::Up, Key::Down, stick.y)};
    if (now.x && now.y) now.y = 0;
    double time = Time::UnscaledNow();
    bool isNew = now != held;
    if (!isNew && time < nextStep) return glm::ivec2(0);
    held = now;
    nextStep = time + (isNew ? firstRepeat : laterRepeats);
    return now;
}

void KeySelection::MoveBy(glm::ivec2 direction) {
    if (!selected && !pointers.arrowsBegin) return;
    for (auto& listener : std::vector(listeners)) {
        bool used = false;
        Guarded(listener.component->Type().name, [&] { used = listener.Hears() && listener.role->OnMove(direction); });
        if (used) return;
    }
    auto places = Places();
    auto from = selected ? pointers.MiddleOf(*selected) : std::nullopt;
    if (!from) return SelectFirst(places);
    // Looks for the nearest object in that direction; a distance to the side counts double.
    constexpr float leastStep = 8;
    auto way = [&](const Place& place) {
        glm::vec2 whole = place.middle - *from;
        float along = glm::dot(whole, glm::vec2(direction));
        return std::pair(along, along + 2 * glm::length(whole - along * glm::vec2(direction)));
    };
    std::erase_if(places, [&](auto& place) { return way(place).first < leastStep; });
    std::ranges::stable_sort(places, {}, [&](auto& place) { return way(place).second; });
    SelectFirst(places);
}

void KeySelection::MoveInOrder(bool backward) {
    auto places = Places();
    if (backward) std::ranges::reverse(places);
    auto from = std::ranges::find(places, selected.Get(), &Place::object);
    if (from != places.end()) std::ranges::rotate(places, from + 1);
    SelectFirst(places);
}

void KeySelection::SelectFirst(const std::vector<Place>& places) {
    auto first = std::ranges::find_if(places, [this](auto& place) { return IsReachable(*place.object, place.middle); });
    if (first != places.end()) Select(first->object);
}

std::vector<KeySelection::Place> KeySelection::Places() const {
    std::vector<Place> places;
    for (Object* object : World::Get().TopObjects()) AddPlaces(*object, places);
    return places;
}

void KeySelection::AddPlaces(Object& object, std::vector<Place>& places) const {
    if (!object.ActiveInScene()) return;
    std::vector<Listener<KeyListener>> keys;
    AddListeners(object, keys);
    bool wanted = keys.empty() ? Listens<PointerClick>(&object)
                               : std::ranges::any_of(keys, [](auto& key) { return key.role->TakesKeys(); });
    if (wanted && Accepts(object))
        if (auto middle = pointers.MiddleOf(object)) places.push_back({&object, *middle});
    for (Object* child : object.Children()) AddPlaces(*child, places);
}

bool KeySelection::IsReachable(Object& object, glm::vec2 middle) const {
    auto topmost = [&](glm::vec2 place) {
        auto hits = pointers.AllAt(place);
        return hits.empty() ? nullptr : hits.front().object.Get();
    };
    Object* met = topmost(middle);
    if (IsAtOrBelow(met, object) && (Listens<KeyListener>(&object) || NearestListener<PointerClick>(met) == &object))
        return true;
    // An object that is scrolled out of sight can still be selected: the view scrolls to it.
    Object* scrolls = NearestListener<PointerScroll>(object.Parent());
    auto view = scrolls ? pointers.MiddleOf(*scrolls) : std::nullopt;
    return view && IsAtOrBelow(topmost(*view), *scrolls);
}

bool KeySelection::Accepts(Object& object) const {
    if (!pointers.filter) return true;
    PointerEvent event;
    event.pointer = PointerId::Keys;
    event.hit.object = object;
    return pointers.filter(event);
}

} // namespace lumora
