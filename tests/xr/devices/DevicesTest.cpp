/*
 * Runs the set-up of devices, the choice of a serial number and the switch to VR against a
 * recorder that plays both the device services and the headset. Calls made by the code under test
 * become lines of text in the order in which they arrive, and a test compares them with the list
 * it expects. Reading the lines empties the record, so a comparison covers what happened since the
 * last reading. The brand must be set before the set-up is built, and time must pass before its
 * results can be checked.
 */
#include "engine/xr/DeviceServices.h"
#include "foundation/ports/AppInfo.h"
#include "xr/PointingViewer.h"
#include "xr/devices/BrandSetup.h"
#include "xr/devices/ControllerButtons.h"
#include "xr/devices/DeviceSerial.h"
#include "xr/devices/HeadsetEvents.h"
#include "xr/devices/PicoDeviceManager.h"
#include "xr/pointing/GazeControl.h"

namespace lumora {

namespace {

using Lines = std::vector<std::string>;

/// A device that records the calls that it gets.
struct Recorder : DeviceServices, ScriptedHeadset {
    // The giver is kept so that the test decides when the service answers, or lets it stay silent.
    Pending<bool> Bind() override {
        auto [pending, giver] = Pending<bool>::Create();
        binding = giver;
        return pending;
    }
    bool ResetKeys() override { return Note("reset"); }
    bool DisableHomeKey(Click click) override {
        // One key that fails in the middle of the sequence shows whether the steps after it still
        // run.
        if (click == Click::Double) throw std::runtime_error("no such key");
        return Note("home");
    }
    bool DisableVolumeKeys() override { return Note("volume keys"); }
    void SetVolume(float volume) override { Note(fmt::format("volume {}", volume)); }
    void SetScreenOffDelay(int seconds) override { Note(fmt::format("screen {}", seconds)); }
    void SetSleepDelay(int seconds) override { Note(fmt::format("sleep {}", seconds)); }
    void HoldWakeLock(bool held) override { Note(fmt::format("awake {}", held)); }
    std::string EquipmentSerial() override { return "EQ-0123456789-0123"; }
    std::optional<glm::quat> Attitude() override { return attitude; }

    bool SetRefreshRate(float rate) override { return Note(fmt::format("rate {}", rate)); }
    void SetRenderScale(float scale) override { Note(fmt::format("scale {}", scale)); }
    // Note returns true, so this reports a refusal, which makes the caller ask again.
    bool UseFoveation() override { return !Note("foveation"); }

