/*
 * Downloads zipped tours from a small web server, unpacks them over an existing tour folder, and
 * checks both the events heard and the files left behind. Begin starts a task and notes its events
 * in one string, End steps the world until the task is over, and ExpectUntouched compares the
 * whole content folder with its first state. The old tour may give way only to a package that was
 * unpacked completely.
 */
#include "content/DownloadManager.h"

#include "LUMO-Zip/StagedFolder.h"
#include "support/Archives.h"
#include "support/FreshDevice.h"
#include "support/WebServer.h"

#include <gtest/gtest.h>

using namespace lumora;
using enum DownloadState;

class Downloads : public testing::Test {
protected:
    Downloads() {
        // This path is static and shared by the whole program, so the destructor clears it again.
        StorageManager::internalStoragePath = content;
        WriteFile(tour + "/old.xml", "old");
        server.Serve("/Alpine.v2.zip", {.body = package});
    }
    ~Downloads() override { StorageManager::internalStoragePath.clear(); }

    DownloadTaskPtr Begin(std::string_view path, const std::string& folder) {
        auto task = DownloadManager::DownloadAndUnpack(Address::OfProgram(server.Address(path)), folder, "", folder);
        task->DownloadComplete.Add(listener, [this](auto&) { heard += "downloaded "; });
        task->UnpackComplete.Add(listener, [this](auto&) { heard += "unpacked "; });
        task->DownloadFailed.Add(listener, [this](auto&, auto&) { heard += "no-download "; });
        // An UnpackFailed without an error means that the task was cancelled, and is noted as
        // "stopped".
        task->UnpackFailed.Add(listener, [this](auto&, auto& why) { heard += !why ? "stopped " : "no-unpacking "; });
        return task;
    }
    DownloadState End(const DownloadTaskPtr& task) {
        // Relies on the order of DownloadState: Complete and the states after it are final.
        EXPECT_TRUE(world.StepUntil([&] { return task->State >= Complete; }));
        return task->State;
    }
    // Each entry is a path and its content joined by "=", so a changed file, a missing one and a
    // forgotten temporary one all fail here.
    void ExpectUntouched() { EXPECT_EQ(FilesBelow(content), std::vector<std::string>{"Alpine.v2/old.xml=old"}); }

    FreshDevice world;
    WebServer server;
    TemporaryFolder device;
    Object& listener = Object::Create("Listener");
    // The order of these members matters, as content is built from device, and tour from content.
    std::string content = (device / "content/").string(), tour = content + "Alpine.v2", heard;
    std::string package = ZipOf({{"pano.xml", "new"}});
};

TEST_F(Downloads, APackageTakesThePlaceOfItsFolder) {
    auto task = Begin("/Alpine.v2.zip", tour);
    // A second request for the same package gets a task that does not start. Its listeners stay
    // silent, so each event is heard once.
    EXPECT_EQ(Begin("/Alpine.v2.zip", tour)->State, None);
    EXPECT_EQ(DownloadManager::GetTaskForUrl(task->Url, false, true, false), task);
    EXPECT_EQ(End(task), Complete);
    EXPECT_EQ(heard, "downloaded unpacked ");
    EXPECT_EQ(ReadFile(tour + "/pano.xml"), "new");
    EXPECT_EQ(ReadFile(tour + "/Alpine.v2.zip"), package);
    EXPECT_TRUE(exists(Path(tour) / DownloadManager::packageMarker));
    // The three files are pano.xml, the package and its marker; old.xml is gone. With
    // DeleteAfterUnpack the package goes too, which leaves two.
    EXPECT_EQ(FilesBelow(content).size(), 3);

    task = Begin("/Alpine.v2.zip", tour);
    task->DeleteAfterUnpack = true;
    EXPECT_EQ(End(task), Complete);
    EXPECT_EQ(FilesBelow(content).size(), 2);
}

