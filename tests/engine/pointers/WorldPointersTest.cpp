/*
 * Points a mouse, a hand-held ray and keys at objects in a room and checks which of them hear
 * about it, and in which order. Box gives an object the parts that write down entering, leaving
 * and clicking, and Told hands back the story since it was last asked. Input, rays and head turns
 * only set the state; world.Step then turns it into events. The test with its own caster leaves
 * the story out and reads the sorted hits.
 */
#include "PointerScene.h"

#include "engine/graphics/Collider.h"
#include "engine/graphics/Display.h"

namespace lumora {
namespace {

/// A room around the viewer, who looks along z.
struct WorldPointersTest : testing::Test, FlatScene {
    // With a field of view of 90 on a square display, the view at z = 5 reaches from -5 to 5. The
    // places in these tests rely on that.
    WorldPointersTest() : head(Object::Create("Head")) {
        Display::Resize(1000, 1000);
        head.tag = "MainCamera";
        head.Add<Camera>().fieldOfView = 90;
    }
    Object& Box(std::string name, glm::vec3 place) {
        Object& box = Object::Create(std::move(name));
        box.SetPosition(place);
        box.Add<BoxCollider>();
        box.Add<Hovers>(story);
        box.Add<Clicks>(story);
        return box;
    }
    static Ray Towards(glm::vec3 from, glm::vec3 to) { return {from, Normalised(to - from)}; }

    Object& head;
};

TEST_F(WorldPointersTest, MouseAndRaysMeetShapes) {
    Box("Near", {0, 0, 5});
    Box("Far", {0, 0, 10});
    Box("Right", {5, 0, 5});
    world.input.MoveMouse({500, 500});
    world.Step();
    // This ray starts to the right of Near and leads further right, so it meets Right alone, while
    // the mouse in the middle of the display stays on Near.
    pointers.SetRay(PointerId::FirstRay, Towards({1, -1, 0}, {5, 0, 5}), false);
    world.Step();
    EXPECT_EQ(Told(), (Story{"enter Near", "enter Right"}));
    EXPECT_EQ(pointers.AllAt({500, 500}).size(), 2u);
    EXPECT_NEAR(pointers.Under(PointerId::Mouse)->point.z, 4.5, 1e-4);
    EXPECT_FALSE(pointers.OverInterface());

    // Pressing and releasing the trigger between two frames is a click.
    pointers.SetRay(PointerId::FirstRay, Towards({1, -1, 0}, {5, 0, 5}), true);
    pointers.SetRay(PointerId::FirstRay, Towards({1, -1, 0}, {5, 0, 5}), false);
    world.Step();
    EXPECT_EQ(Told(), (Story{"click Right"}));
    pointers.RemoveRay(PointerId::FirstRay);
    EXPECT_EQ(Told(), (Story{"exit Right"}));
}

TEST_F(WorldPointersTest, OnlyTheHandDragsNotTheHead) {
    Object& box = Box("Globe", {0, 0, 5});
    box.Add<Drags>(story);
    glm::vec3 hand{0.3f, -0.5f, 0};
    auto point = [&](glm::vec3 at, bool pressed) {
        pointers.SetRay(PointerId::FirstRay, Towards(hand, at), pressed);
        world.Step();
        return Told();
    };
    point({0, 0, 4.5f}, true);
    // A turn of the head moves the box on the screen but not the hand, so the held press must not
    // become a drag. The next aim shifts by 0.2 at a depth of 4.5, about 2.5 degrees, and does.
    head.SetLocalRotation(Euler(0, 20, 0));
    EXPECT_EQ(point({0, 0, 4.5f}, true), Story{});
    EXPECT_EQ(point({0.2f, 0, 4.5f}, true), (Story{"begin Globe", "drag Globe"}));
    head.SetLocalRotation(Euler(0, 40, 0));
    EXPECT_EQ(point({0.2f, 0, 4.5f}, true), Story{});
    EXPECT_EQ(point({0.2f, 0, 4.5f}, false), (Story{"end Globe"}));
}

TEST_F(WorldPointersTest, WhatIsSeenOnTopIsHit) {
    struct Fixed : PointerCaster {
        void Cast(const Ray&, std::optional<glm::vec2>, std::vector<PointerHit>& found) override { found = hits; }
        std::vector<PointerHit> hits;
    } caster;
    Object &screen = Object::Create("Screen"), &menu = Object::Create("Menu"), &skin = Object::Create("Skin"),
           &hotspot = Object::Create("Hotspot"), &statue = Object::Create("Statue"), &behind = Object::Create("Behind");
    // What is on the screen comes first. In front of the solid Statue at 5 the higher layer wins,
    // so Menu at 3 and Skin at 4 beat Hotspot at 2. Behind has the highest layer but lies at 9,
    // covered by the statue, and comes last.
    caster.hits = {{.object = behind, .distance = 9, .sortingLayer = 3},
                   {.object = hotspot, .distance = 2, .sortingLayer = 1},
                   {.object = statue, .distance = 5, .solid = true},
                   {.object = skin, .distance = 4, .sortingLayer = 2},
                   {.object = menu, .distance = 3, .sortingLayer = 2, .sequence = 1},
                   {.object = screen, .onScreen = true}};
    pointers.AddCaster(caster);
    Story order;
    for (auto& hit : pointers.AllAlong({})) order.push_back(hit.object->Name());
    EXPECT_EQ(order, (Story{"Screen", "Menu", "Skin", "Hotspot", "Statue", "Behind"}));
    pointers.RemoveCaster(caster);
}

TEST_F(WorldPointersTest, KeysReachHotspotsInView) {
    Box("Left", {-3, 0, 5});
    Object& right = Box("Right", {3, 0, 5});
    Box("Behind me", {0, 0, -5});
    world.input.Press(Key::Right);
    world.Step();
    EXPECT_EQ(Told(), (Story{"enter Left"}));
    world.input.Release(Key::Right);
    world.Step();
    world.input.Press(Key::Right);
    world.Step();
    EXPECT_EQ(Told(), (Story{"exit Left", "enter Right"}));
    EXPECT_EQ(pointers.Selected(), &right);
    world.Run(1);
    EXPECT_EQ(Told(), Story{}) << "nothing further to the right";

    // At scale 10 around x = 8 the quad covers 3 to 13, while the view ends at 5. Its middle is
    // out of view, so looking at the middle alone would miss it.
    Object& wall = Object::Create("Wall");
    wall.Add<MeshCollider>().mesh = Mesh::Quad();
    wall.Add<Clicks>(story);
    wall.SetLocalScale(10);
    wall.SetPosition({8, 0, 5});
    Strike(Key::Tab);
    EXPECT_EQ(pointers.Selected(), &wall) << "only its edge is in view";
}

} // namespace
} // namespace lumora
