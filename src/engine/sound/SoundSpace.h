#pragma once

#include "engine/base/Maths.h"

#include <AL/alc.h>

#include <map>
#include <span>
#include <vector>

namespace lumora {

/// Shares out between the ears what comes from a direction or from all around, block by block, with OpenAL.
class SoundSpace {
public:
    SoundSpace();
    SoundSpace(const SoundSpace&) = delete;
    ~SoundSpace();
    bool Works() const { return context; }

    /// Adds the next block of a voice: one channel that comes from `direction`, or the four of AmbiX.
    void AddPoint(int voice, std::span<const float> samples, glm::vec3 direction);
    void AddField(int voice, std::span<const float> samples);
    /// Mixes the block before the one that was added last. Voices that have added nothing are forgotten.
    void Render(const glm::quat& head, std::span<float> mix);

private:
    struct Stream {
        unsigned source = 0;
        std::vector<unsigned> buffers;
        bool fed = false;
    };
    unsigned Queue(int voice, int format, std::span<const float> samples);
    static void Free(Stream& stream);

    ALCdevice* device = nullptr;
    ALCcontext* context = nullptr;
    std::map<int, Stream> streams;
    std::vector<float> scratch;
};

} // namespace lumora
