#include "engine/ui/Widgets.h"

#include "engine/graphics/Display.h"
#include "engine/ui/Interface.h"
#include "support/TestWorld.h"

#include <gtest/gtest.h>

#include <cmath>

namespace lumora {
namespace {

/// A screen of 1000 by 500 units, with a mouse and a keyboard.
struct WidgetsTest : testing::Test {
    WidgetsTest() {
        Display::Resize(1000, 500);
        screen.GetObject().Get<Canvas>()->SetReference({1000, 500});
    }
    /// A widget of this size with its lower left corner at `corner`.
    template <class Widget> Widget& Put(std::string name, glm::vec2 corner, glm::vec2 size = {100, 50}) {
        Rectangle& place = Rectangle::Create(std::move(name), screen.GetObject()).Pin({0, 0}, corner, size);
        place.GetObject().Add<Plate>();
        return place.GetObject().Add<Widget>();
    }
    void PointAt(glm::vec2 place) {
        world.input.MoveMouse(place);
        world.Step();
    }
    void Press(glm::vec2 place) {
        PointAt(place);
        world.input.Press();
        world.Step();
    }
    void Release() {
        world.input.Release();
        world.Step();
    }
    void Click(glm::vec2 place) {
        Press(place);
        Release();
    }
    void Strike(Key key, std::initializer_list<Key> with = {}) {
        for (Key held : with) world.input.Press(held);
        world.input.Press(key);
        world.Step();
        world.input.Release(key);
        for (Key held : with) world.input.Release(held);
        world.Step();
    }
    void Type(std::string text) {
        world.input.Type(std::move(text));
        world.Step();
    }

