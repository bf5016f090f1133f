/*
 * Makes the building blocks of the interface: plates, texts, icons, buttons and progress rings.
 * Each helper adds its components to a given place or to a new child of it, and returns them so
 * that the caller can adjust them further. AddButton joins the simpler helpers and ends with
 * AddStates, which gives the ground and the letters their colours for each state. Usual and quiet
 * buttons take these from the edition's settings, main buttons from fixed colours.
 */
#include "ui/Look.h"

#include "foundation/Customization.h"

namespace lumora::Look {

// The plate goes on the place's own object, not on a child, so what is later put into the place
// belongs to the same panel or button.
Plate& AddPlate(Rectangle& place, float radius, const Colour& colour, float border, const Colour& borderColour) {
    Plate& plate = place.GetObject().Add<Plate>().SetRadius(radius).SetBorder(border, borderColour);
    plate.SetTint(colour);
    return plate;
}

Plate& AddPanel(Rectangle& place) {
    return AddPlate(place, 20, Customization::Get().colorSettings.dialogBackground, 1, edge).SetShadow(10, 30, shade);
}

Plate& AddSmallPlate(Rectangle& place) { return AddPlate(place, 12, ink, 1, edge).SetShadow(2, 8, shade); }

Label& AddText(std::string objectName, Rectangle& parent, std::string_view words, const TextStyle& style,
               const Colour& colour, AlignX align) {
    // Fills the whole parent; a caller who needs margins narrows it afterwards, as AddButton does.
    Label& label = Rectangle::Create(std::move(objectName), parent).Fill().GetObject().Add<Label>();
    label.SetStyle(style);
    label.SetAlignment(align, AlignY::Middle);
    label.SetText(words);
    label.SetTint(colour);
    // The words are no target themselves, so that pointing at them counts for what they stand on.
    label.pointerTarget = false;
    return label;
}

Label& AddIcon(std::string objectName, Rectangle& parent, const char* icon, float size, const Colour& colour) {
    Label& label = Rectangle::Create(std::move(objectName), parent, glm::vec2(size)).GetObject().Add<Label>();
    // Box, letter size and line height are the same, which keeps the sign in the middle of its
    // square.
    label.SetStyle({.font = "Phosphor", .size = size, .lineHeight = size});
    label.SetAlignment(AlignX::Centre, AlignY::Middle);
    label.SetText(icon);
    label.SetTint(colour);
    label.pointerTarget = false;
    return label;
}

static void AddStates(const ButtonParts& parts, ButtonKind kind) {
    auto& colours = Customization::Get().colorSettings;
    StateColours ground = colours.dialogButtons;
    // The two text colours change places with the state: at rest and when selected the letters
    // have the highlight colour, when pointed at or pressed the plain one.
    StateColours letters{.normal = colours.uiButtonTextColorHighlight,
                         .highlighted = colours.uiButtonTextColor,
                         .pressed = colours.uiButtonTextColor,
                         .selected = colours.uiButtonTextColorHighlight,
                         .disabled = colours.uiButtonColorInactive};
    if (kind == ButtonKind::Main) {
        ground = {.normal = white, .highlighted = sun, .pressed = ember, .selected = white, .disabled = none};
        letters = {.normal = ink, .highlighted = ink, .pressed = ink, .selected = ink, .disabled = edge};
    } else if (kind == ButtonKind::Quiet) {
        // Just the resting ground becomes clear; the other states keep their colours, so the
        // button's ground appears when it is pointed at.
        ground.normal.a = 0;
    }
    parts.button->AddColours(*parts.plate, ground);
    // A button may have words, an icon or both; the part that is missing is null.
    for (Label* part : {parts.label, parts.icon})
        if (part) parts.button->AddColours(*part, letters);
}

ButtonParts AddButton(std::string objectName, Rectangle& parent, std::string_view words, const char* icon,
                      ButtonKind kind) {
    constexpr float height = 48, side = 20, iconSize = 24, gap = 10;
    ButtonParts parts;
    // Starts as a square of 48 by 48, and stays so when there are no words.
    parts.place = &Rectangle::Create(std::move(objectName), parent, {height, height});
    parts.plate = &AddPlate(*parts.place, 12, rise);
    parts.button = &parts.place->GetObject().Add<lumora::Button>();
    if (icon) parts.icon = &AddIcon("Icon", *parts.place, icon, iconSize);
    if (!words.empty()) {
        // Where the words begin: 20 + 24 + 10 = 54 with an icon, 20 without.
        float start = side + (icon ? iconSize + gap : 0);
        parts.label = &AddText("Text", *parts.place, words, name);
        parts.label->Place().Fill(start, 0, side, 0);
        // The width follows the words: 100 units of text beside an icon make 54 + 100 + 20 = 174.
        // Words that are changed later don't pass through here.
        parts.place->SetSizeOffset({start + parts.label->SizeFor(0).x + side, height});
        // AddIcon has put the icon in the middle, which is right for a square button; beside words
        // it moves to the left margin.
        if (icon) parts.icon->Place().Pin({0, 0.5f}, {side, 0}, glm::vec2(iconSize));
    }
    // Comes last, since it needs the plate, the button, and whichever of label and icon were made.
    AddStates(parts, kind);
    return parts;
}

// Two rings, one on the other: the track, and above it the part that is filled, which starts at 0.
// The upper one is returned, so the caller's SetFill moves the progress and leaves the track
// whole.
Ring& AddProgressRing(std::string objectName, Rectangle& parent, float size, float thickness, const Colour& track) {
    Rectangle& place = Rectangle::Create(std::move(objectName), parent, glm::vec2(size));
    Ring& behind = place.GetObject().Add<Ring>().SetThickness(thickness);
    behind.SetTint(track);
    behind.pointerTarget = false;
    Ring& filled = Rectangle::Create("Part", place).Fill().GetObject().Add<Ring>().SetThickness(thickness).SetFill(0);
    filled.SetTint(sun);
    filled.pointerTarget = false;
    return filled;
}

} // namespace lumora::Look
