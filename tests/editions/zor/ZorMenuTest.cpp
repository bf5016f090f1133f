/*
 * Uses the menu as a viewer would, by working its cards and buttons, and compares the visible
 * cards, the texts and the address of the tour that was started. ZorMenuTest gives the menu a
 * server that does not answer, lets the request fail and then raises the data events itself.
 * ZorLoginTest builds on it and puts a working database behind the same menu, so that real logins
 * and stored data can be tried. Login flags, the offline flag and storage paths are static and
 * shared with the menu, so the order in which a test sets them matters.
 */
#include "content/DownloadManager.h"
#include "content/InternetManager.h"
#include "editions/zor/InstalledTours.h"
#include "editions/zor/ZOR_Customization.h"
#include "editions/zor/ZOR_Location.h"
#include "editions/zor/ZOR_MenuManager.h"
#include "editions/zor/ZOR_Preview.h"
#include "engine/base/Texts.h"
#include "engine/pointers/Pointers.h"
#include "foundation/edition/ServiceSettings.h"
#include "foundation/storage/StorageManager.h"
#include "library/StorageIndex.h"
#include "panorama/LoadTourData.h"
#include "services/login/LoginManager.h"
#include "state/tour/Navigator.h"
#include "state/tour/NodeState.h"
#include "support/Archives.h"
#include "support/EditionDatabase.h"
#include "support/WebServer.h"
#include "tour/WayOut.h"
#include "ui/InterfaceWorld.h"
#include "ui/dialogs/DialogManager.h"

namespace lumora {
namespace {

/// A viewer in front of the menu. The test supplies the tours of the account.
struct ZorMenuTest : InterfaceWorld, Navigator {
    // The managers and the library exist before the menu is added, since the menu starts a login
    // on its own. That login has to be over before a test begins, or its failure would arrive in
    // the middle of it.
    ZorMenuTest() {
        content = (world.folder / "Tours/").string();
        StorageManager::internalStoragePath = StorageManager::preferredStoragePath = content;
        Customization::Get().appSettings.useLogin = Customization::Get().appSettings.allowDownload = true;
        // Nothing is expected to listen on this port of the own machine, so requests fail without
        // any network.
        ServiceSettings::Get().databaseUrl = "http://127.0.0.1:1";
        PlugIn();
        DialogManager::Build();
        LoginManager::Build();
        Object::Create("Library").Add<StorageIndex>();
        Object::Create("TourManager").Add<LoadTourData>();
        StateManager::appState = AppState::Menu;
        Object::Create("ZorMenu").Add<ZOR_MenuManager>();
        world.Step();
        // The menu starts a login by itself; wait until it has failed.
        EXPECT_TRUE(world.StepUntil(
            [] { return TextAt("ZOR_Menu/Login/Sheet/Panel/Status").starts_with("El servidor no responde"); }));
    }
    ~ZorMenuTest() override {
        DatabaseClient::Reset();
        StorageManager::internalStoragePath = StorageManager::preferredStoragePath = {};
    }
    // The fixture is the navigator itself, so a tour is only noted, not opened. An empty text
    // means that nothing was started.
    void StartTour(const Address& tour, TourType, bool, std::string_view) override { started = tour.Text(); }

