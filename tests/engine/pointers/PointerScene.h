/*
 * Gives pointer tests a screen of plain rectangles, and listeners that write down what they are
 * told. FlatScene registers itself as a caster, so Pointers asks it what lies under a position,
 * and the listener components on the objects get the events that follow. They append to the
 * scene's one story, which Told hands over and empties.
 */
#pragma once

#include "engine/pointers/Pointers.h"
#include "support/TestWorld.h"

#include <gtest/gtest.h>

namespace lumora {

/// The events that the listeners of a scene got, in order: "enter A", "click B".
using Story = std::vector<std::string>;

template <class Role> struct Teller : Component, Role {
    explicit Teller(Story& story) : story(story) {}
    void Tell(std::string what) { story.push_back(what + " " + GetObject().Name()); }
    Story& story;
};

struct Hovers : Teller<PointerHover> {
    using Teller::Teller;
    void OnPointerEnter(PointerEvent&) override { Tell("enter"); }
    void OnPointerExit(PointerEvent&) override { Tell("exit"); }
};
struct Presses : Teller<PointerPress> {
    using Teller::Teller;
    void OnPointerDown(PointerEvent&) override { Tell("down"); }
    void OnPointerUp(PointerEvent&) override { Tell("up"); }
};
struct Clicks : Teller<PointerClick> {
    using Teller::Teller;
    void OnPointerClick(PointerEvent& event) override {
        // Told before the callback runs, because that may destroy or disable the object whose name
        // Tell reads.
        Tell(event.second ? "second click" : "click");
        if (then) then(event);
    }
    std::function<void(PointerEvent&)> then;
};
struct Drags : Teller<PointerDrag> {
    using Teller::Teller;
    // Comes before a drag begins, while the listener can still choose whether the pointer must
    // first travel some way.
    void OnPotentialDrag(PointerEvent& event) override { event.useDragThreshold = threshold; }
    void OnBeginDrag(PointerEvent&) override { Tell("begin"); }
    void OnDrag(PointerEvent&) override { Tell("drag"); }
    void OnEndDrag(PointerEvent&) override { Tell("end"); }
    bool threshold = true;
};
struct Keys : Teller<KeyListener> {
    using Teller::Teller;
    void OnSelect() override { Tell("select"); }
    void OnDeselect() override { Tell("deselect"); }
    void OnSubmit() override { Tell("submit"); }
};

/// Plain rectangles on the screen. Later ones cover earlier ones.
class FlatScene : public PointerCaster {
public:
    FlatScene() { pointers.AddCaster(*this); }

    Object& Put(std::string name, Rect place, Object* parent = nullptr) {
        Object& object = Object::Create(std::move(name), parent);
        things.push_back({&object, place});
        return object;
    }
    void Move(const Object& object, Rect place) {
        for (auto& thing : things)
            if (thing.first == &object) thing.second = place;
    }
    void Strike(Key key) {
        // Press and release fall into separate frames, so the key is seen held for one whole step.
        world.input.Press(key);
        world.Step();
        world.input.Release(key);
        world.Step();
    }
    /// The events since the last call.
    Story Told() { return std::exchange(story, {}); }

    void Cast(const Ray&, std::optional<glm::vec2> position, std::vector<PointerHit>& hits) override {
        for (int i = 0; i < int(things.size()); i++) {
            auto& [object, place] = things[size_t(i)];
            // Without a screen position nothing is hit. A destroyed object leaves its Ref empty
            // and is passed over, but its entry stays, so the sequence numbers of the others do
            // not shift.
            if (position && object && object->ActiveInScene() && place.Contains(*position))
                hits.push_back({.object = object, .canvas = object, .sequence = i, .onScreen = true});
        }
    }
    // Empty for an object that Put has not placed; a hidden one still has its middle.
    std::optional<glm::vec2> Middle(const Object& object) const override {
        for (auto& thing : things)
            if (thing.first == &object) return thing.second.Centre();
        return {};
    }
    glm::vec2 SeenSize(const Object& object) const override {
        for (auto& thing : things)
            if (thing.first == &object) return thing.second.size;
        return {0, 0};
    }

    // Declared first, so it is built before the pointers and the Refs below and destroyed after
    // them.
    TestWorld world;
    Pointers pointers;
    Story story;

private:
    std::vector<std::pair<Ref<Object>, Rect>> things;
};

} // namespace lumora
