#include "state/tour/TourState.h"
#include "support/WebServer.h"
#include "ui/InterfaceWorld.h"
#include "ui/web/WebViewHolder.h"

namespace lumora {

TEST(VideoWebPlayer, AddressesLeadToTheServicesPlayers) {
    const std::string tube = "https://www.youtube.com/embed/", vimeo = "https://player.vimeo.com/video/";
    const std::string options = "autoplay=1&controls=0&loop=0&enablejsapi=1&origin=https://film.lumora.invalid&rel=0";
    const std::pair<std::string, std::string> cases[] = {
        {"https://www.youtube.com/watch?v=ID&t=1m5s", tube + "ID?start=65&" + options},
        {"https://youtu.be/ID?t=30", tube + "ID?start=30&" + options},
        {tube + "I'D</script>?x", tube + "I%27D%3C%2Fscript%3E?" + options},
        {"https://vimeo.com/album/1/videos/123#t=1m", vimeo + "123?autoplay=1&loop=0&muted=0&rel=0"},
        {vimeo + "123#t=1m", vimeo + "123?autoplay=1&loop=0&muted=0&rel=0#t=60s"},
        {"https://vimeo.com/123/KEY?share=copy", vimeo + "123?h=KEY&autoplay=1&loop=0&muted=0&rel=0"},
        {vimeo + "123?badge=0&h=KEY", vimeo + "123?h=KEY&autoplay=1&loop=0&muted=0&rel=0"},
        {"https://youtube.com/shorts/ID?feature=share", tube + "ID?" + options},
        {"http://youtu.be/ID", ""},
        {"https://example.org/youtube.com/a.mp4", ""}};
    for (auto& [address, wanted] : cases) {
        auto service = VideoWebPlayer::DetectVideoType(address);
        auto id = service ? VideoWebPlayer::ExtractVideoId(address, *service) : "";
        EXPECT_EQ(service ? VideoWebPlayer::BuildEmbedUrl(id, *service, {.autoplay = true}) : "", wanted) << address;
    }
    EXPECT_NE(VideoWebPlayer::BuildEmbedUrl("ID", VideoService::YouTube, {.loop = true}).find("&playlist=ID"),
              std::string::npos);
}

namespace {

/// The machine's browser with imitations of both services. The film's length in seconds is its volume in percent.
struct HostedFilmTest : InterfaceWorld, testing::WithParamInterface<VideoService> {
    HostedFilmTest() {
        TourState::SetTour(Address::OfTour("file:///tour/pano.xml"));
        WebViewHolder::Build();
        // A page that the browser has not loaded from the network can only reach the page's own site on this machine.
        // So that site is the service's.
        VideoWebPlayer::hosts = {service.Address("/embed/"), service.Address("/video/"), service.Address("/api.js"),
                                 service.Address("")};
        service.Serve("/embed/7", {.body = "film", .type = "text/html"});
        service.Serve("/api.js", {R"(
            YT = {Player: function(frame, {events}) {
                let time = 0, volume = 100;
                const become = data => () => events.onStateChange({data});
                Object.assign(this, {playVideo: become(1), pauseVideo: become(2), setVolume: v => volume = v,
                                     seekTo: t => (time = t) > 99 && become(0)(),
                                     getCurrentTime: () => time, getDuration: () => volume});
                setTimeout(events.onReady, 500);
            }};
            onYouTubeIframeAPIReady();)"});
        service.Serve("/video/7", {.body = R"(<iframe srcdoc="<script>
                setInterval(() => top.postMessage({event: 'finish'}, '*'), 20)</script>"></iframe><script>
            let seconds = 0, duration = 100;
            const wanted = new Set(['ready']);
            const tell = (event, data) => wanted.has(event) && parent.postMessage(JSON.stringify({event, data}), '*');
            onmessage = message => {
                const {method, value} = JSON.parse(message.data);
                if (method == 'addEventListener') wanted.add(value);
                if (method == 'play' || method == 'pause') tell(method);
                if (method == 'setVolume') duration = value * 100;
                if (method == 'setCurrentTime' && (seconds = value) > 99) tell('finish');
                tell('playProgress', {seconds, duration});
            };
            setTimeout(tell, 500, 'ready');</script>)",
                                   .type = "text/html"});
    }
    ~HostedFilmTest() override { VideoWebPlayer::hosts = {}; }
    bool Until(const std::function<bool()>& condition) { return world.StepUntil(condition, 90); }

    WebServer service;
    /// While an answer is pending, the world's time does not run ahead of the browser's.
    std::pair<Pending<int>, Pending<int>::Giver> pace = Pending<int>::Create();
};

} // namespace

TEST_P(HostedFilmTest, ItTakesCommandsFromTheStartAndTellsHowItStands) {
    HostedFilm& film = WebViewHolder::The().ShowVideoEmbed(70, 2);
    int ends = 0;
    film.onMessage.Add(film, [&](auto& message) { ends += message.type == "mediaended"; });
    film.Load(VideoWebPlayer::BuildEmbedUrl("7", GetParam(), {}), GetParam());
    film.Command("volume", 0.5);
    film.Command("seek", 12);
    film.Command("play");
    ASSERT_TRUE(Until([&] { return film.isPlaying && film.currentTime == 12 && film.duration == 50; }));
    film.Command("seekrelative", -2);
    film.Command("pause");
    EXPECT_TRUE(Until([&] { return !film.isPlaying && film.currentTime == 10; }));
    EXPECT_EQ(ends, 0) << "what other frames post is not the player's word";
    film.Command("seek", 100);
    EXPECT_TRUE(Until([&] { return ends == 1; }));

    film.Load("http://127.0.0.1:2/7", GetParam());
    EXPECT_TRUE(Until([&] { return film.Get<PageFrame>()->GetState() == PageFrame::State::Failed; }));
    EXPECT_TRUE(world.Logged("127.0.0.1:2"));
    EXPECT_EQ(film.Get<PageFrame>()->Failure(),
              "This film could not be loaded. Its server can't be reached. Check the connection.");
}
INSTANTIATE_TEST_SUITE_P(, HostedFilmTest, testing::Values(VideoService::YouTube, VideoService::Vimeo),
                         [](auto& row) { return row.index ? "Vimeo" : "YouTube"; });

} // namespace lumora
