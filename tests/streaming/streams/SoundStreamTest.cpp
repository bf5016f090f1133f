/*
 * Streams tones and measures how strongly each pitch arrives in each ear. `Streamed` records the
 * chunks of a short-lived headset, and the tests feed them to a decoder afterwards, so sending and
 * receiving can be judged apart. One test writes packets by hand to see which are refused, and the
 * last one leads a simulated microphone straight into a decoder. What is decoded arrives through
 * `onPCMFloatReadyEvent`, so a listener has to be added before the world runs on.
 */
#include "streaming/streams/AudioDecoder.h"
#include "streaming/streams/AudioEncoder.h"
#include "streaming/streams/MicEncoder.h"
#include "support/Ears.h"

#include <gtest/gtest.h>

using namespace lumora;

namespace {

using Format = VelaMediaAudioFormat;

/// An endless tone in the right channel only.
struct RightTone : SoundFeed {
    explicit RightTone(int pitch) : pitch(pitch) {}
    Layout GetLayout() const override { return Layout::Stereo; }
    // Fills every second value and leaves the left channel as it was handed in. The result counts
    // pairs of values, so 960 values give 480.
    size_t Read(std::span<float> samples) override {
        for (size_t i = 0; i + 1 < samples.size(); i += 2, played++)
            samples[i + 1] = float(0.5 * std::sin(2 * std::numbers::pi * pitch * double(played) / sampleRate));
        return samples.size() / 2;
    }
    int pitch;
    // Counts pairs over all calls, so the wave goes on without a jump from one buffer to the next.
    long played = 0;
};

/// The stream of a headset that plays a tone while another user's voice is heard.
std::vector<std::string> Streamed(TestWorld& world, const std::function<void(AudioEncoder&)>& set) {
    Object& headset = Object::Create("Headset");
    auto& source = headset.Add<SoundSource>();
    source.SetFeed(std::make_shared<RightTone>(440));
    source.Play();
    // The second tone has another pitch, so that it can be told from the first in the stream. The
    // number returned here is needed to take it out of the mixer again.
    int speaker = SoundMixer::Get().Set(0, {.feed = std::make_shared<RightTone>(880), .speech = true});
    // The caller's settings are applied before the world takes its next step, so the first packet
    // already follows them.
    auto& encoder = headset.Add<AudioEncoder>();
    set(encoder);
    std::vector<std::string> chunks;
    encoder.onDataByteReadyEvent.Add(encoder, [&](const std::string& chunk) { chunks.push_back(chunk); });
    // The third byte of a chunk counts the packets, 20 a second. Several may arrive at once.
    EXPECT_TRUE(world.StepUntil([&] { return !chunks.empty() && chunks.back()[2] >= 20; }));
    // Both sounds must be gone before the chunks are used, or they would go on into the next case,
    // which shares the world.
    headset.Destroy();
    SoundMixer::Get().Remove(speaker);
    world.Step();
    return chunks;
}

} // namespace

TEST(SoundStream, BringsATone) {
    TestWorld world;
    struct Case {
        Format format;
        int rate, channels;
    };
    for (auto [format, rate, channels] :
         {Case{Format::VelaOPUS16, 24000, 1}, Case{Format::VelaOPUS16, 48000, 2}, Case{Format::VelaOPUS16, 8000, 1},
          Case{Format::VelaPCM16, 16000, 1}, Case{Format::VelaPCM16, 48000, 2}}) {
        SCOPED_TRACE(fmt::format("format {}, {} a second, {} channels", int(format), rate, channels));
        std::vector<std::string> chunks = Streamed(world, [&](AudioEncoder& encoder) {
            encoder.settings.outputFormat = format;
            encoder.matchSystemSampleRate = false;
            encoder.targetSampleRate = rate;
            encoder.outputChannels = channels;
        });
        // Holds for plain samples too, the largest packets here, so a packet has to be divided
        // into several chunks.
        for (const std::string& chunk : chunks) EXPECT_LE(chunk.size(), ChunkLayout::datagramSize);

        Object& station = Object::Create("Station");
        auto& decoder = station.Add<AudioDecoder>();
        std::vector<float> decoded;
        decoder.onPCMFloatReadyEvent.Add(
            decoder, [&](auto samples) { decoded.insert(decoded.end(), samples.begin(), samples.end()); });
        for (const std::string& chunk : chunks) decoder.ProcessData(chunk);
        // The same number is awaited in every case, though a second of the third one has only 8000
        // samples. The decoder gives all formats out at one common rate and number of channels.
        ASSERT_TRUE(world.StepUntil([&] { return decoded.size() > 80000; }));
        // The left ear is in `x` and the right one in `y`.
        glm::vec2 heard = Strength(440, decoded);
        if (channels == 1) {
            // The tone is mixed with the silent left channel, so it keeps only a part of its
            // strength, but the left ear hears it now.
            EXPECT_GT(heard.x, 0.3f) << "both ears in one channel";
        } else {
            EXPECT_LT(heard.x, 0.1f);
            EXPECT_GT(heard.y, 0.7f);
        }
        EXPECT_LT(Strength(880, decoded).y, 0.02f) << "who speaks would hear himself";
        station.Destroy();
        world.Step();
    }
}

