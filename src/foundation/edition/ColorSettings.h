/*
 * Describes the edition's colours as settings with defaults. One class holds the colours of a
 * single control in its states and converts itself into the form that widgets take. The other is
 * the palette: it contains one such set for each kind of control, and single colours for dialogs,
 * hotspots, buttons, menu, questions and arrows. Most single colours start from a few shared
 * constants.
 */
#pragma once

#include "foundation/edition/SettingsClass.h"

namespace lumora {

// Naming the type is enough to declare the conversion below, which keeps the widgets' header out
// of this one. Code that performs the conversion needs the full type and must include that header
// itself.
struct StateColours;

/// The colours of a button, or of another control, in its states.
class ButtonColors : public SettingsClass {
public:
    using SettingsClass::SettingsClass;
    /// The colours in the form that widgets take.
    operator StateColours() const;

    // The one-number form is also how the palette defines its white, so a control at rest starts
    // out white.
    SETTING(Colour, normal, Colour(1), "at rest");
    SETTING(Colour, highlighted, Colour(255, 128, 0, 1), "under the pointer");
    SETTING(Colour, pressed, Colour(1, 0, 0, 1), "while it is pressed");
    SETTING(Colour, selected, Colour(1, 0, 0, 1), "chosen, or reached with keys");
    SETTING(Colour, disabled, Colour(0.5, 0.5, 0.5, 1), "cannot be used");
    SETTING(float, multiplier, 0, "all of them are multiplied by it");
    // At 0 a control changes its colour at once.
    SETTING(float, fade, 0, "seconds from one to the next");
};

/// The edition's palette.
class ColorSettings : public SettingsClass {
public:
    using SettingsClass::SettingsClass;
    // Defaults for the settings below, not settings themselves. A change here reaches each setting
    // that starts from the constant: red, for example, is behind both title bars and
    // uiButtonColor.
    static constexpr Colour white{1}, grey{0.5, 0.5, 0.5, 1}, red{1, 0, 0, 1}, cyan{0, 1, 1, 1};
    static constexpr Colour darkRed{0.92156863, 0, 0, 1}, panel{50, 50, 50, 1}, orange{255, 128, 0, 1};

    // The empty braces leave a group with the defaults of ButtonColors, so all twelve groups look
    // alike until an edition changes them.
    SETTING(ButtonColors, galleryMenuButtons, {}, "sections of the menu");
    SETTING(ButtonColors, galleryPreviewButtons, {}, "buttons on tour cards");
    SETTING(ButtonColors, remoteToolbarButtons, {}, "tool bars");
    SETTING(ButtonColors, remoteButtonColors, {}, "a visitor's buttons at the guide's station");
    // Starts out equal to remoteButtonColors, so a button that is switched on cannot be told by
    // these colours until one of the two sets is changed.
    SETTING(ButtonColors, remoteButtonColorsToggled, {}, "the same, switched on");
    SETTING(ButtonColors, settingsToggles, {}, "switches");
    SETTING(ButtonColors, settingsInputFields, {}, "fields to type into");
    SETTING(ButtonColors, settingsButtons, {}, "buttons of the settings");
    SETTING(ButtonColors, dialogButtons, {}, "buttons of dialogs");
    SETTING(ButtonColors, questionInputFieldColors, {}, "a question's fields to type into");
    SETTING(ButtonColors, questionButtonColors, {}, "a question's buttons");
    SETTING(ButtonColors, questionToggleColors, {}, "a question's answers");

    SETTING(Colour, dialogTitle, white, "titles of dialogs");
    SETTING(Colour, dialogTitleBackground, red, "their bars");
    SETTING(Colour, dialogBackground, panel, "dialogs");
    SETTING(Colour, dialogText, white, "their texts");
    // Messages have four colours of their own, with the same defaults as other dialogs. An edition
    // that changes only the dialog colours leaves messages as they were.
    SETTING(Colour, dialogErrorTitle, white, "titles of messages");
    SETTING(Colour, dialogErrorTitleBackground, red, "their bars");
    SETTING(Colour, dialogErrorBackground, panel, "messages");
    SETTING(Colour, dialogErrorText, white, "their texts");

    SETTING(Colour, uiHotspotIconColor, white, "icons of hotspots");
    SETTING(Colour, uiHotspotIconColorHighlight, white, "the same under the pointer");
    SETTING(Colour, uiHotspotTextColor, white, "names of hotspots under the pointer");
    SETTING(Colour, uiHotspotTextColorHighlight, white, "names of hotspots at rest");
    SETTING(Colour, uiHotspotShadowColor, grey, "shadows of hotspots");
    SETTING(Colour, uiHotspotLoaderColor, white, "the ring that fills around a hotspot");
    SETTING(Colour, uiHotspotVisitedColor, white, "the mark of visited places");
    SETTING(Colour, uiHotspotIconColor1, white, "unused: a first extra colour for icons of hotspots");
    SETTING(Colour, uiHotspotIconColor2, white, "unused: a second one");

    SETTING(Colour, uiButtonColor, red, "unused: buttons");
    SETTING(Colour, uiButtonIconColor, white, "their icons");
    SETTING(Colour, uiButtonIconColorHighlight, white, "the same under the pointer");
    SETTING(Colour, uiButtonShadowColor, darkRed, "their shadows");
    SETTING(Colour, uiButtonTextColor, white, "their texts under the pointer");
    SETTING(Colour, uiButtonTextColorHighlight, white, "their texts at rest");
    SETTING(Colour, uiButtonLoaderColor, white, "the ring that fills in a button");
    SETTING(Colour, uiButtonColorInactive, grey, "buttons that cannot be used");

    SETTING(Colour, uiMenuTextColor, white, "texts of the menu");
    SETTING(Colour, uiMenuTextColorInactive, grey, "texts of what cannot be used");
    SETTING(Colour, uiMenuTextColorHighlight, darkRed, "texts under the pointer");
    SETTING(Colour, uiPreviewTextColor, white, "texts on tour cards");

    // Texts refer to this colour by name and not by value, so changing it recolours them without
    // touching the texts.
    SETTING(Colour, mainColor, cyan, "what texts call \"maincolor\"");
    SETTING(Colour, questionColor, cyan, "what texts call \"questioncolor\"");
    // Shares its default with questionToggleGraphic and questionOrderButton. An edition that
    // changes one should look at the others too, so that tick and grips stay visible on their
    // ground.
    SETTING(Colour, questionBackground, cyan, "questions");
    SETTING(Colour, questionToggleGraphic, cyan, "the tick of a chosen answer");
    SETTING(Colour, questionOrderButton, cyan, "grips of answers to be put in order");

    SETTING(Colour, arrowCircle1, white, "the circles around what the guide shows");
    // The two circle colours alternate: of four circles, two have this one and two have
    // arrowCircle1. Giving both the same value makes the circles uniform.
    SETTING(Colour, arrowCircle2, orange, "every second one of them");
    SETTING(Colour, arrowDirection, orange, "the arrows that lead there");
};

} // namespace lumora
