#include "engine/scene/World.h"

#include "engine/base/Clock.h"
#include "engine/base/Log.h"
#include "engine/base/Workers.h"
#include "engine/scene/Input.h"
#include "engine/scene/Pace.h"
#include "engine/scene/WorldState.h"

#include <algorithm>
#include <stdexcept>

namespace lumora {

static World* current = nullptr;

World::World() : state(std::make_unique<State>()) {
    if (current) throw std::logic_error("there is a world already");
    current = this;
}

World::~World() {
    Quit();
    do {
        for (Object* object : std::vector(top)) object->Destroy();
        Bury();
    } while (!top.empty()); // components that end may still make new objects
    current = nullptr;
}

World& World::Get() {
    if (!current) throw std::logic_error("there is no world");
    return *current;
}

bool World::Exists() { return current != nullptr; }

template <class Work> void World::State::Run(Stage stage, Work work) {
    auto& [sorted, added] = actions[static_cast<size_t>(stage)];
    std::erase_if(sorted, [](auto& action) { return action->ended; });
    if (!added.empty()) {
        sorted.insert(sorted.end(), added.begin(), added.end());
        added.clear();
        std::ranges::stable_sort(sorted, {}, &Action::order);
    }
    size_t i = 0;
    auto runActions = [&](auto isTheirTurn) {
        for (; i < sorted.size() && isTheirTurn(sorted[i]->order); i++)
            if (!sorted[i]->ended) Guarded("World.At", sorted[i]->call);
    };
    runActions([](int order) { return order < 0; });
    work();
    runActions([](int) { return true; });
}

/// Whether the user touches any device.
static bool Touched(const InputState& input) {
    auto pressed = [](const ButtonState& button) { return button.held || button.up; };
    return input.keysHeld.any() || input.keysUp.any() || !input.typed.empty() || input.mouseDelta != glm::vec2(0) ||
           input.wheel != glm::vec2(0) || std::ranges::any_of(input.mouseButtons, pressed) || !input.touches.empty() ||
           input.pen.held || pressed(input.gamepadSouth) || pressed(input.gamepadEast) ||
           input.gamepadLeftStick != glm::vec2(0) || input.gamepadRightStick != glm::vec2(0);
}

void World::Step() {
    if (std::exchange(state->stepping, true)) throw std::logic_error("a frame cannot run within a frame");
    State& world = *state;
    auto nothing = [] {};
    Time::BeginFrame();
    world.Run(Stage::Input, [this] {
        Input::BeginFrame();
        if (Touched(Input::State())) Pace::Stir();
        bool focused = Input::State().focused;
        if (std::exchange(state->inputFocused, focused) != focused) Focus(focused);
    });
    world.Run(Stage::Posted, [] {
        if (WaitForPosted(0)) Pace::Stir();
        RunPosted();
    });
    world.Run(Stage::Pointers, nothing);
    world.Run(Stage::Start, [&] { world.steps.StartNew(); });
    world.fixedRest += Time::Delta();
    for (; world.fixedRest >= Time::FixedStep; world.fixedRest -= Time::FixedStep)
        world.Run(Stage::Fixed, [&] { world.steps.FixedUpdate(); });
    world.Run(Stage::Update, [&] { world.steps.Update(); });
    world.Run(Stage::Routines, [&] { world.routines.GoOn(); });
    world.Run(Stage::Tweens, [&] { world.tweens.Step(); });
    world.steps.StartNew(); // no component is drawn before its Start
    world.Run(Stage::LateUpdate, [&] { world.steps.LateUpdate(); });
    world.steps.StartNew();
    world.Run(Stage::Layout, nothing);
    world.Run(Stage::Render, nothing);
    world.Run(Stage::EndOfFrame, [&] { world.routines.GoOn(true); });
    world.Run(Stage::Bury, [this] { Bury(); });
    world.stepping = false;
    if (quitting) Quit();
}

Subscription World::At(Stage stage, std::function<void()> action, int order) {
    auto added = std::make_shared<State::Action>(State::Action{std::move(action), order});
    state->actions[static_cast<size_t>(stage)].added.push_back(added);
    return Subscription([added] { added->ended = true; });
}

void World::Bury() {
    while (!state->deadObjects.empty() || !state->deadComponents.empty()) {
        state->routines.LeaveDestroyed();
        auto objects = std::exchange(state->deadObjects, {});
        auto single = std::exchange(state->deadComponents, {});

        std::vector<Component*> ending = single;
        std::vector<Object*> all;
        for (auto& object : objects) object->CollectAll(all);
        for (Object* object : all)
            for (auto& component : object->components) ending.push_back(component.get());
        for (Component* component : ending)
            if (std::exchange(component->running, false)) component->Call(&Component::OnDisable, "OnDisable");
        for (Component* component : ending)
            if (std::exchange(component->awake, false)) component->Call(&Component::OnDestroy, "OnDestroy");

        state->steps.Tidy();
        for (Component* component : single) component->object->Release(*component);
    }
    state->steps.Tidy();
}

Object* World::Find(std::string_view name) const { return Object::FindName(top, name, false); }
Object* World::FindByPath(std::string_view path) const { return Object::FindPath(top, path, false); }

void World::Quit() {
    quitting = true;
    if (!state->stepping && !std::exchange(state->quitTold, true))
        Tell([](Component& component) { component.OnQuit(); }, "OnQuit");
}

void World::Pause(bool paused) {
    if (std::exchange(state->paused, paused) != paused)
        Tell([paused](Component& component) { component.OnPause(paused); }, "OnPause");
}

void World::Focus(bool focused) {
    if (std::exchange(state->focused, focused) != focused)
        Tell([focused](Component& component) { component.OnFocus(focused); }, "OnFocus");
}

void World::Tell(const std::function<void(Component&)>& callback, const char* name) {
    std::vector<Object*> all;
    for (Object* object : top) object->CollectAll(all);
    for (Object* object : all)
        for (size_t i = 0; i < object->components.size(); i++) {
            Component& component = *object->components[i];
            if (!component.awake || component.destroyed) continue;
            try {
                callback(component);
            } catch (...) {
                component.LogError(name);
            }
        }
}

} // namespace lumora
