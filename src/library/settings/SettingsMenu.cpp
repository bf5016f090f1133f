#include "library/settings/SettingsMenu.h"

#include "foundation/edition/Customization.h"
#include "foundation/language/LocalizedText.h"
#include "foundation/ports/StateManager.h"
#include "ui/canvases/CanvasGroupFader.h"
#include "ui/canvases/PanelCanvas.h"
#include "ui/widgets/OnScreenKeyboard.h"

namespace lumora {

namespace {

constexpr glm::vec2 settingsPanelCorner{64, -112}, settingsPanelSize{1152, 490};
constexpr int settingsRowsShown = 6;

Look::ButtonParts AddSectionButton(const std::string& name, Rectangle& list) {
    auto parts = Look::AddButton(name, list, "Settings/" + name, nullptr, Look::ButtonKind::Quiet,
                                 VRButton::VRButtonTypes::GalleryMenu);
    parts.place->Get<LineLayout>()->padding = {16, 0, 16, 0};
    auto& edition = Customization::Get().colorSettings;
    const Colour &rest = edition.uiMenuTextColor, &lit = edition.uiMenuTextColorHighlight;
    parts.button->AddColours(*parts.label, {rest, lit, lit, rest, edition.uiMenuTextColorInactive});
    return parts;
}

} // namespace

void SettingsMenu::ShowMenu() {
    if (!Instance()) PanelCanvas::Create("SettingsMenu", Look::ScreenOrder::Menu + 1).GetObject().Add<SettingsMenu>();
    if (IsOpen()) return;
    SettingsMenu& menu = *Instance();
    menu.Get<PanelCanvas>()->Recentre();
    CanvasGroupFader::ShowPanel(menu.sheet->GetObject());
    menu.ShowSection(menu.section);
}

void SettingsMenu::HideMenu() {
    if (!IsOpen()) return;
    OnScreenKeyboard::Get().HideAll();
    Instance()->sheet->GetObject().SetActive(false);
}

bool SettingsMenu::IsOpen() { return Instance() && Instance()->sheet->GetObject().Active(); }

void SettingsMenu::Awake() {
    if (!Claim(*this)) return;
    // It is wide: a look at its far side is no turning away.
    Get<PanelCanvas>()->rotationFollow.deadzone = 110;
    sections = SettingsSections();
    sheet = Rectangle::Create("Sheet", GetObject(), PanelCanvas::usualSize);
    BuildPanel();
    BuildPager();
    BuildHeader();
    sheet->GetObject().SetActive(false);
    StateManager::appState.onChanged.Add(*this, [](auto, AppState state) {
        if (state != AppState::Menu) HideMenu();
    });
}

void SettingsMenu::BuildHeader() {
    constexpr float top = -32, height = 48, side = settingsPanelCorner.x;
    if (Customization::Get().appSettings.menuLogoEnabled)
        Look::AddLogo(*sheet, height).Place().Pin({0, 1}, {side, top}, glm::vec2(height));
    Look::AddText("Title", *sheet, "Settings/Title", Look::title).Place().Pin({0, 1}, {side + 72, top}, {600, height});
    Look::ButtonParts close = Look::AddIconButton("Close", *sheet, "Dialog/Close", Look::Icon::close);
    close.place->Pin({1, 1}, {-side, top}, glm::vec2(height));
    close.button->onClick.Add(*this, [] {
        HideMenu();
        onClosed();
    });
}

void SettingsMenu::BuildPanel() {
    constexpr float inset = 25, listWidth = 232;
    panel = Rectangle::Create("Panel", *sheet).Pin({0, 1}, settingsPanelCorner, settingsPanelSize);
    Look::AddPanel(*panel);
    LineLayout& column = Look::AddColumn("Sections", *panel, 8);
    column.fillAcross = true;
    Rectangle& list =
        column.Get<Rectangle>()->Pin({0, 1}, {inset, -inset}, {listWidth, settingsPanelSize.y - 2 * inset});
    for (size_t i = 0; i < sections.size(); i++) {
        sectionButtons.push_back(AddSectionButton(sections[i].name, list));
        sectionButtons.back().button->onClick.Add(*this, [this, i] { ShowSection(i); });
    }
}

void SettingsMenu::BuildPager() {
    pager = Rectangle::Create("Pages", *sheet).Pin({1, 1}, {-settingsPanelCorner.x, -618}, {216, 56});
    Look::AddSmallPlate(*pager);
    partNumber = Look::AddText("Number", *pager, {}, Look::name, Look::white, AlignX::Centre);
    auto addButton = [this](const char* name, const char* icon, int by) {
        auto parts = Look::AddIconButton(name, *pager, fmt::format("TourMenu/{}", name), icon, Look::ButtonKind::Quiet);
        parts.place->Pin({by > 0, 0.5f}, {-4 * by, 0}, glm::vec2(48));
        parts.button->onClick.Add(*this, [this, by] { ShowPart(part + by); });
    };
    addButton("Previous", Look::Icon::back, -1);
    addButton("Next", Look::Icon::forward, 1);
}

/// Anew each time: what an edition or a device allows may have changed.
void SettingsMenu::ShowSection(size_t index) {
    section = index;
    for (size_t i = 0; i < sectionButtons.size(); i++) {
        sectionButtons[i].button->SetChosen(i == section);
        sectionButtons[i].label->SetWeight(i == section ? FontWeight::Bold : FontWeight::Medium);
    }
    if (rows) rows->GetObject().Destroy();
    LineLayout& column = Look::AddColumn(sections[section].name, *panel, 0);
    column.fillAcross = true;
    rows = column.Get<Rectangle>()->Fill(305, 25, 33, 13);
    SettingsPage page(*rows);
    sections[section].fill(page);
    ShowPart(0);
}

void SettingsMenu::ShowPart(int wanted) {
    auto all = rows->GetObject().GetAllBelow<SettingsRow>(true);
    int count = int(all.size()), parts = std::max((count + settingsRowsShown - 1) / settingsRowsShown, 1);
    part = (wanted + parts) % parts;
    for (int i = 0; i < count; i++) {
        all[i]->GetObject().SetActive(i / settingsRowsShown == part);
        all[i]->ShowLineAbove(i % settingsRowsShown != 0);
    }
    pager->GetObject().SetActive(parts > 1);
    partNumber->GetObject().GetOrAdd<LocalizedText>().SetTerm("TourMenu/Page",
                                                              {std::to_string(part + 1), std::to_string(parts)});
}

} // namespace lumora
