/*
 * Runs the parts that sit on top of the network links, with both ends in one process and one
 * TestWorld. Data goes in at one end, the world is stepped until it comes out at the other, and
 * the callbacks write into local variables that the test then compares. Large data, touches,
 * transforms and function calls share one server and client pair, while commands, discovery and
 * plain byte streams open sockets of their own. Those components are added to inactive objects,
 * because ports and callbacks have to be set before they start.
 */
#include "engine/scene/MethodTable.h"
#include "engine/ui/Rectangle.h"
#include "streaming/BothEnds.h"
#include "streaming/streams/TouchStream.h"
#include "streaming/transport/LargeFileDecoder.h"
#include "streaming/transport/LargeFileEncoder.h"
#include "streaming/transport/NetworkActionClient.h"
#include "streaming/transport/NetworkActionServer.h"
#include "streaming/transport/NetworkDiscovery.h"
#include "streaming/transport/StreamedViews.h"
#include "streaming/transport/VelaDataStreamComponent.h"
#include "streaming/transport/VelaNetworkTransformView.h"
#include "support/OwnNetwork.h"
#include "support/TestWorld.h"

#include <gtest/gtest.h>

using namespace lumora;

namespace {

/// A component that another device may control.
struct Door : Component {
    std::string opened;
};
// Initialising this constant registers the method, so "Open" is known before a test body runs.
const bool doorOpens =
    MethodTable::AddRepeatable<Door>("Open", [](Door& door, std::string_view how) { door.opened = how; });

} // namespace

TEST(PlacedLinks, LargeDataAndTouchesTravelOverTheLink) {
    TestWorld world;
    BothEnds ends(world);
    auto& encoder = Object::Create("Sender").Add<LargeFileEncoder>();
    auto& decoder = Object::Create("Receiver").Add<LargeFileDecoder>();
    auto& touches = decoder.GetObject().Add<TouchDecoder>();
    Rectangle& pad = Object::Create("Pad").Add<Rectangle>().SetSizeOffset({200, 100});
    Rectangle& mark = Rectangle::Create("Mark", pad);
    touches.marks = {mark.GetObject()};
    std::string received;
    std::vector<Touch> touched;
    // Chunks of the large array and touch messages take the same way, and the client's callback
    // gives each message to both decoders. Each decoder must therefore pass over what belongs to
    // the other.
    encoder.onDataByteReadyEvent.Add(encoder, [&](auto& chunk) { ends.server.SendToOthers(chunk); });
    ends.client.onReceivedByteDataEvent.Add(decoder, [&](auto& data, auto&) {
        decoder.ProcessData(data);
        touches.ProcessTouchesData(data);
    });
    decoder.onReceivedByteArray.Add(decoder, [&](auto& data) { received = data; });
    touches.onTouchUpdatedEvent.Add(decoder, [&](auto& all) { touched = all; });
    std::string sent(100000, 'x');
    // Among equal bytes a misplaced chunk would go unnoticed; the single 'y' gives the comparison
    // a position to check.
    sent[50000] = 'y';
    encoder.SendLargeByte(sent);
    EXPECT_TRUE(world.StepUntil([&] { return received == sent; }));
    ends.server.SendToOthers(TouchEncoder::Write(9001, {1280, 720}, {{3, Touch::Phase::Moved, {320, 360}, {}}}));
    // The left side is evaluated first, so the mark must be hidden before the touch has arrived.
    ASSERT_TRUE(!mark.GetObject().Active() && world.StepUntil([&] { return touched.size() == 1; }));
    EXPECT_TRUE(touched[0].id == 3 && touched[0].position == glm::vec2(320, 360));
    // The touch is at 320 / 1280 = 0.25 of the width and half of the height. On a pad of 200 by
    // 100, measured from its centre, that is 0.25 * 200 - 100 = -50 and 0.
    EXPECT_TRUE(mark.GetObject().Active() && mark.Position() == glm::vec2(-50, 0));
    std::string lie = TouchEncoder::Write(9001, {1280, 720}, {});
    lie[2] = 11;
    touches.ProcessTouchesData(lie);
    // The message lists no touches, so `touched` would be empty if it had been accepted.
    EXPECT_EQ(touched.size(), 1u);
}

