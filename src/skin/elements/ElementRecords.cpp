#include "skin/elements/ElementRecords.h"

#include "engine/base/Texts.h"
#include "foundation/values/ColourText.h"
#include "skin/reading/SkinCreator.h"

#include <fmt/format.h>

namespace lumora {

namespace {

/// A number with its unit, or the expression that stands in its place.
std::string AuthoredLength(const ElementProperties& properties, const char* name, const char* css, const char* unit) {
    if (properties.GetSwitch(std::string("use") + css) && !properties.GetDictString(css).empty())
        return properties.GetDictString(css);
    float number = properties.GetDictFloat(name, properties.GetDictString(name).empty() ? 0 : NAN);
    // A text that is no number is kept as it is written: its author is told when it is measured.
    if (std::isnan(number)) return properties.GetDictString(name);
    return WriteNumber(number) + (properties.GetDictString(unit) == "percent" ? "%" : "px");
}

Colour AuthoredColour(const ElementProperties& properties, std::string_view name) {
    const std::string& text = properties.GetDictString(name);
    return text.empty() ? Colour(0, 0, 0, 1) : GetColorFromString(text);
}

} // namespace

glm::vec2 AnchorPoint(int anchor) {
    return anchor < 0 || anchor > 8 ? glm::vec2(0, 1) : glm::vec2(anchor % 3, 2 - anchor / 3) / 2.0f;
}

glm::vec2 GetCorrectPos(glm::vec2 authored, int anchor) {
    glm::vec2 point = AnchorPoint(anchor);
    return authored * glm::vec2(point.x == 1 ? -1 : 1, point.y == 0 ? 1 : -1);
}

ElementPosition ParsePosition(const ElementProperties& properties) {
    ElementPosition position{.anchor = properties.GetDictInt("anchor"),
                             .xposcss = AuthoredLength(properties, "x", "xposcss", "xunit"),
                             .yposcss = AuthoredLength(properties, "y", "yposcss", "yunit"),
                             .widthcss = AuthoredLength(properties, "width", "widthcss", "wunit"),
                             .heightcss = AuthoredLength(properties, "height", "heightcss", "hunit")};
    // A hotspot is a point where the tour says, and a window is safe as a whole.
    bool isPoint = properties.GetDictString("type") == "hotspot";
    if (isPoint || properties.GetSwitch("usesafearea")) {
        position.anchor = 4;
        position.xposcss = position.yposcss = "0px";
        position.widthcss = position.heightcss = isPoint ? "0px" : "100%";
    }
    position.default_xposcss = position.xposcss;
    position.default_yposcss = position.yposcss;
    position.default_widthcss = position.widthcss;
    position.default_heightcss = position.heightcss;
    return position;
}

ElementAppearance ParseAppearance(const ElementProperties& properties) {
    ElementAppearance look;
    look.default_scalex = look.scalex = properties.GetDictFloat("scalex", 1);
    look.default_scaley = look.scaley = properties.GetDictFloat("scaley", 1);
    look.default_angle = look.angle = properties.GetDictFloat("angle");
    look.default_alpha = look.alpha = std::clamp(properties.GetDictFloat("alpha", 1), 0.0f, 1.0f);
    look.default_visible = look.visible =
        properties.GetDictFloat("visible", 1) != 0 && !EqualsIgnoringCase(properties.GetDictString("visible"), "false");
    look.center = properties.GetDictInt("center", 4);
    look.handcursor = properties.GetSwitch("handcursor");
    look.mask = properties.GetSwitch("mask");
    return look;
}

ElementAdvanced ParseAdvanced(const ElementProperties& properties) {
    std::vector<std::string> mistakes;
    ElementAdvanced advanced{.zindex = properties.GetDictInt("zindex"),
                             .keycode = properties.GetDictInt("keycode"),
                             .permeable = properties.GetSwitch("permeable"),
                             .usesafearea = properties.GetSwitch("usesafearea"),
                             .hotspotproxy = properties.GetDictString("hotspotproxy"),
                             .css_vr_styles = CssVRStyles(properties.GetDictString("cssstyles"), &mistakes)};
    for (auto& declaration : mistakes)
        SkinCreator::ReportMistake(fmt::format("The element \"{}\" has a style that can't be used: \"{:.60}\"",
                                               properties.GetDictString("id"), declaration));
    constexpr int notGiven = -10000;
    if (advanced.zindex == notGiven) advanced.zindex = 0;
    for (auto& name : Split(LowerAscii(properties.GetDictString("cssclasses")), " "))
        if (!name.empty()) advanced.css_classes.insert(name);
    return advanced;
}

ElementRectangle ParseRectangle(const ElementProperties& properties) {
    ElementRectangle plate;
    plate.defined = properties.Has("borderwidth") || properties.Has("backgroundenabled");
    if (!plate.defined) return plate;
    constexpr int most = ElementRectangle::mostPixels;
    plate.backgroundenabled = properties.GetSwitch("backgroundenabled");
    plate.backgroundcolor = AuthoredColour(properties, "backgroundcolor");
    if (!plate.backgroundenabled) plate.backgroundcolor.a = 0;
    plate.default_backgroundcolor = plate.backgroundcolor;
    plate.default_bordercolor = plate.bordercolor = AuthoredColour(properties, "bordercolor");
    plate.default_borderwidth = plate.borderwidth = std::clamp(properties.GetDictInt("borderwidth"), 0, most);
    plate.default_borderradius = plate.borderradius = std::clamp(properties.GetDictInt("borderradius"), 0, most);
    auto corners = Split(properties.GetDictString("borderradiussplitvalues"), "|");
    if (properties.GetSwitch("splitborderradius") && corners.size() == 4) {
        auto corner = [&](size_t i) {
            return std::clamp(float(ReadNumber(corners[i]).value_or(0)), 0.0f, float(most));
        };
        // A skin begins at the upper left.
        plate.borderradiussplitvector = glm::vec4(corner(3), corner(0), corner(1), corner(2));
    }
    return plate;
}

} // namespace lumora
