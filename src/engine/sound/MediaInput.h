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
/// Owns something of FFmpeg's.
template <class T> using MediaPtr = std::unique_ptr<T, FreeMedia>;

/// Hands on what a call of FFmpeg's has answered, and throws std::runtime_error with the reason if that is a failure.
int CheckMedia(int answer);

/// The packets of a sound or film. Every call may wait, so it lives on a MediaThread; failures are thrown as
/// std::runtime_error with the reason. A playlist from the web reaches only the web, one on this machine only its own
/// folder, and certificates are always checked.
class MediaInput {
public:
    enum class Track { Sound, Picture };

    /// Once `stop` is asked for, whatever waits gives up.
    MediaInput(MediaSource source, std::stop_token stop);
    MediaInput(const MediaInput&) = delete;
    ~MediaInput();

    /// The best track of that kind, or null. Only packets of tracks that were chosen are read.
    const AVStream* Choose(Track kind);
    /// Seconds; infinite where nobody knows.
    double Duration() const;
    /// The second at which its time stamps begin.
    double StartTime() const;

    /// Null at the end.
    MediaPtr<AVPacket> Read();
    /// To the last place at or before it where decoding can begin.
    void Seek(double seconds);

    /// Real seconds for which a server may stay silent.
    static inline std::atomic<double> patience = 20;

private:
    /// Once this one has run, a failure to open ends in the destructor too.
    explicit MediaInput(std::stop_token stop) : stop(std::move(stop)) {}
    std::string Locate();
    void TakeHeaders();
    AVIOContext* Connect(const std::string& address);
    int OpenPart(AVIOContext** part, const std::string& address, AVDictionary** options);
    int OpenAny(AVIOContext** part, std::string address, AVDictionary** options);
    int OpenFromWeb(AVIOContext** part, const std::string& address, AVDictionary** options);
    bool LiesInFolder(const std::string& address) const;
    bool EndedEarly() const;
    bool GivesUp();
    void BeginWaiting();
    int Check(int answer) const;

    MediaSource source;
    std::stop_token stop;
    /// Empty for a web address.
    Path folder;
    std::string headerLines, login;
    std::chrono::steady_clock::time_point lastHeard;
    /// Since when a playlist has named no part that could be opened.
    std::optional<std::chrono::steady_clock::time_point> partsMissing;
    /// How much had come through the connection of the source itself by `lastHeard`.
    int64_t bytesHeard = 0;
    bool stalled = false;
    /// Opened before it is known what the source is.
    int partsToBegin = 0;
    MediaPtr<AVIOContext> connection;
    std::optional<KeptDownload> download;
    MediaPtr<AVFormatContext> format;
};

} // namespace lumora
