#pragma once

#include "engine/pointers/Pointer.h"
#include "foundation/edition/SettingsClass.h"

#include <string>
#include <vector>

namespace lumora {

// Small components for the panels of editions.

/// A title bar that moves its panel when it is dragged.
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

/// Sets the text of its object's child "Text". On an empty place it makes a button, as the child "Button".
class ButtonSetup : public Component, public SettingsClass {
public:
    using SettingsClass::SettingsClass;
    SETTING(std::string, buttonText, "", "the button's words: plain text, or a term of assets/texts");
    void Awake() override { BuildParts(); }
    void Update() override;
    void BuildParts();

private:
    std::string shownText;
};

} // namespace lumora
