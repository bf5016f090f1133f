#include "support/TestPaths.h"
#include "whole/Program.h"

#include <fmt/format.h>
#include <gtest/gtest.h>

namespace lumora {
namespace {

constexpr glm::ivec2 account{1149, 56}, name{600, 293}, password{600, 381}, island{199, 200}, evening{493, 160},
    hall{493, 440};

struct Zor : testing::Test {
    Zor() {
        database.program = Path(TestPaths::assets) / "../tools/tour-database";
        database.networking = true;
        program.OpenScreen();
    }
    void Start() {
        std::filesystem::remove(log);
        program.Start({"--edition", "zor", "--set", "ServiceSettings.databaseUrl=" + address, "--set",
                       "skipSplashInEditor", "--report", "report.jsonl"});
    }
    std::string Log() const { return ReadFile(log).value_or(""); }
    /// Clicks until the button reacts, because its screen may not be there yet.
    bool Press(glm::ivec2 at, std::string_view button) {
        size_t before = Log().size();
        return program.WaitUntil([&] {
            program.Act(fmt::format("mousemove {} {} sleep 0.3 click 1 sleep 1.5", at.x, at.y));
            return Log().find(fmt::format("{}\n", button), before) != std::string::npos;
        });
    }
    /// `keys` are names of keys.
    bool Type(glm::ivec2 field, std::string_view keys) {
        return program.Act(
            fmt::format("mousemove {} {} sleep 0.3 click 1 sleep 1 key --delay 100 ctrl+a {}", field.x, field.y, keys));
    }

    Program database, program;
    Path log = program.folder / "data/lumora/log.txt";
    std::string address;
};

TEST_F(Zor, LeadsFromTheLoginIntoATourAndDoesSoAgainWithoutItsDatabase) {
    database.Start({"0"});
    ASSERT_TRUE(database.WaitUntil([&] { return database.Said().find("knows:") != std::string::npos; }));
    address = database.Said().substr(0, database.Said().find(' '));

    // Without an account the user is a guest at once. He can log out and then log in with an account.
    Start();
    ASSERT_TRUE(program.WaitUntil([&] { return program.Pixel(evening.x, evening.y).r > 180; }));
    ASSERT_TRUE(Press(account, "Tools/Account"));
    ASSERT_TRUE(Press({700, 500}, "Buttons/Logout") && Press({778, 420}, "LogoutConfirm/Buttons/Yes"));
    ASSERT_TRUE(Type(name, "a n a") && Type(password, "f a r o") && Press({868, 500}, "Buttons/Login"));
    ASSERT_TRUE(Press(island, "island/Face"));
    ASSERT_TRUE(Press({600, 556}, "02/Face/Copy"));
    Path copy = program.folder / "data/lumora/Lumora/With both eyes/pano.xml";
    ASSERT_TRUE(program.WaitUntil([&] { return exists(copy); })) << Log();
    ASSERT_TRUE(Press(hall, "02/Face") && program.WaitFor("node")) << Log();
    EXPECT_TRUE(program.Act("key Escape sleep 1") && Press({900, 435}, "AllTours") && Press(account, "Tools/Account"));
    ASSERT_EQ(program.End(), 0) << program.Said();

    database.Kill();
    Start();
    ASSERT_TRUE(Press({455, 500}, "Buttons/Offline") && Press(island, "island/Face") && Press(hall, "02/Face"));
    EXPECT_TRUE(program.WaitFor("node")) << Log();
    EXPECT_EQ(program.End(), 0) << program.Said();
}

} // namespace
} // namespace lumora
