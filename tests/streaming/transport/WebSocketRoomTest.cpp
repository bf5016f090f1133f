/*
 * Tests the room client against a small WebSocket server that shares its thread and answers only
 * while a test calls Serve. Both tests therefore serve the relay inside the condition of
 * StepUntil, so that client and server take turns. The relay joins the pieces of each message,
 * lets Take interpret it, and queues replies per client until the connection is writable. In the
 * first test each stage builds on the state that the one before has left.
 */
#include "engine/base/ByteWriter.h"
#include "engine/net/TcpSocket.h"
#include "streaming/transport/VelaNetworkTransformView.h"
#include "streaming/transport/VelaWebSocketManager.h"
#include "support/TestWorld.h"

#include <gtest/gtest.h>
#include <libwebsockets.h>

#include <map>

using namespace lumora;

namespace {

/// A relay server with one room. The first client is its master.
class Relay {
public:
    explicit Relay(int port) {
        lws_set_log_level(0, nullptr);
        static const lws_protocols protocols[] = {{"", Hear, 0, 65536, 0, nullptr, 0},
                                                  {nullptr, nullptr, 0, 0, 0, nullptr, 0}};
        lws_context_creation_info settings{};
        settings.port = port;
        settings.protocols = protocols;
        settings.user = this;
        context = lws_create_context(&settings);
    }
    // Destroying the context can still call Hear for open connections. It may use peers then,
    // because members are destroyed after this body has run.
    ~Relay() { lws_context_destroy(context); }
    // A negative timeout makes the library handle what is ready and return; a wait here would
    // block the thread in which the client runs.
    void Serve() { lws_service(context, -1); }
    /// Tells every client which clients are in the room.
    void List(const std::string& ids) {
        for (auto& [peer, itself] : peers) Say(peer, "OnRoomClientsUpdated", ids);
    }
    /// How many messages have arrived.
    int taken = 0;

private:
    struct Peer {
        std::string id, partial;
        std::vector<std::pair<bool, std::string>> waiting;
    };
    static int Hear(lws* connection, lws_callback_reasons reason, void*, void* data, size_t size) {
        auto* relay = static_cast<Relay*>(lws_context_user(lws_get_context(connection)));
        if (reason == LWS_CALLBACK_ESTABLISHED) {
            // The count never goes down, so a client that connects again gets a new id. It cannot
            // become peer-00000001, the master, a second time.
            relay->peers[connection].id = fmt::format("peer-{:08}", ++relay->count);
        } else if (reason == LWS_CALLBACK_CLOSED) {
            // The id is copied before the entry goes, and the entry goes before the loop, so
            // nothing is queued for the closed connection.
            std::string id = relay->peers[connection].id;
            relay->peers.erase(connection);
            for (auto& [other, peer] : relay->peers) relay->Say(other, "OnClientDisconnectedEvent", id);
        } else if (reason == LWS_CALLBACK_RECEIVE) {
            Peer& peer = relay->peers[connection];
            // A message may come in several calls. It is complete when its last frame has no
            // payload outstanding; std::exchange then leaves partial empty for the next one.
            peer.partial.append(static_cast<char*>(data), size);
            if (lws_is_final_fragment(connection) && lws_remaining_packet_payload(connection) == 0)
                relay->Take(connection, lws_frame_is_binary(connection), std::exchange(peer.partial, {}));
        } else if (reason == LWS_CALLBACK_SERVER_WRITEABLE) {
            Peer& peer = relay->peers[connection];
            if (peer.waiting.empty()) return 0;
            auto [binary, text] = peer.waiting.front();
            peer.waiting.erase(peer.waiting.begin());
            // The library puts the frame header into the LWS_PRE bytes in front of the payload.
            std::string buffer = std::string(LWS_PRE, '\0') + text;
            lws_write(connection, reinterpret_cast<unsigned char*>(buffer.data()) + LWS_PRE, text.size(),
                      binary ? LWS_WRITE_BINARY : LWS_WRITE_TEXT);
            // Each call sends one message and asks for another call; the one that finds the queue
            // empty ends the chain.
            lws_callback_on_writable(connection);
        }
        return 0;
    }
    void Send(lws* to, bool binary, const std::string& data) {
        peers[to].waiting.emplace_back(binary, data);
        lws_callback_on_writable(to);
    }
    void Say(lws* to, const std::string& type, const std::string& value) {
        Send(to, false, "velaevent:" + type + ":" + value);
    }
    bool IsMaster(lws* peer) { return peers[peer].id == "peer-00000001"; }
    void Take(lws* from, bool binary, const std::string& data) {
        ++taken;
        if (binary) {
            // The second byte selects the receivers: 0 is everyone including the sender, 1 the
            // master, 2 everyone but the sender. With another value the message is only counted.
            for (auto& [other, peer] : peers)
                if (data[1] == 0 || (data[1] == 1 && IsMaster(other)) || (data[1] == 2 && other != from))
                    Send(other, true, data);
        } else if (data.starts_with("velaevent:networkType:Room")) {
            Say(from, "OnReceivedWSIDEvent", peers[from].id);
            Say(from, "OnJoinedLobbyEvent", peers[from].id);
        } else if (data.starts_with("velaevent:roomName:")) {
            // The prefix has 19 characters, so "velaevent:roomName:hall" is answered with
            // "velaevent:OnJoinedRoom:hall".
            Say(from, "OnJoinedRoom", data.substr(19));
            for (auto& [other, peer] : peers)
                if (other != from) Say(other, "OnClientConnectedEvent", peers[from].id);
        } else if (data.starts_with("velaevent:ping:")) {
            Say(from, "pong", IsMaster(from) ? "ok,roomMaster" : "ok,roomClient");
        }
    }
    lws_context* context = nullptr;
    std::map<lws*, Peer> peers;
    int count = 0;
};

int FreePort() {
    TcpSocket probe;
    return probe.Listen(0) ? probe.Port() : 0;
}

} // namespace

