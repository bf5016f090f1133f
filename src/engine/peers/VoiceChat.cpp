#include "engine/peers/VoiceChat.h"

#include "engine/base/Random.h"
#include "engine/peers/NetworkManager.h"

#include <SDL.h>

namespace lumora {

VoiceChat::VoiceChat(NetworkManager&) : localName(NewUuid()) { states[localName]; }
VoiceChat::~VoiceChat() = default;

const VoiceChat::State* VoiceChat::FindState(std::string_view name) const {
    auto found = states.find(name);
    return found == states.end() ? nullptr : &found->second;
}

void VoiceChat::SetMuted(bool on) { muted = on; }
void VoiceChat::SetDeafened(bool on) { deafened = on; }
void VoiceChat::SetTriggerEnabled(bool on) { triggerEnabled = on; }

int VoiceChat::MicrophoneCount() {
    if (SDL_InitSubSystem(SDL_INIT_AUDIO) != 0) return 0;
    int count = SDL_GetNumAudioDevices(1);
    SDL_QuitSubSystem(SDL_INIT_AUDIO);
    return std::max(count, 0);
}

} // namespace lumora
