#pragma once

#include "foundation/edition/Customization.h"
#include "foundation/ports/AppInfo.h"
#include "foundation/preferences/Preference.h"

#include <array>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

namespace lumora {

/// Everything that users, editions and tours can choose. One line declares a preference, and whoever reads, sets,
/// follows or shows it uses that line: `preferences.gazeTimer.Get()`. The line's name is the stored one without the
/// letter of its type. Main thread only.
struct Preferences {
    // Server, login and consent.
    Preference<std::string> serverJSON{"sServerJSON"};
    Preference<std::string> loginUsername{"sLoginUsername"};
    Preference<std::string> loginPassword{"sLoginPassword"};
    /// Whether the user has logged in, and not the program by itself.
    Preference<bool> loginFromUser{"bLoginFromUser"};
    Preference<bool> lastUserLoginSucces{"bLastUserLoginSucces"};
    /// A script that opens a node without saying where to look keeps the view straight on.
    TourPreference<bool> scriptGotoForward{"bScriptGotoForward"};
    Preference<bool> consentDataStorage{"bConsentDataStorage"};
    /// The choice in the privacy dialog until the user confirms it.
    Preference<bool> consentDataStorageTemp{"bConsentDataStorageTemp"};
    Preference<bool> consentAnonymousTracking{
        "bConsentAnonymousTracking", [](auto&) { return Customization::Get().privacySettings.allowAnonymousTracking; }};
    Preference<bool> consentErrorLogging{"bConsentErrorLogging",
                                         [](auto&) { return Customization::Get().privacySettings.allowErrorLogging; }};
    Preference<bool> consentUsageLogging{
        "bConsentUsageLogging", [](auto&) { return Customization::Get().privacySettings.allowRegularLogging; }};
    /// The three kinds of reports.
    std::array<Preference<bool>*, 3> Reports() {
        return {&consentAnonymousTracking, &consentErrorLogging, &consentUsageLogging};
    }

    // Menu and gallery.
    Preference<std::string> startMenu{"sStartMenu", "Featured"};
    /// In a tour, back opens the tour's menu before the main menu.
    Preference<bool> backButtonTourMenu{"bBackButtonTourMenu"};
    Preference<bool> allowGridGallery{"bAllowGridGallery", &AppSettings::allowGridGallery};
    Preference<bool> useGridGallery{"bUseGridGallery", &AppSettings::useGridGallery};
    /// The main menu.
    Preference<bool> enableGallery{"bEnableGallery", &AppSettings::menuEnabled};
    /// The menu of a tour, for all tours.
    Preference<bool> enablePopupMenu{"bEnablePopupMenu", &AppSettings::popupMenuEnabled};
    /// The menu of a tour, for this tour.
    TourPreference<bool> popupMenu{"bPopupMenu", true};
    /// Pictures of a node go to the screen one after another.
    TourPreference<bool> nodeImageQueue{"bNodeImageQueue", true};

    // Features, menu buttons and autostart.
    Preference<bool> allowHeatmaps{"bAllowHeatmaps", &AppSettings::allowHeatmaps};
    Preference<bool> useHeatmaps{"bUseHeatmaps"};
    Preference<bool> debugLogging{"bDebugLogging"};
    Preference<bool> useMagnifier{"bUseMagnifier", true};
    Preference<bool> hideSettings{"bHideSettings"};
    /// The main menu has only favourites.
    Preference<bool> showFavOnly{"bShowFavOnly"};
    Preference<bool> hideMenuButtons{"bHideMenuButtons"};
    Preference<bool> autoStartTour{"bAutoStartTour",
                                   [](auto& edition) { return edition.autoStart || edition.startWithSampleTour; }};
    Preference<std::string> autoStartAddress{
        "sAutoStartAddress", [](auto& edition) { return Preferences::GetAutoStartAddress(edition.autoStartAddress); }};
    Preference<std::string> featuredToursUrl{"sFeaturedToursUrl", &AppSettings::serverFeaturedUrl};
    /// The last list of featured tours that came, shown when none comes.
    Preference<std::string> featuredToursFallbackString{"sFeaturedToursFallbackString",
                                                        &AppSettings::serverFeaturedFallbackString};
    Preference<std::string> handedness{"sHandedness", "Right"};
    /// Metres from the eyes, where models stand.
    TourPreference<float> floorHeight{"fFloorHeight", -1.5f};
    Preference<bool> disableHomeButton{"bDisableHomeButton"};
    Preference<bool> disableHomeDoubleClick{"bDisableHomeDoubleClick"};
    Preference<bool> disableVolumeButton{"bDisableVolumeButton"};

