#include "engine/video/PictureDecoder.h"

extern "C" {
#include <libavcodec/avcodec.h>
#include <libavformat/avformat.h>
#include <libavutil/display.h>
#include <libavutil/hwcontext.h>
#include <libavutil/pixdesc.h>
#include <libswscale/swscale.h>
}

#include <thread>

namespace lumora {

namespace {

bool GoesIntoTextures(int format) {
    return format == AV_PIX_FMT_YUV420P || format == AV_PIX_FMT_YUVJ420P || format == AV_PIX_FMT_YUV422P ||
           format == AV_PIX_FMT_YUVJ422P || format == AV_PIX_FMT_YUV444P || format == AV_PIX_FMT_YUVJ444P ||
           format == AV_PIX_FMT_YUVA420P;
}

const AVPixFmtDescriptor& KindOfPixels(int format) { return *av_pix_fmt_desc_get(AVPixelFormat(format)); }

std::array<glm::vec4, 3> ColoursOf(const AVFrame& frame) {
    bool wasRgb = KindOfPixels(frame.format).flags & (AV_PIX_FMT_FLAG_RGB | AV_PIX_FMT_FLAG_PAL);
    // A film that does not name its colour space is judged by its size, as in browsers.
    bool modern = frame.colorspace == AVCOL_SPC_UNSPECIFIED ? frame.height > 576 : frame.colorspace == AVCOL_SPC_BT709;
    glm::vec2 weights = modern && !wasRgb ? glm::vec2(0.2126f, 0.0722f) : glm::vec2(0.299f, 0.114f);
    if (frame.colorspace == AVCOL_SPC_BT2020_NCL) weights = {0.2627f, 0.0593f};
    bool full = frame.color_range == AVCOL_RANGE_JPEG && !wasRgb;

    glm::vec4 light = full ? glm::vec4(1, 0, 0, 0) : glm::vec4(255, 0, 0, -16) / 219.0f;
    float span = full ? 255 : 224;
    glm::vec4 red = light + 2 * (1 - weights.x) * glm::vec4(0, 0, 255, -128) / span;
    glm::vec4 blue = light + 2 * (1 - weights.y) * glm::vec4(0, 255, 0, -128) / span;
    return {red, (light - weights.x * red - weights.y * blue) / (1 - weights.x - weights.y), blue};
}

/// How the camera was held; null when the film does not say.
const int32_t* DisplayMatrixOf(const AVStream& track) {
#if LIBAVCODEC_VERSION_INT >= AV_VERSION_INT(60, 31, 100)
    const AVCodecParameters& film = *track.codecpar;
    auto* found = av_packet_side_data_get(film.coded_side_data, film.nb_coded_side_data, AV_PKT_DATA_DISPLAYMATRIX);
    return found ? reinterpret_cast<const int32_t*>(found->data) : nullptr;
#else
    return reinterpret_cast<const int32_t*>(av_stream_get_side_data(&track, AV_PKT_DATA_DISPLAYMATRIX, nullptr));
#endif
}

} // namespace

AVBufferRef* VideoHardware() {
    static AVBufferRef* device = [] {
        AVBufferRef* found = nullptr;
        if (av_hwdevice_ctx_create(&found, AV_HWDEVICE_TYPE_CUDA, nullptr, nullptr, 0) < 0)
            av_hwdevice_ctx_create(&found, AV_HWDEVICE_TYPE_VAAPI, "/dev/dri/renderD128", nullptr, 0);
        return found;
    }();
    return device;
}

double FrameTimeOf(const AVStream& track) {
    AVRational rate = track.avg_frame_rate.num > 0 ? track.avg_frame_rate : track.r_frame_rate;
    return rate.num > 0 && rate.den > 0 ? 1 / av_q2d(rate) : 0.04;
}

PictureDecoder::PictureDecoder(const MediaInput& input, const AVStream& track)
    : startTime(input.StartTime()), frameTime(FrameTimeOf(track)) {
    const AVCodec* decoder = avcodec_find_decoder(track.codecpar->codec_id);
    if (!decoder) throw Failed(Failure::Kind::UnknownKind, "its picture");
    codec.reset(avcodec_alloc_context3(decoder));
    CheckMedia(avcodec_parameters_to_context(codec.get(), track.codecpar));
    codec->pkt_timebase = track.time_base;
    codec->max_pixels = 8192 * 8192;
    // Every decoding thread keeps frames of its own, and a small film needs no more than one thread.
    bool large = int64_t(codec->width) * codec->height >= 1280 * 720;
    codec->thread_count = large ? std::clamp(int(std::thread::hardware_concurrency()) / 2, 2, 6) : 1;
    if (large) UseHardware();
    CheckMedia(avcodec_open2(codec.get(), decoder, nullptr));

    AVRational shape = track.sample_aspect_ratio.num ? track.sample_aspect_ratio : track.codecpar->sample_aspect_ratio;
    if (shape.num > 0 && shape.den > 0) pixelShape = std::clamp(av_q2d(shape), 0.25, 4.0);
    if (auto* matrix = DisplayMatrixOf(track))
        if (double angle = av_display_rotation_get(matrix); std::isfinite(angle))
            quarterTurns = int(std::lround(-angle / 90) + 4) % 4;
}

PictureDecoder::~PictureDecoder() { sws_freeContext(scaler); }

/// FFmpeg falls back on software by itself where the hardware does not know the film's kind.
void PictureDecoder::UseHardware() {
    if (AVBufferRef* device = VideoHardware()) {
        codec->hw_device_ctx = av_buffer_ref(device);
        codec->extra_hw_frames = 2;
    }
}

void PictureDecoder::Send(const AVPacket* packet) { avcodec_send_packet(codec.get(), packet); }
void PictureDecoder::Reset() { avcodec_flush_buffers(codec.get()); }
void PictureDecoder::Hurry(bool on) { codec->skip_frame = on ? AVDISCARD_NONREF : AVDISCARD_DEFAULT; }

std::optional<FilmFrame> PictureDecoder::Receive() {
    MediaPtr<AVFrame> frame(av_frame_alloc());
    if (avcodec_receive_frame(codec.get(), frame.get()) < 0) return {};
    int64_t stamp = frame->best_effort_timestamp;
    lastTime = stamp == AV_NOPTS_VALUE ? lastTime + frameTime : stamp * av_q2d(codec->pkt_timebase) - startTime;
    return FilmFrame{.time = lastTime, .owner = std::move(frame)};
}

void PictureDecoder::Finish(FilmFrame& frame) {
    MediaPtr<AVFrame>& picture = frame.owner;
    if (picture->hw_frames_ctx) {
        MediaPtr<AVFrame> inMemory(av_frame_alloc());
        CheckMedia(av_hwframe_transfer_data(inMemory.get(), picture.get(), 0));
        av_frame_copy_props(inMemory.get(), picture.get());
        picture = std::move(inMemory);
    }
    frame.toColour = ColoursOf(*picture);
    if (format < 0) {
        bool clear = KindOfPixels(picture->format).flags & AV_PIX_FMT_FLAG_ALPHA;
        format = GoesIntoTextures(picture->format) ? picture->format : clear ? AV_PIX_FMT_YUVA420P : AV_PIX_FMT_YUV420P;
        width = picture->width;
        height = picture->height;
    }
    if (picture->format != format || picture->width != width || picture->height != height || picture->linesize[0] < 0)
        picture = Convert(*picture);

    const AVPixFmtDescriptor& kind = KindOfPixels(format);
    for (int i = 0; i < kind.nb_components; i++) {
        bool colour = i == 1 || i == 2;
        frame.planes.push_back({picture->data[i], AV_CEIL_RSHIFT(width, colour ? kind.log2_chroma_w : 0),
                                AV_CEIL_RSHIFT(height, colour ? kind.log2_chroma_h : 0), picture->linesize[i]});
    }
}

MediaPtr<AVFrame> PictureDecoder::Convert(const AVFrame& from) {
    MediaPtr<AVFrame> to(av_frame_alloc());
    to->format = format;
    to->width = width;
    to->height = height;
    CheckMedia(av_frame_get_buffer(to.get(), 0));
    scaler = sws_getCachedContext(scaler, from.width, from.height, AVPixelFormat(from.format), width, height,
                                  AVPixelFormat(format), SWS_BILINEAR, nullptr, nullptr, nullptr);
    if (!scaler) throw Failed(Failure::Kind::UnknownKind, "its picture");
    CheckMedia(sws_scale(scaler, from.data, from.linesize, 0, from.height, to->data, to->linesize));
    return to;
}

} // namespace lumora
