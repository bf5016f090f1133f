#pragma once

#include "engine/scene/Object.h"
#include "foundation/edition/SettingsClass.h"

#include <string>

namespace lumora {

/// Which skin files are read, and how a skin is drawn.
class AppSkinSettings : public SettingsClass {
public:
    using SettingsClass::SettingsClass;

    SETTING(std::string, defaultSkinPath, "skin.xml", "name of a tour's skin file");
    SETTING(std::string, fallbackSkinPath, "", "the skin of tours that have none");
    SETTING(bool, allowSkinTemplateFiles, true, "skin templates are read from files");
    SETTING(bool, writeSkinTemplateFiles, false, "the built-in templates are written out, to be changed");
    SETTING(bool, ignoreUnknownSkinId, true, "a hotspot that the skin does not know is not drawn");
    SETTING(bool, useLegacyCustomImageScaling, false, "pictures of hotspots keep their older size");
    SETTING(bool, usePngForSvg, true, "PNG files stand in for SVG");
    SETTING(bool, usePngForWebp, false, "PNG files stand in for WebP");
    SETTING(float, svgResolutionFactor, 2, "SVG pictures are drawn so many times larger");
    SETTING(float, worldCanvasScaleFactor, 1, "scale of canvases in the world");
    SETTING(float, hotspotCanvasScaleFactor, 1, "scale of hotspots' canvases");
    SETTING(glm::vec2, canvasSize, glm::vec2(1024, 1024), "size of the skin's screen canvas");
    SETTING(int, webViewMaxRetain, 2, "so many web views are kept to be used again");
    SETTING(std::vector<std::string>, allowElements, {}, "the ids of the only root elements that are built");
    SETTING(float, nodeMenuY, 0, "where the element NodeMenu-VR stands when its skin leaves it at 0");
    SETTING(std::string, nodeMenuYForVersion, "", "only in tours made with this version of Pano2VR");

    /// Set by an edition's own code. They build the content, below the given object, that shows while a skin's web page
    /// loads, and when it fails.
    std::function<void(Object&)> webPageLoader, webPageError;
};

} // namespace lumora
