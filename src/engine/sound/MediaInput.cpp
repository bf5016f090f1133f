#include "engine/sound/MediaInput.h"

#include "engine/base/Texts.h"
#include "engine/base/Workers.h"
#include "engine/net/Http.h"
#include "engine/net/NetworkProxy.h"
#include "engine/net/TourGate.h"

extern "C" {
#include <libavcodec/avcodec.h>
#include <libavformat/avformat.h>
#include <libavutil/avstring.h>
#include <libavutil/base64.h>
#include <libavutil/opt.h>
#include <libswresample/swresample.h>
}

#include <condition_variable>
#include <mutex>
#include <unistd.h>

namespace lumora {

void FreeMedia::operator()(AVCodecContext* codec) const { avcodec_free_context(&codec); }
void FreeMedia::operator()(AVFormatContext* format) const { avformat_close_input(&format); }
void FreeMedia::operator()(AVIOContext* connection) const { avio_close(connection); }
void FreeMedia::operator()(AVFrame* frame) const { av_frame_free(&frame); }
void FreeMedia::operator()(AVPacket* packet) const { av_packet_free(&packet); }
void FreeMedia::operator()(SwrContext* resampler) const { swr_free(&resampler); }

int CheckMedia(int answer) {
    if (answer >= 0) return answer;
    char words[AV_ERROR_MAX_STRING_SIZE];
    std::string detail = av_make_error_string(words, sizeof words, answer);
    using enum Failure::Kind;
    switch (answer) {
    case AVERROR_INVALIDDATA:
    case AVERROR_EOF: throw Failed(Damaged, detail);
    case AVERROR(EINVAL):
    case AVERROR_DECODER_NOT_FOUND:
    case AVERROR_DEMUXER_NOT_FOUND: throw Failed(UnknownKind, detail);
    case AVERROR_HTTP_BAD_REQUEST: throw Failed({Refused, {}, 400});
    case AVERROR_HTTP_UNAUTHORIZED: throw Failed({Refused, {}, 401});
    case AVERROR_HTTP_FORBIDDEN: throw Failed({Refused, {}, 403});
    case AVERROR_HTTP_NOT_FOUND: throw Failed({Refused, {}, 404});
    // FFmpeg doesn't tell which one.
    case AVERROR_HTTP_OTHER_4XX: throw Failed(Refused);
    case AVERROR(ECONNREFUSED):
    case AVERROR(EHOSTUNREACH):
    case AVERROR(ENETUNREACH): throw Failed(ServerUnreachable, detail);
    case AVERROR(ETIMEDOUT): throw Failed(ServerSilent, detail);
    case AVERROR_HTTP_SERVER_ERROR:
    case AVERROR(ECONNRESET):
    case AVERROR(EPIPE): throw Failed(BrokenOff, detail);
    default: throw Failed(Failure::OfSystem(AVUNERROR(answer)));
    }
}

namespace {

/// FFmpeg knows hundreds more containers, some of which open further files on their own.
constexpr const char* knownContainers = "mov,matroska,ogg,mp3,wav,aac,flac,aiff,ac3,eac3,avi,flv,mpeg,mpegts,hls";
constexpr const char* webProtocols = "http,https,tcp,tls,httpproxy,crypto";
constexpr const char* localProtocols = "file,crypto";

/// While a medium plays, its server may be away for some seconds: FFmpeg tries again at once, then after 1, 3, 7 and 15
/// seconds, until `patience` ends. One that does not even begin is given up sooner.
constexpr const char* reconnectOption = "reconnect_delay_max";
constexpr int longestRetry = 15;

bool IsOnTheWeb(std::string_view address) { return address.starts_with("http://") || address.starts_with("https://"); }

/// "https://host:port"
std::string ServerOf(std::string_view address) {
    std::string plain = WithoutCredentials(address);
    return LowerAscii(plain.substr(0, plain.find_first_of("/?#", plain.find("://") + 3)));
}

/// "user:password" of a basic authorization, as it stands in an address.
std::string LoginOf(const std::string& authorization) {
    std::string login(authorization.size(), '\0');
    int size = av_base64_decode(reinterpret_cast<uint8_t*>(login.data()), authorization.c_str(), int(login.size()));
    login.resize(std::max(size, 0));
    size_t colon = login.find(':');
    if (colon == login.npos) return {};
    return EscapeUrl(login.substr(0, colon)) + ":" + EscapeUrl(login.substr(colon + 1));
}

/// FFmpeg has one number for most of what keeps a server's file away. A request of our own knows the reason, as for
/// pictures and documents; none when the file can be had after all.
Failure WhyNotSent(const MediaSource& source, const std::stop_token& stop) {
    struct Answer {
        std::mutex mutex;
        std::condition_variable_any came;
        std::optional<Failure> reason;
        Pending<HttpResponse> request;
    };
    auto answer = std::make_shared<Answer>();
    PostToMain([answer, source] {
        HttpRequest firstByte{
            .address = source.address, .headers = source.headers, .timeout = MediaInput::patience, .largestBody = 1};
        firstByte.headers.emplace_back("Range", "bytes=0-0");
        answer->request = Http::Send(std::move(firstByte));
        answer->request.Then([waiting = std::weak_ptr(answer)](const HttpResponse& response) {
            auto answer = waiting.lock();
            if (!answer) return;
            std::lock_guard lock(answer->mutex);
            // A server that sends no parts begins with the whole file, and one that refuses it may say much about that.
            answer->reason = response.error != Failure::Kind::TooLarge ? response.error
                             : response.status >= 400 ? Failure{Failure::Kind::Refused, {}, int(response.status)}
                                                      : Failure();
            answer->came.notify_all();
        });
    });
    std::unique_lock lock(answer->mutex);
    answer->came.wait(lock, stop, [&] { return answer->reason.has_value(); });
    return answer->reason.value_or(Failure());
}

/// Whether the file begins as one that we play, whatever its name says.
bool BeginsAsMedium(AVIOContext& file) {
    constexpr int enough = 64 << 10;
    std::string start(enough + AVPROBE_PADDING_SIZE, '\0');
    if (avio_seek(&file, 0, SEEK_SET) < 0) return true;
    auto* bytes = reinterpret_cast<uint8_t*>(start.data());
    int size = avio_read(&file, bytes, enough);
    // Behind a title picture, the sound itself may begin much later. And playlists are known only with their name.
    if (size <= 0 || start.starts_with("ID3") || start.starts_with("#EXTM3U")) return true;
    AVProbeData contents{"", bytes, size, nullptr};
    int score = 1; // Any bytes may be one frame of an MP3 file.
    const AVInputFormat* found = av_probe_input_format2(&contents, true, &score);
    return found && av_match_list(found->name, knownContainers, ',') > 0;
}

/// FFmpeg goes by a file's name, too: what it answers to a web page with the name of a film differs from one ending and
/// version to the next. Only the contents tell whether a file is damaged or no film at all.
int JudgeByContents(int answer, AVIOContext& file) {
    if (answer != AVERROR_INVALIDDATA && answer != AVERROR(EINVAL) && answer != AVERROR_EOF) return answer;
    // Half a file looks like a damaged one.
    if (file.error < 0 && file.error != AVERROR_EOF) return file.error;
    return BeginsAsMedium(file) ? AVERROR_INVALIDDATA : AVERROR_DEMUXER_NOT_FOUND;
}

/// FFmpeg opens many a file by its name alone, and finds nothing in it.
bool HasKnownTrack(const AVFormatContext& format) {
    return std::ranges::any_of(std::span(format.streams, format.nb_streams), [](const AVStream* track) {
        return track->codecpar->width > 0 || track->codecpar->sample_rate > 0;
    });
}

/// FFmpeg's log lines would show addresses with their secrets.
[[maybe_unused]] const bool libraryIsQuiet = (av_log_set_level(AV_LOG_QUIET), true);

} // namespace

MediaInput::MediaInput(MediaSource from, std::stop_token token) : MediaInput(std::move(token)) {
    source = std::move(from);
    reach = TourGate::LimitsBehind(source.address);
    std::string address = Locate();
    TakeHeaders();
    AVIOContext* bytes = Connect(address);
    AVFormatContext* opened = avformat_alloc_context();
    opened->pb = bytes;
    opened->opaque = this;
    // The list of places that FFmpeg keeps for seeking would grow with every minute that is played.
    opened->max_index_size = 32 << 10;
    opened->interrupt_callback = {[](void* self) { return int(static_cast<MediaInput*>(self)->GivesUp()); }, this};
    opened->io_open = [](AVFormatContext* context, AVIOContext** part, const char* name, int, AVDictionary** options) {
        AVDictionary* none = nullptr;
        int answer = static_cast<MediaInput*>(context->opaque)->OpenPart(part, name, options ? options : &none);
        av_dict_free(&none);
        return answer;
    };
    opened->format_whitelist = av_strdup(knownContainers);
    opened->protocol_whitelist = av_strdup(folder.empty() ? webProtocols : localProtocols);
    // A connection that is kept for several files would be used without a call of OpenPart, which checks the addresses.
    AVDictionary* options = nullptr;
    av_dict_set(&options, "http_persistent", "0", 0);
    BeginWaiting();
    int answer = avformat_open_input(&opened, address.c_str(), nullptr, &options);
    av_dict_free(&options);
    // FFmpeg calls a playlist damaged when none of its parts can be opened.
    if (answer < 0 && partsMissing)
        Check(folder.empty() ? lastPartsAnswer : AVERROR(ENOENT));
    else
        Check(stalled ? answer : JudgeByContents(answer, *bytes));
    format.reset(opened);
    Check(JudgeByContents(avformat_find_stream_info(opened, nullptr), *bytes));
    if (int64_t place = avio_tell(bytes); !HasKnownTrack(*opened)) {
        if (!BeginsAsMedium(*bytes)) throw Failed(Failure::Kind::UnknownKind);
        avio_seek(bytes, place, SEEK_SET);
    }
    for (unsigned i = 0; i < format->nb_streams; i++) format->streams[i]->discard = AVDISCARD_ALL;
    if (folder.empty()) OutlastOutages();
}

/// Without these options, a film that begins anew while its server is away would stand still for whole rounds.
void MediaInput::OutlastOutages() {
    AVIOContext* own = connection.get();
    av_opt_set_int(own, reconnectOption, longestRetry, AV_OPT_SEARCH_CHILDREN);
    av_opt_set_int(own, "reconnect_on_network_error", 1, AV_OPT_SEARCH_CHILDREN);
    av_opt_set(own, "reconnect_on_http_error", "5xx", AV_OPT_SEARCH_CHILDREN);
}

MediaInput::~MediaInput() {
    format.reset();
    download.reset();
    // A secure connection says goodbye when it closes, and asks GivesUp meanwhile, which looks at `connection`: it must
    // be null by then.
    connection.reset();
}

/// The source's address in the form that FFmpeg wants.
std::string MediaInput::Locate() {
    const Address& address = source.address;
    if (address.OnWeb()) {
        std::string text = address.Text();
        return text.replace(0, text.find(':'), LowerAscii(text.substr(0, text.find(':'))));
    }
    if (!address.OnDisk()) throw Failed(address ? Failure::Kind::BadAddress : Failure::Kind::OutsideFolder);

    std::error_code problem;
    Path file = address.File();
    auto about = std::filesystem::status(file, problem);
    if (problem) throw Failed(Failure::OfSystem(problem.value()));
    if (!is_regular_file(about)) throw Failed(Failure::Kind::Missing);
    if (access(file.c_str(), R_OK) != 0) throw Failed(Failure::OfSystem(errno));
    folder = std::filesystem::canonical(file.parent_path());
    return "file:" + (folder / file.filename()).string();
}

AVIOContext* MediaInput::Connect(const std::string& address) {
    AVIOContext* opened = nullptr;
    AVDictionary* options = nullptr;
    int answer = OpenPart(&opened, address, &options);
    av_dict_free(&options);
    if (answer < 0 && folder.empty() && !stalled)
        if (Failure reason = WhyNotSent(source, stop)) throw Failed(reason);
    Check(answer);
    connection.reset(opened);

    constexpr int64_t mostBytesKept = int64_t(4) << 30;
    int64_t size = opened->seekable ? 0 : avio_size(opened);
    // A playlist is read straight from its connection, which tells FFmpeg the address behind all redirects.
    if (size <= 0 || size > mostBytesKept || ContainsIgnoringCase(address, ".m3u8")) return opened;
    return download.emplace(*opened).Reader();
}

void MediaInput::TakeHeaders() {
    for (const auto& [name, value] : source.headers) {
        // Sent as a header, the login would follow a redirect to any server. As a part of the address it does not.
        if (EqualsIgnoringCase(name, "Authorization") && value.starts_with("Basic "))
            login = LoginOf(value.substr(6));
        else if ((name + value).find_first_of("\r\n") == std::string::npos)
            headerLines += name + ": " + value + "\r\n";
    }
}

/// Opens the source itself, and then every file that a playlist names. Notes since when none could be opened: FFmpeg
/// reads a live playlist again and again, in the hope of new parts.
int MediaInput::OpenPart(AVIOContext** part, const std::string& address, AVDictionary** options) {
    int answer = OpenAny(part, address, options);
    if (answer < 0) lastPartsAnswer = answer;
    if (answer < 0 && !partsMissing)
        partsMissing = std::chrono::steady_clock::now();
    else if (answer >= 0 && !ContainsIgnoringCase(address, ".m3u8"))
        partsMissing.reset();
    return answer;
}

int MediaInput::OpenAny(AVIOContext** part, std::string address, AVDictionary** options) {
    // The most parts that are opened before the film begins: a playlist that names itself would go on for ever, and
    // take more memory each time.
    constexpr int mostPartsToBegin = 300;
    if (!format && ++partsToBegin > mostPartsToBegin) return AVERROR_INVALIDDATA;
    BeginWaiting();
    bool enciphered = address.starts_with("crypto+") || address.starts_with("crypto:");
    std::string prefix = address.substr(0, enciphered ? 7 : 0), plain = address.substr(prefix.size());
    av_dict_set(options, "protocol_whitelist", folder.empty() ? webProtocols : localProtocols, 0);
    if (!folder.empty()) {
        if (connection && !LiesInFolder(plain)) return AVERROR(EACCES);
        return avio_open2(part, address.c_str(), AVIO_FLAG_READ, nullptr, options);
    }
    // FFmpeg follows redirects by itself, also to other machines. So when only this machine may be reached, nothing is
    // opened this way.
    if (!IsOnTheWeb(plain) || Http::KeptToThisMachine()) return AVERROR(EACCES);
    if (!login.empty() && ServerOf(plain) == ServerOf(source.address.Text())) {
        plain = WithoutCredentials(plain);
        plain.insert(plain.find("://") + 3, login + "@");
        av_dict_set(options, "auth_type", "basic", 0);
    }
    return OpenFromWeb(part, prefix + plain, options);
}

/// The gate also knows more kinds of proxies than FFmpeg, and which servers are asked without one.
bool MediaInput::GoesThroughGate() const { return folder.empty() && (reach.Limited() || NetworkProxy::Exists()); }

int MediaInput::OpenFromWeb(AVIOContext** part, const std::string& address, AVDictionary** options) {
    av_dict_set(options, "tls_verify", "1", 0);
    if (GoesThroughGate()) {
        std::string gate = TourGate::AddressFor(reach);
        if (gate.empty()) return AVERROR(EACCES);
        av_dict_set(options, "http_proxy", gate.c_str(), 0);
    }
    if (!headerLines.empty()) av_dict_set(options, "headers", headerLines.c_str(), 0);
    // Servers close the connection of a film that is paused.
    av_dict_set(options, "reconnect", "1", 0);
    av_dict_set_int(options, reconnectOption, format ? longestRetry : 1, 0);
    AVIOInterruptCB interrupt{[](void* self) { return int(static_cast<MediaInput*>(self)->GivesUp()); }, this};
    return avio_open2(part, address.c_str(), AVIO_FLAG_READ, &interrupt, options);
}

bool MediaInput::LiesInFolder(const std::string& address) const {
    if (!address.starts_with("file:/")) return false;
    std::error_code problem;
    Path file = std::filesystem::canonical(address.substr(5), problem);
    return !problem && std::filesystem::is_regular_file(file, problem) &&
           std::mismatch(folder.begin(), folder.end(), file.begin(), file.end()).first == folder.end();
}

void MediaInput::BeginWaiting() { lastHeard = std::chrono::steady_clock::now(); }

bool MediaInput::GivesUp() {
    // Files on this machine get less patience than servers: a file is there or it is not.
    constexpr double patienceWithFiles = 2;
    if (stop.stop_requested()) return true;
    auto now = std::chrono::steady_clock::now();
    auto since = [now](auto start) { return std::chrono::duration<double>(now - start).count(); };
    stalled = stalled || (partsMissing && since(*partsMissing) > (folder.empty() ? +patience : patienceWithFiles));
    if (!folder.empty()) return stalled;
    if (connection && std::exchange(bytesHeard, connection->bytes_read) != connection->bytes_read) BeginWaiting();
    stalled = stalled || since(lastHeard) > patience;
    return stalled;
}

int MediaInput::Check(int answer) const {
    bool begun = connection && connection->bytes_read > 0 && !partsMissing;
    if (stalled && folder.empty()) throw Failed(begun ? Failure::Kind::BrokenOff : Failure::Kind::ServerSilent);
    if (stalled) throw Failed(Failure::Kind::Missing, "its parts can't be read");
    // The end of a file is no failure: here, a connection has ended before its answer.
    if (folder.empty() && (answer == AVERROR(EIO) || answer == AVERROR_EOF)) throw Failed(Failure::Kind::BrokenOff);
    return CheckMedia(answer);
}

const AVStream* MediaInput::Choose(Track kind) {
    AVMediaType type = kind == Track::Sound ? AVMEDIA_TYPE_AUDIO : AVMEDIA_TYPE_VIDEO;
    int index = av_find_best_stream(format.get(), type, -1, -1, nullptr, 0);
    if (index < 0) return nullptr;
    format->streams[index]->discard = AVDISCARD_DEFAULT;
    return format->streams[index];
}

double MediaInput::Duration() const {
    return format->duration > 0 ? double(format->duration) / AV_TIME_BASE : std::numeric_limits<double>::infinity();
}

double MediaInput::StartTime() const {
    return format->start_time == AV_NOPTS_VALUE ? 0 : double(format->start_time) / AV_TIME_BASE;
}

MediaPtr<AVPacket> MediaInput::Read() {
    MediaPtr<AVPacket> packet(av_packet_alloc());
    while (true) {
        BeginWaiting();
        partsMissing.reset();
        int answer = av_read_frame(format.get(), packet.get());
        if (stalled || stop.stop_requested()) Check(AVERROR_EXIT);
        if (answer == AVERROR_EOF || (answer < 0 && format->pb && avio_feof(format->pb))) break;
        Check(answer);
        if (format->streams[packet->stream_index]->discard != AVDISCARD_ALL) return packet;
        av_packet_unref(packet.get());
    }
    bool brokeOff = format->pb && format->pb->error < 0 && format->pb->error != AVERROR_EOF;
    if (brokeOff || IsCutShort())
        throw Failed(brokeOff && folder.empty() ? Failure::Kind::BrokenOff : Failure::Kind::Damaged, "it is cut short");
    return nullptr;
}

/// Whether the whole file is shorter than its own index promises.
bool MediaInput::IsCutShort() const {
    int64_t size = format->pb ? avio_size(format->pb) : 0;
    for (unsigned i = 0; i < format->nb_streams && size > 0; i++) {
        AVStream* track = format->streams[i];
        const AVIndexEntry* last = avformat_index_get_entry(track, avformat_index_get_entries_count(track) - 1);
        if (last && last->pos > size) return true;
    }
    return false;
}

bool MediaInput::IsLive() const { return format->ctx_flags & AVFMTCTX_UNSEEKABLE; }

void MediaInput::Seek(double seconds) {
    BeginWaiting();
    partsMissing.reset();
    // Broadcast streams have no list of key frames, but there is always one within this many seconds.
    double leadIn = std::string_view(format->iformat->name).starts_with("mpeg") ? 5 : 0;
    auto stamp = int64_t((std::clamp(seconds, 0.0, 1e9) - leadIn + StartTime()) * AV_TIME_BASE);
    int answer = avformat_seek_file(format.get(), -1, INT64_MIN, stamp, stamp, 0);
    // When there is no key frame before the wanted time, the next one after it is taken.
    if (answer < 0) answer = avformat_seek_file(format.get(), -1, INT64_MIN, stamp, INT64_MAX, 0);
    Check(answer);
}

} // namespace lumora
