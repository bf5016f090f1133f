/*
 * Fetches tours as archives from a local server, unpacks them into a content folder and deletes
 * them again. Download and Delete only begin the work; End steps the world until it is over and
 * returns the error, which is empty on success. The content folder also holds files of the user,
 * and Tours checks each time that they are still there. Storage paths, node and tour state are
 * global and are reset after each test.
 */
#include "editions/zor/TourDownloads.h"

#include "editions/zor/InstalledTours.h"
#include "library/StorageIndex.h"
#include "panorama/LoadTourData.h"
#include "state/tour/NodeState.h"
#include "state/tour/TourState.h"
#include "support/Archives.h"
#include "support/FreshDevice.h"
#include "support/WebServer.h"

#include <gtest/gtest.h>

namespace lumora {
namespace {

using Step = TourDownloads::Step;

struct TourDownloadsTest : testing::Test {
    TourDownloadsTest() {
        StorageManager::internalStoragePath = StorageManager::preferredStoragePath = content;
        WriteFile(content + "Mine/pano.xml", "mine");
        // A user's folder with the name of a package. It is also the beginning of "Alpine", so
        // comparing only the start of a name would hit the wrong tour.
        WriteFile(content + "Alp/letter.txt", "mine");
        for (auto* name : {"Alpine", "Sea", "Alp"})
            server.Serve("/" + std::string(name) + ".zip", {.body = ZipOf({{"pano.xml", name}})});
        // A sound archive without a pano.xml, which has to be refused when it is unpacked.
        server.Serve("/Empty.zip", {.body = ZipOf({{"readme.txt", "no tour"}})});
        Object::Create("Library").Add<StorageIndex>();
        Object::Create("TourManager").Add<LoadTourData>();
    }
    ~TourDownloadsTest() override {
        StorageManager::internalStoragePath = StorageManager::preferredStoragePath = {};
        NodeState::Reset();
        TourState::Reset();
    }

    std::string Package(std::string_view name) const { return server.Address("/" + std::string(name) + ".zip"); }
    Step StepOf(std::string_view name) const { return TourDownloads::Of(Package(name)).step; }
    /// Waits until the download or the deletion is over, and returns its error.
    std::string End(std::string_view name) {
        EXPECT_TRUE(world.StepUntil([&] { return !TourDownloads::Of(Package(name)).Running(); }));
        return TourDownloads::Of(Package(name)).error;
    }
    std::string Fetch(std::string_view name) {
        TourDownloads::Download(Package(name), "islands");
        return End(name);
    }
    // Also calls off a download that is still running, at whatever step it is.
    std::string Delete(std::string_view name) {
        TourDownloads::Delete(Package(name));
        return End(name);
    }
    /// The installed tours, without those of users and without the program's own files.
    std::vector<std::string> Tours() {
        // Deleted tours may still be there for a moment.
        EXPECT_TRUE(world.StepUntil([&] {
            return std::ranges::none_of(std::filesystem::directory_iterator(content), [](auto& entry) {
                return entry.path().filename().string().starts_with(".lumora");
            });
        }));
        std::vector<std::string> found = FilesBelow(content);
        // Exactly the two files of the user must be found and set aside, so every call of Tours
        // also fails if one was deleted.
        EXPECT_EQ(std::erase_if(found, [](auto& file) { return file.ends_with("=mine"); }), 2);
        // The marker files tell fetched packages from other folders and are no part of the tour.
        std::erase_if(found, [](auto& file) { return file.find(DownloadManager::packageMarker) != file.npos; });
        return found;
    }
    using Files = std::vector<std::string>;

    FreshDevice world;
    WebServer server;
    // Needs world to be declared before it. The slash at the end lets names be appended directly.
    const std::string content = (world.folder / "Tours of the user/").string();
};

TEST_F(TourDownloadsTest, ATourIsFetchedAndOnlyWhatWasFetchedIsDeleted) {
    EXPECT_EQ(Fetch("Alpine"), "");
    EXPECT_EQ(Tours(), Files{"Alpine/pano.xml=Alpine"});
    EXPECT_EQ(Fetch("Alp"), "Another folder has its name");
    EXPECT_EQ(Fetch("Missing"), "Downloading failed");
    EXPECT_EQ(Fetch("Empty"), "Unpacking failed");
    // None of these was fetched: two are the user's folders, and "." would stand for the content
    // folder itself.
    for (auto* name : {"Alp", "Mine", "."}) Delete(name);
    EXPECT_EQ(Tours(), Files{"Alpine/pano.xml=Alpine"});
    Delete("Alpine");
    EXPECT_EQ(Tours(), Files{});
    // 400 << 20 is 400 mebibytes in bytes. More than the archive's own size is asked for, as
    // archive and unpacked tour both need room.
    EXPECT_EQ(TourDownloads::MegabytesFor(400 << 20), 1000);
}

TEST_F(TourDownloadsTest, ItCanBeCalledOffAtEachStep) {
    server.Hang("/mute.zip");
    // Answers paths that were not served by name. Only GET waits a second, so "slow" gets quickly
    // through its preparation and then stays in Downloading long enough to be observed.
    server.Handle([](const WebServer::Request& request) -> WebServer::Answer {
        return {.body = "slow", .delay = request.method == "GET" ? 1. : 0.};
    });
    TourDownloads::Download(Package("mute"), "islands");
    ASSERT_EQ(StepOf("mute"), Step::Preparing);
    Delete("mute");

    TourDownloads::Download(Package("slow"), "islands");
    ASSERT_TRUE(world.StepUntil([&] { return StepOf("slow") == Step::Downloading; }));
    TourDownloads::Download(Package("Sea"), "islands");
    // Sea has to wait while another download is going on. Calling it off must leave that one
    // untouched.
    ASSERT_TRUE(world.StepUntil([&] { return StepOf("Sea") == Step::Queued; }));
    Delete("Sea");
    EXPECT_EQ(StepOf("slow"), Step::Downloading);
    Delete("slow");
    EXPECT_EQ(Tours(), Files{});

    TourDownloads::Download(Package("Sea"), "islands");
    ASSERT_TRUE(world.StepUntil([&] { return StepOf("Sea") == Step::Unpacking; }));
    Delete("Sea");
    EXPECT_EQ(Tours(), Files{});
    // Nothing of the run that was called off may stand in the way of a new one.
    EXPECT_EQ(Fetch("Sea"), "") << "and begun again";
    EXPECT_EQ(Tours(), Files{"Sea/pano.xml=Sea"});
}

TEST_F(TourDownloadsTest, AnOpenTourIsLeftBeforeItGoesAndNoOtherOne) {
    Fetch("Alpine");
    Fetch("Sea");
    NodeState::ShowTiles();
    TourState::SetTour(Address::OfTour("file://" + content + "Alpine/pano.xml"));
    // "Alp" is the beginning of the open tour's folder name and "Sea" is another tour, so neither
    // deletion may close Alpine.
    Delete("Alp");
    Delete("Sea");
    EXPECT_TRUE(NodeState::tourLoaded);
    Delete("Alpine");
    EXPECT_FALSE(NodeState::tourLoaded);
    EXPECT_EQ(Tours(), Files{});
}

} // namespace
} // namespace lumora
