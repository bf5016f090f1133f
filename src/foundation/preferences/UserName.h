#pragma once

#include "foundation/edition/LumoraConfig.h"
#include "foundation/preferences/Preferences.h"

#include <string>

namespace lumora {

/// The name that the user has given in the settings; else one that the edition has.
inline std::string GetUserName() {
    bool isStation = LumoraConfig::Get().viewerMode == ViewerMode::Server;
    std::string name = (isStation ? preferences.serverUserName : preferences.chosenUserName).Get();
    return name.empty() ? preferences.userName.Get() : name;
}

} // namespace lumora
