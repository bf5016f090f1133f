/*
 * Asks which objects lie under a point of the screen and compares their names, topmost first. In
 * all but the last test the ground is two overlapping plates, one from 100 to 300 and one from 200
 * to 400 both ways, whose order, shape, groups or clips are then changed. There the answers must
 * be right directly after a change, without a step of the world. The last test looks through a
 * camera and steps after it has been placed or turned.
 */
#include "engine/ui/InterfaceScene.h"

using namespace lumora;

namespace {

struct HitTest : InterfaceScene {
    Rectangle& a = Add("a", canvas, {100, 100}, {200, 200});
    Rectangle& b = Add("b", canvas, {200, 200}, {200, 200});
};

} // namespace

TEST_F(HitTest, TheTopmostComesFirst) {
    Rectangle& child = Add("child", a, {150, 150}, {50, 50});
    EXPECT_EQ(At({275, 275}), "b child a");
    // The first sibling lies lowest, so b drops below a and everything in a.
    b.GetObject().SetSiblingIndex(0);
    EXPECT_EQ(At({275, 275}), "child a b");
    EXPECT_EQ(At({99, 150}), "");
    child.GetObject().SetActive(false);
    EXPECT_EQ(At({275, 275}), "a b");
    a.GetObject().Destroy();
    EXPECT_EQ(At({275, 275}), "b");

    Rectangle& above = Canvas::CreateOnScreen("Above", 10);
    Add("above", above, {0, 0}, {1000, 500});
    Rectangle& below = Canvas::CreateOnScreen("Below", -10);
    Add("below", below, {0, 0}, {1000, 500});
    EXPECT_EQ(At({275, 275}), "above b below");
}

TEST_F(HitTest, ANestedCanvasMayLieElsewhere) {
    Canvas& own = a.GetObject().Add<Canvas>();
    own.order = 5;
    EXPECT_EQ(At({250, 250}), "b a") << "without an order of its own it is a part of the canvas above";
    own.OverrideSorting(true);
    EXPECT_EQ(At({250, 250}), "a b");
    // The plate now covers 0 to 200, which leaves 250 to b alone. At 50 it is still in place, but
    // nothing on a disabled canvas is hit.
    a.SetPosition({0, 0});
    EXPECT_EQ(At({250, 250}), "b");
    own.SetEnabled(false);
    EXPECT_EQ(At({50, 50}), "");
}

TEST_F(HitTest, TheScreenStaysWhereItIsWhileThingsAboveItTurn) {
    Object& turning = Object::Create("Turning");
    canvas.GetObject().SetParent(&turning, false);
    turning.SetRotation(Euler(0, 90, 0));
    EXPECT_EQ(At({250, 250}), "b a");
}

TEST_F(HitTest, ShapesPaddingAndTargets) {
    auto& plate = *b.GetObject().Get<Plate>();
    // A radius of 100 makes the plate a circle around (300, 300). The point (205, 205) is 134 from
    // there and (310, 210) about 91. A padding of 8 reaches 108, enough for (300, 405) but not for
    // the corner.
    plate.SetRadius(100);
    EXPECT_EQ(At({205, 205}), "a") << "outside the round corner";
    EXPECT_EQ(At({310, 210}), "b");
    EXPECT_EQ(At({300, 405}), "");
    plate.targetPadding = 8;
    EXPECT_EQ(At({300, 405}), "b");
    EXPECT_EQ(At({205, 205}), "a");
    plate.pointerTarget = false;
    EXPECT_EQ(At({250, 250}), "a");
    // The plate shrinks towards its lower left corner and covers 100 to 200.
    a.GetObject().SetLocalScale(0.5f);
    EXPECT_EQ(At({225, 225}), "");
    EXPECT_EQ(At({175, 175}), "a");
}

TEST_F(HitTest, GroupsLetThrough) {
    auto& group = b.GetObject().Add<CanvasGroup>();
    Rectangle& child = Add("child", b, {0, 0}, {200, 200});
    group.alpha = 0;
    EXPECT_EQ(At({250, 250}), "child b a") << "what cannot be seen can be touched";
    group.blocksRays = false;
    EXPECT_EQ(At({250, 250}), "a");
    // With a group of its own that ignores those above, the child is hit again although its parent
    // still lets rays through.
    child.GetObject().Add<CanvasGroup>().ignoreParents = true;
    EXPECT_EQ(At({250, 250}), "child a");

    group.alpha = 0.5f;
    group.interactable = false;
    auto& inner = Add("inner", b, {0, 0}, {10, 10}).GetObject().Add<CanvasGroup>();
    inner.alpha = 0.5f;
    // Effects multiply down the tree, 0.5 * 0.5 = 0.25, and one group that is not interactable is
    // enough to switch off those below it.
    CanvasGroup::Effect effect = CanvasGroup::On(inner.GetObject());
    EXPECT_EQ(effect.alpha, 0.25f);
    EXPECT_FALSE(effect.interactable);
    EXPECT_EQ(CanvasGroup::On(child.GetObject()).alpha, 1);
}

