#include "engine/peers/NetworkManager.h"
#include "support/TestWorld.h"

#include <enet/enet.h>
#include <gtest/gtest.h>

namespace lumora {
namespace {

/// A user of the session.
struct Member : NetworkComponent {
    // Starts as 7 on every device, which is why the first change is logged as "7>3".
    Replicated<int> score{this, 7};
    Replicated<std::string> name{this};
    ReplicatedLink<Member> follows{this};
    // Without From::Anyone a command is obeyed only when it comes from the Member's owner; Rename
    // below may be called by others as well.
    Command<int> Score{this, "Score"};
    Command<Member*, std::string> Rename{this, "Rename", From::Anyone};

    // What happened to this copy, in order. Each device has its own copy of a Member and so its
    // own list.
    std::vector<std::string> calls;
    Member() {
        score.OnChange([this](int old, int now) { calls.push_back(fmt::format("{}>{}", old, now)); });
        follows.OnChange([this](Member* now) { calls.push_back(now ? "follows" : "alone"); });
        Score.Does([this](int points) { score = points; });
        // Works on the Member that is passed, not on the one that the command was called on. It
        // may be null, and then nothing happens.
        Rename.Does([](Member* who, std::string to) {
            if (who) who->name = std::move(to);
        });
    }
    void OnStartServer() override { name = "new"; }
    void Start() override { calls.push_back("start"); }
    void OnStartClient() override { calls.push_back("client " + *name); }
    void OnStopClient() override { calls.push_back("stop"); }
    // Runs for every copy, so each device has a head of its own that the shared pose can be
    // applied to.
    void Awake() override { SharePose(Object::Create("Head", GetObject())); }
};

struct Hello {
    std::string name;
    // Lets the message through before the connection is accepted. Word has no such mark, so a
    // stranger's Word is not heard.
    static constexpr bool beforeJoin = true;
    static auto Fields(auto& of) { return std::tie(of.name); }
};
// Takes over the field and the mark from Hello, but is a type of its own and so has its own
// receiver.
struct Welcome : Hello {};
struct Word {
    std::string text;
    static auto Fields(auto& of) { return std::tie(of.text); }
};

/// A device of the session. Devices called "stranger" are rejected.
struct Device : NetworkManager {
    std::string name;
    Ref<Member> board;
    std::vector<std::string> words;

    static Device& Create(const std::string& name) {
        Object& object = Object::Create(name);
        Device& device = object.Add<Device>();
        device.name = name;
        device.board = Object::Create("Board", object).Add<Member>();
        // The number ties the boards of the devices together, so it must be the same on each of
        // them.
        device.AddSceneObject(1, *device.board);
        // Members are made below the device's own object. All devices live in one world, and Find
        // tells their copies apart by this.
        device.AddKind(0, [&object]() -> NetworkComponent& { return Object::Create("Member", object).Add<Member>(); });
        device.ReceiveOnServer<Hello>([&device](Connection& from, const Hello& hello) {
            // Neither accepted nor answered: the connection stays open for now and is closed by
            // the station later.
            if (hello.name == "stranger") return;
            device.SendTo(from, Welcome{hello.name});
            device.Accept(from);
            // The connection makes the new Member the local player of that client. The name is set
            // after Spawn and so reaches the others as a change.
            static_cast<Member&>(device.Spawn(0, &from)).name = hello.name;
        });
        device.ReceiveOnClient<Welcome>([&device](const Welcome&) { device.ClientAccept(); });
        device.ReceiveOnServer<Word>([&device](Connection& from, const Word& word) {
            device.words.push_back(fmt::format("from {}: {}", from.id, word.text));
            device.SendToAll(word);
        });
        device.ReceiveOnClient<Word>([&device](const Word& word) { device.words.push_back(word.text); });
        return device;
    }
    void OnClientAuthenticate() override { SendToServer(Hello{name}); }
    void OnServerDisconnect(Connection& connection) override { words.push_back(fmt::format("lost {}", connection.id)); }
    void OnClientDisconnect() override { words.push_back("server lost"); }

