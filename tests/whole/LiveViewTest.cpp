#include "engine/base/Texts.h"
#include "engine/graphics/Image.h"
#include "engine/net/UdpSocket.h"
#include "support/Ears.h"
#include "support/OwnNetwork.h"
#include "whole/Program.h"

#include <gtest/gtest.h>

#include <complex>
#include <numbers>

namespace lumora {

namespace {

/// A headset in one tour and a guide's station in another. Each has its own screen.
class LiveViewTest : public testing::Test {
protected:
    void SetUp() override {
        if (!network.own) GTEST_SKIP() << "this machine lets nobody have a network of his own";
        headset.OpenScreen(640, 360);
        station.OpenScreen(1280, 720);
        for (Program* program : {&headset, &station}) program->networking = true;
    }
    void Start(Program& program, const char* mode, const char* size, const std::string& tour,
               std::vector<std::string> more = {}) {
        std::vector<std::string> words = {"--size",   size,
                                          "--set",    std::string("viewerMode=") + mode,
                                          "--set",    "skipSplashInEditor",
                                          "--set",    "AppSettings.allowVelaStreaming=true",
                                          "--set",    "AppSessionSettings.broadcastAddress=127.255.255.255",
                                          "--report", "report.jsonl"};
        words.insert(words.end(), more.begin(), more.end());
        words.push_back(tour);
        program.Start(words);
        ASSERT_TRUE(program.WaitFor("node"));
    }
    void StartBoth(const std::string& codec, const std::string& tour) {
        Start(headset, "Player", "640x360", tour, {"--set", "AppStreamSettings.codec=" + codec});
        Start(station, "Server", "1280x720", Tour("last-light"));
    }
    static std::string Tour(const char* name) { return (Folders::Assets() / "tours" / name).string(); }
    /// Watches the first headset of the list.
    void Watch() {
        ASSERT_TRUE(StationLogs("New headset discovered") && station.Press({80, 128}) && station.Press({130, 264}));
        ASSERT_TRUE(StationLogs("the live view is revealed"));
    }
    bool HasLogged(const std::string& text, size_t times = 1) const {
        auto log = ReadFile(station.folder / "data/lumora/VelaLog-receiver.log").value_or("");
        return Split(log, text).size() > times;
    }
    bool StationLogs(const std::string& text, size_t times = 1) {
        return station.WaitUntil([&] { return HasLogged(text, times); });
    }
    /// Whether the station shows the headset's colours at places that no panel covers.
    bool ShowsTheSame() {
        return station.WaitUntil([&] {
            for (auto [x, y] : {std::pair(300, 40), {420, 80}, {560, 100}, {250, 250}, {420, 300}, {600, 240}})
                if (glm::distance(glm::vec3(headset.Pixel(x, y)), glm::vec3(station.Pixel(2 * x, 2 * y))) > 40)
                    return false;
            return true;
        });
    }

