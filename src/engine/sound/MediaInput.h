#pragma once

#include "engine/base/Files.h"
#include "engine/sound/KeptDownload.h"
#include "engine/sound/MediaSource.h"

#include <atomic>
#include <chrono>
#include <memory>
#include <optional>
#include <stop_token>

struct AVCodecContext;
struct AVDictionary;
struct AVFormatContext;
struct AVFrame;
struct AVIOContext;
struct AVPacket;
struct AVStream;
struct SwrContext;

namespace lumora {

struct FreeMedia {
    void operator()(AVCodecContext* codec) const;
    void operator()(AVFormatContext* format) const;
    void operator()(AVIOContext* connection) const;
    void operator()(AVFrame* frame) const;
    void operator()(AVPacket* packet) const;
    void operator()(SwrContext* resampler) const;
};
/// Owns an object of FFmpeg's.
template <class T> using MediaPtr = std::unique_ptr<T, FreeMedia>;

/// Returns the result of a call to FFmpeg, or throws std::runtime_error with the reason if it is a failure.
int CheckMedia(int answer);

/// The packets of a sound or film. Every call may wait, so it lives on a MediaThread; failures are thrown as
/// std::runtime_error with the reason. A playlist from the web reaches only the web, one on this machine only its own
/// folder, and certificates are always checked.
class MediaInput {
public:
    enum class Track { Sound, Picture };

    /// Every waiting call gives up once `stop` is requested.
    MediaInput(MediaSource source, std::stop_token stop);
    MediaInput(const MediaInput&) = delete;
    ~MediaInput();

    /// The best track of this kind, or null. Read gives only packets of tracks that were chosen.
    const AVStream* Choose(Track kind);
    /// In seconds; infinite when it is not known.
    double Duration() const;
    /// The second at which the file's time stamps begin.
    double StartTime() const;

    /// The next packet; null at the end.
    MediaPtr<AVPacket> Read();
    /// Whether it comes as it happens, and only so.
    bool IsLive() const;
    /// Goes to the last place at or before this time where decoding can begin. A live stream has no other place.
    void Seek(double seconds);

    /// Real seconds for which a server may stay silent.
    static inline std::atomic<double> patience = 20;

private:
    /// The other constructor calls this one first: so when opening fails, the destructor still runs.
    explicit MediaInput(std::stop_token stop) : stop(std::move(stop)) {}
    std::string Locate();
    void TakeHeaders();
    AVIOContext* Connect(const std::string& address);
    int OpenPart(AVIOContext** part, const std::string& address, AVDictionary** options);
    int OpenAny(AVIOContext** part, std::string address, AVDictionary** options);
    bool GoesThroughGate() const;
    int OpenFromWeb(AVIOContext** part, const std::string& address, AVDictionary** options);
    bool LiesInFolder(const std::string& address) const;
    void OutlastOutages();
    bool IsCutShort() const;
    bool GivesUp();
    void BeginWaiting();
    int Check(int answer) const;

    MediaSource source;
    TourReach reach;
    std::stop_token stop;
    /// The folder of a local source; empty for a web address.
    Path folder;
    std::string headerLines, login;
    std::chrono::steady_clock::time_point lastHeard;
    /// The time since which a playlist has named only parts that could not be opened.
    std::optional<std::chrono::steady_clock::time_point> partsMissing;
    /// What FFmpeg said about the last part that could not be opened.
    int lastPartsAnswer = 0;
    /// The bytes that had come through the source's own connection by `lastHeard`.
    int64_t bytesHeard = 0;
    bool stalled = false;
    /// Parts that were opened before the kind of the source is known.
    int partsToBegin = 0;
    MediaPtr<AVIOContext> connection;
    std::optional<KeptDownload> download;
    MediaPtr<AVFormatContext> format;
};

} // namespace lumora
