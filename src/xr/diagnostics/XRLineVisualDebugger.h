#pragma once

#include "engine/base/Files.h"
#include "engine/scene/Object.h"
#include "foundation/edition/SettingsClass.h"

#include <string>

namespace lumora {

/// On a pointer with a laser: writes a line to a file of its own whenever the laser's target, its colour or its reticle
/// changes.
class XRLineVisualDebugger : public Component, public SettingsClass {
public:
    using SettingsClass::SettingsClass;
    /// After the reticles have moved.
    static constexpr int updateOrder = 1000;
    void Awake() override;
    void LateUpdate() override;
    void OnDestroy() override;

    /// Writes all that is known now.
    void LogCurrentState();
    const Path& LogFilePath() const { return logFilePath; }

    SETTING(bool, enableLogging, true, "it writes at all");
    SETTING(bool, logEveryFrame, false, "all that is known, in every tenth frame");
    SETTING(int, maxFileSizeMB, 50, "a larger file is moved aside");

private:
    struct Seen {
        bool validHit = false, reticleActive = false;
        std::string hitObjectName;
        Colour lineColour{0};
    };
    Seen Look() const;
    void CheckStateChanges();
    void LogCompleteState();
    void LogDetailedState();
    void LogMessage(std::string_view message);
    void FlushLog();

    Path logFilePath;
    std::string logBuffer;
    int frameCounter = 0;
    Seen last;
};

} // namespace lumora
