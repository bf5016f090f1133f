/*
 * Puts the state of a headset's connection and encoder into words and shows them on screen. The
 * network manager is the way to everything but the broadcasts: the control supplies the settings,
 * the encoder its state, and the server the time of the last data. Any of these can be absent, and
 * the text then says less. The longer text is built at most five times a second, the short link
 * status at each update.
 */
#include "streaming/liveview/HeadsetDiagnostics.h"

#include "engine/base/Clock.h"
#include "engine/base/Texts.h"
#include "foundation/edition/LumoraConfig.h"
#include "session/joining/CustomNetworkDiscovery.h"
#include "streaming/liveview/HeadsetEncoderControl.h"
#include "streaming/streams/GameViewEncoder.h"
#include "streaming/transport/VelaNetworkManager.h"
#include "streaming/transport/VelaServerComponent.h"

namespace lumora {

namespace {

// From a minute on, the digits asked for no longer matter: 90 seconds give "1.5min ago".
std::string Ago(double seconds, int digits = 1) {
    return seconds < 60 ? fmt::format("{:.{}f}s ago", seconds, digits) : fmt::format("{:.1f}min ago", seconds / 60);
}

std::string Broadcasting() {
    auto* discovery = CustomNetworkDiscovery::Instance();
    // False without a discovery object, so the last request below is read only when there is one.
    bool searches = discovery && discovery->Searches();
    // While no search runs, the last broadcast is "Never", even if there were earlier ones. The
    // maximum keeps a request that lies ahead of the clock from giving a negative age.
    return fmt::format("Broadcasting: {}\nLast Broadcast: {}\n", searches ? "Yes" : "No",
                       searches ? Ago(std::max(0.0, Time::Real() - discovery->LastRequest())) : "Never");
}

std::string LastDataSent(const VelaNetworkManager& link) {
    if (!link.Server() || link.Server()->ConnectionCount() == 0) return "N/A (no clients)";
    // Stays 0 when nothing has been sent to any station, which is told as "Calculating..." below.
    // Otherwise the station served last decides.
    double last = 0;
    for (auto& station : link.Server()->GetConnectedClientsSnapshot()) last = std::max(last, station.lastSent);
    double age = Time::Real() - last;
    // Fresh data get a second digit, so that small changes can be seen: 0.25 seconds give "0.25s
    // ago", 12 seconds "12.0s ago".
    return last > 0 ? Ago(age, age < 10 ? 2 : 1) : "Calculating...";
}

std::string EncoderState(const GameViewEncoder& encoder) {
    // Checked first, because a component can be enabled while its object is inactive in the scene.
    if (!encoder.GetObject().ActiveInScene()) return "Inactive (inactive)";
    return encoder.Enabled() ? "Active" : "Inactive (disabled)";
}

} // namespace

std::string HeadsetDiagnostics::Text() {
    auto* link = VelaNetworkManager::Instance();
    auto* control = link ? link->Get<HeadsetEncoderControl>() : nullptr;
    auto* encoder = link ? link->Get<GameViewEncoder>() : nullptr;
    // Without a link there is no control or encoder either, so this one test covers all three
    // pointers used below.
    if (!control || !encoder) return Broadcasting() + "Connection Status: No connections";
    int stations = link->serverSettings.connectionCount;
    // Connected stations come first; whether the link is initialised matters only when there are
    // none.
    std::string status = stations > 0          ? fmt::format("{} client(s) connected", stations)
                         : link->Initialised() ? "Listening (no clients)"
                                               : "Not initialized";
    const EncoderSettingsData& settings = control->Settings();
    std::string text = Broadcasting();
    text += fmt::format("Own IP: {} / Port (UDP): {}\nConnection Status: {}\n", LumoraConfig::localIP,
                        link->serverSettings.serverListenPort, status);
    text += fmt::format("Encoding: {}x{} @ {:.0f}fps\nQuality: {}\nEncoder State: {}\n", settings.resolutionX,
                        settings.resolutionY, settings.fps, settings.quality, EncoderState(*encoder));
    // Warns of work for nobody: the encoder runs and the link is ready, but no station would get
    // the pictures.
    if (encoder->ActiveAndEnabled() && link->Initialised() && stations == 0)
        text += "\u26a0 Encoder active but no clients!\n";
    return text + "Last Data Sent: " + LastDataSent(*link);
}

void HeadsetDiagnostics::Update() {
    constexpr double interval = 0.2;
    // Returns before the text is built, so the calls in between cost almost nothing.
    if (Time::Real() - lastUpdateTime < interval) return;
    lastUpdateTime = Time::Real();
    text->Show(Text());
}

void LinkStatus::Update() {
    auto* link = VelaNetworkManager::Instance();
    // Without a link the text is emptied, so that an old status doesn't stay on screen.
    text->Show(link ? std::string(Trim(link->Status())) : "");
}

} // namespace lumora
