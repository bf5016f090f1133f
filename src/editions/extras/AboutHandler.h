#pragma once

#include "engine/scene/Object.h"
#include "foundation/edition/SettingsClass.h"

#include <string>
#include <vector>

namespace lumora {

class Rectangle;

/// A menu over the tours, and the pages that its buttons open. It is built from the edition's texts or from objects in
/// the scene. EditionEvent can call its actions.
class AboutHandler : public Component, public SettingsClass {
public:
    using SettingsClass::SettingsClass;

    struct Page : SettingsClass {
        using SettingsClass::SettingsClass;
        SETTING(std::string, title, "", "on its button, and above it");
        SETTING(std::string, text, "", "plain text, or a term of the languages");
    };
    SETTING(std::vector<Page>, pages, {}, "with them it makes all of this, on the canvas where it stands");
    SETTING(std::string, title, "About", "on the button that opens the menu");

    SETTING(Ref<Object>, dropdownMenu, {}, "the menu");
    SETTING(Ref<Object>, dropdownPanel, {}, "its background");
    SETTING(std::vector<Ref<Object>>, buttons, {}, "its buttons");
    SETTING(std::vector<Ref<Object>>, infoImages, {}, "the pages");

    void Awake() override { BuildParts(); }
    void Start() override;
    /// Closes the menu and its pages when the menu of tours shows another section.
    void Update() override;
    /// Makes the look that the pages need, once.
    void BuildParts();

    /// Opens the menu over the tours, or closes the menu and its pages.
    void ClickDropdown();
    void ShowDropdown();
    void HideDropdown();
    void HideInfo();
    /// Shows only this page; the first one has the number 1.
    void ShowAbout(int number);
    /// Closes the menu and its pages and shows the tours that were there before.
    void CloseAbout();

private:
    void BuildMenu(Rectangle& room);
    void BuildPage(Rectangle& room, const Page& page);
    bool dropdownActive = false;
};

} // namespace lumora
