#pragma once

#include "engine/graphics/Texture.h"
#include "engine/scene/Object.h"
#include "foundation/edition/SettingsClass.h"
#include "streaming/transport/ChunkReader.h"

namespace lumora {

/// Shows a picture on an object: on its mesh, in its rectangle, or on a new board if it has neither. Null: nothing is
/// seen there until the next one.
void ShowOn(Object& object, const TexturePtr& texture);

/// Shows and plays the streams from the other end of the stream link, such as a TextureEncoder's picture and a
/// microphone.
class StreamScreen : public Component, public SettingsClass {
public:
    using SettingsClass::SettingsClass;

    SETTING(int, viewLabel, ChunkLayout::Video().label, "of the stream of pictures");
    SETTING(int, soundLabel, ChunkLayout::Sound().label, "of the stream of sound");

    void Start() override;
    /// The last picture goes with the link.
    void Update() override;

private:
    bool shown = false;
};

} // namespace lumora
