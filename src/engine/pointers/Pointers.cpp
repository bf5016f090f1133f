#include "engine/pointers/Pointers.h"

#include "engine/graphics/Display.h"
#include "engine/pointers/ColliderCaster.h"
#include "engine/pointers/KeySelection.h"
#include "engine/pointers/PointerTrack.h"
#include "engine/scene/World.h"

#include <set>

namespace lumora {

namespace {

Pointers* instance = nullptr;

Ray ScreenRay(glm::vec2 position) {
    Camera* camera = Camera::Main();
    return camera ? camera->ScreenRay(position) : Ray{glm::vec3(0), glm::vec3(0)};
}

void SortTopmostFirst(std::vector<PointerHit>& hits) {
    float nearestSolid = std::numeric_limits<float>::max();
    for (auto& hit : hits)
        if (hit.solid) nearestSolid = std::min(nearestSolid, hit.distance);
    // An object that lies on the surface of a solid one is still seen.
    constexpr float surface = 0.001f;
    auto rank = [&](const PointerHit& hit) {
        if (hit.onScreen || hit.amongScreens) return 0;
        if (hit.distance > nearestSolid + surface) return 3;
        return hit.solid ? 2 : 1;
    };
    std::ranges::stable_sort(hits, [&](const PointerHit& a, const PointerHit& b) {
        return std::tuple(rank(a), -a.sortingLayer, -a.order, -a.sequence, a.distance) <
               std::tuple(rank(b), -b.sortingLayer, -b.order, -b.sequence, b.distance);
    });
}

void Change(ButtonState& button, bool held) {
    if (button.held == held) return;
    button.held = held;
    (held ? button.down : button.up) = true;
}

} // namespace

struct Pointers::State {
    explicit State(Pointers& pointers)
        : pointers(pointers), selection(pointers), step(World::Get().At(Stage::Pointers, [this] { Step(); })),
          leaveLost(World::Get().At(
              Stage::Bury, [this] { LeaveLost(); }, -1)),
          forgetDead(World::Get().At(
              Stage::Bury, [this] { ForgetDead(); }, 1)) {}

    void Step();
    void StepMouse(const InputState& input);
    void StepTouches(const InputState& input);
    void StepPen(const InputState& input);
    void StepRays();
    void StepKeys(const InputState& input);
    void StepOnScreen(int id, glm::vec2 position, PointerSample sample);
    void StepTrack(int id, const PointerSample& sample);
    void Remove(int id);
    void LeaveLost();
    void ForgetDead();
    std::vector<PointerHit> Cast(const Ray& ray, std::optional<glm::vec2> position) const;
    std::optional<PointerHit> Topmost(const Ray& ray, std::optional<glm::vec2> position,
                                      std::optional<int> onlyLayer = {}) const;

    struct TrackedRay {
        Ray ray;
        ButtonState pressed;
        Ref<Object> source;
    };

