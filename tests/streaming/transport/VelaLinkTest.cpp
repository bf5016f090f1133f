/*
 * Tests the connection between a headset, which is the server, and its stations, which are
 * clients, datagram by datagram. One end is a real VelaNetworkManager, whose callbacks are noted
 * as short strings; the other is a plain socket that sends and expects exact bytes. Connections
 * begin with greetings, which must be repeated to keep them open, and end by a farewell or by
 * silence. The tests of ReliableChannel pass the time as a number and need no network, and the one
 * of LinkSocket uses sockets without a manager.
 */
#include "engine/net/UdpSocket.h"
#include "streaming/transport/ReliableChannel.h"
#include "streaming/transport/VelaClientComponent.h"
#include "streaming/transport/VelaNetworkManager.h"
#include "streaming/transport/VelaServerComponent.h"
#include "support/OwnNetwork.h"
#include "support/TestWorld.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <map>

using namespace lumora;

namespace {

constexpr auto text = VelaPacketDataType::stringData;
// Each is a single byte, since the count comes first. A greeting opens a connection and keeps it
// alive, `leaving` tells a station that it is disconnected, and `ending` tells it that the headset
// closes.
const std::string greeting(1, 93), leaving(1, 94), ending(1, 95);

/// The other end of the connection, as a separate program would be: plain datagrams on this machine.
struct Peer {
    explicit Peer(int port = 0) { EXPECT_TRUE(socket.Open(port)); }
    std::vector<std::string> heard;
    UdpSocket socket;

    // Collects all that has arrived and takes out one match. Expecting the same datagram twice
    // therefore needs two arrivals, while the others stay in `heard` for later checks. A match
    // that came earlier also counts, so tests clear the list where that matters.
    bool Hears(TestWorld& world, const std::string& datagram) {
        return world.StepUntil([&] {
            while (auto got = socket.Receive(0)) heard.push_back(got->data);
            auto found = std::ranges::find(heard, datagram);
            if (found == heard.end()) return false;
            heard.erase(found);
            return true;
        });
    }
    void Say(const std::string& datagram, int port) { EXPECT_TRUE(socket.Send(datagram, "127.0.0.1", port)); }
};

// The probe closes on return, so that the caller can open the port itself.
int FreePort() {
    UdpSocket probe;
    EXPECT_TRUE(probe.Open());
    return probe.Port();
}

struct VelaLinkTest : testing::Test {
    VelaLinkTest() {
        manager.serverSettings.serverListenPort = FreePort();
        // The first characters tell the events apart: text is noted as it is, bytes with "#", and
        // a station that comes or goes with "+" or "-".
        manager.onReceivedStringDataEvent.Add(manager, [this](auto& message, auto&) { events.push_back(message); });
        manager.onReceivedByteDataEvent.Add(manager, [this](auto& data, auto&) { events.push_back("#" + data); });
        manager.onClientConnectedEvent.Add(manager, [this](auto& address) { events.push_back("+" + address); });
        manager.onClientDisconnectedEvent.Add(manager, [this](auto& address) { events.push_back("-" + address); });
        manager.onFoundServerEvent.Add(manager, [this](auto& address) { events.push_back("found " + address); });
        manager.onLostServerEvent.Add(manager, [this](auto& address) { events.push_back("lost " + address); });
    }
    // Searches all events since the last clear and removes none. To wait for an event that has
    // happened before, clear the list first.
    bool Tells(const std::string& event) {
        return world.StepUntil([&] { return std::ranges::find(events, event) != events.end(); });
    }
    int Port() const { return manager.serverSettings.serverListenPort; }

    // Must stay in front of `manager`, whose initialiser creates an object in this world.
    TestWorld world;
    VelaNetworkManager& manager = Object::Create("Link").Add<VelaNetworkManager>();
    std::vector<std::string> events;
};

} // namespace

