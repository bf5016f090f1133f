/*
 * Plays the headset against a guide's station: finding headsets, connecting, agreeing on the
 * picture settings, losing the connection and coming back. The fixture wires the components
 * together and writes their events down as words. Until steps the world while it sends greetings
 * for the headset and collects the station's requests. Tests steer this by `answers`, which
 * silences the headset, and by clearing `events` or `requests` before they wait for new ones. A
 * connection is established by greetings, but the stream is accepted only after the headset has
 * confirmed the settings.
 */
#include "engine/base/KeyValueStore.h"
#include "engine/net/UdpSocket.h"
#include "foundation/edition/LumoraConfig.h"
#include "session/SessionWorld.h"
#include "streaming/station/CustomHeadsetNameStorage.h"
#include "streaming/station/VelaConnectionManager.h"
#include "streaming/station/VelaEncoderSettings.h"
#include "streaming/station/VelaHeadsetDiscovery.h"
#include "streaming/transport/VelaNetworkManager.h"
#include "support/TestWorld.h"

#include <gtest/gtest.h>

#include <algorithm>

using namespace lumora;

namespace {

// The probe closes on return, so the station can open the port itself.
int FreeStationPort() {
    UdpSocket probe;
    EXPECT_TRUE(probe.Open());
    return probe.Port();
}

/// A guide's station. The test plays the headset.
struct StationTest : testing::Test {
    StationTest() {
        EXPECT_TRUE(headset.Open());
        manager.clientSettings.clientListenPort = port;
        discovery.OnHeadsetDiscovered("127.0.0.1", headset.Port(), "Ana", "12345");
        connection.onConnectionEstablished.Add(connection, [this](auto&) { events.push_back("established"); });
        connection.onConnectionFailed.Add(connection, [this](auto& id) { events.push_back("failed " + id); });
        connection.onConnectionLostEvent.Add(connection, [this](auto&) { events.push_back("lost"); });
        agreement.onStreamAccepted.Add(connection, [this] { events.push_back("accepted"); });
        agreement.onVerificationTimeout.Add(connection, [this](auto& ip) { events.push_back("silent " + ip); });
    }
    void Say(const std::string& datagram) { EXPECT_TRUE(headset.Send(datagram, "127.0.0.1", port)); }
    /// Sends greetings as headsets do, and counts the requests of the station.
    bool Until(const std::function<bool()>& done) {
        return world.StepUntil([&] {
            // While `answers` is false the headset is silent, but it still reads what the station
            // sends.
            if (answers) Say(std::string(1, 93));
            while (auto got = headset.Receive(0)) {
                greetings += got->data == std::string(1, 93);
                if (got->data.find("setEncoderSettings") != got->data.npos) requests.push_back(got->data.substr(4));
            }
            return done();
        });
    }
    // True at once for an event that is already in the list, so clear the list before waiting for
    // the same event again.
    bool Happens(const std::string& event) {
        return Until([&] { return std::ranges::find(events, event) != events.end(); });
    }

    // Members are built in this order: the world comes before the object, and components get
    // references to those above them.
    TestWorld world;
    UdpSocket headset;
    Object& object = Object::Create("Station");
    VelaNetworkManager& manager = object.Add<VelaNetworkManager>();
    VelaHeadsetDiscovery& discovery = object.Add<VelaHeadsetDiscovery>();
    VelaConnectionManager& connection = object.Add<VelaConnectionManager>(manager, discovery);
    VelaEncoderSettings& agreement = object.Add<VelaEncoderSettings>(manager, connection);
    std::vector<std::string> events, requests;
    int greetings = 0;
    bool answers = true;
    const int port = FreeStationPort();
    const std::string id = "12345_127.0.0.1";
};

} // namespace

