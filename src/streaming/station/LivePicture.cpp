#include "streaming/station/LivePicture.h"

#include "engine/scene/Object.h"
#include "engine/sound/SoundSource.h"
#include "foundation/storage/VelaLogging.h"
#include "streaming/station/VelaConnectionManager.h"
#include "streaming/station/VelaEncoderSettings.h"
#include "streaming/streams/AudioDecoder.h"
#include "streaming/streams/GameViewDecoder.h"
#include "streaming/transport/VelaNetworkManager.h"

namespace lumora {

void LivePicture::Awake() {
    decoder = &GetObject().Add<GameViewDecoder>();
    // Marked as speech, so that the station's own tour can be silent meanwhile.
    GetObject().GetOrAdd<SoundSource>().SetSpeech(true);
    audioDecoder = &GetObject().Add<AudioDecoder>();
    // Without a graphics card, the interface's own shader takes several times as long for each pixel.
    auto plain = std::make_shared<Material>("unlit");
    plain->blend = Material::Blend::Covering;
    picture.SetCover(true).SetMaterial(std::move(plain));
    Reset();
    manager.onReceivedByteDataEvent.Add(*this, [this](auto& data, auto&) { OnReceivedByteData(data); });
    decoder->onChunksLostEvent.Add(*this, [this](auto& request) { manager.SendToServer(request); });
    decoder->onReceivedTextureEvent.Add(*this, [this](auto& texture) { OnDecoderTextureReceived(texture); });
    connection.onConnectionEstablished.Add(*this, [this](auto&) {
        Reset();
        decoder->SetEnabled(true);
    });
    connection.onConnectionLostEvent.Add(*this, [this](auto&) { Reset(); });
    connection.onConnectionClosed.Add(*this, [this] { Reset(); });
    agreement.onConfirmed.Add(*this, [this](const EncoderSettingsData& confirmed) {
        audioDecoder->SetEnabled(agreement.StreamAccepted() && confirmed.AudioEnabled());
    });
}

/// Removes the picture and sound of the last headset before the next one is shown.
void LivePicture::Reset() {
    decoder->SetEnabled(false);
    audioDecoder->SetEnabled(false);
    liveViewRevealed = false;
    packets = 0;
    picture.SetTexture(nullptr);
    picture.GetObject().SetActive(false); // its shader would make it white
}

/// All decoders get all data; a decoder keeps those of its own stream.
void LivePicture::OnReceivedByteData(const std::string& data) {
    packets++;
    if (packets == 1 || packets == 30 || packets == 90)
        VelaLogging::Log(fmt::format("Video packets received since connect: {}", packets), "LivePicture");
    if (decoder->Enabled()) decoder->ProcessImageData(data);
    if (audioDecoder->Enabled()) audioDecoder->ProcessData(data);
}

/// Codecs need whole blocks, for which a headset squeezes its view a little. With its edges cut off instead, the bars
/// of its user would look out from behind the guide's.
bool LivePicture::HasItsShape(const Texture& shown) const {
    constexpr float mostSqueezed = 0.03f;
    glm::vec2 place = picture.Place().Size();
    return std::abs(float(shown.Width()) * place.y / (float(shown.Height()) * place.x) - 1) < mostSqueezed;
}

void LivePicture::OnDecoderTextureReceived(const TexturePtr& texture) {
    if (!texture || !decoder->Enabled() || !agreement.StreamAccepted()) return;
    picture.SetTexture(texture).SetCover(!HasItsShape(*texture));
    picture.GetObject().SetActive(true);
    if (std::exchange(liveViewRevealed, true)) return;
    VelaLogging::Log("The first frame has been decoded, the live view is revealed", "LivePicture");
    onFirstFrameReceived();
}

} // namespace lumora
