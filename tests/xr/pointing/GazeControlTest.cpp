/*
 * Turns a simulated head, lets time run and counts which targets get clicked by gaze. Look sets
 * the heading in degrees, positive to the right, and the same heading again carries the look on. A
 * click needs a look that rests for 2 s unless another time is set, so the tests add up looks to
 * just short of that time and then just past it. Turning away starts the wait afresh.
 */
#include "xr/pointing/GazeControl.h"

#include "engine/web/WebView.h"
#include "support/ScriptedPage.h"
#include "xr/PointingViewer.h"

namespace lumora {
namespace {

/// A target with its own ring, action and time.
struct Announcing : Component, PointerHover {
    // Gives the gaze an action that raises this component's own count, so the target's clicks stay
    // at 0.
    void OnPointerEnter(PointerEvent&) override {
        GazeControl::SetGazeObject(
            GetObject(), {}, &ring, [this] { actions++; }, 0.5f);
    }
    void OnPointerExit(PointerEvent&) override { GazeControl::ResetGaze(); }
    Ring& ring = Rectangle::Create("Ring", Object::Create("Canvas")).GetObject().Add<Ring>();
    int actions = 0;
};

/// Something that shows only under a pointer.
struct Lit : Component, PointerHover {
    void OnPointerExit(PointerEvent&) override { GetObject().SetActive(false); }
};
/// Shows it as a skin's rules do: after the pointers' step.
struct Lights : Component, PointerHover {
    void OnPointerEnter(PointerEvent&) override { entered = true; }
    void Update() override {
        // Clearing the flag shows the object once per entry. Left set, the next Update would show
        // it again after Lit had hidden it.
        if (std::exchange(entered, false)) lit->SetActive(true);
    }
    Ref<Object> lit;
    bool entered = false;
};

class Gaze : public testing::Test, protected PointingViewer {
protected:
    void Look(float heading, double seconds) {
        rig.head->SetRotation(Euler(0, heading, 0));
        device.Run(seconds);
    }
    Target& target = AddTarget();
};

TEST_F(Gaze, ClicksOnceAfterItsTimeAndCountsAnewAfterLookingAway) {
    UseGaze();
    Look(0, 1.9);
    Look(40, 0.1);
    Look(0, 1.9);
    EXPECT_EQ(target.clicks, 0);
    Look(0, 0.2);
    EXPECT_EQ(target.clicks, 1);
    EXPECT_EQ(target.pointersOn, 1);
    Look(0, 10);
    EXPECT_EQ(target.clicks, 1);
}

TEST_F(Gaze, TakesItsTimeFromThePreferenceUnlessThatIsNoTime) {
    UseGaze();
    for (auto [text, seconds] : {std::pair{"3.5", 3.5}, {"soon", 2}, {"0", 2}}) {
        // A look clicks once, so each round first turns away and sets the time before the next
        // look begins. With "3.5" the checks come at 3.4 s and 3.6 s.
        Look(40, 0.1);
        preferences.gazeTimer.SetTextForThisRun(text);
        Look(0, seconds - 0.1);
        EXPECT_EQ(target.clicks, 0) << text;
        Look(0, 0.2);
        EXPECT_EQ(std::exchange(target.clicks, 0), 1) << text;
    }
}

TEST_F(Gaze, AnObjectMayBringItsOwnRingActionAndTime) {
    Target& other = AddTarget(40);
    auto& own = other.GetObject().Add<Announcing>();
    UseGaze();
    Look(0, 1);
    Look(40, 0.25);
    EXPECT_NEAR(own.ring.Fill(), 0.5, 0.04);
    Look(40, 5);
    EXPECT_EQ(own.actions, 1);
    EXPECT_EQ(other.clicks + target.clicks, 0);
    EXPECT_EQ(own.ring.Fill(), 0);

    Look(0, 2.1);
    EXPECT_EQ(target.clicks, 1) << "straight from one to the other";
    Look(40, 0.1);
    // Progress set from outside holds the ring at half and keeps the action from running, however
    // long the look rests.
    GazeControl::OverrideProgress(other.GetObject(), 0.5f);
    Look(40, 5);
    EXPECT_EQ(own.ring.Fill(), 0.5f);
    EXPECT_EQ(own.actions, 1);
}

TEST_F(Gaze, ClicksWhereItRestsInAPageOnceForEachSpot) {
    target.GetObject().Destroy();
    ScriptedPage::All pages;
    auto open = [&](float distance) -> ScriptedPage& {
        Rectangle& canvas = Canvas::CreateInWorld("Page", {400, 300}, 0.01f);
        canvas.GetObject().SetPosition({0, 0, distance});
        WebView::Create("View", canvas);
        device.Step();
        pages.Open().back()->Arrive();
        return *pages.Open().back();
    };
    ScriptedPage& page = open(3);
    UseGaze();
    // The canvas has 100 pixels to a unit, so at distance 3 a heading of 10 degrees meets x = 200
    // + 300 * tan 10 = 253, and 10.5 degrees meets 256. Moving 53 pixels starts a new wait, moving
    // 3 does not, and the click lands where the look is by then.
    Look(0, 1.5);
    Look(10, 1.5);
    EXPECT_EQ(page.Heard(), "") << "the look has gone on within the page";
    Look(10.5f, 0.6);
    EXPECT_EQ(page.Heard(), "down 256,150 | up 256,150") << "a steady look wanders a little";
    Look(10, 5);
    EXPECT_EQ(page.Heard(), "");
    Look(0, 2.1);
    EXPECT_EQ(page.Heard(), "down 200,150 | up 200,150");
    ScriptedPage& opened = open(2);
    Look(0, 5);
    EXPECT_EQ(opened.Heard(), "") << "it has opened under the look that has asked for it";
    // At distance 2, 5 degrees are about 17 pixels, enough for the return to 0 to count as new.
    for (float heading : {5, 0}) Look(heading, 1.5);
    Look(0, 0.6);
    EXPECT_EQ(opened.Heard(), "down 200,150 | up 200,150");
    pointers.filter = [](auto&) { return false; };
    Look(-10, 5);
    EXPECT_EQ(opened.Heard(), "") << "a dialog lies before it";
}

TEST_F(Gaze, WhatComesUnderARestingLookWaitsForAnotherOne) {
    UseGaze();
    Look(40, 1);
    Target& came = AddTarget(40);
    // Turning by 0.2 degrees is still the look that was there before the target. Leaving for 0.2 s
    // and coming back makes a new one.
    Look(40.2f, 5);
    EXPECT_EQ(came.clicks, 0);
    Look(0, 0.2);
    Look(40, 2.1);
    EXPECT_EQ(came.clicks, 1);

    Look(0, 2.1);
    EXPECT_EQ(std::exchange(target.clicks, 0), 1);
    Target& behind = AddTarget();
    behind.GetObject().SetPosition({0, 0, 8});
    target.GetObject().SetActive(false);
    Look(0, 5);
    EXPECT_EQ(behind.clicks, 0) << "what hid it was clicked away";

    target.GetObject().SetActive(true);
    handler->LockControllers();
    // Turning away and back makes a new look, but one begun under the lock, which must not click
    // afterwards either.
    Look(20, 1);
    Look(0, 1);
    handler->UnlockControllers();
    Look(0, 5);
    EXPECT_EQ(target.clicks, 0) << "a question ends a guide's lock, and opens there";
}

TEST_F(Gaze, ClicksWhatLayAheadWhenItBeganOnceItsMessageHasGone) {
    auto tellOfGaze = [&](bool shown) {
        ControllerHandler::messageShown = shown;
        pointers.filter = shown ? [](auto&) { return false; } : std::function<bool(const PointerEvent&)>();
    };
    Look(0, 0.1);
    UseGaze();
    device.Step(); // the message is known a frame later
    tellOfGaze(true);
    Look(0, 3);
    tellOfGaze(false);
    // The head has not turned, yet the target gets its click because it lay ahead before UseGaze.
    // Having had it, it gets no second one below.
    Look(0, 2.1);
    EXPECT_EQ(target.clicks, 1);
    tellOfGaze(true);
    Look(0, 3);
    tellOfGaze(false);
    Look(0, 5);
    EXPECT_EQ(target.clicks, 1) << "a later message";
}

TEST_F(Gaze, ClicksWhatShowsOnlyUnderIt) {
    Target& button = AddTarget();
    button.GetObject().SetPosition({0, 0, 3});
    button.GetObject().Add<Lit>();
    button.GetObject().SetActive(false);
    target.GetObject().Add<Lights>().lit = button.GetObject();
    Look(40, 0.1);
    UseGaze();
    Look(40, 1);
    // The button appears as this look begins, not under one already at rest, so it needs no second
    // look.
    Look(0, 2.2);
    EXPECT_EQ(button.clicks, 1);
}

TEST_F(Gaze, ClicksInAWindowWhatTheViewIsTurnedTo) {
    UseGaze();
    Look(-15, 0.5);
    device.input.Press(Key::Right);
    EXPECT_TRUE(device.StepUntil([&] { return target.pointersOn > 0; }));
    device.input.Release(Key::Right);
    device.Run(3);
    EXPECT_EQ(target.clicks, 1);
}

TEST_F(Gaze, LeavesTheMouseThePanelsOfAFlatScreenAndNothingElse) {
    Object& button = Rectangle::Create("Menu", Canvas::CreateOnScreen("Screen")).Pin({0, 0}, {}, {48, 48}).GetObject();
    button.Add<Plate>();
    auto& onScreen = button.Add<Target>();
    UseGaze();
    Click({10, 10});
    Click({400, 300});
    EXPECT_EQ(onScreen.clicks, 1);
    EXPECT_EQ(target.clicks, 0);
}

TEST_F(Gaze, ClicksNothingInTheDarkNorBehindADialogNorWhatIsGone) {
    UseGaze();
    StateManager::fadeState = FadeState::Black;
    Look(0, 3);
    StateManager::fadeState = FadeState::Visible;
    // Too short by itself: a click would mean that time in the dark or behind the filter had been
    // counted.
    Look(0, 1.5);
    pointers.filter = [](auto&) { return false; };
    Look(0, 3);
    EXPECT_EQ(target.clicks, 0);

    pointers.filter = {};
    Look(0, 1.5);
    target.GetObject().Destroy();
    Target& next = AddTarget();
    Look(0, 1.5);
    EXPECT_EQ(next.clicks, 0) << "it has not been looked at for long enough";
}

} // namespace
} // namespace lumora
