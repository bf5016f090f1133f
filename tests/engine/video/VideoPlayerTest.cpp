#include "engine/base/Texts.h"
#include "engine/sound/MediaInput.h"
#include "engine/sound/MediaThread.h"
#include "support/Ears.h"
#include "support/Films.h"
#include "support/TestDisplay.h"
#include "support/WebServer.h"

namespace lumora {

namespace {

class VideoPlayerTest : public testing::Test {
protected:
    VideoPlayerTest() {
        player.onReady.Add(player, [this] { told += "ready "; });
        player.onFirstFrame.Add(player, [this] { told += "frame "; });
        player.onStarted.Add(player, [this] { told += "started "; });
        player.onPaused.Add(player, [this] { told += "paused "; });
        player.onFinished.Add(player, [this] { told += "finished "; });
        player.onError.Add(player, [this](auto& reason) { error = reason; });
    }
    ~VideoPlayerTest() override { MediaInput::patience = 20; }

    /// Waits for the first frame; false if the film fails.
    bool Opens(VideoPlayer::Source source, bool play = false) {
        error = {};
        player.Open(std::move(source), play);
        EXPECT_TRUE(StandUntil(world, [&] { return player.ShownTime() || error; }));
        return !error;
    }
    bool Opens(const std::string& address) { return Opens(VideoPlayer::Source{Address::OfProgram(address)}); }
    bool Opens(const Path& file, bool play = false) {
        return Opens(VideoPlayer::Source{Address::OfProgram("file://" + file.string())}, play);
    }
    void SeekTo(double seconds, bool exact = true) {
        player.Seek(seconds, exact);
        ASSERT_TRUE(StandUntil(world, [&] { return player.ShownTime().has_value(); })) << error.ForLog();
    }
    int SecondSeen() {
        Image frame = FrameOf(player);
        const uint8_t* pixel = frame.Pixel(32, 18);
        for (int second = 0; second < 4; second++)
            if (glm::distance(glm::vec3(pixel[0], pixel[1], pixel[2]), glm::vec3(filmSeconds[second])) < 12)
                return second;
        return -1;
    }
    /// The loudness of a pitch in the hundredth of a second that ends at this sample.
    double Strength(size_t end, double hertz) const {
        constexpr size_t length = 480;
        glm::dvec2 sum{0};
        for (size_t i = end - length; i < end; i++) {
            double angle = 2 * glm::pi<double>() * hertz * double(i) / SoundFeed::sampleRate;
            sum += double(heard[i]) * glm::dvec2(std::cos(angle), std::sin(angle));
        }
        return 2 * glm::length(sum) / length;
    }
    int SecondHeard() const {
        for (int second = 0; second < 4 && heard.size() >= 480; second++)
            if (Strength(heard.size(), 400 + 200 * second) > 0.25) return second;
        return -1;
    }
    /// Plays until both the picture and the sound have reached this second of the film. Returns how many seconds the
    /// picture was ahead.
    double LeadOfPictureAt(int second) {
        std::optional<double> seen, sounded;
        for (int step = 0; step < 600 && !(seen && sounded); step++) {
            Watch(world, player, 1.0 / 60);
            StandUntil(world, [&] { return IsUpToDate(player); });
            if (!seen && SecondSeen() == second) seen = Time::Now();
            if (!sounded && SecondHeard() == second) sounded = Time::Now();
        }
        return seen && sounded ? *sounded - *seen : 1000;
    }
    Path Write(const std::string& name, const std::string& content) {
        WriteFile(world.folder / name, content);
        return world.folder / name;
    }
    static std::string Bytes(std::string_view name) { return *ReadFile(TestFilm(name)); }
    static std::string Playlist(const std::string& part) {
        return "#EXTM3U\n#EXT-X-TARGETDURATION:4\n#EXTINF:4,\n" + part + "\n#EXT-X-ENDLIST\n";
    }
    static std::string LivePlaylist(const std::string& parts) {
        return Replace(Playlist(parts), "#EXT-X-ENDLIST\n", "");
    }

