#include "ui/switches/VisibleCondition.h"

#include "engine/base/Texts.h"
#include "engine/scene/World.h"
#include "foundation/edition/Customization.h"
#include "foundation/ports/AppInfo.h"
#include "foundation/ports/StartupFlags.h"
#include "foundation/ports/StateManager.h"
#include "state/tour/TourLists.h"
#include "xr/devices/XRManager.h"

namespace lumora {

void VisibleCondition::Awake() {
    SplashController::onSplashScreenFinished.Add(*this, [this] { Check(); });
    // Its own object takes no steps while it is hidden.
    eachFrame = World::Get().At(Stage::Update, [this] {
        if (checkOnUpdate && Enabled() && (GetObject().ActiveInScene() || hidesItself)) Check();
    });
}

void VisibleCondition::Check() {
    bool suits = SuitsEdition() && SuitsMoment();
    Object& target = targetObject ? *targetObject : GetObject();
    hidesItself = !suits && &target == &GetObject();
    target.SetActive(suits);
}

bool VisibleCondition::SuitsEdition() const {
    const AppSettings& edition = Customization::Get().appSettings;
    const LumoraConfig& config = LumoraConfig::Get();
    auto within = [](auto limit, auto own) { return limit == decltype(limit)::All || limit == own; };
    if (Lower(AppInfo::appName).find(Lower(mustMatchAppName)) == std::string::npos) return false;
    if (hideForStorageOnly && edition.storageOnly) return false;
    if (edition.brandedVersion ? showInUnbrandedOnly : showInBrandedOnly) return false;
    return within(limitToBuildTarget, config.buildTarget) && within(limitToBrand, config.buildForBrand) &&
           within(limitToDevice, config.buildForDevice) && within(limitToViewerMode, config.viewerMode);
}

bool VisibleCondition::SuitsMoment() const {
    if (dontShowDuringSettings && TourLists::currentMenu == "Settings") return false;
    if (!showDuringSplash && !SplashController::splashFinished) return false;
    if (XRManager::vrActive ? showInNonVROnly || showOnScreenOnly : showInVROnly) return false;
    return !(StateManager::IsMenu() ? showInTourOnly : showInMenuOnly);
}

} // namespace lumora
