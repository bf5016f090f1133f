#pragma once

#include "foundation/LumoraConfig.h"
#include "foundation/Preferences.h"

#include <string>

namespace lumora {

/// What the user of this device is called in guided sessions.
inline std::string GetUserName() {
    bool headset = LumoraConfig::Get().viewerMode == ViewerMode::Player;
    return Preferences::GetString(headset ? "sChosenUserName" : "sServerUserName");
}

} // namespace lumora
