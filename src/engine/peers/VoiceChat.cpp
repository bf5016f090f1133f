/*
 * Cuts the microphone's sound into blocks, encodes those that belong to speech and sends them to
 * the server, which passes them on without decoding. On a client, Hear hands each packet to its
 * speaker, who puts the packets in order, decodes them and fills a queue that the mixer empties.
 * Update drives the recording side and clears the state of speakers who have fallen silent. It
 * relies on the entry for this device's own name, which the constructor makes and nothing removes.
 */
#include "engine/peers/VoiceChat.h"

#include "engine/base/Clock.h"
#include "engine/base/Random.h"
#include "engine/peers/NetworkManager.h"
#include "engine/scene/Pace.h"
#include "engine/sound/SoundMixer.h"

#include <cmath>
#include <deque>
#include <mutex>

namespace lumora {

namespace {

/// Anything quieter is the noise of the room, not a voice. `pauseInSpeech` is how many seconds a speaker may pause.
constexpr float quietestSpeech = 0.004f;
constexpr double pauseInSpeech = 0.4;
/// Counted in samples: the size of a packet, the delay that keeps speech whole when packets come late, and the delay
/// from which on the listener must catch up.
constexpr size_t blockSize = 960, usualDelay = 4800, longestDelay = 19200;
/// A limit, since any device that has joined could make up names.
constexpr size_t mostSpeakers = 300;
/// A missing packet is waited for until this many later ones have come.
constexpr size_t longestWait = 4;

// The root of the mean square: samples that are all 0.5 or -0.5 give 0.5. No samples count as
// silence.
float Loudness(std::span<const float> samples) {
    float sum = 0;
    for (float sample : samples) sum += sample * sample;
    return samples.empty() ? 0 : std::min(std::sqrt(sum / float(samples.size())), 1.0f);
}

/// The speech of a single person, for the mixer.
class VoiceFeed : public SoundFeed {
public:
    Layout GetLayout() const override { return Layout::Mono; }
    size_t Read(std::span<float> samples) override {
        std::lock_guard lock(mutex);
        // Playing starts only when 4800 samples, five blocks of 960, have gathered. Once started
        // it goes on to the last sample; running dry clears `playing`, so the next words gather
        // the full delay again.
        if (!playing && waiting.size() < usualDelay) return 0;
        size_t count = std::min(samples.size(), waiting.size());
        std::copy_n(waiting.begin(), count, samples.begin());
        waiting.erase(waiting.begin(), waiting.begin() + std::ptrdiff_t(count));
        playing = !waiting.empty();
        return count;
    }
    void Add(std::span<const float> samples) {
        std::lock_guard lock(mutex);
        waiting.insert(waiting.end(), samples.begin(), samples.end());
        // Drops the oldest samples and keeps the newest 4800. With 19200 waiting, one more block
        // makes 20160, and 15360 of them go.
        if (waiting.size() > longestDelay) waiting.erase(waiting.begin(), waiting.end() - usualDelay);
    }

private:
    std::mutex mutex;
    std::deque<float> waiting;
    bool playing = false;
};

} // namespace

struct VoiceChat::Speaker {
    void Take(const Speech& speech) {
        if (speech.number < next) return; // the packet comes too late: later ones have been played already
        early[speech.number] = speech.data;
        // A packet is played when it is the one expected, when it is the first ever heard from
        // this speaker (who may have been talking long before), or when too many wait behind a
        // gap. If 7 is missing, 8 to 11 wait; when 12 comes, 7 is given up and 8 to 12 are played
        // in one go.
        while (!early.empty() && (early.begin()->first == next || next == 0 || early.size() > longestWait)) {
            auto& [number, data] = *early.begin();
            std::vector<float> samples = decoder.Decode({reinterpret_cast<const char*>(data.data()), data.size()});
            // Must come before the erase, since `number` refers into the map entry.
            next = number + 1;
            early.erase(early.begin());
            if (samples.empty()) continue;
            state.amplitude = Loudness(samples);
            feed->Add(samples);
        }
    }

