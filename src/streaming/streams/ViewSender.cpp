#include "streaming/streams/ViewSender.h"

#include "engine/base/ByteWriter.h"
#include "engine/base/Clock.h"
#include "engine/base/Gzip.h"

namespace lumora {

namespace {

using Format = VelaMediaFrameFormat;

bool IsJpeg(Format format) { return format == Format::MJPEG || format == Format::VelaMJPEG; }
bool IsVpx(Format format) { return format == Format::VPX || format == Format::VelaVPX; }
bool IsCoded(Format format) { return format != Format::RGBA && format != Format::YUV; }

VelaChromaSubsampling SubsamplingOf(const ViewSettings& settings) {
    if (settings.outputFormat == Format::RGBA) return VelaChromaSubsampling::Subsampling444;
    if (settings.outputFormat == Format::YUV) return settings.chromaSubsampling;
    bool oldCodec = IsVpx(settings.outputFormat) && settings.vpxVersion == VelaMediaVPXVersion::VP8;
    VelaChromaSubsampling wanted = InBytes(settings.chromaSubsampling);
    if (wanted != VelaChromaSubsampling::Subsampling444) return wanted;
    return oldCodec || settings.tryHardwareAcceleration ? VelaChromaSubsampling::Subsampling420
                                                        : VelaChromaSubsampling::Subsampling444;
}

VideoEncoderSettings EncoderSettings(const VelaFrameData& picture, const ViewSettings& settings) {
    glm::ivec2 size = picture.Size();
    int rate = std::max(1, int(settings.streamFPS));
    float quality = settings.quality / 100.0f;
    bool vpx = IsVpx(settings.outputFormat);
    return {.kind = !vpx                                              ? VideoKind::AV1
                    : settings.vpxVersion == VelaMediaVPXVersion::VP8 ? VideoKind::VP8
                                                                      : VideoKind::VP9,
            .size = size,
            .subsampling = picture.Subsampling(),
            .framesPerSecond = rate,
            .bitrate = vpx ? VelaMediaCore::GetVPXBitrate(size.x, size.y, rate, quality, settings.vpxVersion)
                           : VelaMediaCore::GetAV1Bitrate(size.x, size.y, rate, quality),
            .maxKeyframeInterval = settings.maxKeyframeInterval,
            .motionEstimationLevel = settings.motionEstimationLevel,
            .threadCount = settings.mediaThreadCount,
            .useHardwareAcceleration = settings.tryHardwareAcceleration};
}

/// The size of the coded picture, as it ends each frame of a codec whose own frames don't all tell it.
std::string SizeOf(const VelaFrameData& picture) {
    ByteWriter size;
    size.U16(uint16_t(picture.Size().x));
    size.U16(uint16_t(picture.Size().y));
    return size.Take();
}

constexpr size_t longestChunk = 1 << 30;

/// Pieces without a header.
std::vector<std::string> Plain(const std::string& frame, size_t pieceSize) {
    std::vector<std::string> pieces;
    for (size_t at = 0; at < frame.size(); at += pieceSize) pieces.push_back(frame.substr(at, pieceSize));
    return pieces;
}

std::string PlanesOf(const VelaFrameData& picture) {
    std::string bytes;
    for (const VelaFrameData::Plane& plane : picture.planes)
        for (int row = 0; row < plane.height; row++)
            bytes.append(reinterpret_cast<const char*>(plane.bytes + row * plane.stride), size_t(plane.width));
    return bytes;
}

/// Of a picture whose planes are red, green and blue.
std::string PixelsOf(const VelaFrameData& picture) {
    std::string pixels;
    pixels.reserve(size_t(picture.Size().x) * picture.Size().y * 4);
    for (int row = 0; row < picture.Size().y; row++)
        for (int column = 0; column < picture.Size().x; column++) {
            for (const VelaFrameData::Plane& plane : picture.planes)
                pixels += char(plane.bytes[row * plane.stride + column]);
            pixels += '\xff';
        }
    return pixels;
}

} // namespace

bool HasHeader(Format format) {
    return format == Format::VelaMJPEG || format == Format::VelaVPX || format == Format::VelaAV1;
}

bool ViewSender::IsDue(float picturesPerSecond) {
    double now = Time::UnscaledNow();
    if (picturesPerSecond <= 0 || now < nextTime || converter.EncodingTexture()) return false;
    // From when it was due, not from now: frames that come a little late must not add up.
    double interval = 1 / picturesPerSecond;
    nextTime = std::max(nextTime + interval, now - interval);
    return true;
}

void ViewSender::Send(Source source, const ViewSettings& settings) {
    if (!worker)
        worker.emplace(
            CodecWorker<Job, Frame>::Takes::Newest, [this](Job job) { return Work(std::move(job)); }, give);
    auto put = [this, run = run, settings, head = std::move(source.head)](VelaFrameData picture) {
        if (run == this->run) worker->Put({std::move(picture), settings, head});
    };
    converter.Encode(source.texture, source.size, SubsamplingOf(settings), source.crop,
                     settings.outputFormat == Format::RGBA, std::move(put));
}

void ViewSender::BeginEncoderTearDown() {
    if (worker) worker->Close();
}

void ViewSender::Stop() {
    run++;
    worker.reset();
    encoder.reset();
    lastFrame.clear();
}

std::string ViewSender::Encode(const VelaFrameData& picture, const ViewSettings& settings) {
    if (settings.outputFormat == Format::RGBA) return PixelsOf(picture);
    if (settings.outputFormat == Format::YUV) return PlanesOf(picture);
    if (IsJpeg(settings.outputFormat)) return VelaJPEGCore::Encode(picture, settings.quality, settings.compressionMode);
    VideoEncoderSettings wanted = EncoderSettings(picture, settings);
    if (!encoder || encoder->Settings() != wanted) {
        encoder.reset();
        encoder.emplace(wanted);
    }
    std::string frame = encoder->Encode(picture);
    if (!frame.empty() && HasHeader(settings.outputFormat)) frame += SizeOf(picture);
    return frame;
}

bool ViewSender::IsRepeated(const std::string& frame) {
    double now = Time::Real();
    if (frame == lastFrame && now - lastFrameTime < 1) return true;
    lastFrame = frame;
    lastFrameTime = now;
    return false;
}

std::optional<ViewSender::Frame> ViewSender::Work(Job job) {
    const ViewSettings& settings = job.settings;
    Format format = settings.outputFormat;
    bool game = layout.fields == ChunkLayout::Video().fields;
    if (!game && !IsCoded(format)) return {};
    std::string frame = Encode(*job.picture, settings);
    job.picture.reset();
    if (frame.empty() || (IsJpeg(format) && settings.ignoreSimilarTexture && IsRepeated(frame))) return {};
    size_t size = frame.size(), chunkSize = longestChunk;
    if (settings.outputAsChunks) chunkSize = size_t(std::max(100, settings.outputChunkSize));
    if (game && !HasHeader(format))
        return Frame{format, size, Plain(frame, format == Format::MJPEG ? chunkSize : longestChunk)};

    constexpr size_t worthPacking = 1024;
    bool packed = settings.gZipMode != VelaZipProcessMode::None && size >= worthPacking &&
                  (format == Format::VelaMJPEG || (game && format == Format::VelaVPX));
    if (packed) frame = Gzip(frame, 9);
    std::string fields{char(packed), char(format)};
    fields.resize(layout.fields);
    ChunkWriter writer(layout, chunkSize);
    writer.id = frameId;
    Frame made{format, size, writer.Write(job.head + frame, fields, game && format != Format::VelaMJPEG)};
    frameId = writer.id;
    return made;
}

} // namespace lumora
