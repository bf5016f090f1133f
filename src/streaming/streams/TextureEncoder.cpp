/*
 * A texture is sent again and again through a ViewSender, whether it was loaded at the start,
 * handed over by a caller or taken from a monitor. All three ways lead through StreamTexture,
 * which marks it as fresh so that LateUpdate need not wait for the next due time. The sender lives
 * only while the chunks are wanted, and reads the label when it is made.
 */
#include "streaming/streams/TextureEncoder.h"

#include "engine/base/Workers.h"
#include "foundation/edition/Customization.h"
#include "images/SvgPicture.h"
#include "streaming/streams/DesktopCapture.h"
#include "streaming/streams/StreamScreen.h"
#include "streaming/transport/OverLink.h"

namespace lumora {

void TextureEncoder::Start() {
    overLink = SendOverLink(onDataByteReadyEvent, *this);
    if (picture.empty()) return;
    StartRoutine([this]() -> Routine {
        // The path is looked up before the work moves to a worker, where only reading and decoding
        // happen. The texture is created after the wait.
        auto image = co_await Workers::Run([file = Customization::Get().File(picture)](auto) {
            Failure error;
            auto data = ReadFile(file, &error);
            if (!data) throw Failed(error);
            return SvgPicture::IsSvg(*data) ? SvgPicture(*data).DrawFirst() : DecodeImage(*data);
        });
        if (image)
            StreamTexture(Texture::Create(*image));
        else
            VelaLogging::Error(image.error.ForLog(), "TextureEncoder");
    });
}

void TextureEncoder::StreamTexture(TexturePtr next) {
    if (!next) return;
    texture = std::move(next);
    if (preview) ShowOn(*preview, texture);
    fresh = true;
}

/// Asks for one picture after another. All come in the same texture, unless the monitor's size changes.
void TextureEncoder::FollowMonitor() {
    auto* monitors = monitor < 0 ? nullptr : VelaDesktopManager::Instance();
    VelaDesktop* seen = monitors ? monitors->GetDesktop(monitor) : nullptr;
    if (!seen) return;
    // Only a different texture is passed on: doing so in every frame would set the fresh flag each
    // time and override streamFPS. While the monitor has no texture yet, the earlier one stays.
    if (seen->GetTextureFrameReady() != texture) StreamTexture(seen->GetTextureFrameReady());
    seen->RequestUpdate();
}

void TextureEncoder::LateUpdate() {
    if (!IsWanted(overLink)) return sender.reset();
    FollowMonitor();
    if (!texture) return;
    if (!sender) {
        ChunkLayout layout = ChunkLayout::Video();
        layout.label = uint16_t(label);
        sender.emplace(layout, [this](const ViewSender::Frame& frame) {
            if (!HasHeader(frame.format)) return;
            for (const std::string& chunk : frame.chunks) onDataByteReadyEvent(chunk);
        });
    }
    sender->Update();
    // Taken before the early return, so a new texture causes one immediate picture at most. While
    // nobody wants the stream, the flag stays set, and the first picture leaves at once
    // afterwards.
    bool atOnce = std::exchange(fresh, false);
    if (!sender->IsDue(stream.streamFPS) && !atOnce) return;
    sender->Send({.texture = texture,
                  .size = VelaMediaCore::MatchPadSize(resolution),
                  .crop = {.flipX = cropFlipX, .flipY = cropFlipY, .scale = cropRange, .offset = cropOffset},
                  .head = {}},
                 stream);
}

} // namespace lumora
