#include "LUMO-Zip/StagedFolder.h"
#include "content/DownloadManager.h"
#include "content/InternetManager.h"
#include "engine/xr/DeviceServices.h"
#include "foundation/language/LanguageParameters.h"
#include "library/LibraryWorld.h"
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
    bool Finishes() {
        return world.StepUntil([] { return TourPackageManager::Instance()->unpackingFinished; }) &&
               !DialogManager::IsDialogOpen("Unpacking");
    }
    bool Opens(const char* dialog) {
        bool open = world.StepUntil([&] { return DialogManager::IsDialogOpen(dialog); });
        world.Run(0.3);
        return open;
    }
};

TEST_F(PackagesTest, EachPackageIsInstalledOnceAndBrokenOnesSayWhy) {
    WriteFile(content / "Packages/a.zip", ZipOf({{"pano.xml", TourText("Cut")}}).substr(0, 60));
    Put("b.zip", {{"pano.xml", TourText("Escapes")}, {"../../x", "x"}});
    Put("c.zip", {{"letter.txt", "x"}});
    Put("d.GGPKG", {{"export/pano.xml", TourText("Good")}, {"export/old.jpg", "x"}});
    OpenMenu("Storage");
    ASSERT_TRUE(Finishes());
    for (auto* told : {"a.zip", "b.zip", "c.zip: There is no tour"}) EXPECT_HAS(Message(), told);
    EXPECT_TRUE(Shows("Good"));
    EXPECT_EQ(FilesBelow(content / "Tours").size(), 3);
    EXPECT_EQ(LanguageParameters::FormatText("{[TOURSFOLDER]}"), (content / "Tours/").string());
    Menu().GetStorage();
    EXPECT_TRUE(Finishes() && !ErrorManager::Instance()->IsShowing()) << "once is enough";
    OpenMenu("Storage");
    EXPECT_TRUE(Finishes() && !ErrorManager::Instance()->IsShowing()) << "also over runs";
    Put("c.zip", {{"letter.txt", "longer"}});
    OpenMenu("Storage");
    EXPECT_TRUE(Finishes());
    EXPECT_HAS(Message(), "c.zip: There is no tour");

    for (auto* broken : {"a.zip", "b.zip", "c.zip"}) remove(content / "Packages" / broken);
    WriteFile(content / "Tours/d/export/pano.xml", TourText("Untouched"));
    OpenMenu("Storage");
    EXPECT_TRUE(Finishes() && Shows("Untouched"));
    Put("d.GGPKG", {{"pano.xml", TourText("Newer")}});
    Menu().GetStorage();
    EXPECT_TRUE(Shows("Newer") && !exists(content / "Tours/d/export"));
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
    EXPECT_FALSE(ErrorManager::Instance()->IsShowing());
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
    OpenMenu("Storage");
    EXPECT_TRUE(Shows("New")) << "the package was not to blame";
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
    ASSERT_TRUE(world.StepUntil([] { return ErrorManager::Instance()->IsShowing(); }));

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
    auto task = DownloadManager::GetTaskForUrl(Edition().demoContentAddress, true, true, true);
    EXPECT_TRUE(world.StepUntil([&] { return task->State == DownloadState::Canceled; }));

    OpenMenu();
    ASSERT_TRUE(Opens("DemoContent"));
    Work("Dialogs/Panels/DemoContent/Buttons/NotNow");
    Work("Dialogs/Panels/NoTours/Buttons/Add");
    EXPECT_EQ(TourLists::currentMenu, "AddTour");
}

} // namespace
} // namespace lumora