    OwnNetwork network;
    Program headset, station;
};

/// The last second of the sound that SDL has written; empty if there is less.
std::string LastSecond(const Path& file) {
    constexpr size_t second = SoundFeed::sampleRate * 2 * sizeof(float);
    std::string all = ReadFile(file).value_or("");
    return all.size() > second ? all.substr((all.size() - second) / 8 * 8) : "";
}

/// The loudness of a pitch in the sound that SDL has written.
double Loudness(const std::string& bytes, int pitch) {
    std::complex<double> sum;
    size_t frames = bytes.size() / (2 * sizeof(float));
    auto* samples = reinterpret_cast<const float*>(bytes.data());
    for (size_t i = 0; i < frames; i++)
        sum += std::polar(1.0, 2 * std::numbers::pi * pitch * i / SoundFeed::sampleRate) * double(samples[2 * i]);
    return frames ? 2 * std::abs(sum) / double(frames) : 0;
}

} // namespace

class LiveViewCodecTest : public LiveViewTest, public testing::WithParamInterface<const char*> {};
INSTANTIATE_TEST_SUITE_P(Codecs, LiveViewCodecTest, testing::Values("VP8", "VP9", "AV1", "JPEG"),
                         [](auto& codec) { return codec.param; });

TEST_P(LiveViewCodecTest, TheStationShowsWhatTheHeadsetDraws) {
    StartBoth(GetParam(), Tour("lighthouse-point"));
    Watch();
    EXPECT_TRUE(ShowsTheSame());
    headset.Act("mousemove 500 200 mousedown 1 mousemove 200 200 mouseup 1");
    EXPECT_TRUE(ShowsTheSame()) << "it goes on";
}

TEST_F(LiveViewTest, AnotherSizeAndSoundAreAgreedWhileItRuns) {
    constexpr int pitch = 440;
    // The sound of the sea at the lighthouse is replaced by a tone.
    std::filesystem::copy(Tour("lighthouse-point"), headset.folder / "tour", std::filesystem::copy_options::recursive);
    WriteFile(headset.folder / "tour/media/sea.ogg", Tones({pitch}, 2));
    Path heard = station.folder / "heard";
    WriteFile(station.folder / "listening",
              fmt::format("#!/bin/sh\nSDL_AUDIODRIVER=disk SDL_DISKAUDIOFILE={} exec '{}' \"$@\"\n", heard.string(),
                          station.program.string()));
    std::filesystem::permissions(station.folder / "listening", std::filesystem::perms::owner_all);
    station.program = station.folder / "listening";
    StartBoth("VP8", (headset.folder / "tour").string());
    Watch();
    ASSERT_TRUE(ShowsTheSame());

    constexpr glm::ivec2 settings{340, 56}, small{926, 171}, finestSound{1077, 445}, ok{1197, 603};
    constexpr glm::ivec3 chosen{255, 203, 71};
    ASSERT_TRUE(station.Press(settings) && station.Press(small));
    ASSERT_TRUE(station.Click(finestSound) && station.Shows(finestSound - glm::ivec2(77, 0), chosen));
    ASSERT_TRUE(station.Press(ok));
    ASSERT_TRUE(StationLogs("Server confirmed encoder settings: Resolution: 640x360, FPS: 15"));
    EXPECT_TRUE(ShowsTheSame());
    EXPECT_TRUE(station.WaitUntil([&] { return Loudness(LastSecond(heard), pitch) > 0.02; }));
    station.Act("key ctrl+1");
    EXPECT_TRUE(StationLogs("Connection closed")) << "the view of a visitor takes its place";
}

/// The other direction: the headset shows and plays what an edition lets the guide's station send.
TEST_F(LiveViewTest, AGuideSendsAPictureHisVoiceAndACloudOfPoints) {
    constexpr int pitch = 440;
    std::string second, voice;
    for (int i = 0; i < SoundFeed::sampleRate; i++) {
        auto sample = float(0.5 * std::sin(2 * std::numbers::pi * pitch * i / SoundFeed::sampleRate));
        second.append(reinterpret_cast<const char*>(&sample), sizeof sample);
    }
    for (int i = 0; i < 300; i++) voice += second;
    WriteFile(station.folder / "voice", voice);
    Image red(64, 32);
    for (size_t i = 0; i < red.pixels.size(); i++) red.pixels[i] = i % 4 == 0 || i % 4 == 3 ? 255 : 0;
    WriteFile(station.folder / "red.png", EncodePng(red));
    Path heard = headset.folder / "heard";
    station.environment = {"SDL_AUDIODRIVER=disk", "SDL_DISKAUDIOFILEIN=" + (station.folder / "voice").string()};
    headset.environment = {"SDL_AUDIODRIVER=disk", "SDL_DISKAUDIOFILE=" + heard.string()};
    station.AddEdition("guide", Replace(R"({"basedOn": "lumora", "Placement": {"objects": [
        {"at": "Picture", "TextureEncoder": {"picture": "FOLDER/red.png", "label": 1002, "resolution": [320, 160]}},
        {"at": "Voice", "MicEncoder": {"label": 2002}},
        {"at": "Cloud", "VelaPCStreamEncoder": {}}]}})",
                                        "FOLDER", station.folder.Get().string()));
    headset.AddEdition("visitor", R"({"basedOn": "lumora", "Placement": {"objects": [
        {"at": "Board", "position": [0, 0, 3], "StreamScreen": {"viewLabel": 1002, "soundLabel": 2002}},
        {"at": "Points", "VelaPCStreamDecoder": {"mainColor": [0, 1, 0, 1]}}]}})");
    Start(headset, "Player", "640x360", Tour("lighthouse-point"), {"--edition", "visitor"});
    Start(station, "Server", "1280x720", Tour("last-light"), {"--edition", "guide"});
    Watch();

    EXPECT_TRUE(headset.WaitUntil(
        [&] { return glm::distance(glm::vec3(headset.Pixel(360, 215)), glm::vec3(255, 0, 0)) < 30; }));
    EXPECT_TRUE(headset.WaitUntil([&] {
        int points = 0;
        for (int x = 400; x < 640; x++) {
            glm::ivec3 colour = headset.Pixel(x, 60);
            points += colour.g > 60 && colour.r < 20 && colour.b < 20;
        }
        return points > 20;
    }));
    EXPECT_TRUE(headset.WaitUntil([&] { return Loudness(LastSecond(heard), pitch) > 0.02; }));
    network.Switch(false);
    EXPECT_TRUE(headset.WaitUntil([&] {
        return glm::distance(glm::vec3(headset.Pixel(360, 215)), glm::vec3(255, 0, 0)) > 100;
    })) << "the last picture goes with the link";
}

TEST_F(LiveViewTest, StrangersGetNothingAndABrokenLinkComesBack) {
    Start(headset, "Player", "640x360", Tour("lighthouse-point"));
    {
        UdpSocket stranger;
        ASSERT_TRUE(stranger.Open(3334));
        int heard = 0;
        auto start = std::chrono::steady_clock::now();
        for (int i = 0; i < 20; i++) {
            stranger.Send(std::string(1, 93), "127.0.0.1", 3333);
            // Strangers may only notice that there is a headset: one byte every five seconds.
            if (auto answer = stranger.Receive(0.1); answer && answer->address == "127.0.0.1") heard++;
        }
        EXPECT_LE(heard, 1 + (std::chrono::steady_clock::now() - start) / std::chrono::seconds(5));
    }
    Start(station, "Server", "1280x720", Tour("last-light"));
    Watch();
    ASSERT_TRUE(ShowsTheSame());
    network.Switch(false);
    ASSERT_TRUE(StationLogs("Connection lost"));
    network.Switch(true);
    ASSERT_TRUE(StationLogs("Connection established", 2));
    EXPECT_TRUE(ShowsTheSame());
    station.Act("key Escape");
    EXPECT_TRUE(StationLogs("Connection closed"));
}

} // namespace lumora
