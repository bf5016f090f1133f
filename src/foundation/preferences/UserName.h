#pragma once

#include "foundation/edition/LumoraConfig.h"
#include "foundation/preferences/Preferences.h"

#include <string>

namespace lumora {

/// The name that the user would have with another text for this preference.
inline std::string UserNameWith(const AnyPreference* changed, const std::string& text) {
    auto value = [&](const Preference<std::string>& each) { return &each == changed ? text : each.Get(); };
    bool isStation = LumoraConfig::Get().viewerMode == ViewerMode::Server;
    std::string name = value(isStation ? preferences.serverUserName : preferences.chosenUserName);
    return name.empty() ? value(preferences.userName) : name;
}

/// The name that the user has given in the settings; else one that the edition has.
inline std::string GetUserName() { return UserNameWith(nullptr, {}); }

} // namespace lumora
