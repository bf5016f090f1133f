#pragma once

#include "ui/look/ButtonTip.h"
#include "ui/look/Look.h"

#include <string_view>

namespace lumora {

/// Shows on a button whether it is on, as set by VRButton::ChangeButtonIcon: the button is lit, or its icon changes.
/// The plate above it says what the next press does.
class SwitchLook : public Component {
public:
    /// Adds a button with a text, which is lit while it is on.
    static VRButton& AddButton(std::string objectName, Rectangle& row, std::string_view words, const char* icon,
                               std::string_view tipToStart, std::string_view tipToStop);
    /// Adds a button with an icon for each state.
    static VRButton& AddIconButton(std::string objectName, Rectangle& row, const char* iconOn, const char* iconOff,
                                   std::string_view tipToStart, std::string_view tipToStop);
    void LateUpdate() override;

private:
    void Show(bool on);

    Ref<VRButton> button;
    /// Null for a button that is lit instead.
    Ref<Label> icon;
    const char *iconOn = nullptr, *iconOff = nullptr;
    std::string tipToStart, tipToStop;
    bool shown = false;
};

} // namespace lumora
