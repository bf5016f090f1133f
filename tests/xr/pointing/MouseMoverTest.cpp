/*
 * Drags a model with simulated mouse input, one step after each change, and checks where it ends
 * up on the screen.
 */
#include "xr/pointing/MouseMover.h"
#include "engine/graphics/Collider.h"
#include "xr/Viewer.h"

namespace lumora {
namespace {

TEST(MouseMover, AModelFollowsTheMouseAtItsDistance) {
    Viewer viewer;
    Object& model = Object::Create("Model");
    model.SetPosition({0, 0, 4});
    model.Add<BoxCollider>();
    model.Add<MouseMover>();
    viewer.device.input.MoveMouse({420, 300});
    viewer.device.Step();
    viewer.device.input.Press();
    viewer.device.Step();
    viewer.device.input.MoveMouse({520, 400});
    viewer.device.Step();
    // The press takes the model 20 pixels right of its middle at (400, 300). That offset stays, so
    // the mouse at (520, 400) puts it at (500, 400), still 4 deep.
    glm::vec3 seen = viewer.rig.centre->WorldToScreen(model.Position());
    EXPECT_LT(glm::distance(seen, glm::vec3(500, 400, 4)), 0.01f);
    viewer.device.input.Release();
    viewer.device.Step();
    viewer.device.input.MoveMouse({100, 100});
    viewer.device.Run(1);
    EXPECT_EQ(viewer.rig.centre->WorldToScreen(model.Position()), seen) << "neither it nor the view has moved";
}

} // namespace
} // namespace lumora