TEST(PlacedLinks, PlacesCallsAndFunctionsReachTheOtherEnd) {
    TestWorld world;
    BothEnds ends(world);
    auto& here = ends.server.GetObject().Add<StreamedViews>(ends.server);
    auto& there = *StreamedViews::OfLink();
    auto& copy = Object::Create("Copy").Add<VelaNetworkTransformView>();
    auto& door = copy.GetObject().Add<Door>();
    // The calls and transforms below name their target by this number.
    copy.viewID = 7;
    world.Step();
    std::vector<std::string> heard;
    there.AddFunction("Ring", [&](auto& variables) { heard = variables; });

    // Everything is sent again at each check, so a lost datagram does no harm. "Format" and "Burn"
    // are registered nowhere in this test and must leave no trace. The 2 counts the variables of
    // one "Ring", not two calls.
    EXPECT_TRUE(world.StepUntil([&] {
        here.SendFunction(VelaSendType::Others, "Ring", {"twice", "loudly"});
        here.SendFunction(VelaSendType::Others, "Format", {"everything"});
        for (auto* method : {"Open", "Burn"})
            ends.server.SendToOthers(NetworkViews::WriteCall(7, "Door", method, {"vec3(1,2,3)"}),
                                     VelaPacketDataType::stringData);
        return heard.size() == 2 && door.opened == "vec3(1,2,3)";
    }));
    std::string called;
    ends.server.onReceivedStringDataEvent.Add(copy, [&](auto& text, auto&) { called = text; });
    // The argument names only component, method and value. The view puts "VelaRPC" and its own id
    // 7 in front, by which the other end can find the object.
    MethodTable::Call(copy.GetObject(), "VelaNetworkTransformView", "RPCSend", "Door::Open::wide");
    EXPECT_TRUE(world.StepUntil([&] { return called == "VelaRPC::7::Door::Open::wide"; }));

    // Each function is called only on the devices for which it is meant.
    int rungHere = 0, rungThere = 0;
    here.AddFunction("Knock", [&](auto&) { rungHere++; });
    there.AddFunction("Knock", [&](auto&) { rungThere++; });
    there.SendFunction(VelaSendType::All, "Knock", {}, true);
    EXPECT_TRUE(world.StepUntil([&] { return rungHere == 1 && rungThere == 1; }));
    there.SendFunction(VelaSendType::Server, "Knock", {}, true);
    EXPECT_TRUE(world.StepUntil([&] { return rungHere == 2; }));
    // Both ends have this address, yet only the client is meant: `rungHere` must still be 2, or
    // the count of 3 below would not come out.
    here.SendFunction(VelaSendType::TargetIP, "Knock", {}, true, "127.0.0.1");
    EXPECT_TRUE(world.StepUntil([&] { return rungThere == 2; }));
    // The server calls its own function at once, without a step of the world. The short run
    // afterwards gives a wrongly sent copy time to arrive.
    here.SendFunction(VelaSendType::Server, "Knock", {});
    EXPECT_EQ(rungHere, 3);
    world.Run(0.1);
    EXPECT_EQ(rungThere, 2);

    // Forty transforms fill one packet and a part of the next.
    using Type = VelaNetworkTransformSyncType;
    for (int i = 0; i < 40; i++) here.Views().Enqueue({7, Type::All, {1, 2, 3}, {1, 0, 0, 0}, {1, 1, 1}, {}});
    auto packets = here.Views().Pack(1);
    ASSERT_EQ(packets.size(), 2u);
    // A full transform takes 45 bytes: 12 for the position, 16 for the rotation, 12 for the scale
    // and 5 more. Each packet adds 6, so 30 transforms make 6 + 30 * 45 = 1356 bytes and the other
    // 10 make 456.
    EXPECT_TRUE(packets[0].size() == 1356 && packets[1].size() == 456);
    here.Views().Enqueue({7, Type::PositionOnly, {1, 2, 3}, {}, {}, {}});
    // Only the position is written: 6 + 5 + 12 = 23. It also shows that packing empties the queue,
    // since none of the forty are left.
    EXPECT_EQ(here.Views().Pack(1)[0].size(), 23u);

    // The copy is far away until its first position arrives.
    EXPECT_LT(copy.GetObject().Position().y, -1e9f);
    EXPECT_TRUE(world.StepUntil([&] {
        here.Views().Enqueue({7, Type::PositionAndRotation, {1, 2, 3}, {1, 0, 0, 0}, {}, {}});
        return copy.GetObject().Position() == glm::vec3(1, 2, 3);
    }));
    // Two transforms end at 6 + 2 * 45 = 96, so the cut at 100 goes through the third.
    there.Views().Receive(packets[0].substr(0, 100)); // a truncated packet
    EXPECT_EQ(copy.GetObject().Position(), glm::vec3(1, 2, 3));
    // An invalid position would be lost forever, so it is ignored.
    for (auto& [position, rotation] :
         {std::pair(glm::vec3(NAN, 2, 3), glm::quat(1, 0, 0, 0)), std::pair(glm::vec3(9), glm::quat(0, 0, 0, 0))}) {
        // In each pair one half is valid and the other is not: a position with NaN, then a
        // rotation of length zero. Either must make the view ignore both halves, or the second
        // pair would move the copy to 9, 9, 9.
        here.Views().Enqueue({7, Type::PositionAndRotation, position, rotation, {}, {}});
        there.Views().Receive(here.Views().Pack(0)[0]);
        world.Run(0.5);
        // A NaN that got through would make the distance NaN as well, and then the comparison is
        // false and the test fails.
        EXPECT_LT(glm::distance(copy.GetObject().Position(), glm::vec3(1, 2, 3)), 0.001f);
    }

    // Parts of a transform that were not sent stay as they are. An object that this device has moved stays where it is
    // when another device takes over.
    copy.TakeOwnership();
    world.Run(1.1);
    // The position is left empty. If the receiver applied it all the same, the copy would jump to
    // the origin and fail the last check.
    here.Views().Enqueue({7, Type::ScaleOnly, {}, {1, 0, 0, 0}, {2, 2, 2}, {}});
    EXPECT_TRUE(world.StepUntil([&] { return copy.GetObject().LocalScale() == glm::vec3(2); }));
    EXPECT_FALSE(copy.IsOwner());
    EXPECT_LT(glm::distance(copy.GetObject().Position(), glm::vec3(1, 2, 3)), 0.001f);
}