    // Hotspots and panorama display.
    TourPreference<bool> hotspotsMarkVisitedPanoramas{"bHotspotsMarkVisitedPanoramas"};
    TourPreference<bool> hotspotsAddMenuHotspot{"bHotspotsAddMenuHotspot"};
    TourPreference<bool> hotspots3dArrows{"bHotspots3dArrows"};
    TourPreference<bool> hotspots3dArrowsHorizontal{"bHotspots3dArrowsHorizontal"};
    TourPreference<bool> showCompass{"bShowCompass"};
    TourPreference<float> hotspotDistance{"fHotspotDistance", &AppSettings::hotspotTargetDistance};
    /// 1: pictures in place of hotspots stand in the scene; 0: they face the viewer; -1: as each one says.
    TourPreference<int> customImage3D{"iCustomImage3D", -1};
    TourPreference<bool> customImage3DRecalc{"bCustomImage3DRecalc"};
    /// 1: they pulse; 0: none does; -1: as their names say.
    TourPreference<int> customImageAnim{"iCustomImageAnim", -1};
    /// 0: they roll with the head.
    TourPreference<int> customImageLockZ{"iCustomImageLockZ", 1};
    /// Pixels for each degree.
    TourPreference<float> customImageScale{"fCustomImageScale", 12.5f};
    /// 0 to 4 is a kind of picture; any other text is an address, in which $(y) stands for the node.
    TourPreference<std::string> nodePreviews{"sNodePreviews", "1"};
    Preference<std::string> nodeThumbnails{"sNodeThumbnails", "skin/ht_preview_nodeimage_$(y).jpg"};
    Preference<float> polyHotspotDistance{"fPolyHotspotDistance", &AppSettings::polyHotspotTargetDistance};
    TourPreference<bool> alwaysShowTitles{"bAlwaysShowTitles"};
    TourPreference<bool> alwaysHideTitles{"bAlwaysHideTitles"};
    /// Degrees of tilt above which hotspots count as steep.
    Preference<float> hotspotAngleCorrectionThreshold{"fHotspotAngleCorrectionThreshold", 60};

    // Input.
    Preference<bool> allowDualControllers{"bAllowDualControllers", &AppSettings::allowDualControllers};
    Preference<bool> useDualControllers{"bUseDualControllers"};
    Preference<bool> allowHands{"bAllowHands", &AppSettings::allowHands};
    Preference<bool> useHands{"bUseHands", true};
    Preference<bool> gazeMode{"bGazeMode"};
    /// The gaze mode was chosen for the next runs too. Otherwise a desktop begins without it.
    Preference<bool> keepGazeMode{"bKeepGazeMode"};
    /// Seconds until a look becomes a click.
    Preference<float> gazeTimer{"fGazeTimer", 2};
    /// Metres to the reticle in the air.
    TourPreference<float> gazeDistance{"fGazeDistance", 10, {0.5f, 10}};
    Preference<bool> swipeEnabled{"bSwipeEnabled", true};
    /// Seconds that a turn by a swipe takes.
    Preference<float> swipeTime{"fSwipeTime"};
    /// Degrees that a swipe turns the view.
    Preference<float> swipeAngle{"fSwipeAngle", 30};
    Preference<float> skinScale{"fSkinScale", &AppSettings::skinScale};
    Preference<bool> reverseMouseDrag{"bReverseMouseDrag"};

