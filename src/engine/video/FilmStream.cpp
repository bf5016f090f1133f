#include "engine/video/FilmStream.h"

extern "C" {
#include <libavformat/avformat.h>
}

namespace lumora {

namespace {

constexpr double secondsReadAhead = 5, mostSecondsOfSound = 30;
constexpr size_t mostBytesReadAhead = 48 << 20, mostPiecesReadAhead = 5000, framesDecodedAhead = 3;
/// How many seconds the sound may run ahead of a slow picture decoder before it waits.
constexpr double longestPictureLag = 0.5;
/// In seconds: a playlist has no place to read from at its very end.
constexpr double beforeEnd = 0.5;
/// Shorter than any frame, and longer than the rounding of time stamps.
constexpr double stampRounding = 0.001;

} // namespace

/// The state that only the reading thread uses.
struct FilmStream::Reading {
    MediaInput input;
    /// Null when there is none.
    const AVStream *pictureTrack = nullptr, *soundTrack = nullptr;
    std::optional<SoundDecoder> soundDecoder;
    int seeks = 0;
    double lapStart = 0, pictureEnd = 0;
    bool atEnd = false;

    void GoTo(double seconds, double newLapStart) {
        input.Seek(seconds);
        if (soundDecoder) soundDecoder->Reset();
        lapStart = newLapStart;
        atEnd = false;
    }
};

void FilmStream::Start(MediaSource source, SoundFeed::Layout layout, bool soundAlone) {
    reader.emplace([self = shared_from_this(), source = std::move(source), layout, soundAlone](std::stop_token stop) {
        self->Guard(self->readError, [&] { self->Read(source, layout, soundAlone, stop); });
    });
    painter.emplace([self = shared_from_this()](std::stop_token stop) {
        self->Guard(self->status.error, [&] { self->Decode(stop); });
    });
}

void FilmStream::Close() {
    reader.reset();
    painter.reset();
}

void FilmStream::Guard(Failure& reason, const std::function<void()>& work) {
    try {
        work();
    } catch (const std::exception& error) {
        std::lock_guard lock(mutex);
        reason = FailureOf(error);
    }
}

// On the main thread.

FilmStream::Status FilmStream::GetStatus() const {
    std::lock_guard lock(mutex);
    Status now = status;
    now.horizon =
        pieces.empty() && !decoding ? std::max(decodedUntil, now.readUntil) : decodedUntil + longestPictureLag;
    now.drained = endDecoded && !loop && frames.empty();
    // The film is still shown up to the place where the connection broke.
    if (!now.error && frames.empty() && pieces.empty() && !decoding) now.error = readError;
    return now;
}

void FilmStream::SetLoop(bool on) {
    std::lock_guard lock(mutex);
    loop = on;
    changed.notify_all();
}

void FilmStream::Seek(double seconds, bool exact) {
    std::lock_guard lock(mutex);
    if (status.live) return;
    seeks++;
    target = playhead = decodedUntil = status.readUntil = seconds;
    exactSeek = exact;
    endDecoded = running = false;
    pieces.clear();
    pieceBytes = 0;
    frames.clear();
    if (status.sound) status.sound->Restart(exact ? seconds : 0);
    changed.notify_all();
}

std::optional<FilmFrame> FilmStream::TakeFirst() {
    std::lock_guard lock(mutex);
    if (frames.empty()) return {};
    FilmFrame frame = std::move(frames.front());
    frames.pop_front();
    changed.notify_all();
    return frame;
}

std::optional<FilmFrame> FilmStream::TakeDue(double clock) {
    std::lock_guard lock(mutex);
    running = true;
    std::optional<FilmFrame> due;
    for (; !frames.empty() && frames.front().time <= clock + stampRounding; frames.pop_front())
        due = std::move(frames.front());
    if (std::exchange(playhead, clock) != clock || due) changed.notify_all();
    return due;
}

// On the thread that reads.

void FilmStream::Read(const MediaSource& source, SoundFeed::Layout layout, bool soundAlone, std::stop_token stop) {
    Reading reading{.input{source, stop}};
    reading.pictureTrack = reading.input.Choose(MediaInput::Track::Picture);
    reading.soundTrack = reading.input.Choose(MediaInput::Track::Sound);
    if (!reading.pictureTrack && !(soundAlone && reading.soundTrack))
        throw Failed(Failure::Kind::Damaged, "it has no picture");
    std::unique_ptr<PictureDecoder> pictures;
    if (auto* track = reading.pictureTrack) pictures = std::make_unique<PictureDecoder>(reading.input, *track);
    if (reading.soundTrack) reading.soundDecoder.emplace(reading.input, *reading.soundTrack, layout);

    std::unique_lock lock(mutex);
    status.live = reading.input.IsLive();
    if (status.live) {
        reading.seeks = seeks;
        target = playhead = decodedUntil = status.readUntil = 0;
        exactSeek = false;
    }
    if (auto& sound = reading.soundDecoder) {
        status.sound = std::make_shared<FilmSound>(sound->GetLayout(), sound->Channels());
        status.sound->Restart(exactSeek ? target : 0);
    }
    status.duration = reading.input.Duration();
    status.hasPicture = pictures != nullptr;
    if (pictures) {
        status.size = {reading.pictureTrack->codecpar->width, reading.pictureTrack->codecpar->height};
        status.pixelShape = pictures->PixelShape();
        status.quarterTurns = pictures->QuarterTurns();
    }
    status.ready = true;
    decoder = std::move(pictures);

    auto hasWork = [&] { return reading.seeks != seeks || ((loop || !reading.atEnd) && HasRoom()); };
    while (changed.wait(lock, stop, hasWork) && !stop.stop_requested()) {
        bool sought = std::exchange(reading.seeks, seeks) != seeks;
        double to = std::min(target, status.duration - beforeEnd), nextLap = reading.lapStart + status.lapLength;
        lock.unlock();
        if (sought)
            reading.GoTo(to, 0);
        else if (reading.atEnd)
            reading.GoTo(0, nextLap);
        else
            ReadPacket(reading);
        lock.lock();
    }
}

bool FilmStream::HasRoom() const {
    if (pieceBytes > mostBytesReadAhead || pieces.size() > mostPiecesReadAhead) return false;
    double ahead = status.readUntil - playhead;
    return ahead < secondsReadAhead ||
           (pieces.empty() && (!status.sound || status.sound->End() - playhead < mostSecondsOfSound));
}

void FilmStream::ReadPacket(Reading& reading) {
    MediaPtr<AVPacket> packet = reading.input.Read();
    if (!packet) return EndLap(reading);
    if (reading.soundTrack && packet->stream_index == reading.soundTrack->index) {
        SoundDecoder::Block block = reading.soundDecoder->Decode(packet.get());
        std::lock_guard lock(mutex);
        if (reading.seeks != seeks) return;
        status.sound->Add(block, reading.lapStart);
        status.readUntil = std::max(status.readUntil, status.sound->End());
        // With a still picture over a long sound, the decoder would hold the picture back until the end: an empty piece
        // makes it give the picture out.
        if (reading.pictureTrack && !running && frames.empty() && pieces.empty() && !HasRoom()) {
            pieces.push_back({nullptr, reading.lapStart});
            changed.notify_all();
        }
        return;
    }
    if (!reading.pictureTrack || packet->stream_index != reading.pictureTrack->index) return;

    double unit = av_q2d(reading.pictureTrack->time_base);
    double lasts = packet->duration > 0 ? packet->duration * unit : FrameTimeOf(*reading.pictureTrack);
    int64_t stamp = packet->pts != AV_NOPTS_VALUE ? packet->pts : packet->dts;
    double end = (stamp == AV_NOPTS_VALUE ? reading.pictureEnd : stamp * unit - reading.input.StartTime()) + lasts;
    if (!(packet->flags & AV_PKT_FLAG_DISCARD)) reading.pictureEnd = std::max(reading.pictureEnd, end);
    std::lock_guard lock(mutex);
    if (reading.seeks != seeks) return;
    status.readUntil = std::max(status.readUntil, reading.lapStart + end);
    pieceBytes += packet->size;
    pieces.push_back({std::move(packet), reading.lapStart});
    changed.notify_all();
}

void FilmStream::EndLap(Reading& reading) {
    // Encoders fill their last block of sound with silence, which is not part of the film.
    constexpr double longestFilling = 0.1;
    if (reading.pictureTrack && reading.pictureEnd <= 0) throw Failed(Failure::Kind::Damaged, "it has no picture");
    SoundDecoder::Block rest = reading.soundDecoder ? reading.soundDecoder->Decode(nullptr) : SoundDecoder::Block();
    reading.atEnd = true;
    std::lock_guard lock(mutex);
    if (reading.seeks != seeks) return;
    if (status.sound) status.sound->Add(rest, reading.lapStart);
    if (std::isinf(status.lapLength)) {
        double soundEnd = status.sound ? std::min(status.sound->End(), status.duration) : 0;
        status.lapLength = soundEnd > reading.pictureEnd + longestFilling ? soundEnd : reading.pictureEnd;
    }
    status.readUntil = reading.lapStart + status.lapLength;
    if (status.sound) status.sound->EndLap(status.readUntil);
    if (reading.pictureTrack)
        pieces.push_back({nullptr, reading.lapStart});
    else
        endDecoded = true;
    changed.notify_all();
}

// On the thread that decodes pictures.

void FilmStream::Decode(std::stop_token stop) {
    int ofSeek = 0;
    bool anyFrame = false;
    // The last frame before the target of an exact seek. It is shown unless another one follows.
    std::optional<FilmFrame> held;
    std::unique_lock lock(mutex);
    while (changed.wait(lock, stop, [&] { return !pieces.empty(); }) && !stop.stop_requested()) {
        Piece piece = std::move(pieces.front());
        pieces.pop_front();
        pieceBytes -= piece.packet ? piece.packet->size : 0;
        bool sought = std::exchange(ofSeek, seeks) != seeks,
             late = running && playhead > decodedUntil + longestPictureLag / 2;
        double from = exactSeek ? target + stampRounding : -std::numeric_limits<double>::infinity();
        decoding = true;
        changed.notify_all();
        lock.unlock();

        if (sought) {
            decoder->Reset();
            held.reset();
        }
        auto deliverHeld = [&] {
            if (held) Deliver(*std::exchange(held, {}), ofSeek, stop);
        };
        decoder->Hurry(late);
        decoder->Send(piece.packet.get());
        while (auto frame = decoder->Receive()) {
            anyFrame = true;
            frame->time += piece.lapStart;
            if (frame->time > from) deliverHeld();
            held = std::move(frame);
            if (held->time > from) deliverHeld();
        }
        if (!piece.packet) {
            if (!anyFrame) throw Failed(Failure::Kind::Damaged, "its picture");
            deliverHeld();
            decoder->Reset();
        }
        lock.lock();
        decoding = false;
        endDecoded = !piece.packet && ofSeek == seeks;
        if (endDecoded) decodedUntil = piece.lapStart + status.lapLength;
    }
}

void FilmStream::Deliver(FilmFrame frame, int ofSeek, std::stop_token stop) {
    decoder->Finish(frame);
    std::unique_lock lock(mutex);
    changed.wait(lock, stop, [&] { return ofSeek != seeks || frames.size() < framesDecodedAhead; });
    if (ofSeek != seeks) return;
    // Where the view is drawn less often than the film has frames, a frame that nobody will see makes room for the
    // next.
    if (running && frames.size() > 1 && frame.time <= playhead) frames.pop_back();
    decodedUntil = frame.time;
    frames.push_back(std::move(frame));
}

} // namespace lumora
