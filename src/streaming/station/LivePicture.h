#pragma once

#include "engine/base/Event.h"
#include "engine/ui/Graphic.h"

namespace lumora {

class AudioDecoder;
class GameViewDecoder;
class VelaConnectionManager;
class VelaEncoderSettings;
class VelaNetworkManager;

/// The picture and the sound of the headset that a station watches. They start once the headset has agreed, and end
/// with the connection.
class LivePicture : public Component {
public:
    /// The picture covers its rectangle, and is empty before it comes.
    LivePicture(VelaNetworkManager& manager, VelaConnectionManager& connection, VelaEncoderSettings& agreement,
                Picture& picture)
        : manager(manager), connection(connection), agreement(agreement), picture(picture) {}

    Event<> onFirstFrameReceived;
    GameViewDecoder& Decoder() const { return *decoder; }

    void Awake() override;

private:
    void OnReceivedByteData(const std::string& data);
    void OnDecoderTextureReceived(const TexturePtr& texture);
    bool HasItsShape(const Texture& shown) const;
    void Reset();

    VelaNetworkManager& manager;
    VelaConnectionManager& connection;
    VelaEncoderSettings& agreement;
    Picture& picture;
    GameViewDecoder* decoder = nullptr;
    AudioDecoder* audioDecoder = nullptr;
    bool liveViewRevealed = false;
    int packets = 0;
};

} // namespace lumora
