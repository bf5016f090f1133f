/*
 * Turns datagrams or pieces of a JPEG stream into frames, and decoded frames into a texture.
 * Datagrams pass through an optional stage for lost chunks into the ChunkReader, while JPEG pieces
 * are cut at their markers. Both paths meet in Take, which hands frames to the receiver at once or
 * holds them until Update finds them due. The receiver returns decoded pictures to Show, together
 * with the fields that tell whether a desktop was captured.
 */
#include "streaming/streams/GameViewDecoder.h"

#include "engine/base/ByteReader.h"
#include "engine/base/Clock.h"
#include "engine/scene/Pace.h"

namespace lumora {

namespace {

/// The fields behind those that all chunks have: whether the frame is packed, its format, and the desktop's scaling;
/// then the desktop's own fields.
constexpr size_t packedAt = 0, formatAt = 1, scalingAt = 2;

// Reads scaling and system as one byte each, then left, top, width and height as 16 bits each. The
// cast to int16_t keeps positions below zero: 0xFF00 becomes -256. Braces fix the order of the two
// U8 calls.
GameViewDecoder::Desktop ReadDesktop(std::string_view fields) {
    ByteReader reader(fields.substr(scalingAt));
    GameViewDecoder::Desktop desktop{reader.U8(), reader.U8(), {}};
    for (glm::vec2* side : {&desktop.part.min, &desktop.part.size})
        for (int axis : {0, 1}) (*side)[axis] = int16_t(reader.U16());
    return desktop;
}

} // namespace

void GameViewDecoder::ProcessImageData(std::string_view datagram) {
    if (!ActiveAndEnabled()) return;
    if (!chunks) {
        ChunkLayout layout = ChunkLayout::Video();
        layout.label = label;
        chunks.emplace(layout);
    }
    if (!onChunksLostEvent.HasListeners()) return Read(datagram);
    // Chunks come back from here to Read, so both ways end in the same reader.
    if (!lost) lost.emplace(chunks->Layout(), [this](auto& chunk) { Read(chunk); });
    lost->Take(datagram);
}

void GameViewDecoder::Read(std::string_view datagram) {
    std::optional<ChunkReader::Frame> frame = chunks->Read(datagram);
    if (!frame) return;
    auto format = VelaMediaFrameFormat(frame->fields[formatAt]);
    // Braces evaluate from left to right, so the packed flag is read before the fields are moved
    // away.
    Take({std::move(frame->data), format, frame->fields[packedAt] == 1, std::move(frame->fields), frame->id});
}

void GameViewDecoder::ProcessMJPEGData(std::string_view piece) {
    constexpr size_t longest = 16 << 20;
    // An end marker may be split between two pieces, so the search starts at the last old byte:
    // with 100 bytes kept, at 99.
    size_t from = jpeg.empty() ? 0 : jpeg.size() - 1;
    jpeg += piece;
    // Each end marker removes everything up to and including itself, even when no beginning
    // precedes it. The search then restarts at 0, since one piece may complete several pictures.
    for (size_t end; (end = jpeg.find("\xff\xd9", from)) != std::string::npos; jpeg.erase(0, end + 2), from = 0)
        if (size_t begin = jpeg.find("\xff\xd8"); begin < end)
            Take({jpeg.substr(begin, end + 2 - begin), VelaMediaFrameFormat::MJPEG, false, {}, {}});
    if (jpeg.size() > longest) jpeg.clear();
}

void GameViewDecoder::Take(ViewReceiver::Frame frame) {
    receiver.threadCount = mediaThreadCount;
    receiver.tryHardwareAcceleration = tryHardwareAcceleration;
    // Frames still held keep later ones behind them even after the delay is set to 0; otherwise a
    // new frame would overtake them.
    if (decoderDelay > 0 || !held.empty())
        held.push_back({Time::UnscaledNow() + decoderDelay, std::move(frame)});
    else
        receiver.Take(std::move(frame));
}

void GameViewDecoder::Update() {
    if (std::string request = lost ? lost->Update() : ""; !request.empty()) onChunksLostEvent(request);
    for (; !held.empty() && held.front().due <= Time::UnscaledNow(); held.pop_front())
        receiver.Take(std::move(held.front().frame));
    if (!held.empty()) Pace::Expect(held.front().due - Time::UnscaledNow());
}

void GameViewDecoder::Show(const VelaFrameData& picture, const std::string& fields) {
    desktop.reset();
    // JPEG pieces arrive with empty fields, so they never count as a desktop.
    if (fields.size() > scalingAt + 1) desktop = ReadDesktop(fields);
    // Captured screens use a smaller range for brightness than cameras.
    TexturePtr texture = look.Decode(picture, desktop.has_value());
    if (!texture) return;
    received = texture;
    onReceivedTextureEvent(received);
    if (desktop) onReceivedDesktopFrameRectEvent(desktop->part);
}

void GameViewDecoder::OnDisable() {
    receiver.Stop();
    held.clear();
    lost.reset();
    // The reader is kept, and with it the label it was made with; a label changed later has no
    // effect.
    if (chunks) chunks->Reset();
    jpeg.clear();
}

} // namespace lumora
