#pragma once

#include "library/settings/SettingsPages.h"
#include "ui/look/Look.h"

namespace lumora {

/// The screen of settings: its own header with the close button, and the panel with the pages. It has no ground: the
/// menu of tours keeps its own in view, and hides its header and cards meanwhile. Nothing is built before it is opened.
class SettingsMenu : public Component, public Singleton<SettingsMenu> {
public:
    static void ShowMenu();
    /// With the keyboard. It also goes by itself when the menu of tours is left.
    static void HideMenu();
    static bool IsOpen();
    /// The user has left it by its button; it is hidden by then.
    static inline Event<> onClosed;

    void Awake() override;
    void Update() override;

private:
    void BuildHeader();
    void BuildPanel();
    void BuildPager();
    /// In an upright window the sections stand above the rows.
    void Arrange();
    void Bend();
    void PlaceRows();
    void ShowSection(size_t index);
    /// Of a section that has more rows than the panel holds. Beyond the last comes the first again.
    void ShowPart(int wanted);

    std::vector<SettingsSection> sections;
    std::vector<Look::ButtonParts> sectionButtons;
    Ref<Rectangle> sheet, header, panel, list, rows, pager;
    Ref<Label> partNumber;
    size_t section = 0;
    int part = 0;
    bool upright = false, bent = false;
    glm::vec4 rowsMargins{0};
};

} // namespace lumora