TEST(PlacedLinks, CommandsReachAllThatAreConnected) {
    TestWorld world;
    int port = FreePairOfPorts();
    Object& object = Object::CreateInactive("Actions");
    auto& server = object.Add<NetworkActionServer>();
    auto& client = object.Add<NetworkActionClient>();
    server.serverListenPort = client.serverListenPort = port;
    client.IP = "127.0.0.1";
    std::vector<std::string> heard;
    client.onReceivedStringDataEvent.Add(client, [&](auto& text) { heard.push_back(text); });
    server.onReceivedStringDataEvent.Add(client, [&](auto& text) { heard.push_back("server " + text); });
    object.SetActive(true);
    UdpSocket stranger;
    ASSERT_TRUE(stranger.Open());
    // The stranger has not connected, so its command must reach nobody. The exact list at the end
    // would show it.
    stranger.Send("\1Rpcintrude", "127.0.0.1", port);
    ASSERT_TRUE(world.StepUntil([&] { return client.IsConnected(); }));
    client.RpcSend("lights");
    EXPECT_TRUE(world.StepUntil([&] { return heard.size() == 2; }));
    // The server hears the bare text, and the client gets the same command back with "Cmd" in
    // front.
    EXPECT_EQ(heard, (std::vector<std::string>{"server lights", "Cmdlights"}));
}

/// Also in networks that lead nowhere, such as that of a class's own router, and where both meet in two of them.
TEST(PlacedLinks, ABeaconLeadsToTheServerBesideIt) {
    OwnNetwork network;
    if (network.own) network.AddOwn("10.5.0.1");
    TestWorld world;
    Object &here = Object::CreateInactive("Here"), &there = Object::CreateInactive("There");
    auto &beacon = here.Add<NetworkDiscovery>(), &search = there.Add<NetworkDiscovery>();
    auto& server = here.Add<NetworkActionServer>();
    // The client is given neither address nor port, so it depends on the search that sits on the
    // same object.
    auto& client = there.Add<NetworkActionClient>();
    beacon.port = search.port = FreePairOfPorts();
    server.serverListenPort = FreePairOfPorts();
    search.type = NetworkDiscovery::NetworkType::Client;
    search.frequency = 0;
    // Without a network of its own, the test keeps the search on this machine through the loopback
    // broadcast address.
    if (!network.own) search.broadcastAddress = "127.255.255.255";
    UdpSocket others;
    // The server's port is taken while it starts and for 0.1 seconds after, so it has to try again
    // once `others` closes.
    ASSERT_TRUE(others.Open(server.serverListenPort));
    here.SetActive(true);
    there.SetActive(true);
    world.Run(0.1);
    others.Close();
    EXPECT_TRUE(world.StepUntil([&] { return client.IsConnected(); }));
}

TEST(PlacedLinks, PlainBytesArriveOverDatagramsAndConnections) {
    TestWorld world;
    for (auto protocol : {VelaProtocol::UDP, VelaProtocol::TCP}) {
        Object& object = Object::CreateInactive("Bytes");
        auto& receiver = object.Add<VelaDataStreamComponent>();
        auto& sender = object.Add<VelaDataStreamComponent>();
        receiver.port = sender.port = FreePairOfPorts();
        receiver.protocol = protocol;
        sender.dataStreamType = VelaDataStreamType::Sender;
        std::string received;
        // TCP keeps no message borders and may deliver "bytes" in pieces, so they are joined.
        receiver.onReceivedByteDataEvent.Add(receiver, [&](auto& bytes) { received += bytes; });
        object.SetActive(true);
        TcpSocket other;
        // No step of the world comes before this, so activating the object must be enough to make
        // the receiver listen.
        if (protocol == VelaProtocol::TCP) ASSERT_TRUE(other.Connect("127.0.0.1", receiver.port));
        EXPECT_TRUE(world.StepUntil([&] {
            // Sending stops with the first bytes that arrive. Several datagrams may be under way
            // by then, so only the beginning is compared.
            if (received.empty()) protocol == VelaProtocol::UDP ? sender.StreamData("bytes") : other.Send("bytes");
            return received.starts_with("bytes");
        }));
        EXPECT_TRUE(receiver.IsConnected());
        // The callback refers to `received`, which ends with this round, so the object must not
        // live on into the next.
        object.Destroy();
    }
}
