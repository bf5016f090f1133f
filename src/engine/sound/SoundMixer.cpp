#include "engine/sound/SoundMixer.h"

#include "engine/base/Clock.h"
#include "engine/base/Log.h"
#include "engine/base/Workers.h"
#include "engine/graphics/Camera.h"
#include "engine/sound/SoundSpace.h"

#include <SDL.h>
#include <dlfcn.h>

#include <bit>

namespace lumora {

/// On a machine without a sound card, ALSA would fill the terminal with its search for one.
static void QuietenAlsa() {
    using Handler = void (*)(const char*, int, const char*, int, const char*, ...);
    struct Quiet {
        static void Ignore(const char*, int, const char*, int, const char*, ...) {}
    };
    if (void* set = dlsym(RTLD_DEFAULT, "snd_lib_error_set_handler"))
        reinterpret_cast<int (*)(Handler)>(set)(Quiet::Ignore);
}

SoundMixer::SoundMixer() = default;

/// Opens the sound card, which then waits to be started; 0 when nothing can be heard on this machine.
static unsigned Open(const SDL_AudioSpec& wanted) {
    if (SDL_InitSubSystem(SDL_INIT_AUDIO) != 0) return 0;
    unsigned card = SDL_OpenAudioDevice(nullptr, 0, &wanted, nullptr, 0);
    if (!card) SDL_QuitSubSystem(SDL_INIT_AUDIO);
    return card;
}

static void Close(unsigned card) {
    if (!card) return;
    SDL_CloseAudioDevice(card);
    SDL_QuitSubSystem(SDL_INIT_AUDIO);
}

/// Whether the card's server is gone. SDL 2 stops the card then. Where it is a layer over SDL 3, the card plays on into
/// nothing, but the driver knows no cards any more, if it ever did.
static bool IsLost(unsigned card, bool driverKnewCards) {
    return SDL_GetAudioDeviceStatus(card) == SDL_AUDIO_STOPPED || (driverKnewCards && SDL_GetNumAudioDevices(0) < 1);
}

SoundMixer::~SoundMixer() { Close(soundCard); }

SoundMixer& SoundMixer::Get() { return Instance() ? *Instance() : Object::Create("SoundMixer").Add<SoundMixer>(); }

/// The sound server may start after the player, or start anew while it plays.
Routine SoundMixer::KeepSoundCard() {
    constexpr double betweenTries = 3, betweenLooks = 0.5;
    QuietenAlsa();
    SDL_AudioSpec wanted{.freq = SoundFeed::sampleRate, .format = AUDIO_F32SYS, .channels = 2};
    wanted.samples = Uint16(bufferSize > 0 ? std::bit_ceil(std::clamp<size_t>(bufferSize, blockFrames, 8192)) : 1024);
    wanted.userdata = this;
    wanted.callback = [](void* mixer, Uint8* bytes, int count) {
        static_cast<SoundMixer*>(mixer)->Mix({reinterpret_cast<float*>(bytes), count / sizeof(float)});
    };
    // The first sound is heard from its beginning, so it waits for the card.
    UseSoundCard(Open(wanted), wanted.samples);
    if (!soundCard) Log::Info("[SoundMixer] Nothing can be heard on this machine: {}", SDL_GetError());
    while (true) {
        bool driverKnowsCards = SDL_GetNumAudioDevices(0) > 0;
        while (soundCard && !IsLost(soundCard, driverKnowsCards)) co_await RealSeconds(betweenLooks);
        if (soundCard) SDL_PauseAudioDevice(soundCard, 1);
        unsigned lost = std::exchange(soundCard, 0);
        if (!lost) co_await RealSeconds(betweenTries);
        co_await Until([this] { return HasVoices(); });
        auto found = co_await Workers::Run([wanted, lost](std::stop_token) {
            Close(lost);
            unsigned card = Open(wanted);
            SDL_TLSCleanup(); // this is none of the library's own threads
            return card;
        });
        UseSoundCard(found ? *found : 0, wanted.samples);
    }
}

/// From now on the card asks for the mix, or without one the frame does.
void SoundMixer::UseSoundCard(unsigned card, int samples) {
    soundCard = card;
    cardLatency = card ? double(samples) / SoundFeed::sampleRate : 0;
    if (!card) return;
    Log::Info("[SoundMixer] Playing through {}", SDL_GetCurrentAudioDriver());
    SDL_PauseAudioDevice(card, 0);
}

bool SoundMixer::HasVoices() {
    std::lock_guard lock(mutex);
    return !voices.empty();
}

int SoundMixer::Set(int number, Voice voice) {
    if (useSoundCard && !std::exchange(soundCardWanted, true)) StartRoutine(KeepSoundCard());
    if (number == 0) number = ++lastNumber;
    if (voice.direction || voice.feed->GetLayout() == SoundFeed::Layout::AmbiX) ExpectDirections();
    std::lock_guard lock(mutex);
    TakeVolumes();
    // A sound that goes on in mid-wave would tick at its full volume. One that is heard from its very start may be a
    // click itself.
    float volume = voice.once ? VolumeOf(voice) : 0;
    voices.try_emplace(number, Playing{.volume = volume}).first->second.voice = std::move(voice);
    return number;
}

void SoundMixer::ExpectDirections() {
    if (space) return;
    auto made = std::make_unique<SoundSpace>(); // the sound card must not wait for this
    std::lock_guard lock(mutex);
    space = std::move(made);
}

void SoundMixer::TakeVolumes() {
    master = muted ? 0 : masterVolume * userVolume;
    background = master * backgroundVolume;
}

void SoundMixer::Remove(int number) {
    std::lock_guard lock(mutex);
    if (auto found = voices.find(number); found != voices.end()) found->second.voice.feed = nullptr;
}

float SoundMixer::VolumeOf(const Voice& voice) const { return voice.volume * (voice.speech ? master : background); }

double SoundMixer::Latency() const { return cardLatency; }

void SoundMixer::LateUpdate() {
    std::vector<float> mixed, mixedBackground;
    {
        std::lock_guard lock(mutex);
        if (const Camera* camera = Camera::Main()) head = camera->GetObject().Rotation();
        TakeVolumes();
        tapped = onMixed.HasListeners();
        backgroundTapped = onBackgroundMixed.HasListeners();
        silent = heardElsewhere;
        mixed.swap(heard);
        mixedBackground.swap(heardBackground);
    }
    if (!mixed.empty()) onMixed(mixed);
    if (!mixedBackground.empty()) onBackgroundMixed(mixedBackground);
    if (soundCard) return;

    constexpr double longestStall = 2;
    framesOwed += std::min(Time::UnscaledDelta(), longestStall) * SoundFeed::sampleRate;
    std::array<float, 2 * blockFrames> block;
    for (; framesOwed >= blockFrames; framesOwed -= blockFrames) Mix(block);
}

void SoundMixer::Mix(std::span<float> samples) {
    std::ranges::fill(samples, 0.0f);
    std::lock_guard lock(mutex);
    for (size_t start = 0; start + 2 * blockFrames <= samples.size(); start += 2 * blockFrames) {
        auto block = samples.subspan(start, 2 * blockFrames);
        spoken.fill(0);
        for (auto entry = voices.begin(); entry != voices.end();) {
            auto& [number, playing] = *entry;
            bool goesOn = AddVoice(number, playing, playing.voice.speech ? spoken : block);
            entry = goesOn ? std::next(entry) : voices.erase(entry);
        }
        if (space) space->Render(head, block);
        for (size_t i = 0; i < block.size(); i++) block[i] += spoken[i];
        if (!voices.empty()) Limit(block);
        for (size_t i = 0; backgroundTapped && i < block.size(); i++)
            heardBackground.push_back(block[i] - limit * spoken[i]);
    }
    if (tapped) heard.insert(heard.end(), samples.begin(), samples.end());
    if (silent) std::ranges::fill(samples, 0.0f);
}

bool SoundMixer::AddVoice(int number, Playing& playing, std::span<float> block) {
    const Voice& voice = playing.voice;
    if (voice.feed) playing.layout = voice.feed->GetLayout();
    size_t channels = playing.layout == SoundFeed::Layout::Mono     ? 1
                      : playing.layout == SoundFeed::Layout::Stereo ? 2
                                                                    : 4;
    scratch.assign(blockFrames * channels, 0);
    size_t frames = voice.feed ? voice.feed->Read(scratch) : 0;
    bool goesOn = voice.feed && (frames > 0 || !voice.once);

    float to = VolumeOf(voice), from = std::exchange(playing.volume, frames < blockFrames ? 0 : to);
    if (from == 0 && to == 0) return goesOn;
    for (size_t i = 0; i < scratch.size(); i++) {
        float& last = playing.last[i % channels];
        if (i < frames * channels) {
            last = scratch[i] * glm::mix(from, to, float(i / channels) / blockFrames);
            // A damaged file must not take all other sounds with it.
            if (!std::isfinite(last)) last = 0;
        } else {
            constexpr float step = 1.0f / blockFrames;
            last -= std::clamp(last, -step, step);
        }
        scratch[i] = last;
    }

    bool placed = space && space->Works();
    size_t right = channels == 2 ? 1 : 0;
    if (placed && channels == 4) {
        space->AddField(number, scratch);
    } else if (placed && voice.direction) {
        for (size_t i = 0; i < blockFrames; i++)
            scratch[i] = (scratch[i * channels] + scratch[i * channels + right]) / 2;
        space->AddPoint(number, std::span(scratch).first(blockFrames), *voice.direction);
    } else {
        for (size_t i = 0; i < blockFrames; i++) {
            block[2 * i] += scratch[i * channels];
            block[2 * i + 1] += scratch[i * channels + right];
        }
    }
    return goesOn;
}

/// When the voices together are too loud for a loudspeaker, the mix is turned down at once, and comes back slowly.
void SoundMixer::Limit(std::span<float> block) {
    constexpr float recovery = 0.002f;
    float peak = 1;
    for (float sample : block) peak = std::max(peak, std::abs(sample));
    limit = std::min(limit + recovery, 1 / peak);
    if (limit < 1)
        for (float& sample : block) sample *= limit;
}

} // namespace lumora
