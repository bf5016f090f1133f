/*
 * Runs the workshop's probes inside a test world and checks what they report, log and leave on
 * disk. Probes that count as self tests put their results into the list shared by SelfTest, which
 * Findings waits for and turns into one line of text. The watchers have no results, so they are
 * judged by the log after something in the world has changed. A local web server and a UDP
 * listener take the place of the network.
 */
#include "editions/workshop/ContentTests.h"
#include "editions/workshop/StorageTests.h"
#include "editions/workshop/VideoTests.h"
#include "editions/workshop/WebTests.h"
#include "editions/workshop/ZipTest.h"
#include "editions/workshop/probes/DebugLogs.h"
#include "editions/workshop/probes/DebugWatchers.h"
#include "editions/workshop/probes/ProbeMenu.h"
#include "support/Films.h"
#include "support/TestDisplay.h"
#include "support/TemporaryFolder.h"
#include "support/WebServer.h"
#include "ui/InterfaceWorld.h"

namespace lumora {
namespace {

/// A base class, so that it is destroyed after the world.
struct ProbesDisplay {
    // The results are static. They are dropped here so that the next test starts with an empty
    // list.
    ~ProbesDisplay() { SelfTest::Forget(); }
    TestDisplay display;
};

struct ProbesTest : ProbesDisplay, InterfaceWorld {
    ProbesTest() { LumoraConfig::Get().enableRuntimeTests = true; }
    // Gives "name passed failures;" for each result, in the order the probes were created. The
    // function returns a value, so it can't use ASSERT; if the wait runs out, the results gathered
    // so far are still returned and show up in the comparison.
    std::string Findings() {
        world.Step();
        EXPECT_TRUE(world.StepUntil(SelfTest::AllOver));
        std::string found;
        for (auto& result : SelfTest::Results())
            found += fmt::format("{} {} {};", result.test, result.passed, result.failures.size());
        return found;
    }
    WebServer server;
};

TEST_F(ProbesTest, FilesAreFetchedInEveryWay) {
    // Path, header and the file name that must come of it. The key is read in any case and with or
    // without quotes, folders are cut off, so "../x.zip" becomes x.zip, and a name of which
    // nothing usable remains falls back to DownloadedFile.zip.
    const std::tuple<const char*, const char*, const char*> files[] = {
        {"/a", "attachment; filename=tour.zip; size=10", "tour.zip"},
        {"/b", "FILENAME=a.zip", "a.zip"},
        {"/c", "attachment; filename=\"../x.zip\"", "x.zip"},
        {"/d", "attachment; filename=\"..\"", "DownloadedFile.zip"}};
    for (auto& [path, disposition, name] : files) {
        // Each body is its own path, so the contents checked below also show that no two downloads
        // were mixed up.
        server.Serve(path, {.body = path, .headers = {{"Content-Disposition", disposition}}});
        Object::Create("Download").Add<FileDownloaderTest>().zipFileUrl = server.Address(path);
    }
    Object::Create("Web").Add<WebTests>().xmlUrl = server.Address("/a");
    // Nothing is served at this path. The 404 makes both checks of this probe fail, hence
    // "WebTests 0 2", and it must also reach the log file.
    Object::Create("Dead").Add<WebTests>().xmlUrl = server.Address("/gone");
    auto& cache = Object::Create("Cache").Add<CacheTests>();
    cache.url = server.Address("/a");
    cache.loadNow = true;
    EXPECT_EQ(Findings(), "FileDownloaderTest 1 0;FileDownloaderTest 1 0;FileDownloaderTest 1 0;FileDownloaderTest 1 0;"
                          "WebTests 2 0;WebTests 0 2;CacheTests 1 0;");
    for (auto& [path, disposition, name] : files) EXPECT_EQ(ReadFile(SelfTest::Folder() / "Downloads" / name), path);
    std::string log = ReadFile(SelfTest::Folder() / "testlog.txt").value_or("");
    EXPECT_NE(log.find("[Orvex] OnClientDataError: the server answers with status 404"), log.npos) << log;
}

TEST_F(ProbesTest, ArchivesAreMadeAndDamagedOnesRefused) {
    WriteFile(world.folder / "from/a/b.txt", std::string(1000, 'b'));
    auto& zip = Object::Create("Zip").Add<ZipTest>();
    zip.folderToCompress = (world.folder / "from").string();
    zip.targetFolder = (world.folder / "to").string();
    EXPECT_EQ(Findings(), "ZipTest 2 0;");
    EXPECT_EQ(ReadFile(world.folder / "to/a/b.txt"), std::string(1000, 'b'));
    // The target's name with this suffix must not be left behind once the probe is over.
    EXPECT_FALSE(std::filesystem::exists(world.folder / "to_corrupt"));
    // The benchmark is not part of the self test, so it is started by hand and followed through
    // the log.
    zip.StartRoutine(zip.Benchmark());
    EXPECT_TRUE(world.StepUntil([&] { return world.Logged("VerifyCrc=False: 1 files"); }));
}

TEST_F(ProbesTest, TheLogGoesToABoardAndToTheNetworkWhereItMay) {
    UdpSocket listener;
    ASSERT_TRUE(listener.Open());
    Object& board = Object::Create("Board");
    board.Add<DebugLogger>();
    // Sends one message with the remote log allowed or not and returns what arrives within 0.2
    // seconds, or nothing.
    auto broadcast = [&](bool allowed) {
        LumoraConfig::Get().enableRemoteLog = allowed;
        // Created inactive, so that the address and port are in place before the broadcaster wakes
        // up.
        Object& object = Object::CreateInactive("Broadcaster");
        auto& broadcaster = object.Add<DebugLogBroadcaster>();
        broadcaster.broadcastAddress = "127.0.0.1";
        broadcaster.broadcastPort = listener.Port();
        object.SetActive(true);
        Log::Write(LogType::Log, "told", "one\ntwo");
        object.Destroy();
        world.Step();
        return listener.Receive(0.2);
    };
    EXPECT_FALSE(broadcast(false));
    auto heard = broadcast(true);
    ASSERT_TRUE(heard);
    // The kind of entry stands in brackets before the message, and each line of the details is
    // indented by four spaces.
    EXPECT_EQ(heard->data, "[LOG] told\n    one\n    two");

    Log::Warning("not this");
    for (int i = 0; i < 100; i++) Log::Write(LogType::Assert, fmt::format("line {}.", i));
    EXPECT_TRUE(world.Logged("line"));
    world.Step();
    const std::string& lines = board.GetBelow<Label>()->Text();
    // The count is exact: it fails if one of the hundred lines is dropped, and also if the warning
    // adds one.
    EXPECT_EQ(std::ranges::count(lines, '\n'), 100);
    EXPECT_NE(lines.find("<color=yellow>[Assert] line 0.</color>"), lines.npos);
    EXPECT_EQ(lines.find("not this"), lines.npos);
}

TEST_F(ProbesTest, ObjectsFilmsAndFoldersAreWatched) {
    LumoraConfig::Get().useDebugX = true;
    Object &moved = Object::Create("Moved"), &near = Object::Create("Near");
    near.Add<MeshRenderer>();
    near.SetPosition({1, 0, 3});
    auto& position = moved.Add<DebugPosition>();
    position.reportObjectsInRange = true;
    position.range = 2;
    Object& screen = Object::Create("Film");
    auto& film = screen.Add<VideoPlayer>();
    screen.Add<DebugMedia>();
    auto& storage = Object::Create("Storage").Add<StorageTests>();
    std::filesystem::create_directories(world.folder / "cards/one");
    storage.folders = {(world.folder / "cards").string(), "/no/such/folder"};
    // The watchers report changes, so they need a step to take note of the first state before
    // anything is altered.
    world.Step();
    // From the origin Near was about 3.16 away and out of range. From here it is 1 away, within
    // the range of 2.
    moved.SetPosition({1, 0, 2});
    film.SetLoop(true);
    film.Open({Address::OfProgram(TestFilm("seconds.mp4").string())}, true);
    world.Step();
    EXPECT_TRUE(world.Logged("New position for Moved: (1.00, 0.00, 2.00)"));
    EXPECT_TRUE(world.Logged("[DebugPosition ReportObjectsInRange] Near(1.00) "));
    EXPECT_TRUE(world.Logged("[DebugMedia] AutoStart changed: True"));
    EXPECT_TRUE(world.Logged("[DebugMedia] Loop changed: True"));
    EXPECT_TRUE(world.StepUntil([&] { return world.Logged("Drive: "); }));
    EXPECT_TRUE(world.Logged("cards/one "));
    // A folder that can't be read is reported and does not keep the other one from being listed.
    EXPECT_TRUE(world.Logged("Error trying /no/such/folder"));
}

/// A white wall in front of the camera, drawn at the time of a tour's tiles.
void OpenPanorama() {
    Object& wall = Object::Create("Panorama");
    wall.SetPosition({0, 0, 5});
    auto& panorama = wall.Add<MeshRenderer>();
    panorama.mesh = Mesh::Quad();
    panorama.material = std::make_shared<Material>("colour");
    panorama.material->queue = 1000;
}

TEST_F(ProbesTest, AFilmLooksTheSameInBothWays) {
    Display::Resize(320, 180);
    auto& test = Object::Create("Around").Add<MediaPlayerVideoTest>();
    test.videoUrl = TestFilm("seconds.mp4").string();
    world.Step();
    // The player was not added here; it belongs to the probe and is fetched after a step.
    auto& player = *test.Get<VideoPlayer>();
    for (auto api : {MediaPlayerVideoTest::Api::Texture, MediaPlayerVideoTest::Api::Planes}) {
        test.SwitchTo(api);
        ASSERT_TRUE(StandUntil(world, [&] { return player.ShownTime().has_value(); }));
        // The wall goes up in the first round only and still stands in the second, so both ways of
        // drawing have to show the film in spite of it.
        if (api == MediaPlayerVideoTest::Api::Texture) OpenPanorama();
        // A step of no length draws again without moving the film on, so the middle of the picture
        // still has the colour of its first second.
        world.Step(0);
        EXPECT_TRUE(Shows(Display::Capture(), {160, 90}, filmSeconds[0], 12));
    }
}

TEST_F(ProbesTest, TheMenuSwitchesProbesAndStartsWhatTheyOffer) {
    Object& bench = Object::Create("Bench");
    Object& probe = Object::Create("Zip", bench);
    TemporaryFolder pages;
    WriteFile(pages / "page.html", std::string(1000, '-'));
    probe.Add<ZipTest>().folderToCompress = pages.Get().string();
    // Off before the first step, so that the probe's log line can be put down to the menu.
    probe.SetActive(false);
    bench.Add<ProbeMenu>();
    world.Step();
    const std::string menu = "ProbeMenu/";
    Work(menu + "Open");
    Work(menu + "Panel/View/List/Zip 2");
    EXPECT_TRUE(probe.Active());
    world.Run(0.55); // the next one is no double click
    EXPECT_TRUE(world.Logged("[ZipTest"));
    // Switching the probe on is followed by opening the menu anew, this time to use the row's own
    // switch.
    Work(menu + "Open");
    Work(menu + "Panel/View/List/Zip/IsOn");
    EXPECT_FALSE(probe.Active());
}

} // namespace
} // namespace lumora
