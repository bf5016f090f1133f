/*
 * Joins a host and a client in one process and follows a 500 Hz tone from the client's microphone
 * to what is heard in the world. To get in, the client sends an empty Hail, the host echoes it and
 * accepts, and the echo makes the client accept as well. The microphone reports through a
 * reference in its device whether it is open, so the test can see when voice chat records and when
 * it has let go.
 */
#include "engine/peers/NetworkManager.h"
#include "engine/peers/VoiceChat.h"
#include "support/Ears.h"

#include <gtest/gtest.h>

namespace lumora {
namespace {

/// Gives a tone while it is open.
struct ToneMicrophone : Microphone {
    explicit ToneMicrophone(bool& open) : open(open) {}
    bool Open() override { return open = works; }
    void Close() override { open = false; }
    std::vector<float> Read() override {
        // As many samples as fit into the last frame, rounded down. A closed microphone gives an
        // empty vector, not silence.
        std::vector<float> samples(open ? size_t(Time::Delta() * SoundFeed::sampleRate) : 0);
        // The place carries on from one read to the next, so the sine has no jump where two reads
        // meet.
        for (float& sample : samples)
            sample = 0.5f * float(std::sin(2 * std::numbers::pi * 500 * double(place++) / SoundFeed::sampleRate));
        return samples;
    }
    bool& open;
    // Static, so it outlives a test and has to be true again when the test ends.
    static inline bool works = true;
    size_t place = 0;
};

struct Hail {
    static constexpr bool beforeJoin = true;
    static auto Fields(auto&) { return std::tie(); }
};

struct TalkingDevice : NetworkManager {
    bool open = false;
    VoiceChat* voice = nullptr;
    void Awake() override {
        NetworkManager::Awake();
        ReceiveOnServer<Hail>([this](Connection& from, const Hail& hail) {
            SendTo(from, hail);
            Accept(from);
        });
        ReceiveOnClient<Hail>([this](const Hail&) { ClientAccept(); });
        voice = &Object::Create("Voice").Add<VoiceChat>(*this, std::make_unique<ToneMicrophone>(open));
    }
    void OnClientAuthenticate() override { SendToServer(Hail()); }
};

TEST(VoicesTest, EverybodyHearsWhoMaySpeak) {
    TestWorld world;
    auto& station = Object::Create("Station").Add<TalkingDevice>();
    auto& anna = Object::Create("Anna").Add<TalkingDevice>();
    ASSERT_TRUE(station.StartHost(0) && anna.StartClient("127.0.0.1", station.Port()));
    Ears ears(world);
    const std::string name = anna.voice->LocalPlayerName();
    world.Run(0.5);
    EXPECT_FALSE(anna.open) << "nobody listens before she wants to speak";

    anna.voice->SetMuted(false);
    ASSERT_TRUE(world.StepUntil([&] { return station.voice->FindState(name) && ears.Loudness(500) > 0.5f; }));
    EXPECT_TRUE(station.voice->FindState(name)->speaking);
    // A sine with a peak of 0.5 has a root mean square of 0.5 / sqrt(2), about 0.354.
    EXPECT_NEAR(station.voice->FindState(name)->amplitude, 0.35f, 0.05f);
    station.voice->SetDeafened(true);
    world.Run(0.5);
    EXPECT_LT(ears.Loudness(500), 0.01f);
    station.voice->SetDeafened(false);

    anna.voice->SetTriggerEnabled(false);
    world.Run(1);
    EXPECT_FALSE(anna.open || station.voice->FindState(name)->speaking);

    ToneMicrophone::works = false;
    int told = 0;
    auto counting = anna.voice->onNoMicrophone.Add([&] { told++; });
    anna.voice->SetTriggerEnabled(true);
    world.Run(0.5);
    EXPECT_TRUE(anna.voice->IsMuted()) << "nobody would hear her";
    EXPECT_EQ(told, 1);
    ToneMicrophone::works = true;
    anna.voice->SetMuted(false);
    world.Run(0.1);
    EXPECT_TRUE(anna.open);
}

} // namespace
} // namespace lumora
