#pragma once

#include "engine/sound/MediaThread.h"
#include "engine/video/FilmSound.h"
#include "engine/video/PictureDecoder.h"

#include <condition_variable>
#include <deque>

namespace lumora {

/// An open film behind its player. One thread reads some seconds ahead and decodes the sound, another decodes a few
/// frames ahead. When a film loops, its start is read again before its end is shown, with times that count on: so there
/// is no gap. The methods are for the main thread, and none waits.
class FilmStream : public std::enable_shared_from_this<FilmStream> {
public:
    struct Status {
        bool ready = false;
        Failure error;
        double duration = 0, pixelShape = 1;
        int quarterTurns = 0;
        bool hasPicture = false;
        /// It comes as it happens, and can only go on.
        bool live = false;
        /// 0 also while only a frame can tell it.
        glm::ivec2 size{0};
        /// Null for a silent film.
        std::shared_ptr<FilmSound> sound;
        /// The length of a lap; infinite until the film's end has been read.
        double lapLength = std::numeric_limits<double>::infinity();
        /// How far the film has been read, and how far the clock may run without leaving the pictures behind.
        double readUntil = 0, horizon = 0;
        /// No further frame will come until the next seek.
        bool drained = false;
    };

    /// `soundAlone`: a film without a picture is heard, and not called damaged.
    void Start(MediaSource source, SoundFeed::Layout layout, bool soundAlone);
    /// Tells the threads to end. The last one frees everything.
    void Close();

    Status GetStatus() const;
    void SetLoop(bool on);
    /// Goes to a time in the first lap.
    void Seek(double seconds, bool exact);
    /// The first frame after Start or Seek, whatever its time.
    std::optional<FilmFrame> TakeFirst();
    /// The latest of the frames that are due; earlier ones are dropped.
    std::optional<FilmFrame> TakeDue(double clock);

private:
    /// A packet with its lap; without a packet, the end of that lap.
    struct Piece {
        MediaPtr<AVPacket> packet;
        double lapStart = 0;
    };
    struct Reading;

    void Guard(Failure& reason, const std::function<void()>& work);
    void Read(const MediaSource& source, SoundFeed::Layout layout, bool soundAlone, std::stop_token stop);
    void ReadPacket(Reading& reading);
    void EndLap(Reading& reading);
    bool HasRoom() const;
    void Decode(std::stop_token stop);
    void Deliver(FilmFrame frame, int ofSeek, std::stop_token stop);

    std::optional<MediaThread> reader, painter;
    mutable std::mutex mutex;
    std::condition_variable_any changed;
    Status status;
    Failure readError;
    /// The reading thread makes the decoder; once `ready` is set, only the decoding thread uses it.
    std::unique_ptr<PictureDecoder> decoder;
    std::deque<Piece> pieces;
    size_t pieceBytes = 0;
    std::deque<FilmFrame> frames;
    /// Counts the seeks: work that was begun before the last one is dropped.
    int seeks = 0;
    double target = 0, playhead = 0, decodedUntil = 0;
    /// The player has taken its first frame since the last seek, and now tells where its clock stands.
    bool running = false;
    bool exactSeek = false, loop = false, decoding = false, endDecoded = false;
};

} // namespace lumora