TEST(ReliableChannel, SendsAgainUnderTheSameNumberUntilItIsAcknowledged) {
    ReliableChannel channel;
    // Bytes 2 and 3 hold the number, lower byte first, and 0 means that there is none. The length
    // is given because the zero bytes would otherwise end the string.
    std::vector<std::string> sent(3, std::string("\1\0\0\0text", 8));
    for (auto& datagram : sent) channel.Number(datagram, 0);
    EXPECT_EQ(sent[2], std::string("\1\0\3\0text", 8));
    EXPECT_TRUE(channel.TakeDue(0.1, 100).empty());
    // The third one is acknowledged, so the first two must have been lost.
    channel.Acknowledge(3);
    EXPECT_EQ(channel.TakeDue(0.1, 100), std::vector(sent.begin(), sent.begin() + 2));
    // This number was never sent. It must not make the waiting datagrams count as lost, so nothing
    // is due just afterwards.
    channel.Acknowledge(60000);
    EXPECT_TRUE(channel.TakeDue(0.2, 100).empty());
    channel.Acknowledge(1);
    // Number 1 is settled by now, and only number 2 is still repeated.
    EXPECT_EQ(channel.TakeDue(0.5, 100), std::vector{sent[1]});
    EXPECT_TRUE(channel.TakeDue(11, 100).empty()) << "the other end never answers";
    EXPECT_FALSE(channel.Waits());

    std::string datagram = sent[0];
    // Acknowledging each number at once leaves nothing waiting. After 64510 the count returns to 1
    // and not to 0, which would mean an unnumbered message.
    for (int i = 4; i <= 64510; i++) channel.Number(datagram, 0), channel.Acknowledge(uint16_t(i));
    channel.Number(datagram, 0);
    EXPECT_EQ(datagram, sent[0]) << "behind the highest number comes 1";

    EXPECT_TRUE(channel.Receive(sent[0], 0));
    EXPECT_FALSE(channel.Receive(sent[0], 0.3));
    // The number is again 1 but the text differs, so it is a new message: a sender that has
    // restarted counts from 1 again.
    EXPECT_TRUE(channel.Receive(std::string("\1\0\1\0after a restart", 19), 0.4));
}

TEST(ReliableChannel, DeliversEachMessageOnceThoughDatagramsAreLost) {
    ReliableChannel sender, receiver;
    std::map<std::string, int> delivered;
    uint32_t state = 1;
    // The upper 16 bits lie between 0 and 65535, and 65536 / 50 is 1310, so about one in fifty is
    // lost. The fixed start state makes the losses the same in each run.
    auto isLost = [&] { return (state = state * 1664525 + 1013904223) >> 16 < 65536 / 50; };
    int lost = 0;
    auto travel = [&](const std::string& datagram, double now) {
        if (isLost()) return void(lost++);
        if (receiver.Receive(datagram, now)) delivered[datagram.substr(4)]++;
        // Here the message has arrived but its acknowledgement is lost. The sender repeats it, and
        // the receiver must recognise the copy.
        if (isLost()) return void(lost++);
        sender.Acknowledge(ReadSyncID(std::string_view(datagram).substr(2)));
    };
    constexpr int messages = 5000;
    // The last 200 rounds send nothing new. They give the channel two more seconds to repeat what
    // is still missing.
    for (int i = 0; i < messages + 200; i++) {
        double now = i * 0.01;
        if (i < messages) {
            std::string datagram = std::string("\1\2\0\0", 4) + std::to_string(i);
            sender.Number(datagram, now);
            travel(datagram, now);
        }
        for (auto& datagram : sender.TakeDue(now, 100)) travel(datagram, now);
    }
    // Datagrams and acknowledgements make about 10000 journeys, of which some 200 fail. The check
    // ensures that repeating was really put to the test.
    EXPECT_GT(lost, 100);
    EXPECT_FALSE(sender.Waits());
    EXPECT_EQ(delivered.size(), size_t(messages));
    EXPECT_TRUE(std::ranges::all_of(delivered, [](auto& message) { return message.second == 1; }));
}

