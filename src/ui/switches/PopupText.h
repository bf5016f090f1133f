#pragma once

#include "engine/pointers/Pointer.h"
#include "foundation/edition/SettingsClass.h"

namespace lumora {

/// The box for explanations of buttons, one at a time. It uses the first label at or below its object, or makes one.
class PopupTextObject : public Component {
public:
    void Awake() override;
    /// `message` is plain text or a term of LanguageTools. It disappears by itself after a while.
    void Show(std::string_view message);
    void Hide();

private:
    void SetWords(std::string_view words);
    RoutineHandle staying;
};

/// Explains the button beside it while a pointer is on it. The button's children "On" and "Off" decide which text is
/// shown.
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
    /// The state of the button for which the present text was chosen.
    std::optional<bool> isOn;
};

} // namespace lumora
