#pragma once

#include "engine/scene/Component.h"
#include "streaming/streams/ViewSender.h"

namespace lumora {

/// Streams any texture, such as a still picture, instead of a camera's view. A GameViewDecoder shows it.
class TextureEncoder : public Component, public SettingsClass {
public:
    using SettingsClass::SettingsClass;

    SETTING(std::string, picture, "", "a picture of the edition that is streamed from the start");
    SETTING(int, monitor, -1,
            "its place takes a monitor with this number, from 0 on; a VelaDesktopManager must be placed too");
    SETTING(glm::vec2, resolution, glm::vec2(1280, 720), "the size that is sent, whatever that of the texture");
    SETTING(int, label, ChunkLayout::Video().label, "of the stream; another one where a view is streamed too");
    SETTING(bool, cropFlipX, false, "mirrored");
    SETTING(bool, cropFlipY, false, "upside down");
    SETTING(glm::vec2, cropRange, glm::vec2(1), "the part that is kept");
    SETTING(glm::vec2, cropOffset, glm::vec2(0), "how far that lies from the middle");
    SETTING(Ref<Object>, preview, {}, "also shows it on this device");
    SETTING(ViewSettings, stream, {}, "how it is encoded");

    /// Streams this texture from now on, starting at once.
    void StreamTexture(TexturePtr texture);
    const TexturePtr& GetStreamTexture() const { return texture; }

    /// Gets the chunks. Without a listener, they are sent over the stream link.
    Event<const std::string&> onDataByteReadyEvent;

    void Start() override;
    void LateUpdate() override;
    void OnDisable() override { sender.reset(); }

private:
    void FollowMonitor();
    TexturePtr texture;
    bool fresh = false, overLink = false;
    std::optional<ViewSender> sender;
};

} // namespace lumora
