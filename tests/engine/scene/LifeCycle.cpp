#include "engine/scene/World.h"

#include <gtest/gtest.h>

using namespace lumora;

namespace {

std::string told;

struct Probe : Component {
    std::string name = "p";
    std::function<void()> onAwake, onUpdate;
    void Say(const char* what) { told += name + "." + what + " "; }
    void Awake() override {
        Say("Awake");
        if (onAwake) onAwake();
    }
    void OnEnable() override { Say("OnEnable"); }
    void Start() override { Say("Start"); }
    void Update() override {
        Say("Update");
        if (onUpdate) onUpdate();
    }
    void LateUpdate() override { Say("LateUpdate"); }
    void OnDisable() override { Say("OnDisable"); }
    void OnDestroy() override { Say("OnDestroy"); }
};

TEST(LifeCycle, Order) {
    told.clear();
    World world;
    Object& object = Object::Create("a");
    object.Add<Probe>();
    EXPECT_EQ(told, "p.Awake p.OnEnable ");
    world.Step();
    EXPECT_EQ(told, "p.Awake p.OnEnable p.Start p.Update p.LateUpdate ");
    told.clear();
    object.Destroy();
    EXPECT_EQ(told, "");
    world.Step();
    EXPECT_EQ(told, "p.OnDisable p.OnDestroy ");
}

} // namespace
