/*
 * A texture goes on the first place that an object offers: its mesh, its own rectangle, or else a
 * board that is made once and then reused. StreamScreen adds a picture decoder and a sound decoder
 * to its object, feeds both from the link and passes each decoded texture to ShowOn.
 */
#include "streaming/streams/StreamScreen.h"

#include "engine/graphics/Drawable.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/Graphic.h"
#include "streaming/streams/AudioDecoder.h"
#include "streaming/streams/GameViewDecoder.h"
#include "streaming/transport/OverLink.h"

namespace lumora {

/// A board for the picture, one metre wide and in its shape.
static Rectangle& BoardFor(Object& object, const Texture& texture) {
    constexpr float width = 200;
    Object* there = object.Child("Board");
    auto& board =
        there ? *there->Get<Rectangle>() : Canvas::CreateInWorld("Board", glm::vec2(width), 1 / width, &object);
    // Set at every call, so the board follows a change in the picture's shape: 1280 by 720 gives
    // 200 by 112.5 units, which is 1 by 0.5625 metres.
    return board.SetSizeOffset({width, width * float(texture.Height()) / float(texture.Width())});
}

static void Hide(Object& object) {
    if (auto* drawn = object.Get<MeshRenderer>()) drawn->SetEnabled(false);
    // The picture may be on the object itself or on its board, so both are looked at.
    for (Object* place : {&object, object.Child("Board")})
        if (auto* picture = place ? place->Get<Picture>() : nullptr) picture->SetEnabled(false);
}

void ShowOn(Object& object, const TexturePtr& texture) {
    if (!texture) return Hide(object);
    if (auto* drawn = object.Get<MeshRenderer>()) {
        if (drawn->material) drawn->material->Set("_Texture", texture);
        return drawn->SetEnabled(true);
    }
    auto* place = object.Get<Rectangle>();
    (place ? *place : BoardFor(object, *texture)).GetObject().GetOrAdd<Picture>().SetTexture(texture).SetEnabled(true);
}

void StreamScreen::Start() {
    Object& object = GetObject();
    auto& view = object.Add<GameViewDecoder>();
    view.label = uint16_t(viewLabel);
    view.onReceivedTextureEvent.Add(*this, [this](auto& texture) {
        ShowOn(GetObject(), texture);
        shown = true;
    });
    // Marked as speech, so that the sender does not get back the own voice in this device's sound.
    object.GetOrAdd<SoundSource>().SetSpeech(true);
    auto& sound = object.Add<AudioDecoder>();
    sound.label = uint16_t(soundLabel);
    // Both decoders are handed the same datagrams, and the labels set above tell the two streams
    // apart.
    HearOverLink(*this, [&view, &sound](auto& datagram) {
        view.ProcessImageData(datagram);
        sound.ProcessData(datagram);
    });
}

void StreamScreen::Update() {
    // The flag is read and cleared only while there is no link, so the picture is hidden once for
    // each loss and not in every frame.
    if (!IsLinked() && std::exchange(shown, false)) ShowOn(GetObject(), nullptr);
}

} // namespace lumora