TEST_F(StationTest, ConnectsToAHeadsetAndAgreesOnItsPicture) {
    connection.ConnectToVelaServer(id);
    EXPECT_EQ(connection.GetConnectionState(), "Connecting");
    EXPECT_TRUE(discovery.GetHeadset(id)->isConnecting);
    ASSERT_TRUE(Happens("established"));
    EXPECT_EQ(connection.CurrentConnectedHeadsetId(), id);
    // The station repeats its request until there is an answer.
    ASSERT_TRUE(Until([&] { return requests.size() >= 2 && !connection.CurrentConnectedHeadsetId().empty(); }));
    auto request = EncoderSettingsData::FromJson(requests.back());
    ASSERT_TRUE(request);
    EXPECT_EQ(request->clientListenPort, port);
    EXPECT_FALSE(request->HasChanged(EncoderSettingsData::Medium()));
    Say(std::string("\1\2\0\0", 4) + request->AsSettingsConfirmation().ToJson());
    ASSERT_TRUE(Happens("accepted"));

    // The guide changes the settings twice in a row; the headset gets the last ones. A new port is only used from the
    // next connection on.
    requests.clear();
    manager.clientSettings.clientListenPort = 1024;
    agreement.ApplySettings(EncoderSettingsData::Low());
    agreement.RequestEncoderSettings();
    agreement.ApplySettings(EncoderSettingsData::High());
    agreement.RequestEncoderSettings();
    ASSERT_TRUE(Until([&] { return !requests.empty(); }));
    EXPECT_EQ(EncoderSettingsData::FromJson(requests.back())->resolutionX, 1920);
    EXPECT_EQ(EncoderSettingsData::FromJson(requests.back())->clientListenPort, port);
    // High has been requested but not confirmed, so Medium with its 1280 stays active.
    EXPECT_EQ(agreement.GetActiveSettings().resolutionX, 1280);

    // The headset's player is started anew, and knows nothing of all this.
    requests.clear();
    answers = false;
    ASSERT_TRUE(Until([silentFrom = Time::Real()] { return Time::Real() - silentFrom > 3; }));
    // A silent headset gets no settings requests; they go out again once it greets.
    EXPECT_TRUE(requests.empty());
    answers = true;
    ASSERT_TRUE(Until([&] { return !requests.empty(); }));
    // The settings applied last are asked for, not the confirmed ones with 1280.
    EXPECT_EQ(EncoderSettingsData::FromJson(requests.back())->resolutionX, 1920);

    // The headset stops answering, then comes back.
    answers = false;
    ASSERT_TRUE(Happens("lost"));
    EXPECT_FALSE(discovery.GetHeadset(id)->isConnected);
    EXPECT_FALSE(agreement.StreamAccepted());
    events.clear();
    answers = true;
    // ConnectToVelaServer is not called again: after a loss the station connects by itself.
    ASSERT_TRUE(Happens("established"));
    connection.CloseConnection();
    EXPECT_EQ(connection.GetConnectionState(), "Idle");
    EXPECT_FALSE(manager.Initialised());
}

TEST_F(StationTest, TellsOfAHeadsetThatDoesNotAnswer) {
    answers = false;
    connection.ConnectToVelaServer(id);
    ASSERT_TRUE(Happens("failed " + id));
    EXPECT_FALSE(discovery.GetHeadset(id)->isConnecting);
    // The headset got requests, because without them it would not know where to answer.
    EXPECT_GE(requests.size(), 5u);
    EXPECT_GE(greetings, 4) << "who has not been greeted does not listen";
    answers = true;
    // The reported failure does not end the attempt, so a late greeting still connects.
    ASSERT_TRUE(Happens("established")) << "it may still answer";
    ASSERT_TRUE(Happens("silent 127.0.0.1")) << "it never confirms";
}

