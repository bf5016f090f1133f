/*
 * Turns textures into encoded frames, cut into chunks, in two stages. Send has the converter read
 * the texture into planes, and its callback hands them to a worker, whose thread runs Work to
 * encode, perhaps pack, and cut them. Finished frames leave through Update. The encoder, frame id
 * and last frame belong to the worker's thread, so other code may touch them only once the worker
 * is gone.
 */
#include "streaming/streams/ViewSender.h"

#include "engine/base/ByteWriter.h"
#include "engine/base/Clock.h"
#include "engine/base/Gzip.h"
#include "engine/scene/Pace.h"

namespace lumora {

namespace {

using Format = VelaMediaFrameFormat;

/// Null for plain pictures.
const CodecRow* CodecOf(const ViewSettings& settings) { return FindCodec(settings.outputFormat, settings.vpxVersion); }

// Full colour survives coding only where the codec has it and hardware encoding is off; otherwise
// 4:4:4 falls back to 4:2:0. RGBA needs 4:4:4 whatever the setting, because PixelsOf reads each
// plane at full size.
VelaChromaSubsampling SubsamplingOf(const ViewSettings& settings) {
    if (settings.outputFormat == Format::RGBA) return VelaChromaSubsampling::Subsampling444;
    const CodecRow* codec = CodecOf(settings);
    if (!codec) return settings.chromaSubsampling;
    VelaChromaSubsampling wanted = InBytes(settings.chromaSubsampling);
    if (wanted != VelaChromaSubsampling::Subsampling444) return wanted;
    return codec->fullColours && !settings.tryHardwareAcceleration ? VelaChromaSubsampling::Subsampling444
                                                                   : VelaChromaSubsampling::Subsampling420;
}

VideoEncoderSettings EncoderSettings(const VelaFrameData& picture, const ViewSettings& settings,
                                     const CodecRow& codec) {
    glm::ivec2 size = picture.Size();
    int rate = std::max(1, int(settings.streamFPS));
    return {.kind = codec.codec,
            .size = size,
            .subsampling = picture.Subsampling(),
            .framesPerSecond = rate,
            .bitrate = codec.bitrate(size.x, size.y, rate, settings.quality / 100.0f),
            .maxKeyframeInterval = settings.maxKeyframeInterval,
            .motionEstimationLevel = settings.motionEstimationLevel,
            .threadCount = settings.mediaThreadCount,
            .useHardwareAcceleration = settings.tryHardwareAcceleration};
}

/// The size of the coded picture. It is put behind each frame of a codec whose frames don't all contain it.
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
    // Copies width bytes of each row, not stride, so padding at the row ends stays out.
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

// True also books the turn by moving nextTime, so a caller that then sends nothing loses that
// picture.
bool ViewSender::IsDue(float picturesPerSecond) {
    double now = Time::UnscaledNow();
    if (picturesPerSecond <= 0) return false;
    Pace::Expect(nextTime - now);
    if (now < nextTime || converter.EncodingTexture()) return false;
    // The time is counted from when the picture was due, so that small delays do not add up.
    double interval = 1 / picturesPerSecond;
    // At 20 a second, a picture due at 1.00 and taken at 1.01 sets 1.05. After a stall until 5.00
    // the result is 4.95, so the whole gap isn't made up in a burst.
    nextTime = std::max(nextTime + interval, now - interval);
    return true;
}

void ViewSender::Send(Source source, const ViewSettings& settings) {
    if (!worker)
        worker.emplace(
            CodecWorker<Job, Frame>::Takes::Newest, [this](Job job) { return Work(std::move(job)); }, give);
    // Settings are copied, so later changes don't reach this picture. Conversion may end after a
    // Stop, when worker is empty; the saved run differs then, and the picture is dropped.
    auto put = [this, run = run, settings, head = std::move(source.head)](VelaFrameData picture) {
        if (run == this->run) worker->Put({std::move(picture), settings, head});
    };
    converter.Encode(source.texture, source.size, SubsamplingOf(settings), source.crop,
                     settings.outputFormat == Format::RGBA, std::move(put));
    Pace::Expect(0); // the next frame takes the picture from the graphics card
}

// The closed worker stays in place, so Send doesn't start a new one and IsEncoderBusy can still be
// asked.
void ViewSender::BeginEncoderTearDown() {
    if (worker) worker->Close();
}

// The worker goes first, as its thread may still be using the encoder and lastFrame. frameId is
// kept, so numbering goes on after a restart.
void ViewSender::Stop() {
    run++;
    worker.reset();
    encoder.reset();
    lastFrame.clear();
}

std::string ViewSender::Encode(const VelaFrameData& picture, const ViewSettings& settings) {
    if (settings.outputFormat == Format::RGBA) return PixelsOf(picture);
    const CodecRow* codec = CodecOf(settings);
    if (!codec) return PlanesOf(picture);
    if (codec->stills) return VelaJPEGCore::Encode(picture, settings.quality, settings.compressionMode);
    VideoEncoderSettings wanted = EncoderSettings(picture, settings, *codec);
    if (!encoder || encoder->Settings() != wanted) {
        encoder.reset();
        encoder.emplace(wanted);
    }
    std::string frame = encoder->Encode(picture);
    // An empty result must stay empty, because Work drops frames by that.
    if (!frame.empty() && HasHeader(settings.outputFormat)) frame += SizeOf(picture);
    return frame;
}

bool ViewSender::IsRepeated(const std::string& frame) {
    double now = Time::Real();
    // A repeat leaves lastFrameTime alone: with equal pictures at 0, 0.6 and 1.2 seconds, the
    // second is dropped and the third goes out.
    if (frame == lastFrame && now - lastFrameTime < 1) return true;
    lastFrame = frame;
    lastFrameTime = now;
    return false;
}

std::optional<ViewSender::Frame> ViewSender::Work(Job job) {
    const ViewSettings& settings = job.settings;
    Format format = settings.outputFormat;
    bool game = layout.fields == ChunkLayout::Video().fields;
    const CodecRow* codec = CodecOf(settings);
    if (!game && !codec) return {};
    bool stills = codec && codec->stills;
    std::string frame = Encode(*job.picture, settings);
    job.picture.reset();
    if (frame.empty() || (stills && settings.ignoreSimilarTexture && IsRepeated(frame))) return {};
    size_t size = frame.size(), chunkSize = longestChunk;
    // The minimum of 100 leaves room behind the header of 12 bytes plus fields, and keeps a
    // negative setting from becoming a huge size.
    if (settings.outputAsChunks) chunkSize = size_t(std::max(100, settings.outputChunkSize));
    if (game && !HasHeader(format)) return Frame{format, size, Plain(frame, stills ? chunkSize : longestChunk)};

    constexpr size_t smallest = 1024;
    bool shrinks = HasHeader(format) && codec->worthPacking && (game || stills);
    bool packed = shrinks && settings.gZipMode != VelaZipProcessMode::None && size >= smallest;
    if (packed) frame = Gzip(frame, 9);
    std::string fields{char(packed), char(format)};
    // Zero padding matters for video: its third field stays 0, so Parse doesn't look for the
    // longer set of fields.
    fields.resize(layout.fields);
    ChunkWriter writer(layout, chunkSize);
    // The writer lives for one frame, so the id is carried over in frameId.
    writer.id = frameId;
    // The head is added after packing, so it is never packed itself.
    Frame made{format, size, writer.Write(job.head + frame, fields, game && !stills)};
    frameId = writer.id;
    return made;
}

} // namespace lumora
