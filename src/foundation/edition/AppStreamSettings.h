#pragma once

#include "foundation/edition/SettingsClass.h"

namespace lumora {

enum class LiveViewCodec { VP8, VP9, AV1, JPEG };

/// How a headset sends its view to those who may watch. AppSettings decides whether it does.
class AppStreamSettings : public SettingsClass {
public:
    using SettingsClass::SettingsClass;

    SETTING(LiveViewCodec, codec, LiveViewCodec::VP8, "what encodes the picture: VP8, VP9, AV1 or JPEG");
    SETTING(bool, hardwareCodec, false, "by the device's own circuits, where it has some for this codec");
};

} // namespace lumora
