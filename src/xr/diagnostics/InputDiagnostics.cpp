/*
 * Turns the state of the handler's two controller lasers, which it reads through a const
 * reference, into log lines. BeforeShowing compares what the handler set in the last frame with
 * what it finds now. The other reports go through DiagLogModeEvent, which adds the frame, the
 * modality, the primary side and both lasers' visual state to the caller's detail. The members
 * keep the last seen state and the last log times, so that per-frame calls don't flood the log.
 */
#include "xr/diagnostics/InputDiagnostics.h"

#include "engine/base/Clock.h"
#include "engine/base/Log.h"
#include "foundation/edition/EnumNames.h"
#include "foundation/edition/LumoraConfig.h"
#include "foundation/ports/StateManager.h"
#include "xr/pointing/ControllerHandler.h"

namespace lumora {

static bool Diagnosing() { return LumoraConfig::Get().enableDiagnostics; }

const Object& InputDiagnostics::Controller(Side side) const {
    return side == Side::Left ? *handler.leftController : *handler.rightController;
}

/// The state of a controller's object, ray and line.
std::string InputDiagnostics::DiagVisualState(Side side) const {
    const Object& object = Controller(side);
    return fmt::format("{}/{}/{}", object.Active(), object.Get<PointerRay>()->Enabled(),
                       object.Get<LineRenderer>()->Enabled());
}

void InputDiagnostics::BeforeShowing(Side side, bool lit) {
    constexpr double healErrorCooldown = 10;
    const Object& object = Controller(side);
    bool ray = object.Get<PointerRay>()->Enabled(), line = object.Get<LineRenderer>()->Enabled();
    // The exchange comes first, so the memory stays right on frames that report nothing. A laser
    // that is lit for the first time may still be off here; one that was lit in the last call and
    // is off now was switched off in between.
    if (!std::exchange(wasLit[side], lit) || !lit || (ray && line)) return;
    if (Time::Real() - lastHealError[side] <= healErrorCooldown) return;
    lastHealError[side] = Time::Real();
    Log::Error("[ControllerHandler HealDeadVisualComponents] Recovered dead laser on {}: ray={} line={} modality={} "
               "primary={} frame={}",
               object.Name(), ray, line, NameOf(handler.Modality()), NameOf(handler.Primary()), Time::Frame());
}

void InputDiagnostics::DiagLogModeEvent(std::string_view method, std::string_view detail) const {
    if (!Diagnosing()) return;
    Log::Info("[DIAG ControllerHandler {}] {} f={} t={:.2f} headset={} modality={} primary={} locked={} faded={} "
              "leftVis={} rightVis={}",
              method, detail, Time::Frame(), Time::Real(), handler.HeadsetName(), NameOf(handler.Modality()),
              NameOf(handler.Primary()), handler.ControllersLocked(), StateManager::IsFaded(),
              DiagVisualState(Side::Left), DiagVisualState(Side::Right));
}

void InputDiagnostics::DiagLogFocus(bool focus, std::string_view when) const {
    DiagLogModeEvent("OnApplicationFocus", fmt::format("{} focus={}", when, focus));
}

void InputDiagnostics::DiagLogSetInputSkip(std::string_view reason) {
    // The first skip passes, since the last time starts at minus infinity.
    if (!Diagnosing() || Time::Real() - lastSkipLog < 1) return;
    lastSkipLog = Time::Real();
    DiagLogModeEvent("SetInput", fmt::format("same-state skip ({})", reason));
}

void InputDiagnostics::DiagCheckPoseDivergence() {
    if (!Diagnosing()) return;
    for (Side side : bothSides) {
        auto& controller = Headset::Get().State().controllers[side];
        bool now = controller && !controller->aim;
        // Logs just the two edges. A controller that disconnects while it diverges counts as
        // cleared, with "no device" as its name.
        if (std::exchange(diverges[side], now) == now) continue;
        DiagLogModeEvent("PoseDivergence", fmt::format("{} {} dev=[{}]", NameOf(side), now ? "ENTERED" : "cleared",
                                                       controller ? controller->name : "no device"));
    }
}

} // namespace lumora
