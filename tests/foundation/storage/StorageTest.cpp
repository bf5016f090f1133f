/*
 * Checks where tours, settings, templates and results are stored, and how addresses are turned
 * into paths and back. Each test lays out folders in a temporary home and calls Init, which
 * chooses the paths that StorageManager then holds in static fields and that the address functions
 * read. Calling Init again plays the next start of the program: choices and counters survive in
 * KeyValueStore, which is closed after each test. AddressesFindTheirWay and the tests like it
 * therefore need Init first, whereas taking an address apart needs no folders at all.
 */
#include "foundation/edition/Customization.h"
#include "foundation/ports/Dialogs.h"
#include "foundation/preferences/Preferences.h"
#include "foundation/storage/Addresses.h"
#include "foundation/storage/StorageManager.h"

#include "LUMO-Skin-Core/SealedText.h"
#include "engine/base/Files.h"
#include "engine/base/KeyValueStore.h"
#include "engine/base/Log.h"
#include "engine/base/Texts.h"
#include "foundation/storage/PersonalData.h"
#include "support/TemporaryFolder.h"

#include <gtest/gtest.h>

namespace lumora {

class StorageTest : public testing::Test {
protected:
    // The card exists but has no Tours folder, so tours go to the documents folder until a test
    // creates card/Tours.
    void SetUp() override {
        Log::SetTerminal(false);
        Folders::SetData(home / "data");
        std::filesystem::create_directories(home / "documents");
        std::filesystem::create_directories(home / "card");
        Customization::Get().Reset();
        settings.localStorageSubFolder = "Tours";
    }
    void TearDown() override {
        Customization::Get().Reset();
        KeyValueStore::Close();
        Folders::SetData({});
    }
    std::string In(const char* folder) const { return (home / folder).string(); }
    void Init() { StorageManager::Init({In("documents"), {In("card")}}); }

