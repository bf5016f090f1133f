/*
 * Loads files through CacheManager from a small web server and checks when the kept copy is used
 * and when a new one is fetched. The width of the served picture tells the copies apart, 3 for the
 * first and 5 for a newer one, and the server's list of requests shows what was really fetched.
 */
#include "content/CacheManager.h"

#include "content/InternetManager.h"
#include "engine/base/Workers.h"
#include "support/Archives.h"
#include "support/FreshDevice.h"
#include "support/WebServer.h"

#include <gtest/gtest.h>

using namespace lumora;

class Cache : public testing::Test {
protected:
    Cache() { server.Serve("/a.png", {.body = EncodePng(Image(3, 2))}); }
    FileRequest Load(std::string_view path, const CacheOptions& options = {}) {
        auto answer = CacheManager::LoadAsset(Address::OfProgram(server.Address(path)), options);
        // Steps the world until the answer is there; when time runs out, the caller gets an empty
        // request.
        return world.StepUntil([&] { return answer.Ready(); }) ? answer.Take() : FileRequest();
    }
    // A file that did not load gives 0, which matches none of the widths served.
    int WidthOf(const FileRequest& file) { return file.loaded ? std::get<TexturePtr>(file.loadedAsset)->Width() : 0; }

    FreshDevice world;
    WebServer server;
};

TEST_F(Cache, AnAddressIsFetchedOnce) {
    auto dropped = CacheManager::LoadAsset(Address::OfProgram(server.Address("/a.png"))),
         kept = CacheManager::LoadAsset(Address::OfProgram(server.Address("/a.png")));
    // Both calls wait for the same address. Giving up one must not stop the download that the
    // other still needs.
    dropped = {};
    ASSERT_TRUE(world.StepUntil([&] { return kept.Ready(); }));
    EXPECT_EQ(WidthOf(kept.Value()), 3);
    EXPECT_EQ(WidthOf(Load("/a.png")), 3);
    EXPECT_EQ(server.Requests().size(), 1);

    // A damaged copy has to be fetched again, which is the second request. The load after
    // ClearCache is the third.
    WriteFile(kept.Value().cachedFilePath, "damaged");
    EXPECT_EQ(WidthOf(Load("/a.png")), 3);
    CacheManager::ClearCache();
    EXPECT_EQ(WidthOf(Load("/a.png", {.saveToCache = false})), 3);
    EXPECT_EQ(server.Requests().size(), 3);
    EXPECT_TRUE(FilesBelow(CacheManager::CacheDirectory()).empty());
    // Work in the background may still write files, so it has to end before the folders are
    // searched.
    Workers::Drain();
    for (auto& file : FilesBelow(Folders::Data())) EXPECT_EQ(file.find(".png"), file.npos) << file;
}

TEST_F(Cache, TheKeptFileServesWhenANewerOneIsNotToBeHad) {
    Load("/a.png");
    server.Serve("/a.png", {.body = EncodePng(Image(5, 2))});
    EXPECT_EQ(WidthOf(Load("/a.png", {.preferDownload = true})), 5);
    // An error and a page of text in place of the picture must both leave the kept copy in use.
    for (WebServer::Answer bad : {WebServer::Answer{.status = 500}, {.body = "<html>Log in first"}}) {
        server.Serve("/a.png", bad);
        EXPECT_EQ(WidthOf(Load("/a.png", {.preferDownload = true})), 5);
    }
    FileRequest missing = Load("/b.png");
    EXPECT_TRUE(missing.error && missing.errorMessage.IsMissing());
}

TEST_F(Cache, AnOldFileIsFetchedAnew) {
    using namespace std::chrono_literals;
    Path file = Load("/a.png").cachedFilePath;
    // The copy is now 30 hours old: too old for 24 hours, but fresh for 48. The 48-hour load must
    // come before the last one, which replaces the copy. The failed fetch may not make the copy
    // look fresh, or the last load would still give 3.
    last_write_time(file, last_write_time(file) - 30h);
    server.Serve("/a.png", {.status = 500});
    EXPECT_EQ(WidthOf(Load("/a.png", {.freshFor = 24h})), 3);
    server.Serve("/a.png", {.body = EncodePng(Image(5, 2))});
    EXPECT_EQ(WidthOf(Load("/a.png", {.freshFor = 48h})), 3);
    EXPECT_EQ(WidthOf(Load("/a.png", {.freshFor = 24h})), 5);
}

TEST_F(Cache, WithoutInternetNobodyWaitsForAFileThatIsOnlyOld) {
    using namespace std::chrono_literals;
    // The fixed path ties the copy to a name instead of its address, so the other address below
    // finds it.
    Path file = Load("/a.png", {.fixedCachePath = "a.png"}).cachedFilePath;
    last_write_time(file, last_write_time(file) - 30h);
    InternetManager::internetAccessible = false;
    // Nobody ever answers there.
    auto answer = CacheManager::LoadAsset(Address::OfProgram("http://192.0.2.1/a.png"),
                                          {.fixedCachePath = "a.png", .freshFor = 24h});
    EXPECT_TRUE(world.StepUntil([&] { return answer.Ready(); }, 10) && answer.Value().loaded);
    // The flag is static and would otherwise stay off for later tests.
    InternetManager::internetAccessible = true;
}

TEST_F(Cache, NoNameLeavesItsFolder) {
    server.Serve("/a", {.body = "text"});
    // Appending an empty name gives the path a closing separator, as the cache's folder has one.
    EXPECT_EQ(Path(Load("/a").cachedFilePath).parent_path() / "", CacheManager::CacheDirectory());
    EXPECT_TRUE(Load("/a", {.fixedCachePath = "rows/1.txt"}).loaded);
    EXPECT_TRUE(CacheManager::CacheFileExists("rows/1.txt"));
    for (auto name : {"../1.txt", "/tmp/1.txt"}) EXPECT_TRUE(Load("/a", {.fixedCachePath = name}).error);
}
