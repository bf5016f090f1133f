#pragma once

#include "engine/pointers/Pointer.h"
#include "foundation/edition/SettingsClass.h"

#include <string>
#include <vector>

namespace lumora {

// Small components for an edition's own panels.

/// A title bar by which its panel is dragged about.
class DragTitleBar : public Component, public SettingsClass, public PointerDrag {
public:
    using SettingsClass::SettingsClass;
    SETTING(Ref<Object>, dragContent, {}, "the panel");

    void OnPotentialDrag(PointerEvent& event) override;
    void OnDrag(PointerEvent& event) override;

private:
    std::optional<glm::vec2> PointerPlace(const PointerEvent& event) const;
    std::optional<glm::vec2> pressed;
    glm::vec2 panelPosition{0};
};

/// Writes on its object's child "Text".
class ButtonSetup : public Component, public SettingsClass {
public:
    using SettingsClass::SettingsClass;
    SETTING(std::string, buttonText, "", "the button's words");
    void Update() override;
};

/// A menu that drops down over the tours, and the pages that its buttons open. EditionEvent can call what it does.
class AboutHandler : public Component, public SettingsClass {
public:
    using SettingsClass::SettingsClass;
    SETTING(Ref<Object>, dropdownMenu, {}, "the menu");
    SETTING(Ref<Object>, dropdownPanel, {}, "its background");
    SETTING(std::vector<Ref<Object>>, buttons, {}, "its buttons");
    SETTING(std::vector<Ref<Object>>, infoImages, {}, "the pages");

    void Start() override;

    /// Opens the menu in the place of the tours, or closes all of it.
    void ClickDropdown();
    void ShowDropdown();
    void HideDropdown();
    void HideInfo();
    /// From 1 on; there is no other page then.
    void ShowAbout(int number);
    /// The stored tours come back.
    void CloseAbout();

private:
    void ShowPanel(bool on);
    bool dropdownActive = false;
};

} // namespace lumora