/// A greeting is sent once, and repeated only after seconds.
TEST(LinkSocket, LosesNothingBeforeItHasItsPort) {
    UdpSocket other, peer;
    ASSERT_TRUE(other.Open() && peer.Open());
    bool said = false;
    auto collect = [&] {
        bool first = !std::exchange(said, true);
        // `first` serves as the count: the first call returns one greeting, and later calls return
        // none. A letter that is collected and then dropped would never be offered again.
        return std::vector<LinkSocket::Letter>(first, {greeting, "127.0.0.1", peer.Port()});
    };
    // `other` still holds the port. Nothing steps the link, so it has to open the port and send by
    // itself while the test waits in `Receive`.
    LinkSocket link(
        other.Port(),
        {.name = "Link", .receive = [](auto&) { return std::vector<LinkSocket::Letter>(); }, .collect = collect});
    EXPECT_FALSE(peer.Receive(0.1));
    other.Close();
    EXPECT_TRUE(peer.Receive(10));
}

TEST_F(VelaLinkTest, AHeadsetServesTheStationsThatItKnows) {
    Peer station;
    manager.clientSettings.clientListenPort = station.socket.Port();
    manager.InitAsServer();
    // Unknown devices get nothing, and their messages are ignored.
    auto knock = [&] {
        station.Say(greeting, Port());
        // Returning false keeps the world running for the full two seconds, with a greeting at
        // each check.
        return false;
    };
    EXPECT_FALSE(world.StepUntil(knock, 2));
    station.Say(std::string("\1\1\0\0stranger", 12), Port());
    EXPECT_TRUE(events.empty());
    station.heard.clear();

    manager.gate.Admit("127.0.0.1");
    station.Say(greeting, Port());
    // Only after the address is admitted does the same greeting open a connection.
    ASSERT_TRUE(Tells("+127.0.0.1"));
    EXPECT_TRUE(station.Hears(world, greeting));
    EXPECT_EQ(manager.serverSettings.connectionCount, 1);

    manager.SendToTarget("for one alone", "", text);
    manager.CloseClientConnection("");
    manager.SendToOthers("picture");
    // The first byte is the kind of data, 0 for bytes and 1 for text. The second says for whom it
    // is: 0 all, 1 the server, 2 the others, 3 one address. Then come the two bytes of the number,
    // here none, and the data.
    EXPECT_TRUE(station.Hears(world, std::string("\0\2\0\0picture", 11)));
    for (auto& datagram : station.heard) EXPECT_EQ(datagram, greeting) << "what names nobody is for nobody";
    manager.SendToOthers("hello", text, true);
    EXPECT_TRUE(station.Hears(world, std::string("\1\2\1\0hello", 9)));
    EXPECT_TRUE(station.Hears(world, std::string("\1\2\1\0hello", 9))) << "nobody has acknowledged it";
    // These two bytes acknowledge number 1, so that "hello" is not repeated any longer.
    station.Say(std::string("\1\0", 2), Port());

    // A message to `All` also comes back to its sender, one to `Others` does not. Numbers are acknowledged unchanged.
    station.Say(std::string("\1\2\0\1others", 10), Port());
    station.Say(std::string("\1\0\0\0all", 7), Port());
    EXPECT_TRUE(Tells("others") && Tells("all"));
    // The bytes 0 and 1 stand for 256. Swapped on the way back they would acknowledge number 1
    // instead.
    EXPECT_TRUE(station.Hears(world, std::string("\0\1", 2)));
    EXPECT_TRUE(station.Hears(world, std::string("\1\0\0\0all", 7)));
    // A message for this device contains its address.
    station.Say(std::string("\1\3\0\0\x7F\0\0\1mine", 12), Port());
    EXPECT_TRUE(Tells("mine"));

    manager.CloseAllClientsConnection();
    EXPECT_TRUE(station.Hears(world, leaving));
    EXPECT_TRUE(Tells("-127.0.0.1"));
    // Closing the connections does not withdraw the admission, so a greeting is enough to return.
    station.Say(greeting, Port());
    events.clear();
    ASSERT_TRUE(Tells("+127.0.0.1"));
    int count = -1;
    manager.onConnectionCountChangedEvent.Add(manager, [&](int now) { count = now; });
    manager.Close();
    // No step of the world lies in between, so `Close` must report the new count before it
    // returns.
    EXPECT_EQ(count, 0);
    EXPECT_TRUE(station.Hears(world, ending));
    EXPECT_EQ(events.back(), "-127.0.0.1");
}

