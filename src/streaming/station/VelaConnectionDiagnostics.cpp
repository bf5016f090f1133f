/*
 * Measures how well the picture arrives and shows the figures in a small menu. Events of the
 * network and the decoder feed counters as data comes in; Update turns them into rates, a grade
 * and a likely bottleneck at most five times a second. Grades are averaged over two seconds to
 * keep them steady, and a change raises an event. Measuring does not depend on the menu; only the
 * texts do. A lost or closed connection resets what belongs to it.
 */
#include "streaming/station/VelaConnectionDiagnostics.h"

#include "engine/base/Clock.h"
#include "engine/base/Files.h"
#include "engine/base/Texts.h"
#include "foundation/edition/EnumNames.h"
#include "foundation/edition/LumoraConfig.h"
#include "streaming/station/LivePicture.h"
#include "streaming/station/VelaConnectionManager.h"
#include "streaming/station/VelaEncoderSettings.h"
#include "streaming/streams/GameViewDecoder.h"
#include "streaming/transport/VelaClientComponent.h"
#include "streaming/transport/VelaNetworkManager.h"
#include "ui/canvases/CanvasGroupFader.h"
#include "ui/look/Look.h"

#include <cmath>

namespace lumora {

namespace {

/// In seconds.
constexpr double updateInterval = 0.2, qualityAverageWindow = 2;

/// In dBm, of the first wireless device; none without one.
std::optional<int> SignalStrength() {
    auto lines = Split(ReadFile("/proc/net/wireless").value_or(""), "\n");
    // Two lines of headings come before the first device. A missing file reads as empty text and
    // ends here too.
    if (lines.size() < 3) return {};
    std::vector<std::string> words;
    // The columns are padded with several spaces, which would otherwise count as empty words.
    for (auto& word : Split(lines[2], " "))
        if (!word.empty()) words.push_back(word);
    if (words.size() < 4) return {};
    // The fourth word is the signal level, written with a point behind it: "-56." becomes -56.
    return ReadInteger(Replace(words[3], ".", ""));
}

} // namespace

void VelaConnectionDiagnostics::Rate::Count(double more, double now) {
    // A negative start means that no measurement is running; the first count begins one.
    if (start < 0) start = now;
    amount += more;
}

// Until the window is full, the previous rate is returned. Then the amount is divided by the time
// that really passed: 30 frames in 1.2 seconds give 25. Asking again at the same moment gives the
// same rate, so several methods can ask within one update.
double VelaConnectionDiagnostics::Rate::PerSecond(double now) {
    if (start >= 0 && now - start >= window) {
        rate = amount / (now - start);
        start = now;
        amount = 0;
    }
    return rate;
}

VelaConnectionDiagnostics& VelaConnectionDiagnostics::Build(Rectangle& canvas, Parts parts) {
    constexpr float width = 400, fromLeft = 384, fromTop = 160;
    Rectangle& panel = Look::AddPanelColumn("Diagnostics", canvas, width);
    panel.SetAnchors({0, 1}, {0, 1}).SetPivot({0, 1}).SetPosition({fromLeft, -fromTop});
    auto& diagnostics = canvas.GetObject().Add<VelaConnectionDiagnostics>(parts);
    Look::AddText("Heading", panel, "LiveView/Diagnostics", Look::OneLine(Look::heading));
    diagnostics.diagnosticText = Look::AddText("Measured", panel, {}, Look::text);
    TextStyle small = Look::small;
    small.tags = false;
    diagnostics.statusText = Look::AddText("Status", panel, {}, small, Look::mist);
    diagnostics.statusMenu = panel.GetObject();
    CanvasGroupFader::HideImmediate(&panel.GetObject().GetOrAdd<CanvasGroup>());
    return diagnostics;
}

void VelaConnectionDiagnostics::Awake() {
    parts.manager.onReceivedByteDataEvent.Add(*this, [this](auto& data, auto&) {
        bytes.Count(double(data.size()), Time::Real());
        packets.Count(1, Time::Real());
    });
    // Decoder() follows a pointer that is null at first, so LivePicture must have its decoder
    // before this runs.
    parts.live.Decoder().onReceivedTextureEvent.Add(*this, [this](auto&) {
        lastDecoderTextureTime = Time::Real();
        decodedFrames.Count(1, lastDecoderTextureTime);
    });
    parts.connection.onConnectionLostEvent.Add(*this, [this](auto&) { Reset(); });
    parts.connection.onConnectionClosed.Add(*this, [this] { Reset(); });
}

// displayedFrames is left alone, because it counts the station's own frames, which go on without a
// connection.
void VelaConnectionDiagnostics::Reset() {
    for (Rate* rate : {&bytes, &packets, &decodedFrames, &sentFrames, &wholeFrames}) rate->Reset();
    lost = 0;
    latency = -1;
    lastDecoderTextureTime = 0;
    qualityHistory.clear();
    currentNetworkQuality = NetworkQuality::Unknown;
    currentBottleneck = PerformanceBottleneck::Unknown;
}

void VelaConnectionDiagnostics::ToggleStatusMenu() {
    IsStatusMenuVisible() ? HideStatusMenu() : CanvasGroupFader::ShowPanel(*statusMenu);
}

void VelaConnectionDiagnostics::HideStatusMenu() { CanvasGroupFader::HidePanel(*statusMenu); }

bool VelaConnectionDiagnostics::IsStatusMenuVisible() const {
    return CanvasGroupFader::IsShown(statusMenu->Get<CanvasGroup>());
}

void VelaConnectionDiagnostics::Update() {
    double now = Time::Real();
    // Counted before the pause below, or the rate would show the measurements instead of the
    // frames.
    displayedFrames.Count(1, now);
    if (now - lastUpdateTime < updateInterval) return;
    lastUpdateTime = now;
    Measure(now);
    // Comes after Measure, so that the grades and their events go on while the menu is inactive.
    if (!statusMenu->ActiveInScene()) return;
    diagnosticText->SetText(DiagnosticText(now));
    statusText->SetText(StatusText());
}

void VelaConnectionDiagnostics::Measure(double now) {
    auto* client = parts.manager.Client();
    // This is the time since data last came, not the time of a round trip. -1 stands for no
    // connection, and the methods below test for a negative value.
    latency = client && client->IsConnected() ? now - client->LastReceivedTime() : -1;
    // Must come before the grade and the bottleneck, since both use the share of lost frames that
    // it sets.
    CountFrames(now);
    // The entry just added has the age 0, so the loop below stops at it at the latest and never
    // meets an empty list.
    qualityHistory.emplace_back(now, GradeOf(latency, packets.PerSecond(now), lost));
    while (now - qualityHistory.front().first > qualityAverageWindow) qualityHistory.pop_front();
    auto quality = MeanOf(qualityHistory);
    // The new value is in place before the event is raised, so a handler that asks for it gets the
    // new one.
    if (std::exchange(currentNetworkQuality, quality) != quality) onNetworkQualityChanged(quality);
    auto bottleneck = FindBottleneck(now);
    if (std::exchange(currentBottleneck, bottleneck) != bottleneck) onBottleneckChanged(bottleneck);
}

void VelaConnectionDiagnostics::CountFrames(double now) {
    // The decoder gives running totals, so only the growth since the last measurement is counted.
    auto before = std::exchange(counted, parts.live.Decoder().Frames());
    sentFrames.Count(counted.sent - before.sent, now);
    wholeFrames.Count(counted.whole - before.whole, now);
    double sent = sentFrames.PerSecond(now), whole = wholeFrames.PerSecond(now);
    // With 30 frames sent and 27 whole in a second, 0.1 is lost. When none were sent, nothing
    // counts as lost.
    lost = sent > 0 ? 1 - whole / sent : 0;
}

/// A still picture needs few bytes even on the best link, so their number does not count. What does is whether frames
/// come whole: for each lost one the picture stands still until the next key frame.
VelaConnectionDiagnostics::NetworkQuality VelaConnectionDiagnostics::GradeOf(double age, double packetsPerSecond,
                                                                             double lost) {
    struct Limit {
        NetworkQuality quality;
        double age, packets, lost;
    };
    if (age < 0) return NetworkQuality::Unknown;
    // The limits go from best to worst, and the first that holds in all three values decides. An
    // age of 0.08 with 30 packets and 0.01 lost is too old for Excellent and comes out as Good.
    for (auto& limit : {Limit{NetworkQuality::Excellent, 0.05, 20, 0.005}, Limit{NetworkQuality::Good, 0.1, 10, 0.02},
                        Limit{NetworkQuality::Fair, 0.2, 5, 0.05}, Limit{NetworkQuality::Poor, 0.5, 2, 0.2}})
        if (age < limit.age && packetsPerSecond > limit.packets && lost < limit.lost) return limit.quality;
    return NetworkQuality::VeryPoor;
}

VelaConnectionDiagnostics::NetworkQuality
VelaConnectionDiagnostics::MeanOf(const std::deque<std::pair<double, NetworkQuality>>& history) {
    double sum = 0, count = 0;
    for (auto& [time, quality] : history) {
        // Moments without a connection say nothing about quality, so they do not pull the mean in
        // either direction.
        if (quality == NetworkQuality::Unknown) continue;
        sum += int(quality);
        count++;
    }
    // The mean relies on the grades being numbered in order. Values 3, 3 and 4 give 3.33 and so 3;
    // a half goes to the even number in the usual rounding mode.
    return count == 0 ? NetworkQuality::Unknown : NetworkQuality(int(std::nearbyint(sum / count)));
}

VelaConnectionDiagnostics::PerformanceBottleneck VelaConnectionDiagnostics::FindBottleneck(double now) {
    if (latency < 0) return PerformanceBottleneck::Unknown;
    double decoded = decodedFrames.PerSecond(now), arriving = packets.PerSecond(now);
    constexpr double manyLost = 0.05;
    // Decoding is blamed when fewer than half the agreed frames come out, such as 25 of 60, or
    // when none has come for over a second. The second test needs at least one earlier frame, so a
    // picture that has not begun is not blamed on the decoder.
    bool late = latency > 0.5, network = late || arriving < 2 || lost > manyLost;
    // A frame that did not come whole holds up all behind it, however fast they could be decoded.
    bool decoding = lost <= manyLost && ((decoded > 0 && decoded < parts.agreement.GetActiveSettings().fps / 2) ||
                                         (lastDecoderTextureTime > 0 && now - lastDecoderTextureTime > 1));
    // Decoding is ruled out when many frames are lost, so Both means late data or too few packets
    // along with slow decoding.
    if (network && decoding) return PerformanceBottleneck::Both;
    // Lateness goes before loss when both are present. Too few packets also count as loss here,
    // even if no frame is missing.
    if (network) return late ? PerformanceBottleneck::NetworkLatency : PerformanceBottleneck::NetworkPacketLoss;
    return decoding ? PerformanceBottleneck::Decoding : PerformanceBottleneck::Unknown;
}

std::string VelaConnectionDiagnostics::DiagnosticText(double now) {
    // The file is read again for each new text, so only while the menu is active.
    auto signal = SignalStrength();
    double arriving = packets.PerSecond(now), decoded = decodedFrames.PerSecond(now);
    std::string text = fmt::format(
        "Speed: {:.1f} KB/s\nLatency: {}\nPackets: {:.1f}/s\nDecoder FPS: {} (new frames decoded)\n"
        "Display FPS: {:.1f} (visual framerate)\nLast client data: {}\nWiFi Signal: {}\nQuality: {}\n"
        "Possible bottleneck: {}",
        bytes.PerSecond(now) / 1024, latency < 0 ? "N/A" : fmt::format("{:.0f}ms", latency * 1000), arriving,
        decoded > 0 ? fmt::format("{:.1f}", decoded) : "N/A", displayedFrames.PerSecond(now),
        latency < 0 ? "Not connected" : fmt::format("{:.1f}s ago", latency),
        signal ? fmt::format("{} dBm", *signal) : "N/A", NameOf(currentNetworkQuality), NameOf(currentBottleneck));
    // The connection stands, but the last full window had no packets, so the hints point to the
    // headset's side.
    if (latency >= 0 && arriving == 0)
        text += "\n\u26a0 Server found but NO DATA RECEIVED!\n  Possible causes:"
                "\n  1. VR headset encoder may not be sending data"
                "\n  2. Encoder may not be active/enabled on VR headset";
    return text;
}

std::string VelaConnectionDiagnostics::StatusText() const {
    EncoderSettingsData settings = parts.agreement.GetActiveSettings();
    // There may be no client yet; each figure that depends on it then has words to stand in.
    auto* client = parts.manager.Client();
    return fmt::format("Mode: Receiver\nOwn IP: {} / Port (UDP): {}\nHeadset IP: {}\nConnection Status: {}\n"
                       "Encoder: {}x{} @ {:.0f}fps, Quality: {}",
                       LumoraConfig::localIP, parts.manager.clientSettings.clientListenPort,
                       client ? fmt::format("{} / Port (UDP): {}", client->ServerIP(), client->ServerListenPort())
                              : "N/A / Port: N/A",
                       client ? parts.connection.GetConnectionState() : "Not Initialized", settings.resolutionX,
                       settings.resolutionY, settings.fps, settings.quality);
}

} // namespace lumora
