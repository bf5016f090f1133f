#pragma once

#include "engine/base/Maths.h"

#include <pugixml.hpp>

#include <string>
#include <vector>

namespace lumora {

/// The overlays that a tour's settings file describes for the flat screen. Values that the file leaves out are empty, 0
/// or false.
struct TourOverlays {
    struct ButtonStyle {
        static constexpr Colour white{1}, grey{0.4f, 0.4f, 0.4f, 1}, blue{0, 118 / 255.f, 185 / 255.f, 1},
            dark{41 / 255.f, 41 / 255.f, 41 / 255.f, 1};
        Colour color = grey, colorhover = blue, coloractive = blue, colordisabled = dark;
        Colour border = white, borderhover = white, borderactive = white, borderdisabled = dark;
        Colour text = white, texthover = white, textactive = white, textdisabled = grey;
    };
    struct TextStyle {
        Colour color{1};
    };
    /// Anchors count from 0 at the upper left to 8, row by row.
    struct Element {
        std::string id, overlayid, filtertags;
        bool enabled = true;
        int anchor = 2;
        float x = 0, y = 0, width = 0, height = 0;
    };
    struct ImageOverlayInfo : Element {
        std::string filename;
    };
    struct TextOverlayInfo : Element {
        std::string text;
        TextStyle style;
    };
    struct ScreenButtonInfo : Element {
        std::string label, action;
        ButtonStyle style;
        /// For a menu of variations.
        std::string variation;
        /// For a menu of categories: which nodes its list shows, and how.
        std::string includetag, excludetag, itemtext, itemsort;
        float itemwidth = 0, itemheight = 0;
    };
    struct ScreenMenuInfo {
        /// "categories" or "variations".
        std::string type, direction = "horizontal";
        std::string filtertags, nodes, variations;
        float spacing = 0, x = 0, y = 0;
        bool samevariationonly = false;
        std::vector<ScreenButtonInfo> screenButtons;
    };

    std::vector<ScreenMenuInfo> screenMenus;
    std::vector<ImageOverlayInfo> imageOverlays;
    std::vector<TextOverlayInfo> textOverlays;
    std::vector<ScreenButtonInfo> textButtonOverlays;

    /// Adds the contents of every `<toursettings>` element in the document.
    void ParseTourSettings(const pugi::xml_document& document);
};

} // namespace lumora
