#include "engine/sound/SoundDecoder.h"

extern "C" {
#include <libavcodec/avcodec.h>
#include <libavformat/avformat.h>
#include <libswresample/swresample.h>
}

namespace lumora {

SoundDecoder::SoundDecoder(const MediaInput& input, const AVStream& track, SoundFeed::Layout wanted)
    : frame(av_frame_alloc()), layout(wanted), startTime(input.StartTime()) {
    const AVCodec* decoder = avcodec_find_decoder(track.codecpar->codec_id);
    if (!decoder) throw Failed(Failure::Kind::UnknownKind, "its sound");
    codec.reset(avcodec_alloc_context3(decoder));
    CheckMedia(avcodec_parameters_to_context(codec.get(), track.codecpar));
    codec->pkt_timebase = track.time_base;
    CheckMedia(avcodec_open2(codec.get(), decoder, nullptr));
    if (layout == SoundFeed::Layout::AmbiX && codec->ch_layout.nb_channels < 4) layout = SoundFeed::Layout::Stereo;
}

int SoundDecoder::Channels() const {
    return layout == SoundFeed::Layout::Mono ? 1 : layout == SoundFeed::Layout::Stereo ? 2 : 4;
}

SoundDecoder::Block SoundDecoder::Decode(const AVPacket* packet) {
    Block block;
    if (avcodec_send_packet(codec.get(), packet) < 0) return block;
    while (avcodec_receive_frame(codec.get(), frame.get()) >= 0) {
        PrepareResampler();
        if (block.samples.empty() && frame->best_effort_timestamp != AV_NOPTS_VALUE)
            block.start = frame->best_effort_timestamp * av_q2d(codec->pkt_timebase) - startTime -
                          double(swr_get_delay(resampler.get(), SoundFeed::sampleRate)) / SoundFeed::sampleRate;
        Resample(frame.get(), block);
    }
    if (!packet && resampler) Resample(nullptr, block);
    return block;
}

void SoundDecoder::Reset() {
    avcodec_flush_buffers(codec.get());
    resampler.reset();
}

void SoundDecoder::PrepareResampler() {
    int channels = frame->ch_layout.nb_channels;
    std::array<int, 3> kind{frame->sample_rate, channels, frame->format};
    if (resampler && kind == resampled) return;
    resampled = kind;

    bool ambisonic = layout == SoundFeed::Layout::AmbiX;
    AVChannelLayout from = frame->ch_layout, to;
    if (ambisonic || from.order != AV_CHANNEL_ORDER_NATIVE) av_channel_layout_default(&from, channels);
    av_channel_layout_default(&to, Channels());
    SwrContext* made = nullptr;
    CheckMedia(swr_alloc_set_opts2(&made, &to, AV_SAMPLE_FMT_FLT, SoundFeed::sampleRate, &from,
                                   AVSampleFormat(frame->format), frame->sample_rate, 0, nullptr));
    resampler.reset(made);
    // Ambisonic channels are no loudspeakers that could be mixed. And a single channel is heard in each ear as loud as
    // it was recorded.
    if (ambisonic || channels == 1 || from.order != AV_CHANNEL_ORDER_NATIVE) {
        std::vector<double> weights(size_t(channels) * Channels());
        for (int out = 0; out < Channels(); out++)
            weights[out * channels + (ambisonic && out < channels ? out : 0)] = 1;
        // Two channels more than an ambisonic sound has are a narration for both ears. It comes from all around, so
        // that it stays the same however the viewer turns.
        int order = int(std::sqrt(channels));
        if (ambisonic && channels - order * order == 2)
            for (int ear : {1, 2}) weights[channels - ear] = 1;
        CheckMedia(swr_set_matrix(made, weights.data(), channels));
    }
    CheckMedia(swr_init(made));
}

void SoundDecoder::Resample(const AVFrame* from, Block& block) {
    int given = from ? from->nb_samples : 0, room = CheckMedia(swr_get_out_samples(resampler.get(), given));
    size_t before = block.samples.size();
    block.samples.resize(before + size_t(room) * Channels());
    auto* into = reinterpret_cast<uint8_t*>(block.samples.data() + before);
    auto** planes = from ? const_cast<const uint8_t**>(from->extended_data) : nullptr;
    int made = CheckMedia(swr_convert(resampler.get(), &into, room, planes, given));
    block.samples.resize(before + size_t(made) * Channels());
}

} // namespace lumora