TEST_F(StationTest, LooksNoLongerForAHeadsetThatHasSentItAway) {
    connection.ConnectToVelaServer(id);
    ASSERT_TRUE(Happens("established"));
    answers = false;
    Say(std::string(1, 94));
    // Unlike silence, being sent away shuts the network down, and the test has to call
    // ConnectToVelaServer to get it back.
    ASSERT_TRUE(Happens("failed " + id));
    EXPECT_FALSE(manager.Initialised());
    answers = true;
    events.clear();
    connection.ConnectToVelaServer(id);
    ASSERT_TRUE(Happens("established"));
}

TEST_F(StationTest, IsBackAtItsHeadsetAfterAPause) {
    connection.ConnectToVelaServer(id);
    ASSERT_TRUE(Happens("established"));
    auto leave = [&](auto interrupt) {
        events.clear();
        interrupt(true);
        // No step lies between the two calls, so the loss has to be reported at once, and just
        // once.
        interrupt(false);
        EXPECT_EQ(events, std::vector<std::string>{"lost"});
    };
    leave([](bool away) { World::Get().Pause(away); });
    ASSERT_TRUE(Happens("established"));
    // Another window in front ends the connection on a headset, but not on a desktop.
    auto lookAway = [](bool away) { World::Get().Focus(!away); };
    events.clear();
    lookAway(true);
    lookAway(false);
    EXPECT_TRUE(events.empty());
    // With a headset brand set, losing the focus counts as leaving. The setting is global, so it
    // goes back to All right afterwards.
    LumoraConfig::Get().buildForBrand = XRDeviceBrand::Quest;
    leave(lookAway);
    LumoraConfig::Get().buildForBrand = XRDeviceBrand::All;
    ASSERT_TRUE(Happens("established"));
    // The connection stays closed if the guide has closed it meanwhile.
    leave([](bool away) { World::Get().Pause(away); });
    connection.CloseConnection();
    // Three seconds give a planned return the time to show itself.
    world.Run(3);
    EXPECT_FALSE(manager.Initialised());
}

