#include "streaming/transport/LargeFileDecoder.h"

#include "streaming/transport/OverLink.h"

namespace lumora {

void LargeFileDecoder::Start() {
    HearOverLink(*this, [this](const std::string& datagram) { ProcessData(datagram); });
}

void LargeFileDecoder::ProcessData(const std::string& datagram) {
    if (!reader) {
        ChunkLayout layout = ChunkLayout::LargeData();
        layout.label = uint16_t(label);
        layout.longest = size_t(mostMegabytes) << 20;
        reader.emplace(layout);
    }
    if (auto whole = reader->Read(datagram)) onReceivedByteArray(whole->data);
}

} // namespace lumora
