#pragma once

#include "engine/scene/Object.h"
#include "engine/xr/HeadsetState.h"

#include <limits>
#include <string>
#include <string_view>

namespace lumora {

class ControllerHandler;

/// Logs when other code has switched off a laser. With `LumoraConfig::enableDiagnostics`, it also logs the whole state
/// of the pointers whenever that matters.
class InputDiagnostics {
public:
    explicit InputDiagnostics(const ControllerHandler& handler) : handler(handler) {}

    /// Call this in each frame before the handler sets the lasers, which would hide such a fault.
    void BeforeShowing(Side side, bool lit);

    void DiagLogFocus(bool focus, std::string_view when) const;
    /// Logs once a second at most.
    void DiagLogSetInputSkip(std::string_view reason);
    void DiagLogModeEvent(std::string_view method, std::string_view detail) const;
    /// Checks in each frame whether a controller is connected but can't be found, so that it stays hidden.
    void DiagCheckPoseDivergence();

private:
    static constexpr double never = -std::numeric_limits<double>::infinity();
    const Object& Controller(Side side) const;
    std::string DiagVisualState(Side side) const;

    const ControllerHandler& handler;
    PerSide<bool> wasLit, diverges;
    PerSide<double> lastHealError{never, never};
    double lastSkipLog = never;
};

} // namespace lumora
