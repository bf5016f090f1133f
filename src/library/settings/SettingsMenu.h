#pragma once

#include "library/settings/SettingsPages.h"
#include "ui/look/Look.h"

namespace lumora {

/// The screen of settings: its own header with the close button, and the panel with the pages. It has no background:
/// the menu of tours shows its own, and hides its header and cards meanwhile. Nothing is built before the screen is
/// first opened.
class SettingsMenu : public Component, public Singleton<SettingsMenu> {
public:
    static void ShowMenu();
    /// Also hides the keyboard. The screen hides itself when the user leaves the menu of tours.
    static void HideMenu();
    static bool IsOpen();
    /// The user has closed the screen by its button. It is hidden when this is raised.
    static inline Event<> onClosed;

    void Awake() override;
    void Update() override;

private:
    void BuildHeader();
    void BuildPanel();
    void BuildPager();
    /// Places the parts. In an upright window the sections are above the rows.
    void Arrange();
    void Bend();
    void PlaceRows();
    void ShowSection(size_t index);
    /// Shows a part of a section that has more rows than the panel holds.
    void ShowPart(int wanted);
    int RowsShown() const { return small ? 5 : 6; }

    std::vector<SettingsSection> sections;
    std::vector<Look::ButtonParts> sectionButtons;
    Ref<Rectangle> sheet, header, panel, list, rows, pager;
    Ref<Label> partNumber;
    Ref<VRButton> previous, next;
    size_t section = 0;
    int part = 0;
    bool upright = false, small = false, bent = false;
    glm::vec4 rowsMargins{0};
};

} // namespace lumora
