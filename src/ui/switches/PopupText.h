#pragma once

#include "engine/pointers/Pointer.h"
#include "foundation/edition/SettingsClass.h"

namespace lumora {

/// The box in which buttons explain themselves, one at a time: in the first label at or below it.
class PopupTextObject : public Component {
public:
    void Awake() override;
    /// Plain text, or a term of LanguageTools. It goes by itself after a while.
    void Show(std::string_view message);
    void Hide();

private:
    void SetWords(std::string_view words);
    RoutineHandle staying;
};

/// Explains the button beside it while a pointer is on it. Which text, its children "On" and "Off" tell.
class PopupText : public Component, public SettingsClass, public PointerHover {
public:
    using SettingsClass::SettingsClass;
    void OnPointerEnter(PointerEvent&) override { SetPopupText(); }
    void OnPointerMove(PointerEvent&) override;
    void OnPointerExit(PointerEvent&) override;

    SETTING(std::string, textWhenOn, "", "a term; also for a button without the children On and Off");
    SETTING(std::string, textWhenOff, "", "a term");
    SETTING(Ref<Object>, popupTextObject, {}, "the box that shows it");

private:
    bool Shows(std::string_view child) const;
    void SetPopupText();
    /// What the shown text is about.
    std::optional<bool> isOn;
};

} // namespace lumora
