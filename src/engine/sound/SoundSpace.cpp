#include "engine/sound/SoundSpace.h"

#include "engine/base/Log.h"
#include "engine/sound/SoundFeed.h"

#define AL_ALEXT_PROTOTYPES
#include <AL/al.h>
#include <AL/alc.h>
#include <AL/alext.h>
#include <AL/efx.h>
#undef AL_ALEXT_PROTOTYPES

#include <cstdlib>
#include <numbers>

namespace lumora {

/// OpenAL only computes here. Left to itself, it first looks for every sound server that it knows, and the frame with
/// the first sound from a direction waits a fifth of a second. Set before there are threads.
[[maybe_unused]] static const int withoutServers = setenv("ALSOFT_DRIVERS", "null", false);

/// OpenAL looks along -z.
static glm::vec3 RightHanded(glm::vec3 vector) { return {vector.x, vector.y, -vector.z}; }

SoundSpace::SoundSpace() : device(alcLoopbackOpenDeviceSOFT(nullptr)) {
    // No echoes are wanted, and every source would take memory for them.
    const ALCint format[] = {ALC_FORMAT_CHANNELS_SOFT,
                             ALC_STEREO_SOFT,
                             ALC_FORMAT_TYPE_SOFT,
                             ALC_FLOAT_SOFT,
                             ALC_FREQUENCY,
                             SoundFeed::sampleRate,
                             ALC_OUTPUT_LIMITER_SOFT,
                             ALC_FALSE,
                             ALC_MAX_AUXILIARY_SENDS,
                             0,
                             0};
    if (device) context = alcCreateContext(device, format);
    if (!context) {
        Log::Error("[SoundSpace] OpenAL did not start: sounds have no direction");
        return;
    }
    alcMakeContextCurrent(context);
    alDistanceModel(AL_NONE);
}

SoundSpace::~SoundSpace() {
    for (auto& [voice, stream] : streams) Free(stream);
    alcMakeContextCurrent(nullptr);
    if (context) alcDestroyContext(context);
    if (device) alcCloseDevice(device);
}

void SoundSpace::Free(Stream& stream) {
    alDeleteSources(1, &stream.source);
    alDeleteBuffers(ALsizei(stream.buffers.size()), stream.buffers.data());
}

unsigned SoundSpace::Queue(int voice, int format, std::span<const float> samples) {
    Stream& stream = streams[voice];
    stream.fed = true;
    auto queue = [&](std::span<const float> block) {
        ALint spent = 0;
        ALuint buffer = 0;
        alGetSourcei(stream.source, AL_BUFFERS_PROCESSED, &spent);
        if (spent > 0) {
            alSourceUnqueueBuffers(stream.source, 1, &buffer);
        } else {
            alGenBuffers(1, &buffer);
            stream.buffers.push_back(buffer);
        }
        alBufferData(buffer, format, block.data(), ALsizei(block.size_bytes()), SoundFeed::sampleRate);
        alSourceQueueBuffers(stream.source, 1, &buffer);
    };
    bool isNew = stream.buffers.empty();
    if (isNew) {
        alGenSources(1, &stream.source);
        // The source stays a block behind, since one that runs dry stops.
        queue(std::vector<float>(samples.size()));
    }
    queue(samples);
    if (isNew) alSourcePlay(stream.source);
    return stream.source;
}

void SoundSpace::AddPoint(int voice, std::span<const float> samples, glm::vec3 direction) {
    glm::vec3 place = RightHanded(direction);
    alSource3f(Queue(voice, AL_FORMAT_MONO_FLOAT32, samples), AL_POSITION, place.x, place.y, place.z);
}

void SoundSpace::AddField(int voice, std::span<const float> samples) {
    // AmbiX has W Y Z X; OpenAL wants W X Y Z, with W 3 dB lower.
    scratch.clear();
    for (size_t i = 0; i + 3 < samples.size(); i += 4)
        scratch.insert(scratch.end(),
                       {samples[i] / std::numbers::sqrt2_v<float>, samples[i + 3], samples[i + 1], samples[i + 2]});
    Queue(voice, AL_FORMAT_BFORMAT3D_FLOAT32, scratch);
}

void SoundSpace::Render(const glm::quat& head, std::span<float> mix) {
    if (streams.empty()) return;
    glm::vec3 ahead = RightHanded(head * glm::vec3(0, 0, 1)), up = RightHanded(head * glm::vec3(0, 1, 0));
    const float orientation[] = {ahead.x, ahead.y, ahead.z, up.x, up.y, up.z};
    alListenerfv(AL_ORIENTATION, orientation);
    scratch.resize(mix.size());
    alcRenderSamplesSOFT(device, scratch.data(), ALCsizei(mix.size() / 2));
    for (size_t i = 0; i < mix.size(); i++) mix[i] += scratch[i];

    for (auto entry = streams.begin(); entry != streams.end();) {
        bool goesOn = std::exchange(entry->second.fed, false);
        if (!goesOn) Free(entry->second);
        entry = goesOn ? std::next(entry) : streams.erase(entry);
    }
}

} // namespace lumora
