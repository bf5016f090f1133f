#include "engine/net/UdpSocket.h"
#include "foundation/preferences/Preferences.h"
#include "session/StartNetwork.h"
#include "streaming/liveview/AudioEncoder.h"
#include "streaming/liveview/GameViewEncoder.h"
#include "streaming/liveview/HeadsetEncoderControl.h"
#include "streaming/liveview/VelaNetworkStarter.h"
#include "streaming/transport/VelaNetworkManager.h"
#include "support/TestDisplay.h"
#include "support/TestWorld.h"

#include <gtest/gtest.h>

using namespace lumora;

TEST(Headset, AnswersAStationWhereItListensAlsoAfterAGap) {
    TestDisplay display{320, 240};
    TestWorld world;
    UdpSocket usual, station;
    ASSERT_TRUE(usual.Open() && station.Open());
    Object& object = Object::Create("LiveStream");
    auto& manager = object.Add<VelaNetworkManager>();
    {
        UdpSocket probe;
        ASSERT_TRUE(probe.Open());
        manager.serverSettings.serverListenPort = probe.Port();
    }
    manager.clientSettings.clientListenPort = usual.Port();
    manager.gate.SetOpen(true);
    auto& encoder = object.Add<GameViewEncoder>();
    auto& sound = object.Add<AudioEncoder>();
    object.Add<HeadsetEncoderControl>(manager, encoder, sound);
    manager.InitAsServer();
    auto say = [&](const std::string& datagram) {
        EXPECT_TRUE(station.Send(datagram, "127.0.0.1", manager.serverSettings.serverListenPort));
    };
    auto greets = [&] {
        say(std::string(1, 93));
        return manager.serverSettings.connectionCount == 1;
    };
    ASSERT_TRUE(world.StepUntil(greets));
    EXPECT_TRUE(encoder.Enabled());
    EncoderSettingsData request = EncoderSettingsData::Low().AsSettingsRequest();
    request.clientListenPort = station.Port();
    request.clientIP = "127.0.0.1";
    request.audioSampleRate = 24000;
    say(std::string("\1\1\0\0", 4) + request.ToJson());
    auto hears = [&](std::string_view part) {
        return world.StepUntil([&] {
            auto got = station.Receive(0);
            return got && got->data.find(part) != got->data.npos;
        });
    };
    EXPECT_TRUE(hears("encoderSettingsConfirmed"));

    ASSERT_TRUE(world.StepUntil([&] { return manager.serverSettings.connectionCount == 0; }));
    EXPECT_FALSE(encoder.Enabled() || sound.Enabled());
    while (station.Receive(0)) {
    }
    ASSERT_TRUE(world.StepUntil(greets));
    EXPECT_TRUE(hears(std::string(1, 93)));
    EXPECT_TRUE(encoder.Enabled() && sound.Enabled());
}

TEST(Headset, ShowsItselfToTheStationThatItsUserHasTyped) {
    TestWorld world;
    Preferences::Init();
    Object& object = Object::Create("LiveStream");
    auto& manager = object.Add<VelaNetworkManager>();
    Preferences::SetString("global", "bRunVelaServer", "0");
    object.Add<VelaNetworkStarter>(manager, nullptr);
    Preferences::SetString("global", "sManualServerUrl", "192.168.7.20:7777");
    EXPECT_FALSE(manager.gate.Admits("192.168.7.20"));
    StartNetwork::onConnected();
    EXPECT_TRUE(world.StepUntil([&] { return manager.gate.Admits("192.168.7.20"); }));
    EXPECT_FALSE(manager.gate.Admits("192.168.7.21"));
}
