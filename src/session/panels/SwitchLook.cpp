#include "session/panels/SwitchLook.h"

namespace lumora {

VRButton& SwitchLook::AddButton(std::string objectName, Rectangle& row, std::string_view words, const char* icon,
                                std::string_view tipToStart, std::string_view tipToStop) {
    Look::ButtonParts parts = Look::AddButton(std::move(objectName), row, words, icon, Look::ButtonKind::Usual,
                                              VRButton::VRButtonTypes::Toolbar);
    parts.place->GetObject().Add<ButtonTip>();
    auto& look = parts.place->GetObject().Add<SwitchLook>();
    look.button = parts.button;
    look.tipToStart = tipToStart;
    look.tipToStop = tipToStop;
    look.Show(false);
    return *parts.button;
}

VRButton& SwitchLook::AddIconButton(std::string objectName, Rectangle& row, const char* iconOn, const char* iconOff,
                                    std::string_view tipToStart, std::string_view tipToStop) {
    Look::ButtonParts parts = Look::AddIconButton(std::move(objectName), row, tipToStart, iconOff,
                                                  Look::ButtonKind::Usual, VRButton::VRButtonTypes::Toolbar);
    auto& look = parts.place->GetObject().Add<SwitchLook>();
    look.button = parts.button;
    look.icon = parts.icon;
    look.iconOn = iconOn;
    look.iconOff = iconOff;
    look.tipToStart = tipToStart;
    look.tipToStop = tipToStop;
    return *parts.button;
}

void SwitchLook::LateUpdate() {
    if (button->IsEnabled() != shown) Show(button->IsEnabled());
}

void SwitchLook::Show(bool on) {
    shown = on;
    if (icon)
        icon->SetText(on ? iconOn : iconOff);
    else
        button->Switch(on);
    Get<ButtonTip>()->SetWords(on ? tipToStop : tipToStart);
}

} // namespace lumora
