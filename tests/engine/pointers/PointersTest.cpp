/*
 * Plays mouse, touch, pen, gamepad and key input into a FlatScene and compares either the events
 * that its listeners wrote down, in order, or the object that is selected. MoveTo, Press and
 * Release each run one frame and then empty the story, so an expectation sees what that one step
 * caused, and events of a step whose result is ignored are gone. Rectangles placed later lie on
 * top, so the order in which a test creates its objects is part of its setup. In the layouts y
 * grows upwards.
 */
#include "PointerScene.h"

#include "engine/graphics/Display.h"

namespace lumora {
namespace {

/// Passes clicks on to an object; null: to its own.
struct Passes : Component, PointerClick, ClickRelay {
    explicit Passes(Object* to) : to(to) {}
    void OnPointerClick(PointerEvent&) override { clicks++; }
    // The pictures of a button name the button here, so that a hit on them counts for it.
    Object* Clickable() const override { return to ? to : &GetObject(); }
    Object* to;
    int clicks = 0;
};

struct Opens : Component, KeyListener {
    void OnSubmit() override { open(); }
    std::function<void()> open;
};

struct PointersTest : testing::Test, FlatScene {
    // The default height of 50 runs through the middle of the rectangles of 100 that most pointer
    // tests use.
    Story MoveTo(float x, float y = 50) {
        world.input.MoveMouse({x, y});
        world.Step();
        return Told();
    }
    Story Press() {
        world.input.Press();
        world.Step();
        return Told();
    }
    Story Release() {
        world.input.Release();
        world.Step();
        return Told();
    }
    // Adds the listeners in the order of Roles, and all of them write into the fixture's one
    // story.
    template <class... Roles> Object& PutWith(std::string name, Rect place, Object* parent = nullptr) {
        Object& object = Put(std::move(name), place, parent);
        (object.Add<Roles>(story), ...);
        return object;
    }
};

TEST_F(PointersTest, AClickComesInOrder) {
    PutWith<Hovers, Presses, Clicks>("A", {{0, 0}, {100, 100}});
    world.input.MoveMouse({50, 50});
    world.input.Press();
    world.input.Release(); // press and release within one frame
    world.Step();
    EXPECT_EQ(Told(), (Story{"enter A", "down A", "up A", "click A"}));
    EXPECT_EQ(MoveTo(150), (Story{"exit A"}));

    world.input.TouchDown(0, {50, 50});
    world.Step();
    world.input.TouchUp(0);
    world.Step();
    // The story was not emptied between the two frames, so it holds the whole tap. A finger enters
    // when it lands and exits when it lifts, unlike the mouse, which stays where it is.
    EXPECT_EQ(Told(), (Story{"enter A", "down A", "up A", "click A", "exit A"}));
}

TEST_F(PointersTest, EnteringAChildEntersItsAncestors) {
    Object& panel = PutWith<Hovers, Clicks>("Panel", {{0, 0}, {200, 100}});
    Object& row = Put("Row", {{0, 0}, {100, 100}}, &panel);
    PutWith<Hovers, Presses>("Icon", {{0, 0}, {50, 100}}, &row);
    // Both Row and Panel lie under the pointer too, but Row has no listener that could tell of it.
    // The innermost object is entered first.
    EXPECT_EQ(MoveTo(25), (Story{"enter Icon", "enter Panel"}));
    EXPECT_EQ(MoveTo(75), (Story{"exit Icon"}));
    EXPECT_EQ(MoveTo(25), (Story{"enter Icon"}));
    // The press goes to the nearest object that wants presses, the click to the nearest that wants clicks.
    EXPECT_EQ(Press(), (Story{"down Icon"}));
    EXPECT_EQ(MoveTo(75), (Story{"exit Icon"}));
    // The press began on Icon and ends on Row. Icon still gets its up, while the nearest object
    // that wants clicks is Panel for both ends, so Panel is clicked.
    EXPECT_EQ(Release(), (Story{"up Icon", "click Panel"}));
    EXPECT_EQ(MoveTo(300), (Story{"exit Panel"}));
}

TEST_F(PointersTest, TheSecondClickOfADoubleClickBelongsToWhatTookTheFirst) {
    const Rect place{{0, 0}, {100, 100}};
    Object& page = PutWith<Clicks>("Page", place);
    Object& mark = PutWith<Clicks>("Mark", place);
    PutWith<Clicks>("Neighbour", {{100, 0}, {100, 100}});
    Object& film = PutWith<Presses, Clicks, Drags>("Film", place);
    // Clicking the mark brings up the film on top of it, so a second click at the same place hits
    // something that was not there for the first.
    mark.Get<Clicks>()->then = [&](PointerEvent&) { film.SetActive(true); };
    auto clickTwice = [&](float from, float to, double pause) {
        // Long enough that the first click of this round is not taken for the second click of the
        // round before.
        world.Run(1);
        film.SetActive(false);
        MoveTo(from);
        Press();
        Release();
        world.Run(pause);
        MoveTo(to);
        Press();
        // The events of the first click and of the second press have been dropped by now, so the
        // result is what the last release caused.
        return Release();
    };
    auto clickTwiceInSlowFrame = [&] {
        world.Run(1);
        film.SetActive(false);
        MoveTo(50);
        Press();
        Release();
        // The press waits through a frame of 0.8 s, longer than the pause that elsewhere makes two
        // separate clicks. It must still count as the second click, since the player made it
        // before the film was to be seen.
        world.input.Press();
        world.Step(0.8);
        return Release();
    };
    // The calls lie on both sides of two limits: a pause of 0.4 s still makes a double click and
    // 0.6 s does not; a move of 5 still does and one of 20 does not.
    EXPECT_EQ(clickTwice(50, 55, 0.4), Story{})
        << "the mark has opened the film for somebody who clicks everything twice";
    EXPECT_EQ(clickTwice(50, 55, 0.6), (Story{"up Film", "click Film"}));
    EXPECT_EQ(clickTwiceInSlowFrame(), Story{}) << "the film has taken long to open";
    EXPECT_EQ(clickTwice(50, 70, 0.1), (Story{"up Film", "click Film"}));
    // The first click at 102 lands on the neighbour and the second at 99 on the mark. They are
    // near enough for a double click, but the mark was already there, so it gets an ordinary click
    // of its own.
    EXPECT_EQ(clickTwice(102, 99, 0.1), (Story{"click Mark"})) << "it was there before, beside the first";
    mark.SetActive(false);
    // With the mark hidden, the page takes both clicks and nothing opens, so the second arrives
    // marked as such.
    EXPECT_EQ(clickTwice(50, 55, 0.4), (Story{"second click Page"}));

    // What has come can be dragged at once.
    mark.SetActive(true);
    clickTwice(50, 50, 0.1);
    // The press is held back while it could still be one click too many. Moving by 15 delivers the
    // down that is due, and the next 15 begin the drag.
    EXPECT_EQ(Press(), Story{});
    EXPECT_EQ(MoveTo(65), (Story{"down Film"}));
    EXPECT_EQ(MoveTo(80), (Story{"begin Film", "drag Film"}));
    Release();

    // A finger leaves between two taps. Things that take turns each hear what they get.
    struct Turns : Component, TakesTurns {};
    auto tapTwice = [&] {
        world.Run(1);
        film.SetActive(false);
        for (int tap = 0; tap < 2; tap++) {
            // Emptied before each tap, so that what is returned belongs to the second tap alone.
            Told();
            world.input.TouchDown(0, {50, 50});
            world.Step();
            world.input.TouchUp(0);
            world.Step();
        }
        return Told();
    };
    EXPECT_EQ(tapTwice(), Story{});
    for (Object* each : {&mark, &film}) each->Add<Turns>();
    EXPECT_EQ(tapTwice(), (Story{"down Film", "up Film", "second click Film"}));
    (void)page;
}

TEST_F(PointersTest, AMarkIsClickedAlsoWhileItsPictureChanges) {
    struct Turns : Component, TakesTurns {};
    // The mark is 200 wide and its pictures are 100, so a release at 50 lands on Lit and a release
    // at 150 on the bare mark.
    Object& mark = PutWith<Clicks>("Mark", {{0, 0}, {200, 100}});
    Object& lit = PutWith<Clicks>("Lit", {{0, 0}, {100, 100}}, &mark);
    Object& icon = PutWith<Clicks>("Icon", {{0, 0}, {100, 100}}, &mark);
    auto clickWhileItChanges = [&](float releasedAt) {
        world.Run(1);
        icon.SetActive(true);
        MoveTo(50);
        Press();
        // The icon goes between press and release, so the two ends of the click lie on different
        // children of the mark.
        icon.SetActive(false);
        MoveTo(releasedAt);
        return Release();
    };
    EXPECT_EQ(clickWhileItChanges(50), Story{});
    for (Object* each : {&mark, &lit, &icon}) each->Add<Turns>();
    // Neither child was both pressed and released, so the click goes to the mark that holds them.
    // A release at 150 gives nothing even then, although it hits the mark itself.
    EXPECT_EQ(clickWhileItChanges(50), (Story{"click Mark"}));
    EXPECT_EQ(clickWhileItChanges(150), Story{}) << "it was let go elsewhere";
}

TEST_F(PointersTest, NoClickWhenReleasedElsewhere) {
    PutWith<Presses, Clicks>("A", {{0, 0}, {100, 100}});
    PutWith<Presses, Clicks>("B", {{100, 0}, {100, 100}});
    MoveTo(50);
    Press();
    MoveTo(150);
    // Whoever got the down gets the up, wherever the pointer is by then; B was never pressed and
    // hears nothing.
    EXPECT_EQ(Release(), (Story{"up A"}));
}

TEST_F(PointersTest, ADragIsNoClick) {
    Object& list = PutWith<Drags>("List", {{0, 0}, {200, 100}});
    PutWith<Presses, Clicks>("Row", {{0, 0}, {200, 100}}, &list);
    MoveTo(50);
    Press();
    // Moving by 9 is still a click, and moving by 10, as below, is a drag.
    EXPECT_EQ(MoveTo(59), Story{});
    EXPECT_EQ(Release(), (Story{"up Row", "click Row"}));

    MoveTo(50);
    Press();
    // The row is let go before the list begins to drag, and the later release brings it neither a
    // second up nor a click.
    EXPECT_EQ(MoveTo(60), (Story{"up Row", "begin List", "drag List"}));
    world.Step();
    EXPECT_EQ(Told(), Story{}) << "it has not moved";
    EXPECT_EQ(MoveTo(50), (Story{"drag List"}));
    EXPECT_EQ(Release(), (Story{"end List"}));

    // Without the threshold, a move of 1 is enough to begin.
    list.Get<Drags>()->threshold = false;
    Press();
    EXPECT_EQ(MoveTo(51), (Story{"up Row", "begin List", "drag List"}));
}

TEST_F(PointersTest, EachPointerHasItsOwnHover) {
    PutWith<Hovers, Clicks>("A", {{0, 0}, {100, 100}});
    MoveTo(50);
    world.input.TouchDown(0, {20, 50});
    world.input.TouchDown(1, {30, 50});
    world.Step();
    // The mouse's own enter was dropped with the result of MoveTo. These two belong to the
    // fingers, because an object is entered once for each pointer and not once in all.
    EXPECT_EQ(Told(), (Story{"enter A", "enter A"}));
    world.input.TouchUp(1);
    world.Step();
    EXPECT_EQ(Told(), (Story{"click A", "exit A"}));
    // When touch is switched off, the finger leaves without a click, and its later events are ignored.
    pointers.Allow(true, false);
    // The exit comes from within Allow, without another frame.
    EXPECT_EQ(Told(), (Story{"exit A"}));
    world.input.TouchUp(0);
    world.Step();
    EXPECT_EQ(Told(), Story{});
    // The mouse still rests on A, and it is over the interface until it is switched off as well.
    EXPECT_TRUE(pointers.OverInterface());
    pointers.Allow(false, false);
    EXPECT_EQ(Told(), (Story{"exit A"}));
    EXPECT_FALSE(pointers.OverInterface());
}

TEST_F(PointersTest, WhatGoesWhileTouchedGetsItsExitAndNothingMore) {
    struct {
        const char* how;
        std::function<void(Object&)> go;
    } ways[]{{"hidden", [](Object& object) { object.SetActive(false); }},
             {"hidden with its parent", [](Object& object) { object.Parent()->SetActive(false); }},
             {"destroyed", [](Object& object) { object.Destroy(); }},
             {"destroyed with its parent", [](Object& object) { object.Parent()->Destroy(); }},
             {"switched off",
              [](Object& object) {
                  object.Get<Hovers>()->SetEnabled(false);
                  object.Get<Presses>()->SetEnabled(false);
                  object.Get<Clicks>()->SetEnabled(false);
              }},
             {"its listeners destroyed", [](Object& object) {
                  object.Get<Hovers>()->Destroy();
                  object.Get<Presses>()->Destroy();
                  object.Get<Clicks>()->Destroy();
              }}};
    for (auto& way : ways) {
        SCOPED_TRACE(way.how);
        // Held by a Ref, which shows at the end of the round whether the way that was tried has
        // destroyed the parent.
        Ref<Object> parent = Object::Create("Parent");
        Object& thing = PutWith<Hovers, Presses, Clicks>("A", {{0, 0}, {100, 100}}, parent.Get());
        MoveTo(50);
        Press();
        way.go(thing);
        // The change itself tells nothing; the exit follows in the next frame. Listeners are thus
        // not called from inside SetActive, SetEnabled or Destroy.
        EXPECT_EQ(Told(), Story{});
        world.Step();
        // Tell reads the name of its object, so even a destroyed thing must still be usable when
        // its exit comes.
        EXPECT_EQ(Told(), (Story{"exit A"}));
        // The press is forgotten together with the thing, so the release brings neither an up nor
        // a click.
        EXPECT_EQ(Release(), Story{});
        // Where the parent is still there it has to go, or the next round would begin with the old
        // A under the new one.
        if (parent) parent->Destroy();
    }
}

TEST_F(PointersTest, AClickMayEndWhatItClicks) {
    Object& thing = PutWith<Hovers, Clicks>("A", {{0, 0}, {100, 100}});
    thing.Get<Clicks>()->then = [&](PointerEvent&) { thing.Destroy(); };
    // A click from code needs no device and no frame: enter, click and exit all come before the
    // call returns, and the exit comes even though the click has destroyed the thing.
    pointers.Click(thing);
    EXPECT_EQ(Told(), (Story{"enter A", "click A", "exit A"}));

    // A listener may switch off the pointer that is calling it.
    Object& other = PutWith<Hovers, Clicks>("B", {{0, 0}, {100, 100}});
    // This takes the mouse away in the middle of its own release. The exit must follow the click,
    // and Pointers must not rely on the mouse's state after calling a listener.
    other.Get<Clicks>()->then = [&](PointerEvent&) { pointers.Allow(false, false); };
    MoveTo(50);
    Press();
    EXPECT_EQ(Release(), (Story{"click B", "exit B"}));
}

TEST_F(PointersTest, TheFilterKeepsPointersOut) {
    Object& open = PutWith<Hovers, Clicks>("Question", {{0, 0}, {100, 100}});
    Object& locked = PutWith<Hovers, Clicks>("Menu", {{100, 0}, {100, 100}});
    int emptyPresses = 0;
    auto counting = pointers.onEmptyPress.Add([&](const PointerEvent&) { emptyPresses++; });
    MoveTo(150);
    pointers.filter = [&](const PointerEvent& event) { return event.hit.object == &open; };
    world.Step();
    // The mouse has not moved; the filter is asked again in each frame, so what it now refuses is
    // left.
    EXPECT_EQ(Told(), (Story{"exit Menu"}));
    EXPECT_EQ(Press(), Story{});
    EXPECT_EQ(Release(), Story{});
    EXPECT_EQ(emptyPresses, 0) << "there is something, though it does not answer";
    // Under reports what lies there, whether or not the filter lets it answer.
    EXPECT_EQ(pointers.Under(PointerId::Mouse)->object, &locked);
    EXPECT_EQ(MoveTo(50), (Story{"enter Question"}));
    pointers.Click(locked);
    EXPECT_EQ(Told(), (Story{"enter Menu", "click Menu", "exit Menu"})) << "code is not asked";
}

TEST_F(PointersTest, TurningTheViewIsNoEmptyClick) {
    PutWith<Clicks>("A", {{0, 0}, {100, 100}});
    Story heard;
    auto press = pointers.onEmptyPress.Add([&](const PointerEvent&) { heard.push_back("press"); });
    auto click = pointers.onEmptyClick.Add([&](const PointerEvent&) { heard.push_back("click"); });
    auto tap = [&](float from, float to) {
        heard.clear();
        MoveTo(from);
        Press();
        MoveTo(to);
        Release();
        return heard;
    };
    EXPECT_EQ(tap(50, 50), Story{});
    // A move of 5 still counts as a click on nothing, while 100 is a turn of the view. From 105 to
    // 99 is short as well, but it ends on A.
    EXPECT_EQ(tap(300, 305), (Story{"press", "click"}));
    EXPECT_EQ(tap(300, 400), (Story{"press"}));
    EXPECT_EQ(tap(105, 99), (Story{"press"})) << "released on something";
}

TEST_F(PointersTest, KeysReachWhatCanBeClicked) {
    auto key = [&](Key key) {
        Strike(key);
        return Told();
    };
    //  A B
    //  C    (a hotspot, which knows pointers only)
    Object& a = PutWith<Keys, Clicks>("A", {{0, 200}, {100, 50}});
    Object& b = PutWith<Keys, Clicks>("B", {{200, 200}, {100, 50}});
    Object& c = PutWith<Hovers, Clicks>("C", {{0, 100}, {100, 50}});
    // Lies between A and C but only listens for hovering, so the keys pass over it.
    PutWith<Hovers>("Picture", {{0, 150}, {100, 50}});
    // Stands to the right of B, yet beyond the edge of the display, so neither Right from B nor
    // Tab from C may reach it.
    PutWith<Keys, Clicks>("Beside the window", {{Display::Size().x + 100, 200}, {100, 50}});

    // While nothing is selected, arrows now do nothing, but Tab still begins.
    pointers.arrowsBegin = false;
    EXPECT_EQ(key(Key::Down), Story{}) << "arrows turn the view";
    EXPECT_EQ(key(Key::Tab), (Story{"select A"}));
    EXPECT_EQ(key(Key::Right), (Story{"deselect A", "select B"}));
    EXPECT_EQ(key(Key::Right), Story{});
    EXPECT_EQ(key(Key::Enter), (Story{"submit B"}));
    EXPECT_EQ(key(Key::Left), (Story{"deselect B", "select A"}));
    // C has no key listener, so being selected reaches it as a pointer would: enter and exit
    // instead of select and deselect, and a click instead of a submit.
    EXPECT_EQ(key(Key::Down), (Story{"deselect A", "enter C"}));
    EXPECT_EQ(key(Key::Enter), (Story{"click C"}));
    // Here the new object is selected before the old one gets its exit, whereas between two key
    // listeners the deselect comes first.
    EXPECT_EQ(key(Key::Tab), (Story{"select A", "exit C"})) << "round again";

    // A dialog covers everything else. A press on an empty part of the screen selects nothing.
    Object& dialog = Put("Dialog", {{0, 0}, {1000, 1000}});
    PutWith<Keys>("OK", {{500, 500}, {100, 50}}, &dialog);
    EXPECT_EQ(key(Key::Tab), (Story{"deselect A", "select OK"}));
    // OK is the one thing that is not covered, so Tab comes round to it again and tells nothing.
    EXPECT_EQ(key(Key::Tab), Story{});
    dialog.Destroy();
    world.Step();
    EXPECT_EQ(Told(), (Story{"deselect OK"}));
    pointers.Select(&b);
    EXPECT_EQ(MoveTo(700), (Story{"select B"}));
    EXPECT_EQ(Press(), (Story{"deselect B"}));

    pointers.filter = [&](const PointerEvent& event) { return event.hit.object == &c; };
    // The filter holds for keys too: A would come first, but only C may answer.
    EXPECT_EQ(key(Key::Tab), (Story{"enter C"}));
    pointers.keysAllowed = false;
    // Switching the keys off leaves the selected object, and Enter no longer clicks it.
    EXPECT_EQ(key(Key::Enter), (Story{"exit C"}));
    (void)a;
}

TEST_F(PointersTest, ArrowsGoFromEdgeToEdge) {
    // A question's wide answers stand above its buttons.
    Object& last = PutWith<Keys>("Last answer", {{0, 100}, {600, 50}});
    Object& extra = PutWith<Keys>("Extra", {{0, 30}, {100, 50}});
    Object& answer = PutWith<Keys>("Answer", {{500, 30}, {100, 50}});
    pointers.Select(&extra);
    // Seen from the middle of Extra at (50, 55), the wide answer's middle at (300, 125) is nearer
    // than that of Answer at (550, 55). Comparing middles would make Right go up. By its edges the
    // wide answer does not lie to the right, since both start at 0.
    for (auto& [key, reached] : {std::pair(Key::Right, &answer), {Key::Up, &last}, {Key::Down, &extra}}) {
        Strike(key);
        EXPECT_EQ(pointers.Selected(), reached) << reached->Name();
    }
}

TEST_F(PointersTest, ArrowsGoAlongARowHoweverNearTheNextOneIs) {
    Object& section = PutWith<Keys>("Section", {{0, 300}, {100, 50}});
    Object& settings = PutWith<Keys>("Settings", {{900, 300}, {100, 50}});
    Object& card = PutWith<Keys>("Card", {{110, 100}, {200, 190}});
    pointers.Select(&section);
    // The card is just 10 to the right of Section and 10 below it, while Settings is 800 away.
    // Right must still stay in the row, and the card is reached by Down.
    for (auto& [key, reached] : {std::pair(Key::Right, &settings), {Key::Left, &section}, {Key::Down, &card}}) {
        Strike(key);
        EXPECT_EQ(pointers.Selected(), reached) << reached->Name();
    }
}

TEST_F(PointersTest, EachTapOnAnArrowKeyCountsHoweverSlowTheFramesAre) {
    std::vector<Object*> row;
    for (float x : {0.f, 100.f, 200.f}) row.push_back(&PutWith<Keys>("Part", {{x, 0}, {100, 50}}));
    pointers.Select(row[0]);
    for (Object* next : {row[1], row[2]}) {
        // Press and release come within one frame of 0.3 s. The tap must neither be lost, as the
        // key is up again by the end, nor count twice because the frame is long.
        world.input.Press(Key::Right);
        world.input.Release(Key::Right);
        world.Step(0.3);
        EXPECT_EQ(pointers.Selected(), next);
    }
}

TEST_F(PointersTest, KeysReachNothingThatIsCovered) {
    Object& mark = PutWith<Keys>("Mark", {{0, 0}, {100, 100}});
    auto& opens = mark.Add<Opens>();
    Ref<Object> document;
    // The document has no listeners of its own, but it covers the mark, which is enough to keep
    // keys from it.
    opens.open = [&] { document = Put("Document", {{0, 0}, {1000, 1000}}); };
    pointers.arrowsBegin = false;
    pointers.Select(&mark);
    Strike(Key::Enter);
    ASSERT_TRUE(document);
    Strike(Key::Right);
    // Covering the mark also ends its selection, and with arrowsBegin off the arrow does not pick
    // another.
    EXPECT_FALSE(pointers.Selected()) << "the key is for the document";
    document->Destroy();
    Strike(Key::Tab);
    EXPECT_EQ(pointers.Selected(), &mark);
}

TEST_F(PointersTest, KeysSelectTheButtonAndNotThePicturesInIt) {
    // Under a pointer, a button shows its second picture instead of the first one.
    struct Swaps : Component, PointerHover {
        void OnPointerEnter(PointerEvent&) override { Show(1); }
        void OnPointerExit(PointerEvent&) override { Show(0); }
        void Show(int picture) {
            for (int i : {0, 1}) GetObject().Children()[size_t(i)]->SetActive(i == picture);
        }
    };
    std::vector<Object*> buttons, over;
    for (float x : {0.0f, 200.0f}) {
        Object& button = Put("Button", {{x, 0}, {100, 100}});
        // Both pictures fill the button and pass their clicks to it, so whichever is shown, the
        // button is what gets selected.
        for (auto* name : {"Rest", "Over"}) Put(name, {{x, 0}, {100, 100}}, &button).Add<Passes>(&button);
        button.Add<Passes>(nullptr);
        button.Add<Swaps>().Show(0);
        buttons.push_back(&button);
        over.push_back(button.Children()[1]);
    }
    auto strike = [&](Key key) {
        world.input.Press(key);
        // Several frames go by, so that the picture has been swapped under the selection before
        // the next key. The selection must stay on the button through that.
        world.Run(0.1);
        world.input.Release(key);
        world.Run(0.1);
    };
    for (int button : {0, 1, 0}) {
        strike(Key::Tab);
        ASSERT_EQ(pointers.Selected(), buttons[size_t(button)]);
        // Selecting by key enters the button like a pointer, which is what makes it show its
        // second picture.
        EXPECT_TRUE(over[size_t(button)]->Active());
    }
    strike(Key::Enter);
    // Enter clicks the picture that is shown at the time, not the button object behind it.
    EXPECT_EQ(over[0]->Get<Passes>()->clicks, 1);
    pointers.Select(nullptr);
    strike(Key::Tab);
    EXPECT_EQ(pointers.Selected(), buttons[1]) << "it goes on from where it was";
}

TEST_F(PointersTest, TabGoesThroughButtonsThatStandInEachOther) {
    // The mark has a card between its own parts. The frame's cross makes way for another picture under a pointer.
    struct Swaps : Component, PointerHover {
        void OnPointerEnter(PointerEvent&) override { GetObject().Children()[0]->SetActive(false); }
        void OnPointerExit(PointerEvent&) override { GetObject().Children()[0]->SetActive(true); }
    };
    struct List : Component, PointerScroll {
        void OnPointerScroll(PointerEvent&) override {}
    };
    Object& mark = Put("Mark", {{0, 0}, {400, 50}});
    mark.Add<Passes>(nullptr);
    // Icon and Title both stand for the mark, with the card between them. Going from part to part
    // would reach the mark twice, so Tab must count it once.
    Put("Icon", {{0, 0}, {50, 50}}, &mark).Add<Passes>(&mark);
    Object& card = PutWith<Clicks>("Card", {{100, 0}, {50, 50}}, &mark);
    Put("Title", {{150, 0}, {100, 50}}, &mark).Add<Passes>(&mark);
    Object& frame = Put("Frame", {{450, 0}, {100, 50}});
    frame.Add<Passes>(nullptr);
    Object& cross = PutWith<Clicks>("Cross", {{450, 0}, {20, 20}}, &frame);
    frame.Add<Swaps>();
    Object& list = Put("List", {{600, 0}, {100, 50}});
    list.Add<List>();
    PutWith<Clicks>("Covered", {{600, 0}, {50, 50}}, &list);
    // Lies exactly on Covered, so of the two only this one can be reached.
    Object& cover = PutWith<Clicks>("Cover", {{600, 0}, {50, 50}}, &list);
    Object& last = PutWith<Clicks>("Last", {{800, 0}, {50, 50}});
    // The cross is missing from the order: selecting the frame enters it, which hides the cross,
    // and Tab goes on to the list.
    for (Object* reached : {&mark, &card, &frame, &cover, &last, &mark}) {
        Strike(Key::Tab);
        EXPECT_EQ(pointers.Selected(), reached) << reached->Name();
    }
    // Selecting the cross enters the frame around it as well. That hides the cross, and the
    // selection falls back to the frame.
    pointers.Select(&cross);
    world.Run(0.1);
    EXPECT_EQ(pointers.Selected(), &frame);
}

TEST_F(PointersTest, TabGoesFirstIntoWhatEnterHasOpened) {
    // The second place lies wholly left of the screen, at x from -200 to -100, so what stands
    // there cannot be reached until it is moved.
    const Rect within{{0, 200}, {100, 100}}, outside{{-200, 200}, {100, 100}};
    Object& hidden = Put("Hidden", within);
    Object& shown = PutWith<Clicks>("Shown", within, &hidden);
    Object& slides = PutWith<Clicks>("Slides", outside);
    auto& opener = PutWith<Clicks>("Opener", {{0, 0}, {100, 100}}).Add<Opens>();
    // Stands beside the opener in its row, where Tab would go if nothing had opened.
    PutWith<Clicks>("Next", {{200, 0}, {100, 100}});
    hidden.SetActive(false);
    auto opens = [&](std::function<void()> open) {
        opener.open = std::move(open);
        pointers.Select(&opener.GetObject());
        Strike(Key::Enter);
        Strike(Key::Tab);
        return pointers.Selected();
    };
    // Something can open in two ways: by becoming active, or by moving into view while it was
    // active all along.
    EXPECT_EQ(opens([&] { hidden.SetActive(true); }), &shown);
    hidden.SetActive(false);
    EXPECT_EQ(opens([&] { Move(slides, within); }), &slides);
}

TEST_F(PointersTest, TabGoesBackToWhatHadOpenedAPanelThatHasClosed) {
    auto place = [](float x, float y) { return Rect{{x, y}, {50, 50}}; };
    Object& menu = PutWith<Clicks>("Menu", place(0, 0));
    Object& mark = PutWith<Clicks>("Mark", place(100, 0));
    PutWith<Clicks>("Next mark", place(200, 0));
    Object& panel = Put("Panel", {{0, 100}, {300, 50}});
    Object& asks = PutWith<Clicks>("Asks", place(0, 100), &panel);
    Object& close = PutWith<Clicks>("Close", place(100, 100), &panel);
    panel.SetActive(false);
    // Outlives the callbacks below, which capture it by reference and run long after the lines
    // that set them.
    Ref<Object> message;
    mark.Add<Opens>().open = [&] {
        panel.SetActive(true);
        menu.SetActive(false);
    };
    asks.Add<Opens>().open = [&] {
        // As large as the panel, so it covers Asks and Close and leaves OK as the only way on.
        message = Put("Message", {{0, 100}, {300, 50}});
        PutWith<Clicks>("OK", place(200, 100), message.Get()).Add<Opens>().open = [&] { message->Destroy(); };
    };
    auto closePanel = [&] {
        panel.SetActive(false);
        // The menu comes back in the same moment as the panel goes. It must not be mistaken for
        // something that has just been opened.
        menu.SetActive(true);
    };
    close.Add<Opens>().open = closePanel;
    auto strike = [&](std::initializer_list<Key> keys) {
        for (Key key : keys) Strike(key);
        return pointers.Selected() ? pointers.Selected()->Name() : "";
    };
    pointers.Select(&mark);
    EXPECT_EQ(strike({Key::Enter, Key::Tab}), "Asks");
    EXPECT_EQ(strike({Key::Enter, Key::Tab}), "OK");
    // Two openings are nested here: closing the message leads back to Asks inside the panel, and
    // closing the panel leads back to the mark.
    EXPECT_EQ(strike({Key::Enter, Key::Tab}), "Asks");
    EXPECT_EQ(strike({Key::Tab}), "Close");
    EXPECT_EQ(strike({Key::Enter, Key::Tab}), "Mark") << "and not the menu, which was hidden meanwhile";

    EXPECT_EQ(strike({Key::Enter, Key::Tab}), "Asks");
    // Closes the panel without a key on any of its buttons, so the way back cannot depend on Close
    // having been submitted.
    closePanel(); // by Escape
    world.Step();
    EXPECT_EQ(strike({Key::Tab}), "Mark");

    strike({Key::Enter});
    // The mark is inactive while the panel is open and for a whole frame, and still has to be
    // remembered as what opened it.
    mark.SetActive(false); // as marks are behind a picture that fills the view
    world.Step();
    closePanel();
    mark.SetActive(true);
    EXPECT_EQ(strike({Key::Tab}), "Mark");
}

TEST_F(PointersTest, TabPassesALongRowThroughWhichArrowsGo) {
    struct Row : Component, KeyRow {
        bool IsLong() const override { return isLong; }
        bool isLong = true;
    };
    auto place = [](float x) { return Rect{{x, 0}, {50, 50}}; };
    Object& before = PutWith<Clicks>("Before", place(0));
    Object& strip = Put("Strip", {{100, 0}, {300, 50}});
    std::vector<Object*> parts;
    for (float x : {100.0f, 200.0f, 300.0f}) parts.push_back(&PutWith<Clicks>("Part", place(x), &strip));
    // Covers x from 150 to 190, in the gap between the first two parts, but it is no child of the
    // strip.
    Object& after = PutWith<Clicks>("After", {{150, 10}, {40, 40}});
    auto& row = strip.Add<Row>();
    auto walk = [&](std::initializer_list<std::pair<Key, Object*>> steps) {
        pointers.Select(&before);
        for (int i = 1; auto& [key, reached] : steps) {
            Strike(key);
            EXPECT_EQ(pointers.Selected(), reached) << i++;
        }
    };
    // In a long row, Right passes over After although it is nearer than the next part, and a
    // single Tab leaves the row from wherever the arrows have come to.
    walk({{Key::Tab, parts[0]}, {Key::Right, parts[1]}, {Key::Right, parts[2]}, {Key::Tab, &after}});
    row.isLong = false;
    // In a short row Tab visits the parts one by one, and Left from the second part takes After,
    // which ends at 190, before the first part, which ends at 150.
    walk({{Key::Tab, parts[0]}, {Key::Tab, parts[1]}, {Key::Left, &after}});
}

TEST_F(PointersTest, AGamepadAndAPenServeToo) {
    PutWith<Keys>("A", {{0, 0}, {100, 100}});
    PutWith<Keys, Clicks>("B", {{200, 0}, {100, 100}});
    InputState& devices = world.input.Next();
    devices.gamepadLeftStick = {0.9f, 0.1f};
    // Short enough that the held stick counts as one step. The full second after it is long enough
    // for the step to repeat, and beyond B there is nothing further to the right.
    world.Run(0.2);
    EXPECT_EQ(Told(), (Story{"select A"}));
    world.Run(1);
    EXPECT_EQ(Told(), (Story{"deselect A", "select B"})) << "a stick that is held goes on";
    devices.gamepadLeftStick = {0, 0};
    devices.gamepadSouth = {.held = true, .down = true};
    world.Step();
    // B listens for keys and for clicks, and a button that submits gives it the submit alone.
    EXPECT_EQ(Told(), (Story{"submit B"}));

    devices.hasPen = true;
    devices.penPosition = {250, 50};
    devices.pen = {.held = true, .down = true};
    world.Step();
    // The pen lifts in the frame after it went down, at the same place on B, which makes a click
    // like that of the mouse.
    devices.pen = {.up = true};
    world.Step();
    EXPECT_EQ(Told(), (Story{"click B"}));
}

TEST_F(PointersTest, KeysReachWhatIsScrolledAway) {
    struct Scrolls : Component, PointerScroll {
        void OnPointerScroll(PointerEvent&) override {}
    };
    Object& list = Put("List", {{0, 0}, {100, 100}});
    list.Add<Scrolls>();
    PutWith<Keys>("First", {{0, 50}, {100, 50}}, &list);
    // Lies below the visible part of the list and under the footer. What is scrolled out of a list
    // must be reachable by key all the same, unlike other things that are covered.
    Object& second = PutWith<Keys>("Second", {{0, -50}, {100, 50}}, &list);
    Put("Footer", {{0, -100}, {100, 100}}); // covers rows that are scrolled out of the list
    pointers.Select(&list);
    world.input.Press(Key::Tab);
    world.Step();
    // One key goes up and the next goes down in the same frame, and the second must still count.
    world.input.Release(Key::Tab);
    world.input.Press(Key::Down);
    world.Step();
    EXPECT_EQ(pointers.Selected(), &second);
}

} // namespace
} // namespace lumora
