#include "engine/peers/Microphone.h"

#include "engine/base/Log.h"
#include "engine/base/Texts.h"

#include <SDL.h>

namespace lumora {

static std::string Names() {
    std::vector<std::string> names;
    for (int i = 0; i < SDL_GetNumAudioDevices(1); i++) names.emplace_back(SDL_GetAudioDeviceName(i, 1));
    return Join(names, ", ");
}

bool SystemMicrophone::Open() {
    Close();
    SDL_AudioSpec wanted{.freq = 48000, .format = AUDIO_F32SYS, .channels = 1, .samples = 960};
    bool started = SDL_InitSubSystem(SDL_INIT_AUDIO) == 0;
    if (started && !name.empty()) {
        device = SDL_OpenAudioDevice(name.c_str(), 1, &wanted, nullptr, 0);
        if (!device) Log::Info("[Microphone] There is no \"{}\", only: {}", name, Names());
    }
    if (started && !device) device = SDL_OpenAudioDevice(nullptr, 1, &wanted, nullptr, 0);
    if (device) {
        SDL_PauseAudioDevice(device, 0);
        return true;
    }
    Log::Info("[Microphone] Nobody can be heard from here: {}", SDL_GetError());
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
