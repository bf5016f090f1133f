#include "engine/pointers/KeySelection.h"

#include "engine/base/Clock.h"
#include "engine/graphics/Display.h"
#include "engine/scene/World.h"

#include <map>
#include <ranges>
#include <set>

namespace lumora {

namespace {

constexpr double firstRepeat = 0.5, laterRepeats = 0.12;

bool ModifierHeld() {
    return Input::Held(Key::LeftControl) || Input::Held(Key::RightControl) || Input::Held(Key::LeftAlt) ||
           Input::Held(Key::RightAlt) || Input::Held(Key::LeftCommand) || Input::Held(Key::RightCommand);
}

int Steps(Key forward, Key backward, float stick) {
    return std::clamp(Input::Held(forward) - Input::Held(backward) + (stick > 0.5f) - (stick < -0.5f), -1, 1);
}

/// The object that is selected for a click on this listener.
Object* TargetOf(Object* listener) {
    auto* relay = listener ? listener->Get<ClickRelay>() : nullptr;
    return relay ? relay->Clickable() : listener;
}

bool IsAtOrBelow(const Object* object, const Object& ancestor) {
    return object && (object == &ancestor || object->IsBelow(ancestor));
}

/// Of what stands below a hidden object, only that object is added.
void AddHidden(Object& object, std::vector<Ref<Object>>& hidden) {
    if (!object.Active()) return void(hidden.emplace_back(&object));
    for (Object* child : object.Children()) AddHidden(*child, hidden);
}

/// How far an arrow key would have to go to another object: from edge to edge, then from middle to middle. A distance
/// to the side counts double.
struct Way {
    auto operator<=>(const Way&) const = default;
    bool leavesRow;
    float betweenEdges, betweenMiddles;

