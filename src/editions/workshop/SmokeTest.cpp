/*
 * Starts the test through RunNow, both for runOnStart and for the developer's command;
 * SelfTest::Start is replaced and not called.
 */
#include "editions/workshop/SmokeTest.h"

#include "foundation/edition/LumoraConfig.h"

namespace lumora {

void SmokeTest::Start() {
    if (!runOnStart) return;
    RunNow();
    // Must follow RunNow, which clears the flag before it begins.
    beganByItself = true;
}

void SmokeTest::RunNow() {
    if (!LumoraConfig::Get().enableRuntimeTests)
        return Note("enableRuntimeTests is off (the edition's LumoraConfig); refusing to run.");
    if (IsRunning()) return Note("Already running.");
    beganByItself = false;
    Begin();
}

std::vector<DeveloperCommand> SmokeTest::Commands() {
    return {{fmt::format("Run {}", Type().name), [this] { RunNow(); }}};
}

} // namespace lumora
