#pragma once

#include "engine/base/Event.h"
#include "engine/scene/Component.h"

namespace lumora {

/// The screen of settings: its own header with the close button, and the panel with the pages. It has no ground: the
/// menu of tours keeps its own in view, and hides its header and cards meanwhile. Nothing is built before it is opened.
class SettingsMenu : public Component, public Singleton<SettingsMenu> {
public:
    static void ShowMenu();
    /// With the keyboard. It also goes by itself when the menu of tours is left.
    static void HideMenu();
    static bool IsOpen();
    /// The user has left it, by its button or with Escape; it is hidden by then.
    static inline Event<> onClosed;
};

} // namespace lumora