TEST_F(HitTest, ClipsHide) {
    Rectangle& child = Add("child", a, {100, 100}, {200, 200}); // extends 100 units beyond its parent
    a.GetObject().Add<Clip>().radius = 50;
    b.GetObject().SetActive(false);
    EXPECT_EQ(At({250, 250}), "child a");
    EXPECT_EQ(At({350, 250}), "");
    // The clip's corner is an arc around (250, 250) with a radius of 50, and this point is about
    // 64 away.
    EXPECT_EQ(At({295, 295}), "a") << "the corner of the clip is round, that of its own plate is not";
    child.GetObject().Add<Clip>();
    // Reaches from 140 to 240 across while its parent's clip starts at 200, so its middle at 190
    // is cut off.
    Add("grandchild", child, {-60, 0}, {100, 100});
    EXPECT_EQ(At({180, 250}), "a");
    EXPECT_EQ(At({220, 250}), "grandchild child a");
    child.GetObject().Get<Plate>()->SetOutsideClip(true);
    EXPECT_EQ(At({220, 250}), "grandchild a") << "what surrounds a hole";
    EXPECT_TRUE(pointers.MiddleOf(*child.GetObject().Child("grandchild"))) << "cut off, it may be scrolled back";
    EXPECT_EQ(pointers.MiddleOf(a.GetObject()), glm::vec2(200, 200));
}

TEST_F(HitTest, InTheWorld) {
    Object& eyes = Object::Create("Eyes");
    eyes.tag = "MainCamera";
    eyes.SetLocalPosition({1, 2, 3});
    eyes.Add<Camera>().fieldOfView = 90; // the screen's edge is 360 pixels from the middle, at 45 degrees
    Rectangle& board = Canvas::CreateInWorld("Board", {200, 200}, 0.01f);
    board.GetObject().SetLocalPosition({1, 2, 8});
    Rectangle& button = Add("button", board, {100, 100}, {100, 100}); // the board's upper right quarter
    // Otherwise the plate a would also be found at {150, 150} further down.
    canvas.GetObject().SetActive(false);
    world.Step();

    // The board is 5 units away, where one unit measures 360 / 5 = 72 pixels. The button is one
    // unit wide and spans 640 to 712 by 360 to 432, with its middle 36 pixels from that of the
    // screen.
    EXPECT_EQ(At({660, 380}), "button");
    EXPECT_EQ(At({620, 380}), "");
    PointerHit hit = pointers.AllAt({640 + 36, 360 + 36}).at(0);
    EXPECT_NEAR(glm::distance(hit.point, {1.5f, 2.5f, 8}), 0, 1e-4);
    EXPECT_NEAR(hit.distance, std::sqrt(25.5f), 0.11) << "from the near plane";
    EXPECT_EQ(hit.canvas, &board.GetObject());
    glm::vec2 middle = pointers.MiddleOf(button.GetObject()).value_or(glm::vec2(0));
    EXPECT_NEAR(glm::distance(middle, {676, 396}), 0, 0.01);

    EXPECT_EQ(Names(pointers.AllAlong({{1.5f, 2.5f, 0}, {0, 0, 1}})), "button");
    EXPECT_EQ(Names(pointers.AllAlong({{1.5f, 2.5f, 20}, {0, 0, -1}})), "") << "from behind";
    board.GetObject().SetLayer(Layer::Maps);
    eyes.Get<Camera>()->mask = ~LayerBit(Layer::Maps);
    EXPECT_EQ(At({660, 380}), "") << "what the camera does not show";

    // The same board can also fill the view.
    board.GetObject().SetLayer(Layer::Default);
    board.GetObject().Get<Canvas>()->SetKind(Canvas::Kind::Camera, eyes.Get<Camera>(), 0.5f);
    EXPECT_NEAR(glm::distance(board.Size(), {1280, 720}), 0, 0.1);
    EXPECT_EQ(At({150, 150}), "button");
    EXPECT_EQ(At({650, 380}), "");
    eyes.SetLocalRotation(Euler(0, 90, 0));
    // The canvas follows the turned camera, so the button stays at the same pixels.
    world.Step();
    EXPECT_EQ(At({150, 150}), "button");
}