TEST(WebSocketRoom, DevicesMeetAndShareObjects) {
    TestWorld world;
    int port = FreePort();
    Relay relay(port);
    VelaWebSocketManager::AddTemplate("Ball", [](Object&) {});
    auto join = [&](const char* name) -> VelaWebSocketManager& {
        Object& object = Object::CreateInactive(name);
        auto& peer = object.Add<VelaWebSocketManager>();
        peer.portRequired = name == std::string("First");
        peer.IP = peer.portRequired ? "ws://127.0.0.1/" : fmt::format("ws://127.0.0.1:{}/room/ ", port);
        peer.port = peer.portRequired ? port : 1;
        object.SetActive(true);
        return peer;
    };
    auto until = [&](auto condition) {
        // The relay gets a turn before each check; without it no reply would reach the client.
        return world.StepUntil([&] {
            relay.Serve();
            return condition();
        });
    };
    VelaWebSocketManager& first = join("First");
    Object& placed = Object::CreateInactive("Placed");
    auto& door = placed.Add<VelaNetworkTransformView>();
    door.viewID = 70;
    door.overRoom = true;
    placed.SetPosition({1, 2, 3});
    placed.SetActive(true);
    int joined = 0;
    first.onJoinedRoomEvent.Add(first, [&](auto&) { joined++; });
    ASSERT_TRUE(until([&] { return joined == 1 && first.IsRoomMaster(); }));
    EXPECT_EQ(first.Wsid(), "peer-00000001");
    EXPECT_TRUE(door.IsOwner()) << "the master moves what stands in the scene";
    EXPECT_EQ(placed.Position(), glm::vec3(1, 2, 3));
    NetworkViews others(std::string("\x13\x5D\0\0", 4), 30, {});
    relay.List("ben");
    EXPECT_TRUE(until([&] {
        // The claim is sent again at each check, so the test does not depend on one packet coming
        // at the right moment.
        others.Enqueue({70, VelaNetworkTransformSyncType::OwnerInfo, {}, {1, 0, 0, 0}, {}, "ben"});
        first.SendToAll(others.Pack(1)[0], VelaWebSocketDataFormat::NetworkInfo);
        return door.ownerID == "ben" && !door.IsOwner();
    }));
    relay.List("");
    EXPECT_TRUE(until([&] { return door.IsOwner(); })) << "whoever has taken it is gone";
    std::string heard;
    first.onReceivedStringDataEvent.Add(first, [&](auto& text) { heard = text; });
    first.SendToAll("hello", VelaWebSocketDataFormat::Text);
    EXPECT_TRUE(until([&] { return heard == "hello"; }));
    first.InstantiateNetworkObject("Ball");
    ASSERT_TRUE(until([&] { return first.Views().Find(1) != nullptr; }));
    EXPECT_TRUE(first.Views().Find(1)->IsOwner());

    // Another master has used the same number for another object.
    VelaWebSocketManager::AddTemplate("Lamp", [](Object&) {});
    ByteWriter list;
    // The length is given because the bytes include a zero. They end with the owner and the
    // template that are expected below, and the number 1, which the ball already has, follows.
    list.Raw({"\x13\x5D\x0C\x17\4\4\4\0AnnaLamp", 16});
    list.U32(1);
    first.SendToAll(list.Bytes(), VelaWebSocketDataFormat::NetworkInfo);
    ASSERT_TRUE(until([&] { return first.Views().Find(1)->templateName == "Lamp"; }));
    EXPECT_EQ(first.Views().Find(1)->ownerID, "Anna");
    first.SetEnabled(false);
    EXPECT_FALSE(first.IsRoomMaster() || first.Views().Find(1));
    EXPECT_FALSE(door.IsOwner()) << "who comes back would move it against those who stayed";
    first.SetEnabled(true);
    EXPECT_TRUE(until([&] { return joined == 2; }));

    std::string news;
    first.onClientConnectedEvent.Add(first, [&](auto& id) { news += "+" + id; });
    first.onClientDisconnectedEvent.Add(first, [&](auto& id) { news += "-" + id; });
    // Both lists are queued before the client reads either. The empty name is skipped, ben is in
    // both and so is reported once, and ann is reported gone before cleo is reported new.
    relay.List("ann,,ben");
    relay.List("ben,cleo");
    EXPECT_TRUE(until([&] { return news == "+ann+ben-ann+cleo"; })) << news;
}

TEST(WebSocketRoom, ManyMessagesLeaveInOneFrame) {
    TestWorld world;
    int port = FreePort();
    Relay relay(port);
    WebSocketClient client;
    client.Connect({.host = "127.0.0.1", .port = port});
    ASSERT_TRUE(world.StepUntil([&] {
        relay.Serve();
        client.Update();
        return client.IsOpen();
    }));
    for (int i = 0; i < 300; i++) client.Send({false, "touched"});
    client.Update();
    // This wait does not call client.Update, so all 300 messages must have left in the single call
    // above. The relay has no rule for "touched" and merely counts it.
    EXPECT_TRUE(world.StepUntil([&] {
        relay.Serve();
        return relay.taken == 300;
    })) << relay.taken;
}