TEST_F(Downloads, WhatFailsLeavesTheOldTour) {
    server.Serve("/cut.zip", {.body = package.substr(0, 40)});
    // The archive itself is small, but its entries claim 5000 times 4 GB, that is 20 TB. The check
    // has to go by these claims before anything is unpacked.
    server.Serve("/huge.zip",
                 {.body = ZipOf(std::vector<ArchivedFile>(5000, {.name = "a", .declaredSize = 4'000'000'000}))});
    EXPECT_EQ(End(Begin("/missing.zip", tour)), DownloadState::Failed);
    EXPECT_EQ(End(Begin("/cut.zip", tour)), DownloadState::Failed);
    auto huge = Begin("/huge.zip", tour);
    EXPECT_EQ(End(huge), DownloadState::Failed);
    EXPECT_TRUE(huge->ErrorMessage.ForLog().find("Not enough storage space") != std::string::npos);
    EXPECT_TRUE(world.Logged("Not enough free space"));
    EXPECT_EQ(heard, "no-download downloaded no-unpacking downloaded no-unpacking ");
    ExpectUntouched();
}

TEST_F(Downloads, NoFolderIsEmptiedThatHoldsMoreThanATour) {
    // These are refused before any request is sent. The one with "x/../" is the content folder
    // itself once its dots are resolved, so comparing the text alone would not be enough.
    for (auto& folder : {std::string(), std::string("/"), content, content + "Autostart/", content + "x/../",
                         content + "../other/", StorageManager::persistentDataPath})
        EXPECT_EQ(End(Begin("/Alpine.v2.zip", folder)), DownloadState::Failed) << folder;
    EXPECT_TRUE(server.Requests().empty());
    ExpectUntouched();
}

TEST_F(Downloads, ItCanBeCancelledAtEachStep) {
    server.Hang("/slow.zip");
    auto running = Begin("/slow.zip", tour), waiting = Begin("/waiting.zip", tour),
         last = Begin("/Alpine.v2.zip", tour);
    // This listener comes after the one in Begin, so "downloaded" is noted before the task is
    // cancelled between download and unpacking.
    last->DownloadComplete.Add(listener, [](auto& task) { task.CancelDownload(); });
    // One request for three tasks shows that the others wait their turn.
    ASSERT_TRUE(world.StepUntil([&] { return server.Requests().size() == 1; }));
    // The waiting one is cancelled first, since it could start as soon as the running one ends.
    waiting->CancelDownload();
    running->CancelDownload();
    for (auto& task : {running, waiting, last}) EXPECT_EQ(End(task), Canceled);
    EXPECT_EQ(heard, "downloaded stopped ");
    // One request is for the slow package and one for the last; the waiting one never reached the
    // server.
    EXPECT_EQ(server.Requests().size(), 2);
    ExpectUntouched();
}

TEST_F(Downloads, WhatAKillHasLeftIsClearedAway) {
    WriteFile(content + "Download.part/package", "half");
    WriteFile(content + "Tours/Coast.part/pano.xml", "half");
    ZipManager::RemoveLeftovers(content);
    // Once a job begun after the clearing has finished, the leftovers must be gone. Its archive
    // goes outside content, so it doesn't count as a file there.
    ZipJob next = ZipManager::CompressFolder(tour, (device / "a.zip").string(), 6);
    ASSERT_TRUE(world.StepUntil([&] { return next->State == ZipState::Finished; }));
    ExpectUntouched();
}

TEST_F(Downloads, OneWaitsInTheFolderForToursAlsoWhereThatLiesInThePrivateOne) {
    // Now content lies inside the persistent folder, and the unfinished download still has to wait
    // in content. The server never answers, which keeps the task at that stage while the test
    // looks.
    StorageManager::persistentDataPath = (device / "").string();
    server.Hang("/slow.zip");
    auto task = Begin("/slow.zip", tour);
    ASSERT_TRUE(world.StepUntil([&] { return server.Requests().size() == 1; }));
    EXPECT_TRUE(std::filesystem::exists(content + "Download.part"));
}

TEST_F(Downloads, AnotherPlayerThatDownloadsAtTheSameTimeDoesNotGetInTheWay) {
    // Takes the usual name for a waiting download. The task has to get by without it and leave the
    // file in it alone.
    StagedFolder others(content + "Download");
    WriteFile(others.Folder() / "package", "half");
    EXPECT_EQ(End(Begin("/Alpine.v2.zip", tour)), Complete);
    EXPECT_EQ(ReadFile(others.Folder() / "package"), "half");
}

TEST_F(Downloads, NothingIsPackedWithAPassword) {
    ZipJob job = ZipManager::CompressFolder(tour, (device / "a.zip").string(), 6, "secret");
    // The world has not stepped yet, so the refusal must come at once from the call itself.
    EXPECT_EQ(std::tie(job->State, job->ErrorKind), std::tuple(ZipState::Error, ZipErrorKind::EncryptedNotSupported));
}
