/*
 * Encodes and decodes live video with libavcodec, one picture or frame for each call. Both sides
 * are set up for little delay: the encoder uses no frames that wait for later ones, and the
 * decoder's threads share one frame. An encoder tries video hardware first if the settings ask for
 * it, then software. Pictures and codec frames share pixels where their layout allows, so
 * ownership travels with the planes. A codec context is configured completely before it is opened,
 * since most values have no effect afterwards.
 */
#include "streaming/codecs/VideoCodec.h"

#include "foundation/storage/VelaLogging.h"

#include <thread>

extern "C" {
#include <libavcodec/avcodec.h>
#include <libavutil/hwcontext.h>
#include <libavutil/opt.h>
#include <libavutil/pixdesc.h>
#include <libswscale/swscale.h>
}

namespace lumora {

namespace {

// An unknown name gives an id that no codec has, so the searches below find nothing.
AVCodecID IdOf(LiveViewCodec kind) {
    const AVCodecDescriptor* known = avcodec_descriptor_get_by_name(RowOf(kind).name);
    return known ? known->id : AV_CODEC_ID_NONE;
}

AVPixelFormat FormatOf(VelaChromaSubsampling subsampling) {
    // Codecs need colours for a grey picture, too: all have the same value.
    return subsampling == VelaChromaSubsampling::Subsampling444 ? AV_PIX_FMT_YUV444P : AV_PIX_FMT_YUV420P;
}

// At most half of the machine's threads: a wish for 6 on a machine with 8 gives 4. The inner
// maximum keeps the range valid when the number is unknown and reported as 0.
int ThreadsFor(int wanted) { return std::clamp(wanted, 1, std::max(1, int(std::thread::hardware_concurrency()) / 2)); }

void SetOptions(AVCodecContext& codec, const CodecRow& row, int level) {
    // The result is not looked at: an encoder that lacks an option leaves it out, so one list can
    // serve several encoders.
    auto set = [&](const char* name, const char* value) { av_opt_set(codec.priv_data, name, value, 0); };
    set("lag-in-frames", "0");
    set("row-mt", "1");
    set("cpu-used", std::to_string(row.speed(level)).c_str());
    // Places in the row without a name are unused.
    for (auto [name, value] : row.options)
        if (name) set(name, value);
}

/// Pictures in the memory of the video hardware.
AVBufferRef* FramesOnHardware(AVBufferRef* device, glm::ivec2 size) {
    // The caller owns the reference that is returned. On failure av_buffer_unref also sets the
    // pointer to null, so the last line returns null.
    AVBufferRef* frames = av_hwframe_ctx_alloc(device);
    if (!frames) return nullptr;
    auto& about = *reinterpret_cast<AVHWFramesContext*>(frames->data);
    about.format = AV_PIX_FMT_VAAPI;
    // NV12 is the form in which pixels are handed over, so Encode must convert to it first.
    about.sw_format = AV_PIX_FMT_NV12;
    about.width = size.x;
    about.height = size.y;
    about.initial_pool_size = 8;
    if (av_hwframe_ctx_init(frames) < 0) av_buffer_unref(&frames);
    return frames;
}

// The format and the size must be set before the buffer is requested, as they decide how large it
// is. Rows may be longer than the width, so go by linesize.
MediaPtr<AVFrame> NewFrame(int format, int width, int height) {
    MediaPtr<AVFrame> frame(av_frame_alloc());
    frame->format = format;
    frame->width = width;
    frame->height = height;
    CheckMedia(av_frame_get_buffer(frame.get(), 0));
    return frame;
}

// The size stays the same; only the layout of the pixels changes. Taking the nearest value is the
// quickest way.
MediaPtr<AVFrame> Converted(const AVFrame& from, AVPixelFormat format) {
    MediaPtr<AVFrame> to = NewFrame(format, from.width, from.height);
    SwsContext* scaler = sws_getContext(from.width, from.height, AVPixelFormat(from.format), from.width, from.height,
                                        format, SWS_POINT, nullptr, nullptr, nullptr);
    if (!scaler) throw std::runtime_error("a picture is of an unknown kind");
    int rows = sws_scale(scaler, from.data, from.linesize, 0, from.height, to->data, to->linesize);
    // Freed before the check, so that an exception doesn't leak it.
    sws_freeContext(scaler);
    CheckMedia(rows);
    return to;
}

} // namespace

// A failed try with hardware does no harm: the next Open replaces its context.
VideoEncoder::VideoEncoder(const VideoEncoderSettings& settings) : settings(settings) {
    if (settings.useHardwareAcceleration) {
        if (OpenHardware()) return;
        VelaLogging::Log(fmt::format("There is no hardware that encodes {}, so software does:\n{}",
                                     NameOf(settings.kind), VelaMediaCore::GetMediaCodecList()),
                         "VideoEncoder");
    }
    if (!Open(RowOf(settings.kind).encoder))
        throw std::runtime_error(fmt::format("{} can't be encoded here", NameOf(settings.kind)));
}

// Only halved colours can go this way, because the hardware's pictures are NV12. Of the encoders
// for this kind, the first that really opens is used; being listed doesn't mean that the machine
// has the device.
bool VideoEncoder::OpenHardware() {
    if (settings.subsampling != VelaChromaSubsampling::Subsampling420) return false;
    void* next = nullptr;
    while (const AVCodec* candidate = av_codec_iterate(&next))
        if (candidate->id == IdOf(settings.kind) && av_codec_is_encoder(candidate) &&
            candidate->capabilities & (AV_CODEC_CAP_HARDWARE | AV_CODEC_CAP_HYBRID) && Open(candidate->name))
            return true;
    return false;
}

// When this returns false, `codec` may hold a context that isn't open. Callers must open another
// encoder or give up.
bool VideoEncoder::Open(const char* name) {
    const AVCodec* encoder = avcodec_find_encoder_by_name(name);
    if (!encoder) return false;
    codec.reset(avcodec_alloc_context3(encoder));
    codec->width = settings.size.x;
    codec->height = settings.size.y;
    // Timestamps count milliseconds, as Encode writes them.
    codec->time_base = {1, 1000};
    codec->framerate = {std::max(1, settings.framesPerSecond), 1};
    codec->pix_fmt = FormatOf(settings.subsampling);
    codec->color_range = AVCOL_RANGE_JPEG;
    // Together with the full range above, this names the weights 0.299, 0.587 and 0.114, the same
    // as in the shader's matrix.
    codec->colorspace = AVCOL_SPC_SMPTE170M;
    // A steady rate, with room for a key frame: a burst would come late. Codecs count whole kilobits, and VP8 sends
    // nothing at none.
    int kilobits = (settings.bitrate + 999) / 1000;
    codec->bit_rate = codec->rc_min_rate = codec->rc_max_rate = codec->rc_buffer_size = kilobits * 1000;
    // Key frames are at most ten seconds apart: at 20 frames a second, a wish for 300 becomes 200.
    codec->gop_size = std::clamp(settings.maxKeyframeInterval, 1, 10 * std::max(1, settings.framesPerSecond));
    // Such frames refer to later pictures, so the codec would have to wait for them.
    codec->max_b_frames = 0;
    const CodecRow& row = RowOf(settings.kind);
    // For small pictures, sharing the work among threads isn't worth it; the codec's row says up
    // to which size.
    bool alone = settings.size.x * settings.size.y <= row.pixelsForOneThread;
    codec->thread_count = alone ? 1 : ThreadsFor(settings.threadCount);
    const AVCodecHWConfig* hardware = avcodec_get_hw_config(encoder, 0);
    if (hardware && hardware->pix_fmt == AV_PIX_FMT_VAAPI) {
        AVBufferRef* device = VideoHardware();
        // The context takes over the reference to the frames and releases it when it is freed.
        if (!device || !(codec->hw_frames_ctx = FramesOnHardware(device, settings.size))) return false;
        codec->pix_fmt = AV_PIX_FMT_VAAPI;
    }
    // Needs the private data that came with the context, and must come before the codec is opened.
    SetOptions(*codec, row, settings.motionEstimationLevel);
    int result = avcodec_open2(codec.get(), encoder, nullptr);
    VelaLogging::Log(
        fmt::format("VelaLOG: {} Encoder Open({}) result: {} | {} x {} | bitrate(kbps): {} | thread used: {} | "
                    "subsample{}",
                    row.logName, name, result, settings.size.x, settings.size.y, kilobits, codec->thread_count,
                    NameOf(settings.subsampling)),
        row.logClass);
    return result >= 0;
}

MediaPtr<AVFrame> VideoEncoder::ToFrame(const VelaFrameData& picture) const {
    MediaPtr<AVFrame> frame(av_frame_alloc());
    frame->format = FormatOf(settings.subsampling);
    frame->width = settings.size.x;
    frame->height = settings.size.y;
    // A grey picture has no colour planes to point at, so it is copied into a frame that has them.
    // Rows are copied one by one, since the two strides can differ.
    if (picture.planes.size() < 3) {
        frame = NewFrame(frame->format, frame->width, frame->height);
        const VelaFrameData::Plane& grey = picture.planes[0];
        for (int row = 0; row < grey.height; row++)
            std::copy_n(grey.bytes + row * grey.stride, grey.width, frame->data[0] + row * frame->linesize[0]);
        // 128 is the value without colour. Half the height is rounded up, so 361 rows have 181
        // rows of colour.
        for (int plane : {1, 2})
            std::fill_n(frame->data[plane], frame->linesize[plane] * ((frame->height + 1) / 2), 128);
        return frame;
    }
    for (int i = 0; i < 3; i++) {
        // Nothing is copied here. The cast only satisfies the type: the buffer below is marked as
        // read-only, so the codec must not write to the pixels.
        frame->data[i] = const_cast<uint8_t*>(picture.planes[i].bytes);
        frame->linesize[i] = picture.planes[i].stride;
    }
    // The codec may need the pixels for a little longer, so it shares their ownership.
    auto* owner = new std::shared_ptr<const void>(picture.owner);
    auto letGo = [](void* owner, uint8_t*) { delete static_cast<std::shared_ptr<const void>*>(owner); };
    // The buffer is there for its callback, not its size. When the last reference to it goes,
    // letGo deletes the shared pointer and so gives up the share in the pixels.
    frame->buf[0] = av_buffer_create(frame->data[0], 1, letGo, owner, AV_BUFFER_FLAG_READONLY);
    return frame;
}

std::string VideoEncoder::Encode(const VelaFrameData& picture) {
    // ToFrame takes the size and format from the settings. A smaller picture would be read past
    // its end.
    if (picture.Size() != settings.size || picture.Subsampling() != settings.subsampling)
        throw std::runtime_error("a picture is not as the encoder was told");
    MediaPtr<AVFrame> frame = ToFrame(picture);
    // Hardware can't read ordinary memory, so the pixels are converted to NV12 and copied into a
    // picture from the hardware's pool.
    if (codec->hw_frames_ctx) {
        MediaPtr<AVFrame> there(av_frame_alloc());
        CheckMedia(av_hwframe_get_buffer(codec->hw_frames_ctx, there.get(), 0));
        CheckMedia(av_hwframe_transfer_data(there.get(), Converted(*frame, AV_PIX_FMT_NV12).get(), 0));
        frame = std::move(there);
    }
    auto now = std::chrono::steady_clock::now();
    if (!start) start = now;
    auto sinceStart = std::chrono::duration_cast<std::chrono::milliseconds>(now - *start);
    // Timestamps must rise from picture to picture. If the last was 40 and the clock still says
    // 40, this one becomes 41. As lastTime begins at -1, the first picture gets 0.
    frame->pts = lastTime = std::max<int64_t>(sinceStart.count(), lastTime + 1);

    CheckMedia(avcodec_send_frame(codec.get(), frame.get()));
    MediaPtr<AVPacket> packet(av_packet_alloc());
    int answer = avcodec_receive_packet(codec.get(), packet.get());
    // The codec has nothing to give for this picture, which is not an error.
    if (answer == AVERROR(EAGAIN)) return {};
    CheckMedia(answer);
    // The bytes are copied, since the packet is freed on return.
    return {reinterpret_cast<const char*>(packet->data), size_t(packet->size)};
}

VideoDecoder::VideoDecoder(LiveViewCodec kind, int threadCount, bool useHardwareAcceleration)
    : kind(kind), threadCount(threadCount), useHardwareAcceleration(useHardwareAcceleration) {
    const AVCodec* decoder = avcodec_find_decoder(IdOf(kind));
    if (!decoder) throw std::runtime_error(fmt::format("{} can't be decoded here", NameOf(kind)));
    codec.reset(avcodec_alloc_context3(decoder));
    // This limits only the area, 4096 * 4096 = 16777216 pixels. A long, narrow picture can still
    // pass, so Decode checks the sides as well.
    codec->max_pixels = int64_t(largestSide) * largestSide;
    codec->thread_count = ThreadsFor(threadCount);
    // The threads work on the same frame: with one frame for each thread, the codec would hold pictures back.
    codec->thread_type = FF_THREAD_SLICE;
    codec->flags |= AV_CODEC_FLAG_LOW_DELAY;
    // The context gets a reference of its own, which it releases when it is freed.
    if (useHardwareAcceleration && VideoHardware()) codec->hw_device_ctx = av_buffer_ref(VideoHardware());
    if (useHardwareAcceleration && !VideoHardware())
        VelaLogging::Log(fmt::format("There is no hardware that decodes {}, so software does", NameOf(kind)),
                         "VideoDecoder");
    int result = avcodec_open2(codec.get(), decoder, nullptr);
    VelaLogging::Log(fmt::format("VelaLOG: {} Decoder Open({}) result: {} | thread used: {}", RowOf(kind).logName,
                                 decoder->name, result, codec->thread_count),
                     RowOf(kind).logClass);
    CheckMedia(result);
}

MediaPtr<AVFrame> VideoDecoder::TakeIn(std::string_view frame) {
    MediaPtr<AVPacket> packet(av_packet_alloc());
    // The packet has the extra room behind it that decoders read over.
    CheckMedia(av_new_packet(packet.get(), int(frame.size())));
    std::ranges::copy(frame, packet->data);
    // Results of damaged frames, errors too, must be taken out first: until then the codec takes no new frame.
    constexpr int mostSteps = 32;
    MediaPtr<AVFrame> newest;
    bool taken = false;
    for (int step = 0; step < mostSteps; step++) {
        // Only EAGAIN means that the packet must be offered again. Any other answer, an error too,
        // counts as taken, so a damaged packet isn't sent twice.
        if (!taken) taken = avcodec_send_packet(codec.get(), packet.get()) != AVERROR(EAGAIN);
        MediaPtr<AVFrame> next(av_frame_alloc());
        int answer = avcodec_receive_frame(codec.get(), next.get());
        // Older pictures that come out first are replaced. With a full codec, step 0 takes out an
        // old picture, step 1 sends the packet and can take its picture, and step 2 finds the
        // codec empty and ends.
        if (answer >= 0) newest = std::move(next);
        // Other errors belong to one damaged frame, so the loop goes on; mostSteps makes sure that
        // it ends.
        if (taken && (answer == AVERROR(EAGAIN) || answer == AVERROR_EOF)) break;
    }
    return newest;
}

std::optional<VelaFrameData> VideoDecoder::Decode(std::string_view frame) {
    MediaPtr<AVFrame> newest = TakeIn(frame);
    // Only a frame that needs no earlier ones is worth a second try, since a new codec knows none.
    // All others return empty until such a frame comes.
    if (!newest && RowOf(kind).standsAlone(frame)) {
        // Damaged frames can leave a codec in a state that it never gets out of.
        *this = VideoDecoder(kind, threadCount, useHardwareAcceleration);
        newest = TakeIn(frame);
    }
    if (!newest || newest->width > largestSide || newest->height > largestSide) return {};
    // The pixels are still on the hardware, and the planes below need addresses in memory.
    if (newest->hw_frames_ctx) {
        MediaPtr<AVFrame> inMemory(av_frame_alloc());
        CheckMedia(av_hwframe_transfer_data(inMemory.get(), newest.get(), 0));
        newest = std::move(inMemory);
    }
    const AVPixFmtDescriptor* pixels = av_pix_fmt_desc_get(AVPixelFormat(newest->format));
    // Passed on unchanged are pictures with three separate planes of 8 bits that aren't RGB, and
    // plain grey.
    bool planar = pixels->flags & AV_PIX_FMT_FLAG_PLANAR && !(pixels->flags & AV_PIX_FMT_FLAG_RGB) &&
                  pixels->comp[0].depth == 8 && pixels->nb_components == 3;
    bool grey = newest->format == AV_PIX_FMT_GRAY8;
    // NV12 counts as planar too, but its two colours alternate in one plane, so their step is 2
    // and it is converted.
    if (!grey && (!planar || pixels->comp[1].step != 1)) {
        newest = Converted(*newest, AV_PIX_FMT_YUV420P);
        // The shifts below must be those of the new format.
        pixels = av_pix_fmt_desc_get(AV_PIX_FMT_YUV420P);
    }

    std::vector<VelaFrameData::Plane> planes;
    // Sizes of colour planes are rounded up: a width of 641 gives 321 with halved colours.
    for (int i = 0; i < (grey ? 1 : 3); i++)
        planes.push_back({newest->data[i], AV_CEIL_RSHIFT(newest->width, i ? pixels->log2_chroma_w : 0),
                          AV_CEIL_RSHIFT(newest->height, i ? pixels->log2_chroma_h : 0), newest->linesize[i]});
    // The planes point into the codec's frame. Handing it over as the owner keeps them valid for
    // as long as the picture is used.
    return VelaFrameData(std::move(planes), std::shared_ptr<AVFrame>(std::move(newest)));
}

} // namespace lumora