    TestDisplay display;
    TestWorld world;
    VideoPlayer& player = Object::Create("Film").Add<VideoPlayer>();
    std::string told;
    Failure error;
    /// The left channel.
    std::vector<float> heard;
    Subscription tap = SoundMixer::onMixed.Add([this](std::span<const float> mix) {
        for (size_t i = 0; i < mix.size(); i += 2) heard.push_back(mix[i]);
    });
};

} // namespace

TEST_F(VideoPlayerTest, WaitsOnItsFirstFramePlaysPausesEndsAndStartsAnew) {
    Write("part.ts", Bytes("seconds.ts"));
    for (Path file : {TestFilm("seconds.mp4"), TestFilm("seconds.webm"), TestFilm("seconds.ts"), TestFilm("silent.mp4"),
                      Write("list.m3u8", Playlist("part.ts"))}) {
        SCOPED_TRACE(file);
        bool sounds = file.stem() != "silent";
        told.clear();
        ASSERT_TRUE(Opens(file)) << error.ForLog();
        Watch(world, player, 0.5);
        EXPECT_EQ(told, "ready frame ");
        EXPECT_NEAR(player.Duration(), 4, 0.1);
        EXPECT_EQ(SecondSeen(), 0);
        EXPECT_EQ(SecondHeard(), -1);

        SeekTo(100);
        player.Play();
        Watch(world, player, 1.5);
        EXPECT_EQ(SecondSeen(), 1);
        EXPECT_EQ(SecondHeard(), sounds ? 1 : -1);
        player.Pause();
        Watch(world, player, 1);
        EXPECT_NEAR(player.CurrentTime(), 1.5, 0.06);
        EXPECT_EQ(SecondHeard(), -1);

        player.Play();
        Watch(world, player, 3);
        EXPECT_EQ(told, "ready frame started paused started finished ");
        EXPECT_EQ(SecondSeen(), 3);
        player.Play();
        Watch(world, player, 0.5);
        EXPECT_EQ(SecondSeen(), 0);
        EXPECT_EQ(SecondHeard(), sounds ? 0 : -1);
    }
}

TEST_F(VideoPlayerTest, SeeksToTheFrameOrQuicklyToAKeyFrame) {
    ASSERT_TRUE(Opens(TestFilm("seconds.mp4")));
    for (auto [time, second] : {std::pair{1.0, 1}, {0.99, 0}, {3.01, 3}, {2.99, 2}, {100, 3}, {-5, 0}}) {
        SeekTo(time);
        EXPECT_EQ(SecondSeen(), second) << time;
    }
    SeekTo(3.5, false);
    EXPECT_EQ(SecondSeen(), 2);
    EXPECT_NEAR(player.CurrentTime(), 2, 0.001);

    player.Play();
    Watch(world, player, 0.3);
    EXPECT_EQ(SecondHeard(), 2);
    player.Stop();
    Watch(world, player, 0.3);
    EXPECT_EQ(SecondSeen(), 0);
    EXPECT_FALSE(player.IsPlaying());
}

TEST_F(VideoPlayerTest, PictureAndSoundStayTogetherForAMinuteOfLapsWithoutAGapAndAfterASeek) {
    player.SetLoop(true);
    ASSERT_TRUE(Opens(TestFilm("seconds.mp4"), true));
    Watch(world, player, 60.5);
    EXPECT_NEAR(player.CurrentTime(), 0.5, 0.04);
    EXPECT_NEAR(LeadOfPictureAt(1), 0, 0.04);
    size_t silence = 0, longest = 0;
    for (size_t i = SoundFeed::sampleRate; i < heard.size(); i++)
        longest = std::max(longest, silence = std::abs(heard[i]) < 0.05f ? silence + 1 : 0);
    EXPECT_LT(longest, SoundFeed::sampleRate / 1000);

    SeekTo(2.6);
    EXPECT_NEAR(LeadOfPictureAt(3), 0, 0.04);
    // The player has already read the start of the next loop.
    player.SetLoop(false);
    Watch(world, player, 1.2);
    EXPECT_TRUE(told.ends_with("finished ")) << told;
    EXPECT_EQ(SecondSeen(), 3);
}

TEST_F(VideoPlayerTest, StandsStillAtRateZeroAndWhileHiddenButGoesOnMuted) {
    ASSERT_TRUE(Opens(TestFilm("seconds.mp4"), true));
    Watch(world, player, 0.5);
    player.SetRate(0);
    Watch(world, player, 1);
    player.SetRate(1);
    player.GetObject().SetActive(false);
    world.Run(1);
    EXPECT_EQ(SecondHeard(), -1);
    player.GetObject().SetActive(true);
    player.Sound().SetMuted(MuteReason::Menu, true);
    Watch(world, player, 1);
    EXPECT_EQ(SecondSeen(), 1);
    EXPECT_EQ(SecondHeard(), -1);
    player.Sound().SetMuted(MuteReason::Menu, false);
    EXPECT_NEAR(LeadOfPictureAt(2), 0, 0.04);
}

TEST_F(VideoPlayerTest, AnAmbisonicTrackIsHeardFromWhereItWasRecorded) {
    Object& head = Object::Create("Head");
    head.tag = "MainCamera";
    head.Add<Camera>();
    glm::dvec2 power{0};
    Subscription ears = SoundMixer::onMixed.Add([&](std::span<const float> mix) {
        for (size_t i = 0; i < mix.size(); i++) power[i % 2] += mix[i] * mix[i];
    });
    player.soundLayout = SoundFeed::Layout::AmbiX;
    ASSERT_TRUE(Opens(TestFilm("from-the-left.mkv"), true));
    Watch(world, player, 0.4, 5);
    EXPECT_GT(power.x, 2 * power.y);

    head.SetRotation(Euler(0, 180, 0));
    Watch(world, player, 0.1, 5);
    power = {};
    Watch(world, player, 0.3, 5);
    EXPECT_GT(power.y, 2 * power.x);

    // A narration in two more channels is in both ears, as loud as it was recorded.
    ASSERT_TRUE(Opens(TestFilm("narrated.mkv"), true));
    Watch(world, player, 0.1, 5);
    power = {};
    Watch(world, player, 0.5, 5);
    constexpr double recorded = 0.3 * 0.3 / 2 * 0.5 * SoundFeed::sampleRate;
    for (int ear : {0, 1}) EXPECT_NEAR(power[ear] / recorded, 1, 0.3);
}

TEST_F(VideoPlayerTest, FramesStandUprightWithTheirPackedOpacity) {
    ASSERT_TRUE(Opens(TestFilm("corners.mp4")));
    EXPECT_TRUE(Shows(FrameOf(player), {8, 24}, {255, 0, 0}));
    EXPECT_TRUE(Shows(FrameOf(player), {56, 8}, {128, 128, 128}));

    ASSERT_TRUE(Opens(TestFilm("corners-on-their-side.mp4")));
    ASSERT_EQ(player.FrameSize(), glm::ivec2(32, 64));
    EXPECT_TRUE(Shows(FrameOf(player), {24, 56}, {255, 0, 0}));
    EXPECT_TRUE(Shows(FrameOf(player), {8, 56}, {0, 0, 255}));

    player.alphaPacking = VideoPlayer::AlphaPacking::TopBottom;
    ASSERT_TRUE(Opens(TestFilm("corners.mp4")));
    ASSERT_EQ(player.FrameSize(), glm::ivec2(64, 16));
    EXPECT_TRUE(Shows(FrameOf(player), {56, 8}, {0, 128, 0}));
    EXPECT_NEAR(FrameOf(player).Pixel(56, 8)[3], 128, 4);
}

TEST_F(VideoPlayerTest, OneStillPictureLastsAsLongAsItsSound) {
    ASSERT_TRUE(Opens(TestFilm("still.mp4"), true));
    EXPECT_EQ(SecondSeen(), 2);
    ASSERT_TRUE(world.StepUntil([&] { return told.ends_with("finished "); }, 1000));
    EXPECT_NEAR(player.CurrentTime(), 60, 0.2);
}

TEST_F(VideoPlayerTest, AFilmWithoutAPictureIsHeardWhereThatIsWanted) {
    Path file = Write("tones.mp4", Tones({400, 600}, 1));
    EXPECT_FALSE(Opens(file));
    EXPECT_EQ(error.kind, Failure::Kind::Damaged);
    player.soundAlone = true;
    ASSERT_TRUE(Opens(file, true)) << error.ForLog();
    EXPECT_FALSE(player.HasPicture());
    auto listen = [&](double seconds) {
        ASSERT_TRUE(StandUntil(world, [&] { return HasReadAhead(player); }));
        world.Run(seconds);
    };
    listen(0.5);
    EXPECT_EQ(SecondHeard(), 0);
    SeekTo(1.2);
    listen(0.3);
    EXPECT_EQ(SecondHeard(), 1);
    EXPECT_NEAR(player.CurrentTime(), 1.5, 0.06);
    listen(1);
    EXPECT_TRUE(told.ends_with("finished ")) << told;
    player.SetLoop(true);
    player.Play();
    listen(2.5);
    EXPECT_EQ(SecondHeard(), 0);
}

TEST_F(VideoPlayerTest, SaysWhyAFileCannotBePlayed) {
    std::string film = Bytes("silent.mp4"), longPage = "<html>" + std::string(300000, 'x'), sizeless = film;
    // Neither the film's index nor its encoder's parameters tell the size of the picture.
    std::fill_n(&sizeless[sizeless.find("avc1", sizeless.find("stsd")) + 28], 4, '\0');
    std::fill_n(&sizeless[sizeless.find("avcC") + 12], 8, '\0');
    using enum Failure::Kind;
    const std::pair<Path, Failure::Kind> cases[] = {
        {world.folder / "none.mp4", Missing},
        {"/dev/zero", Missing},
        {Write("empty.mp4", ""), Damaged},
        {Write("without-index.mp4", film.substr(0, film.size() / 2)), Damaged},
        {Write("sizeless.mp4", sizeless), Damaged},
        {Write("unknown.mp4", Replace(Replace(film, "avc1", "zzzz"), "avcC", "zzzz")), UnknownKind},
        {Write("list.mp4", "ffconcat version 1.0\nfile film.mp4\n"), UnknownKind},
        {Write("page.mp4", "<html>Not found</html>"), UnknownKind},
        {Write("page.ogg", "<html>Not found</html>"), UnknownKind},
        {Write("long-page.mp4", longPage), UnknownKind},
        {Write("long-page.mp3", longPage), UnknownKind},
        {Write("long-page.flv", longPage), UnknownKind}};
    Write("film.mp4", film);
    for (auto& [file, reason] : cases) {
        EXPECT_FALSE(Opens(file)) << file;
        EXPECT_EQ(error.kind, reason) << file << ": " << error.ForLog();
        EXPECT_FALSE(player.IsOpen());
    }
    EXPECT_FALSE(Opens(std::string("concat:/etc/passwd")));
    EXPECT_EQ(error.kind, BadAddress);
}

TEST_F(VideoPlayerTest, AFilmWhoseConnectionBreaksOffIsNotCalledDamaged) {
    WebServer server;
    MediaInput::patience = 2;
    std::string film = Bytes("silent.mp4");
    for (bool whole : {false, true}) {
        server.Serve("/film.mp4", {.body = film, .cut = true, .stallsAfter = film.size() / 2, .whole = whole});
        EXPECT_FALSE(Opens({Address::OfProgram(server.Address("/film.mp4")), {}}));
        EXPECT_EQ(error.kind, Failure::Kind::BrokenOff) << whole << error.ForLog();
    }
}

TEST_F(VideoPlayerTest, AFilmGoesOnOnceItsServerIsBack) {
    WebServer server;
    const std::string film = Bytes("seconds.mp4");
    std::atomic<int> requests = 0;
    server.Handle([&](auto&) {
        bool fails = requests++ < 3;
        return WebServer::Answer{.body = film, .cut = fails, .stallsAfter = fails ? film.size() / 2 : 0};
    });
    ASSERT_TRUE(Opens({Address::OfProgram(server.Address("/film.mp4")), {}}, true)) << error.ForLog();
    ASSERT_TRUE(world.StepUntil([&] { return told.ends_with("finished ") || error; }, 3000)) << told;
    ASSERT_FALSE(error) << error.ForLog();
    EXPECT_EQ(SecondSeen(), 3);
}

TEST_F(VideoPlayerTest, KnowsASlowLineByTheNextSecondsOfTheFilm) {
    WebServer server;
    const std::string film = Bytes("seconds.mp4");
    server.Serve("/slow.mp4", {.body = film, .stallsAfter = film.size() / 2});
    ASSERT_TRUE(Opens({Address::OfProgram(server.Address("/slow.mp4")), {}}, true)) << error.ForLog();
    EXPECT_TRUE(player.HasSlowLine());
    server.Serve("/film.mp4", {.body = film});
    ASSERT_TRUE(Opens({Address::OfProgram(server.Address("/film.mp4")), {}}, true)) << error.ForLog();
    EXPECT_TRUE(world.StepUntil([&] { return !player.HasSlowLine(); }));
}

TEST_F(VideoPlayerTest, AFilmBeginsAnewOnceItsServerIsBack) {
    const std::string film = Bytes("seconds.mp4");
    auto server = std::make_unique<WebServer>();
    server->Serve("/film.mp4", {.body = film});
    const std::string address = server->Address("/film.mp4");
    player.SetLoop(true);
    ASSERT_TRUE(Opens({Address::OfProgram(address), {}}, true)) << error.ForLog();
    auto sees = [&](int second) { return world.StepUntil([&] { return error || SecondSeen() == second; }); };
    ASSERT_TRUE(sees(1));
    server.reset();
    ASSERT_TRUE(sees(3));
    world.Run(3);
    server = std::make_unique<WebServer>(WebServer::Plain, std::stoi(address.substr(address.rfind(':') + 1)));
    server->Serve("/film.mp4", {.body = film});
    for (int second : {0, 2, 0, 2}) EXPECT_TRUE(sees(second));
    EXPECT_FALSE(error) << error.ForLog();
}

TEST_F(VideoPlayerTest, AFilmThatIsCutShortPlaysAsFarAsItGoes) {
    std::string film = Bytes("seconds.mp4");
    ASSERT_TRUE(Opens(Write("short.mp4", film.substr(0, film.size() * 2 / 3)), true)) << error.ForLog();
    Watch(world, player, 1.5);
    EXPECT_EQ(SecondSeen(), 1);
    ASSERT_TRUE(world.StepUntil([&] { return bool(error); }));
    EXPECT_EQ(error.kind, Failure::Kind::Damaged);
}

TEST_F(VideoPlayerTest, PlaysFromServersAndTellsItsPasswordToItsOwnAlone) {
    WebServer server, other;
    server.ServeFolder(TestFilm(""));
    other.ServeFolder(TestFilm(""));
    server.Redirect("/moved.mp4", other.Address("/silent.mp4"));
    server.Serve("/list.m3u8", {Playlist(other.Address("/seconds.ts"))});
    for (const char* path : {"/silent.mp4", "/moved.mp4", "/list.m3u8"}) {
        ASSERT_TRUE(
            Opens({Address::OfProgram(server.Address(path)), {{"Authorization", "Basic YTpiQGM="}, {"X-Who", "us"}}}))
            << path << error.ForLog();
        EXPECT_EQ(SecondSeen(), 0) << path;
    }
    for (auto& request : server.Requests())
        EXPECT_EQ(request.Header("Authorization") + request.Header("X-Who"), "Basic YTpiQGM=us");
    ASSERT_FALSE(other.Requests().empty());
    for (auto& request : other.Requests()) EXPECT_EQ(request.Header("Authorization"), "");
}

TEST_F(VideoPlayerTest, SeeksInAFilmWithItsIndexLastFromAServerThatSendsNoParts) {
    std::string film = Bytes("silent.mp4"), filling(0x80000, '\0');
    filling.replace(1, 7, "\x08\0\0free", 7);
    WebServer server;
    server.Serve("/film.mp4", {.body = film.insert(film.find("moov") - 4, filling), .whole = true});
    ASSERT_TRUE(Opens(server.Address("/film.mp4"))) << error.ForLog();
    SeekTo(3.5);
    EXPECT_EQ(SecondSeen(), 3);
    SeekTo(1.5);
    EXPECT_EQ(SecondSeen(), 1);
    EXPECT_EQ(server.Requests().size(), 1);
}

TEST_F(VideoPlayerTest, PlaylistsStayWhereTheyBelongAndCertificatesAreChecked) {
    WebServer server, untrusted(WebServer::SelfSigned);
    untrusted.ServeFolder(TestFilm(""));
    Path outside = Write("outside.ts", Bytes("seconds.ts"));
    Write("tour/inside.ts", Bytes("seconds.ts"));
    std::filesystem::create_symlink(outside, world.folder / "tour/link.ts");
    EXPECT_TRUE(Opens(Write("tour/list.m3u8", Playlist("inside.ts")))) << error.ForLog();
    for (std::string part : {std::string("../outside.ts"), std::string("link.ts"), "file:" + outside.string()})
        EXPECT_FALSE(Opens(Write("tour/list.m3u8", Playlist(part)))) << part;
    EXPECT_FALSE(Opens(Write("tour/list.m3u8", "#EXTM3U\n#EXT-X-STREAM-INF:BANDWIDTH=1\nlist.m3u8\n"))) << "itself";

    for (std::string part :
         {"file:" + outside.string(), "file://" + outside.string(), untrusted.Address("/seconds.ts")}) {
        server.Serve("/list.m3u8", {Playlist(part)});
        EXPECT_FALSE(Opens(server.Address("/list.m3u8"))) << part;
    }
    server.Redirect("/moved.mp4", untrusted.Address("/seconds.mp4"));
    for (std::string address : {untrusted.Address("/seconds.mp4"), server.Address("/moved.mp4")})
        EXPECT_FALSE(Opens(address)) << address;
    EXPECT_TRUE(untrusted.Requests().empty());
}

TEST_F(VideoPlayerTest, AServerThatStallsIsGivenUpAndClosingDoesNotWaitForIt) {
    WebServer server;
    server.Hang("/film.mp4");
    MediaInput::patience = 1000;
    player.Open({Address::OfProgram(server.Address("/film.mp4"))}, true);
    ASSERT_TRUE(StandUntil(world, [&] { return !server.Requests().empty(); }));
    player.Close();
    EXPECT_TRUE(MediaThread::WaitForAll(60));

    MediaInput::patience = 0.2;
    EXPECT_FALSE(Opens(server.Address("/film.mp4")));
    EXPECT_EQ(error.kind, Failure::Kind::ServerSilent);
}

TEST_F(VideoPlayerTest, ALiveStreamPlaysOnWhateverTimeIsSought) {
    Write("part.ts", Bytes("seconds.ts"));
    player.Open({Address::OfProgram("file://" + Write("list.m3u8", LivePlaylist("part.ts")).string())}, true);
    player.Seek(100);
    ASSERT_TRUE(StandUntil(world, [&] { return player.ShownTime() || error; }));
    for (double time : {3.5, 0.0}) {
        Watch(world, player, 0.7);
        player.Seek(time);
    }
    Watch(world, player, 0.1);
    EXPECT_FALSE(error) << error.ForLog();
    EXPECT_EQ(SecondSeen(), 1);
}

TEST_F(VideoPlayerTest, AfterABroadcastTheNextOneCanBePlayed) {
    Write("part.ts", Bytes("seconds.ts"));
    auto broadcast = [&](const char* end) {
        return Write("list.m3u8", Replace(LivePlaylist("part.ts"), "DURATION:4", "DURATION:1") + end);
    };
    ASSERT_TRUE(Opens(broadcast(""), true)) << error.ForLog();
    broadcast("#EXT-X-ENDLIST\n");
    ASSERT_TRUE(world.StepUntil([&] { return told.ends_with("finished ") || error; }, 1000)) << told;
    EXPECT_EQ(SecondSeen(), 3);

    broadcast("");
    told.clear();
    player.Play();
    ASSERT_TRUE(StandUntil(world, [&] { return player.ShownTime() || error; }));
    Watch(world, player, 1.5);
    EXPECT_EQ(told, "ready frame started ");
    EXPECT_EQ(SecondSeen(), 1);
    EXPECT_EQ(SecondHeard(), 1);
}

TEST_F(VideoPlayerTest, ALivePlaylistWhosePartsCannotBeReadIsGivenUp) {
    Write("part.ts", Bytes("seconds.ts"));
    EXPECT_TRUE(Opens(Write("list.m3u8", LivePlaylist("none.ts\n#EXTINF:4,\npart.ts")))) << error.ForLog();
    EXPECT_FALSE(Opens(Write("list.m3u8", LivePlaylist("none.ts"))));
    EXPECT_EQ(error.kind, Failure::Kind::Missing);

    WebServer server;
    server.Serve("/list.m3u8", {Replace(LivePlaylist("none.ts"), "DURATION:4", "DURATION:1")});
    MediaInput::patience = 3;
    EXPECT_FALSE(Opens(server.Address("/list.m3u8")));
    EXPECT_EQ(error.kind, Failure::Kind::ServerSilent);
}

TEST_F(VideoPlayerTest, LeavesNothingBehind) {
    auto held = [this] {
        player.Close();
        EXPECT_TRUE(MediaThread::WaitForAll(60));
        return std::pair(std::distance(std::filesystem::directory_iterator("/proc/self/fd"), {}),
                         Texture::TotalBytes());
    };
    auto play = [this](int films) {
        for (int i = 0; i < films; i++) {
            ASSERT_TRUE(Opens(TestFilm("seconds.mp4"), true));
            ASSERT_EQ(SecondSeen(), 0);
        }
    };
    play(5);
    auto before = held();
    play(95);
    EXPECT_EQ(held(), before);
}

} // namespace lumora
