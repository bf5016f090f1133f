#pragma once

#include "editions/workshop/DeveloperCommands.h"
#include "editions/workshop/SelfTest.h"
#include "engine/base/Log.h"
#include "foundation/edition/SettingsClass.h"

#include <string>

namespace lumora {

/// A self-test that works something as a user does, in full view. A developer starts it, as often as wanted.
class SmokeTest : public SelfTest, public SettingsClass, public DeveloperCommands {
public:
    using SettingsClass::SettingsClass;
    void Start() override;

    SETTING(bool, runOnStart, false, "it also runs by itself, once");

    /// Refuses with a line in the log where runtime tests are off, and while it runs.
    void RunNow();
    std::vector<DeveloperCommand> Commands() override;

protected:
    /// Nobody has asked for this run.
    bool beganByItself = false;

    template <class... Args> void Note(fmt::format_string<Args...> text, Args&&... args) const {
        Write(fmt::format(text, std::forward<Args>(args)...));
    }

private:
    void Write(const std::string& text) const { Log::Info("[{}] {}", Type().name, text); }
};

} // namespace lumora