    TemporaryFolder home;
    AppSettings& settings = Customization::Get().appSettings;
};

TEST_F(StorageTest, ToursLieWhereUsersFindThem) {
    Init();
    EXPECT_EQ(StorageManager::preferredStoragePath, In("documents/Tours/"));
    EXPECT_TRUE(std::filesystem::exists(home / "documents/Tours/.nomedia"));
    EXPECT_FALSE(StorageManager::externalFound) << "nothing is made on a card";

    std::filesystem::create_directories(home / "card/Tours");
    Init();
    EXPECT_EQ(StorageManager::preferredStoragePath, In("card/Tours/"));
    // Equality is the boundary case: a target level that just reaches forceHiddenStorageLevel
    // already rules out the card, although card/Tours exists.
    settings.currentAndroidTargetLevel = settings.forceHiddenStorageLevel;
    Init();
    EXPECT_FALSE(StorageManager::externalFound);
    EXPECT_EQ(StorageManager::preferredStoragePath, In("documents/Tours/"));

    settings.useWindowsDocuments = false;
    Init();
    EXPECT_EQ(StorageManager::preferredStoragePath, In("data/Tours/"));
    settings.useWindowsDocuments = true;
    // The data folder is the last resort, used when documents are switched off and also when their
    // folder does not exist.
    std::filesystem::remove_all(home / "documents");
    Init();
    EXPECT_EQ(StorageManager::preferredStoragePath, In("data/Tours/"));
}

TEST_F(StorageTest, ToursStayWhereTheyAreWhenAFolderForDocumentsAppears) {
    std::filesystem::remove_all(home / "documents");
    settings.autoStart = true;
    Init();
    std::filesystem::create_directories(home / "documents");
    Init();
    EXPECT_EQ(StorageManager::preferredStoragePath, In("documents/Tours/")) << "nothing is lost yet";
    // One tour is enough to hold the data folder against an empty documents folder. Once both hold
    // a tour, the documents folder wins again.
    WriteFile(home / "data/Tours/hall/pano.xml", "");
    Init();
    EXPECT_EQ(StorageManager::preferredStoragePath, In("data/Tours/"));
    WriteFile(home / "documents/Tours/yard/pano.xml", "");
    Init();
    EXPECT_EQ(StorageManager::preferredStoragePath, In("documents/Tours/")) << "they are used by now";
}

TEST_F(StorageTest, AChosenFolderStays) {
    Init();
    std::filesystem::create_directories(home / "mine");
    int changes = 0;
    auto heard = StorageManager::OnStorageChanged.Add([&] { changes++; });
    StorageManager::SetFolder(In("mine"));
    // Choosing the folder that is already in use must not raise the event a second time.
    StorageManager::SetFolder(In("mine"));
    EXPECT_EQ(changes, 1);
    std::filesystem::create_directories(home / "card/Tours");
    Init();
    EXPECT_EQ(StorageManager::preferredStoragePath, In("mine/")) << "though there is a card";
    // The card's folder has to go as well, or the fallback from the lost choice would be the card
    // and not the documents folder.
    std::filesystem::remove_all(home / "card/Tours");
    std::filesystem::remove_all(home / "mine");
    Init();
    EXPECT_EQ(StorageManager::preferredStoragePath, In("documents/Tours/"));
    EXPECT_EQ(StorageManager::missingStoragePath, In("mine/"));
    StorageManager::SetFolder(In("documents/Tours"));
    // Two checks in one comparison: the missing path must be empty and the count 2, which gives ""
    // + "2". The count also shows that falling back within Init raised no change.
    EXPECT_EQ(StorageManager::missingStoragePath + std::to_string(changes), "2") << "the menu no longer names it";
}

TEST_F(StorageTest, AnEmptyChoiceLeadsBackToTheUsualFolder) {
    std::filesystem::create_directories(home / "mine");
    // The second round adds card/Tours, which makes the card the usual folder. Each round tries a
    // foreign folder and the usual folder itself as the explicit choice, since clearing either
    // must end in the same place.
    for (auto* usual : {"documents/Tours/", "card/Tours/"}) {
        std::filesystem::create_directories(home / usual);
        Init();
        for (std::string chosen : {In("mine/"), In(usual)}) {
            StorageManager::SetFolder(chosen);
            Init();
            EXPECT_EQ(StorageManager::preferredStoragePath, chosen);
            StorageManager::SetFolder({});
            EXPECT_EQ(StorageManager::preferredStoragePath, In(usual)) << "at once";
            Init();
            EXPECT_EQ(StorageManager::preferredStoragePath, In(usual)) << "and after a new start";
        }
    }
}

TEST_F(StorageTest, TheSettingsFileFixesSettingsAndTemplatesButNotWhereResultsLie) {
    settings.menuSettingsFile = "vr.xml";
    // Starts anew and returns the settings and templates paths with the home folder cut off, such
    // as "documents/Tours/ data/". On every call it also checks that configPath stays in the data
    // folder, wherever the settings file lies.
    auto places = [this] {
        Init();
        EXPECT_EQ(StorageManager::configPath, In("data/"));
        return Replace(StorageManager::settingsPath + " " + StorageManager::templatesPath, In(""), "");
    };
    EXPECT_EQ(places(), "documents/Tours/ data/");
    std::filesystem::create_directories(home / "card/Tours");
    WriteFile(home / "card/Tours/vr.xml", "");
    EXPECT_EQ(places(), "card/Tours/ card/Tours/");
    WriteFile(home / "documents/Tours/vr.xml", "");
    // With the file in both places, the Settings subfolder decides the settings path, while the
    // templates stay in the Tours folder above it.
    WriteFile(home / "documents/Tours/Settings/vr.xml", "");
    EXPECT_EQ(places(), "documents/Tours/Settings/ documents/Tours/") << "a card changes no device";
    // A settings file in the data folder goes before those among the tours, and the one in
    // localSettingsSubFolder below goes before that.
    WriteFile(home / "data/vr.xml", "");
    EXPECT_EQ(places(), "data/ data/");
    settings.localSettingsSubFolder = "State";
    WriteFile(home / "documents/State/vr.xml", "");
    EXPECT_EQ(places(), "documents/State/ documents/State/");
}

TEST_F(StorageTest, ResultsThatEarlierPlayersLeftAmongTheToursAreTakenOver) {
    // Left is the path below the tours, right the path below the data folder after the move. They
    // differ for Report.csv alone, because the data folder already has a report of that name and
    // both must survive.
    const std::pair<const char*, const char*> files[] = {
        {"QuizState/a.json", "QuizState/a.json"},
        {"LearningRecords/1.json", "LearningRecords/1.json"},
        {"LearningRecords/Courses/k.json", "LearningRecords/Courses/k.json"},
        {"Reports/Class A/Ann.pdf", "Reports/Class A/Ann.pdf"},
        {"Reports/Report.csv", "Reports/Report-2.csv"}};
    // Each file contains its own earlier path, so the loop after Init can tell which file arrived
    // under which name.
    for (auto [earlier, now] : files) WriteFile(home / "documents/Tours" / earlier, earlier);
    WriteFile(home / "documents/Tours/QuizState/b.json", "older");
    WriteFile(home / "data/QuizState/b.json", "newer");
    WriteFile(home / "data/Reports/Report.csv", "own");
    WriteFile(home / "documents/Tours/LastReport.json", "{}");
    // Any run after the first will do. On run 1 nothing is taken over, as the next test shows.
    KeyValueStore::Get().SetInteger("RunCounter", 2);
    Init();
    for (auto [earlier, now] : files) EXPECT_EQ(ReadFile(home / "data" / now), earlier);
    EXPECT_EQ(ReadFile(home / "data/QuizState/b.json"), "newer");
    EXPECT_EQ(ReadFile(home / "data/Reports/Report.csv"), "own");
    EXPECT_EQ(ReadFile(home / "documents/Tours/QuizState/b.json"), "older") << "nothing is lost";
    EXPECT_FALSE(std::filesystem::exists(home / "documents/Tours/Reports"));

    // The move happens once per tours folder. A file put into Reports afterwards belongs to the
    // user and must stay.
    WriteFile(home / "documents/Tours/Reports/of the year.pdf", "the user's own");
    Init();
    EXPECT_TRUE(std::filesystem::exists(home / "documents/Tours/Reports/of the year.pdf"));
}

TEST_F(StorageTest, WhatSomebodyElsePutsAmongTheToursIsNoResultOfThisPlayer) {
    // Plants a result among the given tours, starts the program as the given run and tells whether
    // the result reached the data folder. Removing it there yields the answer and also clears the
    // way for the next call. The error code makes remove return false instead of throwing, which
    // matters when Reports is a plain file.
    auto isTaken = [this](const char* tours, int run) {
        WriteFile(home / tours / "Reports/Unsent/1.json", "{}");
        KeyValueStore::Get().SetInteger("RunCounter", run);
        Init();
        std::error_code none;
        return std::filesystem::remove(home / "data/Reports/Unsent/1.json", none);
    };
    EXPECT_FALSE(isTaken("documents/Tours", 1)) << "a new device";
    // The first start has already settled this folder, so a later run takes nothing from it
    // either.
    EXPECT_FALSE(isTaken("documents/Tours", 2));

    // The first start after an older version, without the disk that holds its tours.
    KeyValueStore::Get().RemoveAll("Earlier");
    // The chosen folder does not exist yet, so this start works with the documents folder. The
    // disk must remain open as a second source until it turns up, which happens when isTaken first
    // writes to it.
    KeyValueStore::Get().SetText("StoragePath", In("disk/"));
    EXPECT_TRUE(isTaken("documents/Tours", 7));
    EXPECT_FALSE(isTaken("documents/Tours", 8));
    EXPECT_TRUE(isTaken("disk", 9)) << "it is there again";
    EXPECT_FALSE(isTaken("disk", 10));

    // At that start, something is in their way.
    KeyValueStore::Get().RemoveAll("Earlier");
    std::filesystem::remove_all(home / "data/Reports");
    // A plain file named Reports keeps the folder from being created. The failed attempt must not
    // count as done, so the next start tries again and succeeds, and the one after that takes
    // nothing.
    WriteFile(home / "data/Reports", "");
    EXPECT_FALSE(isTaken("disk", 11));
    std::filesystem::remove(home / "data/Reports");
    EXPECT_TRUE(isTaken("disk", 12));
    EXPECT_FALSE(isTaken("disk", 13));
}

TEST_F(StorageTest, OnlyWhoCanDeleteToursIsAskedToDoSo) {
    // Stands in for the dialogs and counts how often one is shown.
    struct Asked : Dialogs {
        int count = 0;
        Asked() { PlugIn(); }
        void ShowDialog(std::string_view, std::optional<std::string>, std::optional<std::string>, float) override {
            count++;
        }
    } asked;
    // The proc file system reports no free space, so the warning is due without filling a disk.
    StorageManager::preferredStoragePath = "/proc"; // has no room
    StorageManager::WarnWhenFull();
    EXPECT_EQ(asked.count, 1);
    preferences.hideSettings.SetForThisRun(true);
    StorageManager::WarnWhenFull();
    EXPECT_EQ(asked.count, 1);
    Preferences::Reset();
}

TEST_F(StorageTest, AddressesFindTheirWay) {
    Init();
    std::string tours = In("documents/Tours/"), tour = "file://" + tours + "a/";
    for (const char* whole : {"https://h/x.jpg", "mailto:a@b.c"}) EXPECT_EQ(FullUrl(whole, tour), whole);
    EXPECT_EQ(FullUrl("storage://a/x.jpg", ""), tour + "x.jpg");
    EXPECT_EQ(FullUrl("storageext://a/x.jpg", ""), tour + "x.jpg") << "without a card";
    EXPECT_EQ(FullUrl("images/x.jpg", "https://h/t/"), "https://h/t/images/x.jpg");
    EXPECT_EQ(FullUrl(tour + "x.jpg", tour), tour + "x.jpg");
    // A relative address may leave its own tour as long as it stays within the tours folder. The
    // fragment is kept.
    EXPECT_EQ(FullUrl("../b/tour.xml#n", tour), "file://" + tours + "b/tour.xml#n") << "a neighbour among the tours";
    preferences.featuredToursUrl.SetForThisRun("https://h/list/featured.xml");
    EXPECT_EQ(FullUrl("customtours://a/b.xml", tour), "https://h/list/a/b.xml");
    // An empty preference falls back to the address from the edition. In both cases the path is
    // resolved against the folder of the list, so featured.xml itself drops out.
    preferences.featuredToursUrl.SetForThisRun("");
    Customization::Get().appSettings.serverFeaturedUrl = "https://h/own/featured.xml";
    EXPECT_EQ(FullUrl("customtours://a/b.xml", tour), "https://h/own/a/b.xml");

    EXPECT_EQ(GetUniversalUrl(tour + "b.mp4"), "storage://a/b.mp4");
    EXPECT_EQ(GetUniversalUrl("/elsewhere/b.mp4"), "/elsewhere/b.mp4");
    EXPECT_EQ(GetLocalUrl("storage://a/b.zip"), tours + "a/b.zip");
    EXPECT_EQ(GetLocalUrl("file:///sdcard/x.zip"), "/sdcard/x.zip");
    // The slash before a drive letter belongs to the address and is dropped, whereas before sdcard
    // it is the root of the path.
    EXPECT_EQ(GetLocalUrl("file:///C:/x.zip"), "C:/x.zip");
}

TEST_F(StorageTest, AddressesDoNotLeaveTheirFolder) {
    Init();
    std::string tour = "file://" + In("documents/Tours/a/");
    // A refused address becomes an empty string. Dots written as %2e count like plain ones, so the
    // check has to work on the decoded path, and %00 is refused because C functions would end the
    // path there.
    for (auto& [url, path] :
         std::vector<std::pair<std::string, std::string>>{{"storage://../../secret", ""},
                                                          {"storage://%2e%2e/%2e%2e/secret", ""},
                                                          {"storage://x/../%2e%2e/%2e%2e/secret", ""},
                                                          {"../../../secret", tour},
                                                          {"a.jpg%00.xml", tour},
                                                          {"file:///etc/passwd", tour},
                                                          {"file:///etc/passwd", "https://h/t/"}})
        EXPECT_EQ(FullUrl(url, path), "") << url;
    EXPECT_EQ(GetLocalUrl("storage://../secret"), "");

    std::string base = In("documents/Tours");
    // The link lies inside the tours but points to the folder above them, so link/x is refused by
    // where it really leads.
    std::filesystem::create_directory_symlink(home.Get(), home / "documents/Tours/link");
    EXPECT_TRUE(IsPathAllowed("reports/x.html", base));
    EXPECT_TRUE(IsPathAllowed(base + "/x.html", base + "/"));
    // Tours2 begins with the same letters as the base, so comparing bare prefixes would let it
    // pass. The lower-case tours shows that case counts.
    for (auto path : {"../x", "../Tours2/x", "../tours/x", "link/x", "/etc/passwd"})
        EXPECT_FALSE(IsPathAllowed(path, base)) << path;
}

TEST_F(StorageTest, WhoTheViewerIsGoesIntoWebAddressesOnlyWithConsent) {
    Init();
    for (bool consent : {false, true}) {
        preferences.consentDataStorage.SetForThisRun(consent);
        // Marked unseals the name in a form that FullUrl can recognise. That form contains the
        // name with or without consent, while plain unsealing gives an empty text without it.
        std::string sealed = PersonalData::SealForTour("Ada"), shown = Unseal(sealed, {}, Marked);
        EXPECT_EQ(Unseal(sealed), consent ? "Ada" : "");
        EXPECT_NE(shown.find("Ada"), shown.npos);
        EXPECT_EQ(FullUrl("https://h/?who=" + shown, "").empty(), !consent);
        // Escaping the marked name must not hide it from the check.
        EXPECT_EQ(FullUrl(EscapeUrl(shown), "https://h/").empty(), !consent);
        // A tour could try names, and learn the right one by its refusal.
        EXPECT_EQ(FullUrl("Ada", "https://h/"), "https://h/Ada");
    }
}

TEST(Addresses, AreTakenApart) {
    EXPECT_EQ(GetBasePath("http://h:8080/a/b/index.html?x=1"), "http://h:8080/a/b");
    // The host is put in lower case, and the port is dropped because 443 is the default for https.
    EXPECT_EQ(GetBasePath("https://H:443/"), "https://h/");
    EXPECT_EQ(GetBasePath("https://h"), "https://h/");
    EXPECT_EQ(GetMainAddress("me:pw@h.com:81/a"), "h.com");
    EXPECT_EQ(GetUrlParameter("http://h/?x=1&t=90", "t"), "90");
    EXPECT_EQ(GetUrlParameter("http://h/#t=1m30s", "t"), "1m30s");
    EXPECT_EQ(GetUrlParameter("http://h/?tt=1", "t"), "");
    EXPECT_EQ(GetFileType("http://h/a/Clip.MP4?x=a.b#c.d"), "mp4");
    // In a file address "#" may be part of a folder name, so it does not end the path as it does
    // in the web address above.
    EXPECT_EQ(GetFileType("file:///Tour #1/pano.xml?x"), "xml");
    EXPECT_EQ(GetFileType("file"), "");
    EXPECT_EQ(RemoveBOM("\xEF\xBB\xBF\xEF\xBB\xBF <a/>\n"), "<a/>");
    EXPECT_FALSE(LocalFileMissing("https://h/x"));
    EXPECT_TRUE(LocalFileMissing("file:///no/such/file.mp4"));
    EXPECT_FALSE(LocalFileMissing("file:///etc/hosts"));
    EXPECT_EQ(RemoveInvalidFileNameChars("a/../b"), "a..b");
    // Taking out the slash leaves "..", which is no usable file name, so the result is empty.
    EXPECT_EQ(RemoveInvalidFileNameChars("../"), "");
}

} // namespace lumora