    State state;
    std::map<uint32_t, std::vector<uint8_t>> early;
    uint32_t next = 0;
    OpusDecoder decoder{1};
    std::shared_ptr<VoiceFeed> feed = std::make_shared<VoiceFeed>();
    int voice = 0;
    double heard = 0;
};

VoiceChat::VoiceChat(NetworkManager& manager, std::unique_ptr<Microphone> given)
    : manager(manager), microphone(given ? std::move(given) : std::make_unique<SystemMicrophone>()),
      localName(NewUuid()) {
    speakers[localName] = std::make_unique<Speaker>();
}

VoiceChat::~VoiceChat() = default;

void VoiceChat::Awake() {
    manager.ReceiveOnServer<Speech>([this](const Connection& from, const Speech& speech) {
        if (maySpeak && !maySpeak(from, speech.name)) return;
        // The speaker's own device is among the receivers too; Hear drops the packet there by its
        // name.
        for (auto& [id, listener] : manager.Connections())
            if (listener->authenticated && (!mayListen || mayListen(*listener)))
                manager.SendTo(*listener, speech, Delivery::Voice);
    });
    manager.ReceiveOnClient<Speech>([this](const Speech& speech) { Hear(speech); });
}

void VoiceChat::OnDestroy() {
    microphone->Close();
    Silence();
}

const VoiceChat::State* VoiceChat::FindState(std::string_view name) const {
    auto found = speakers.find(name);
    return found == speakers.end() ? nullptr : &found->second->state;
}

void VoiceChat::SetDeafened(bool on) {
    deafened = on;
    if (on) Silence();
}

void VoiceChat::Silence() {
    auto* mixer = SoundMixer::Instance();
    // Setting `voice` to 0 lets Hear add the feed to the mixer again with the next packet, and
    // makes a second call harmless.
    for (auto& [name, speaker] : speakers)
        if (int voice = std::exchange(speaker->voice, 0); voice && mixer) mixer->Remove(voice);
}

void VoiceChat::Update() {
    bool wanted = !muted && triggerEnabled && manager.ClientActive();
    if (open != wanted) OpenMicrophone(wanted);
    if (open) {
        Pace::Stir(); // words leave with each frame
        Listen();
    }
    State& own = speakers[localName]->state;
    own.speaking = open && Speaks();
    if (!own.speaking) own.amplitude = 0;
    for (auto& [name, speaker] : speakers)
        if (name != localName && Time::Real() - speaker->heard > pauseInSpeech) speaker->state = {};
    if (!manager.ClientActive() && speakers.size() > 1) {
        // Must come before the erase: the numbers by which the mixer knows the voices are lost
        // with the speakers.
        Silence();
        std::erase_if(speakers, [this](auto& entry) { return entry.first != localName; });
    }
}

// The voice of this user.

void VoiceChat::OpenMicrophone(bool on) {
    // Samples left from an earlier recording must not be joined to the new one.
    recorded.clear();
    if (!on) microphone->Close();
    open = on && microphone->Open();
    if (open == on) return;
    // Without this, Update would try to open the microphone again on every call.
    muted = true;
    onNoMicrophone();
}

bool VoiceChat::Speaks() const { return Time::Real() < speakingUntil; }

void VoiceChat::Listen() {
    std::vector<float> fresh = microphone->Read();
    recorded.insert(recorded.end(), fresh.begin(), fresh.end());
    size_t done = 0;
    // Only whole blocks are sent. Of 2000 samples two blocks go out, and 80 stay for the next
    // call.
    for (; recorded.size() - done >= blockSize; done += blockSize) Say(std::span(recorded).subspan(done, blockSize));
    recorded.erase(recorded.begin(), recorded.begin() + std::ptrdiff_t(done));
}

void VoiceChat::Say(std::span<const float> block) {
    float loudness = Loudness(block);
    // Each loud block keeps speech going for another 0.4 seconds, so soft endings and short pauses
    // are sent as well.
    if (loudness > quietestSpeech) speakingUntil = Time::Real() + pauseInSpeech;
    if (!Speaks()) return;
    speakers[localName]->state.amplitude = loudness;
    if (!encoder) encoder = std::make_unique<OpusEncoder>(SoundFeed::sampleRate, 1);
    // Only packets that are sent get a number, so silence leaves no gap for which the receivers
    // would wait.
    for (const std::string& packet : encoder->Encode(block))
        manager.SendToServer(Speech{localName, ++lastNumber, {packet.begin(), packet.end()}}, Delivery::Voice);
}

// The voices of other users.

void VoiceChat::Hear(const Speech& speech) {
    if (speech.name == localName || deafened) return;
    // This must be asked before the lookup below, which adds an entry. Speakers already known are
    // still heard when the table is full.
    if (!speakers.contains(speech.name) && speakers.size() >= mostSpeakers) return;
    auto& speaker = speakers[speech.name];
    if (!speaker) speaker = std::make_unique<Speaker>();
    speaker->state.speaking = true;
    speaker->heard = Time::Real();
    speaker->Take(speech);
    if (!speaker->voice) speaker->voice = SoundMixer::Get().Set(0, {.feed = speaker->feed, .speech = true});
}

} // namespace lumora