    /// Logs in as the program itself, without an account.
    void LogIn() {
        LoginManager::loggedIn = LoginManager::appLoggedIn = true;
        // The test has no database, so the request fails. The test then supplies the data itself.
        bool failed = false;
        // The subscription ends with this method, before the flag that its listener writes to is
        // gone.
        Subscription listening = data.onDataFailed.Add([&failed] { failed = true; });
        LoginManager::The().onAppLoggedIn();
        // Without this wait the failure could arrive after the data of Receive() and change what
        // the menu shows.
        EXPECT_TRUE(world.StepUntil([&failed] { return failed; }));
    }
    // Raises the events in the order in which a login brings them, locations before tours. Both
    // locations are always sent, so a test decides by its tours which of them gets a card.
    void Receive(std::vector<DB::Tours> tours) {
        data.onLocationsReceived({{.keyword = "lima", .name = "Lima"}, {.keyword = "cusco", .name = "Cusco"}});
        data.onToursReceived(tours);
        world.Run(0.5);
    }
    // Both addresses come from the name: "Market" gives Market/pano.xml to play and Market.zip to
    // download. A copy on the device is looked for in the folder "Market".
    static DB::Tours Tour(std::string sort, std::string location, std::string name) {
        return {.sort = sort,
                .location_keyword = location,
                .tour_url = "http://127.0.0.1:1/" + name + "/pano.xml",
                .package_url = "http://127.0.0.1:1/" + name + ".zip"};
    }
    /// The keys of the visible cards.
    static std::string Cards() {
        // Locations are told by keyword and tours by sort, so "lima cusco" and "1 3" also tell
        // which of the two sheets is open.
        std::vector<std::string> seen;
        for (auto* card : At("ZOR_Menu").GetAllBelow<ZOR_Location>()) seen.push_back(card->locationData.keyword);
        for (auto* card : At("ZOR_Menu").GetAllBelow<ZOR_Preview>()) seen.push_back(card->tourData.sort);
        return Join(seen, " ");
    }
    // A card's object is named after its key, and its child "Face" is what gets pressed. The card
    // has to exist, as the result of the search is not checked.
    void WorkCard(std::string_view key) { Work(*At("ZOR_Menu").FindBelow(key)->Child("Face")); }

