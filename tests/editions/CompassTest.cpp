#include "editions/extras/CompassController.h"
#include "editions/extras/CompassNeedlePhysics.h"
#include "xr/PointingViewer.h"
#include "xr/controllers/ControllerModels.h"

namespace lumora {
namespace {

struct CompassTest : testing::Test, PointingViewer {
    Object& hand = Object::Create("Hand");
    CompassController& controller = hand.Add<CompassController>();
    Object& compass = *hand.Child("Compass");
};

TEST_F(CompassTest, ItLiesInTheFreeHandWhileThereAreTwo) {
    Object& model = Object::Create("Model", *handler->leftController);
    handler->RegisterControllerModel(model);
    EnterVR();
    Controller(Side::Right);
    device.Run(1);
    EXPECT_FALSE(compass.Active());
    Controller(Side::Left).aim->position = {-0.2f, 1, 0.3f};
    handler->SetPrimary(PrimarySide::Right, "test");
    device.Run(1);
    ASSERT_TRUE(compass.Active());
    EXPECT_LT(glm::distance(compass.Position(), handler->leftController->ToWorld({0, 0.05f, 0.1f})), 0.01f);
    EXPECT_FALSE(model.Active());
    script->next.controllers.left.reset();
    device.Run(0.1);
    EXPECT_FALSE(compass.Active());
    Controller(Side::Left);
    device.Run(1);
    EXPECT_TRUE(compass.Active());
    hand.SetActive(false);
    device.Run(0.1);
    EXPECT_TRUE(model.Active());
}

TEST_F(CompassTest, TheNeedleSwingsToTheNodesNorth) {
    controller.SetEnabled(false);
    compass.SetActive(true);
    compass.SetRotation(Euler(0, -70, 0));
    NodeState::SetNorth(100);
    device.Run(0.1);
    Object& needle = *compass.Child("Needle");
    EXPECT_LT(glm::dot(needle.Forward(), Euler(0, 100, 0) * glm::vec3(0, 0, 1)), 0.5f) << "it takes its time";
    device.Run(10);
    EXPECT_GT(glm::dot(needle.Forward(), Euler(0, 100, 0) * glm::vec3(0, 0, 1)), 0.999f);
    compass.SetRotation(Euler(-90, 0, 0));
    device.Run(5);
    EXPECT_NEAR(WrapSigned(EulerAngles(needle.LocalRotation()).x), -12, 0.5f) << "it lies on the glass";

    auto* physics = needle.Get<CompassNeedlePhysics>();
    physics->yawInertia = physics->pitchInertia = 0;
    physics->magneticStrength = 1e30f;
    device.Run(1);
    EXPECT_NEAR(glm::length(needle.Forward()), 1, 0.01f) << "bad values don't lose it";
}

} // namespace
} // namespace lumora
