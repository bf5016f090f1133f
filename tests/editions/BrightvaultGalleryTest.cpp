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

} // namespace
} // namespace lumora
