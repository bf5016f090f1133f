#include "engine/base/Files.h"
#include "engine/net/UdpSocket.h"
#include "whole/Program.h"

#include <fmt/format.h>
#include <gtest/gtest.h>

#include <complex>
#include <numbers>

namespace lumora {
namespace {

int FreePort() {
    UdpSocket socket;
    socket.Open();
    return socket.Port();
}

/// The ports of a session on this machine. No other test uses them.
struct Room {
    int sessionPort = FreePort(), discoveryPort = FreePort();
};

constexpr int pitch = 1234;

/// A device with a small screen. Its microphone gets a tone, and its sound is written to a file.
struct Device : Program {
    explicit Device(const Room& room) {
        networking = true;
        OpenScreen(640, 360);
        WriteFile(folder / "data/lumora/Lumora/vr-settings.xml",
                  fmt::format("<settings><startupoverrides><setting name='iServerPort' value='{}'/>"
                              "<setting name='iDiscoveryPort' value='{}'/></startupoverrides></settings>",
                              room.sessionPort, room.discoveryPort));
        std::vector<float> tone(48000 * 40);
        for (size_t i = 0; i < tone.size(); i++)
            tone[i] = 0.3f * float(std::sin(2 * std::numbers::pi * pitch * double(i) / 48000));
        WriteFile(folder / "sdlaudio-in.raw",
                  {reinterpret_cast<const char*>(tone.data()), tone.size() * sizeof(float)});
        environment = {"SDL_AUDIODRIVER=disk"};
    }
    void Join(std::vector<std::string> words) {
        words.insert(words.end(),
                     {"--size", "640x360", "--report", "report.jsonl", "--set", "skipSplashInEditor", "--set",
                      "AppSettings.projectCode=Room", "--set", "AppSettings.startWithSampleTour=false", "--set",
                      "AppSessionSettings.broadcastAddress=127.0.0.1"});
        std::filesystem::remove(folder / "report.jsonl"); // the report of an earlier run
        Start(words);
    }
    bool Comes(const std::string& node) { return WaitFor("node", {{"node", node}}); }

    /// Whether the tone is in the last second that the device has played.
    bool HearsTone() const {
        std::string sound = ReadFile(folder / "sdlaudio.raw").value_or("");
        constexpr size_t frames = 48000;
        size_t all = sound.size() / (2 * sizeof(float));
        if (all < frames) return false;
        std::complex<double> sum;
        for (size_t i = 0; i < frames; i++) {
            float sample = 0;
            std::memcpy(&sample, sound.data() + (all - frames + i) * 2 * sizeof sample, sizeof sample);
            sum += std::polar(1.0, 2 * std::numbers::pi * pitch * double(i) / frames) * double(sample);
        }
        return std::abs(sum) * 2 / frames > 0.05;
    }
};

TEST(Session, VisitorsFindTheirGuideFollowRepeatClicksSpeakAndComeBack) {
    constexpr glm::ivec2 followMe{87, 330}, lock{155, 330}, microphone{29, 330}, towerDoor{345, 196}, painting{214, 65},
        belowTheTower{228, 168}, gallery{236, 197}, besidePainting{237, 78};
    constexpr glm::ivec3 ink{16, 39, 46};
    Room room;
    Device guide(room), anna(room), ben(room), cem(room);
    std::vector<std::string> station{"--edition", "guide", (Folders::Assets() / "tours/lighthouse-point").string()};
    auto all = [&](auto condition) { return condition(anna) && condition(ben) && condition(cem); };
    auto allCome = [&](const std::string& node) { return all([&](Device& visitor) { return visitor.Comes(node); }); };
    auto choose = [&](glm::ivec2 place) { return guide.Act("key Escape") && guide.Press(place, {0, -9}); };

    guide.Join(station);
    for (Device* visitor : {&anna, &ben, &cem}) visitor->Join({});
    ASSERT_TRUE(guide.Comes("node1") && guide.Click(followMe)) << guide.Said();
    ASSERT_TRUE(allCome("node1")) << "they have found the guide";
    ASSERT_TRUE(guide.Click(towerDoor) && allCome("node2"));
    ASSERT_TRUE(choose(gallery) && allCome("node3"));

    EXPECT_FALSE(cem.HearsTone());
    ASSERT_TRUE(anna.Click(microphone));
    EXPECT_TRUE(cem.WaitUntil([&] { return cem.HearsTone(); }));
    EXPECT_FALSE(anna.HearsTone()) << "nobody hears himself";

    ASSERT_TRUE(choose(belowTheTower) && allCome("node2") && guide.Click(lock) && guide.Click(painting));
    EXPECT_TRUE(all([&](Device& visitor) {
        return visitor.WaitUntil([&] { return visitor.Pixel(besidePainting.x, besidePainting.y) == ink; });
    })) << "the picture is open everywhere";

    ben.Kill();
    ben.Join({});
    EXPECT_TRUE(ben.Comes("node2")) << "back in his place";

    guide.Kill();
    guide.Join(station);
    ASSERT_TRUE(guide.Comes("node1") && guide.Click(followMe));
    EXPECT_TRUE(allCome("node1")) << "they have found it again";
    for (Device* device : {&guide, &anna, &ben, &cem}) EXPECT_EQ(device->End(), 0) << device->Said();
}

} // namespace
} // namespace lumora
