#include "engine/base/Texts.h"
#include "foundation/edition/Customization.h"
#include "foundation/ports/AppInfo.h"
#include "foundation/ports/ViewDistances.h"
#include "foundation/preferences/Preferences.h"

namespace lumora {

namespace {

std::string Text(bool value) { return value ? "1" : "0"; }
std::string Text(float value) { return WriteNumber(value); }

} // namespace

std::string Preferences::GetAutoStartAddress(std::string_view otherwise) {
    std::string address(otherwise);
    XRDeviceBrand own = LumoraConfig::Get().buildForBrand;
    for (auto& entry : Customization::Get().appSettings.autoStartAddressList) {
        if (entry.brand == own) return entry.address;
        if (entry.brand == XRDeviceBrand::All) address = entry.address;
    }
    return address;
}

void Preferences::SetDefaults() {
    const auto& settings = Customization::Get().appSettings;
    const auto& privacy = Customization::Get().privacySettings;
    const auto& questions = Customization::Get().appQuestionSettings;
    // Preferences marked as "unused" change nothing in the player. An edition's components can show them
    // (PreferenceText) and react to them (PreferenceInteractivity).
    layers.back() = {
        // Server, login and consent.
        {"bDisableCertificateValidation", "0"}, // unused
        {"sAppName", AppInfo::appName},         // unused
        {"sServerJSON", ""},
        {"sLoginUsername", ""},
        {"sLoginPassword", ""},
        {"bLoginFromUser", "0"},
        {"bLastUserLoginSucces", "0"},
        {"bScriptGotoForward", "0"},
        {"bConsentDataStorage", "0"},
        {"bConsentDataStorageTemp", "0"},
        {"bConsentAnonymousTracking", Text(privacy.allowAnonymousTracking)},
        {"bConsentErrorLogging", Text(privacy.allowErrorLogging)},
        {"bConsentUsageLogging", Text(privacy.allowRegularLogging)},

        // Menu and gallery.
        {"sStartMenu", "Featured"},
        {"bBackButtonTourMenu", "0"},
        {"bAllowCustomGallery", Text(settings.allowCustomGallery)}, // unused
        {"bUseCustomGallery", "1"},                                 // unused
        {"bAllowGridGallery", Text(settings.allowGridGallery)},
        {"bUseGridGallery", Text(settings.useGridGallery)},
        {"bEnableGallery", Text(settings.menuEnabled)},
        {"bEnablePopupMenu", Text(settings.popupMenuEnabled)},
        {"bPopupMenu", "1"},
        {"bNodeImageQueue", "1"},

        // Features, menu buttons and autostart.
        {"bAllowHeatmaps", Text(settings.allowHeatmaps)},
        {"bUseHeatmaps", "0"},
        {"bAllowVelaStreaming", Text(settings.allowVelaStreaming)}, // unused
        {"bDebugLogging", "0"},
        {"bAllowMagnifier", Text(settings.allowMagnifier)}, // unused
        {"bUseMagnifier", "1"},
        {"bHideSettings", "0"},
        {"bShowFavOnly", "0"},
        {"bHideMenuButtons", "0"},
        {"bAutoStartTour", Text(settings.autoStart || settings.startWithSampleTour)},
        {"sAutoStartAddress", GetAutoStartAddress(settings.autoStartAddress)},
        {"sFeaturedToursUrl", settings.serverFeaturedUrl},
        {"sFeaturedToursFallbackString", settings.serverFeaturedFallbackString},
        {"sHandedness", "Right"},
        {"fFloorHeight", "-1.5"},
        {"bDisableHomeButton", "0"},
        {"bDisableHomeDoubleClick", "0"},
        {"bDisableVolumeButton", "0"},

        // Hotspots and panorama display.
        {"bHotspotsMarkVisitedPanoramas", "0"},
        {"bHotspotsAddMenuHotspot", "0"},
        {"bHotspots3dArrows", "0"},
        {"bHotspots3dArrowsHorizontal", "0"},
        {"bShowCompass", "0"},
        {"fHotspotDistance", Text(ViewDistances::hotspotTargetDistance)},
        {"iCustomImage3D", "-1"},
        {"bCustomImage3DRecalc", "0"},
        {"iCustomImageAnim", "-1"},
        {"iCustomImageLockZ", "1"},
        {"fCustomImageScale", "12.5"},
        {"sNodePreviews", "1"},
        {"sNodeThumbnails", "skin/ht_preview_nodeimage_$(y).jpg"},
        {"fPolyHotspotDistance", Text(ViewDistances::polyHotspotTargetDistance)},
        {"iPolygonBoxColliders", "0"}, // unused
        {"bAlwaysShowTitles", "0"},
        {"bAlwaysHideTitles", "0"},
        {"fHotspotAngleCorrectionThreshold", "60"},

        // Input.
        {"bAllowDualControllers", Text(settings.allowDualControllers)},
        {"bUseDualControllers", "0"},
        {"bAllowHands", Text(settings.allowHands)},
        {"bUseHands", "1"},
        {"bGazeMode", "0"},
        {"bKeepGazeMode", "0"},
        {"fGazeTimer", "2.0"},
        {"fGazeDistance", "10.0"},
        {"bSwipeEnabled", "1"},
        {"fSwipeTime", "0"},
        {"fSwipeAngle", "30"},
        {"fSkinScale", Text(settings.skinScale)},
        {"bReverseMouseDrag", "0"},

        // Effects, tilt and audio.
        {"bEffectNone", "0"}, // unused
        {"bEffectSnow", "0"},
        {"bEffectRain", "0"},
        {"bEffectLeaves", "0"},
        {"bEffectButterflies", "0"},
        {"bEffectConfetti", "0"},
        {"bAllowTilt", Text(settings.allowTilt)},
        {"bUseTilt", Text(settings.useTilt)},
        {"fGlobalVolume", "1"},
        {"bHideAudio", "0"},
        {"sAudioMode", "STEREO"},
        {"iAudioDSPBufferSize", "0"},
        {"bAllowMicrophone", Text(settings.allowMicrophone)}, // unused

        // Media.
        {"bForceWebpagesHorizontal", "1"},
        {"bForceImagesHorizontal", "1"},
        {"bForcePdfsHorizontal", "1"},
        {"bForceQuestionsHorizontal", "1"},
        {"bForceVideosHorizontal", "1"},
        {"bPanoVideoControl", "0"},
        {"bPanoVideoSync", "0"},
        {"sVideoApi", "MediaFoundation"}, // unused
        {"sVideoApiPano", "DirectShow"},  // unused
        {"bRemoteSyncMedia", "1"},
        {"bAllowPano2VRServer", Text(settings.allowPano2VRServer)}, // unused
        {"bUsePano2VRServer", "0"},                                 // unused
        {"sPano2VRServerAddress", ""},                              // unused

        // Learning, diagnostics and guided session.
        {"bAllowLearning", Text(settings.allowElearning)},
        {"bShowDebugTools", "0"},
        {"bAllowQuestionsDuringControl", Text(questions.allowQuestionsWhenControlled)}, // unused
        {"bShowScoreToUser", "1"},
        {"bAllowLanConnections", "1"}, // unused
        {"bAllowExtConnections", "1"}, // unused
        {"bAutoConnect", "1"},
        {"bAutoDetect", "1"},
        {"bLegacyRemoteWarning", "1"},
        {"iServerPort", "7777"},
        {"iStreamServerPort", "7778"}, // unused
        {"iStreamClientPort", "7779"}, // unused
        {"iVelaServerPort", "3333"},
        {"iVelaClientPort", "3334"},
        {"iDiscoveryPort", "47777"},
        {"bRunVelaServer", "1"},
        {"bVelaForEverybody", "0"},
        {"sVelaStations", ""},
        {"bAutoJoin", "1"},
        {"sAutomaticServerUrl", ""},
        {"sManualServerUrl", ""},
        {"sServerUserName", ""},
        {"sServerUserNameDefault", "SERVER"},
        {"sChosenUserName", ""},
        {"sChosenPassword", ""},
        {"bUseZFightFix", "0"},
        {"bUseAlternativeInput", "0"}, // unused

        // The user.
        {"sLanguage", ""},
        {"bAnimatedMenu", "0"}, // unused
        {"sUserName", ""},
        {"sUserEmail", ""},
        {"sUserAddress", ""}, // unused
        {"sUserCountry", ""}, // unused
        {"sUserField1", ""},  // unused
        {"sUserField2", ""},  // unused
        {"sUserField3", ""},  // unused
        {"sUserField4", ""},  // unused
        {"sUserField5", ""},  // unused
        {"bInactivityTimerEnabled", Text(settings.inActivityTimerEnabled)},
        {"fInactivityTime", "5"},
        {"iLastOverrideEntry", "0"},
    };
}

} // namespace lumora
