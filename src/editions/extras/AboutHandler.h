#pragma once

#include "engine/scene/Object.h"
#include "foundation/edition/SettingsClass.h"

#include <string>
#include <vector>

namespace lumora {

class Rectangle;

/// A menu over the tours, and the pages that its buttons open. It is made of the edition's words, or of objects that
/// stand there; EditionEvent can call what it does.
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

    void Awake() override;
    void Start() override;
    /// It gives way to whatever else the menu of tours shows.
    void Update() override;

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
    void BuildMenu(Rectangle& room);
    void BuildPage(Rectangle& room, const Page& page);
    bool dropdownActive = false;
};

} // namespace lumora
