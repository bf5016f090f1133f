/*
 * Signs in to the program's "brightvault" edition with real key presses and clicks, and judges the
 * outcome by pixel colours, the report, the log and the exit code. The fixture opens a screen and
 * links one tour into the data folder; accounts are written before Start, which returns once the
 * sign-in button is white. Type then fills the panel and IsRefused looks for its error.
 */
#include "whole/Program.h"

#include <fmt/format.h>
#include <gtest/gtest.h>

namespace lumora {
namespace {

/// The gallery as a user finds it who has copied one scenario to the device.
struct Brightvault : testing::Test {
    Brightvault() {
        program.OpenScreen();
        Path content = data / "Lumora";
        create_directories(content);
        create_directory_symlink(Folders::Assets() / "tours/lighthouse-point", content / "Lighthouse Point");
    }
    bool Start() {
        program.Start({"--edition", "brightvault", "--set", "skipSplashInEditor", "--report", "report.jsonl"});
        return program.Shows(signIn, white) && program.Act("sleep 0.5");
    }
    /// Whether the line below the fields shows an error.
    bool IsRefused() {
        // Letters cover few pixels, so the row is searched from 425 to 699 for one near clay.
        // (250, 150, 126) is about 7 away and counts; white is about 160 away.
        return program.WaitUntil([&] {
            for (int x = 425; x < 700; x++)
                if (glm::distance(glm::vec3(program.Pixel(x, 425)), glm::vec3(clay)) < 12) return true;
            return false;
        });
    }
    bool Type(const std::string& name, const std::string& password) {
        return program.Act(fmt::format("type {}", name)) && program.Act("key Return sleep 0.5") &&
               program.Act(fmt::format("type {}", password)) && program.Act("key Return");
    }

    static constexpr glm::ivec3 white{255}, clay{255, 154, 130}, rise{31, 61, 70};
    static constexpr glm::ivec2 signIn{768, 482}, scenario{800, 363}, start{752, 440}, allTours{903, 518};
    Program program;
    // Has to stay below program, as members are initialised in this order and the path is built
    // from program.folder.
    Path data = program.folder / "data/lumora";
};

TEST_F(Brightvault, PeopleSignInVisitAScenarioAndComeBackToTheChoice) {
    // The hash of "wheel".
    Path secrets = data / "editions/brightvault/secrets.json";
    WriteFile(
        secrets,
        R"({"AppSettings": {"accounts": "anna:$6$tidewater$F4YeVQYa9UIOF2p6V469orsiciQvJ6E6aQ5DMAdMU028cqdhq8jRv45XybwR4jzG8AmECoCU0AlDIpgNJ7efo0"}})",
        nullptr, FileAccess::OwnerOnly);
    ASSERT_TRUE(Start()) << program.Said();
    // Type tells whether the keys were sent, not whether the password was right.
    ASSERT_TRUE(Type("anna", "wagon") && IsRefused());
    EXPECT_TRUE(program.Shows(signIn, white)) << "the panel stays";

    // Only the password is typed again, so the name must have outlived the refusal.
    ASSERT_TRUE(program.Act("type wheel") && program.Act("key Return mousemove 5 700") &&
                program.Shows(scenario, rise));
    for (int visit = 0; visit < 2; visit++) {
        ASSERT_TRUE(program.Click(scenario) && program.Act("mousemove 5 700") && program.Shows(start, white) &&
                    program.Click(start));
        ASSERT_TRUE(program.WaitFor("tour", {{"title", "Lighthouse Point"}}) && program.WaitFor("node"));
        ASSERT_TRUE(program.Act("sleep 1 key Escape") && program.Shows({965, 518}, rise) && program.Click(allTours));
        ASSERT_TRUE(program.Act("mousemove 5 700") && program.Shows(scenario, rise));
    }
    EXPECT_EQ(program.End(), 0) << program.Said();
    // A missing log reads as "anna" and fails the check too.
    EXPECT_EQ(ReadFile(data / "log.txt").value_or("anna").find("anna"), std::string::npos);
}

TEST_F(Brightvault, WithoutAccountsNobodyGetsIn) {
    ASSERT_TRUE(Start()) << program.Said();
    EXPECT_TRUE(IsRefused()) << "it says so at once";
    // Neither a guessed account nor Escape may remove the panel.
    ASSERT_TRUE(program.Click({500, 319}) && Type("admin", "admin") && program.Act("sleep 2 key Escape sleep 1"));
    EXPECT_TRUE(program.Shows(signIn, white));
    EXPECT_EQ(program.End(), 0);
}

} // namespace
} // namespace lumora
