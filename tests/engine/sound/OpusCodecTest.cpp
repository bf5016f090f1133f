/*
 * Sends tones through the Opus encoder and decoder and through the converter of rates and
 * channels, then measures how much of the pitch is left. Sound is passed on in pieces of odd
 * lengths, as both have to carry a rest from one call to the next. Further tests give the decoder
 * noise and check the exact bytes of 16-bit samples.
 */
#include "engine/sound/OpusCodec.h"
#include "engine/sound/SoundConverter.h"
#include "support/Ears.h"

#include <gtest/gtest.h>

using namespace lumora;

namespace {

using Format = SoundConverter::Format;

/// A tone of one second, the same in all channels.
std::vector<float> Tone(double pitch, Format format) {
    std::vector<float> samples;
    for (int i = 0; i < format.sampleRate; i++)
        samples.insert(samples.end(), size_t(format.channels),
                       float(0.5 * std::sin(2 * std::numbers::pi * pitch * i / format.sampleRate)));
    return samples;
}

} // namespace

TEST(OpusCodec, KeepsThePitchAtEveryRate) {
    for (int rate : {8000, 12000, 16000, 24000, 48000})
        for (int channels : {1, 2}) {
            SCOPED_TRACE(fmt::format("{} a second, {} channels", rate, channels));
            // The decoder isn't told the rate, as it gives 48000 samples a second for any of them:
            // 8000 samples at the lowest rate come back as about 48000.
            OpusEncoder encoder(rate, channels);
            OpusDecoder decoder(channels);
            std::vector<float> heard, made = Tone(440, {rate, channels});
            // In pieces that don't fill whole packets.
            for (size_t at = 0, piece = 1234; at < made.size(); at += piece)
                for (const std::string& packet :
                     encoder.Encode(std::span(made).subspan(at, std::min(piece, made.size() - at)))) {
                    EXPECT_LT(packet.size(), 1000);
                    std::ranges::copy(decoder.Decode(packet), std::back_inserter(heard));
                }
            // The tolerance leaves room for the last samples, which don't fill a packet and so are
            // never encoded.
            EXPECT_NEAR(heard.size() / channels, 48000, 2000);
            EXPECT_GT(Strength(440, heard, channels).x, 0.7f);
            EXPECT_LT(Strength(660, heard, channels).x, 0.1f);
        }
}

TEST(OpusCodec, SurvivesNoise) {
    // One decoder takes all three, so a refused packet must not spoil it for the next.
    OpusDecoder decoder(2);
    for (std::string noise : {std::string("x"), std::string(2000, '\xff'), std::string("\x7f\x01\x02\x03")})
        EXPECT_LT(decoder.Decode(noise).size(), 48000);
}

TEST(SoundConverter, ChangesRateAndChannelsWithoutASeam) {
    for (Format to : {Format{24000, 1}, Format{16000, 2}, Format{8000, 1}}) {
        Format from;
        SoundConverter converter(from, to);
        std::vector<float> made = Tone(440, from), changed;
        // The piece is an even number, so that a stereo frame is never torn: 1466 samples are 733
        // frames.
        for (size_t at = 0, piece = 1466; at < made.size(); at += piece)
            std::ranges::copy(converter.Convert(std::span(made).subspan(at, std::min(piece, made.size() - at))),
                              std::back_inserter(changed));
        EXPECT_NEAR(changed.size() / to.channels, to.sampleRate, 100);
        EXPECT_NEAR(Strength(440, changed, to.channels, to.sampleRate).x, 1, 0.04);
    }
}

TEST(SoundConverter, WritesSamplesInTwoBytes) {
    // Samples are held within -1 and 1, multiplied by 32767 and cut towards zero: 0.99999 gives
    // 32766.67 and so 32766, the bytes fe 7f. What is not a number becomes silence.
    std::string bytes = ToPCM16(std::array{1.5f, -1.0f, 0.99999f, NAN, 0.0f});
    EXPECT_EQ(bytes, std::string("\xff\x7f\x01\x80\xfe\x7f\0\0\0\0", 10));
    // Reading divides by 32768, so that the lowest value gives exactly -1, and the odd byte at the
    // end is dropped.
    EXPECT_EQ(FromPCM16(std::string_view("\0\x80\xff\x7f!", 5)), (std::vector{-1.0f, 32767 / 32768.0f}));
}
