#pragma once

#include "foundation/edition/SettingsClass.h"

#include <string>
#include <vector>

namespace lumora {

enum class ViewerMode { All, Player, Server, Viewer };
enum class XRDeviceBrand { All, Standalone, Quest, Pico, Cardboard, Vive, Tablet, Skyworth, Pimax, PicoLegacy, PicoG2 };
enum class XRDeviceName {
    All,
    Go,
    Quest,
    Rift,
    G24K,
    Neo2,
    Neo2Eye,
    Neo3,
    Neo3Eye,
    Cardboard,
    Vive,
    Tablet,
    Skyworth,
    Pimax,
    Pico4
};
enum class XRDeviceBuildTarget { All, StandaloneWindows64, StandaloneOSX, Android, iOS, visionOS };
enum class XRDeviceType { All, VrHeadset, NonVrHeadset };

/// Which kind of program this is, for which device, and which diagnostics are on. Comes with the edition; the command
/// line may change it for one run.
class LumoraConfig : public SettingsClass {
public:
    using SettingsClass::SettingsClass;
    static LumoraConfig& Get();

    SETTING(ViewerMode, viewerMode, ViewerMode::All, "Player: headset; Server: the guide's station; Viewer");
    SETTING(XRDeviceBrand, buildForBrand, XRDeviceBrand::All, "the kind of device that it is made for");
    SETTING(XRDeviceName, buildForDevice, XRDeviceName::All, "the model that it is made for");
    SETTING(XRDeviceBuildTarget, buildTarget, XRDeviceBuildTarget::All, "the system that it is made for");
    SETTING(std::string, globalVersion, "0.0.0", "unused: version shared by all editions");
    SETTING(int, globalVersionCode, 0, "unused: the same as a number that grows");

    SETTING(bool, limitStandaloneFramerate, true, "desktops draw at most 60 pictures a second");
    SETTING(bool, backButtonUsesQuitDialog, false, "back in the menu asks whether to quit, not back to the tour");
    SETTING(bool, enableFaderOverlay, false,
            "a rectangle that covers the view hides what the skin defines before it, as in a headset");
    SETTING(bool, unloadAssetsAndGc, true, "memory is given back after each tour");
    SETTING(bool, scrollAreaVerticalScrollbarWorkaround, true, "a skin's scroll areas follow their upright bar");
    SETTING(bool, allowGeckoWebview, false, "unused: another web view may be used");
    SETTING(bool, UniversalRemote, false, "unused: one remote control for all editions");
    SETTING(bool, setPlayerModeForClone, false, "unused: a second copy of the program on a machine is a player");

    SETTING(bool, useDebugX, false, "debug lines, those that begin with \"X \", reach the logs");
    SETTING(bool, useDebugHUD, false, "values for developers stand on the screen");
    SETTING(std::vector<std::string>, debugHUDObjects, {}, "paths of objects that are only shown then");
    SETTING(bool, suppressWarningsInEditor, false, "unused: for a scene editor; the player goes by useDebugX alone");
    SETTING(bool, suppressLogXInEditor, false, "unused: the same for debug lines");
    SETTING(bool, skipSplashInEditor, false, "no splash while developing");
    SETTING(bool, enableRuntimeTests, false, "the program may test itself");
    SETTING(bool, enableRemoteLog, false, "log lines are sent to a listener on the network");
    SETTING(bool, enableDiagnostics, false, "diagnostics are collected");
    SETTING(bool, enableProfiler, false, "times of frames are recorded");
    SETTING(bool, debugWebview, false, "web pages can be examined from outside");

    /// The type that follows from the brand.
    XRDeviceType BuildForType() const;

    /// The device's address in the local network.
    static inline std::string localIP = "127.0.0.1";

    /// Counts this run. In the first run, and in the first of a new version, a server's old splash message is
    /// forgotten. AppInfo must have the version by then.
    static void CheckWhichRun();
    /// Finds the local address. Call it once everything has been made.
    static void FindLocalAddress();
};

} // namespace lumora
