#pragma once

#include "engine/scene/Object.h"
#include "engine/xr/HeadsetState.h"

#include <limits>
#include <string>
#include <string_view>

namespace lumora {

class ControllerHandler;

/// Tells the log of a laser that somebody else had switched off; and with `LumoraConfig::enableDiagnostics`, of the
/// pointers' whole state whenever that matters.
class InputDiagnostics {
public:
    explicit InputDiagnostics(const ControllerHandler& handler) : handler(handler) {}

    /// In each frame, before the handler switches a controller's laser as it should be, and so mends it.
    void BeforeShowing(Side side, bool lit);

    void DiagLogFocus(bool focus, std::string_view when) const;
    /// Once a second at most.
    void DiagLogSetInputSkip(std::string_view reason);
    void DiagLogModeEvent(std::string_view method, std::string_view detail) const;
    /// In each frame: a controller that is there and can't be found stays hidden.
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
