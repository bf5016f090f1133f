#include "session/panels/UserSpeaking.h"

#include "engine/base/Clock.h"
#include "session/RemoteControl.h"
#include "ui/look/Look.h"

namespace lumora {

UserSpeaking& UserSpeaking::Create(Rectangle& row, PlayerScript& player) {
    constexpr float bar = 4, gap = 3;
    LineLayout& line = Look::AddRow("Voice", row, gap);
    line.controlLength = false;
    auto& speaking = line.GetObject().Add<UserSpeaking>();
    speaking.player = player;
    speaking.sideHeight = speaking.centreHeight = speaking.barMinHeight;
    for (size_t i = 0; i < speaking.bars.size(); i++) {
        Rectangle& place = Rectangle::Create("Bar" + std::to_string(i + 1), *line.Get<Rectangle>(), {bar, bar});
        speaking.bars[i] = Look::AddPlate(place, bar / 2, Look::edge);
        speaking.bars[i]->pointerTarget = false;
    }
    return speaking;
}

void UserSpeaking::Update() {
    auto* session = RemoteControl::Instance();
    if (!player || !session || !session->voiceChat) return Show(Look::edge, barMinHeight, barMinHeight);
    const VoiceChat::State* state = session->voiceChat->FindState(*player->voiceId);
    if (!state) return Show(Look::edge, barMinHeight, barMinHeight);
    if (!player->isMicEnabled) return Show(Look::edge, barMinHeight, barMinHeight);
    if (!state->speaking) return Show(Look::mist, barMinHeight, barMinHeight);
    auto heightOf = [&](float largest) {
        return std::clamp(largest * state->amplitude * amplitudeMultiplier, barMinHeight, largest);
    };
    float part = std::clamp(float(Time::Delta()) * 5, 0.0f, 1.0f);
    Show(Look::leaf, std::lerp(sideHeight, heightOf(barSideHeight), part),
         std::lerp(centreHeight, heightOf(barCenterHeight), part));
}

void UserSpeaking::Show(const Colour& colour, float side, float centre) {
    bool moved = std::exchange(sideHeight, side) != side;
    moved |= std::exchange(centreHeight, centre) != centre;
    for (size_t i = 0; i < bars.size(); i++) {
        if (bars[i]->Tint() != colour) bars[i]->SetTint(colour);
        Rectangle& place = bars[i]->Place();
        float height = i == 1 ? centre : side;
        if (moved || place.Size().y != height) place.SetSizeOffset({place.Size().x, height});
    }
}

} // namespace lumora
