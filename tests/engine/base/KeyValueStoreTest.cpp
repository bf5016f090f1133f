/*
 * Opens stores on files in temporary folders, writes values and reads them back, mostly through a
 * second store on the same file. Between the two the tests kill the writer, damage the file, take
 * away the right to write or fill the disk. In each case a value must come back whole or be
 * reported as absent, and a failed write must return false.
 */
#include "engine/base/KeyValueStore.h"

#include "support/FullDisk.h"
#include "support/OtherUser.h"
#include "support/TemporaryFolder.h"

#include <gtest/gtest.h>

#include <sys/wait.h>
#include <unistd.h>

#include <csignal>
#include <fstream>

namespace lumora {

TEST(KeyValueStore, KeepsValuesAndTheirKinds) {
    TemporaryFolder folder;
    {
        KeyValueStore store(folder / "a.db");
        EXPECT_TRUE(store.SetText("empty", ""));
        // The nine bytes are eight of text, with a null in the middle, and the null that ends the
        // literal; both nulls must survive.
        EXPECT_TRUE(store.SetText("text", std::string("Gr\u00FC\0\u00DFe", 9)));
        EXPECT_TRUE(store.SetInteger("number", -2147483647 - 1));
        EXPECT_TRUE(store.SetFloat("whole", 2.f));
        EXPECT_TRUE(store.SetFloat("whole", 0.1f));
        EXPECT_TRUE(store.SetText("gone", "x"));
        store.Remove("gone");
    }
    KeyValueStore store(folder / "a.db");
    EXPECT_EQ(store.GetText("empty"), "");
    EXPECT_EQ(store.GetText("text"), std::string("Gr\u00FC\0\u00DFe", 9));
    EXPECT_EQ(store.GetInteger("number"), -2147483647 - 1);
    EXPECT_EQ(store.GetFloat("whole"), 0.1f);
    // The kind is stored with the value, so a float is not handed out as an integer.
    EXPECT_EQ(store.GetInteger("whole"), std::nullopt);
    EXPECT_FALSE(store.Has("gone"));
    EXPECT_EQ(store.GetText("gone"), std::nullopt);
}

TEST(KeyValueStore, SurvivesAKillInMidWrite) {
    TemporaryFolder folder;
    int progress[2];
    ASSERT_EQ(pipe(progress), 0);
    pid_t child = fork();
    if (child == 0) {
        KeyValueStore store(folder / "a.db");
        // The child never leaves this loop by itself. It reports a number only after both writes
        // for it have returned, so each number the parent reads stands for finished writes.
        for (int i = 1;; i++) {
            store.SetInteger("count", i);
            store.SetText("long", std::string(20000, char('a' + i % 26)));
            if (write(progress[1], &i, sizeof i) < 0) _exit(1);
        }
    }
    int done = 0;
    while (done < 50) ASSERT_EQ(read(progress[0], &done, sizeof done), ssize_t(sizeof done));
    kill(child, SIGKILL);
    waitpid(child, nullptr, 0);
    // While the parent holds its own writing end open, the loop below would wait for ever instead
    // of meeting the end of the pipe.
    close(progress[1]);
    // Reads the remaining reports, so that done ends as the last number the child sent.
    while (read(progress[0], &done, sizeof done) > 0) {
    }
    close(progress[0]);

    KeyValueStore store(folder / "a.db");
    // The kill may come after the count was stored but before it was reported, so the store can be
    // ahead of done, never behind.
    EXPECT_GE(store.GetInteger("count").value_or(0), done);
    EXPECT_EQ(store.GetText("long").value_or("").size(), 20000u);
    EXPECT_FALSE(std::filesystem::exists(folder / "a.db.damaged"));
}

TEST(KeyValueStore, PutsADamagedFileAside) {
    TemporaryFolder folder;
    Path file = folder / "a.db";
    { KeyValueStore(file).SetText("long", std::string(50000, 'x')); }
    {
        // The first page of the file is intact, the others are damaged.
        std::fstream bytes(file, std::ios::in | std::ios::out | std::ios::binary);
        bytes.seekp(4096);
        bytes << std::string(30000, '\x7F');
    }
    // The empty string leaves the damage made above in place; the second round overwrites the
    // healthy new file with plain text.
    for (auto damage : {"", "no database at all, but a text that somebody saved here by mistake"}) {
        if (*damage) ASSERT_TRUE(WriteFile(file, damage));
        KeyValueStore store(file);
        EXPECT_EQ(store.GetText("long"), std::nullopt);
        EXPECT_TRUE(store.SetText("long", "new"));
        // The name "a.db.damaged" is taken since the first round, so the second file gets a number
        // and the first is kept.
        EXPECT_EQ(store.DamagedFile(), folder / (*damage ? "a.db.damaged-2" : "a.db.damaged"));
        EXPECT_TRUE(std::filesystem::exists(store.DamagedFile()));
    }
    EXPECT_TRUE(KeyValueStore(file).DamagedFile().empty());
    EXPECT_EQ(KeyValueStore(file).GetText("long"), "new");
}

TEST(KeyValueStore, IsReadWhereNothingCanBeWritten) {
    TemporaryFolder folder;
    // The percent sign, question mark and hash have a meaning in URIs, so the name fails if it is
    // ever passed on as one unescaped.
    Path file = folder / "100% \u00FC?#.db";
    { KeyValueStore(file).SetText("key", "old"); }
    permissions(folder.Get(), std::filesystem::perms(0555));
    {
        OtherUser other;
        KeyValueStore store(file);
        EXPECT_EQ(store.GetText("key"), "old");
        EXPECT_FALSE(store.SetText("key", "new"));
    }
    // Entries can't be deleted from a folder without write permission, so it is given back before
    // the folder is cleaned up.
    permissions(folder.Get(), std::filesystem::perms::owner_all);
}

TEST(KeyValueStore, AFullDiskLeavesTheOldValue) {
    TemporaryFolder folder;
    KeyValueStore store(folder / "a.db");
    ASSERT_TRUE(store.SetText("key", "old"));
    {
        FullDisk full(60000);
        EXPECT_FALSE(store.SetText("key", std::string(200000, 'x')));
    }
    // The same store stays open through the failure and must be usable for reading and writing
    // afterwards.
    EXPECT_EQ(store.GetText("key"), "old");
    EXPECT_TRUE(store.SetText("key", "new"));

    KeyValueStore nowhere("/proc/no/such/place.db");
    EXPECT_FALSE(nowhere.SetText("key", "x"));
    EXPECT_EQ(nowhere.GetText("key"), std::nullopt);
}

} // namespace lumora