    std::string content, started;
    // Created before the body of the constructor runs, so the data component is there when the
    // menu is added.
    ZOR_Customization& data = Object::Create("Data").Add<ZOR_Customization>();
};

using ZorMenuInEveryWay = InEveryWay<ZorMenuTest>;
// Runs each TEST_P below once for every value in everyWay.
INSTANTIATE_TEST_SUITE_P(, ZorMenuInEveryWay, everyWay, testing::PrintToStringParamName());

TEST_P(ZorMenuInEveryWay, ALocationLeadsToItsToursAndBack) {
    LogIn();
    EXPECT_EQ(Cards(), "");
    // Two tours share a location, so the menu should show two cards for three tours.
    Receive({Tour("1", "lima", "Old town"), Tour("2", "cusco", "Market"), Tour("3", "lima", "Harbour")});
    EXPECT_EQ(Cards(), "lima cusco");
    WorkCard("lima");
    EXPECT_EQ(Cards(), "1 3");
    Work("ZOR_Menu/Tours/Sheet/Header/Back");
    WorkCard("cusco");
    // The result tells that there was a panel to leave, so the key is used up by the menu.
    EXPECT_TRUE(WayOut::leaveMenuPanel());
    EXPECT_EQ(Cards(), "lima cusco") << "the back key does the same";
    world.Run(0.3);
    WorkCard("cusco");
    WorkCard("2");
    EXPECT_EQ(started, "http://127.0.0.1:1/Market/pano.xml");
}

TEST_F(ZorMenuTest, ATourOnThisDeviceIsPlayedFromThereAndOfflineNoOtherOne) {
    // An empty file is enough here, because the tour is only looked for and never read.
    WriteFile(content + "Old town/pano.xml", "");
    LogIn();
    // Set after the login and before the data arrives, so the cards are made for a viewer who is
    // offline.
    ZOR_MenuManager::isOffline = true;
    Receive({Tour("1", "lima", "Old town"), Tour("2", "lima", "Market")});
    EXPECT_EQ(Cards(), "lima") << "nothing is left of Cusco";
    WorkCard("lima");
    // Raised while the tours of a location are open; the menu must not jump back to the locations.
    LoginManager::The().onUserLoggedIn();
    EXPECT_EQ(Cards(), "1 2") << "a login that was still under way leads nowhere";
    EXPECT_EQ(At("ZOR_Menu").FindBelow("1")->FindBelow("Line")->Get<Label>()->Text(), "En este dispositivo");
    EXPECT_FALSE(At("ZOR_Menu").FindBelow("1")->FindBelow("Copy")->Active()) << "it could not be fetched again";
    WorkCard("2");
    EXPECT_EQ(started, "");
    WorkCard("1");
    EXPECT_EQ(started, "file://" + content + "Old town/pano.xml");
    // The card was made while the file was there, so this shows that each press looks at the
    // storage again. The noted address is cleared, or the old one would hide a failure.
    std::filesystem::remove(content + "Old town/pano.xml");
    started.clear();
    WorkCard("1");
    EXPECT_EQ(started, "");
    EXPECT_TRUE(world.Logged("File not found") && world.Logged("not available offline"));

    DatabaseClient::SetServerAddress("https://example.org");
    InternetManager::internetAccessible = false;
    Work("ZOR_Menu/Tours/Sheet/Tools/Account");
    EXPECT_EQ(TextAt("ZOR_Menu/Login/Sheet/Panel/Status"), "Modo sin conexión activado.");
    // The flag is static, so it is put back for the tests that follow.
    InternetManager::internetAccessible = true;
}

TEST_F(ZorMenuTest, ADeletedCopyIsOfferedForDownloadAgain) {
    // The edition deletes only what it has claimed and what bears the marker, so both are needed
    // besides the tour itself.
    ASSERT_TRUE(InstalledTours::Claim("http://127.0.0.1:1/Old town.zip", ""));
    for (auto file : {DownloadManager::packageMarker, std::string_view("pano.xml")})
        WriteFile(Path(content) / "Old town" / file, "");
    LogIn();
    Receive({Tour("1", "lima", "Old town")});
    WorkCard("lima");
    Object& card = *At("ZOR_Menu").FindBelow("1");
    // The first press only brings up the question; the copy goes with the second one, on "Delete".
    Work(*card.FindBelow("Copy"));
    Work(*card.FindBelow("Delete"));
    EXPECT_EQ(card.FindBelow("Line")->Get<Label>()->Text(), "");
    EXPECT_EQ(card.FindBelow("Copy")->FindBelow("Icon")->Get<Label>()->Text(), Look::Icon::download);
}

TEST_F(ZorMenuTest, WhatHasArrivedHasItsNameAndIsNotCalledOffAnyMore) {
    WebServer server;
    // The database row below has no name, so the title that the card shows later can only come
    // from this file.
    constexpr const char* tour =
        "<tour title='The old town'><panorama id='a'><input tile0url='a.png'/></panorama></tour>";
    // The delay keeps the download running while the button is pressed a second time.
    server.Serve("/old.zip", {.body = ZipOf({{"pano.xml", tour}}), .delay = 0.5});
    LogIn();
    Receive({{.sort = "1", .location_keyword = "lima", .package_url = server.Address("/old.zip")}});
    WorkCard("lima");
    Object& card = *At("ZOR_Menu").FindBelow("1");
    Work(*card.FindBelow("Copy"));
    // The same button starts the download and, while that is running, asks whether to end it.
    Work(*card.FindBelow("Copy"));
    ASSERT_TRUE(card.FindBelow("Delete")) << "it asks whether to call the download off";
    Object& elsewhere = At("ZOR_Menu/Tours/Sheet/Header/Back");
    // Something outside the card is selected, so that it shows if the card takes the selection
    // when its question disappears.
    Pointers::Get().Select(&elsewhere);
    auto title = [&] { return card.FindBelow("Title")->Get<Label>()->Text(); };
    EXPECT_TRUE(world.StepUntil([&] { return title() == "The old town"; })) << title();
    // Left open, the question would now delete a finished tour instead of ending a download.
    EXPECT_TRUE(world.StepUntil([&] { return !card.FindBelow("Delete"); })) << "the finished tour would go";
    EXPECT_EQ(Pointers::Get().Selected(), &elsewhere) << "the keys stay where they are";
}

TEST_F(ZorMenuTest, WhoeverLooksAtTheAccountStaysThereWhenTheToursArrive) {
    LogIn();
    // The request in LogIn() has failed and nothing was stored, so a notice stands in place of the
    // cards.
    EXPECT_EQ(TextAt("ZOR_Menu/Locations/Sheet/Cards/Notice/Heading"), "No se pudieron cargar los recorridos");
    Work("ZOR_Menu/Locations/Sheet/Tools/Account");
    Receive({Tour("1", "lima", "Old town")});
    // The data is taken over in the background, but the account panel stays open until the viewer
    // leaves it.
    EXPECT_EQ(Cards(), "");
    Work("ZOR_Menu/Login/Sheet/Panel/Buttons/MainMenu");
    EXPECT_EQ(Cards(), "lima");
}

TEST_F(ZorMenuTest, OnlyWhoeverHasNoNameIsAGuest) {
    Object& field = At("ZOR_Menu/Login/Sheet/Panel/Username/Field");
    auto& name = *field.Get<VRInputField>();
    EXPECT_EQ(name.Text(), "guest");
    // Selecting the field takes away the name that stood there for guests; otherwise the text
    // would be put next to it.
    Pointers::Get().Select(&field);
    name.Insert("ann");
    Pointers::Get().Select(nullptr);
    EXPECT_EQ(name.Text(), "ann");
    // An emptied field counts as no name, so the login fills in the guest again.
    name.SetText("");
    Work("ZOR_Menu/Login/Sheet/Panel/Buttons/Login");
    EXPECT_EQ(name.Text(), "guest");
}

TEST_F(ZorMenuTest, AVenueHasItsToursAtOnceAndTheSameOnesStay) {
    // A venue has no choice of locations, so its tours may come without a location and are shown
    // directly.
    data.clientData.catalog = "Venue-Hall";
    LogIn();
    Receive({Tour("1", "", "Hall")});
    EXPECT_EQ(Cards(), "1");
    // A Ref turns false once its object is destroyed. It therefore tells a card that was kept from
    // a new one that looks the same.
    Ref<Object> card = At("ZOR_Menu").FindBelow("1");
    Receive({Tour("1", "", "Hall")});
    EXPECT_TRUE(card);
    Receive({});
    EXPECT_FALSE(card);
    EXPECT_EQ(TextAt("ZOR_Menu/Venue/Sheet/Cards/Notice"), "Todavía no hay nada aquí");
}

/// The same viewer with a database that knows the account "ann".
struct ZorLoginTest : ZorMenuTest {
    // The base constructor has already waited for a login to fail at the old address, and nothing
    // is stored yet, so there is nothing to offer offline. Only then is the menu pointed at the
    // working database.
    ZorLoginTest() {
        EXPECT_FALSE(At(screen + "Buttons/Offline").Get<VRButton>()->Interactable());
        database.AddUser("ann", "s3cret", 7);
        database.SetRows(DB::Clients::table, {{{"username", "ann"}, {"catalog", "basic"}}});
        database.SetRows(DB::Locations::table, {{{"keyword", "lima"}, {"name", "Lima"}}});
        database.SetRows(DB::Tours::table, {{{"catalog", "basic"}, {"sort", "1"}, {"location_keyword", "lima"}}});
        DatabaseClient::SetServerAddress(database.Address());
        ServiceSettings::Get().databaseKey = EditionDatabase::key;
    }
    bool Tells(std::string_view words) {
        return world.StepUntil([&] { return TextAt(screen + "Status").find(words) != std::string::npos; });
    }
    bool Sees(std::string_view cards) {
        return world.StepUntil([&] { return Cards() == cards; });
    }
    // Hides the LogIn() of the base class, so tests of this fixture go through the fields and the
    // button like a viewer.
    void LogIn(std::string_view name, std::string_view password) {
        At(screen + "Username/Field").Get<VRInputField>()->SetText(name);
        At(screen + "Password/Field").Get<VRInputField>()->SetText(password);
        Work(screen + "Buttons/Login");
    }

