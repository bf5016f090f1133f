#pragma once

#include "engine/base/Event.h"
#include "engine/scene/Component.h"
#include "foundation/edition/SettingsClass.h"
#include "streaming/transport/ChunkReader.h"

#include <optional>
#include <string>

namespace lumora {

/// Puts together what a LargeFileEncoder sends, in whatever order it arrives.
class LargeFileDecoder : public Component, public SettingsClass {
public:
    using SettingsClass::SettingsClass;

    SETTING(int, label, ChunkLayout::LargeData().label, "of the stream; the same at the other end");
    SETTING(int, mostMegabytes, 64, "what is longer is dropped");

    /// Takes any datagram. Those of the stream link come by themselves.
    void ProcessData(const std::string& datagram);
    Event<const std::string&> onReceivedByteArray;

    void Start() override;

private:
    std::optional<ChunkReader> reader;
};

} // namespace lumora
