/*
 * Holds what an edition shows while the program starts and while it moves between places. One
 * class names the window's icon; the other carries settings for the splash, the loading ring, the
 * fades and the pictures on them. Beside these plain values it keeps a reference to a scene
 * object, which is filled while the program runs and takes the ring's place.
 */
#pragma once

#include "engine/scene/Object.h"
#include "foundation/edition/SettingsClass.h"

#include <string>
#include <vector>

namespace lumora {

/// What the desktop shows for the program.
class BuildIcons : public SettingsClass {
public:
    using SettingsClass::SettingsClass;
    SETTING(std::vector<std::string>, standaloneIcons, {},
            "the window's: a picture in the edition's folder; none: the logo");
};

/// The edition's splash, loading ring and fades. Pictures are files in the edition's folder; times are seconds.
class AppGraphics : public SettingsClass {
public:
    using SettingsClass::SettingsClass;

    SETTING(bool, useSplashVideo, false, "the splash plays a film");
    // Unlike the pictures, which lie in the edition's folder, the film is looked for among the
    // program's own files.
    SETTING(std::string, splashVideoPath, "", "the film, from the program's own files");
    SETTING(float, splashScreenTime, 5, "how long the splash is shown");
    SETTING(std::string, splashImage, "", "a picture in the logo's place");
    SETTING(std::string, splashImageCardboard, "", "another one on phones");
    SETTING(std::string, splashImageStandalone, "", "another one on desktops");
    SETTING(bool, useDefaultSplashAnimation, true, "the splash moves as built in");
    SETTING(bool, useSplashSphere, false, "the splash shows its sphere");
    SETTING(bool, useSplashText, false, "a text stands on the splash");
    SETTING(bool, defaultSplashText, true, "where there is none, it names the device and its version");
    SETTING(bool, showSplashProgressbar, false, "a line shows how far the start has come");
    SETTING(bool, lockSplashToVRWorld, false, "the splash stays in its place when the head turns");
    SETTING(bool, useLoadingIndicator, true, "a ring is shown while a place loads");
    SETTING(bool, addPanoramaFadeOutTime, false, "a place fades out before the next one loads");
    // One value serves both directions: at 0.2 the fade out and the fade in take 0.4 seconds
    // together, not counting the loading between them.
    SETTING(float, panoramaFadeBlackDuration, 0.2f, "how long that takes, and the way back");
    SETTING(float, backgroundAudioFadeTime, 1, "how long a place's sounds take to come");
    SETTING(std::string, fadeImageGeneric, "", "picture on the black view");
    SETTING(std::string, fadeImagePano, "", "the same between two places");

    /// Shown instead of the ring, once the edition has put it into the scene.
    Ref<Object> loadingIndicator;
};

} // namespace lumora
