/*
 * Feeds datagrams to a ChunkReader and passes each completed frame to the event and then to the
 * app's message handler.
 */
#include "streaming/transport/LargeFileDecoder.h"

#include "foundation/edition/Customization.h"
#include "streaming/transport/OverLink.h"

namespace lumora {

void LargeFileDecoder::Start() {
    HearOverLink(*this, [this](const std::string& datagram) { ProcessData(datagram); });
}

void LargeFileDecoder::ProcessData(const std::string& datagram) {
    // Made once, with the first datagram; later changes to label or mostMegabytes don't reach it.
    if (!reader) {
        ChunkLayout layout = ChunkLayout::LargeData();
        layout.label = uint16_t(label);
        layout.longest = size_t(mostMegabytes) << 20;
        reader.emplace(layout);
    }
    auto whole = reader->Read(datagram);
    if (!whole) return;
    onReceivedByteArray(whole->data);
    Customization::Get().appController.onMessage(whole->data);
}

} // namespace lumora
