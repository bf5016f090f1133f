/*
 * Stores, reads and removes secrets in a file inside a temporary folder while a listener collects
 * the log. The store and the data folder are global state, so both are set first and put back at
 * the end.
 */
#include "engine/base/SecretStore.h"

#include "engine/base/Log.h"
#include "support/TemporaryFolder.h"

#include <gtest/gtest.h>

namespace lumora {

TEST(SecretStore, KeepsSecretsForTheUserAlone) {
    TemporaryFolder folder;
    Folders::SetData(folder.Get());
    SecretStore::UseFileOnly(true);
    std::string log;
    auto listening = Log::Listen([&](const LogLine& line) { log += line.text; });

    EXPECT_EQ(SecretStore::Get("password"), std::nullopt);
    EXPECT_TRUE(SecretStore::Set("password", "ge\"heim"));
    EXPECT_TRUE(SecretStore::Set("token", ""));
    SecretStore::Remove("other");
    EXPECT_EQ(SecretStore::Get("password"), "ge\"heim");
    // An empty secret is a value, different from one that is absent.
    EXPECT_EQ(SecretStore::Get("token"), "");
    using std::filesystem::perms;
    EXPECT_EQ(std::filesystem::status(folder / "secrets.json").permissions(), perms::owner_read | perms::owner_write);
    SecretStore::Remove("password");
    EXPECT_EQ(SecretStore::Get("password"), std::nullopt);

    // Cut off in mid-string, so the file can't be parsed; the next Set puts it aside and starts
    // afresh.
    ASSERT_TRUE(WriteFile(folder / "secrets.json", "{\"password\": \"geheim"));
    EXPECT_EQ(SecretStore::Get("password"), std::nullopt);
    EXPECT_TRUE(SecretStore::Set("password", "new"));
    EXPECT_TRUE(std::filesystem::exists(folder / "secrets.json.damaged"));
    EXPECT_FALSE(log.empty());
    // "heim" is part of both secrets used here, so neither may have reached the log.
    EXPECT_EQ(log.find("heim"), std::string::npos) << log;
    SecretStore::UseFileOnly(false);
    Folders::SetData({});
}

} // namespace lumora
