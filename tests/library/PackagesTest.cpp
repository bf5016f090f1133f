#include "LUMO-Zip/StagedFolder.h"
#include "content/DownloadManager.h"
#include "content/InternetManager.h"
#include "engine/xr/DeviceServices.h"
#include "foundation/language/LanguageParameters.h"
#include "library/LibraryWorld.h"
#include "library/TourMemory.h"
#include "state/tour/ComingTours.h"
#include "support/Archives.h"
#include "support/FullDisk.h"
#include "support/WebServer.h"
#include "xr/devices/PicoDeviceManager.h"

namespace lumora {
namespace {

struct PackagesTest : LibraryWorld {
    ~PackagesTest() override { InternetManager::internetAccessible = true; }
    void Put(std::string_view name, std::vector<ArchivedFile> files) {
        WriteFile(content / "Packages" / name, ZipOf(files));
    }
    void OpenNewVersion(std::string_view address) override { newVersion = address; }
    void BeginAnew(std::function<bool()>) override { versionAtRestart = newVersion; }
    bool Finishes() {
        return world.StepUntil([] { return TourPackageManager::The().unpackingFinished; }) &&
               !DialogManager::IsDialogOpen("Unpacking");
    }
    bool Opens(const char* dialog) {
        bool open = world.StepUntil([&] { return DialogManager::IsDialogOpen(dialog); });
        world.Run(0.3);
        return open;
    }
    std::string newVersion;
    std::optional<std::string> versionAtRestart;
};

TEST_F(PackagesTest, EachPackageIsInstalledOnceAndBrokenOnesSayWhy) {
    WriteFile(content / "Packages/a.zip", ZipOf({{"pano.xml", TourText("Cut")}}).substr(0, 60));
    Put("b.zip", {{"pano.xml", TourText("Escapes")}, {"../../x", "x"}});
    Put("c.zip", {{"letter.txt", "x"}});
    Put("d.GGPKG", {{"export/pano.xml", TourText("Good")}, {"export/old.jpg", "x"}});
    Put("e.zip", {{.name = "pano.xml", .content = TourText("Locked"), .flags = 1}});
    OpenMenu("Storage");
    ASSERT_TRUE(Finishes());
    for (auto* told :
         {"a.zip: It is damaged", "b.zip: It is damaged", "c.zip: There is no tour", "e.zip: It has a pass"})
        EXPECT_HAS(Message(), told);
    EXPECT_TRUE(Shows("Good"));
    EXPECT_EQ(FilesBelow(content / "Tours").size(), 3);
    EXPECT_EQ(LanguageParameters::FormatText("{[TOURSFOLDER]}"), (content / "Tours/").string());
    Menu().GetStorage();
    EXPECT_TRUE(Finishes() && !ErrorManager::The().IsShowing()) << "once is enough";
    OpenMenu("Storage");
    EXPECT_TRUE(Finishes() && !ErrorManager::The().IsShowing()) << "also over runs";
    Put("c.zip", {{"letter.txt", "longer"}});
    OpenMenu("Storage");
    EXPECT_TRUE(Finishes());
    EXPECT_HAS(Message(), "c.zip: There is no tour");

    for (auto* broken : {"a.zip", "b.zip", "c.zip", "e.zip"}) remove(content / "Packages" / broken);
    WriteFile(content / "Tours/export/pano.xml", TourText("Untouched"));
    OpenMenu("Storage");
    EXPECT_TRUE(Finishes() && Shows("Untouched"));
    Put("d.GGPKG", {{"pano.xml", TourText("Newer")}});
    Menu().GetStorage();
    EXPECT_TRUE(Shows("Newer") && !exists(content / "Tours/export"));
}

TEST_F(PackagesTest, ToursAreFoundInEitherFolderPackedOrNot) {
    WriteFile(content / "a.zip", ZipOf({{"hall/pano.xml", TourText("Beside")}}));
    Store("Packages/yard", "Unpacked");
    WriteFile(content / "both.zip", ZipOf({{"barn/pano.xml", TourText("Once")}}));
    Store("barn", "Once");
    WriteFile(content / "other.zip", ZipOf({{"barn/pano.xml", TourText("Another barn")}}));
    // The folder may be that of all downloads.
    WriteFile(content / "holiday.zip", ZipOf({{"photos.xml", "x"}}));
    WriteFile(content / "damaged.zip", "PK");
    Put("holiday.zip", {{"island/pano.xml", TourText("Holiday")}});
    OpenMenu("Storage");
    EXPECT_TRUE(Finishes() && Shows("Another barn|Once|Beside|Holiday|Unpacked"));
    EXPECT_FALSE(ErrorManager::The().IsShowing());
    WriteFile(content / "holiday.zip", ZipOf({{"island/pano.xml", TourText("Newer")}}));
    Menu().GetStorage();
    EXPECT_TRUE(Finishes() && Shows("Another barn|Once|Beside|Newer|Unpacked"));
    // Whoever tidies up keeps the newer tour.
    remove(content / "holiday.zip");
    OpenMenu("Storage");
    EXPECT_TRUE(Finishes());
    EXPECT_EQ(ReadFile(content / "Tours/island/pano.xml"), TourText("Newer"));
}

TEST_F(PackagesTest, BesideAFolderOfTheSameNameAppearsWhatItDoesNotHold) {
    auto pack = [this](const char* name, const char* folder, const char* title, size_t picture) {
        Path inside = folder;
        WriteFile(content / name,
                  ZipOf({{inside / "pano.xml", TourText(title)}, {inside / "a.jpg", std::string(picture, 'x')}}));
    };
    auto store = [this](const char* folder, const char* title) {
        Store(folder, title);
        WriteFile(content / folder / "a.jpg", std::string(999, 'x'));
    };
    pack("output.zip", "output", "Friend", 888);
    // An author has packed this one again and again.
    pack("mill-2025.zip", "mill", "Before that", 999);
    pack("mill.zip", "mill", "Before", 999);
    for (auto* folder : {"output", "mill", "yard"}) store(folder, "Mine");
    pack("yard.zip", "yard", "Newer", 999);
    last_write_time(content / "yard/pano.xml", last_write_time(content / "yard.zip") - std::chrono::hours(1));
    OpenMenu("Storage");
    EXPECT_TRUE(Finishes() && Shows("Mine|Friend|Mine|Newer|Mine"));
}

TEST_F(PackagesTest, WhatTheUserHasUnpackedAndDeletedStaysAwayUntilItsPackageComesAgain) {
    auto pack = [this] { WriteFile(content / "a.zip", ZipOf({{"hall/pano.xml", TourText("Hall")}})); };
    pack();
    Store("hall", "Hall");
    OpenMenu("Storage");
    ASSERT_TRUE(Finishes() && Shows("Hall"));
    world.Run(0.3);
    // Whoever has just put a new version there makes room for it.
    WriteFile(content / "hall.zip", ZipOf({{"hall/pano.xml", TourText("New hall")}}));
    for (auto* part : {"Bin", "Delete"}) Work(PartOf(0, part));
    OpenMenu("Storage");
    EXPECT_TRUE(Finishes() && Shows("New hall"));
    pack();
    OpenMenu("Storage");
    EXPECT_TRUE(Finishes() && Shows("New hall|Hall"));
}

TEST_F(PackagesTest, WhoeverDeletesAnOldVersionGetsTheNewOneButNoTourThatAnEarlierRunHasDeleted) {
    auto pack = [this](const char* name, const char* folder, const char* title) {
        WriteFile(content / name, ZipOf({{Path(folder) / "pano.xml", TourText(title)}}));
    };
    pack("a.zip", "hall", "Deleted");
    world.Run(0.3);
    WriteFile(content / ".hall.deleted", TourPackage::FindNew(content).at(0).marker);
    pack("yard.zip", "yard", "Yard");
    Store("hall", "Old hall");
    world.Run(0.3);
    Store("yard", "Yard");
    // As when only pictures have changed, the tour's file has its old size.
    pack("hall.zip", "hall", "New hall");
    OpenMenu("Storage");
    ASSERT_TRUE(Finishes() && Shows("Old hall|Yard"));
    for (auto* part : {"Bin", "Delete"}) Work(PartOf(0, part));
    EXPECT_TRUE(Shows("New hall|Yard"));
    OpenMenu("Storage");
    EXPECT_TRUE(Finishes() && Shows("New hall|Yard"));
}

TEST_F(PackagesTest, ATourKeepsTheNameOfItsFolderSoThatLinksFindIt) {
    const std::string tour = TourText("T");
    const std::vector<std::pair<std::vector<ArchivedFile>, Path>> archives{
        {{{"pano.xml", tour}}, "archive0/pano.xml"},
        {{{"hall/", ""}, {"hall/pano.xml", tour}}, "hall/pano.xml"},
        {{{"__MACOSX/x", ""}, {"notes.txt", ""}, {"yard/pano.xml", tour}}, "yard/pano.xml"},
        {{{"castle-main/tools/x", ""}, {"castle-main/web/output/tour.xml", tour}}, "castle-main/web/output/tour.xml"},
        {{{"one/pano.xml", tour}, {"two/pano.xml", tour}}, "archive4/one/pano.xml"},
    };
    for (size_t i = 0; i < archives.size(); i++) Put(fmt::format("archive{}.zip", i), archives[i].first);
    OpenMenu("Storage");
    EXPECT_TRUE(Finishes() && Shows("T|T|T|T|T"));
    for (auto& [files, place] : archives) {
        Path file = content / "Tours" / place;
        EXPECT_TRUE(TourLists::xmlFilesStorage.Has("file://" + file.string())) << file;
    }
}

TEST_F(PackagesTest, ANewVersionFromAMacReplacesTheOldOneAlsoWithAnUmlautInItsName) {
    const std::string joined = "K\u00FCche", apart = "Ku\u0308che";
    Put(joined + ".zip", {{joined + "/pano.xml", TourText("Old")}});
    OpenMenu("Storage");
    ASSERT_TRUE(Finishes() && Shows("Old"));
    Put(apart + ".zip", {{apart + "/pano.xml", TourText("New")}});
    for (int start = 0; start < 2; start++) {
        Menu().GetStorage();
        EXPECT_TRUE(Finishes() && Shows("New"));
        EXPECT_EQ(FilesBelow(content / "Tours").size(), 2);
        EXPECT_TRUE(exists(content / "Tours" / joined / "pano.xml"));
    }
}

TEST_F(PackagesTest, ATourThatAnEarlierPlayerHasPutTooDeepMovesWithItsStar) {
    Put("a.zip", {{"hall/pano.xml", TourText("Hall")}});
    OpenMenu("Storage");
    ASSERT_TRUE(Finishes());
    create_directory(content / "Tours/a");
    rename(content / "Tours/hall/pano2vr-package.json", content / "Tours/a/pano2vr-package.json");
    rename(content / "Tours/hall", content / "Tours/a/hall");
    TourMemory::SetFavorite(TourXml("file://" + (content / "Tours/a/hall/pano.xml").string()), true);
    OpenMenu("Favorites");
    EXPECT_TRUE(Finishes() && Shows("Hall"));
    EXPECT_EQ(Cards().at(0)->Tour().xmlFile, "file://" + (content / "Tours/hall/pano.xml").string());
    EXPECT_FALSE(exists(content / "Tours/a"));
}

TEST_F(PackagesTest, APackageReplacesOnlyItsOwnTourAndDoesNotBringADeletedOneBack) {
    Store("Tours/a", "Mine");
    Put("a.vpp", {{"pano.xml", TourText("First")}});
    Put("a.zip", {{"pano.xml", TourText("Second")}});
    OpenMenu("Storage");
    ASSERT_TRUE(Finishes());
    ASSERT_TRUE(Shows("Mine|First|Second"));
    world.Run(0.3);
    for (auto* part : {"Bin", "Delete"}) Work(PartOf(1, part));
    OpenMenu("Storage");
    EXPECT_TRUE(Finishes() && Shows("Mine|Second"));

    // File managers keep the time of what they copy.
    Path package = content / "Packages/a.vpp";
    auto time = last_write_time(package);
    copy_file(package, content / "again");
    rename(content / "again", package);
    last_write_time(package, time);
    OpenMenu("Storage");
    EXPECT_TRUE(Finishes() && Shows("Mine|First|Second"));
}

TEST_F(PackagesTest, APackageThatIsStillBeingCopiedIsAwaited) {
    // The time of a file that is written now is the machine's, and a busy one takes a while to write it.
    auto setClock = [this] {
        world.clock->SetWall(std::chrono::system_clock::now() + std::chrono::seconds(3 - int64_t(Time::Real())));
    };
    setClock();
    std::string archive = ZipOf({{"pano.xml", TourText("Slow")}});
    WriteFile(content / "Packages/a.zip", archive.substr(0, 60));
    Store("old", "Old");
    OpenMenu("Storage");
    ASSERT_TRUE(world.StepUntil([] { return TourPackageManager::The().unpackingFinished; }) && Shows("Old"));
    world.Run(5);
    EXPECT_TRUE(DialogManager::IsDialogOpen("Unpacking") && !ErrorManager::The().IsShowing());
    EXPECT_TRUE(DialogManager::GoBack());
    for (auto* part : {"Bin", "Delete"}) Work(PartOf(0, part));
    world.Run(5);
    EXPECT_FALSE(DialogManager::IsDialogOpen("Unpacking")) << "the user has put it away";
    WriteFile(content / "Packages/a.zip", archive);
    EXPECT_TRUE(Shows("Slow"));

    WriteFile(content / "Packages/b.zip", archive.substr(0, 60));
    Menu().GetStorage();
    world.Run(30);
    EXPECT_HAS(Message(), "b.zip");

    setClock();
    WriteFile(content / "c.zip", archive.substr(0, 60));
    Menu().GetStorage();
    world.Run(5);
    EXPECT_FALSE(DialogManager::IsDialogOpen("Unpacking")) << "beside that folder it may be anything";
    WriteFile(content / "c.zip", archive);
    EXPECT_TRUE(Shows("Slow|Slow"));
}

TEST_F(PackagesTest, TheOpenTourAndItsCardLeadIntoANewerVersion) {
    auto picture = [](int width) { return EncodePng(Image(width, 8)); };
    auto width = [] { return PartOf(0, "Picture").Get<Picture>()->GetTexture()->Width(); };
    Put("a.zip", {{"a/pano.xml", TourText("Old")}, {"a/preview.jpg", picture(8)}});
    OpenMenu("Storage");
    ASSERT_TRUE(Finishes() && Shows("Old") && world.StepUntil([] { return HasPicture(0); }));
    Work(PartOf(0, "Face"));
    ASSERT_EQ(started.size(), 1);

    Put("a.zip", {{"a-2/pano.xml", TourText("New")}, {"a-2/preview.jpg", picture(16)}});
    TourPackageManager::The().LookForPackages();
    ASSERT_TRUE(Finishes());
    EXPECT_TRUE(exists(content / "Tours/a") && newVersion.empty()) << "a visitor is in it";
    StateManager::appState = AppState::Menu;
    EXPECT_TRUE(Shows("New") && world.StepUntil([&] { return HasPicture(0) && width() == 16; }));
    EXPECT_EQ(newVersion, "file://" + (content / "Tours/a-2/pano.xml").string());
    EXPECT_FALSE(exists(content / "Tours/a"));
}

TEST_F(PackagesTest, WhoeverNamesAnEarlierFolderOfATourFindsItsNewestVersion) {
    auto place = [this](const std::string& folder) {
        return "file://" + (content / "Tours" / folder / "pano.xml").string();
    };
    std::vector<std::string> folders;
    for (auto* folder : {"hall", "hall-2", "hall-3", "hall", "hall-2"}) {
        // A package has changed when its size has.
        Put("a.zip", {{folder + std::string("/pano.xml"), TourText(std::string(1 + 9 * folders.size(), 'x'))}});
        folders.empty() ? OpenMenu("Storage") : Menu().GetStorage();
        ASSERT_TRUE(Finishes());
        folders.push_back(folder);
        for (auto& earlier : folders) EXPECT_EQ(ComingTours::LatestPlace(place(earlier)), place(folder));
    }
    EXPECT_EQ(ComingTours::LatestPlace(place("yard")), place("yard"));
    Put("b.zip", {{"hall/pano.xml", TourText("Another")}});
    Menu().GetStorage();
    ASSERT_TRUE(Finishes());
    remove_all(content / "Tours/hall");
    EXPECT_EQ(ComingTours::LatestPlace(place("hall")), place("hall")) << "the name was the other tour's by then";
}

TEST_F(PackagesTest, APublicScreenWithoutAMenuTakesANewerVersionWhenNobodyIsThere) {
    Put("a.zip", {{"a/pano.xml", TourText("Old")}});
    OpenMenu("Storage");
    ASSERT_TRUE(Finishes() && Shows("Old"));
    Work(PartOf(0, "Face"));
    Edition().menuEnabled = false;
    Put("a.zip", {{"a/pano.xml", TourText("Newer")}});
    world.Run(100);
    EXPECT_EQ(newVersion, "");
    preferences.inactivityTime.SetForThisRun(0.05f);
    preferences.inactivityTimerEnabled.SetForThisRun(true);
    ASSERT_TRUE(world.StepUntil([&] { return versionAtRestart.has_value(); }));
    EXPECT_EQ(*versionAtRestart, "file://" + (content / "Tours/a/pano.xml").string());
}

TEST_F(PackagesTest, AHeadsetStaysAwakeForEachPackageAndNoLonger) {
    struct Device : DeviceServices {
        void HoldWakeLock(bool held) override { told.push_back(held); }
        std::vector<bool> told;
    };
    auto device = std::make_shared<Device>();
    DeviceServices::Use(device);
    PicoDeviceManager::bindSuccess = true;
    Put("a.zip", {{"pano.xml", TourText("Good")}});
    Put("b.zip", {{"letter.txt", "x"}});
    OpenMenu();
    EXPECT_TRUE(Finishes());
    EXPECT_EQ(device->told, (std::vector{true, false, true, false}));
    PicoDeviceManager::bindSuccess = false;
    DeviceServices::Use(nullptr);
}

TEST_F(PackagesTest, AnotherPlayerThatInstallsOneIsNotDisturbed) {
    Put("a.zip", {{"pano.xml", TourText("Large")}});
    std::optional<StagedFolder> other(content / "Tours/a");
    const Path half = other->Folder() / "pano.xml";
    WriteFile(half, TourText("Half"));
    OpenMenu("Storage");
    world.Run(3);
    ASSERT_TRUE(exists(half));
    EXPECT_FALSE(ErrorManager::The().IsShowing());
    other.reset();
    EXPECT_TRUE(Finishes() && Shows("Large"));
}

TEST_F(PackagesTest, OnAFullDiskTheTourBeforeStays) {
    Put("a.zip", {{"pano.xml", TourText("Old")}});
    OpenMenu("Storage");
    ASSERT_TRUE(Finishes());
    auto before = FilesBelow(content / "Tours");
    Put("a.zip", {{"pano.xml", TourText("New")}, {"film.mp4", std::string(2 << 20, 'x')}});
    {
        FullDisk full(1 << 20);
        Menu().GetStorage();
        EXPECT_HAS(Message(), "Unpacking failed");
    }
    EXPECT_EQ(FilesBelow(content / "Tours"), before);
    Menu().GetStorage();
    EXPECT_TRUE(Shows("New")) << "the package was not to blame";
}

TEST_F(PackagesTest, APackageComesOnceAFolderOfItsNameHasMadeRoom) {
    Store("a", "Mine");
    WriteFile(content / "a.zip", ZipOf({{"a/pano.xml", TourText("New")}, {"a/film.mp4", std::string(2 << 20, 'x')}}));
    {
        FullDisk full(1 << 20);
        OpenMenu("Storage");
        EXPECT_HAS(Message(), "Unpacking failed");
    }
    for (auto* part : {"Bin", "Delete"}) Work(PartOf(0, part));
    OpenMenu("Storage");
    EXPECT_TRUE(Finishes() && Shows("New"));
}

TEST_F(PackagesTest, ExampleToursAreOfferedAndComeWhenTheyCan) {
    WebServer server;
    Edition().allowDemoContent = true;
    Edition().demoContentAddress = server.Address("/older.zip");
    ServerSettings::Settings["DemoUrl"] = server.Address("/examples.zip");
    InternetManager::internetAccessible = false;
    OpenMenu();
    ASSERT_TRUE(Opens("DemoContent"));
    Work("Dialogs/Panels/DemoContent/Buttons/Fetch");
    EXPECT_TRUE(Opens("WaitForInternet") && server.Requests().empty());
    InternetManager::internetAccessible = true;
    ASSERT_TRUE(world.StepUntil([] { return ErrorManager::The().IsShowing(); }));

    server.Serve("/examples.zip", {ZipOf({{"a/pano.xml", TourText("One")}, {"b/pano.xml", TourText("Two")}})});
    world.Run(0.5);
    Press(Key::Enter);
    EXPECT_TRUE(Shows("One|Two") && !DialogManager::IsDialogOpen("DownloadingContent"));
    EXPECT_EQ(FilesBelow(content / "Tours").size(), 2);
}

TEST_F(PackagesTest, WhoStopsOrDeclinesTheExamplesGetsNone) {
    WebServer server;
    server.Hang("/examples.zip");
    Edition().allowDemoContent = true;
    Edition().demoContentAddress = server.Address("/examples.zip");
    OpenMenu();
    ASSERT_TRUE(Opens("DemoContent"));
    Work("Dialogs/Panels/DemoContent/Buttons/Fetch");
    Work("Dialogs/Panels/DownloadingContent/Buttons/Stop");
    auto task = DownloadManager::GetTaskForUrl(Address::OfProgram(Edition().demoContentAddress), true, true, true);
    EXPECT_TRUE(world.StepUntil([&] { return task->State == DownloadState::Canceled; }));

    OpenMenu();
    ASSERT_TRUE(Opens("DemoContent"));
    Work("Dialogs/Panels/DemoContent/Buttons/NotNow");
    Work("Dialogs/Panels/NoTours/Buttons/Add");
    EXPECT_EQ(TourLists::currentMenu, "AddTour");
}

} // namespace
} // namespace lumora
