#pragma once

#include "foundation/edition/SettingsClass.h"

#include <string>

namespace lumora {

/// The learning platform that gets the records of quizzes.
class AppLrsSettings : public SettingsClass {
public:
    using SettingsClass::SettingsClass;

    SETTING(std::string, platformUrl, "", "its address; that in a device's lrs-config.json wins");
};

} // namespace lumora
