/*
 * Checks, with a probe that writes down each callback it hears, that Awake and OnEnable come
 * inside Add, the others within a step, and the end in the step after Destroy.
 */
#include "support/TestWorld.h"

#include <gtest/gtest.h>

using namespace lumora;

namespace {

/// Everything that the probes of a test were told, in order.
std::string told;

struct Probe : Component {
    explicit Probe(std::string name = "p") : name(std::move(name)) {}
    std::string name;
    std::map<std::string, std::function<void()>> on;

    void Hear(const std::string& what) {
        told += name + "." + what + " ";
        // The action runs from its place in the map, so it must not erase its own entry. Asking
        // contains first keeps an empty function from being called, which would throw.
        if (on.contains(what)) on[what]();
    }
    void Awake() override { Hear("Awake"); }
    void OnEnable() override { Hear("OnEnable"); }
    void Start() override { Hear("Start"); }
    void Update() override { Hear("Update"); }
    void LateUpdate() override { Hear("LateUpdate"); }
    void OnDisable() override { Hear("OnDisable"); }
    void OnDestroy() override { Hear("OnDestroy"); }
};

class LifeCycle : public testing::Test {
protected:
    LifeCycle() { told.clear(); }
    static std::string Told() { return std::exchange(told, {}); }
    TestWorld world;
};

TEST_F(LifeCycle, AwakeAtOnceThenStartThenSteps) {
    Object& object = Object::Create("a");
    object.Add<Probe>();
    EXPECT_EQ(Told(), "p.Awake p.OnEnable ");
    world.Step();
    EXPECT_EQ(Told(), "p.Start p.Update p.LateUpdate ");
    object.Destroy();
    EXPECT_EQ(Told(), "");
    world.Step();
    EXPECT_EQ(Told(), "p.OnDisable p.OnDestroy ");
}

} // namespace
