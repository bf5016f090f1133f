#pragma once

#include "engine/base/Maths.h"
#include "skin/elements/CssVRStyles.h"
#include "skin/reading/ElementProperties.h"

#include <set>
#include <string>

namespace lumora {

/// The place of one of the nine points of a box, numbered row by row from its upper left: 0,0 is lower left and 1,1
/// upper right.
glm::vec2 AnchorPoint(int anchor);
/// A skin counts away from the right and the lower edge where it is anchored there, else to the right and down. This
/// turns its numbers into those of the player, and back.
glm::vec2 GetCorrectPos(glm::vec2 authored, int anchor);

/// An element's place in its parent, in pixels of the skin; x and y count from the anchor, y upwards.
struct ElementPosition {
    /// 0 upper left to 8 lower right, row by row.
    int anchor = 0;
    float x = 0, y = 0, width = 0, height = 0;
    /// The authored values: actions count from these, and logic returns to them.
    float default_x = 0, default_y = 0, default_width = 0, default_height = 0;
    /// The same as lengths of a style sheet, which follow the parent's size: "10px", "calc(100% - 8px)".
    std::string xposcss, yposcss, widthcss, heightcss;
    std::string default_xposcss, default_yposcss, default_widthcss, default_heightcss;
};

/// When a value moves, its field has the target from the start.
struct ElementAppearance {
    float scalex = 1, scaley = 1, angle = 0, alpha = 1;
    bool visible = true;
    float default_scalex = 1, default_scaley = 1, default_angle = 0, default_alpha = 1;
    bool default_visible = true;
    /// The point about which the element turns and scales, numbered like an anchor.
    int center = 4;
    bool handcursor = false, mask = false;
};

struct ElementAdvanced {
    int zindex = 0, keycode = 0;
    /// Pointers go through it.
    bool permeable = false;
    bool usesafearea = false;
    std::string hotspotproxy;
    /// In lower case.
    std::set<std::string, std::less<>> css_classes;
    CssVRStyles css_vr_styles;
};

/// Background and border.
struct ElementRectangle {
    bool defined = false, backgroundenabled = false;
    /// Clear where it is not enabled: logic may colour it all the same.
    Colour backgroundcolor{0, 0, 0, 0}, bordercolor{0, 0, 0, 1};
    int borderwidth = 0, borderradius = 0;
    Colour default_backgroundcolor{0, 0, 0, 0}, default_bordercolor{0, 0, 0, 1};
    int default_borderwidth = 0, default_borderradius = 0;
    /// In place of the one radius: lower left, upper left, upper right, lower right.
    std::optional<glm::vec4> borderradiussplitvector;
    static constexpr int mostPixels = 10000;
};

/// Reads the lengths only: their values depend on the parent.
ElementPosition ParsePosition(const ElementProperties& properties);
ElementAppearance ParseAppearance(const ElementProperties& properties);
ElementAdvanced ParseAdvanced(const ElementProperties& properties);
ElementRectangle ParseRectangle(const ElementProperties& properties);

} // namespace lumora
