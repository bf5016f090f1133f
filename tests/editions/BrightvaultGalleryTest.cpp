#include "editions/brightvault/BrightvaultGallery.h"

#include "foundation/preferences/Consent.h"
#include "services/server/PrivacyManager.h"
#include "ui/InterfaceWorld.h"
#include "ui/dialogs/DialogManager.h"

namespace lumora {
namespace {

using BrightvaultGalleryTest = InterfaceWorld;

TEST_F(BrightvaultGalleryTest, NobodySignsInBeforeTheyHaveAgreed) {
    auto& policy = Customization::Get().privacySettings;
    policy.usePrivacyConsent = policy.requireDataStorageConsent = true;
    StateManager::appState = AppState::Menu;
    DialogManager::Build();
    PrivacyManager::Build();
    Object::Create("Brightvault").Add<BrightvaultGallery>();
    SplashController::onSplashScreenFinished();
    world.Run(1);
    EXPECT_TRUE(DialogManager::IsDialogOpen("Privacy") && !DialogManager::IsDialogOpen("Login"));
    for (auto* button : {"Switch", "Accept"}) Work(*DialogManager::GetDialog("Privacy")->GetObject().FindBelow(button));
    world.Run(1);
    EXPECT_TRUE(DialogManager::IsDialogOpen("Login"));
}

TEST_F(BrightvaultGalleryTest, AScenarioThatComesLaterIsThereWhenItsUserLooksAgain) {
    // The hash of "wheel".
    Customization::Get().appSettings.accounts =
        "anna:$6$tidewater$F4YeVQYa9UIOF2p6V469orsiciQvJ6E6aQ5DMAdMU028cqdhq8jRv45XybwR4jzG8AmECoCU0AlDIpgNJ7efo0";
    StorageManager::preferredStoragePath = (world.folder / "Scenarios/").string();
    auto add = [](const char* name) { WriteFile(Path(StorageManager::preferredStoragePath) / name / "pano.xml", ""); };
    auto listed = [] {
        std::string names;
        for (auto* row : DialogManager::GetDialog("Scenario")->GetObject().GetAllBelow<VRToggle>())
            names += row->toggleName + "|";
        return names;
    };
    StateManager::appState = AppState::Menu;
    DialogManager::Build();
    auto& gallery = Object::Create("Brightvault").Add<BrightvaultGallery>();
    add("Room 10");
    gallery.ShowLogin();
    Object& login = DialogManager::GetDialog("Login")->GetObject();
    login.FindBelow("Name")->Get<VRInputField>()->SetText("anna");
    login.FindBelow("Password")->Get<VRInputField>()->SetText("wheel");
    gallery.DoLogin();
    ASSERT_TRUE(world.StepUntil([&] { return listed() == "Room 10|"; }));
    Work(*DialogManager::GetDialog("Scenario")->GetObject().FindBelow("Room 10"));
    add("Room 2");
    gallery.OnFocus(true);
    EXPECT_TRUE(world.StepUntil([&] { return listed() == "Room 2|Room 10|"; }));
    EXPECT_TRUE(DialogManager::GetDialog("Scenario")->GetObject().FindBelow("Room 10")->Get<VRToggle>()->IsOn());
    DialogManager::CloseDialogs(); // as a public screen does when nobody is there
    EventManager::onMenuShown();
    EXPECT_TRUE(DialogManager::IsDialogOpen("Scenario"));
    StorageManager::preferredStoragePath.clear();
}

} // namespace
} // namespace lumora