    const std::string screen = "ZOR_Menu/Login/Sheet/Panel/", account = "ZOR_Menu/Locations/Sheet/Tools/Account";
    EditionDatabase database;
};

TEST_F(ZorLoginTest, AViewerLogsInAndSeesTheSameWithoutANetwork) {
    LogIn("ann", "secret");
    EXPECT_TRUE(Tells("Inicio de sesión fallido."));
    auto& password = *At(screen + "Password/Field").Get<VRInputField>();
    EXPECT_TRUE(password.Active() && password.Text().empty()) << "it can be typed again at once";
    LogIn("ann", "s3cret");
    EXPECT_TRUE(Sees("lima"));

    Work(account);
    // The database now fails each query, so the cards that appear next can only come from the
    // stored data.
    database.Disturb("find", WebServer::Answer{.status = 500});
    Work(screen + "Buttons/Offline");
    EXPECT_TRUE(Sees("lima") && ZOR_MenuManager::isOffline);
    Work(account);
    EXPECT_TRUE(Tells("Modo sin conexión activado."));
    // The queries have to work again before going online, which loads everything anew.
    database.Disturb("find", {});
    Work(screen + "Buttons/Online");
    EXPECT_TRUE(Sees("lima") && !ZOR_MenuManager::isOffline);

    // Guests have no password, and none is sent.
    ZOR_MenuManager::The().LogOut();
    DialogManager::CloseDialogs();
    world.Run(0.5);
    // Spaces and capitals do not matter in the guest's name. The password typed here would be
    // refused if it were sent.
    LogIn(" Guest ", "whatever");
    EXPECT_TRUE(world.StepUntil([] { return LoginManager::appLoggedIn; }));
    // The one refusal is from the wrong password at the beginning, so the guest's login has added
    // none.
    EXPECT_EQ(database.Refusals(), std::vector<std::string>{"login: a wrong password"});
}

TEST_F(ZorLoginTest, WhoseLoginHasExpiredIsAskedForANewOne) {
    LogIn("ann", "s3cret");
    EXPECT_TRUE(Sees("lima"));
    // The database forgets the logins while the menu still believes in its own.
    database.EndLogins();
    // The order matters: going offline shows the stored data without asking the database, and only
    // going online meets the expired login.
    for (const char* button : {"Offline", "Online"}) {
        Work(account);
        Work(screen + "Buttons/" + button);
    }
    EXPECT_TRUE(Tells("Tu sesión ha caducado"));
    EXPECT_FALSE(LoginManager::IsLoggedIn() || DatabaseClient::IsLoggedIn());
    Work(screen + "Buttons/Login");
    EXPECT_TRUE(Sees("lima")) << "name and password stand there still";
}

TEST_F(ZorMenuTest, LoggingOutIsAskedForAndLeavesNothing) {
    // One folder is claimed by the edition and the other belongs to the user; only the first may
    // go.
    ASSERT_TRUE(InstalledTours::Claim("http://127.0.0.1:1/Old town.zip", ""));
    for (Path file : {Path("Old town") / DownloadManager::packageMarker, Path("Mine/pano.xml")})
        WriteFile(Path(content) / file, "");
    LogIn();
    // Leaves a tour in the middle of loading, which logging out has to end.
    NodeState::Begin("hall", 0);
    Receive({Tour("1", "lima", "Old town")});
    Work("ZOR_Menu/Locations/Sheet/Tools/Account");
    Work("ZOR_Menu/Login/Sheet/Panel/Buttons/Logout");
    ASSERT_TRUE(DialogManager::IsDialogOpen("LogoutConfirm"));
    Work(*DialogManager::GetDialog("LogoutConfirm")->GetObject().FindBelow("Yes"));
    EXPECT_FALSE(NodeState::nodesLoading) << "Escape would lead into it";
    ASSERT_TRUE(DialogManager::IsDialogOpen("ResetStorage"));
    // Going back closes the question without an answer, and that must count as a no.
    EXPECT_TRUE(DialogManager::GoBack());
    world.Run(0.5);
    EXPECT_TRUE(exists(Path(content) / "Old town")) << "nobody has asked for that";
    // Opened by hand, since logging out a second time is not possible here.
    DialogManager::The().ShowDialog("ResetStorage");
    world.Run(0.5);
    Work(*DialogManager::GetDialog("ResetStorage")->GetObject().FindBelow("Yes"));
    EXPECT_FALSE(exists(Path(content) / "Old town"));
    EXPECT_TRUE(exists(Path(content) / "Mine"));
    EXPECT_FALSE(LoginManager::IsLoggedIn());
    EXPECT_EQ(At("ZOR_Menu").FindBelow("1"), nullptr);
    EXPECT_FALSE(IsThere("ZOR_Menu/Login/Sheet/Panel/Buttons/MainMenu"));
    // The second round has no claimed tour left, so logging out must not ask about the storage.
    LogIn();
    Work("ZOR_Menu/Locations/Sheet/Tools/Account");
    Work("ZOR_Menu/Login/Sheet/Panel/Buttons/Logout");
    Work(*DialogManager::GetDialog("LogoutConfirm")->GetObject().FindBelow("Yes"));
    EXPECT_FALSE(DialogManager::IsDialogOpen("ResetStorage")) << "nothing is left to delete";
}

} // namespace
} // namespace lumora
