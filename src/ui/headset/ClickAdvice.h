#pragma once

#include "ui/look/Look.h"

#include <string_view>

namespace lumora {

/// How one clicks in a headset with what one points with now: an icon, and a term of LanguageTools.
struct ClickAdvice {
    /// The words for a viewer who has neither controllers nor hands, and does not click by looking.
    static constexpr std::string_view byMouse = "Tour/MouseToClick";
    static ClickAdvice Now();
    /// Adds a row that says so in a headset, for a panel that opens before the tour can explain anything.
    static void AddTo(Rectangle& panel);

    const char* icon;
    std::string_view words;
};

} // namespace lumora
