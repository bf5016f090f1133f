#pragma once

#include "engine/base/Event.h"
#include "engine/base/Maths.h"
#include "engine/scene/Component.h"
#include "engine/sound/SoundFeed.h"

#include <array>
#include <map>
#include <memory>
#include <mutex>
#include <optional>
#include <vector>

namespace lumora {

class SoundSpace;

/// Adds up all that plays, as the main camera hears it. The sound card asks for the mix on its own thread; without one
/// the frame does, so that everything keeps time.
class SoundMixer : public Component, public Singleton<SoundMixer> {
public:
    /// Made when it is first asked for; the sound card is opened when something first plays.
    static SoundMixer& Get();
    static inline bool useSoundCard = false;
    /// Frames that the sound card takes at a time; 0: the usual number.
    static inline int bufferSize = 0;
    /// As loud as the user wants all of it, whatever a tour sets; from 0 to 1.
    static inline float userVolume = 1;
    /// What has been mixed since the last frame, left and right side by side; and the same without speech. On the main
    /// thread.
    static inline Event<std::span<const float>> onMixed, onBackgroundMixed;
    /// Only these two get the mix; the sound card plays silence.
    bool heardElsewhere = false;

    struct Voice {
        std::shared_ptr<SoundFeed> feed;
        float volume = 1;
        /// From the listener, in the world. None: into both ears as it is.
        std::optional<glm::vec3> direction;
        /// It ends when its feed gives no more.
        bool once = false;
        /// Somebody speaks: `backgroundVolume` leaves it alone.
        bool speech = false;
    };
    /// Starts a voice, or changes the one with this number; answers with its number, which is never 0.
    int Set(int number, Voice voice);
    void Remove(int number);
    /// Seconds from the moment when a feed is read until it is heard.
    double Latency() const;

    /// Of everything, from 0 to 1.
    float masterVolume = 1;
    bool muted = false;
    /// Of everything but what people say to each other.
    float backgroundVolume = 1;

    SoundMixer();
    ~SoundMixer() override;
    /// After the sources have told where they are.
    static constexpr int updateOrder = 2000;
    void Awake() override { Claim(*this); }
    void LateUpdate() override;

private:
    static constexpr size_t blockFrames = 256;
    struct Playing {
        Voice voice;
        /// As the last block ended: a change is spread over the next one.
        float volume = 0;
    };
    void OpenSoundCard();
    void TakeVolumes();
    void Mix(std::span<float> samples);
    /// False when the voice is over.
    bool AddVoice(int number, Playing& playing, std::span<float> block);
    void Limit(std::span<float> block);

    unsigned soundCard = 0;
    bool soundCardTried = false;
    double cardLatency = 0, framesOwed = 0;
    int lastNumber = 0;

    /// Guards all below.
    std::mutex mutex;
    std::map<int, Playing> voices;
    std::unique_ptr<SoundSpace> space;
    glm::quat head{1, 0, 0, 0};
    float master = 1, background = 1, limit = 1;
    bool tapped = false, backgroundTapped = false, silent = false;
    std::vector<float> scratch, heard, heardBackground;
    /// What people say in one block.
    std::array<float, 2 * blockFrames> spoken{};
};

} // namespace lumora
