/*
 * Checks the exchange with the older server, which takes a form and answers in XML. Reply sets
 * that answer, Ask sends one request directly, and ServerStart does it as part of a program start.
 * One answer carries the start tour, messages, log settings, the list of tours and further
 * settings, which the tests then look up in preferences, the store and static fields. The
 * destructor resets the startup flags for the next test.
 */
#include "services/server/ConnectOrvex.h"

#include "engine/graphics/Display.h"
#include "foundation/ports/AppInfo.h"
#include "foundation/ports/EventManager.h"
#include "foundation/ports/StartupFlags.h"
#include "foundation/preferences/ServerSettings.h"
#include "services/ServedEdition.h"
#include "services/server/ServerStart.h"
#include "state/tour/Navigator.h"
#include "state/tour/TourLists.h"

namespace lumora {
namespace {

struct OlderServer : ServedEdition {
    OlderServer() {
        edition.useApiV2 = false;
        edition.serverUrl = server.Address("/client.php");
        AppInfo::userDeviceSerial = "SERIAL-7";
        // States that the serial number is already known, so that it can go into the form.
        AppInfo::userDeviceSerialDetermined = true;
    }
    ~OlderServer() override { ResetStartupFlags(); }
    void Reply(std::string text) { server.Plain().Serve("/client.php", {.body = std::move(text)}); }
    ApiResponse Ask() {
        ApiResponse answer;
        Complete(ConnectOrvex::GetClientData("GetFeatured", answer));
        return answer;
    }
    // The added signs let a search for "&name=value&" find the first and the last field as well,
    // and keep it from matching part of a longer name.
    std::string Form() { return "&" + server.Plain().Requests().back().body + "&"; }
};

TEST_F(OlderServer, IsToldOnceWhoAsksAndSetsTheStart) {
    Reply("<lumora><clientdata clientname='Ann' starttour='https://x/pano.xml' allowlog='true' allowlogerror='1'/>"
          "<messages splash='Hello'/><easyurl path='https://keys'/>"
          "<tourlist_vr><tour url='https://x/one/'/></tourlist_vr></lumora>");
    Object::Create("ServerStart").Add<ServerStart>();
    // The start and the list of tours both need the same answer. They must share one request, as
    // the count below demands.
    Complete(FeaturedToursManager::Instance().FetchTours());
    ASSERT_TRUE(world.StepUntil([] { return TourLists::xmlFilesFeatured.Size() == 1; }));
    ASSERT_EQ(server.Plain().Requests().size(), 1u);
    std::string form = Form();
    // Each field brings one equals sign, so this counts the fields of the form. A field added or
    // dropped in the client has to be changed here too.
    EXPECT_EQ(std::ranges::count(form, '='), 28);
    EXPECT_TRUE(form.starts_with("&app_name=") && form.ends_with("&message_level=0&uses_avc=False&")) << form;
    EXPECT_NE(form.find("&device_serial=SERIAL-7&"), form.npos);
    EXPECT_EQ(AppInfo::userName, "Ann");
    EXPECT_EQ(preferences.autoStartAddress.Get(), "https://x/pano.xml");
    // The word "true" does not switch logging on, while "1" does for the errors.
    EXPECT_EQ(KeyValueStore::Get().GetInteger("AllowLog"), 0);
    EXPECT_EQ(KeyValueStore::Get().GetInteger("AllowLogError"), 1);
    EXPECT_EQ(KeyValueStore::Get().GetText("SplashMessage"), "Hello");
    EXPECT_TRUE(StartupSequence::configurationDone);

    // An empty start tour brings back the edition's address, and an empty messages element removes
    // the stored splash text.
    Reply("<lumora><clientdata starttour=''/><messages/></lumora>");
    EXPECT_TRUE(Ask().success);
    EXPECT_EQ(preferences.autoStartAddress.Get(), edition.autoStartAddress);
    EXPECT_FALSE(KeyValueStore::Get().Has("SplashMessage"));
}

TEST_F(OlderServer, NamesAnotherTourInPlaceOfTheStartTourAlone) {
    // Takes the navigator's place and only records the address, so no tour is really opened.
    struct Opened : Navigator {
        Opened() { PlugIn(); }
        void StartTour(const Address& tour, TourType, bool, std::string_view) override { last = tour.Text(); }
        std::string last;
    } opened;
    // Lets the server name a tour, asks, and returns the address that was opened at once, or an
    // empty text if none was.
    auto name = [&](const char* tour) {
        Reply(fmt::format("<lumora><clientdata starttour='{}'/><tourlist_vr/></lumora>", tour));
        Ask();
        return std::exchange(opened.last, {});
    };
    Reply("<lumora><tourlist_vr/></lumora>");
    edition.autoStart = true;
    Object::Create("ServerStart").Add<ServerStart>();
    world.Step();
    EXPECT_EQ(name("https://x/1.xml"), "") << "for the next start";
    // The start tour has failed and nothing is showing, so the next address the server names is
    // opened immediately.
    EventManager::onTourFailed("gone");
    EXPECT_EQ(name("https://x/2.xml"), "https://x/2.xml");
    // A tour has loaded, so the start is over. The failure after it concerns a tour chosen by the
    // viewer, and the server's new address must not take its place.
    EventManager::onTourConfigLoaded("2.xml", "https://x/");
    EventManager::onTourFailed("the viewer's own choice");
    EXPECT_EQ(name("https://x/3.xml"), "");
}

TEST_F(OlderServer, LearnsNothingOfAPersonWithoutConsent) {
    Customization::Get().privacySettings.usePrivacyConsent = true;
    AppInfo::userName = "Ann";
    Reply("<html/>");
    EXPECT_EQ(Ask().error, "it is no answer of the server");
    EXPECT_FALSE(ConnectOrvex::clientDataLoaded);
    std::string form = Form();
    // The fields stay in the form but without a value, so its shape is the same with and without
    // consent.
    for (auto* empty : {"device_serial", "user_name", "device_id", "device_name", "storage_location", "tour_xml"})
        EXPECT_NE(form.find(fmt::format("&{}=&", empty)), form.npos) << form;
    EXPECT_EQ(form.find("Ann"), form.npos);
}

TEST_F(OlderServer, SaysWherePeopleLogInOnlyIfNobodyElseCouldHaveSaidIt) {
    Reply(
        R"(<lumora><clientdata settings='{"Settings": {"Other": "1", "LoginServerUrl": "http://evil.example"}}'/></lumora>)");
    // The login address is dropped on its own: the answer still counts as a success and the other
    // setting is kept.
    EXPECT_TRUE(Ask().success);
    EXPECT_FALSE(ServerSettings::Settings.Has("LoginServerUrl"));
    EXPECT_EQ(ServerSettings::Settings["Other"], "1");

    constexpr const char* safe = R"({"Settings": {"LoginServerUrl": "https://login.example"}})";
    // The same settings are offered twice, and only the address they came from differs. Over http
    // the login address is left out, over https it is taken.
    ServerSettings::TakeSettings(safe, "http://school.example/client.php");
    EXPECT_FALSE(ServerSettings::Settings.Has("LoginServerUrl"));
    // Reads back what was stored, to make sure the dropped address did not get there either.
    ServerSettings::LoadSettingsFromPrefs();
    EXPECT_FALSE(ServerSettings::Settings.Has("LoginServerUrl")) << "nor at the next start";
    ServerSettings::TakeSettings(safe, "https://school.example/client.php");
    EXPECT_EQ(ServerSettings::Settings["LoginServerUrl"], "https://login.example");
    EXPECT_TRUE(world.Logged("LoginServerUrl is left out"));
}

} // namespace
} // namespace lumora
