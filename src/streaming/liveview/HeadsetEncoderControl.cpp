/*
 * Runs the headset's picture and sound encoders on behalf of the connected stations. The number of
 * connections switches the encoders on and off, while requests for settings arrive as JSON text,
 * are checked, merged and clamped, and are then confirmed to the stations. Encoded chunks go from
 * the encoders' events to the network manager. Everything hangs on the listeners that Awake adds,
 * and both encoders are configured from the one settings object.
 */
#include "streaming/liveview/HeadsetEncoderControl.h"

#include "foundation/storage/VelaLogging.h"
#include "services/diagnostics/ProbeText.h"
#include "streaming/station/ManualHeadsetStorage.h"
#include "streaming/streams/AudioEncoder.h"
#include "streaming/streams/GameViewEncoder.h"
#include "streaming/transport/VelaNetworkManager.h"

namespace lumora {

/// How many seconds a running encoder has to finish its picture.
static constexpr double encoderDrainTimeout = 0.5;

static void LogEncoder(std::string_view message) { VelaLogging::Log(message, "HeadsetEncoderControl"); }

void HeadsetEncoderControl::Awake() {
    // Both encoders stay off until OnConnectionCountChanged reports a station. The settings are
    // put in meanwhile, so that the first enabling already uses them.
    encoder.SetEnabled(false);
    audioEncoder.SetEnabled(false);
    ApplyEncoderSettings();
    manager.onReceivedStringDataEvent.Add(*this,
                                          [this](auto& text, auto& sender) { OnReceivedStringData(text, sender); });
    // A station that comes back after a gap does not know that it was away, and sends its port only once: so the known
    // one is used.
    manager.onClientConnectedEvent.Add(*this, [this](auto& station) {
        auto known = announcedClientPorts.find(station);
        if (known == announcedClientPorts.end()) return;
        manager.UpdateClientPort(station, known->second);
        LogEncoder(fmt::format("Re-applied announced listen port {} for {}", known->second, station));
    });
    manager.onConnectionCountChangedEvent.Add(*this, [this](int count) { OnConnectionCountChanged(count); });
    encoder.onDataByteReadyEvent.Add(*this, [this](auto& chunk) {
        manager.SendToOthers(chunk);
        // Picture chunks are kept after sending, so that a lost one can be sent again. Sound
        // chunks are not kept.
        picture.Keep(chunk);
    });
    // Raw bytes from a station are taken as a request for lost chunks. What is found among the
    // kept ones goes to that station alone, not to all.
    manager.onReceivedByteDataEvent.Add(*this, [this](auto& data, auto& station) {
        for (const std::string& chunk : picture.Find(data)) manager.SendToTarget(chunk, station);
    });
    audioEncoder.onDataByteReadyEvent.Add(*this, [this](auto& chunk) { manager.SendToOthers(chunk); });
}

/// The encoder starts with a key frame for the first station, and stops when no station is left. Sound goes on with the
/// last agreed settings.
void HeadsetEncoderControl::OnConnectionCountChanged(int count) {
    // A second station changes nothing here, as the encoder already runs. In the one frame in
    // which RestartEncoder has it off, a change of the count does get through: the routine is
    // stopped and the encoder is enabled below.
    if (count > 0 && encoder.Enabled()) return;
    // A restart left running would enable the encoder again after the last station has gone.
    restarting.Stop();
    encoder.SetEnabled(count > 0);
    // The kept chunks belong to the stream that ends here, and must not answer a request made in
    // the next one.
    if (count == 0) picture = {};
    ApplyAudioSettings();
    LogEncoder(count > 0 ? fmt::format("Encoder enabled (gating on / restart): StreamFPS={}, active={}, enabled={}",
                                       settings.fps, YesOrNo(encoder.GetObject().ActiveInScene()), YesOrNo(true))
                         : "Encoder disabled (gating off / restart)");
}

void HeadsetEncoderControl::OnReceivedStringData(const std::string& text, const std::string& sender) {
    auto request = EncoderSettingsData::FromJson(text);
    // Text that is no settings request is passed over in silence, since other messages may come
    // the same way.
    if (!request || request->action != "setEncoderSettings") return;
    // The check comes before anything is changed: a request with a mistake leaves the settings,
    // ports and encoders as they were, and gets no confirmation.
    if (std::string mistake = request->Validate(); !mistake.empty())
        return VelaLogging::Error("Received invalid encoder settings: " + mistake, "HeadsetEncoderControl");
    LogEncoder("Received encoder settings request: " + request->ToString());
    // The message's port is used with the address from which the message came.
    int port = request->clientListenPort;
    // A port outside this range, such as 0 or 80, is not taken over, but the rest of the request
    // still counts.
    if (port >= 1024 && port <= 65535 && ManualHeadsetStorage::ValidAddress(request->clientIP)) {
        // The port is remembered even when the manager does not register it now, so that the
        // listener for new connections can apply it later.
        bool registered = manager.UpdateClientPort(sender, announcedClientPorts[sender] = port);
        LogEncoder(
            fmt::format("Client {} announced listen port {} (registered={})", sender, port, YesOrNo(registered)));
    }

    // This comparison has to come before CopyFrom, which overwrites the old values that it needs.
    bool restart = settings.NeedsEncoderRestart(*request);
    settings.CopyFrom(*request);
    settings.ClampValues();
    LogEncoder(restart ? "Settings changed, restarting encoder (drained)"
                       : "Settings unchanged, reconfiguring encoder live (no restart)");
    // A request that comes during a restart begins it anew, even if it needs none itself, because
    // the routine may already have applied the earlier settings. An encoder that is off needs no
    // restart and just takes the new values.
    if (restarting.Running() || (restart && encoder.Enabled())) {
        restarting.Stop();
        restarting = StartRoutine(RestartEncoder());
    } else {
        ApplyEncoderSettings();
    }
    ApplyAudioSettings();
    // Built after clamping, so that it tells the values in use and not those asked for. It goes to
    // all stations, because they share one stream.
    std::string confirmation = settings.AsSettingsConfirmation().ToJson();
    manager.SendToOthers(confirmation, VelaPacketDataType::stringData);
    LogEncoder("Sent encoder settings confirmation to clients: " + confirmation);
}

void HeadsetEncoderControl::ApplyEncoderSettings() {
    encoder.resolution = {settings.resolutionX, settings.resolutionY};
    encoder.settings.streamFPS = settings.fps;
    encoder.settings.quality = settings.quality;
    encoder.settings.maxKeyframeInterval = settings.maxKeyframeInterval;
    encoder.viewScaleX = settings.viewScaleX;
    encoder.viewScaleY = settings.viewScaleY;
}

void HeadsetEncoderControl::ApplyAudioSettings() {
    audioEncoder.matchSystemSampleRate = false;
    audioEncoder.targetSampleRate = settings.audioSampleRate;
    // Sound needs both a rate above 0 and a station: 48000 with no connection leaves it off, and
    // so does a rate of 0 with two connections.
    bool on = settings.audioSampleRate > 0 && manager.serverSettings.connectionCount > 0;
    if (audioEncoder.Enabled() != on)
        LogEncoder(on ? fmt::format("Audio encoder activated with sample rate {}Hz", settings.audioSampleRate)
                      : "Audio encoder deactivated");
    audioEncoder.SetEnabled(on);
}

/// A picture that is being encoded is not waited for in the middle of a frame.
Routine HeadsetEncoderControl::RestartEncoder() {
    encoder.BeginEncoderTearDown();
    // Goes on as soon as the codec is idle, or when the time is up, so that a codec that hangs
    // cannot block the restart.
    co_await Until([this] { return !encoder.IsEncoderBusy(); }, encoderDrainTimeout);
    encoder.SetEnabled(false);
    ApplyEncoderSettings();
    // The encoder stays off for a frame, so that switching it off and on does not fall into the
    // same one.
    co_await NextFrame();
    encoder.SetEnabled(true);
    LogEncoder("Encoder restarted with new settings: " + settings.ToString());
}

} // namespace lumora
