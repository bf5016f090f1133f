/*
 * Plays the station against a headset whose components run in a test world, with real UDP sockets
 * on the local machine. The tests send a greeting or an answer, step the world until the headset
 * has dealt with it, and then look at the gate, the connection count or the datagrams that come
 * back. A station gets in by the address that the user typed, by an answer in the search that fits
 * the project, or by the user's list of stations. The single byte 93 is a greeting, 94 sends the
 * other side away, and settings travel as JSON behind four bytes.
 */
#include "engine/base/ByteWriter.h"
#include "engine/net/UdpSocket.h"
#include "foundation/edition/Customization.h"
#include "foundation/language/LanguageTools.h"
#include "foundation/ports/AppInfo.h"
#include "foundation/preferences/Preferences.h"
#include "session/SessionWorld.h"
#include "session/StartNetwork.h"
#include "session/joining/CustomNetworkManager.h"
#include "session/joining/ProjectCode.h"
#include "streaming/liveview/HeadsetEncoderControl.h"
#include "streaming/liveview/VelaNetworkStarter.h"
#include "streaming/streams/AudioEncoder.h"
#include "streaming/streams/GameViewEncoder.h"
#include "streaming/transport/VelaNetworkManager.h"
#include "support/OtherDevice.h"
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
        // The probe ends with this block and leaves its port free for the server.
        manager.serverSettings.serverListenPort = probe.Port();
    }
    // Not the station's port, so what arrives at `station` shows that the port named in its
    // request is used.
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
        // Repeated in each step, because a greeting sent before the server listens is lost.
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
        // Takes one datagram in each step and drops those without `part`, so the order of these
        // calls matters.
        return world.StepUntil([&] {
            auto got = station.Receive(0);
            return got && got->data.find(part) != got->data.npos;
        });
    };
    EXPECT_TRUE(hears("encoderSettingsConfirmed"));

    // The station says nothing more, so the headset ends the connection by itself.
    ASSERT_TRUE(world.StepUntil([&] { return manager.serverSettings.connectionCount == 0; }));
    EXPECT_FALSE(encoder.Enabled() || sound.Enabled());
    // What was sent before the gap must not pass for an answer after it.
    while (station.Receive(0)) {
    }
    ASSERT_TRUE(world.StepUntil(greets));
    // No second request was sent: the headset still knows the port, and the sound that the request
    // asked for is on again.
    EXPECT_TRUE(hears(std::string(1, 93)));
    EXPECT_TRUE(encoder.Enabled() && sound.Enabled());

    // A part of its picture was lost on the way.
    std::string chunk = ChunkWriter(ChunkLayout::Video()).Write("picture", std::string{0, 21, 0})[0];
    encoder.onDataByteReadyEvent(chunk);
    // This takes the first copy out of the socket, so the next one found has to be the repetition.
    ASSERT_TRUE(hears(chunk));
    say(std::string("\0\1\0\0", 4) + SentChunks::Request({{0, 0, 7}}));
    EXPECT_TRUE(hears(chunk));
}

TEST(Headset, ShowsItselfToTheStationThatItsUserHasTyped) {
    TestWorld world;
    Preferences::Init();
    LanguageTools::Init();
    Object& object = Object::Create("LiveStream");
    auto& manager = object.Add<VelaNetworkManager>();
    preferences.runVelaServer.SetForThisRun(false);
    object.Add<VelaNetworkStarter>(manager, nullptr);
    object.Add<CustomNetworkManager>();
    object.Add<CustomNetworkDiscovery>();
    auto& network = object.Add<StartNetwork>();
    // Another class was found before.
    preferences.automaticServerUrl.SetForThisRun("kcp://127.0.0.3:7777");
    preferences.manualServerUrl.SetForThisRun("127.0.0.2:7777");
    network.ConnectToServer("127.0.0.2:7777");
    // The attempt alone admits nobody; that takes the connection, which is announced by hand
    // below.
    EXPECT_FALSE(manager.gate.Admits("127.0.0.2"));
    StartNetwork::onConnected();
    EXPECT_TRUE(world.StepUntil([&] { return manager.gate.Admits("127.0.0.2"); }));
    // The url from the search is still stored, but it is not the one that was connected to.
    EXPECT_FALSE(manager.gate.Admits("127.0.0.3"));
}

TEST_F(SessionWorld, WhoLeavesAVisitIsSeenByNobodyUntilJoiningAgain) {
    UdpSocket probe, station;
    ASSERT_TRUE(probe.Open() && station.Open());
    int port = probe.Port();
    probe.Close();
    preferences.velaServerPort.SetForThisRun(port);
    Object& object = Object::Create("LiveStream");
    auto& manager = object.Add<VelaNetworkManager>();
    manager.clientSettings.clientListenPort = station.Port();
    object.Add<VelaNetworkStarter>(manager, nullptr);
    // Given once. Leaving the session ends its effect; after that the station gets in by the
    // user's list or when the headset joins again.
    manager.gate.Admit("127.0.0.1");
    const std::string greeting(1, 93), sentAway(1, 94);
    auto isWatched = [&] { return manager.serverSettings.connectionCount == 1; };
    auto watches = [&] {
        return world.StepUntil([&] { return station.Send(greeting, "127.0.0.1", port) && isWatched(); });
    };
    ASSERT_TRUE(watches());
    EXPECT_EQ(AppInfo::streamServerPort, port);

    Control().LeaveSession();
    EXPECT_TRUE(world.StepUntil([&] {
        auto got = station.Receive(0);
        return got && got->data == sentAway;
    }));
    EXPECT_TRUE(world.StepUntil([&] { return !isWatched(); }));
    EXPECT_EQ(AppInfo::streamServerPort, 0);
    // Named in the list, the station may watch without a session, and the connection ends once the
    // list is empty.
    preferences.velaStations.SetForThisRun("127.0.0.1, 192.168.7.20");
    EXPECT_TRUE(watches()) << "the user's own choice";
    preferences.velaStations.SetForThisRun("");
    EXPECT_TRUE(world.StepUntil([&] { return !isWatched(); }));
    Control().JoinSession();
    EXPECT_TRUE(watches());
}