    // Looks at this device's copies only. A Member without an Id is not part of a session and is
    // passed over.
    Member* Find(std::string_view who) {
        for (auto* member : GetObject().GetAllBelow<Member>())
            if (*member->name == who && member->Id()) return member;
        return nullptr;
    }
};

struct PeersTest : testing::Test {
    TestWorld world;
    // Comes after world, which must exist before objects are made.
    Device& station = Device::Create("station");

    // Port 0 lets the system choose, so clients ask station.Port(). The host also has a Member of
    // its own, called "station".
    void SetUp() override { ASSERT_TRUE(station.StartHost(0)); }
    Device& Join(const std::string& name) {
        Device& device = Device::Create(name);
        EXPECT_TRUE(device.StartClient("127.0.0.1", station.Port()));
        // Both sides must know the name, or a test could go on before the station's or the
        // client's copy is ready.
        EXPECT_TRUE(world.StepUntil([&] { return device.Find(name) && station.Find(name); }));
        return device;
    }
};

TEST_F(PeersTest, AllDevicesKnowTheSame) {
    station.board->score = 12;
    Device &anna = Join("anna"), &ben = Join("ben");
    EXPECT_EQ(*anna.board->score, 12) << "what had changed before";
    ASSERT_TRUE(world.StepUntil([&] { return anna.Find("ben") != nullptr; }));
    EXPECT_TRUE(ben.Find("ben")->IsLocalPlayer());
    EXPECT_FALSE(ben.Find("anna")->IsLocalPlayer());

    // The link is set on the station; on each device it must lead to that device's own copy, as
    // the comparison with anna's copy shows.
    station.Find("ben")->follows = station.Find("anna");
    ben.Find("ben")->Score(3);
    ben.Find("ben")->Rename(ben.Find("anna"), "Änne");
    ASSERT_TRUE(world.StepUntil([&] { return anna.Find("Änne") && *anna.Find("ben")->score == 3; }));
    EXPECT_EQ(anna.Find("ben")->follows.Get(), anna.Find("Änne"));
    // "client new" shows that the Member came with the name from OnStartServer, and its real name
    // afterwards.
    EXPECT_EQ(anna.Find("ben")->calls, (std::vector<std::string>{"start", "client new", "follows", "7>3"}));

    anna.StopClient();
    ASSERT_TRUE(world.StepUntil([&] { return !station.Find("Änne") && !ben.Find("Änne"); }));
    // The link goes back to null by itself when the Member that it led to is gone.
    EXPECT_EQ(ben.Find("ben")->follows.Get(), nullptr);
    // What stands in the scene is switched off and not destroyed when the client stops.
    EXPECT_FALSE(anna.board->Enabled());
}

/// As a later version of the program may know it.
struct NewerMember : Member {
    Replicated<std::string> hat{this, "none"};
};

TEST(PeerVersionsTest, AValueThatOnlyOneVersionHasIsLeftOut) {
    TestWorld world;
    Device &station = Device::Create("station"), &anna = Device::Create("anna");
    auto add = [](Device & device, uint32_t id, auto& member) -> auto& {
        device.AddSceneObject(id, member);
        return member;
    };
    // Number 2 is the newer kind on the station and the older one at anna; number 3 is the other
    // way round. So a value is once unknown to the receiver and once missing from the sender.
    auto& newer = add(station, 2, Object::Create("Newer").Add<NewerMember>());
    auto& seenByOlder = add(anna, 2, Object::Create("Older").Add<Member>());
    auto& older = add(station, 3, Object::Create("Older").Add<Member>());
    auto& seenByNewer = add(anna, 3, Object::Create("Newer").Add<NewerMember>());
    ASSERT_TRUE(station.StartHost(0) && anna.StartClient("127.0.0.1", station.Port()));
    for (int points : {1, 2}) { // with the first state, and as a change
        newer.score = points;
        older.score = points;
        newer.hat = std::to_string(points);
        EXPECT_TRUE(world.StepUntil([&] { return *seenByOlder.score == points && *seenByNewer.score == points; }));
    }
    // The station's Member under this number has no hat, so the first value stays. The hats sent
    // under number 2 must not end up here.
    EXPECT_EQ(*seenByNewer.hat, "none");
}

TEST_F(PeersTest, CommandsOfOthersAreRefused) {
    Device& anna = Join("anna");
    ASSERT_TRUE(world.StepUntil([&] { return anna.Find("station") != nullptr; }));
    anna.Find("station")->Score(1000);
    // Sent after the refused command: once this one has taken effect, the other has been dealt
    // with too, and the score of 7 below means something.
    anna.Find("anna")->Score(5);
    ASSERT_TRUE(world.StepUntil([&] { return *anna.Find("anna")->score == 5; }));
    EXPECT_EQ(*station.Find("station")->score, 7);
    station.Find("station")->Score(8);
    // No step lies between the call and this check: on the station a command is carried out
    // directly.
    EXPECT_EQ(*station.Find("station")->score, 8) << "at once";
    EXPECT_EQ(station.Find("station")->calls.back(), "7>8");
}

TEST_F(PeersTest, WhoSaysTooMuchOfHimselfIsStillSeenByThoseWhoComeLater) {
    Device& anna = Join("anna");
    auto sees = [](Device& device, int score) {
        auto members = device.GetObject().GetAllBelow<Member>();
        return std::ranges::any_of(members, [score](Member* member) { return *member->score == score; });
    };
    Member& self = *anna.Find("anna");
    // The name alone just fits into a packet; with the score it is too long.
    constexpr int score = 1 << 30;
    self.Rename(&self, std::string(PeerLink::largestPacket - 14, 'a'));
    self.Score(score);
    ASSERT_TRUE(world.StepUntil([&] { return sees(station, score); }));
    Device& ben = Join("ben");
    // Ben gets the Member's state from scratch, when name and score are both set and do not fit
    // into one packet together.
    EXPECT_TRUE(world.StepUntil([&] { return sees(ben, score); }));
}

TEST_F(PeersTest, AStationThatMakesUsersUpFillsNoMemory) {
    Device& anna = Join("anna");
    // A null connection means that these Members belong to nobody.
    for (int i = 0; i < 1000; i++) station.Spawn(0, nullptr);
    // Changed after the thousand, so its arrival shows that anna still follows the session though
    // she did not make them all.
    station.board->score = 12;
    ASSERT_TRUE(world.StepUntil([&] { return *anna.board->score == 12; }));
    EXPECT_LT(anna.GetObject().GetAllBelow<Member>().size(), 400u);
}

TEST_F(PeersTest, StrangersHearAndSayNothing) {
    Device& stranger = Device::Create("stranger");
    ASSERT_TRUE(stranger.StartClient("127.0.0.1", station.Port()));
    // The station's own connection and the stranger's, which is open but not accepted.
    ASSERT_TRUE(world.StepUntil([&] { return station.Connections().size() == 2; }));
    stranger.SendToServer(Word{"psst"});
    station.SendToAll(Word{"to all"});
    ASSERT_TRUE(world.StepUntil([&] { return stranger.words == std::vector<std::string>{"server lost"}; }))
        << "one who is never let in is sent away";
    // "to all" is there because the host is also a client of itself. Had the stranger been heard,
    // "from 1: psst" would stand there too.
    EXPECT_TRUE(world.StepUntil([&] { return station.words == std::vector<std::string>{"to all", "lost 1"}; }));
    EXPECT_TRUE(world.Logged("never asked to join"));
}

TEST_F(PeersTest, WhoHasJoinedTakesNobodysPlaceBehindTheSameRouter) {
    Join("anna");
    ENetAddress address{0, uint16_t(station.Port())};
    enet_address_set_host_ip(&address, "127.0.0.1");
    constexpr size_t count = PeerLink::mostStrangersOfAddress;
    // Has room for count connections. enet_host_connect returns null when none is free, which ends
    // the loop below.
    std::unique_ptr<ENetHost, void (*)(ENetHost*)> others(enet_host_create(nullptr, count, 1, 0, 0), enet_host_destroy);
    while (enet_host_connect(others.get(), &address, 1, 0)) continue;
    EXPECT_TRUE(world.StepUntil([&] {
        enet_host_service(others.get(), nullptr, 0);
        // The station, anna and the full number of strangers: anna comes from the same address but
        // no longer counts as one of them.
        return station.Connections().size() == 2 + count;
    }));
}

TEST_F(PeersTest, HeadsAreSeenToTurn) {
    Device &anna = Join("anna"), &ben = Join("ben");
    ASSERT_TRUE(world.StepUntil([&] { return anna.Find("ben") != nullptr; }));
    // The copy of ben's head on the given device.
    auto head = [](Device& device) { return device.Find("ben")->GetObject().Child("Head"); };
    head(ben)->SetLocalPosition({1, 2000.5f, -3});
    head(ben)->SetLocalRotation(Euler(10, 200, 0));
    // A quaternion and its negative are the same rotation, so the dot product may be near 1 or -1;
    // hence std::abs.
    ASSERT_TRUE(world.StepUntil([&] {
        return glm::distance(head(anna)->LocalPosition(), glm::vec3(1, 2000.5f, -3)) < 0.002f &&
               std::abs(glm::dot(head(anna)->LocalRotation(), Euler(10, 200, 0))) > 0.9999f;
    }));

    world.Run(1);
    // Spoils anna's copy while ben holds still, as if the last pose had been lost. Only a pose
    // that is sent again can put it right.
    head(anna)->SetLocalRotation(Euler(0, 0, 0));
    constexpr double someRealSeconds = 1000; // steps are much faster than the frames that they stand for
    EXPECT_TRUE(world.StepUntil(
        [&] { return std::abs(glm::dot(head(anna)->LocalRotation(), Euler(10, 200, 0))) > 0.9999f; }, someRealSeconds))
        << "what was lost comes again";
    Device& late = Join("late");
    ASSERT_TRUE(world.StepUntil([&] { return late.Find("ben") != nullptr; }));
    // Read from ben himself, as the late device must come to the pose that he holds now.
    glm::quat turned = ben.Find("ben")->GetObject().Child("Head")->LocalRotation();
    EXPECT_TRUE(world.StepUntil([&] { return std::abs(glm::dot(head(late)->LocalRotation(), turned)) > 0.999f; }))
        << "he has held still since";
}

TEST_F(PeersTest, TheServerGoesAndComesBack) {
    Device& anna = Join("anna");
    int port = station.Port();
    station.StopHost();
    ASSERT_TRUE(world.StepUntil([&] { return !anna.ClientActive(); }));
    // With true, switched-off objects are found too: the board remains and the spawned Members are
    // gone.
    EXPECT_EQ(anna.GetObject().GetAllBelow<Member>(true).size(), 1u) << "only what stands in the scene";
    // The same port must be free again at once after StopHost.
    ASSERT_TRUE(station.StartHost(port));
    ASSERT_TRUE(anna.StartClient("127.0.0.1", port));
    ASSERT_TRUE(world.StepUntil([&] { return anna.Find("anna") != nullptr; }));
}

/// Any device near the two can send in the name of one of them.
TEST(PeerLinkTest, AForgedGoodbyeLeavesNobodyBehind) {
    PeerLink server;
    ASSERT_TRUE(server.Listen(0));
    ENetAddress address{0, uint16_t(server.Port())};
    enet_address_set_host_ip(&address, "127.0.0.1");
    std::unique_ptr<ENetHost, void (*)(ENetHost*)> client(enet_host_create(nullptr, 1, 1, 0, 0), enet_host_destroy);
    ENetPeer* peer = enet_host_connect(client.get(), &address, 1, 0);
    auto await = [&](PeerLink::Event::Kind kind) {
        for (int i = 0; i < 3000; i++, std::this_thread::sleep_for(std::chrono::milliseconds(1))) {
            // The first event decides, so one of another kind fails the test without further
            // waiting.
            if (auto event = server.Next()) return event->kind == kind;
            // The client is served only until it is connected. Afterwards it stays silent, so the
            // server has to notice the loss without its help.
            if (kind == PeerLink::Event::Kind::Connected) enet_host_service(client.get(), nullptr, 0);
        }
        return false;
    };
    ASSERT_TRUE(await(PeerLink::Event::Kind::Connected));

    // It asks for an answer, but not for any by which its sender would know it.
    ByteWriter goodbye;
    // The session stands above the lower twelve bits: peer 3 in session 1 gives 0x1003, sent in
    // network byte order.
    uint16_t whose = htons(uint16_t(peer->outgoingPeerID | peer->outgoingSessionID << 12));
    goodbye.Raw({reinterpret_cast<char*>(&whose), 2});
    goodbye.Raw(std::string("\x84\xFF\0\1\0\0\0\0", 8));
    ENetBuffer buffer{const_cast<char*>(goodbye.Bytes().data()), goodbye.Bytes().size()};
    // Goes out through the client's own socket and so has the sender address that the server
    // knows.
    enet_socket_send(client->socket, &address, &buffer, 1);
    EXPECT_TRUE(await(PeerLink::Event::Kind::Lost));
}

TEST(PeerLinkTest, OneAddressDoesNotTakeAllPlaces) {
    PeerLink server;
    ASSERT_TRUE(server.Listen(0));
    ENetAddress address{0, uint16_t(server.Port())}, another{};
    enet_address_set_host_ip(&address, "127.0.0.1");
    enet_address_set_host_ip(&another, "127.0.0.2");
    using Host = std::unique_ptr<ENetHost, void (*)(ENetHost*)>;
    Host crowd(enet_host_create(nullptr, PeerLink::mostPeers, 1, 0, 0), enet_host_destroy);
    Host late(enet_host_create(&another, 1, 1, 0, 0), enet_host_destroy);
    // Events seen by the server, counted by the address that they came from.
    std::map<std::string, int> let;
    auto comesIn = [&](const Host& host, int count) {
        for (int i = 0; i < count; i++) enet_host_connect(host.get(), &address, 1, 0);
        std::string from = host == late ? "127.0.0.2" : "127.0.0.1";
        // What should be let in: all that ask, but no more than the limit for one address.
        int least = std::min(count, PeerLink::mostStrangersOfAddress);
        for (int i = 0; i < 3000 && let[from] < least; i++, std::this_thread::sleep_for(std::chrono::milliseconds(1))) {
            enet_host_service(host.get(), nullptr, 0);
            while (auto event = server.Next()) let[server.AddressOf(event->peer)]++;
        }
        return let[from] == least;
    };
    // The crowd must come first, so that its attempts are already there when the other address
    // asks for a place.
    EXPECT_TRUE(comesIn(crowd, PeerLink::mostPeers));
    EXPECT_TRUE(comesIn(late, 1));
}

/// The machine's clock may be wrong until a time server has answered, and ENet goes by that clock.
TEST(PeerLinkTest, TheClockMayBeSetDuringASession) {
    constexpr uint32_t hour = 3600 * 1000;
    // Adding 0 - hour wraps around at 2^32 and so sets the clock back by an hour. The second round
    // thus undoes the change of the first.
    for (uint32_t change : {hour, 0 - hour}) {
        PeerLink server, client;
        ASSERT_TRUE(server.Listen(0) && client.Connect("127.0.0.1", server.Port()));
        auto wait = [](PeerLink& link, PeerLink& other) {
            // steady_clock does not follow the clock that the test changes, so the ten seconds
            // stay ten seconds.
            auto end = std::chrono::steady_clock::now() + std::chrono::seconds(10);
            for (; std::chrono::steady_clock::now() < end; std::this_thread::sleep_for(std::chrono::milliseconds(1))) {
                if (auto event = link.Next()) return event;
                // Both ends run on this thread, so the other one has to be moved along as well or
                // nothing would be answered.
                other.Next();
            }
            return std::optional<PeerLink::Event>();
        };
        ASSERT_TRUE(wait(server, client));
        client.Next();
        client.Send(1, "on its way");
        // Sends the packet before the clock jumps, so the change falls into the time in which its
        // receipt is not yet confirmed.
        client.Flush();
        enet_time_set(enet_time_get() + change);
        EXPECT_FALSE(client.Next()) << "the server counts as lost";
        auto arrived = wait(server, client);
        ASSERT_TRUE(arrived);
        EXPECT_EQ(arrived->packet, "on its way");
    }
}

} // namespace
} // namespace lumora
