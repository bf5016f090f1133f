/*
 * Shows the settings as one panel, with section buttons, the rows of the chosen section and a
 * pager. ShowMenu creates the component at the first call, and Awake then builds the lasting parts
 * once; only the rows are destroyed and filled anew, by ShowSection. ShowPart then switches on
 * those rows that fit on the current part. Update compares the window and the headset with the
 * flags `upright`, `small` and `bent`, and only a change leads to Arrange. Arrange, RowsShown and
 * ShowPart all depend on these flags, so they must be set first.
 */
#include "library/settings/SettingsMenu.h"

#include "engine/graphics/Display.h"
#include "foundation/edition/Customization.h"
#include "foundation/language/LocalizedText.h"
#include "foundation/ports/StateManager.h"
#include "library/CardGrid.h"
#include "ui/canvases/CanvasGroupFader.h"
#include "ui/canvases/PanelCanvas.h"
#include "ui/widgets/OnScreenKeyboard.h"
#include "xr/devices/XRManager.h"

namespace lumora {

namespace {

// The button must not fit its width to its text, since Arrange gives all section buttons the same
// size. The name serves twice: as the object's name and, behind "Settings/", as the term for the
// label.
Look::ButtonParts AddSectionButton(const std::string& name, Rectangle& list) {
    auto parts = Look::AddButton(name, list, "Settings/" + name, nullptr, Look::ButtonKind::Quiet,
                                 VRButton::VRButtonTypes::GalleryMenu);
    parts.place->Get<LineLayout>()->padding = {16, 0, 16, 0};
    parts.place->Get<FitContent>()->width = false;
    auto& edition = Customization::Get().colorSettings;
    const Colour &rest = edition.uiMenuTextColor, &lit = edition.uiMenuTextColorHighlight;
    parts.button->AddColours(*parts.label, {rest, lit, lit, rest, edition.uiMenuTextColorInactive});
    return parts;
}

} // namespace

// Instance() and `sheet` are used right after Add, so Awake must have run by then. The section
// that was last open comes back, but at its first part.
void SettingsMenu::ShowMenu() {
    if (!Instance()) PanelCanvas::Create("SettingsMenu", Look::ScreenOrder::Menu + 1).GetObject().Add<SettingsMenu>();
    if (IsOpen()) return;
    SettingsMenu& menu = *Instance();
    menu.Get<PanelCanvas>()->Recentre();
    CanvasGroupFader::ShowPanel(menu.sheet->GetObject());
    menu.ShowSection(menu.section);
}

// Does not raise onClosed: only the close button does that, so a caller that hides the screen is
// not told that the user closed it. Before the first opening this does nothing.
void SettingsMenu::HideMenu() {
    if (!IsOpen()) return;
    OnScreenKeyboard::Get().HideAll();
    The().sheet->GetObject().SetActive(false);
}

bool SettingsMenu::IsOpen() { return Instance() && The().sheet->GetObject().Active(); }

// The order matters: the builders hang their parts on `sheet`, BuildPanel needs `sections`, and
// Arrange touches header, panel, pager and list, so it comes after all of them.
void SettingsMenu::Awake() {
    if (!Claim(*this)) return;
    Get<PanelCanvas>()->uprightWidth = 0;
    // The panel is wide: a viewer who looks at its far side has not turned away.
    Get<PanelCanvas>()->rotationFollow.deadzone = 110;
    // Taken once. A section that is added with AddSettingsSection after this does not appear.
    sections = SettingsSections();
    sheet = Rectangle::Create("Sheet", GetObject(), PanelCanvas::usualSize);
    BuildPanel();
    BuildPager();
    BuildHeader();
    Arrange();
    sheet->GetObject().SetActive(false);
    StateManager::appState.onChanged.Add(*this, [](auto, AppState state) {
        if (state != AppState::Menu) HideMenu();
    });
}

void SettingsMenu::BuildHeader() {
    constexpr float height = 48;
    header = Rectangle::Create("Header", *sheet);
    if (Customization::Get().appSettings.menuLogoEnabled)
        Look::AddLogo(*header, height).Place().Pin({0, 1}, {0, 0}, glm::vec2(height));
    Look::AddText("Title", *header, "Settings/Title", Look::title).Place().Pin({0, 1}, {72, 0}, {600, height});
    Look::ButtonParts close = Look::AddIconButton("Close", *header, "Dialog/Close", Look::Icon::close);
    close.place->Pin({1, 1}, {0, 0}, glm::vec2(height));
    close.button->onClick.Add(*this, [] {
        HideMenu();
        onClosed();
    });
}

void SettingsMenu::BuildPanel() {
    panel = Rectangle::Create("Panel", *sheet);
    Look::AddPanel(*panel);
    list = Rectangle::Create("Sections", *panel);
    Look::AddPanel(*list);
    for (size_t i = 0; i < sections.size(); i++) {
        sectionButtons.push_back(AddSectionButton(sections[i].name, *list));
        sectionButtons.back().button->onClick.Add(*this, [this, i] { ShowSection(i); });
    }
}

void SettingsMenu::BuildPager() {
    pager = Rectangle::Create("Pages", *sheet);
    Look::AddSmallPlate(*pager);
    partNumber = Look::AddText("Number", *pager, {}, Look::name, Look::white, AlignX::Centre);
    // `by` is -1 or 1 and also chooses the side: 1 pins the button to the right edge and 4
    // inwards, -1 to the left edge and 4 inwards. `part` is read at the click, and ShowPart clamps
    // the result.
    auto addButton = [this](const char* name, const char* icon, int by) {
        auto parts = Look::AddIconButton(name, *pager, fmt::format("TourMenu/{}", name), icon, Look::ButtonKind::Quiet);
        parts.place->Pin({by > 0, 0.5f}, {-4 * by, 0}, glm::vec2(48));
        parts.button->onClick.Add(*this, [this, by] { ShowPart(part + by); });
        return parts.button;
    };
    previous = addButton("Previous", Look::Icon::back, -1);
    next = addButton("Next", Look::Icon::forward, 1);
}

// The three flags exclude each other: a headset is neither upright nor small, and an upright
// window is never small, whatever its size. A small window shows 5 rows instead of 6, so the parts
// must be counted again: 12 rows make 2 parts of 6, but 3 of 5.
void SettingsMenu::Update() {
    constexpr float readable = 0.9f;
    glm::vec2 screen = Display::Size(), shape = screen / PanelCanvas::usualSize;
    bool inHeadset = XRManager::vrActive, tall = !inHeadset && screen.x < screen.y;
    bool narrow = !inHeadset && !tall && std::min(shape.x, shape.y) < readable;
    if (bent == inHeadset && upright == tall && small == narrow) return;
    bent = inHeadset;
    upright = tall;
    small = narrow;
    Arrange();
    if (rows) ShowPart(part);
}

// All sizes are in units of the canvas, whose reference is set to the whole sheet. The wide layout
// gives a panel of 1152 by 58 + 72 * 6 = 490 and, with its margins, a sheet of 1280 by 720.
void SettingsMenu::Arrange() {
    constexpr float inset = 25, gap = 8;
    const float top = small ? 16 : 32, panelTop = small ? 80 : 112, belowPanel = small ? 80 : 118;
    const glm::vec2 button{upright ? 200 : small ? 150 : 232, small ? 42 : 48};
    // Rounds up: 7 sections in 3 columns need (7 + 2) / 3 = 3 lines, which take 25 + 3 * 56 = 193
    // above the rows.
    int columns = upright ? 3 : 1, lines = (int(sections.size()) + columns - 1) / columns;
    float side = upright || small ? 16 : 64, above = upright ? inset + float(lines) * (button.y + gap) : 0;
    glm::vec2 size{upright ? 668
                   : small ? 768
                           : 1152,
                   58 + 72 * RowsShown() + above},
        whole = size + glm::vec2(2 * side, panelTop + belowPanel);
    Get<PanelCanvas>()->reference = whole;
    // The header takes the place of the menu's own.
    sheet->Pin({0.5f, upright ? 1 : 0.5f}, {0, 0}, whole);
    header->Pin({0, 1}, {side, -top}, {size.x, 48});
    panel->Pin({0, 1}, {side, -panelTop}, size);
    pager->Pin({1, 1}, {-side, -panelTop - size.y - 16}, {216, 56});
    for (int i = 0; i < int(sectionButtons.size()); i++) {
        glm::vec2 corner = inset + (button + gap) * glm::vec2(i % columns, i / columns);
        sectionButtons[size_t(i)].place->Pin({0, 1}, {corner.x, -corner.y}, button);
    }
    // Left, bottom, right and top. In a wide window the left margin leaves room for the column of
    // buttons, 232 + 73 = 305; upright, the top margin leaves it for their lines.
    rowsMargins = {upright ? 33 : button.x + (small ? 45 : 73), inset, small ? 25 : 33, 13 + above};
    // Takes back the depth and the turn that Bend has given the parts, or they would stay when the
    // headset is no longer in use.
    for (auto& part : {header, panel, pager, list}) part->SetDepth(0).GetObject().SetLocalRotation({1, 0, 0, 0});
    list->Fill().Get<Plate>()->SetEnabled(bent);
    // Bend reads the sizes and places set above and changes the left margin, so it stands between
    // them and PlaceRows.
    if (bent) Bend();
    if (rows) PlaceRows();
}

/// Bends the wide panel, whose far ends could not be read: the sections stand beside the rows, and both face the
/// viewer.
void SettingsMenu::Bend() {
    constexpr float width = 720, sectionsWidth = 282, toPanel = 11.2f, toSections = -36.8f;
    glm::vec2 middle = sheet->Size() / 2.0f;
    auto place = [&](Rectangle& part, float wide) {
        // The height of the part's middle above that of the sheet. For the panel this is -112 -
        // 245 + 360 = 3, for the header -32 - 24 + 360 = 304.
        float height = part.Position().y - part.Size().y / 2 + middle.y;
        CardGrid::PlaceOnBow(part.SetSizeOffset({wide, part.Size().y}), toPanel, height);
    };
    place(*header, width);
    place(*pager, pager->Size().x);
    place(*panel, width);
    list->SetAnchors(glm::vec2(0.5f), glm::vec2(0.5f)).SetSizeOffset({sectionsWidth, panel->Size().y});
    CardGrid::PlaceOnBow(*list, toSections, 0);
    // The sections no longer cover the left of the panel, so the rows get the same margin on both
    // sides, 33 instead of 305.
    rowsMargins.x = rowsMargins.z;
}

void SettingsMenu::PlaceRows() { rows->Fill(rowsMargins.x, rowsMargins.y, rowsMargins.z, rowsMargins.w); }

/// Builds the section anew each time, since an edition or a device may allow other settings by now.
void SettingsMenu::ShowSection(size_t index) {
    section = index;
    for (size_t i = 0; i < sectionButtons.size(); i++) {
        sectionButtons[i].button->SetChosen(i == section);
        sectionButtons[i].label->SetWeight(i == section ? FontWeight::Bold : FontWeight::Medium);
    }
    // The old rows go with their controls. ShowPart comes last, since it counts the rows that
    // `fill` has added.
    if (rows) rows->GetObject().Destroy();
    LineLayout& column = Look::AddColumn(sections[section].name, *panel, 0);
    column.fillAcross = true;
    rows = column.Get<Rectangle>();
    PlaceRows();
    SettingsPage page(*rows);
    sections[section].fill(page);
    ShowPart(0);
}

// Any number may be wanted, since it is clamped. With 6 rows to a part, 13 rows make (13 + 5) / 6
// = 3 parts. A section without rows still counts as one part, which keeps the upper limit of the
// clamp from falling below 0.
void SettingsMenu::ShowPart(int wanted) {
    // The search must include inactive rows, as those of the other parts have been switched off
    // below.
    auto all = rows->GetObject().GetAllBelow<SettingsRow>(true);
    int count = int(all.size()), parts = std::max((count + RowsShown() - 1) / RowsShown(), 1);
    part = std::clamp(wanted, 0, parts - 1);
    for (int i = 0; i < count; i++) {
        // The row with index 7 is in part 7 / 6 = 1 and has a line above it; index 6 is the first
        // of that part and has none.
        all[i]->GetObject().SetActive(i / RowsShown() == part);
        all[i]->ShowLineAbove(i % RowsShown() != 0);
    }
    pager->GetObject().SetActive(parts > 1);
    previous->SetInteractable(part > 0);
    next->SetInteractable(part < parts - 1);
    partNumber->GetObject().GetOrAdd<LocalizedText>().SetTerm("TourMenu/Page",
                                                              {std::to_string(part + 1), std::to_string(parts)});
}

} // namespace lumora
