#include "ui/widgets/ScrollHelpers.h"

#include "engine/ui/Button.h"
#include "engine/ui/ScrollBar.h"
#include "engine/ui/ScrollView.h"
#include "ui/InterfaceWorld.h"
#include "ui/canvases/PanelTurning.h"

namespace lumora {

namespace {

/// A list three times as high as its view, on a device that another user watches.
struct ScrollHelpers : InterfaceWorld {
    struct Watched : RecordedSession {
        SessionStatus Status() const override { return {.available = true, .joined = true, .viewed = true}; }
    } watched;
    Rectangle& canvas = Canvas::CreateOnScreen("Canvas");
    ScrollView& view = Rectangle::Create("View", canvas, {200, 200}).GetObject().Add<ScrollView>();

    ScrollHelpers() { view.SetContent(Rectangle::Create("List", view.GetObject()).Pin({0, 1}, {0, 0}, {200, 600})); }
    Object& AddPlate(const char* name, glm::vec2 size) {
        return Rectangle::Create(name, canvas, size).SetPosition({300, 0}).GetObject().Add<Plate>().GetObject();
    }
};

TEST_F(ScrollHelpers, AnArrowScrollsWhileItIsHeldAndIsGreyAtTheEnd) {
    Object& object = AddPlate("Down", {40, 40});
    auto& button = object.Add<Button>();
    auto& arrow = object.Add<ScrollButton>();
    arrow.scrollRect = view.GetObject();
    arrow.direction = "Down";
    arrow.sendToRemote = true;
    Point(object);
    world.input.Press();
    for (int frame = 0; frame < 10; frame++) world.Step();
    EXPECT_NEAR(view.Normalised().y, 0.9, 1e-4);
    ASSERT_EQ(watched.clicks.size(), 10u);
    world.Run(2);
    EXPECT_FALSE(button.Interactable());

    EXPECT_TRUE(watched.Repeat(watched.clicks[9]));
    for (const char* nonsense : {"up", "left|x|y", "sideways|0.3"}) arrow.ScrollRemote(nonsense);
    EXPECT_NEAR(view.Normalised().y, 0.9, 1e-4);
}

TEST_F(ScrollHelpers, AWatcherTellsOfJumpsAndOnceASecond) {
    view.GetObject().Add<ScrollWatcher>();
    world.Run(1.5);
    EXPECT_EQ(watched.clicks.size(), 1u);
    view.SetNormalised({0, 0.53f});
    world.Step();
    EXPECT_EQ(watched.clicks.back().parameter, "(0.00, 0.53)");
    view.SetNormalised({0, 1});
    EXPECT_TRUE(watched.Repeat(watched.clicks.back()));
    EXPECT_NEAR(view.Normalised().y, 0.53, 1e-4);
}

TEST_F(ScrollHelpers, ABarsHeadGoesToWhereItIsLookedAtAndNothingIsClicked) {
    Use(Way::Gaze);
    Object& around = Canvas::CreateInWorld("Around", {40, 300}, 0.01f).GetObject();
    around.SetPosition(rig.head->Position() + glm::vec3(0, 0, 3));
    int clicks = 0;
    around.Add<Button>().onClick.Add(around, [&] { clicks++; });
    Object& track = Rectangle::Create("Track", around).Fill().GetObject();
    track.Add<Plate>();
    auto& bar = track.Add<ScrollBar>();
    bar.SetHead(Rectangle::Create("Head", track).Fill());
    view.AddBar(bar);
    track.Add<ScrollBarGaze>().scrollRect = view.GetObject();
    world.Run(0.5);
    EXPECT_NEAR(view.Normalised().y, 0.75, 0.03);
    world.Run(2);
    EXPECT_NEAR(view.Normalised().y, 0.5, 0.01);
    world.Run(2);
    EXPECT_EQ(clicks, 0);
}

TEST_F(ScrollHelpers, ADragTurnsAnObjectATenthOfADegreeForEachPixel) {
    Object& turned = Object::Create("Turned");
    Object& handle = AddPlate("Handle", {40, 40});
    handle.Add<DragToRotate>().rotateAroundTransform = turned;
    Point(handle);
    world.input.Press();
    world.Step();
    world.input.MoveMouse(*pointers.MiddleOf(handle) + glm::vec2(100, 0));
    world.Step();
    EXPECT_NEAR(EulerAngles(turned.Rotation()).y, 10, 0.01);
}

TEST_F(ScrollHelpers, ShownPanelsFanOutAroundTheirCentre) {
    Object& fan = Object::CreateInactive("Fan");
    for (const char* name : {"Left", "Hidden", "Centre", "Right"}) Object::Create(name, fan);
    fan.Child("Hidden")->SetActive(false);
    fan.Add<PanelRotator>().centerPanel = fan.Child("Centre");
    fan.SetActive(true);
    EXPECT_NEAR(EulerAngles(fan.Child("Left")->Rotation()).y, 332, 0.01);
    EXPECT_NEAR(EulerAngles(fan.Child("Right")->Rotation()).y, 28, 0.01);
}

} // namespace

} // namespace lumora