TEST_F(VelaLinkTest, ASilentStationIsForgotten) {
    Peer station;
    manager.clientSettings.clientListenPort = station.socket.Port();
    // An open gate lets in stations that were not admitted by address.
    manager.gate.SetOpen(true);
    manager.InitAsServer();
    ASSERT_TRUE(world.StepUntil([&] {
        station.Say(greeting, Port());
        return manager.Server()->ConnectionCount() == 1;
    }));
    // The station listens on another port now.
    Peer elsewhere;
    // Returns true only for a station that is connected, which the second address is not.
    EXPECT_TRUE(manager.UpdateClientPort("127.0.0.1", elsewhere.socket.Port()));
    EXPECT_FALSE(manager.UpdateClientPort("127.0.0.2", 4000));
    EXPECT_TRUE(elsewhere.Hears(world, greeting));
    // Nothing answers from the new port, so the connection ends by silence alone.
    EXPECT_TRUE(Tells("-127.0.0.1"));
    EXPECT_EQ(manager.serverSettings.connectionCount, 0);
}

TEST_F(VelaLinkTest, AStationFindsItsHeadsetAndLosesIt) {
    Peer headset(Port());
    manager.clientSettings = {FreePort(), false, "127.0.0.1"};
    manager.InitAsClient();
    int port = manager.clientSettings.clientListenPort;
    ASSERT_TRUE(headset.Hears(world, greeting));
    // No headset has answered yet, so this text is dropped and not kept for later. The check after
    // the next messages proves it.
    manager.SendToServer("too early", text);
    // Headsets greet everybody, also stations that may not connect.
    headset.heard.clear();
    // A greeting sent to everybody makes the station greet back, but does not count as found. Only
    // one sent to the station itself does.
    EXPECT_TRUE(headset.socket.Send(greeting, "127.255.255.255", port));
    EXPECT_TRUE(headset.Hears(world, greeting));
    world.Run(0.1);
    EXPECT_TRUE(events.empty());
    headset.Say(greeting, port);
    ASSERT_TRUE(Tells("found 127.0.0.1"));
    manager.SendToServer("hi", text);
    EXPECT_TRUE(headset.Hears(world, std::string("\1\1\0\0hi", 6)));
    manager.SendToTarget("hi", "192.168.1.20", text);
    // Messages for another station go through the headset with the target's address in them, one
    // byte for each part, so that 20 becomes \x14.
    EXPECT_TRUE(headset.Hears(world, std::string("\1\3\0\0\xC0\xA8\1\x14hi", 10)));
    EXPECT_TRUE(std::ranges::find(headset.heard, std::string("\1\1\0\0too early", 13)) == headset.heard.end());

    // A numbered message is acknowledged each time, but delivered only once.
    for (int i = 0; i < 2; i++) {
        headset.Say(std::string("\0\2\0\1picture", 11), port);
        EXPECT_TRUE(headset.Hears(world, std::string("\0\1", 2)));
    }
    EXPECT_TRUE(Tells("#picture"));
    // The second acknowledgement shows that the repeated datagram did arrive, so the single event
    // means that it was recognised.
    EXPECT_EQ(std::ranges::count(events, "#picture"), 1);

    // The headset says that it ends, comes back, then stops answering.
    headset.Say(ending, port);
    ASSERT_TRUE(Tells("lost 127.0.0.1"));
    events.clear();
    headset.Say(greeting, port);
    ASSERT_TRUE(Tells("found 127.0.0.1"));
    // No farewell is sent this time. The station notices the loss because no more greetings come.
    ASSERT_TRUE(Tells("lost 127.0.0.1"));
    events.clear();
    headset.Say(greeting, port);
    ASSERT_TRUE(Tells("found 127.0.0.1"));
    // The headset disconnects the station.
    headset.Say(leaving, port);
    // Unlike `ending`, after which the station found the headset again by a greeting, this shuts
    // the client down, and it must be initialised anew.
    ASSERT_TRUE(world.StepUntil([&] { return !manager.Initialised(); }));
    manager.clientSettings.serverIP = "127.0.0.1";
    manager.InitAsClient();
    EXPECT_TRUE(headset.Hears(world, greeting)) << "the port can be taken again";
}

