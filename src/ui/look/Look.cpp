#include "ui/look/Look.h"

#include "engine/base/Files.h"
#include "engine/ui/Canvas.h"
#include "foundation/edition/Customization.h"
#include "foundation/language/LanguageTools.h"
#include "foundation/language/LocalizedText.h"
#include "ui/look/ButtonTip.h"

namespace lumora::Look {

Plate& AddPlate(Rectangle& place, float radius, const Colour& colour, float border, const Colour& borderColour) {
    Plate& plate = place.GetObject().Add<Plate>().SetRadius(radius).SetBorder(border, borderColour);
    plate.SetTint(colour);
    return plate;
}

Plate& AddPanel(Rectangle& place) {
    return AddPlate(place, 20, Customization::Get().colorSettings.dialogBackground, 1, edge).SetShadow(10, 30, shade);
}

Plate& AddSmallPlate(Rectangle& place) { return AddPlate(place, 12, ink, 1, edge).SetShadow(2, 8, shade); }

static LineLayout& AddLine(std::string objectName, Rectangle& parent, float spacing, bool column) {
    auto& line = Rectangle::Create(std::move(objectName), parent).GetObject().Add<LineLayout>();
    line.column = column;
    line.spacing = spacing;
    line.alignment = {0, column ? 1 : 0.5f};
    return line;
}

LineLayout& AddColumn(std::string objectName, Rectangle& parent, float spacing) {
    return AddLine(std::move(objectName), parent, spacing, true);
}

LineLayout& AddRow(std::string objectName, Rectangle& parent, float spacing) {
    return AddLine(std::move(objectName), parent, spacing, false);
}

void TakeRest(Rectangle& member) {
    auto& wish = member.GetObject().GetOrAdd<LayoutElement>();
    wish.preferred.x = 0;
    wish.flexible.x = 1;
}

Rectangle& AddPanelColumn(std::string objectName, Rectangle& parent, float width, float spacing) {
    constexpr float border = 1, inset = 24;
    LineLayout& column = AddColumn(std::move(objectName), parent, spacing);
    column.padding = glm::vec4(border + inset);
    column.fillAcross = true;
    column.GetObject().Add<FitContent>().height = true;
    Rectangle& panel = *column.Get<Rectangle>();
    AddPanel(panel);
    return panel.SetSizeOffset({width, 0});
}

void SetWords(Label& label, std::string_view words) {
    Object& object = label.GetObject();
    auto* term = object.Get<LocalizedText>();
    if (LanguageTools::HasTranslation(words)) {
        (term ? *term : object.Add<LocalizedText>()).SetTerm(std::string(words));
        return;
    }
    if (term) term->Destroy();
    label.SetText(words);
}

Label& AddText(std::string objectName, Rectangle& parent, std::string_view words, const TextStyle& style,
               const Colour& colour, AlignX align) {
    Label& label = Rectangle::Create(std::move(objectName), parent).Fill().GetObject().Add<Label>();
    label.SetStyle(style);
    label.SetAlignment(align, AlignY::Middle);
    SetWords(label, words);
    label.SetTint(colour);
    label.pointerTarget = false;
    return label;
}

Label& AddIcon(std::string objectName, Rectangle& parent, const char* icon, float size, const Colour& colour) {
    Rectangle& place = Rectangle::Create(std::move(objectName), parent, glm::vec2(size));
    auto& wish = place.GetObject().Add<LayoutElement>();
    wish.smallest = wish.preferred = glm::vec2(size);
    Label& label = place.GetObject().Add<Label>();
    label.SetStyle({.font = "Phosphor", .size = size, .lineHeight = size});
    label.SetAlignment(AlignX::Centre, AlignY::Middle);
    label.SetText(icon);
    label.SetTint(colour);
    label.pointerTarget = false;
    return label;
}

void BadgeParts::SetColour(const Colour& colour) const {
    float lightness = glm::dot(glm::vec3(colour), glm::vec3(0.299f, 0.587f, 0.114f));
    plate->SetTint(colour);
    icon->SetTint(lightness < 0.5f ? white : ink);
}

BadgeParts AddBadge(std::string objectName, Rectangle& parent, const char* icon, const Colour& colour) {
    constexpr float size = 40;
    BadgeParts parts;
    parts.place = &Rectangle::Create(std::move(objectName), parent, glm::vec2(size));
    parts.place->GetObject().Add<LayoutElement>().preferred = glm::vec2(size);
    parts.plate = &AddPlate(*parts.place, size / 2, colour);
    parts.icon = &AddIcon("Icon", *parts.place, icon, 24);
    parts.SetColour(colour);
    return parts;
}

namespace {

/// The colours of icons and texts, which contrast with the button's ground.
StateColours ColoursOfWords(ButtonKind kind, const Colour& atRest, const Colour& lit) {
    auto& colours = Customization::Get().colorSettings;
    if (kind == ButtonKind::Main)
        return {.normal = ink, .highlighted = ink, .pressed = ink, .selected = ink, .disabled = edge};
    return {.normal = atRest,
            .highlighted = lit,
            .pressed = lit,
            .selected = kind == ButtonKind::Quiet ? atRest : colours.mainColor,
            .disabled = colours.uiButtonColorInactive};
}

StateColours ColoursOfGround(ButtonKind kind, VRButton::VRButtonTypes type) {
    StateColours ground = VRButton::ColoursFor(type);
    if (kind == ButtonKind::Main) ground = {.normal = white, .highlighted = sun, .pressed = ember, .selected = white};
    if (kind == ButtonKind::Quiet) ground.normal.a = 0;
    if (kind == ButtonKind::Usual) ground.selected = ink;
    ground.disabled = none;
    return ground;
}

void AddStates(const ButtonParts& parts, ButtonKind kind, VRButton::VRButtonTypes type) {
    parts.button->AddColours(*parts.plate, ColoursOfGround(kind, type));
    auto& edition = Customization::Get().colorSettings;
    if (parts.label)
        parts.button->AddColours(*parts.label,
                                 ColoursOfWords(kind, edition.uiButtonTextColorHighlight, edition.uiButtonTextColor));
    if (parts.icon)
        parts.button->AddColours(*parts.icon,
                                 ColoursOfWords(kind, edition.uiButtonIconColor, edition.uiButtonIconColorHighlight));
    if (kind == ButtonKind::Quiet) return;
    parts.button->onState.Add(*parts.plate, [&plate = *parts.plate, kind, drawn = false](auto state) mutable {
        bool disabled = state == Selectable::State::Disabled;
        bool chosen = state == Selectable::State::Selected && kind == ButtonKind::Usual;
        bool before = std::exchange(drawn, disabled || chosen);
        if (drawn || before)
            plate.SetBorder(drawn ? 2 : 0, disabled ? rise : Customization::Get().colorSettings.mainColor);
    });
}

} // namespace

ButtonParts AddButton(std::string objectName, Rectangle& parent, std::string_view words, const char* icon,
                      ButtonKind kind, VRButton::VRButtonTypes type) {
    constexpr float height = 48;
    bool quiet = kind == ButtonKind::Quiet;
    LineLayout& row = AddRow(std::move(objectName), parent, quiet ? 12 : 10);
    float side = words.empty() ? 0 : quiet && icon ? 16 : 20;
    row.padding = {side, 0, side, 0};
    row.alignment = {quiet && !words.empty() ? 0 : 0.5f, 0.5f};
    Object& object = row.GetObject();
    auto& size = object.Add<LayoutElement>();
    size.smallest = glm::vec2(height);
    size.preferred.y = height;
    // Below a layout, the button gets its width from that.
    if (!parent.GetObject().Get<LayoutGroup>()) object.Add<FitContent>().width = true;

    ButtonParts parts;
    parts.place = &object.Get<Rectangle>()->SetSizeOffset(glm::vec2(height));
    parts.plate = &AddPlate(*parts.place, 12, rise);
    // A button without a panel has the picture behind it, and gets a shadow.
    if (!quiet && parent.GetObject().Get<Canvas>() && !parent.GetObject().Get<Plate>())
        parts.plate->SetShadow(2, 8, Customization::Get().colorSettings.uiButtonShadowColor);
    parts.button = &object.Add<VRButton>();
    if (icon) parts.icon = &AddIcon("Icon", *parts.place, icon, quiet ? 20 : 24);
    if (!words.empty()) parts.label = &AddText("Text", *parts.place, words, OneLine(name));
    parts.button->buttonText = parts.label;
    if (parts.label && quiet) parts.label->SetWeight(FontWeight::Medium);
    AddStates(parts, kind, type);
    parts.place->LayOutNow();
    return parts;
}

ButtonParts AddIconButton(std::string objectName, Rectangle& parent, std::string_view words, const char* icon,
                          ButtonKind kind, VRButton::VRButtonTypes type) {
    ButtonParts parts = AddButton(std::move(objectName), parent, {}, icon, kind, type);
    parts.place->GetObject().Add<ButtonTip>().SetWords(words);
    return parts;
}

Ring& AddProgressRing(std::string objectName, Rectangle& parent, float size, float thickness, const Colour& track) {
    Rectangle& place = Rectangle::Create(std::move(objectName), parent, glm::vec2(size));
    Ring& behind = place.GetObject().Add<Ring>().SetThickness(thickness);
    behind.SetTint(track);
    behind.pointerTarget = false;
    Ring& filled = Rectangle::Create("Part", place).Fill().GetObject().Add<Ring>().SetThickness(thickness).SetFill(0);
    filled.SetTint(Customization::Get().colorSettings.mainColor);
    filled.pointerTarget = false;
    return filled;
}

Ring& AddTurningRing(std::string objectName, Rectangle& parent) {
    Ring& ring = AddProgressRing(std::move(objectName), parent, 48, 5, edge).SetFill(0.25f);
    Tween::Float(ring, "turn", 0, 360, {.seconds = 1, .ease = Ease::Linear, .cycles = 0},
                 [&ring](float angle) { ring.SetStart(angle); });
    return ring;
}

Picture& AddLogo(Rectangle& parent, float size) {
    Picture& logo = Rectangle::Create("Logo", parent, glm::vec2(size)).GetObject().Add<Picture>();
    logo.pointerTarget = false;
    // The picture is sharp on a screen with four times the usual density. Reading the SVG itself would cost 10 MB at
    // every start.
    if (auto file = ReadFile(Folders::Assets() / "icons" / "logo.png"))
        logo.SetTexture(Texture::Create(LevelsOf(DecodeImage(*file, 4 * int(size)))));
    return logo;
}

Rectangle& AddLookSign(std::string objectName, Rectangle& parent, float size, const Colour& colour) {
    constexpr float whole = 0.95f, line = 0.07f, sector = 0.82f, angle = 64, direction = 40;
    Rectangle& place = Rectangle::Create(std::move(objectName), parent, glm::vec2(size));
    place.GetObject().Add<LayoutElement>().preferred = glm::vec2(size);
    auto add = [&](const char* part, float width) -> Ring& {
        Ring& ring = Rectangle::Create(part, place, glm::vec2(width * size)).GetObject().Add<Ring>();
        ring.SetTint(colour);
        ring.pointerTarget = false;
        return ring;
    };
    add("Ring", whole).SetThickness(line * size);
    add("View", sector).SetStart(direction - angle / 2).SetFill(angle / 360);
    return place;
}

} // namespace lumora::Look
