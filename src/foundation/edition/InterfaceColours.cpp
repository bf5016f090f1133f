/*
 * Tints the graphics of an interface object by tables that lead from the beginning of a part's
 * name to a field of the edition's ColorSettings. SetCustomColors picks the table by the kind of
 * item, and ColourPart applies it to one graphic. Toggles and question buttons need no table:
 * Follow gives their widgets a set of state colours.
 */
#include "foundation/edition/InterfaceColours.h"

#include "foundation/edition/Customization.h"

#include <span>

namespace lumora {

namespace {

/// The look of one kind of part. Without a colour here, the part keeps its own.
struct PartRule {
    // The colours are pointers to members, so the tables can be constant while the values come
    // from the edition loaded at the time of the call.
    std::string_view prefix;
    Colour ColorSettings::*normal;
    Colour ColorSettings::*highlighted;
    bool text = false;
};
using C = ColorSettings;

// Texts under the pointer take the plain text colour, the others the highlight colour: editions rely on it.
constexpr PartRule HotspotParts[] = {
    {"UI-", &C::uiHotspotIconColor, &C::uiHotspotIconColorHighlight},
    {"UL-", &C::uiHotspotLoaderColor, &C::uiHotspotLoaderColor},
    {"UV-", &C::uiHotspotVisitedColor, &C::uiHotspotVisitedColor},
    {"UT-", &C::uiHotspotTextColorHighlight, &C::uiHotspotTextColor, true},
    {"US-", &C::uiHotspotShadowColor, &C::uiHotspotShadowColor},
};
// ID- and SD- have no normal colour: only a highlighting call tints them, and a later plain call
// leaves that tint in place.
constexpr PartRule ButtonParts[] = {
    {"BD-", &C::uiButtonColorInactive, &C::uiButtonColorInactive},
    {"US-", &C::uiButtonShadowColor, &C::uiButtonShadowColor},
    {"UI-", &C::uiButtonIconColor, &C::uiButtonIconColorHighlight},
    {"ID-", nullptr, &C::uiButtonIconColor},
    {"SD-", nullptr, &C::uiButtonColorInactive},
    {"UL-", &C::uiButtonLoaderColor, &C::uiButtonLoaderColor},
    {"UV-", &C::uiButtonIconColor, &C::uiButtonIconColor},
    {"UT-", &C::uiButtonTextColorHighlight, &C::uiButtonTextColor, true},
};

void Follow(Selectable& widget, const StateColours& colours) {
    // A widget without a graphic on its own object is passed over.
    if (auto* ground = widget.GetObject().Get<Graphic>()) widget.AddColours(*ground, colours);
}

void ColourPart(Graphic& part, std::span<const PartRule> rules, std::string_view itemType, bool highlight) {
    const ColorSettings& edition = Customization::Get().colorSettings;
    const std::string& name = part.GetObject().Name();
    bool isText = dynamic_cast<Label*>(&part);
    for (auto& rule : rules) {
        auto colour = highlight ? rule.highlighted : rule.normal;
        // Kind and name must both fit: an image called "UT-..." gets no text colour.
        if (!colour || rule.text != isText || !name.starts_with(rule.prefix)) continue;
        Colour tint = edition.*colour;
        // Changes a copy, so the edition's colour keeps its own alpha.
        if (itemType == "Arrow" && rule.prefix == "UI-") tint.a = highlight ? 1 : 0.5f;
        part.SetTint(tint);
    }
    // BU- has no row in the table, because such a ground takes state colours from its button
    // instead of one fixed tint.
    if (itemType != "Button" || isText || !name.starts_with("BU-")) return;
    part.SetTint(Colour(1));
    if (auto* button = part.GetObject().Get<Button>()) Follow(*button, edition.galleryPreviewButtons);
}

void ColourToggles(Object& root, const StateColours& colours) {
    for (Toggle* toggle : root.GetAllBelow<Toggle>(true)) Follow(*toggle, colours);
}

} // namespace

void SetCustomColors(Object& root, std::string_view itemType, bool highlight) {
    const ColorSettings& edition = Customization::Get().colorSettings;
    // Stays empty for other kinds of item, whose parts then aren't tinted by name.
    std::span<const PartRule> rules;
    if (itemType == "Hotspot" || itemType == "Poly" || itemType == "Normal" || itemType == "Arrow")
        rules = HotspotParts;
    if (itemType == "Button") rules = ButtonParts;
    if (!rules.empty())
        for (Graphic* part : root.GetAllBelow<Graphic>(true)) ColourPart(*part, rules, itemType, highlight);

    if (itemType == "Toggle") ColourToggles(root, edition.settingsToggles);
    if (itemType == "QuestionToggle") {
        ColourToggles(root, edition.questionToggleColors);
        // The mark is a graphic apart from the toggle's ground and gets one fixed tint; a toggle
        // may lack it.
        for (Toggle* toggle : root.GetAllBelow<Toggle>(true))
            if (auto* mark = toggle->Mark() ? toggle->Mark()->Get<Graphic>() : nullptr)
                mark->SetTint(edition.questionToggleGraphic);
    }
    if (itemType == "QuestionButton") SetButtonColors(root, edition.questionButtonColors);
}

// Names don't matter here, unlike for the item type "Button".
void SetButtonColors(Object& root, const StateColours& colours) {
    for (Button* button : root.GetAllBelow<Button>(true)) Follow(*button, colours);
}

} // namespace lumora
