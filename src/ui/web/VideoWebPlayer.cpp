#include "ui/web/VideoWebPlayer.h"

#include "engine/base/Json.h"
#include "engine/base/Texts.h"
#include "foundation/storage/Addresses.h"
#include "foundation/values/TextValues.h"

#include <nlohmann/json.hpp>

namespace lumora {

VideoWebPlayer::Hosts VideoWebPlayer::hosts;

namespace {

std::optional<std::string_view> TextAfter(std::string_view text, std::string_view mark) {
    size_t at = text.find(mark);
    return at == text.npos ? std::nullopt : std::optional(text.substr(at + mark.size()));
}

std::string TextUpTo(std::string_view text, const char* ends) {
    return std::string(text.substr(0, text.find_first_of(ends)));
}

} // namespace

std::optional<VideoService> VideoWebPlayer::DetectVideoType(std::string_view url) {
    if (!url.starts_with("https://")) return {};
    std::string host = "." + LowerAscii(GetMainAddress(url));
    if (host.ends_with(".youtu.be") || host.ends_with(".youtube.com")) return VideoService::YouTube;
    // Vimeo's player host also serves plain files.
    if (host.ends_with(".vimeo.com") && GetFileType(url) != "mp4" && GetFileType(url) != "m3u8")
        return VideoService::Vimeo;
    return {};
}

std::string VideoWebPlayer::ExtractVideoId(std::string_view url, VideoService service) {
    if (service == VideoService::YouTube) {
        if (auto rest = TextAfter(url, "v=")) return std::string(*rest);
        if (auto rest = TextAfter(url, "youtu.be/")) return Replace(std::string(*rest), "?", "&");
        for (const char* folder : {"/embed/", "/shorts/", "/live/"})
            if (auto rest = TextAfter(url, folder)) return TextUpTo(*rest, "?");
    } else {
        std::string key = GetUrlParameter(url, "h");
        if (auto rest = TextAfter(url, "/video/")) return TextUpTo(*rest, "?") + (key.empty() ? "" : "/" + key);
        if (auto rest = TextAfter(url, "vimeo.com/"))
            return TextUpTo(TextAfter(*rest, "videos/").value_or(*rest), "?#");
    }
    return std::string(url);
}

std::string VideoWebPlayer::BuildEmbedUrl(std::string_view input, VideoService service, Options options) {
    if (service == VideoService::Vimeo) {
        int start = int(ConvertToSeconds(TextAfter(input, "#").value_or("")));
        auto parts = Split(TextUpTo(input, "#"), "/");
        std::string key = parts.size() == 2 ? "h=" + EscapeUrl(parts[1]) + "&" : "";
        return fmt::format("{}{}?{}autoplay={:d}&loop={:d}&muted={:d}&rel=0{}", hosts.vimeoEmbed, EscapeUrl(parts[0]),
                           key, options.autoplay, options.loop, options.muted,
                           start > 0 ? fmt::format("#t={}s", start) : "");
    }
    std::string id = EscapeUrl(TextUpTo(input, "&"));
    int start = int(ConvertToSeconds(GetUrlParameter(input, "t")));
    // The service repeats only lists, so a film is given as a list of one.
    return fmt::format("{}{}?{}autoplay={:d}&controls={:d}&loop={:d}{}&enablejsapi=1&origin={}&rel=0",
                       hosts.youTubeEmbed, id, start > 0 ? fmt::format("start={}&", start) : "", options.autoplay,
                       options.controls, options.loop, options.loop ? "&playlist=" + id : "", hosts.origin);
}

std::string VideoWebPlayer::BuildPlayerPage(const std::string& embedUrl, VideoService service) {
    Json film{{"address", embedUrl}, {"api", service == VideoService::YouTube ? hosts.youTubeApi : ""}};
    return Replace(ReadFile(Folders::Assets() / "web" / "film.html").value_or("FILM"), "FILM",
                   Replace(WriteJson(film), "<", "\\u003c"));
}

void VideoWebPlayer::ExecuteCommand(WebPage& page, std::string_view command, double value) {
    page.Run(fmt::format("if(typeof videoCommand==='function')videoCommand('{}',{})", command, WriteNumber(value)));
}

std::optional<VideoWebPlayer::WebPlayerMessage> VideoWebPlayer::ParseMessage(std::string_view json) {
    auto read = ParseJson(json);
    if (!read || !read->is_object()) return {};
    WebPlayerMessage message;
    Fill(*read, "type", message.type);
    Fill(*read, "currentTime", message.currentTime);
    Fill(*read, "duration", message.duration);
    return message;
}

} // namespace lumora