/// Data for several stations is sent only once.
TEST_F(VelaLinkTest, AGroupGetsOneCopyOfWhatIsForAll) {
    Peer station;
    // The peer has to join the group itself, as the manager sends data for all stations there.
    station.socket.Join(manager.multicastAddress, "127.0.0.1");
    manager.clientSettings.clientListenPort = station.socket.Port();
    manager.serverSettings.supportMulticast = true;
    manager.gate.SetOpen(true);
    std::string raw;
    manager.getRawReceivedData.Add(manager, [&](auto& datagram, auto&) { raw = datagram; });
    manager.InitAsServer();
    ASSERT_TRUE(world.StepUntil([&] {
        station.Say(greeting, Port());
        return manager.Server()->ConnectionCount() == 1;
    }));
    // A station that has left the group still gets messages that are reliable or meant for it alone.
    manager.SendToOthers("picture");
    EXPECT_TRUE(station.Hears(world, std::string("\0\2\0\0picture", 11)));
    // Opening the same port anew gives a socket that belongs to no group but still gets what is
    // sent to its address.
    station.socket.Open(station.socket.Port());
    manager.SendToOthers("picture");
    manager.SendToOthers("hello", text, true);
    EXPECT_TRUE(station.Hears(world, std::string("\1\2\1\0hello", 9)));
    // `Hears` took out the one picture from before, so a second copy of it would be counted here,
    // as would a later one sent directly.
    EXPECT_EQ(std::ranges::count(station.heard, std::string("\0\2\0\0picture", 11)), 0);

    // A message for another device is visible in its raw form, but is not delivered.
    std::string forAnother("\1\3\0\0\xC0\xA8\1\x14hi", 10);
    station.Say(forAnother, Port());
    EXPECT_TRUE(world.StepUntil([&] { return raw == forAnother; }));
    EXPECT_EQ(std::ranges::count(events, "hi"), 0);
}

TEST_F(VelaLinkTest, AStationCanSpeakToAllHeadsetsAtOnce) {
    Peer headset(Port());
    manager.clientSettings = {FreePort(), false, "127.0.0.1"};
    manager.clientSettings.forceBroadcast = true;
    manager.InitAsClient();
    ASSERT_TRUE(headset.Hears(world, greeting));
    headset.Say(greeting, manager.clientSettings.clientListenPort);
    ASSERT_TRUE(Tells("found 127.0.0.1"));
    manager.SendToAll("hi", text);
    // No step comes before this check, so the sender's own copy is delivered within the call.
    EXPECT_EQ(events.back(), "hi");
    // The message is not marked for forwarding.
    EXPECT_TRUE(headset.Hears(world, std::string("\1\1\0\0hi", 6)));
    // The address stays in the message although it goes to all headsets, so that each can tell
    // whether it is meant.
    manager.SendToTarget("you", "127.0.0.2", text);
    EXPECT_TRUE(headset.Hears(world, std::string("\1\3\0\0\x7F\0\0\2you", 11)));
}

/// Such as that of a class's own router, beside the school's.
TEST_F(VelaLinkTest, AStationMeetsItsHeadsetInASecondNetwork) {
    OwnNetwork network;
    if (!network.own) GTEST_SKIP() << "this machine lets nobody have a network";
    const std::string second = "10.5.0.1", picture("\0\2\0\0picture", 11);
    network.AddOwn(second);
    Peer headset(Port());
    headset.socket.Join(manager.multicastAddress, second);
    manager.clientSettings.supportMulticast = manager.clientSettings.forceBroadcast = true;
    manager.InitAsClient();
    manager.Client()->SetServer(second, Port());
    // Reads the socket directly because the sender's address matters here, which `Hears` does not
    // keep.
    EXPECT_TRUE(world.StepUntil([&] {
        auto heard = headset.socket.Receive(0);
        return heard && heard->address == second;
    })) << "the station speaks to all headsets there";
    int port = manager.clientSettings.clientListenPort;
    EXPECT_TRUE(headset.socket.Send(greeting, second, port));
    ASSERT_TRUE(Tells("found " + second));
    // This goes to the group and not to the station, so it arrives only if the station has joined
    // the group in the second network.
    EXPECT_TRUE(headset.socket.Send(picture, manager.multicastAddress, port));
    EXPECT_TRUE(Tells("#picture"));
}