    TestWorld world;
    Pointers pointers;
    Interface interface;
    Rectangle& screen = Canvas::CreateOnScreen("Screen");
};

TEST_F(WidgetsTest, ButtonShowsItsStates) {
    Button& button = Put<Button>("Stay", {100, 100});
    Graphic& plate = *button.Get<Graphic>();
    Colour rest(0.1f), sun(0.2f), ember(0.3f), chosen(0.4f), grey(0.5f);
    button.AddColours(plate, {rest, sun, ember, chosen, grey, 1, 0.1f});
    auto shown = [&] {
        world.Run(0.2);
        return plate.Tint();
    };
    EXPECT_EQ(plate.Tint(), rest);
    PointAt({150, 120});
    EXPECT_NE(plate.Tint(), sun) << "it fades";
    EXPECT_EQ(shown(), sun);
    Press({150, 120});
    EXPECT_EQ(shown(), ember);
    PointAt({300, 120});
    EXPECT_EQ(shown(), rest) << "let go here, it is not clicked";
    Release();
    button.SetChosen(true);
    EXPECT_EQ(shown(), chosen);
    CanvasGroup& group = screen.GetObject().Add<CanvasGroup>();
    group.interactable = false;
    EXPECT_EQ(shown(), grey);
    group.SetEnabled(false);
    EXPECT_EQ(shown(), chosen);
    group.SetEnabled(true);
    EXPECT_EQ(shown(), grey);
    group.interactable = true;
    button.SetChosen(false);

    // If it is hidden and shown again under the pointer, it is highlighted again.
    PointAt({150, 120});
    button.GetObject().SetActive(false);
    button.GetObject().SetActive(true);
    EXPECT_EQ(shown(), sun);

    for (bool on : {true, false}) {
        button.Switch(on);
        EXPECT_EQ(shown(), on ? chosen : rest) << "who has switched it sees that";
        PointAt({300, 120});
        PointAt({150, 120});
        EXPECT_EQ(shown(), on ? chosen : sun) << "who comes back sees whether it is on";
    }
}

TEST_F(WidgetsTest, ButtonIsClickedByPointersAndKeys) {
    Button& button = Put<Button>("Stay", {100, 100});
    int clicks = 0;
    auto counting = button.onClick.Add([&] { clicks++; });
    Click({150, 120});
    EXPECT_EQ(clicks, 1);
    world.input.Press(MouseButton::Right);
    world.Step();
    world.input.Release(MouseButton::Right);
    world.Step();
    EXPECT_EQ(clicks, 1);

    Strike(Key::Tab);
    Object* ring = button.GetObject().Child("KeyRing");
    ASSERT_TRUE(ring);
    EXPECT_TRUE(ring->Active());
    Strike(Key::Enter);
    EXPECT_EQ(clicks, 2);
    PointAt({400, 400});
    Press({400, 400});
    EXPECT_FALSE(ring->Active()) << "a press elsewhere selects nothing";

    button.SetInteractable(false);
    Click({150, 120});
    pointers.Click(button.GetObject());
    Strike(Key::Tab);
    EXPECT_EQ(pointers.Selected(), nullptr);
    EXPECT_EQ(clicks, 2);
}

TEST_F(WidgetsTest, SliderFollowsThePointerAndKeepsItsLimits) {
    Slider& slider = Put<Slider>("Volume", {100, 100}, {200, 24});
    Rectangle& head = Rectangle::Create("Head", slider.GetObject(), {24, 24});
    slider.SetParts(nullptr, &head);
    std::vector<float> told;
    auto hearing = slider.onChanged.Add([&](float value) { told.push_back(value); });
    Press({150, 110});
    PointAt({152, 300}); // the slider reacts to the first movement and follows the pointer anywhere
    PointAt({999, 0});
    Release();
    EXPECT_EQ(std::exchange(told, {}), (std::vector<float>{0.25f, 0.26f, 1}));
    EXPECT_FLOAT_EQ(head.WorldCorners()[0].x, 300 - 12);

    for (float wrong : {NAN, INFINITY, -INFINITY}) slider.SetValue(wrong);
    EXPECT_EQ(slider.Value(), 1);
    slider.SetValue(-7, false);
    EXPECT_EQ(slider.Value(), 0);
    EXPECT_EQ(told, std::vector<float>{});
    slider.SetLimits(2, 5);
    EXPECT_EQ(slider.Value(), 2);

    slider.wholeNumbers = true;
    Strike(Key::Tab);
    Strike(Key::Right);
    EXPECT_EQ(slider.Value(), 3);
    slider.SetValue(4.4f);
    EXPECT_EQ(slider.Value(), 4);
}

TEST_F(WidgetsTest, ARayMovesASliderInTheWorld) {
    Object& head = Object::Create("Head");
    head.tag = "MainCamera";
    head.Add<Camera>();
    // A panel of 2 by 1 metres, 2 metres ahead. The slider is on a nested canvas with its own sorting.
    Rectangle& panel = Canvas::CreateInWorld("Panel", {200, 100}, 0.01f);
    panel.GetObject().SetPosition({0, 0, 2});
    Rectangle& lifted = Rectangle::Create("Lifted", panel).Fill();
    lifted.GetObject().Add<Canvas>().OverrideSorting(true);
    Rectangle& place = Rectangle::Create("Slider", lifted, {100, 20});
    place.GetObject().Add<Plate>();
    Slider& slider = place.GetObject().Add<Slider>();
    auto point = [&](glm::vec3 at, bool pressed) {
        glm::vec3 hand{0.3f, -0.4f, 0};
        pointers.SetRay(PointerId::FirstRay, {hand, Normalised(at - hand)}, pressed);
        world.Step();
    };
    point({0.25f, 0, 2}, true);
    EXPECT_NEAR(slider.Value(), 0.75f, 1e-4);
    point({-0.25f, 0.4f, 2}, true);
    EXPECT_NEAR(slider.Value(), 0.25f, 1e-4);
    EXPECT_EQ(slider.CurrentState(), Selectable::State::Pressed) << "it is held, though the ray has left it";
    point({-0.25f, 0.4f, 2}, false);
    EXPECT_EQ(slider.CurrentState(), Selectable::State::Normal);
}

struct ScrollTest : WidgetsTest {
    ScrollTest() {
        // The view is 200 high. Its content is 1000 high, in rows of 50.
        view.AddBar(bar);
        Rectangle& content = Rectangle::Create("Content", view.GetObject()).Pin({0, 1}, {0, 0}, {100, 1000});
        view.GetObject().Add<Clip>();
        view.SetContent(content);
        for (int i = 0; i < 20; i++) {
            Rectangle& row = Rectangle::Create(fmt::format("Row-{}", i), content.GetObject())
                                 .Pin({0, 1}, {0, float(-50 * i)}, {100, 40});
            row.GetObject().Add<Plate>();
            rows.push_back(&row.GetObject().Add<Button>());
        }
        auto& track = bar.GetObject();
        bar.SetHead(Rectangle::Create("Head", track));
        world.Step();
    }
    float Top() { return view.Content()->WorldCorners()[1].y; }

