#pragma once

#include "engine/base/Event.h"
#include "engine/scene/Component.h"
#include "foundation/edition/SettingsClass.h"
#include "streaming/transport/ChunkWriter.h"

#include <deque>
#include <string>

namespace lumora {

/// Sends data of any size to those at the other end of the stream link, a chunk each frame, so that nothing else is
/// held up. A LargeFileDecoder there puts it together.
class LargeFileEncoder : public Component, public SettingsClass {
public:
    using SettingsClass::SettingsClass;

    SETTING(int, label, ChunkLayout::LargeData().label, "of the stream; the same at the other end");
    SETTING(int, outputChunkSize, int(ChunkLayout::datagramSize), "bytes");

    void SendLargeByte(std::string data) { waiting.push_back(std::move(data)); }
    /// Gets the chunks. Without a listener, they are sent over the stream link.
    Event<const std::string&> onDataByteReadyEvent;

    void Start() override;
    void Update() override;
    void OnDisable() override;

private:
    uint16_t NextId();

    std::deque<std::string> waiting, chunks;
    /// The ids start from another number in each run, so that chunks of the last run are not mixed up with these.
    uint16_t offsetSequence = 0, localSequence = 0;
};

} // namespace lumora
