/*
 * Changes, ends and destroys events and listeners while they are in use. Listeners belong either
 * to a Subscription, which ends them, or to an owner, with whom they end. An event may be raised
 * from its own listener, and a listener that throws must not keep the others from being called.
 */
#include "engine/base/Event.h"
#include "support/TestWorld.h"

#include <gtest/gtest.h>

using namespace lumora;

namespace {

struct Owner : Referable {};

TEST(Events, ListenersMayChangeTheListWhileItRuns) {
    Event<int> event;
    std::string told;
    Subscription second, added;
    // Raising 1 tells "first1" and raises 0 from inside. That inner call ends the second listener
    // before its turn in either round and adds a new one, which is not called until the next time.
    auto first = event.Add([&](int value) {
        told += fmt::format("first{} ", value);
        if (value > 0) return event(value - 1);
        second.End();
        if (!event.HasListeners()) told += "nobody";
        added = event.Add([&](int now) { told += fmt::format("added{} ", now); });
    });
    second = event.Add([&](int value) { told += fmt::format("second{} ", value); });
    event(1);
    EXPECT_EQ(std::exchange(told, {}), "first1 first0 ");
    first.End();
    event(7);
    EXPECT_EQ(told, "added7 ");
}

TEST(Events, EndWithTheirOwners) {
    Event<> event;
    int calls = 0;
    {
        Owner owner, other;
        event.Add(owner, [&] { calls++; });
        event.Add(other, [&] { calls++; });
        event.Remove(other);
        event();
    }
    event();
    EXPECT_EQ(calls, 1);
    EXPECT_FALSE(event.HasListeners());

    // Ending a listener destroys what it holds at once, which may end other listeners.
    auto held = std::make_shared<Subscription>(event.Add([&] { calls++; }));
    // The listener takes over the only strong reference, so the weak one tells when its captures
    // are destroyed.
    std::weak_ptr<Subscription> alive = held;
    auto holder = event.Add([held = std::move(held)] {});
    holder.End();
    EXPECT_TRUE(alive.expired());
    event();
    EXPECT_EQ(calls, 1);
}

TEST(Events, ThatAreNeverRaisedForgetTheirDeadListenersToo) {
    Event<> event;
    auto held = std::make_shared<int>();
    Owner stays;
    event.Add(stays, [held] {});
    for (int i = 0; i < 10000; i++) {
        Owner goes;
        event.Add(goes, [held] {});
    }
    // Each dead listener would hold one reference. Few remain although the event was never raised,
    // so adding must clear them out.
    EXPECT_LT(held.use_count(), 100);
    EXPECT_TRUE(event.HasListeners());
}

TEST(Events, MayDieAndFailInAListener) {
    TestWorld world;
    auto event = std::make_unique<Event<>>();
    int calls = 0;
    auto bad = event->Add([] { throw std::runtime_error("bad listener"); });
    // Destroys the event in the middle of its own call. The listener after it is still called, so
    // the list must outlive the event until the call is over.
    auto last = event->Add([&] { event.reset(); });
    auto after = event->Add([&] { calls++; });
    event->Invoke();
    EXPECT_EQ(calls, 1);
    EXPECT_TRUE(world.Logged("bad listener"));
    EXPECT_NE(world.LogText().find("from (anonymous namespace)::Events_MayDie"), std::string::npos) << world.LogText();
}

} // namespace
