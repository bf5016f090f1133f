#pragma once

#include "editions/workshop/DeveloperCommands.h"
#include "editions/workshop/SelfTest.h"
#include "engine/base/Log.h"
#include "foundation/edition/SettingsClass.h"

#include <string>

namespace lumora {

/// A self-test that uses the program as a user does, in full view. A developer can start it as often as needed.
class SmokeTest : public SelfTest, public SettingsClass, public DeveloperCommands {
public:
    using SettingsClass::SettingsClass;
    void Start() override;

    SETTING(bool, runOnStart, false, "it also runs by itself, once");

    /// Does nothing but log a line if runtime tests are off or the test is running.
    void RunNow();
    std::vector<DeveloperCommand> Commands() override;

protected:
    /// True if the test began at the start of the program, not by a developer's command.
    bool beganByItself = false;

    template <class... Args> void Note(fmt::format_string<Args...> text, Args&&... args) const {
        Write(fmt::format(text, std::forward<Args>(args)...));
    }

private:
    void Write(const std::string& text) const { Log::Info("[{}] {}", Type().name, text); }
};

} // namespace lumora