    // The comma operator adds the line first and then yields true, so that calls with a result can
    // record and succeed in one expression.
    bool Note(std::string what) { return told.push_back(std::move(what)), true; }
    Lines Told() { return std::exchange(told, {}); }
    Lines told;
    Pending<bool>::Giver binding;
    std::optional<glm::quat> attitude;
};

class Devices : public testing::Test, protected Viewer {
protected:
    // One object serves as headset script and as device services, so both kinds of calls land in
    // the same list in their true order.
    Devices() : Viewer(std::make_shared<Recorder>()) { DeviceServices::Use(recorder); }
    ~Devices() override {
        DeviceServices::Use(nullptr);
        AppInfo::userDeviceModel.clear();
    }
    // Whatever is built reads the brand, so it is set first; the step at the end lets the new
    // objects begin.
    void MakeFor(XRDeviceBrand brand) {
        LumoraConfig::Get().buildForBrand = brand;
        DeviceSerial::Begin();
        BrandSetup::Build();
        device.Step();
    }
    void Toggle() {
        XRManager::The().ToggleVR();
        device.Run(0.3);
    }
    // This runs after the Viewer base has received the Recorder and before the constructor's body
    // uses it. The static cast is right only because that base was given a Recorder.
    std::shared_ptr<Recorder> recorder = std::static_pointer_cast<Recorder>(script);
};

TEST_F(Devices, KeysFollowThePreferencesThoughOneStepFails) {
    MakeFor(XRDeviceBrand::Pico);
    EXPECT_FALSE(AppInfo::userDeviceSerialDetermined);
    recorder->binding.Give(true);
    device.Run(1.1);
    EXPECT_TRUE(PicoDeviceManager::bindSuccess);
    EXPECT_EQ(AppInfo::userDeviceSerial, "EQ-0123456789-0123");
    // These calls come from the binding itself. Reading them here keeps them out of the next
    // comparison.
    EXPECT_EQ(recorder->Told(), (Lines{"screen 30", "reset"}));

    preferences.globalVolume.SetForThisRun(0.5f);
    for (auto* each : {&preferences.disableHomeButton, &preferences.disableHomeDoubleClick}) each->SetForThisRun(true);
    recorder->Told();
    preferences.disableVolumeButton.SetForThisRun(true);
    // One changed preference applies the whole set again. The double click throws and so leaves no
    // line, but the volume and its keys still follow.
    EXPECT_EQ(recorder->Told(), (Lines{"reset", "home", "volume 0.5", "volume keys"}));
    EXPECT_TRUE(device.Logged("no such key"));

    PicoDeviceManager::GetWakeLock();
    PicoDeviceManager::ReleaseWakeLock();
    PicoDeviceManager::The().Destroy();
    device.Step();
    // Taking the lock gives the first three lines, releasing it the next three, and destroying the
    // manager resets the keys.
    EXPECT_EQ(recorder->Told(),
              (Lines{"awake true", "sleep 1800", "screen 60", "awake false", "sleep 60", "screen 60", "reset"}));
    EXPECT_FALSE(PicoDeviceManager::bindSuccess);
}

TEST_F(Devices, ScreensAreSetUpAtEachEntry) {
    AppInfo::userDeviceModel = "Pico Neo 3";
    auto& entry = Customization::Get().brandHandler.brandSettings.emplace_back();
    entry.brandName = XRDeviceBrand::Pico;
    entry.frameRate = 90;
    MakeFor(XRDeviceBrand::Pico);
    // The binding is never answered here, so the wait for the serial number has to end by itself.
    device.Run(5);
    EXPECT_TRUE(AppInfo::userDeviceSerialDetermined) << "a service that never answers holds nothing up";
    for (int entries = 0; entries < 2; entries++) {
        recorder->Told();
        Toggle();
        device.Run(10);
        // The rate is 72 although the brand's entry asks for 90. Foveation is refused each time,
        // so it is asked for four times within the ten seconds, while rate and scale are set once.
        EXPECT_EQ(recorder->Told(),
                  (Lines{"rate 72", "foveation", "scale 1.5", "foveation", "foveation", "foveation"}));
        Toggle();
    }
    for (auto [model, rate] : {std::pair{"PICO 4", 90}, {"pico a7h10", 72}, {"Neo", 0}}) {
        AppInfo::userDeviceModel = model;
        EXPECT_EQ(PicoDeviceManager::GetTargetRefreshRate(), rate) << model;
    }
}

TEST(DeviceSerial, OneThatSaysNothingGivesWayToTheId) {
    const char* id = "0123456789abcdef";
    // An empty, unknown or seven-character serial gives way to the id, cut from 16 to 14
    // characters. If the id says nothing either, the serial stays. A serial with PA in front keeps
    // its 16 characters, while the one with XY is cut to 14.
    for (auto [serial, deviceId, wanted] : {std::tuple{"", id, "0123456789abcd"},
                                            {"Unknown-device", id, "0123456789abcd"},
                                            {"1234567", id, "0123456789abcd"},
                                            {"unknown", "n/a", "unknown"},
                                            {"PA34567890123456", id, "PA34567890123456"},
                                            {"XY34567890123456", id, "XY345678901234"}})
        EXPECT_EQ(DeviceSerial::Choose(serial, deviceId), wanted);
}

TEST_F(Devices, APhoneShowsBothEyesAndIsLeftByItsCorner) {
    Customization::Get().appSettings.cardboardPortrait = true;
    recorder->broken = true;
    recorder->attitude = Euler(0, 100, 0);
    MakeFor(XRDeviceBrand::Cardboard);
    Toggle();
    ASSERT_TRUE(XRManager::vrActive && rig.left->Enabled() && rig.right->Enabled());
    // The display is 800 pixels wide, so the halves have their middles at 200 and 600. A point far
    // ahead must appear in the middle of both.
    EXPECT_NEAR(rig.left->WorldToScreen({0, 0, 900}).x, 200, 0.1f);
    EXPECT_NEAR(rig.right->WorldToScreen({0, 0, 900}).x, 600, 0.1f);
    recorder->attitude = Euler(-10, 130, 0);
    device.Step();
    // Heading counts from where the phone pointed at the start: 130 - 100 = 30 degrees. The pitch
    // of -10 is taken as it is.
    EXPECT_GT(glm::dot(rig.head->Forward(), Euler(-10, 30, 0) * glm::vec3(0, 0, 1)), 0.9999f);

    recorder->cutoutHeight = 30;
    // With a cutout of 30, the edge of the corner lies between 161 and 163 pixels. The touch
    // outside comes first, since the one inside ends VR.
    for (auto [x, leaves] : {std::pair{163, false}, {161, true}}) {
        device.input.TouchDown(0, {x, 470});
        device.Step();
        device.input.TouchUp(0);
        device.Run(0.3);
        EXPECT_EQ(XRManager::vrActive, !leaves);
    }
    // Outside VR this edition stands upright; entering again turns the display back to its wide
    // shape.
    EXPECT_EQ(Display::Size(), glm::ivec2(600, 800));
    Toggle();
    EXPECT_EQ(Display::Size(), glm::ivec2(800, 600));
}

TEST_F(Devices, AScreenCameraDrawsOnlyWhileNobodyWearsTheHeadset) {
    Object& camera = Object::Create("ScreenCamera");
    Object::Create("Buttons").Add<ControllerButtons>();
    Object::Create("Events").Add<HeadsetEvents>().screenCamera = camera;
    Toggle();
    // Wearing it a second time shows that the camera is also switched off again, not just on.
    for (bool worn : {true, false, true}) {
        recorder->next.worn = worn;
        device.Run(0.1);
        EXPECT_EQ(camera.Active(), !worn);
    }
}

TEST_F(Devices, WhoAsksForAHeadsetThatIsNotThereStaysOnHisScreen) {
    recorder->broken = true;
    Toggle();
    // A failed start must leave neither an active view nor a start that still counts as in
    // progress.
    EXPECT_FALSE(XRManager::vrActive || XRManager::The().InitInProgress());
}

} // namespace

} // namespace lumora
