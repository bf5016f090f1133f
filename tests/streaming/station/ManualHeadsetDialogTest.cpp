/*
 * Adds a headset by hand through the dialog: the first text typed goes to the name, a click on the
 * title leaves the dialog open, and Enter without an address shows an error instead of closing it.
 */
#include "streaming/station/ManualHeadsetDialog.h"

#include "ui/InterfaceWorld.h"
#include "ui/dialogs/DialogManager.h"

namespace lumora {
namespace {

using HeadsetDialog = InterfaceWorld;

TEST_F(HeadsetDialog, TakesAHeadsetAndStaysOpenWhenItsGroundIsClicked) {
    DialogManager::Build();
    auto& discovery = Object::Create("Headsets").Add<VelaHeadsetDiscovery>();
    ManualHeadsetDialog::Build(discovery).Show();
    world.Run(0.3);
    const std::string panel = "Dialogs/Panels/ManualHeadset";
    auto type = [&](const char* text) {
        world.input.Type(text);
        world.Step();
    };
    type("Ana");
    Click(At(panel + "/Top/Title"));
    world.Run(0.3);
    ASSERT_TRUE(IsThere(panel));
    Press(Key::Enter);
    EXPECT_EQ(TextAt(panel + "/Error"), "Please enter an IP address");
    world.Step();
    type("10.0.0.7"); // the field that needs it is ready
    Press(Key::Enter);
    world.Run(0.3);
    EXPECT_FALSE(IsThere(panel));
    // No port was typed, so the id carries 3333.
    EXPECT_TRUE(discovery.GetHeadset("manual_10.0.0.7_3333"));
}

} // namespace
} // namespace lumora