    Pointers& pointers;
    std::map<int, std::optional<int>> onlyLayers;
    ColliderCaster colliders;
    std::vector<PointerCaster*> casters{&colliders};
    /// Of each pointer, also of a finger that has left.
    std::map<int, std::optional<FirstClick>> firstClicks;
    /// A listener may remove a pointer in the middle of its step, so the code that steps it shares its ownership.
    std::map<int, std::shared_ptr<PointerTrack>> tracks;
    std::map<int, TrackedRay> rays;
    KeySelection selection;
    bool mouseAllowed = true, touchAllowed = true;
    /// Fingers that were on the glass in the last frame, allowed or not.
    std::set<int> fingers;
    Subscription step, leaveLost, forgetDead;
};

Pointers::Pointers() : state(std::make_unique<State>(*this)) { instance = this; }
Pointers::~Pointers() {
    if (instance == this) instance = nullptr;
}
Pointers& Pointers::Get() { return *instance; }
bool Pointers::Exists() { return instance != nullptr; }

void Pointers::State::Step() {
    const InputState& input = Input::State();
    StepMouse(input);
    StepTouches(input);
    StepPen(input);
    StepRays();
    StepKeys(input);
}

void Pointers::State::StepMouse(const InputState& input) {
    if (!mouseAllowed || !input.hasMouse) return Remove(PointerId::Mouse);
    PointerSample sample{.scroll = input.wheel};
    std::ranges::copy(input.mouseButtons, sample.buttons.begin());
    if (input.mouseInside) return StepOnScreen(PointerId::Mouse, input.mousePosition, sample);
    sample.position = input.mousePosition;
    sample.ray = ScreenRay(input.mousePosition);
    StepTrack(PointerId::Mouse, sample);
}

void Pointers::State::StepTouches(const InputState& input) {
    auto before = std::exchange(fingers, {});
    for (const Touch& touch : input.touches) {
        fingers.insert(touch.id);
        bool isNew = !before.erase(touch.id), ended = touch.phase == Touch::Phase::Ended;
        if (touch.phase == Touch::Phase::Cancelled) Remove(touch.id);
        if (!touchAllowed || touch.phase == Touch::Phase::Cancelled || (!isNew && !tracks.contains(touch.id))) continue;
        // When a finger comes and goes within one frame, only its end is seen.
        StepOnScreen(touch.id, touch.position, {.buttons = {ButtonState{!ended, isNew, ended}}});
        if (ended) Remove(touch.id);
    }
    for (auto& touch : input.touches)
        if (touch.phase >= Touch::Phase::Ended) fingers.erase(touch.id);
    for (int vanished : before) Remove(vanished);
}

void Pointers::State::StepPen(const InputState& input) {
    const ButtonState& pen = input.pen;
    if (touchAllowed && input.hasPen && (pen.held || pen.down || pen.up))
        StepOnScreen(PointerId::Pen, input.penPosition, {.buttons = {pen}});
    if (!touchAllowed || !pen.held) Remove(PointerId::Pen);
}

void Pointers::State::StepRays() {
    for (auto& [id, unused] : std::map(rays)) {
        auto found = rays.find(id);
        if (found == rays.end()) continue; // a listener has removed the ray
        TrackedRay& tracked = found->second;
        PointerSample sample{.ray = tracked.ray, .buttons = {tracked.pressed}, .source = tracked.source};
        tracked.pressed.down = tracked.pressed.up = false;
        sample.hit = Topmost(tracked.ray, {}, onlyLayers[id]);
        StepTrack(id, sample);
    }
}

void Pointers::State::StepKeys(const InputState& input) {
    selection.Step();
    auto hit = selection.Hit();
    if (!hit || !pointers.keysAllowed) return Remove(PointerId::Keys);
    auto either = [&](bool ButtonState::*edge, auto& keys) {
        return input.gamepadSouth.*edge || keys[size_t(Key::Enter)] || keys[size_t(Key::KeypadEnter)];
    };
    ButtonState enter{either(&ButtonState::held, input.keysHeld), either(&ButtonState::down, input.keysDown),
                      either(&ButtonState::up, input.keysUp)};
    StepTrack(PointerId::Keys,
              {.position = pointers.MiddleOf(*hit->object).value_or(glm::vec2(0)), .hit = hit, .buttons = {enter}});
}

void Pointers::State::StepOnScreen(int id, glm::vec2 position, PointerSample sample) {
    sample.position = position;
    sample.ray = ScreenRay(position);
    sample.hit = Topmost(sample.ray, position);
    if (sample.hit && !sample.hit->onScreen && !pointers.screenReachesWorld) sample.hit.reset();
    StepTrack(id, sample);
}

void Pointers::State::StepTrack(int id, const PointerSample& sample) {
    auto& kept = tracks[id];
    // Whoever presses a key again means it.
    if (!kept) kept = std::make_shared<PointerTrack>(pointers, id, id == PointerId::Keys ? nullptr : &firstClicks[id]);
    auto track = kept;
    track->Step(sample);
}

void Pointers::State::Remove(int id) {
    auto found = tracks.find(id);
    if (found == tracks.end()) return;
    auto track = found->second;
    tracks.erase(found);
    track->Leave();
}

void Pointers::State::LeaveLost() {
    for (auto& [id, track] : std::map(tracks)) track->LeaveLost();
    selection.LeaveLost();
}

void Pointers::State::ForgetDead() {
    for (auto& [id, track] : tracks) track->ForgetDead();
    selection.ForgetDead();
}

std::vector<PointerHit> Pointers::State::Cast(const Ray& ray, std::optional<glm::vec2> position) const {
    std::vector<PointerHit> hits;
    for (PointerCaster* caster : casters) caster->Cast(ray, position, hits);
    SortTopmostFirst(hits);
    return hits;
}

std::optional<PointerHit> Pointers::State::Topmost(const Ray& ray, std::optional<glm::vec2> position,
                                                   std::optional<int> onlyLayer) const {
    auto hits = Cast(ray, position);
    if (onlyLayer) std::erase_if(hits, [&](const PointerHit& hit) { return hit.object->Layer() != *onlyLayer; });
    return hits.empty() ? std::nullopt : std::optional(hits.front());
}

void Pointers::KeepRayToLayer(int pointer, std::optional<int> layer) { state->onlyLayers[pointer] = layer; }

void Pointers::SetRay(int pointer, const Ray& ray, bool pressed, Object* source) {
    auto& tracked = state->rays[pointer];
    tracked.ray = ray;
    tracked.source = source;
    Change(tracked.pressed, pressed);
}

void Pointers::RemoveRay(int pointer) {
    state->rays.erase(pointer);
    state->Remove(pointer);
}

void Pointers::LetGo(int pointer) {
    auto found = state->tracks.find(pointer);
    if (found == state->tracks.end()) return;
    auto track = found->second;
    track->LetGo();
}

void Pointers::Allow(bool mouse, bool touch) {
    state->mouseAllowed = mouse;
    state->touchAllowed = touch;
    if (!mouse) state->Remove(PointerId::Mouse);
    if (touch) return;
    state->Remove(PointerId::Pen);
    for (int finger : std::set(state->fingers)) state->Remove(finger);
}

std::optional<PointerHit> Pointers::Under(int pointer) const {
    auto found = state->tracks.find(pointer);
    return found == state->tracks.end() ? std::nullopt : found->second->Under();
}
bool Pointers::OverInterface(int pointer) const {
    auto hit = Under(pointer);
    return hit && hit->canvas;
}
std::vector<PointerHit> Pointers::AllAt(glm::vec2 position) const {
    // A ray through a place outside the window would meet things that nobody sees.
    if (!Rect{{0, 0}, glm::vec2(Display::Size())}.Contains(position)) return {};
    return state->Cast(ScreenRay(position), position);
}
std::vector<PointerHit> Pointers::AllAlong(const Ray& ray) const { return state->Cast(ray, {}); }

std::optional<glm::vec2> Pointers::MiddleOf(const Object& object) const {
    for (PointerCaster* caster : state->casters)
        if (auto middle = caster->Middle(object)) return middle;
    return {};
}

glm::vec2 Pointers::SizeOf(const Object& object) const {
    glm::vec2 largest(0);
    for (PointerCaster* caster : state->casters) largest = glm::max(largest, caster->SeenSize(object));
    return largest;
}

void Pointers::Click(Object& target, int pointer) {
    PointerTrack track = PointerTrack::ByCode(*this, pointer);
    PointerSample sample{.position = glm::vec2(0), .hit = PointerHit{.object = target, .point = target.Position()}};
    sample.buttons[0] = {.held = false, .down = true, .up = true};
    track.Step(sample);
    track.Leave();
}

namespace {
template <class Role> bool Send(Object& target, PointerEvent& event, void (Role::*method)(PointerEvent&)) {
    if (!event.hit.object) event.hit.object = target;
    return TellAll(NearestListener<Role>(&target), method, event);
}
} // namespace
bool Pointers::SendEnter(Object& target, PointerEvent event) {
    return Send(target, event, &PointerHover::OnPointerEnter);
}
bool Pointers::SendExit(Object& target, PointerEvent event) {
    return Send(target, event, &PointerHover::OnPointerExit);
}
bool Pointers::SendDown(Object& target, PointerEvent event) {
    return Send(target, event, &PointerPress::OnPointerDown);
}
bool Pointers::SendUp(Object& target, PointerEvent event) { return Send(target, event, &PointerPress::OnPointerUp); }
bool Pointers::SendClick(Object& target, PointerEvent event) {
    return Send(target, event, &PointerClick::OnPointerClick);
}

Object* Pointers::Selected() const { return state->selection.Selected(); }
bool Pointers::KeysReach(Object& object) const {
    return keysAllowed && (!filter || filter({.pointer = PointerId::Keys, .hit = {.object = object}}));
}

void Pointers::Select(Object* object) { state->selection.Select(object); }
void Pointers::BeginKeysAnewIn(Object& object) { state->selection.BeginAnewIn(object); }
void Pointers::BeginKeysIn(Object& object) { state->selection.BeginIn(object); }

void Pointers::AddCaster(PointerCaster& caster) { state->casters.push_back(&caster); }
void Pointers::RemoveCaster(PointerCaster& caster) { std::erase(state->casters, &caster); }

} // namespace lumora