TEST_F(StationTest, HeadsetsComeAndGo) {
    // A headset with port 0 is not listed.
    discovery.OnHeadsetDiscovered("127.0.0.2", 0, "Off", "1");
    EXPECT_EQ(discovery.GetAllHeadsets().size(), 1u);
    ManualHeadsetStorage::Add({"bravo", "127.0.0.3", 3333});
    // The same address and port make it the same entry, although the name is written differently.
    ManualHeadsetStorage::Add({"Bravo", "127.0.0.3", 3333});
    ASSERT_EQ(ManualHeadsetStorage::GetAll().size(), 1u);
    discovery.RegisterManualHeadset(VelaCustomHeadsetInfo::CreateManual(ManualHeadsetStorage::GetAll()[0]));
    const std::string manual = "manual_127.0.0.3_3333";
    EXPECT_EQ(discovery.GetHeadsetsSorted(), (std::vector<std::string>{id, manual}));
    CustomHeadsetNameStorage::SetName("12345", "Zoe");
    EXPECT_EQ(discovery.GetHeadset(id)->DisplayName(), "Zoe");
    EXPECT_EQ(discovery.GetHeadsetsSorted().back(), id);
    world.Step();
    discovery.OnHeadsetDiscovered("127.0.0.3", 3333, "Ana", "12345");
    EXPECT_EQ(discovery.GetHeadset("12345_127.0.0.3")->DisplayName(), "Zoe") << "it has another address now";
    discovery.RemoveHeadset("12345_127.0.0.3");
    // An empty name takes the given one away, and the reported name shows again.
    CustomHeadsetNameStorage::SetName("12345", "");
    EXPECT_EQ(discovery.GetHeadset(id)->DisplayName(), "Ana");

    // Two computers that were copied from one disk. One of them is given a name, which it keeps when it is alone.
    for (auto [address, name] : {std::pair("127.0.0.4", "Ben"), {"127.0.0.1", "Ana"}})
        discovery.OnHeadsetDiscovered(address, headset.Port(), name, "12345");
    // `ana` refers to an entry that is removed below, and must not be read after that.
    const VelaCustomHeadsetInfo &ana = *discovery.GetHeadset(id), &ben = *discovery.GetHeadset("12345_127.0.0.4");
    // Both share the number 12345 and are seen within one step. A name kept for the number alone
    // would show on both.
    ben.GiveName("Row 2");
    EXPECT_EQ(ana.DisplayName() + ben.DisplayName(), "AnaRow 2");
    discovery.RemoveHeadset(id);
    EXPECT_EQ(ben.DisplayName(), "Row 2");
    ben.GiveName("Row 3");
    EXPECT_EQ(ben.DisplayName(), "Row 3");
    discovery.RemoveHeadset(ben.uniqueId);
    discovery.OnHeadsetDiscovered("127.0.0.1", headset.Port(), "Ana", "12345");
    // The names given to Ben do not pass to the other computer with the same number.
    EXPECT_EQ(discovery.GetHeadset(id)->DisplayName(), "Ana");

    // Without a new sighting, a found headset is no longer interactable after 10.1 seconds and is
    // gone after 30.2. One entered by hand stays.
    world.Run(10.1);
    EXPECT_FALSE(discovery.IsHeadsetInteractable(id));
    EXPECT_TRUE(discovery.IsHeadsetInteractable(manual));
    world.Run(20.1);
    EXPECT_EQ(discovery.GetHeadsetsSorted(), std::vector{manual});
    discovery.OnHeadsetDiscovered("127.0.0.1", 3333, "Ana", "12345");
    EXPECT_EQ(discovery.GetHeadsetsSorted().size(), 2u);

    KeyValueStore::Get().SetText("ManualHeadsets", "damaged");
    EXPECT_TRUE(ManualHeadsetStorage::GetAll().empty());
    // The unreadable text is moved to another key, so the next load does not meet it again.
    EXPECT_EQ(KeyValueStore::Get().GetText("ManualHeadsetsDamaged"), "damaged");
    EXPECT_FALSE(KeyValueStore::Get().Has("ManualHeadsets")) << "the log tells it once";
    EXPECT_TRUE(world.Logged("Failed to load manual headsets"));
}

TEST_F(SessionWorld, AHeadsetKeepsTheLastNameFromTheSession) {
    auto& discovery = Object::Create("Station").Add<VelaHeadsetDiscovery>();
    auto nameOf = [&](const char* serial) {
        return discovery.GetHeadset(fmt::format("{}_127.0.0.1", serial))->DisplayName();
    };
    // Anna is in the session before her headset is found, Ben joins after his was; both orders
    // have to give the name.
    auto anna = Join("Anna", "S-1");
    for (auto* serial : {"S-1", "S-2"}) discovery.OnHeadsetDiscovered("127.0.0.1", 3333, "Headset", serial);
    EXPECT_EQ(nameOf("S-2"), "Headset");
    auto ben = Join("Ben", "S-2");
    anna.reset(), ben.reset();
    // Both have left before the names are read, so the names have to come from what was
    // remembered.
    ASSERT_TRUE(Until([] { return Control().GetPlayers().size() == 1; }, {}));
    EXPECT_EQ(nameOf("S-1") + nameOf("S-2"), "AnnaBen");
}

TEST(ManualHeadsetStorage, TakesOnlyAddressesOfFourNumbers) {
    // The sign and the leading blank have to be refused although functions such as std::stoi take
    // them.
    for (auto* wrong : {"192.168.1.256", "192.168.1", "a.b.c.d", "192.168..1", "+1.2.3.4", " 1.2.3.4", ""})
        EXPECT_FALSE(ManualHeadsetStorage::ValidAddress(wrong)) << wrong;
    // Leading zeros are dropped and the number is read as decimal, so 010 is 10 and not 8.
    EXPECT_EQ(ManualHeadsetStorage::ValidAddress("010.1.1.1"), "10.1.1.1");
}