/// A headset that takes part in a session and searches for stations. The test answers as one.
struct SearchingHeadsetTest : testing::Test {
    TestWorld world;
    UdpSocket station;
    VelaNetworkManager* manager = nullptr;
    CustomNetworkManager* session = nullptr;

    SearchingHeadsetTest() {
        EXPECT_TRUE(station.Open());
        Preferences::Init();
        // The search is aimed at the test's own socket, by the port here and by the address below,
        // in place of a real broadcast.
        preferences.discoveryPort.SetForThisRun(station.Port());
        preferences.runVelaServer.SetForThisRun(false);
        Customization::Get().appSettings.projectCode = "School";
        Customization::Get().appSessionSettings.broadcastAddress = "127.0.0.1";
        Object& object = Object::Create("LiveStream");
        manager = &object.Add<VelaNetworkManager>();
        object.Add<VelaNetworkStarter>(*manager, nullptr);
        session = &object.Add<CustomNetworkManager>();
        EXPECT_TRUE(session->StartClient("127.0.0.1", station.Port()));
        object.Add<CustomNetworkDiscovery>().StartDiscovery();
    }
    /// Waits for the headset's next question, and gives its start, which the answer repeats, and its number.
    std::pair<std::string, std::string> NextQuestion() {
        std::optional<UdpSocket::Datagram> asked;
        // The session's client is pointed at the same socket, so datagrams of 100 bytes or less
        // are passed over.
        EXPECT_TRUE(world.StepUntil([&] { return (asked = station.Receive(0)) && asked->data.size() > 100; }));
        port = asked->port;
        ByteReader reader(asked->data);
        // The eight bytes of the start come before the request and have to be read past.
        reader.U64();
        return {asked->data.substr(0, 8), reader.Read<DiscoveryRequest>().projectCode.substr(0, 32)};
    }
    static std::string Answer(const std::string& start, const std::string& project) {
        ByteWriter response;
        response.Write(DiscoveryResponse{.uri = "kcp://127.0.0.1:7777", .projectCode = project});
        return start + response.Take();
    }
    // Where the headset asks from; known only after NextQuestion.
    int port = 0;
};

TEST_F(SearchingHeadsetTest, ShowsItselfToAnotherStationOfItsProjectDuringASession) {
    auto answer = [&](const char* project) {
        station.Send(Answer(NextQuestion().first, project), "127.0.0.1", port);
        world.Run(0.1);
        return manager->gate.Admits("127.0.0.1");
    };
    EXPECT_FALSE(answer("Other"));
    EXPECT_TRUE(answer("School"));
    // The search goes on while the session is running, and admitting a station does not end the
    // session.
    EXPECT_TRUE(session->NetworkActive());
}

TEST_F(SearchingHeadsetTest, RefusesAStationThatHasOnlyListened) {
    auto [start, number] = NextQuestion();
    // The proof covers the number of this question and the station's address, 127.0.0.1. The same
    // proof from another device therefore does not fit, and neither does the bare number, which
    // can be read from the question.
    std::string proof = ProjectCode::Prove(ProjectCode::Purpose::Found, number + "127.0.0.1");
    ASSERT_TRUE(SendAsOtherDevice(Answer(start, proof), port));
    ASSERT_TRUE(SendAsOtherDevice(Answer(start, number), port));
    world.Run(0.5);
    EXPECT_FALSE(manager->gate.Admits("127.0.0.2"));
    // Refused answers do not use up the question: the same start still lets the right station in.
    station.Send(Answer(start, proof), "127.0.0.1", port);
    EXPECT_TRUE(world.StepUntil([&] { return manager->gate.Admits("127.0.0.1"); }));
}

TEST(Headset, TellsOfItsViewOnceNoOtherPlayerHasItsPort) {
    TestWorld world;
    UdpSocket other;
    ASSERT_TRUE(other.Open());
    int port = other.Port();
    Preferences::Init();
    preferences.velaServerPort.SetForThisRun(port);
    Object& object = Object::Create("LiveStream");
    object.Add<VelaNetworkStarter>(object.Add<VelaNetworkManager>(), nullptr);
    // The other socket holds the port, so the starter has to try again by itself; until it
    // succeeds, the port is told as 0.
    ASSERT_TRUE(world.StepUntil([&] { return world.LogText().find("already in use") != std::string::npos; }));
    EXPECT_EQ(AppInfo::streamServerPort, 0);
    other.Close();
    EXPECT_TRUE(world.StepUntil([&] { return AppInfo::streamServerPort == port; }));
    world.Logged("already in use");
}
