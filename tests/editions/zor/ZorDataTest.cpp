/*
 * Logs accounts in against a small database server and checks what the edition then offers, stores
 * and deletes. A login makes the data component ask for the account's row, then for its locations
 * or its venue, then for its tours, and each answer arrives as an event. The fixture writes these
 * events into one string that ends with "tours" or "failed", so a test compares a whole exchange
 * at once. The storage paths and settings are static, so they are set before the first step and
 * the paths are cleared again afterwards.
 */
#include "content/DownloadManager.h"
#include "editions/zor/InstalledTours.h"
#include "editions/zor/ZOR_Customization.h"
#include "foundation/edition/ServiceSettings.h"
#include "library/StorageIndex.h"
#include "services/login/LoginManager.h"
#include "support/EditionDatabase.h"
#include "support/FreshDevice.h"

#include <gtest/gtest.h>

namespace lumora {
namespace {

struct ZorDataTest : testing::Test {
    // The members exist before this body runs, so the paths can be taken from the device's folder
    // and the listeners can be added to the data component. Nothing is stepped until all settings,
    // rows and listeners are in place.
    ZorDataTest() {
        StorageManager::internalStoragePath = StorageManager::preferredStoragePath =
            (device.folder / "Tours/").string();
        Customization::Get().appSettings.useLogin = true;
        ServiceSettings::Get().databaseUrl = database.Address();
        ServiceSettings::Get().databaseKey = EditionDatabase::key;
        Preferences::Init();
        LoginManager::Build();
        Object::Create("Library").Add<StorageIndex>();
        database.AddUser("ann", "s3cret", 7);
        database.AddUser("ben", "s3cret", 8);
        // The two accounts take different ways. The catalogue of ann has no venue, so she is told
        // the locations; that of ben has a row among the venues, so he is told the venue instead.
        database.SetRows(DB::Clients::table, {{{"username", "ann"}, {"catalog", "basic"}, {"login_first", ""}},
                                              {{"username", "ben"}, {"catalog", "Venue-Hall"}}});
        database.SetRows(DB::Locations::table, {{{"keyword", "lima"}, {"name", "Lima"}}});
        database.SetRows(DB::Venues::table, {{{"catalog", "Venue-Hall"}, {"name", "The hall"}}});
        database.SetRows(DB::Tours::table, {Tour("basic", "1", "alp.zip"), Tour("basic", "2", "sea.zip"),
                                            Tour("Venue-Hall", "3", "hall.zip")});
        // Any number of rows other than one is written as "?", so a wrong count shows in the
        // comparison.
        data.onLocationsReceived.Add(data,
                                     [this](auto& rows) { heard += rows.size() == 1 ? rows[0].name + " " : "? "; });
        data.onVenueReceived.Add(data, [this](auto& venue) { heard += venue.name + " "; });
        data.onToursReceived.Add(data, [this](auto& tours) {
            // Tours 1 and 2 become "1 2 tours". The closing word has no space after it, because
            // Heard() looks for it at the very end.
            for (auto& tour : tours) heard += tour.sort + " ";
            heard += "tours";
        });
        data.onDataFailed.Add(data, [this] { heard += "failed"; });
        device.Step();
    }
    // This body runs before the members are destroyed, so the client lets go while the database is
    // still there.
    ~ZorDataTest() override {
        DatabaseClient::Reset();
        StorageManager::internalStoragePath = StorageManager::preferredStoragePath = {};
    }

    static Json Tour(const char* catalog, const char* sort, const char* package) {
        return {{"catalog", catalog}, {"sort", sort}, {"package_url", std::string("https://example.org/") + package}};
    }
    std::string AfterLogin(const char* name) {
        LoginManager::The().UserLogin(name, "s3cret");
        return Heard();
    }
    std::string Heard() {
        // The text is taken out, not copied. Otherwise the next wait would end at once on the
        // closing word of the last one.
        EXPECT_TRUE(device.StepUntil([this] { return heard.ends_with("tours") || heard.ends_with("failed"); }));
        return std::exchange(heard, {});
    }