    // Effects, tilt and audio.
    TourPreference<bool> effectSnow{"bEffectSnow"};
    TourPreference<bool> effectRain{"bEffectRain"};
    TourPreference<bool> effectLeaves{"bEffectLeaves"};
    TourPreference<bool> effectButterflies{"bEffectButterflies"};
    TourPreference<bool> effectConfetti{"bEffectConfetti"};
    Preference<bool> allowTilt{"bAllowTilt", &AppSettings::allowTilt};
    Preference<bool> useTilt{"bUseTilt", &AppSettings::useTilt};
    Preference<float> globalVolume{"fGlobalVolume", 1, {0, 1}};
    TourPreference<bool> hideAudio{"bHideAudio"};
    TourPreference<std::string> audioMode{"sAudioMode", "STEREO"};
    Preference<int> audioDSPBufferSize{"iAudioDSPBufferSize"};

    // Media.
    TourPreference<bool> forceWebpagesHorizontal{"bForceWebpagesHorizontal", true};
    TourPreference<bool> forceImagesHorizontal{"bForceImagesHorizontal", true};
    TourPreference<bool> forcePdfsHorizontal{"bForcePdfsHorizontal", true};
    TourPreference<bool> forceQuestionsHorizontal{"bForceQuestionsHorizontal", true};
    TourPreference<bool> forceVideosHorizontal{"bForceVideosHorizontal", true};
    TourPreference<bool> panoVideoControl{"bPanoVideoControl"};
    TourPreference<bool> panoVideoSync{"bPanoVideoSync"};
    TourPreference<bool> remoteSyncMedia{"bRemoteSyncMedia", true};

    // Learning, diagnostics and guided session.
    Preference<bool> allowLearning{"bAllowLearning", &AppSettings::allowElearning};
    Preference<bool> showDebugTools{"bShowDebugTools"};
    TourPreference<bool> showScoreToUser{"bShowScoreToUser", true};
    Preference<bool> autoConnect{"bAutoConnect", true};
    Preference<bool> autoDetect{"bAutoDetect", true};
    Preference<bool> legacyRemoteWarning{"bLegacyRemoteWarning", true};
    Preference<int> serverPort{"iServerPort", 7777};
    Preference<int> velaServerPort{"iVelaServerPort", 3333};
    Preference<int> velaClientPort{"iVelaClientPort", 3334};
    Preference<int> discoveryPort{"iDiscoveryPort", 47777};
    Preference<bool> runVelaServer{"bRunVelaServer", true};
    Preference<bool> velaForEverybody{"bVelaForEverybody"};
    Preference<std::string> velaStations{"sVelaStations"};
    Preference<bool> autoJoin{"bAutoJoin", true};
    /// The station that was found in the network; next, the one that the user or a server has named.
    Preference<std::string> automaticServerUrl{"sAutomaticServerUrl"};
    Preference<std::string> manualServerUrl{"sManualServerUrl"};
    Preference<std::string> serverUserName{"sServerUserName"};
    Preference<std::string> serverUserNameDefault{"sServerUserNameDefault", "SERVER"};
    Preference<std::string> chosenUserName{"sChosenUserName"};
    Preference<std::string> chosenPassword{"sChosenPassword"};
    /// Pictures in a node cover each other in the tour's order, not by distance.
    TourPreference<bool> useZFightFix{"bUseZFightFix"};

    // The user.
    Preference<std::string> language{"sLanguage"};
    Preference<std::string> userName{"sUserName"};
    Preference<std::string> userEmail{"sUserEmail"};
    Preference<bool> inactivityTimerEnabled{"bInactivityTimerEnabled", &AppSettings::inActivityTimerEnabled};
    /// Minutes without input until the tour starts again.
    Preference<float> inactivityTime{"fInactivityTime", 5};
    /// The newest of the edition's numbered overrides that this device has got.
    Preference<int> lastOverrideEntry{"iLastOverrideEntry"};

