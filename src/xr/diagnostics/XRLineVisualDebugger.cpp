/*
 * Records in a text file how one laser's hit, reticle and line colour change over time. LateUpdate
 * takes a snapshot with Look, compares it with the last one, and on a difference writes the
 * changes and the detailed state. LogMessage gathers text in a buffer, and FlushLog appends that
 * to the file after a change, every 30 frames, after a manual dump and on destruction. Awake must
 * have set the file's path before the first flush.
 */
#include "xr/diagnostics/XRLineVisualDebugger.h"

#include "engine/base/Log.h"
#include "engine/pointers/Pointers.h"
#include "engine/scene/MethodTable.h"
#include "foundation/values/TimeTexts.h"
#include "xr/pointing/PointerRay.h"
#include "xr/pointing/ReticleHandler.h"

#include <fstream>

namespace lumora {

// The variable exists for its initialisation, which registers the method under its name before the
// program needs it.
[[maybe_unused]] static const bool stateCanBeLogged = MethodTable::Add<XRLineVisualDebugger>(
    "LogCurrentState", [](XRLineVisualDebugger& debugger, auto) { debugger.LogCurrentState(); });

static std::string ColorToString(const Colour& colour) {
    return fmt::format("RGBA({:.2f}, {:.2f}, {:.2f}, {:.2f})", colour.r, colour.g, colour.b, colour.a);
}

void XRLineVisualDebugger::Awake() {
    const std::string& name = GetObject().Name();
    if (!Get<PointerRay>() || !Get<LineRenderer>()) {
        Log::Error("[XRLineVisualDebugger] Missing required components on {}", name);
        // This also makes LogMessage drop its text, so the buffer stays empty and OnDestroy does
        // not write to a path that was never set.
        enableLogging = false;
        return SetEnabled(false);
    }
    logFilePath = Folders::Data() / fmt::format("XRLineVisual_Debug_{}_{}.log", name, FormatTime("%Y-%m-%d_%H-%M-%S"));
    LogMessage(fmt::format("=== XR Line Visual Debugger Started ===\nObject: {}\nTime: {}\n", name, GetDateTime()));
    Log::Info("[XRLineVisualDebugger] Logging to: {}", logFilePath.string());
    FlushLog();
}

void XRLineVisualDebugger::LateUpdate() {
    if (!enableLogging) return;
    // Counts the frames in which this component logged, so it can differ from the Time::Frame()
    // that is written into the file.
    frameCounter++;
    CheckStateChanges();
    if (logEveryFrame && frameCounter % 10 == 0) LogCompleteState();
    if (frameCounter % 30 == 0) FlushLog();
}

void XRLineVisualDebugger::OnDestroy() {
    LogMessage(fmt::format("\n[Frame {}] Component Destroyed - Final Flush", Time::Frame()));
    FlushLog();
}

XRLineVisualDebugger::Seen XRLineVisualDebugger::Look() const {
    // A hit whose object is gone still counts as valid here, but has an empty name. The reticle
    // counts as active when its dot is on and its canvas is not fully transparent.
    auto hit = Pointers::Get().Under(Get<PointerRay>()->pointer);
    auto* reticle = GetObject().GetBelow<ReticleHandler>();
    return {.validHit = hit.has_value(),
            .reticleActive = reticle && reticle->reticleDot->Active() && reticle->reticleCanvas->alpha > 0,
            .hitObjectName = hit && hit->object ? hit->object->Name() : "",
            .lineColour = Get<LineRenderer>()->startColour};
}

void XRLineVisualDebugger::CheckStateChanges() {
    // The first comparison is against a default Seen, so a laser that already hits something or
    // has a colour is reported as a change in the first frame.
    Seen now = Look(), before = std::exchange(last, now);
    std::string changes;
    auto note = [&](bool changed, std::string_view what, auto from, auto to) {
        if (changed) changes += fmt::format("\n  *** {} CHANGED: {} -> {} ***", what, from, to);
    };
    note(before.validHit != now.validHit, "VALID HIT", before.validHit, now.validHit);
    note(before.reticleActive != now.reticleActive, "RETICLE STATE", before.reticleActive, now.reticleActive);
    // One channel must differ by 0.01 or more from the frame before: 0.50 to 0.52 is reported,
    // 0.500 to 0.505 is not.
    note(glm::any(glm::greaterThanEqual(glm::abs(now.lineColour - before.lineColour), Colour(0.01f))), "LINE COLOR",
         ColorToString(before.lineColour), ColorToString(now.lineColour));
    note(before.hitObjectName != now.hitObjectName, "HIT OBJECT", "'" + before.hitObjectName + "'",
         "'" + now.hitObjectName + "'");
    if (changes.empty()) return;
    LogMessage(fmt::format("\n[Frame {}] Time: {:.3f}{}", Time::Frame(), Time::Now(), changes));
    LogDetailedState();
    FlushLog();
}

void XRLineVisualDebugger::LogCompleteState() {
    LogMessage(fmt::format("\n[Frame {}] === Complete State Dump ===", Time::Frame()));
    LogDetailedState();
}

void XRLineVisualDebugger::LogDetailedState() {
    auto& ray = *Get<PointerRay>();
    auto& line = *Get<LineRenderer>();
    glm::vec3 end = ray.End();
    LogMessage(fmt::format("  --- Detailed State ---\n  Ray: enabled={}, ends at ({:.2f}, {:.2f}, {:.2f})",
                           ray.Enabled(), end.x, end.y, end.z));
    auto hit = Pointers::Get().Under(ray.pointer);
    if (!hit || !hit->object) {
        LogMessage("  No Hit Detected");
    } else if (!hit->canvas) {
        LogMessage(fmt::format("  3D Hit: {}\n    Distance: {:.3f}\n    Layer: {}", hit->object->ScenePath(),
                               hit->distance, hit->object->Layer()));
    } else {
        // Taken from the canvas groups and not from the hit, since a group's alpha and
        // interactable setting act on what lies inside it.
        CanvasGroup::Effect groups = CanvasGroup::On(*hit->object);
        LogMessage(fmt::format("  UI Hit: {}\n    Distance: {:.3f}\n    Canvas: {}\n    SortingLayer: {}\n"
                               "    SortingOrder: {}\n    Alpha: {:.2f}\n    Interactable: {}",
                               hit->object->ScenePath(), hit->distance, hit->canvas->Name(), hit->sortingLayer,
                               hit->order, groups.alpha, groups.interactable));
    }
    LogMessage(fmt::format("  Line: enabled={}, {} points, {}\n", line.Enabled(), line.Points().size(),
                           ColorToString(line.startColour)));
}

void XRLineVisualDebugger::LogCurrentState() {
    if (!enableLogging) return;
    LogMessage("\n=== MANUAL STATE DUMP ===");
    LogCompleteState();
    FlushLog();
}

void XRLineVisualDebugger::LogMessage(std::string_view message) {
    // The most text that waits while the file can't be written.
    constexpr size_t mostBuffered = 1 << 20;
    // The limit is tested before the text is added, so the buffer may pass 1,048,576 characters by
    // one message; after that, new text is dropped until a flush succeeds.
    if (enableLogging && logBuffer.size() < mostBuffered) logBuffer.append(message).append("\n");
}

void XRLineVisualDebugger::FlushLog() {
    if (logBuffer.empty()) return;
    std::error_code error;
    // With an error code these calls don't throw. Before the first write there is no file, the
    // size fails, and nothing is moved. With the default of 50, the limit is 50 << 20 = 52,428,800
    // bytes.
    if (auto size = std::filesystem::file_size(logFilePath, error);
        !error && int64_t(size) > int64_t(maxFileSizeMB) << 20) {
        std::string aside = fmt::format("{}_backup_{}.log", logFilePath.stem().string(), FormatTime("%H%M%S"));
        std::filesystem::rename(logFilePath, logFilePath.parent_path() / aside, error);
    }
    // Append mode creates the file when it is missing or was just moved aside. The buffer is
    // cleared on success alone, so a failed write is tried again with the next flush.
    if (std::ofstream(logFilePath, std::ios::app) << logBuffer << std::flush) return logBuffer.clear();
    Log::Error("[XRLineVisualDebugger] Failed to write log: {}", logFilePath.string());
}

} // namespace lumora
