#pragma once

#include "engine/web/WebPage.h"

#include <optional>
#include <string>
#include <string_view>

namespace lumora {

enum class VideoService { YouTube, Vimeo };

/// Plays films of YouTube and Vimeo in a page of our own, which holds the service's player in a frame.
class VideoWebPlayer {
public:
    /// Tests put replacements here. Ids are appended to the first two; `origin` is that of our page.
    struct Hosts {
        std::string youTubeEmbed = "https://www.youtube.com/embed/", vimeoEmbed = "https://player.vimeo.com/video/";
        std::string youTubeApi = "https://www.youtube.com/iframe_api", origin = "https://film.lumora.invalid";
    };
    static Hosts hosts;

    /// Only for secure addresses.
    static std::optional<VideoService> DetectVideoType(std::string_view url);
    /// The film's id with its additions, such as a start time: "ID&t=30", "123#t=1m"; or with the key of an unlisted
    /// film: "123/KEY". Any other text is returned as it is.
    static std::string ExtractVideoId(std::string_view url, VideoService service);

    struct Options {
        bool autoplay = false, controls = false, loop = false, muted = false;
    };
    static std::string BuildEmbedUrl(std::string_view input, VideoService service, Options options);
    /// The HTML of our page, whose address is `hosts.origin`.
    static std::string BuildPlayerPage(const std::string& embedUrl, VideoService service);

    /// Commands are "play", "pause", "mute", "unmute"; "seek" and "seekrelative" with seconds; "volume" from 0 to 1.
    /// The page keeps commands until its player is ready.
    static void ExecuteCommand(WebPage& page, std::string_view command, double value = 0);

    struct WebPlayerMessage {
        /// "ready", "timeupdate", "playing", "paused", "mediaended".
        std::string type;
        double currentTime = 0, duration = 0;
    };
    static std::optional<WebPlayerMessage> ParseMessage(std::string_view json);
};

} // namespace lumora
