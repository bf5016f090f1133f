#pragma once

#include "engine/base/Event.h"
#include "engine/base/Maths.h"
#include "engine/scene/Component.h"
#include "engine/scene/Routine.h"
#include "engine/sound/SoundFeed.h"

#include <array>
#include <map>
#include <memory>
#include <mutex>
#include <optional>
#include <vector>

namespace lumora {

class SoundSpace;

/// Mixes everything that plays, as the main camera hears it. The sound card asks for the mix on its own thread. Without
/// a sound card the frame does, so that everything keeps time.
class SoundMixer : public Component, public Singleton<SoundMixer> {
public:
    /// The mixer is made when it is first asked for; the sound card is opened when something first plays.
    static SoundMixer& Get();
    static inline bool useSoundCard = false;
    /// Frames that the sound card takes at a time; 0: the usual number.
    static inline int bufferSize = 0;
    /// The user's own volume for everything, on top of a tour's; from 0 to 1.
    static inline float userVolume = 1;
    /// The sound that was mixed since the last frame, left and right side by side; the second event leaves out speech.
    /// On the main thread.
    static inline Event<std::span<const float>> onMixed, onBackgroundMixed;
    /// On: the sound card plays silence, and only the listeners of these two events get the mix.
    bool heardElsewhere = false;

    struct Voice {
        std::shared_ptr<SoundFeed> feed;
        float volume = 1;
        /// The direction from the listener, in the world. None: the sound goes into both ears as it is.
        std::optional<glm::vec3> direction;
        /// The voice ends when its feed gives no more.
        bool once = false;
        /// The voice is a person who speaks, whom `backgroundVolume` does not turn down.
        bool speech = false;
    };
    /// Starts a voice, or changes the one with this number. Returns the voice's number, which is never 0.
    int Set(int number, Voice voice);
    /// Ends a voice, whose feed is read no more.
    void Remove(int number);
    /// Gets ready for voices that come from a direction or from all around. The first one would hold up a frame for that.
    void ExpectDirections();
    /// Seconds from the moment when a feed is read until it is heard.
    double Latency() const;

    /// The volume of everything, from 0 to 1.
    float masterVolume = 1;
    bool muted = false;
    /// The volume of everything but speech.
    float backgroundVolume = 1;

    SoundMixer();
    ~SoundMixer() override;
    /// The mixer's turn comes after the sources have told where they are.
    static constexpr int updateOrder = 2000;
    void Awake() override { Claim(*this); }
    void LateUpdate() override;

private:
    static constexpr size_t blockFrames = 256;
    struct Playing {
        Voice voice;
        /// The volume at the end of the last block: a change is spread over the next one.
        float volume = 0;
        SoundFeed::Layout layout = SoundFeed::Layout::Mono;
        /// The last sample of each channel. Where the feed gives no more, the sound is led from there to silence: cut
        /// off in mid-wave, it would tick.
        std::array<float, 4> last{};
    };
    Routine KeepSoundCard();
    void UseSoundCard(unsigned card, int samples);
    bool HasVoices();
    void TakeVolumes();
    float VolumeOf(const Voice& voice) const;
    void Mix(std::span<float> samples);
    /// False when the voice is over.
    bool AddVoice(int number, Playing& playing, std::span<float> block);
    void Limit(std::span<float> block);

    unsigned soundCard = 0;
    bool soundCardWanted = false;
    double cardLatency = 0, framesOwed = 0;
    int lastNumber = 0;

    /// Guards all fields below.
    std::mutex mutex;
    std::map<int, Playing> voices;
    std::unique_ptr<SoundSpace> space;
    glm::quat head{1, 0, 0, 0};
    float master = 1, background = 1, limit = 1;
    bool tapped = false, backgroundTapped = false, silent = false;
    std::vector<float> scratch, heard, heardBackground;
    /// The speech in a single block.
    std::array<float, 2 * blockFrames> spoken{};
};

} // namespace lumora
