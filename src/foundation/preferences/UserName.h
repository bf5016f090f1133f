#pragma once

#include "foundation/edition/LumoraConfig.h"
#include "foundation/preferences/Preferences.h"

#include <string>

namespace lumora {

/// The user's name in guided sessions.
inline std::string GetUserName() {
    bool headset = LumoraConfig::Get().viewerMode == ViewerMode::Player;
    return (headset ? preferences.chosenUserName : preferences.serverUserName).Get();
}

} // namespace lumora