    // Nothing in the player reads these. An edition's components can show them (PreferenceText) and go by them
    // (PreferenceInteractivity).
    Preference<bool> disableCertificateValidation{"bDisableCertificateValidation"};
    Preference<std::string> appName{"sAppName", [](auto&) { return AppInfo::appName; }};
    Preference<bool> allowCustomGallery{"bAllowCustomGallery", &AppSettings::allowCustomGallery};
    Preference<bool> useCustomGallery{"bUseCustomGallery", true};
    Preference<bool> allowVelaStreaming{"bAllowVelaStreaming", &AppSettings::allowVelaStreaming};
    Preference<bool> allowMagnifier{"bAllowMagnifier", &AppSettings::allowMagnifier};
    TourPreference<int> polygonBoxColliders{"iPolygonBoxColliders"};
    Preference<bool> effectNone{"bEffectNone"};
    Preference<bool> allowMicrophone{"bAllowMicrophone", &AppSettings::allowMicrophone};
    TourPreference<std::string> videoApi{"sVideoApi", "MediaFoundation"};
    TourPreference<std::string> videoApiPano{"sVideoApiPano", "DirectShow"};
    Preference<bool> allowPano2VRServer{"bAllowPano2VRServer", &AppSettings::allowPano2VRServer};
    Preference<bool> usePano2VRServer{"bUsePano2VRServer"};
    Preference<std::string> pano2VRServerAddress{"sPano2VRServerAddress"};
    Preference<bool> allowQuestionsDuringControl{
        "bAllowQuestionsDuringControl",
        [](auto&) { return Customization::Get().appQuestionSettings.allowQuestionsWhenControlled; }};
    Preference<bool> allowLanConnections{"bAllowLanConnections", true};
    Preference<bool> allowExtConnections{"bAllowExtConnections", true};
    Preference<int> streamServerPort{"iStreamServerPort", 7778};
    Preference<int> streamClientPort{"iStreamClientPort", 7779};
    Preference<bool> useAlternativeInput{"bUseAlternativeInput"};
    Preference<bool> animatedMenu{"bAnimatedMenu"};
    Preference<std::string> userAddress{"sUserAddress"};
    Preference<std::string> userCountry{"sUserCountry"};
    Preference<std::string> userField1{"sUserField1"};
    Preference<std::string> userField2{"sUserField2"};
    Preference<std::string> userField3{"sUserField3"};
    Preference<std::string> userField4{"sUserField4"};
    Preference<std::string> userField5{"sUserField5"};

    /// Applies the edition's values, stored ones, overrides, consent, the device's settings file, and the command line,
    /// in this order. Only what users have chosen is stored, so that a newer edition can change the rest. Needs the
    /// edition and the storage folders.
    static void Init();

    /// Finds a preference by its name in a file. An unknown name gives null, and an error in the log.
    static AnyPreference* Find(std::string_view name);
    /// Finds one for the edition, which may have preferences of its own for its components: an unknown name adds one.
    static AnyPreference* FindOrAdd(std::string_view name);

    /// The value in a form that may stand in the log: without passwords, also within an address.
    static std::string ForLog(std::string_view name, std::string_view value);

    /// Removes all values of this scope, which must not be the user's. Listeners are called if the visible value
    /// changes.
    static void ResetScope(Scope scope);
    static void OnSessionStart() { ResetScope(Scope::Session); }
    static void OnSessionEnd() { ResetScope(Scope::Session); }

    /// Whether users reach the settings. They stand in the usual menu.
    bool SettingsAreReachable() const {
        return enableGallery.Get() && !Customization::Get().appSettings.useCustomMenu && !hideSettings.Get();
    }
    /// The list of featured tours: the one that the server names, else the edition's own.
    std::string FeaturedTours() const {
        std::string named = featuredToursUrl.Get();
        return named.empty() ? Customization::Get().appSettings.serverFeaturedUrl : named;
    }

    /// The tour that the edition starts with on this kind of device.
    static std::string GetAutoStartAddress(std::string_view otherwise);

    /// Returns to the state at the program's start, without listeners. Stored values stay. For tests.
    static void Reset();

private:
    static void LoadStored();
    /// What the command line asks for holds in this run, whatever the user has chosen.
    static void TakeCommandLine();
    static void RestoreConsent();
    /// Overrides for this run only, from the settings folder.
    static void LoadSettingsFile();
    static void ParseSettings(std::string_view xml);

    /// Preferences of the edition's own.
    static inline std::vector<std::unique_ptr<AnyPreference>> added;
    static inline std::vector<Subscription> subscriptions;
};

extern Preferences preferences;

} // namespace lumora