    /// None: the object does not lie in that direction. `reach` is half of both sizes. With `inRows`, left and right
    /// lead through the row to its end, however near other rows are.
    static std::optional<Way> To(glm::vec2 middle, glm::vec2 reach, glm::ivec2 direction, bool inRows) {
        constexpr float leastStep = 8;
        int along = direction.x ? 0 : 1, aside = 1 - along;
        glm::vec2 whole = glm::abs(middle), gap = glm::max(whole - reach, 0.0f);
        bool isBeside = gap[along] == 0 && gap[aside] > 0; // as a wide row is above, and not to the right
        if (middle[along] * float(direction[along]) < leastStep || isBeside) return {};
        return Way{inRows && direction.x && gap.y > 0, gap[along] + 2 * gap[aside], whole[along] + 2 * whole[aside]};
    }
};

/// The nearest long row that the object stands in.
const Object* RowAround(const Object* object) {
    for (; object; object = object->Parent())
        if (auto* row = object->Get<KeyRow>(); row && row->IsLong()) return object;
    return nullptr;
}

} // namespace

void KeySelection::Select(Object* object) {
    if (selected == object) return;
    selected = object;
    touched = nullptr;
    submitted = lost = false;
    Remember();
    for (auto& listener : std::exchange(listeners, {})) listener.Tell(&KeyListener::OnDeselect);
    if (!object || !(selected == object)) return; // a listener has selected another object meanwhile
    AddListeners(*object, listeners);
    for (auto& listener : std::vector(listeners))
        if (listener.Hears()) listener.Tell(&KeyListener::OnSelect);
}

void KeySelection::BeginAnewIn(Object& object) {
    if (IsAtOrBelow(last ? last.Get() : aboveLast.Get(), object)) BeginIn(object);
}

void KeySelection::BeginIn(Object& object) {
    last = object;
    aboveLast = object.Parent();
    lost = false;
}

/// Called while something is selected, so that Tab can go on from there even when it is gone.
void KeySelection::Remember() {
    if (!selected) return;
    last = selected;
    aboveLast = selected->Parent();
}

std::optional<PointerHit> KeySelection::Hit() {
    if (!selected || Listens<KeyListener>(selected)) return {};
    if (!touched || !touched->ActiveInScene()) {
        // A button may show another picture while a pointer is on it.
        size_t unused = 0;
        std::vector<Place> places;
        AddPlaces(*selected, places, nullptr, unused);
        touched = nullptr;
        for (const Place& place : places)
            if (!touched && place.object == selected.Get()) touched = Reach(place);
    }
    Object& met = touched ? *touched : *selected;
    return PointerHit{.object = met, .point = met.Position(), .camera = Camera::Main()};
}

void KeySelection::LeaveLost() {
    // A hidden object loses the selection. A destroyed one must be told now, as it can't be told later.
    if (selected ? selected->ActiveInScene() : listeners.empty()) return;
    // A part that hides under a pointer leaves the selection to the button that it belongs to.
    bool hides = selected && !submitted && !selected->Active();
    Object* around = hides ? NearestListener<PointerClick>(selected->Parent()) : nullptr;
    Object* button = around && around->Get<ClickRelay>() ? TargetOf(around) : nullptr;
    Leave();
    if (button && button->ActiveInScene()) Select(button);
}

/// Leaves the selected object, to which Tab may come back.
void KeySelection::Leave() {
    selected = nullptr;
    lost = true;
    for (auto& listener : std::exchange(listeners, {})) listener.Tell(&KeyListener::OnDeselect);
}

void KeySelection::ForgetDead() {
    std::erase_if(listeners, [](auto& listener) { return !listener.living; });
}

void KeySelection::Step() {
    glm::ivec2 direction = Direction();
    if (!pointers.keysAllowed || ModifierHeld()) return;
    bool enter = Input::Down(Key::Enter) || Input::Down(Key::KeypadEnter) || Input::State().gamepadSouth.down;
    if ((enter || direction != glm::ivec2(0)) && IsCovered()) Leave();
    if (enter) Submit();
    auto keepsTab = [](auto& listener) { return listener.Hears() && listener.role->KeepsTab(); };
    if (Input::Down(Key::Tab) && std::ranges::none_of(listeners, keepsTab))
        MoveInOrder(Input::Held(Key::LeftShift) || Input::Held(Key::RightShift));
    else if (direction != glm::ivec2(0))
        MoveBy(direction);
}

void KeySelection::Submit() {
    submitted = true;
    hidden.clear();
    for (Object* object : World::Get().TopObjects()) AddHidden(*object, hidden);
    Use use{selected, {}};
    for (const Place& place : Others(nullptr))
        if (IsInWindow(place))
            use.found.emplace_back(place.object);
        else
            hidden.emplace_back(place.part);
    std::erase_if(uses, [&](const Use& before) { return !before.object || !before.HasOpened(selected.Get()); });
    if (selected) uses.push_back(std::move(use));
    if (selected && Accepts(*selected))
        for (auto& listener : std::vector(listeners))
            if (listener.Hears()) listener.Tell(&KeyListener::OnSubmit);
}

glm::ivec2 KeySelection::Direction() {
    glm::vec2 stick = Input::State().gamepadLeftStick;
    glm::ivec2 now{Steps(Key::Right, Key::Left, stick.x), Steps(Key::Up, Key::Down, stick.y)};
    if (now.x && now.y) now.y = 0;
    double time = Time::UnscaledNow();
    // Between two frames, a key may have been let go and pressed again.
    constexpr std::array arrows{Key::Right, Key::Left, Key::Up, Key::Down};
    bool isNew = now != held || std::ranges::any_of(arrows, Input::Down);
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
    auto places = Others(selected.Get());
    auto from = selected ? pointers.MiddleOf(touched ? *touched : *selected) : std::nullopt;
    if (!from) return void(GoBack() || SelectFirst(places));
    glm::vec2 size = pointers.SizeOf(touched ? *touched : *selected);
    // What stands in the world, such as marks, has no rows.
    auto hits = pointers.AllAt(*from);
    bool inRows = !hits.empty() && hits.front().onScreen;
    std::map<const Object*, std::optional<Way>> ways;
    for (const Place& place : places)
        ways[place.part] =
            Way::To(place.middle - *from, (pointers.SizeOf(*place.part) + size) / 2.0f, direction, inRows);
    const Object* list = NearestListener<KeyList>(selected.Get());
    std::erase_if(places, [&](auto& place) { return !ways[place.part] || (list && !place.object->IsBelow(*list)); });
    std::ranges::stable_sort(places, {}, [&](auto& place) { return *ways[place.part]; });
    if (const Object* row = RowAround(selected.Get()))
        std::ranges::stable_partition(places, [&](auto& place) { return place.object->IsBelow(*row); });
    SelectFirst(places);
}

void KeySelection::MoveInOrder(bool backward) {
    std::set<const Object*> opened;
    for (auto& object : std::exchange(hidden, {}))
        if (object && object->ActiveInScene()) opened.insert(object.Get());
    auto isOpened = [&](const Place& place) {
        const Object* object = place.part;
        while (object && !opened.contains(object)) object = object->Parent();
        // What closes a panel may also show again what the panel had hidden.
        return object && std::ranges::all_of(uses, [&](const Use& use) { return use.HasOpened(place.object); });
    };
    auto places = Others(last.Get());
    if (const Object* row = RowAround(last ? last.Get() : aboveLast.Get()))
        std::erase_if(places, [&](auto& place) { return place.object->IsBelow(*row) && !isOpened(place); });
    if (backward) std::ranges::reverse(places);
    auto others = std::ranges::stable_partition(places, [&](auto& place) { return !backward && isOpened(place); });
    if (SelectFirst({places.begin(), others.begin()}) || GoBack() || SelectFirst(others)) return;
    if (!selected) SelectFirst(Others(nullptr));
}

bool KeySelection::GoBack() {
    if (selected || !(lost || !last || !last->ActiveInScene())) return false;
    auto all = Others(nullptr);
    for (const Use& use : uses | std::views::reverse) {
        auto isLeft = [&](const Place& place) {
            return aboveLast && place.object->IsBelow(*aboveLast) && use.HasOpened(place.object) && IsInWindow(place);
        };
        if (!use.object || (!(use.object == last) && std::ranges::any_of(all, isLeft))) continue;
        auto places = all;
        std::erase_if(places, [&](const Place& place) { return !(use.object == place.object); });
        if (SelectFirst(places)) return true;
    }
    return false;
}

bool KeySelection::SelectFirst(std::span<const Place> places) {
    for (const Place& place : places)
        if (Object* part = Reach(place)) {
            Select(place.object);
            touched = part;
            return true;
        }
    return false;
}

std::vector<KeySelection::Place> KeySelection::Others(const Object* except) const {
    const Object* from = last ? last.Get() : aboveLast.Get();
    std::vector<Place> places;
    size_t here = 0;
    for (Object* object : World::Get().TopObjects()) AddPlaces(*object, places, from, here);
    // All parts of an object have its place in the order: that of the first one.
    std::map<const Object*, size_t> orders;
    for (size_t i = 0; i < places.size(); i++) orders.emplace(places[i].object, i);
    auto order = [&](const Place& place) { return orders[place.object]; };
    std::ranges::stable_sort(places, {}, order);
    std::ranges::rotate(places, std::ranges::lower_bound(places, here, {}, order));
    std::erase_if(places, [&](auto& place) { return place.object == except; });
    return places;
}

void KeySelection::AddPlaces(Object& object, std::vector<Place>& places, const Object* from, size_t& here) const {
    if (&object == from) here = places.size();
    if (!object.ActiveInScene()) return;
    std::vector<Listener<KeyListener>> keys;
    AddListeners(object, keys);
    Object* target = nullptr;
    if (std::ranges::any_of(keys, [](auto& key) { return key.role->TakesKeys(); }))
        target = &object;
    else if (keys.empty() && Listens<PointerClick>(&object))
        target = TargetOf(&object);
    if (target && Accepts(*target))
        if (auto middle = pointers.MiddleOf(object)) places.push_back({target, &object, *middle});
    for (Object* child : object.Children()) AddPlaces(*child, places, from, here);
}

Object* KeySelection::Reach(const Place& place) const {
    auto topmost = [&](glm::vec2 point) {
        auto hits = pointers.AllAt(point);
        return hits.empty() ? nullptr : hits.front().object.Get();
    };
    Object* met = topmost(place.middle);
    Object* part = NearestListener<PointerClick>(met);
    bool isCovered = !IsAtOrBelow(met, *place.part);
    if (!isCovered && Listens<KeyListener>(place.part)) return place.part;
    if (!isCovered && TargetOf(part) == place.object) return part;
    // An object that is scrolled out of sight can still be selected: the view scrolls to it.
    Object* scrolls = NearestListener<PointerScroll>(place.part->Parent());
    if (!scrolls || (isCovered && TargetOf(part) && IsAtOrBelow(part, *scrolls))) return nullptr;
    auto view = pointers.MiddleOf(*scrolls);
    return view && IsAtOrBelow(topmost(*view), *scrolls) ? place.part : nullptr;
}

/// Something in a list is where the list is, which scrolls to it.
bool KeySelection::IsInWindow(const Place& place) const {
    Object* scrolls = NearestListener<PointerScroll>(place.part->Parent());
    auto middle = scrolls ? pointers.MiddleOf(*scrolls) : place.middle;
    return middle && Rect{{0, 0}, glm::vec2(Display::Size())}.Contains(*middle);
}

bool KeySelection::IsCovered() const {
    if (!selected) return false;
    size_t unused = 0;
    std::vector<Place> places;
    AddPlaces(*selected, places, nullptr, unused);
    std::erase_if(places, [&](auto& place) { return !(selected == place.object) || !IsInWindow(place); });
    return !places.empty() && std::ranges::none_of(places, [&](auto& place) { return Reach(place); });
}

bool KeySelection::Accepts(Object& object) const {
    if (!pointers.filter) return true;
    PointerEvent event;
    event.pointer = PointerId::Keys;
    event.hit.object = object;
    return pointers.filter(event);
}

} // namespace lumora
