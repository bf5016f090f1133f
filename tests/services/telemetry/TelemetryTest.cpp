#include "content/InternetManager.h"
#include "engine/net/UdpSocket.h"
#include "foundation/edition/ServiceSettings.h"
#include "foundation/ports/AppInfo.h"
#include "foundation/ports/EventManager.h"
#include "services/ServedEdition.h"
#include "services/telemetry/GoogleAnalytics.h"
#include "services/telemetry/Loggly.h"
#include "services/telemetry/MatomoAnalytics.h"
#include "services/telemetry/RemoteLogSender.h"
#include "state/tour/NodeState.h"
#include "state/tour/TourState.h"

namespace lumora {
namespace {

struct Telemetry : ServedEdition {
    Telemetry() {
        AppInfo::userDeviceSerial = "SERIAL-7";
        ServiceSettings::Get().logglyUrl = server.Address("/inputs/{token}/tag/x");
        ServiceSettings::Get().logglyToken = "a-token";
        server.Plain().Serve("/inputs/a-token/tag/x", {});
        server.Answer("/diagnostics/error-report.php", {});
    }
    ~Telemetry() override {
        TourState::Reset();
        NodeState::Reset();
    }
    std::vector<std::string> Bodies() {
        std::vector<std::string> bodies;
        for (auto& request : server.Plain().Requests())
            if (request.target.starts_with("/inputs")) bodies.push_back("&" + request.body + "&");
        return bodies;
    }
    bool Sent(size_t count) {
        return world.StepUntil([&] { return Bodies().size() >= count; });
    }
    /// Waits until all requests are answered, including those that follow from them.
    bool Quiet() {
        auto answered = [] { return detail::Awaited::count == 0; };
        bool first = world.StepUntil(answered);
        world.Run(1);
        return first && world.StepUntil(answered);
    }
    std::vector<std::string> Counted() {
        std::vector<std::string> targets;
        for (auto& request : server.Plain().Requests())
            if (request.target.starts_with("/matomo.php")) targets.push_back(UnescapeUrl(request.target) + "&");
        return targets;
    }
};

TEST_F(Telemetry, LinesLeaveOneByOneAndErrorsAlsoAsReports) {
    Loggly::Build();
    TourState::SetTour(Address::OfTour("https://ann:pw@x/pano.xml?key=secret"));
    Log::Info("one & two");
    Log::Info("one & two");
    Log::Exception("Here.Now", std::runtime_error("broke"));
    for (int i = 0; i < 3; i++) Log::Error("again");
    ASSERT_TRUE(Sent(3) && Quiet());
    auto bodies = Bodies();
    ASSERT_EQ(bodies.size(), 3u);
    EXPECT_TRUE(bodies[0].starts_with("&LEVEL=Log&Message=one%20%26%20two&Repeat_Count=0&")) << bodies[0];
    EXPECT_EQ(bodies[0].find("secret"), bodies[0].npos);
    EXPECT_NE(bodies[1].find("&LEVEL=Exception&"), bodies[1].npos);
    auto reports = server.Taken("/diagnostics/error-report.php");
    ASSERT_EQ(reports.size(), 1u);
    EXPECT_EQ(reports[0]["device_serial"], "SERIAL-7");
    EXPECT_EQ(reports[0]["tour_xml"].get<std::string>().find("secret"), std::string::npos);
    EXPECT_TRUE(world.Logged("broke") && world.Logged("again") && !world.Logged("a-token"));
}

TEST_F(Telemetry, TheSameErrorLeavesOnceInFiveMinutes) {
    Loggly::Build();
    world.Run(290);
    Log::Error("again");
    ASSERT_TRUE(Sent(1));
    world.Run(20); // the count starts again in this time
    Log::Error("again");
    world.Run(290);
    Log::Error("again");
    ASSERT_TRUE(Sent(2) && Quiet());
    EXPECT_NE(Bodies()[1].find("&Repeat_Count=1&"), std::string::npos) << Bodies()[1];
    EXPECT_TRUE(world.Logged("again"));
}

TEST_F(Telemetry, NothingLeavesBeforeConsentNorOnceItIsTakenBack) {
    Customization::Get().privacySettings.usePrivacyConsent = true;
    edition.useAnalytics = true;
    edition.matomoEndPoint = ServiceSettings::Get().measurementUrl = server.Address();
    edition.matomoAppUrl = "https://app";
    edition.matomoSiteId = 3;
    ServiceSettings::Get().measurementId = "G-1";
    Loggly::Build();
    MatomoAnalytics::Build();
    GoogleAnalytics::Build();
    auto live = [&](const char* name) {
        Log::Info("{}", name);
        Log::Exception(name, std::runtime_error("broke"));
        EventManager::onTourBeforeNodeChanged("a", "");
        world.Run(1);
    };
    live("before");
    EXPECT_TRUE(server.Plain().Requests().empty());
    preferences.consentDataStorage.SetForThisRun(true);
    live("with");
    ASSERT_TRUE(world.StepUntil([&] {
        return Bodies().size() > 2 && Counted().size() == 1 &&
               server.Taken("/diagnostics/error-report.php").size() == 1;
    }));
    ASSERT_TRUE(Quiet());
    size_t before = server.Plain().Requests().size();
    server.Plain().Serve("/inputs/a-token/tag/x", {.delay = 0.3});
    Log::Info("is on its way");
    Log::Info("waits");
    preferences.consentDataStorage.SetForThisRun(false);
    live("after");
    ASSERT_TRUE(world.StepUntil([&] { return server.Plain().Requests().size() > before; }));
    std::this_thread::sleep_for(std::chrono::milliseconds(400)); // long enough for the answer
    world.Run(1);
    EXPECT_EQ(server.Plain().Requests().size(), before + 1);
    EXPECT_TRUE(world.Logged("broke"));
}

TEST_F(Telemetry, AFloodIsCutAndAServerThatFailsIsLeftAlone) {
    Loggly::Build();
    for (int i = 0; i < 60; i++) Log::Info("line {}", i);
    ASSERT_TRUE(Sent(51));
    Log::Info("the next one tells");
    ASSERT_TRUE(Sent(52));
    EXPECT_NE(Bodies()[1].find("Dropped_Since_Last=9&"), std::string::npos) << Bodies()[1];
    for (int i = 0; i < 200; i++) {
        Log::Info("more {}", i);
        ASSERT_TRUE(Sent(std::min<size_t>(size_t(53 + i), 192)));
    }
    world.Run(1);
    EXPECT_NE(Bodies().back().find("Limit%20of%20logmessages%20reached%3A%20200"), std::string::npos);

    world.Run(300);
    server.Plain().Serve("/inputs/a-token/tag/x", {.status = 500});
    size_t before = Bodies().size();
    Log::Info("unheard");
    ASSERT_TRUE(Sent(before + 1));
    world.Run(1);
    Log::Info("not sent");
    world.Run(1);
    EXPECT_EQ(Bodies().size(), before + 1);
}

TEST_F(Telemetry, VisitsAreCountedWithoutTellingWhereTheTourLiesOrWhoseDeviceThisIs) {
    edition.useAnalytics = true;
    edition.matomoEndPoint = server.Address();
    edition.matomoAppUrl = "https://app";
    edition.matomoSiteId = 3;
    MatomoAnalytics::Build();
    TourState::SetTour(Address::OfTour("file:///home/ann/small/pano.xml"));
    TourState::open.panoDict["a"].Set("userdata_title", "The hall");
    EventManager::onTourBeforeNodeChanged("a", "");
    ASSERT_TRUE(world.StepUntil([&] { return Counted().size() == 1; }));
    EventManager::onVideoEvent("https://x/film.mp4?token=1", "Film", "Open", 12.9f);
    ASSERT_TRUE(world.StepUntil([&] { return Counted().size() == 2; }));
    EventManager::onAnalytics("hotspotClick", {{"title", "Door"}});
    ASSERT_TRUE(world.StepUntil([&] { return Counted().size() == 3; }));
    auto has = [](const std::string& text, const char* part) { return text.find(part) != text.npos; };
    auto counted = Counted();
    EXPECT_TRUE(has(counted[0], "&url=https://app/small/index.html#a&action_name=The hall&")) << counted[0];
    EXPECT_TRUE(has(counted[1], "&e_c=Video&e_a=Open&e_n=Film&e_v=12&") && !has(counted[1], "token=1")) << counted[1];
    EXPECT_TRUE(has(counted[2], "&e_a=hotspotClick&e_n=Door&")) << counted[2];
    for (auto& each : counted) EXPECT_FALSE(has(each, "ann") || has(each, "SERIAL"));
}

TEST_F(Telemetry, ADevelopersMachineReadsAlong) {
    UdpSocket receiver;
    receiver.Open();
    LumoraConfig::Get().enableRemoteLog = true;
    WriteFile(Folders::Data() / "remote_log.txt", fmt::format(" 127.0.0.1 \n{}\n", receiver.Port()));
    RemoteLogSender::Build();
    auto next = [&] { return receiver.Receive(5).value_or(UdpSocket::Datagram()).data; };
    EXPECT_TRUE(next().starts_with("===SESSION_START===\n"));
    next();
    Log::Warning("unheard");
    Log::Info("{}", std::string(7900, 'a') + "Ä" + std::string(2000, 'b'));
    std::string line = next();
    EXPECT_TRUE(line.starts_with("[LOG] ") && line.ends_with("b\n...[TRUNCATED]...")) << line.size();
    std::string letters;
    for (int i = 0; i < 5000; i++) letters += "Ä";
    for (auto* start : {"", "x"}) EXPECT_TRUE(IsUtf8(RemoteLogSender::Shortened(start + letters)));
}

} // namespace
} // namespace lumora
