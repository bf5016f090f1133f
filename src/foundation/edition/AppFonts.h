/*
 * Declares an edition's choice of typefaces as named settings, each with a type, a default and a
 * line of description. One group concerns the program's own texts and the other a skin's fonts,
 * sizes and letter spacing. Out of the box replaceFonts is off and every font name is empty.
 */
#pragma once

#include "foundation/edition/SettingsClass.h"

#include <string>
#include <vector>

namespace lumora {

/// The edition's typefaces, by the name of their family. An empty name leaves the program's own.
class AppFonts : public SettingsClass {
public:
    using SettingsClass::SettingsClass;

    SETTING(std::vector<std::string>, fontFiles, {}, "font files in the edition's folder");
    SETTING(bool, replaceFonts, false, "texts get the edition's fonts");
    SETTING(std::string, hotspotFontAsset, "", "font of hotspots");
    SETTING(std::string, fontAsset, "", "font of all other texts");
    SETTING(std::vector<std::string>, changeObjects, {}, "the objects whose texts are changed, by scene path");

    SETTING(std::string, defaultFont, "", "a skin's normal font");
    SETTING(std::string, boldFont, "", "its bold font");
    SETTING(std::string, bolderFont, "", "its bolder font");
    SETTING(std::string, lighterFont, "", "its lighter font");
    SETTING(float, defaultFontSize, 12, "a skin's text size where it names none");
    // With both defaults, a text that names no size comes out at 12 * 0.9 = 10.8.
    SETTING(float, fontSizeMultiplier, 0.9f, "all of a skin's text sizes are multiplied by it");
    SETTING(float, fontCharSpacing, 0, "space between a skin's letters");
};

} // namespace lumora
