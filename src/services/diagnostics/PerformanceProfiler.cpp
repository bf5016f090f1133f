/*
 * Records figures for each frame, along with named moments of the tour, and saves them as a table
 * of comma-separated values. Recording starts when the component is enabled; F8 stops and restarts
 * it, and a time limit can end it. Update adds one entry per frame, events add markers, and
 * StopRecording turns both into text and hands it to the disk. An overlay tells the frame rate and
 * the state of the recording twice a second.
 */
#include "services/diagnostics/PerformanceProfiler.h"

#include "engine/base/Clock.h"
#include "engine/base/Log.h"
#include "engine/base/System.h"
#include "engine/graphics/Renderer.h"
#include "engine/scene/Input.h"
#include "engine/scene/Object.h"
#include "foundation/edition/Customization.h"
#include "foundation/ports/AppInfo.h"
#include "foundation/ports/EventManager.h"
#include "foundation/values/TimeTexts.h"
#include "ui/look/Look.h"

namespace lumora {

/// The text in the form for a table of comma-separated values: a node's id may hold a comma.
static std::string Quoted(const std::string& text) {
    // Text with a comma, quote or line break is put in quotes, and quotes inside it are doubled:
    // a,"b" becomes "a,""b""". Other text stays as it is.
    return text.find_first_of(",\"\n") == text.npos ? text : "\"" + Replace(text, "\"", "\"\"") + "\"";
}

void PerformanceProfiler::Build() {
    if (LumoraConfig::Get().enableProfiler) Object::Create("[PerformanceProfiler]").Add<PerformanceProfiler>();
}

void PerformanceProfiler::OnEnable() {
    // Must exist before the first Update, as ShowState uses it without a test.
    overlay = std::make_unique<ProbeText>(GetObject());
    EventManager::onTourStart.Add(*this, [] { Marker("TourStart"); });
    EventManager::onTourConfigLoaded.Add(*this, [](auto&, auto&) { Marker("ConfigLoaded"); });
    EventManager::onTourNodeChanged.Add(*this, [](auto& node, auto&) { Marker("NodeChanged:" + node); });
    EventManager::onTourTilesReady.Add(*this, [] { Marker("TilesReady"); });
    StartRecording();
}

void PerformanceProfiler::OnDisable() {
    // Saves a recording that is still running, so that disabling the component does not lose it.
    if (isRecording) StopRecording();
    EventManager::onTourStart.Remove(*this);
    EventManager::onTourConfigLoaded.Remove(*this);
    EventManager::onTourNodeChanged.Remove(*this);
    EventManager::onTourTilesReady.Remove(*this);
    overlay.reset();
}

void PerformanceProfiler::Marker(const std::string& label) {
    // Static, so that callers need not know whether the profiler was built. Without an instance,
    // or between recordings, the marker is dropped.
    if (!Instance() || !The().isRecording) return;
    double time = Time::Real() - The().recordStartTime;
    The().markers.push_back({time, label});
    Log::Info("[Profiler] Marker: {} at {:.3f}s", label, time);
}

void PerformanceProfiler::StartRecording() {
    // Room for the usual number of frames is taken in advance, so that growing the list does not
    // disturb the times being measured; a longer recording still fits.
    constexpr size_t usualFrames = 8192;
    frames.clear();
    frames.reserve(usualFrames);
    markers.clear();
    savedAs.clear();
    recordStartTime = Time::Real();
    isRecording = true;
    Log::Info("[Profiler] Recording started (press F8 to stop)");
}

void PerformanceProfiler::StopRecording() {
    isRecording = false;
    Log::Info("[Profiler] Stopped — {} frames captured.", frames.size());
    Path file = Folders::Data() / "Profiles" / FormatTime("profile_%Y-%m-%d_%H-%M-%S.csv");
    // The table is made while the capture is set up, and the job owns that copy. A new recording
    // may therefore clear the frames before the file is written.
    disk.Do([file, table = Table()] { WriteFileOrThrow(file, table); },
            [self = Ref(this), file](const Failure& error) {
                if (error) return;
                Log::Info("[Profiler] Saved: {}", file.string());
                // The component can be gone by the time the file is written; the log line above
                // needs only the path.
                if (!self) return;
                self->savedAs = file.filename().string();
                self->saveMessageTime = Time::Real();
            });
}

void PerformanceProfiler::Update() {
    if (Input::Down(Key::F8)) isRecording ? StopRecording() : StartRecording();
    // Comes before the test of the time limit, so the frame that reaches the limit is still part
    // of the recording.
    if (isRecording) CaptureFrame();
    // A limit of 0 or less means that only F8 or disabling ends the recording.
    bool isOver = maxRecordingSeconds > 0 && Time::Real() - recordStartTime >= maxRecordingSeconds;
    if (isRecording && isOver) StopRecording();
    constexpr double overlayInterval = 0.5;
    overlayTimer += Time::UnscaledDelta();
    if (overlayTimer < overlayInterval) return;
    overlayTimer = 0;
    // The rate of this one frame, not an average over the interval, and cut to a whole number:
    // 0.016 seconds give 62.
    shownRate = Time::UnscaledDelta() > 0 ? int(1 / Time::UnscaledDelta()) : 0;
    ShowState();
}

void PerformanceProfiler::CaptureFrame() {
    const Renderer::Statistics& drawn = Renderer::LastFrame();
    frames.push_back({Time::Frame(), Time::Real() - recordStartTime, Time::UnscaledDelta(), drawn.items,
                      drawn.triangles, System::MemoryInUse()});
}

void PerformanceProfiler::ShowState() {
    constexpr double messageTime = 10;
    std::string text = fmt::format("FPS: {}", shownRate);
    if (isRecording) text += fmt::format("\nREC  {}s  {} frames", int(Time::Real() - recordStartTime), frames.size());
    // StartRecording empties savedAs, so the message of an earlier file does not return during or
    // after a new recording until that one is saved too.
    bool justSaved = !savedAs.empty() && Time::Real() - saveMessageTime < messageTime;
    if (!isRecording && justSaved) text += "\nSaved: " + savedAs;
    overlay->Show(text, isRecording ? Look::clay : justSaved ? Look::leaf : Look::white);
}

// The duration is the time of the last captured frame, or 0 when there is none.
std::string PerformanceProfiler::Table() const {
    std::string table =
        fmt::format("# PerformanceProfiler v1.0\n# Date: {}\n# Platform: {}\n# Lumora engine: {}\n"
                    "# Product: {}\n# Duration: {}s\n# Frames: {}\n#\n"
                    "Frame,Time_s,FrameTime_ms,FPS,Batches,SetPass,DrawCalls,Triangles,Vertices,"
                    "GCAlloc_KB,TotalMem_MB,MonoUsed_MB,MonoHeap_MB\n",
                    GetDateTime(), AppInfo::appPlatform, AppInfo::appVersion, Customization::Get().appSettings.appName,
                    frames.empty() ? "0" : fmt::format("{:.1f}", frames.back().time), frames.size());
    constexpr size_t usualLine = 80;
    // Reserves by an estimated line length to avoid repeated copying; longer lines merely make the
    // text grow.
    table.reserve(table.size() + usualLine * frames.size());
    // Columns for which this engine has no number stay 0, so that tools find the others in their usual places.
    for (const FrameData& frame : frames)
        fmt::format_to(std::back_inserter(table), "{},{:.3f},{:.2f},{:.1f},{},0,{},{},0,0.0,{:.1f},0.0,0.0\n",
                       frame.frame, frame.time, frame.length * 1000, frame.length > 0 ? 1 / frame.length : 0,
                       frame.items, frame.items, frame.triangles, double(frame.memory) / (1 << 20));
    // Markers follow as a second table with its own heading, which is left out when there are
    // none.
    if (markers.empty()) return table;
    table += "\n# MARKERS\nTime_s,Label\n";
    for (const MarkerEntry& marker : markers) table += fmt::format("{:.3f},{}\n", marker.time, Quoted(marker.label));
    return table;
}

} // namespace lumora
