#include "engine/ui/ScrollView.h"
#include "xr/PointingViewer.h"
#include "xr/controllers/ControllerAdjustment.h"
#include "xr/controllers/ControllerModels.h"
#include "xr/controllers/ControllerSimulator.h"
#include "xr/devices/ControllerButtons.h"
#include "xr/diagnostics/PoseDebugLogger.h"
#include "xr/diagnostics/XRLineVisualDebugger.h"

namespace lumora {

namespace {

class Controllers : public testing::Test, protected PointingViewer {
protected:
    Controllers() {
        Controller(Side::Right, 90);
        EnterVR();
    }
    int Count(const std::string& text, const std::string& part) { return int(Split(text, part).size()) - 1; }
    Object& right = *handler->rightController;
};

TEST_F(Controllers, TheModelFollowsTheHeadsetsNameUnlessTheEditionNamesOne) {
    using enum ControllerShape;
    for (auto [name, shape] : {std::pair{"Oculus QUEST 2", Ringed},
                               {"Oculus Quest 1", Plain},
                               {"HTC Vive XR Elite", Ringed},
                               {"WVR", Wand},
                               {"Something new", Plain}})
        EXPECT_EQ(ControllerModels::GetControllerModel(name), shape) << name;

    auto& entry = Customization::Get().brandHandler.brandSettings.emplace_back();
    entry.brandName = XRDeviceBrand::Standalone;
    entry.rightController = Wand;
    std::vector<ControllerShape> built;
    Object::Create("Model", right).Add<ControllerModels>(Side::Right, [&](Object&, Side, auto shape) {
        built.push_back(shape);
    });
    for (FadeState state : {FadeState::Black, FadeState::Visible}) {
        StateManager::fadeState = state;
        device.Step();
    }
    EXPECT_EQ(built, std::vector{Wand});
}

TEST_F(Controllers, TheFirstAdjustmentThatFitsTurnsTheLaser) {
    Target& target = AddTarget(120);
    Object& object = Object::CreateInactive("Adjusted", &right);
    auto& adjustments = object.Add<ControllerAdjustment>().adjustments;
    for (auto [name, turn] : {std::pair{"another", 10}, {"SIMULATED", 30}, {"", 50}}) {
        auto& entry = adjustments.emplace_back();
        entry.controllerName = name;
        entry.rotationOffset.y = float(turn);
        entry.useAsRayOrigin = true;
    }
    object.SetActive(true);
    device.Run(0.1);
    EXPECT_EQ(target.pointersOn, 1);
    EXPECT_NEAR(EulerAngles(object.Rotation()).y, 120, 0.01f);
}

TEST_F(Controllers, ADeadLaserComesBackAndIsReportedOnceInTenSeconds) {
    for (auto [pause, reports] : {std::pair{0.1, 1}, {10.0, 1}, {0.1, 2}}) {
        right.Get<LineRenderer>()->SetEnabled(false);
        device.Run(pause);
        EXPECT_TRUE(right.Get<LineRenderer>()->Enabled());
        EXPECT_EQ(Count(device.LogText(), "Recovered dead laser"), reports);
    }
    EXPECT_TRUE(device.Logged("Recovered dead laser on RightController: ray=true line=false"));
}

TEST_F(Controllers, DiagnosticsTellWhatChangesAndNothingElse) {
    LumoraConfig::Get().enableDiagnostics = true;
    right.Add<PoseDebugLogger>().rightControllerTransform = right;
    auto& debugger = right.Add<XRLineVisualDebugger>();
    AddTarget(0);
    for (float heading : {0, 90}) {
        Controller(Side::Right, heading);
        device.Run(1);
    }
    std::string written = ReadFile(debugger.LogFilePath()).value();
    EXPECT_EQ(Count(written, "HIT OBJECT CHANGED"), 2) << written;
    EXPECT_EQ(Count(written, "'Target0' -> ''"), 1);
    EXPECT_EQ(Count(device.LogText(), "R  action:"), 4);
    EXPECT_TRUE(device.Logged("aimEul=(0.0, 90.0, 0.0)  ts=3"));

    debugger.maxFileSizeMB = 0;
    debugger.LogCurrentState();
    EXPECT_TRUE(ReadFile(debugger.LogFilePath())->starts_with("\n=== MANUAL STATE DUMP"));
    Controller(Side::Right).aim.reset();
    device.Run(0.1);
    EXPECT_EQ(Count(device.LogText(), "PoseDivergence] Right ENTERED"), 1);
}

TEST_F(Controllers, TheHeadsetsButtonAndTheBlankStandInForThem) {
    int emptyClicks = 0;
    ControllerButtons::emptyButtonPress.Add(right, [&] { emptyClicks++; });
    Tap(script->next.button);
    EXPECT_EQ(emptyClicks, 1);
    Target& target = AddTarget(0);
    Tap(script->next.button);
    EXPECT_EQ(emptyClicks, 1);

    handler->GetObject().Add<ControllerSimulator>();
    UseGaze();
    device.Run(0.1);
    for (int clicks : {1, 2}) {
        Hit(Key::Space);
        EXPECT_EQ(target.clicks, clicks);
    }
    StateManager::appState = AppState::Menu;
    device.Run(3);
    EXPECT_EQ(target.clicks, 2) << "a look that began in another view clicks nothing";
}

TEST_F(Controllers, TheStickScrollsWhatTheLaserIsOn) {
    Rectangle& panel = Canvas::CreateInWorld("Panel", {100, 100}, 0.01f);
    panel.GetObject().SetPosition({0, 0, 2});
    panel.GetObject().Add<Plate>();
    auto& view = panel.GetObject().Add<ScrollView>();
    view.SetContent(Rectangle::Create("Text", panel, {100, 300}));
    view.SetNormalised({0, 1});
    for (auto [heading, place] : {std::pair{90.0f, 1.0f}, {0.0f, 0.0f}}) {
        Controller(Side::Right, heading).stick = {0, -1};
        device.Run(1);
        EXPECT_NEAR(view.Normalised().y, place, 0.001f);
    }
}

} // namespace

} // namespace lumora