    ScrollView& view = Put<ScrollView>("List", {100, 100}, {100, 200});
    ScrollBar& bar = Put<ScrollBar>("Bar", {210, 100}, {6, 200});
    std::vector<Button*> rows;
};

TEST_F(ScrollTest, MovesByDragWheelAndBar) {
    EXPECT_EQ(view.Normalised().y, 1);
    EXPECT_EQ(Top(), 300);
    int clicks = 0;
    auto counting = rows[0]->onClick.Add([&] { clicks++; });
    Press({150, 280});
    for (int i = 1; i <= 10; i++) PointAt({150, 280.0f + 10 * i});
    EXPECT_NEAR(Top(), 390, 11) << "with the pointer, from where the drag began";
    float atRelease = Top();
    Release();
    EXPECT_EQ(clicks, 0);
    world.Run(0.5);
    EXPECT_GT(Top(), atRelease + 20) << "it glides on";
    world.Run(5);
    float atRest = Top();
    world.Run(1);
    EXPECT_EQ(Top(), atRest);

    PointAt({150, 200});
    world.input.Wheel(-1);
    world.Step();
    EXPECT_FLOAT_EQ(Top(), atRest + view.wheelStep);
    world.input.Wheel(100);
    world.Step();
    EXPECT_EQ(Top(), 300) << "no further than its end";

    // The scroll bar's head is a fifth of the track and is at its top.
    Press({213, 290});
    PointAt({213, 210});
    EXPECT_NEAR(view.Normalised().y, 0.5f, 1e-4);
    PointAt({213, -500});
    EXPECT_NEAR(view.Normalised().y, 0, 1e-4);
    Release();
}

TEST_F(ScrollTest, TakesPositionsFromOutside) {
    struct {
        glm::vec2 given;
        float then;
    } cases[]{{{0, 0.25f}, 0.25f}, {{0, 1.5f}, 1}, {{7, -3}, 0}, {{0, NAN}, 0}, {{INFINITY, 0.5f}, 0}};
    int told = 0;
    auto counting = view.onScrolled.Add([&](glm::vec2) { told++; });
    for (auto& one : cases) {
        view.SetNormalised(one.given);
        EXPECT_NEAR(view.Normalised().y, one.then, 1e-5);
        EXPECT_EQ(view.Normalised().x, 0);
    }
    EXPECT_EQ(told, 3);
    view.SetNormalised({0, 1}, false);
    EXPECT_EQ(told, 3);
}

TEST_F(ScrollTest, WhatHasBecomeShorterIsSeenAgain) {
    int told = 0;
    auto counting = view.onScrolled.Add([&](glm::vec2) { told++; });
    view.SetNormalised({0, 0}, false);
    for (auto [height, top] : {std::pair(400.0f, 500.0f), {120, 300}}) { // the view reaches from 100 to 300
        view.Content()->SetSizeOffset({100, height});
        world.Run(0.1);
        EXPECT_EQ(Top(), top);
    }
    EXPECT_EQ(told, 2);
    view.Content()->SetPosition({0, -30});
    world.Run(0.1);
    EXPECT_EQ(Top(), 270) << "an author may place what fits anywhere";
}

TEST_F(ScrollTest, KeysScrollToWhatTheySelect) {
    Strike(Key::Tab);
    EXPECT_EQ(pointers.Selected(), &rows[0]->GetObject());
    for (int i = 0; i < 6; i++) Strike(Key::Down);
    EXPECT_EQ(pointers.Selected(), &rows[6]->GetObject());
    EXPECT_NEAR(rows[6]->Get<Rectangle>()->WorldCorners()[0].y, 100, 0.01) << "it is just in sight";
}

struct InputTest : WidgetsTest {
    InputTest() {
        label.SetStyle({.size = 20});
        label.Place().Fill(10, 5, 10, 5);
        field.SetParts(label);
        world.Step();
    }
    InputField& field = Put<InputField>("Name", {100, 100}, {300, 40});
    Label& label = Rectangle::Create("Text", field.GetObject()).GetObject().Add<Label>();
};

TEST_F(InputTest, TypesWhereItWasPressed) {
    std::string story;
    auto begin = field.onSelected.Add([&](const std::string& text) { story += "begin:" + text + " "; });
    auto change = field.onChanged.Add([&](const std::string& text) { story += text + " "; });
    auto submit = field.onSubmit.Add([&](const std::string& text) { story += "enter:" + text + " "; });
    auto end = field.onEndEdit.Add([&](const std::string& text) { story += "end:" + text; });
    Type("nobody listens");
    field.SetText("Anna", false);
    Click({390, 120}); // right of the text
    Type("-Lena");
    Strike(Key::Backspace);
    Strike(Key::Enter);
    EXPECT_EQ(std::exchange(story, {}), "begin:Anna Anna-Lena Anna-Len enter:Anna-Len end:Anna-Len");
    EXPECT_EQ(pointers.Selected(), nullptr);

    Click({111, 120}); // left of the text
    pointers.filter = [](auto&) { return false; };
    Type("for a menu");
    Strike(Key::Escape);
    pointers.filter = {};
    Type("St. ");
    EXPECT_EQ(field.Text(), "St. Anna-Len");
    field.GetObject().SetActive(false);
    EXPECT_EQ(story, "begin:Anna-Len St. Anna-Len end:St. Anna-Len");
    world.Step();
    EXPECT_EQ(story, "begin:Anna-Len St. Anna-Len end:St. Anna-Len") << "it ends once";
}

TEST_F(InputTest, KeysEditAndTheClipboardServes) {
    field.SetText("one two");
    Strike(Key::Tab); // Tab selects the whole text
    Strike(Key::C, {Key::LeftControl});
    EXPECT_EQ(world.input.Clipboard(), "one two");
    Strike(Key::End);
    Strike(Key::Left, {Key::LeftShift, Key::LeftControl});
    Strike(Key::X, {Key::LeftControl});
    EXPECT_EQ(field.Text(), "one ");
    Strike(Key::Home);
    Strike(Key::V, {Key::LeftControl});
    EXPECT_EQ(field.Text(), "twoone ");
    Strike(Key::Delete);
    EXPECT_EQ(field.Text(), "twone ");
    world.input.Press(Key::Backspace);
    world.Run(1);
    EXPECT_EQ(field.Text(), "ne ") << "a held key goes on";
    world.input.Release(Key::Backspace);

    field.SetContent(InputField::Content::Password);
    field.SetText("secret");
    EXPECT_EQ(label.Text(), "••••••");
    Strike(Key::A, {Key::LeftControl});
    Strike(Key::C, {Key::LeftControl});
    EXPECT_EQ(world.input.Clipboard(), "two") << "a password is not copied";
    Strike(Key::Right);
    Strike(Key::Left);
    Type("é");
    EXPECT_EQ(field.Text(), "secreét");
}

TEST_F(InputTest, ArrowsFollowTheScript) {
    field.SetText("שלום");
    field.Activate();
    Strike(Key::Right);
    EXPECT_EQ(field.Caret(), 6u) << "the text runs to the left";
    Strike(Key::Left);
    EXPECT_EQ(field.Caret(), 8u);
}

TEST_F(InputTest, LongTextMovesWithTheCaret) {
    field.Activate();
    Type(std::string(100, 'm'));
    world.Step();
    float right = label.GetObject().ToWorld({label.CaretAt(100).min, 0}).x;
    EXPECT_NEAR(right, 390, 1);
    Strike(Key::Home);
    EXPECT_NEAR(label.GetObject().ToWorld({label.CaretAt(0).min, 0}).x, 110, 1);

    Strike(Key::End);
    pointers.Select(nullptr);
    field.SetText("short");
    EXPECT_NEAR(label.GetObject().ToWorld({label.CaretAt(0).min, 0}).x, 110, 1);
}

TEST_F(InputTest, ManyLines) {
    field.SetMultiLine(true);
    field.Get<Rectangle>()->SetSizeOffset({300, 200});
    field.Activate();
    Type("first");
    Strike(Key::Enter);
    Type("second");
    EXPECT_EQ(field.Text(), "first\nsecond");
    Strike(Key::Up);
    Strike(Key::Home);
    EXPECT_EQ(field.Caret(), 0u);
    Strike(Key::Down);
    Strike(Key::End);
    EXPECT_EQ(field.Caret(), 12u);

    // Home and End go to the edges of a wrapped line.
    field.SetText("many words that do not fit into the width of this field at once");
    field.SetSelection(3, 3);
    float line = label.CaretAt(3).min.y;
    Strike(Key::End);
    EXPECT_EQ(label.CaretAt(field.Caret()).min.y, line);
    EXPECT_GT(field.Caret(), 20u);
    Strike(Key::Right);
    EXPECT_LT(label.CaretAt(field.Caret()).min.y, line);
    Strike(Key::Home);
    EXPECT_LT(label.CaretAt(field.Caret()).min.y, line);
}

TEST_F(WidgetsTest, DropdownOpensAndCloses) {
    Dropdown& dropdown = Put<Dropdown>("Language", {100, 400});
    Label& label = Rectangle::Create("Text", dropdown.GetObject()).GetObject().Add<Label>();
    Rectangle& list = Rectangle::Create("List", screen.GetObject()).Pin({0, 0}, {100, 100}, {100, 300});
    dropdown.SetParts(label, list, [](Object& holder, const std::string& text) -> Toggle& {
        int place = int(holder.Children().size());
        Rectangle& row = Rectangle::Create(text, holder).Pin({0, 1}, {0, -50.0f * float(place)}, {100, 50});
        row.GetObject().Add<Plate>();
        return row.GetObject().Add<Toggle>();
    });
    dropdown.SetOptions({"English", "Deutsch", "日本語"});
    dropdown.SetIndex(0, false);
    std::vector<int> told;
    auto hearing = dropdown.onChanged.Add([&](int index) { told.push_back(index); });
    EXPECT_EQ(label.Text(), "English");

    Click({150, 420});
    ASSERT_TRUE(dropdown.IsOpen());
    Click({150, 325}); // the second row
    EXPECT_FALSE(dropdown.IsOpen());
    EXPECT_EQ(label.Text(), "Deutsch");
    Click({150, 420});
    Click({700, 100});
    EXPECT_FALSE(dropdown.IsOpen()) << "a press elsewhere closes it";
    dropdown.SetIndex(3);
    dropdown.SetIndex(-2);
    EXPECT_EQ(told, (std::vector<int>{1}));

    Strike(Key::Tab);
    Put<Button>("Below", {100, 50});
    for (Key key : {Key::Enter, Key::Down, Key::Down, Key::Left, Key::Enter}) Strike(key);
    EXPECT_EQ(told, (std::vector<int>{1, 2})) << "arrows don't leave the list at its ends";
    EXPECT_EQ(pointers.Selected(), &dropdown.GetObject());
    pointers.Select(nullptr);
    Click({150, 420});
    for (Key key : {Key::Up, Key::Up, Key::Enter}) Strike(key);
    EXPECT_EQ(told, (std::vector<int>{1, 2, 1})) << "keys go on in a list that a click has opened";
    dropdown.Open(); // the world must be able to end while it is open
}

} // namespace
} // namespace lumora
