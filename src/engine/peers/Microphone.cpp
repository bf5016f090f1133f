#include "engine/peers/Microphone.h"

#include "engine/base/Log.h"

#include <SDL.h>

namespace lumora {

int SystemMicrophone::Count() {
    if (SDL_InitSubSystem(SDL_INIT_AUDIO) != 0) return 0;
    int count = SDL_GetNumAudioDevices(1);
    SDL_QuitSubSystem(SDL_INIT_AUDIO);
    return std::max(count, 0);
}

bool SystemMicrophone::Open() {
    Close();
    SDL_AudioSpec wanted{.freq = 48000, .format = AUDIO_F32SYS, .channels = 1, .samples = 960};
    bool started = SDL_InitSubSystem(SDL_INIT_AUDIO) == 0;
    if (started && !name.empty()) device = SDL_OpenAudioDevice(name.c_str(), 1, &wanted, nullptr, 0);
    if (started && !device) device = SDL_OpenAudioDevice(nullptr, 1, &wanted, nullptr, 0);
    if (device) {
        SDL_PauseAudioDevice(device, 0);
        return true;
    }
    Log::Warning("[Microphone] Nobody can be heard from here: {}", SDL_GetError());
    if (started) SDL_QuitSubSystem(SDL_INIT_AUDIO);
    return false;
}

void SystemMicrophone::Close() {
    if (!device) return;
    SDL_CloseAudioDevice(device);
    SDL_QuitSubSystem(SDL_INIT_AUDIO);
    device = 0;
}

std::vector<float> SystemMicrophone::Read() {
    std::vector<float> samples(device ? SDL_GetQueuedAudioSize(device) / sizeof(float) : 0);
    if (!samples.empty())
        samples.resize(SDL_DequeueAudio(device, samples.data(), Uint32(samples.size() * sizeof(float))) /
                       sizeof(float));
    return samples;
}

} // namespace lumora
