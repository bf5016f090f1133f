#include "engine/sound/OpusCodec.h"

#include <algorithm>

extern "C" {
#include <libavcodec/avcodec.h>
#include <libavutil/opt.h>
}

namespace lumora {

OpusEncoder::OpusEncoder(int sampleRate, int channels) : sampleRate(sampleRate), channels(channels) {
    const AVCodec* encoder = avcodec_find_encoder_by_name("libopus");
    if (!encoder) throw std::runtime_error("sound can't be encoded as Opus here");
    codec.reset(avcodec_alloc_context3(encoder));
    codec->sample_rate = sampleRate;
    codec->sample_fmt = AV_SAMPLE_FMT_FLT;
    codec->time_base = {1, sampleRate};
    codec->bit_rate = std::max(16000, sampleRate * channels * 4 / 3);
    av_channel_layout_default(&codec->ch_layout, channels);
    av_opt_set(codec->priv_data, "application", "voip", 0);
    av_opt_set(codec->priv_data, "frame_duration", "20", 0);
    CheckMedia(avcodec_open2(codec.get(), encoder, nullptr));
}

std::vector<std::string> OpusEncoder::Encode(std::span<const float> samples) {
    waiting.insert(waiting.end(), samples.begin(), samples.end());
    size_t each = size_t(codec->frame_size) * channels, done = 0;
    std::vector<std::string> packets;
    for (; waiting.size() - done >= each; done += each) {
        MediaPtr<AVFrame> frame(av_frame_alloc());
        frame->nb_samples = codec->frame_size;
        frame->format = codec->sample_fmt;
        frame->sample_rate = sampleRate;
        CheckMedia(av_channel_layout_copy(&frame->ch_layout, &codec->ch_layout));
        CheckMedia(av_frame_get_buffer(frame.get(), 0));
        std::copy_n(waiting.begin() + std::ptrdiff_t(done), each, reinterpret_cast<float*>(frame->data[0]));
        CheckMedia(avcodec_send_frame(codec.get(), frame.get()));
        MediaPtr<AVPacket> packet(av_packet_alloc());
        while (avcodec_receive_packet(codec.get(), packet.get()) >= 0)
            packets.emplace_back(reinterpret_cast<const char*>(packet->data), size_t(packet->size));
    }
    waiting.erase(waiting.begin(), waiting.begin() + std::ptrdiff_t(done));
    return packets;
}

OpusDecoder::OpusDecoder(int channels) : channels(channels) {
    const AVCodec* decoder = avcodec_find_decoder_by_name("libopus");
    if (!decoder) decoder = avcodec_find_decoder(AV_CODEC_ID_OPUS);
    if (!decoder) throw std::runtime_error("Opus can't be decoded here");
    codec.reset(avcodec_alloc_context3(decoder));
    codec->sample_rate = 48000;
    codec->request_sample_fmt = AV_SAMPLE_FMT_FLT;
    av_channel_layout_default(&codec->ch_layout, channels);
    CheckMedia(avcodec_open2(codec.get(), decoder, nullptr));
}

std::vector<float> OpusDecoder::Decode(std::string_view data) {
    std::vector<float> samples;
    MediaPtr<AVPacket> packet(av_packet_alloc());
    CheckMedia(av_new_packet(packet.get(), int(data.size())));
    std::ranges::copy(data, packet->data);
    if (avcodec_send_packet(codec.get(), packet.get()) < 0) return samples;
    MediaPtr<AVFrame> frame(av_frame_alloc());
    while (avcodec_receive_frame(codec.get(), frame.get()) >= 0) {
        if (frame->ch_layout.nb_channels != channels) return {};
        for (int i = 0; i < frame->nb_samples; i++)
            for (int channel = 0; channel < channels; channel++)
                samples.push_back(frame->format == AV_SAMPLE_FMT_FLT
                                      ? reinterpret_cast<float*>(frame->data[0])[i * channels + channel]
                                      : reinterpret_cast<float*>(frame->extended_data[channel])[i]);
    }
    return samples;
}

} // namespace lumora
