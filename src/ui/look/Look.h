#pragma once

#include "engine/ui/Graphic.h"
#include "engine/ui/Widgets.h"
#include "ui/look/DrawingOrder.h"
#include "ui/widgets/VRButton.h"
#include "ui/widgets/VRInputField.h"
#include "ui/widgets/VRSlider.h"
#include "ui/widgets/VRToggle.h"

#include <string>
#include <string_view>

namespace lumora {

/// The player's look: its colours, its fonts and the parts of panels. A unit is a pixel at 1280 x 720.
namespace Look {

constexpr Colour Hex(unsigned rgb, float opacity = 1) {
    return {float(rgb >> 16) / 255, float(rgb >> 8 & 255) / 255, float(rgb & 255) / 255, opacity};
}
inline constexpr Colour deep = Hex(0x0a1a1f), ink = Hex(0x10272e), rise = Hex(0x1f3d46), edge = Hex(0x557780),
                        mist = Hex(0xb9cccf), white = Hex(0xffffff), sun = Hex(0xffcb47), ember = Hex(0xe3a11f),
                        leaf = Hex(0x79d9a6), clay = Hex(0xff9a82), none{0}, shade = Hex(0, 0.4f);

inline const TextStyle title{.size = 32, .weight = FontWeight::Bold, .lineHeight = 40};
inline const TextStyle heading{.size = 24, .weight = FontWeight::Bold, .lineHeight = 32};
inline const TextStyle name{.size = 18, .weight = FontWeight::Bold, .lineHeight = 26};
inline const TextStyle text{.size = 18, .lineHeight = 26};
inline const TextStyle small{.size = 15, .weight = FontWeight::Medium, .lineHeight = 20};

/// A text that does not fit ends in dots.
inline TextStyle OneLine(TextStyle style) {
    style.maxLines = 1;
    return style;
}

/// For texts from outside: tags are shown as they are written.
inline TextStyle Plain(TextStyle style) {
    style.tags = false;
    return style;
}

/// Letters of the icon font, and of our own font.
namespace Icon {
inline constexpr const char *nextPlace = "\uF3DF", *otherTour = "\uFA99", *locked = "\uF96A", *text = "\uE000",
                            *picture = "\uF947", *document = "\uF8DA", *webPage = "\uF58E", *model = "\uF88A",
                            *play = "\uF9E7", *pause = "\uF9C9", *command = "\uF959", *sound = "\uFA4D",
                            *soundOff = "\uFA51", *failed = "\uFAC7", *microphone = "\uF982", *microphoneOff = "\uF983",
                            *offline = "\uF753", *menu = "\uF5D6", *settings = "\uF578", *close = "\uF759",
                            *back = "\uF441", *forward = "\uF442", *down = "\uF440", *plus = "\uF661",
                            *minus = "\uF5F6", *tick = "\uF465", *favourite = "\uFA5D", *download = "\uF4E4",
                            *startAgain = "\uF39F", *allTours = "\uFA5A", *drag = "\uF598", *grip = "\uF4DC",
                            *followMe = "\uF64F", *lookHere = "\uF977", *watched = "\uF8C7", *guide = "\uF889",
                            *pointer = "\uF59A", *paste = "\uF862", *erase = "\uF7D9", *capitals = "\uF7A4",
                            *enter = "\uF3A3", *noFavourite = "\uF6DF", *bin = "\uFA9E", *stop = "\uFA62";
inline constexpr const char *controllers = "\uF902", *hidden = "\uF8C8", *screen = "\uF987", *magnifier = "\uF5E8",
                            *recentre = "\uF4AF";
} // namespace Icon

/// Adds a rounded rectangle with its border and shadow to the rectangle's own object.
Plate& AddPlate(Rectangle& place, float radius, const Colour& colour, float border = 0,
                const Colour& borderColour = none);
/// Add the ground of a panel, and of a small plate over the picture.
Plate& AddPanel(Rectangle& place);
Plate& AddSmallPlate(Rectangle& place);

/// Add a layout whose members stand below or beside each other. It is as high and as wide as they need.
LineLayout& AddColumn(std::string objectName, Rectangle& parent, float spacing = 12);
LineLayout& AddRow(std::string objectName, Rectangle& parent, float spacing = 12);
/// Gives a member of a row the width that the others leave, whatever its content needs.
void TakeRest(Rectangle& member);
/// Adds a panel with a column in it, in the middle of its parent: as wide as given, and as high as its content.
Rectangle& AddPanelColumn(std::string objectName, Rectangle& parent, float width, float spacing = 12);

/// `words` is plain text or a term of LanguageTools, which is then shown in the user's language.
void SetWords(Label& label, std::string_view words);
/// Adds a text in a rectangle of its own that fills the parent, centred vertically.
Label& AddText(std::string objectName, Rectangle& parent, std::string_view words, const TextStyle& style,
               const Colour& colour = white, AlignX align = AlignX::Left);
/// Adds a letter of the icon font, in a square of its size, in the middle of the parent.
Label& AddIcon(std::string objectName, Rectangle& parent, const char* icon, float size, const Colour& colour = white);
/// A round plate with an icon, before the heading of a panel.
struct BadgeParts {
    Rectangle* place = nullptr;
    Plate* plate = nullptr;
    Label* icon = nullptr;
    /// Also changes the icon's colour so that it stays readable.
    void SetColour(const Colour& colour) const;
};
BadgeParts AddBadge(std::string objectName, Rectangle& parent, const char* icon, const Colour& colour);

/// A button's look at rest. A panel has at most one white button (Main). Quiet buttons are rows in lists. They leave
/// room for an icon when one is given, even an empty one.
enum class ButtonKind { Usual, Main, Quiet };

/// A button and its parts, with all its states.
struct ButtonParts {
    Rectangle* place = nullptr;
    VRButton* button = nullptr;
    Plate* plate = nullptr;
    /// Null when the button has none.
    Label *label = nullptr, *icon = nullptr;
};
/// Adds a button, 48 high and as wide as its text needs. `type` selects the edition's colours.
ButtonParts AddButton(std::string objectName, Rectangle& parent, std::string_view words, const char* icon = nullptr,
                      ButtonKind kind = ButtonKind::Usual,
                      VRButton::VRButtonTypes type = VRButton::VRButtonTypes::Dialog);
/// Adds a square button with an icon. Its text appears above it after a moment under the pointer.
ButtonParts AddIconButton(std::string objectName, Rectangle& parent, std::string_view words, const char* icon,
                          ButtonKind kind = ButtonKind::Usual,
                          VRButton::VRButtonTypes type = VRButton::VRButtonTypes::Dialog);

/// Adds a switch: a knob in a track.
VRToggle& AddSwitch(std::string objectName, Rectangle& parent);
/// Adds a row to choose, 56 high: with a ring if only one below the parent can be chosen, else with a box.
VRToggle& AddAnswer(std::string objectName, Rectangle& parent, std::string_view words, bool isRadio = true);
/// Adds a button that shows the chosen text; the list opens below it as a panel.
Dropdown& AddDropdown(std::string objectName, Rectangle& parent, float width);
/// Adds a line with a head. Pointers meet it over a height of 48.
VRSlider& AddSlider(std::string objectName, Rectangle& parent, float width);
/// Adds a field for a line of text, 48 high. A wide field has a sign at its end that pastes. The placeholder shows
/// while the field is empty.
VRInputField& AddField(std::string objectName, Rectangle& parent, float width, std::string_view placeholder = {});

/// Adds a bar in the margin at the right of a view that shows how far it is scrolled. It is hidden while there is
/// nothing to scroll.
ScrollBar& AddScrollBar(Rectangle& view);

/// Adds a sign for work in progress: a ring that fills.
Ring& AddProgressRing(std::string objectName, Rectangle& parent, float size, float thickness, const Colour& track);
/// Adds a sign for work of unknown length: a quarter of a ring that turns.
Ring& AddTurningRing(std::string objectName, Rectangle& parent);
/// Adds the player's logo, in a square in the middle of the parent.
Picture& AddLogo(Rectangle& parent, float size);
/// Adds a sign for a direction of view: a ring with the visible part marked.
Rectangle& AddLookSign(std::string objectName, Rectangle& parent, float size, const Colour& colour);

} // namespace Look
} // namespace lumora