    // Declared first and therefore destroyed last, because the other members are used within its
    // world.
    FreshDevice device;
    EditionDatabase database;
    ZOR_Customization& data = Object::Create("Data").Add<ZOR_Customization>();
    std::string heard;
};

TEST_F(ZorDataTest, AnAccountSeesItsCatalogueAndKeepsItWithoutANetwork) {
    EXPECT_FALSE(data.LoadOfflineClientData());
    EXPECT_EQ(AfterLogin("ann"), "Lima 1 2 tours");
    // The time of the login may be written after the tours have arrived, so the row has to be
    // waited for.
    ASSERT_TRUE(device.StepUntil([&] { return database.Rows(DB::Clients::table)[0].contains("login_last"); }));
    // The row began with an empty text here, so its length shows that the first login has filled
    // it in.
    EXPECT_EQ(database.Rows(DB::Clients::table)[0].at("login_first").get<std::string>().size(), 19);

    // If an answer is missing or wrong, the stored data is kept.
    database.Disturb("find", {{.status = 500}});
    // Called directly, this repeats the requests without a new login.
    data.LoggedIn();
    EXPECT_EQ(Heard(), "failed");
    EXPECT_TRUE(ZOR_Customization::HasOfflineData());
    EXPECT_TRUE(data.LoadOfflineClientData());
    EXPECT_EQ(Heard(), "Lima 1 2 tours");
    database.Disturb("find", {});

    EXPECT_EQ(AfterLogin("ben"), "The hall 3 tours");
    EXPECT_TRUE(data.clientData.HasVenue());
    // The stored data is now that of ben; nothing of ann's is mixed into it.
    EXPECT_TRUE(data.LoadOfflineClientData());
    EXPECT_EQ(Heard(), "The hall 3 tours");
    ZOR_Customization::ForgetOfflineData();
    EXPECT_FALSE(ZOR_Customization::HasOfflineData() || data.LoadOfflineClientData());
    EXPECT_EQ(database.Refusals(), std::vector<std::string>());
}

TEST_F(ZorDataTest, AFirstLoginMakesTheAccountsRow) {
    database.AddUser("cleo", "s3cret", 9);
    // Without a catalogue the account gets the locations but no tours, so no number stands before
    // the closing word.
    EXPECT_EQ(AfterLogin("cleo"), "Lima tours");
    auto rows = database.Rows(DB::Clients::table);
    ASSERT_EQ(rows.size(), 3);
    EXPECT_EQ(rows[2].at("user_id"), 9);
    EXPECT_FALSE(rows[2].contains("catalog")) << "an account may not choose what it sees";
}

TEST_F(ZorDataTest, OnlyWhatTheEditionHasInstalledIsEverDeleted) {
    Path tours = StorageManager::preferredStoragePath;
    // The claim comes before the folder is made, because a folder that exists without a claim is
    // refused, as "mine" is below. The marker then stands for a finished download.
    auto install = [&](const std::string& name, const char* catalogue) {
        EXPECT_TRUE(InstalledTours::Claim("https://example.org/" + name + ".zip", catalogue));
        WriteFile(tours / name / DownloadManager::packageMarker, "{}");
    };
    // The account's list names alp.zip but not the other two, so these could both go; only "gone"
    // still has its marker.
    for (const char* name : {"alp", "gone", "replaced"}) install(name, "basic");
    install("of Ben", "Venue-Hall");
    // Two tours of a user, one of them in the place of a downloaded tour, and a tour of another edition.
    remove(tours / "replaced" / DownloadManager::packageMarker);
    for (const char* name : {"replaced/pano.xml", "mine/pano.xml", "Autostart/pano.xml"}) WriteFile(tours / name, "x");
    WriteFile(tours / "other" / DownloadManager::packageMarker, "{}");
    EXPECT_FALSE(InstalledTours::Claim("https://example.org/mine.zip", "basic"));

    EXPECT_EQ(AfterLogin("ann"), "Lima 1 2 tours");
    auto there = [&](const char* name) { return exists(tours / name); };
    EXPECT_FALSE(there("gone"));
    // Each stays for its own reason: "alp" is in the list, "replaced" has lost its marker, "mine"
    // and "Autostart" have neither marker nor claim, "other" has a marker but no claim, and "of
    // Ben" was claimed for another catalogue.
    for (const char* name : {"alp", "replaced", "mine", "Autostart", "other", "of Ben"})
        EXPECT_TRUE(there(name)) << name;
    EXPECT_TRUE(InstalledTours::IsInstalled("https://example.org/alp.zip?v=2"));

    // Decoded and without the ending, the last part of these addresses is empty or only dots,
    // which would mean the tours folder itself or the one above it. No folder may come of them.
    for (const char* address : {"https://example.org/", "https://example.org/..zip", "https://example.org/...zip", "",
                                "https://example.org/..%2F..%2F.zip", "https://example.org/%2e%2e"}) {
        EXPECT_EQ(InstalledTours::FolderFor(address), "") << address;
        EXPECT_FALSE(InstalledTours::Claim(address, "basic") || InstalledTours::Delete(address)) << address;
    }
    EXPECT_EQ(InstalledTours::FolderFor("https://example.org/..%2F..%2Fsea.zip"), (tours / "sea/").string());
    EXPECT_EQ(AfterLogin("ben"), "The hall 3 tours");
    // A login clears up its own catalogue only: the list of ben lacks his old tour, while "alp"
    // belongs to the catalogue of ann.
    EXPECT_TRUE(there("alp") && !there("of Ben"));
    InstalledTours::DeleteAll();
    EXPECT_FALSE(there("alp"));
    EXPECT_TRUE(there("mine"));
}

TEST_F(ZorDataTest, TheDatabaseExchangesPictures) {
    database.Plain().Serve("/my_view.PNG", {.body = EncodePng(Image(3, 2))});
    auto row = [&](const char* keyword, int version, std::string value) {
        return Json{{"keyword", keyword}, {"version", version}, {"value", std::move(value)}};
    };
    // The last two rows must give no picture: one value is a file on the device, and the other
    // keyword would lead out of the folder of the cache.
    database.SetRows(DB::Customization::table,
                     {row("my_view", 3, database.Address("/my_view.PNG")), row("greeting", 1, "Hello"),
                      row("local", 1, "file:///etc/logo.png"), row("../../out", 1, database.Address("/my_view.PNG"))});
    Picture& logo = Rectangle::Create("Logo", Object::Create("Menu")).GetObject().Add<Picture>();
    CustomImage image;
    image.keyword = "my_view";
    // This is the path of the object created above, whose picture is to be exchanged.
    image.object = "Menu/Logo";
    data.customImages = {image};
    EXPECT_EQ(AfterLogin("ann"), "Lima 1 2 tours");
    ASSERT_TRUE(device.StepUntil([&] { return device.LogText().find("leaves the cache") != std::string::npos; }));
    EXPECT_TRUE(logo.GetTexture());
    EXPECT_EQ(data.CustomPicture("my_view"), logo.GetTexture());
    EXPECT_FALSE(data.CustomPicture("local") || data.CustomPicture("../../out"));

    // At the next start the picture is shown even before a login.
    logo.SetTexture(nullptr);
    // A second component stands for the next start. The texture was taken away before, so one that
    // appears now was set by the new component.
    data.GetObject().Destroy();
    device.Step();
    auto& next = Object::Create("Data").Add<ZOR_Customization>();
    next.customImages = {image};
    EXPECT_TRUE(device.StepUntil([&] { return logo.GetTexture() != nullptr; }));
}

} // namespace
} // namespace lumora
