/*
 * Pins down the order in which components hear their callbacks, also when they hide, destroy or
 * create things in the middle of one. Probes append each callback to the shared text told and then
 * run the action that a test has hung on it; Told takes the text and empties it, so an expectation
 * covers what came since the last one. A step brings Start, Update, LateUpdate and then the
 * pending ends. Destroy hides an object from look-ups and Ref at once, but its OnDisable and
 * OnDestroy wait for the running or the next step.
 */
#include "support/TestWorld.h"

#include <gtest/gtest.h>

using namespace lumora;

namespace {

/// All callbacks of the probes in a test, in order.
std::string told;

struct Probe : Component {
    explicit Probe(std::string name = "p") : name(std::move(name)) {}
    std::string name;
    std::map<std::string, std::function<void()>> on;

    void Hear(const std::string& what) {
        told += name + "." + what + " ";
        // Works on a copy, so that an action may erase its own entry or clear the map while it
        // runs. A callback without an action gets an empty entry, which tests false.
        if (auto action = on[what]) action();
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

TEST_F(LifeCycle, HiddenThingsWakeWhenTheyAreFirstShown) {
    Object& parent = Object::CreateInactive("parent");
    Probe& outer = parent.Add<Probe>("outer");
    Object::Create("child", parent).Add<Probe>("inner");
    // A component can already find its children in Awake.
    outer.on["Awake"] = [&] { EXPECT_TRUE(parent.Child("child")->GetBelow<Probe>()); };
    world.Step();
    EXPECT_EQ(Told(), "");
    parent.SetActive(true);
    EXPECT_EQ(Told(), "outer.Awake outer.OnEnable inner.Awake inner.OnEnable ");
    parent.SetActive(false);
    EXPECT_EQ(Told(), "outer.OnDisable inner.OnDisable ");
    parent.SetActive(true);
    // No step ran while the parent was shown before, so Start is still owed and comes now. Awake
    // is not repeated.
    world.Step();
    EXPECT_EQ(Told(), "outer.OnEnable inner.OnEnable outer.Start inner.Start outer.Update inner.Update "
                      "outer.LateUpdate inner.LateUpdate ");
}

/// What happens when a component hides, disables or destroys itself inside one of its callbacks.
TEST_F(LifeCycle, ChangesInsideCallbacks) {
    auto hide = [](Probe& p) { p.GetObject().SetActive(false); };
    auto disable = [](Probe& p) { p.SetEnabled(false); };
    auto end = [](Probe& p) { p.Destroy(); };
    auto endObject = [](Probe& p) { p.GetObject().Destroy(); };
    auto blink = [](Probe& p) {
        p.GetObject().SetActive(false);
        p.GetObject().SetActive(true);
    };
    struct Case {
        const char* callback;
        std::function<void(Probe&)> action;
        const char* expected;
    };
    // The callbacks during the call that shows the component | in the next frame | when its object is destroyed after
    // that.
    const Case cases[] = {
        {"Awake", hide, "Awake || OnDestroy"},
        {"Awake", disable, "Awake || OnDestroy"},
        {"Awake", end, "Awake | OnDestroy |"},
        {"Awake", endObject, "Awake | OnDestroy |"},
        {"Awake", blink, "Awake OnEnable | Start Update LateUpdate | OnDisable OnDestroy"},
        {"OnEnable", hide, "OnEnable OnDisable || OnDestroy"},
        {"OnEnable", endObject, "OnEnable | OnDisable OnDestroy |"},
        {"Start", disable, "OnEnable | Start OnDisable | OnDestroy"},
        {"Start", end, "OnEnable | Start OnDisable OnDestroy |"},
        {"Update", hide, "OnEnable | Start Update OnDisable | OnDestroy"},
        {"Update", endObject, "OnEnable | Start Update OnDisable OnDestroy |"},
        {"LateUpdate", end, "OnEnable | Start Update LateUpdate OnDisable OnDestroy |"},
        {"OnDisable", blink, "OnEnable | Start Update LateUpdate | OnDisable OnDestroy"},
    };
    for (const Case& test : cases) {
        SCOPED_TRACE(std::string(test.callback) + " -> " + test.expected);
        Object& object = Object::CreateInactive("a");
        Probe& probe = object.Add<Probe>("");
        probe.on[test.callback] = [&] {
            // The action runs only the first time. This also removes the entry that it was called
            // from, which the copy in Hear survives.
            probe.on.clear();
            test.action(probe);
        };
        Ref<Object> alive = object;
        object.SetActive(true);
        told += "| ";
        world.Step();
        told += "| ";
        // alive is empty where the action destroyed the object. Where it destroyed just the probe,
        // the object ends here, and the last part is blank because nobody is left to hear it.
        if (alive) alive->Destroy();
        world.Step();
        std::string expected = test.expected;
        // Rows whose action comes after Awake leave it out of expected, so it is put back here.
        if (expected.starts_with("On")) expected = "Awake " + expected;
        auto plain = [](std::string text) {
            // The bars stay, so a callback that falls in the wrong part still fails.
            std::erase_if(text, [](char c) { return c == '.' || c == ' '; });
            return text;
        };
        EXPECT_EQ(plain(Told()), plain(expected));
    }
}

struct Early : Probe {
    using Probe::Probe;
    // Puts this type before plain probes, even if it is added last.
    static constexpr int updateOrder = -1;
};

TEST_F(LifeCycle, StepsFollowTheTypesOrderThenCreation) {
    Object& object = Object::Create("a");
    Probe& first = object.Add<Probe>("1");
    object.Add<Probe>("2");
    object.Add<Early>("early");
    world.Step();
    // Switching 1 off and on must not move it behind 2: its place follows creation, not the last
    // enabling.
    first.SetEnabled(false);
    world.Step();
    first.SetEnabled(true);
    Told();
    world.Step();
    EXPECT_EQ(Told(), "early.Update 1.Update 2.Update early.LateUpdate 1.LateUpdate 2.LateUpdate ");
}

TEST_F(LifeCycle, WhatIsMadeInAStepStartsBeforeItIsDrawn) {
    Object& object = Object::Create("a");
    Probe& maker = object.Add<Probe>("maker");
    for (const char* when : {"Update", "LateUpdate"})
        maker.on[when] = [&, when] {
            maker.on.erase(when);
            object.Add<Probe>(std::string("in") + when);
        };
    world.Step();
    // inUpdate still gets Start and LateUpdate in this step but no Update; inLateUpdate, made
    // later, gets Start alone.
    EXPECT_EQ(Told(), "maker.Awake maker.OnEnable maker.Start maker.Update inUpdate.Awake inUpdate.OnEnable "
                      "inUpdate.Start maker.LateUpdate inLateUpdate.Awake inLateUpdate.OnEnable inUpdate.LateUpdate "
                      "inLateUpdate.Start ");
}

TEST_F(LifeCycle, AnErrorEndsThatCallOnly) {
    Object& object = Object::Create("menu");
    object.Add<Probe>("bad").on["Update"] = [] { throw std::runtime_error("no picture"); };
    object.Add<Probe>("good");
    world.Step();
    EXPECT_TRUE(world.Logged("[Probe.Update] no picture"));
    // The throw costs bad the rest of its Update and nothing more: its LateUpdate still comes.
    EXPECT_TRUE(Told().ends_with("bad.Update good.Update bad.LateUpdate good.LateUpdate "));
}

TEST_F(LifeCycle, DestroyedThingsAreGoneForEverybodyAtOnce) {
    Object& parent = Object::Create("parent");
    Object& child = Object::Create("child", parent);
    Probe& alone = parent.Add<Probe>("alone");
    Ref<Probe> probe = child.Add<Probe>("below");
    Ref<Object> object = child;

    alone.Destroy();
    EXPECT_FALSE(parent.Get<Probe>());
    EXPECT_EQ(parent.GetBelow<Probe>(), probe);
    parent.Destroy();
    EXPECT_FALSE(object || probe);
    EXPECT_FALSE(Ref<Object>(child)); // a reference that is made after the destruction
    EXPECT_FALSE(World::Get().Find("child"));
    EXPECT_TRUE(World::Get().All<Probe>(true).empty());
    // Objects that are added to a destroyed object are destroyed too, and never wake.
    Ref<Object> stray = Object::Create("stray");
    // child is a plain C++ reference and stays usable until the next step carries out the end. Ref
    // and the look-ups already treat it as gone.
    stray->SetParent(&child);
    Object::Create("late", child).Add<Probe>("late");
    EXPECT_FALSE(stray);

    // In OnDestroy, the objects can still find each other.
    probe = nullptr;
    child.Get<Probe>()->on["OnDestroy"] = [&] { EXPECT_TRUE(child.Get<Probe>() && child.Parent() == &parent); };
    Told();
    world.Step();
    // Both probes are disabled before the first one hears OnDestroy, and late, which never woke,
    // hears nothing.
    EXPECT_EQ(Told(), "alone.OnDisable below.OnDisable alone.OnDestroy below.OnDestroy ");
}

TEST_F(LifeCycle, TheEndMayMakeAndEndOthers) {
    Object& object = Object::Create("a");
    Object& other = Object::Create("other");
    other.Add<Probe>("other");
    object.Add<Probe>("a").on["OnDestroy"] = [&] {
        // The ends are being carried out while this runs, and other must still go in the same
        // step. The new probe wakes at once but has to wait for the next step to start.
        other.Destroy();
        Object::Create("new").Add<Probe>("new");
        Object::Create("below", object).Destroy();
    };
    world.Step();
    object.Destroy();
    Told();
    world.Step();
    // a was destroyed before this step and gets no Update, while other is still alive for its own.
    EXPECT_EQ(Told(), "other.Update other.LateUpdate a.OnDisable a.OnDestroy new.Awake new.OnEnable other.OnDisable "
                      "other.OnDestroy ");
    world.Step();
    EXPECT_EQ(Told(), "new.Start new.Update new.LateUpdate ");
}

struct Manager : Component, Singleton<Manager> {
    void Awake() override {
        // A second manager loses the claim and its object is destroyed inside Awake, so its
        // OnEnable does not come.
        if (!Claim(*this)) return;
        told += "claimed ";
    }
    void OnEnable() override { told += "enabled "; }
};

TEST_F(LifeCycle, TheFirstSingletonWins) {
    Manager& first = Object::Create("1").Add<Manager>();
    Object& second = Object::Create("2");
    second.Add<Manager>();
    EXPECT_EQ(Told(), "claimed enabled ");
    EXPECT_TRUE(second.IsDestroyed());
    EXPECT_TRUE(world.Logged("There can only be one instance of Manager"));
    EXPECT_EQ(Manager::Instance(), &first);
    // The place is free at once, without a step, so the third manager can claim it.
    first.Destroy();
    EXPECT_EQ(Manager::Instance(), nullptr);
    Object::Create("3").Add<Manager>();
    EXPECT_EQ(Told(), "claimed enabled ");
}

} // namespace