TEST(SoundStream, StaysCloseToWhatIsSent) {
    TestWorld world;
    std::vector<std::string> chunks = Streamed(world, [](AudioEncoder&) {});
    auto& decoder = Object::Create("Station").Add<AudioDecoder>();
    // `decoded` counts what the decoder has unpacked, `heard` what really reaches the mix. The
    // test is about the difference.
    size_t decoded = 0, heard = 0;
    decoder.onPCMFloatReadyEvent.Add(decoder, [&](auto samples) { decoded += samples.size(); });
    // All packets of a second arrive at once, as after a network problem.
    for (const std::string& chunk : chunks) decoder.ProcessData(chunk);
    ASSERT_TRUE(world.StepUntil([&] { return decoded > 80000; }));
    Subscription tap = SoundMixer::onMixed.Add([&](auto mix) {
        heard += size_t(std::ranges::count_if(mix, [](float sample) { return std::abs(sample) > 0.01f; }));
    });
    world.Run(2);
    EXPECT_GT(heard, 0);
    // This is 0.6 seconds of two channels, although about a second was sent. The decoder must skip
    // a part of what has piled up instead of playing it late.
    EXPECT_LT(heard, 2 * SoundFeed::sampleRate * 6 / 10);
}

TEST(SoundStream, DropsWhatIsDamaged) {
    TestWorld world;
    auto& decoder = Object::Create("Station").Add<AudioDecoder>();
    size_t decoded = 0;
    decoder.onPCMFloatReadyEvent.Add(decoder, [&](auto samples) { decoded += samples.size(); });
    // Cuts a packet into chunks as an encoder would. The two bytes handed over with it tell
    // whether it is packed and its format. The number is static, so each packet gets a new one.
    auto send = [&](std::string packet, char packed, Format format) {
        static uint16_t id = 0;
        ChunkWriter writer(ChunkLayout::Sound());
        writer.id = id++;
        for (const std::string& chunk : writer.Write(packet, std::string{packed, char(format)}))
            decoder.ProcessData(chunk);
    };
    const std::string head("\xc0\x5d\0\0\1\0\0\0", 8);
    // Each packet down to the last but one has a single defect: it is shorter than the eight bytes
    // of a head, claims to be packed, has the format 41, holds no Opus data, or names an absurd
    // rate.
    send("short", 0, Format::VelaPCM16);
    send(head + std::string(400, 'x'), 1, Format::VelaPCM16);
    send(head + std::string(400, 'x'), 0, Format(41));
    send(head + std::string(400, '\xff'), 0, Format::VelaOPUS16);
    // A sample rate that would need a gigabyte of samples.
    send(std::string("\1\0\0\0\1\0\0\0", 8) + std::string(400, 'x'), 0, Format::VelaPCM16);
    // The only good packet comes last, so it also shows that the decoder still works after the
    // damaged ones.
    send(head + std::string(2400, 'x'), 0, Format::VelaPCM16);
    ASSERT_TRUE(world.StepUntil([&] { return decoded > 0; }));
    // The good packet alone gives about 4800 samples. Sound from a refused one would raise the
    // number.
    EXPECT_NEAR(decoded, 2 * 2400, 100);
}

/// An audio driver that reads a file replaces the microphone.
TEST(SoundStream, BringsWhatAMicrophoneHears) {
    TestWorld world;
    std::string room;
    // Writes one second of the tone as bare floats without any file header.
    for (int i = 0; i < SoundFeed::sampleRate; i++) {
        auto sample = float(0.5 * std::sin(2 * std::numbers::pi * 440 * i / SoundFeed::sampleRate));
        room.append(reinterpret_cast<const char*>(&sample), sizeof sample);
    }
    WriteFile(world.folder / "room", room);
    // SDL reads these variables when it opens its audio, so they must be set before the
    // microphone's encoder is made.
    setenv("SDL_AUDIODRIVER", "disk", true);
    setenv("SDL_DISKAUDIOFILEIN", (world.folder / "room").c_str(), true);
    auto& encoder = Object::Create("Headset").Add<MicEncoder>();
    auto& decoder = Object::Create("Station").Add<AudioDecoder>();
    std::vector<float> heard;
    encoder.onDataByteReadyEvent.Add(decoder, [&](const std::string& chunk) { decoder.ProcessData(chunk); });
    decoder.onPCMFloatReadyEvent.Add(decoder,
                                     [&](auto samples) { heard.insert(heard.end(), samples.begin(), samples.end()); });
    EXPECT_TRUE(world.StepUntil([&] { return heard.size() > 40000; }, 5000));
    encoder.GetObject().Destroy();
    world.Step();
    unsetenv("SDL_AUDIODRIVER");
    EXPECT_GT(Strength(440, heard).x, 0.8f);
}
