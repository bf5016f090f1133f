#include "media/models/FloorManager.h"
#include "media/models/ModelWorld.h"
#include "media/models/ResetObject.h"

namespace lumora {
namespace {

struct ModelHandlingTest : ModelWorld {
    Object& Stand(const std::string& options) {
        Add("cube.obj", R"("distance":3,)" + options);
        return *Load().back();
    }
    /// Carries a model, throws it and waits. `point` aims the pointer this many degrees to the right, pressed or not.
    void CarryAndThrow(const std::function<void(float, bool)>& point) {
        Object& model = Stand(R"("gravity":true,"grabscale":0.5,"resettimer":4,"floor":-2)");
        glm::quat view = rig.head->Rotation();
        for (bool pressed : {false, true}) point(0, pressed), device.Run(0.1);
        EXPECT_EQ(model.LocalScale().x, 0.5f);
        point(-20, true);
        device.Run(6);
        EXPECT_NEAR(glm::degrees(std::atan2(model.Position().x, model.Position().z)), -20, 4) << "held, it stays";
        EXPECT_NEAR(model.Position().y, 0, 0.05);

        for (float heading = -20; heading < 0; heading += 1.5f) point(heading, true), device.Step();
        point(0, false);
        device.Run(3.5);
        EXPECT_GT(model.Position().x, 1.5) << "it flies on";
        EXPECT_NEAR(model.Position().y, -1.5, 0.1) << "and lies on its floor";
        EXPECT_EQ(model.LocalScale().x, 1);
        auto isHome = [&] { return glm::distance(model.Position(), glm::vec3(0, 0, 3)) < 0.01f; };
        EXPECT_TRUE(device.StepUntil(isHome, 1));
        device.Run(2);
        EXPECT_TRUE(isHome()) << "it floats there, as before";
        EXPECT_EQ(rig.head->Rotation(), view);
    }
    static glm::vec2 PixelAt(float heading) { return Camera::Main()->WorldToScreen(PanTiltPoint(-heading, 0, 3)); }
    void Mouse(float heading, bool pressed) {
        device.input.MoveMouse(PixelAt(heading));
        if (std::exchange(wasPressed, pressed) != pressed)
            pressed ? device.input.Press(MouseButton::Left) : device.input.Release(MouseButton::Left);
    }
    bool wasPressed = false;
};

TEST_F(ModelHandlingTest, TheMouseThrowsIt) {
    CarryAndThrow([this](float heading, bool pressed) { Mouse(heading, pressed); });
}

TEST_F(ModelHandlingTest, AFingerThrowsIt) {
    CarryAndThrow([this](float heading, bool pressed) {
        if (pressed)
            wasPressed ? device.input.TouchMove(0, PixelAt(heading)) : device.input.TouchDown(0, PixelAt(heading));
        if (std::exchange(wasPressed, pressed) && !pressed) device.input.TouchUp(0);
    });
}

TEST_F(ModelHandlingTest, ALaserThrowsIt) {
    Controller(Side::Right);
    EnterVR();
    CarryAndThrow([this](float heading, bool pressed) { Controller(Side::Right, heading).trigger = pressed; });
}

TEST_F(ModelHandlingTest, ArrowKeysMoveWhatIsHeldAndNotTheView) {
    Object& model = Stand(R"("resettimer":-1)");
    Mouse(0, true);
    device.Step();
    for (Key key : {Key::Up, Key::Right}) {
        device.input.Press(key);
        device.Run(0.5);
        device.input.Release(key);
    }
    device.Run(1);
    Mouse(0, false);
    device.Run(10);
    EXPECT_NEAR(model.Position().z, 6, 0.2);
    EXPECT_NEAR(EulerAngles(model.Rotation()).y, 210, 2);
    EXPECT_NEAR(rig.head->Forward().z, 1, 1e-5);
}

TEST_F(ModelHandlingTest, OptionsSayWhatSpinsFallsAndCanBeTaken) {
    Add("cube.obj", R"("distance":3,"spinZ":90,"grabbable":false)");
    Add("cube.obj", R"("distance":3,"spinZ":90,"initialgravity":true,"isstatic":true,"floor":9)", 90);
    Add("cube.obj", R"("distance":3,"initialgravity":true,"collide":false)", 180);
    auto models = Load();
    float before = EulerAngles(models[0]->Rotation()).y;
    Mouse(0, true);
    device.Run(1);
    EXPECT_NEAR(WrapSigned(EulerAngles(models[0]->Rotation()).y - before), 90, 4);
    EXPECT_NEAR(models[1]->Forward().x, 1, 1e-5);
    EXPECT_EQ(models[1]->Position().y, 0);
    device.Run(2);
    EXPECT_NEAR(models[2]->Position().y, -1, 0.05) << "the node's floor lies at -1.5";
}

TEST_F(ModelHandlingTest, OneThatWasPushedGoesHomeOnlyFromFarAway) {
    Object& model = Stand(R"("resettimer":2,"resetdistance":1)");
    model.SetPosition({0.9f, 0, 3});
    device.Run(5);
    EXPECT_NEAR(model.Position().x, 0.9, 0.001);
    model.SetPosition({1.1f, 0, 3});
    device.Run(1.8);
    EXPECT_NEAR(model.Position().x, 1.1, 0.001);
    device.Run(0.4);
    EXPECT_NEAR(model.Position().x, 0, 0.001);
}

TEST_F(ModelHandlingTest, AModelsOwnFloorHoldsNoOther) {
    for (float pan : {0, 90}) Add("cube.obj", R"("distance":3,"offsetZ":5,"resettimer":-1)", pan);
    auto models = Load();
    FloorManager::The().CreateFloor(*models[0]->Parent(), 2);
    for (Object* model : models) model->Get<RigidBody>()->useGravity = true;
    device.Run(4);
    EXPECT_NEAR(models[0]->Position().y, 2.5, 0.05);
    EXPECT_NEAR(models[1]->Position().y, -1, 0.05);
}

TEST_F(ModelHandlingTest, APlacedThingIsCarriedAndGoesHome) {
    Object& thing = AddTarget().GetObject();
    thing.Add<ResetObject>().resetDelayTime = 1;
    for (auto [heading, pressed] : {std::pair(0, false), {0, true}, {20, true}, {20, false}})
        Mouse(float(heading), pressed), device.Run(0.7);
    EXPECT_GT(thing.Position().x, 1);
    device.Run(0.5);
    EXPECT_NEAR(thing.Position().x, 0, 0.001);
}

} // namespace
} // namespace lumora
