/*
 * Tests the self tests themselves: that they run one after another, gather their findings and do
 * nothing unless the configuration allows them. Trial is a small self test with a known outcome,
 * used to see how passes, failures, exceptions and removal are counted. The larger test fills
 * settings, store and lists with values, runs the real self tests over them and compares
 * everything afterwards. The last part drives the mock transport with simulated time. Results are
 * static, so the fixture forgets them each time.
 */
#include "editions/workshop/QuizOutcomeTest.h"
#include "editions/workshop/ReportTests.h"
#include "editions/workshop/server/ApiTestRunner.h"
#include "editions/workshop/server/MockTransport.h"
#include "foundation/edition/Customization.h"
#include "foundation/edition/LumoraConfig.h"
#include "foundation/language/LanguageTools.h"
#include "learning/quiz/QuizManager.h"
#include "state/tour/TourLists.h"
#include "support/FreshDevice.h"

#include <gtest/gtest.h>
#include <sqlite3.h>

#include <stdexcept>

namespace lumora {
namespace {

struct SelfTestsTest : testing::Test {
    SelfTestsTest() { LumoraConfig::Get().enableRuntimeTests = true; }
    ~SelfTestsTest() override { SelfTest::Forget(); }

    FreshDevice device;
};

/// Makes one check that passes and one that fails, then throws if `breaks` is set.
struct Trial : SelfTest {
    explicit Trial(bool breaks) : breaks(breaks) {}
    Routine RunTest() override {
        // atOnce is raised here and lowered only after the wait. A second trial starting within
        // that half second would see 2 and raise together, which the test expects to stay 0.
        together += ++atOnce > 1;
        Assert("right", true);
        co_await Seconds(0.5);
        atOnce--;
        Assert("wrong", false);
        // Thrown after both checks were made, so the failure this adds comes on top of "wrong" and
        // does not replace it.
        if (breaks) throw std::runtime_error("broken");
    }
    bool breaks;
    static inline int atOnce = 0, together = 0;
};

TEST_F(SelfTestsTest, TheyTakeTurnsAndAllFindingsAreGathered) {
    for (bool breaks : {false, true}) Object::Create("Trial").Add<Trial>(breaks);
    device.Step();
    // One step is enough for the trials to be known, but not for them to finish. Without this
    // check the wait below could succeed before anything had run.
    EXPECT_FALSE(SelfTest::AllOver());
    ASSERT_TRUE(device.StepUntil(SelfTest::AllOver));
    EXPECT_EQ(Trial::together, 0);
    ASSERT_EQ(SelfTest::Results().size(), 2u);
    using Lines = std::vector<std::string>;
    auto &first = SelfTest::Results().front(), &second = SelfTest::Results().back();
    EXPECT_EQ(first.passed, 1);
    EXPECT_EQ(first.failures, Lines{"wrong"});
    // The extra parentheses keep the macro from taking the comma inside the braces as the end of
    // its argument.
    EXPECT_EQ(second.failures, (Lines{"wrong", "it ended before its last check"}));
    EXPECT_TRUE(device.Logged("[Trial] FAIL: wrong"));
    EXPECT_TRUE(device.Logged("broken"));
}

TEST_F(SelfTestsTest, OneThatIsTakenAwayCountsAsFailed) {
    Object& object = Object::Create("Trial");
    object.Add<Trial>(false);
    device.Run(1.2);
    object.Destroy();
    // The step lets the removal take effect; after it, nobody may be left waiting for the trial.
    device.Step();
    EXPECT_TRUE(SelfTest::AllOver());
    EXPECT_EQ(SelfTest::Results().front().failed, 1);
}

/// All entries of the program's store.
std::string StoredValues() {
    // The store is closed first because the file is read here through a connection of its own.
    // Sorting by key makes two snapshots comparable as plain text.
    KeyValueStore::Close();
    sqlite3* database = nullptr;
    std::string all;
    auto add = [](void* text, int, char** values, char**) {
        *static_cast<std::string*>(text) += fmt::format("{}={}\n", values[0], values[1]);
        // Any other value would make sqlite3_exec stop after this row.
        return 0;
    };
    EXPECT_EQ(sqlite3_open((Folders::Data() / "store.db").c_str(), &database), SQLITE_OK);
    EXPECT_EQ(sqlite3_exec(database, "SELECT * FROM entries ORDER BY key", add, &all, nullptr), SQLITE_OK);
    sqlite3_close(database);
    return all;
}

TEST_F(SelfTestsTest, AllPassAndLeaveNothingBehind) {
    AppSettings& edition = Customization::Get().appSettings;
    StorageManager::configPath = StorageManager::persistentDataPath;
    Preferences::Init();
    LanguageTools::Init();
    // From here to the snapshot each place the self tests might touch gets a value that differs
    // from an untouched one, so a reset to defaults is noticed as well as a leftover.
    preferences.manualServerUrl.Set("10.0.0.1");
    ServerSettings::ParseSettings(R"({"Settings": {"ours": "1"}})", true);
    KeyValueStore::Get().SetInteger("AllowLog", 0);
    KeyValueStore::Get().SetText("EasyUrlPath", "https://keys");
    TourLists::xmlFilesFeatured["a"] = TourXml("https://x/a.xml");
    Object::Create("Quiz").Add<QuizManager>().quizSettings.maxattempts = 7;
    std::string before = StoredValues();

    Object& bench = Object::Create("SelfTests");
    // Five self tests sit on one object, which gives the five results counted below.
    bench.Add<ApiTestRunner>().serverUrlV2 = "http://127.0.0.1:9/api/v2";
    bench.Add<QuizOutcomeTest>();
    bench.Add<HtmlReportChannelTest>();
    bench.Add<PdfReportChannelTest>();
    bench.Add<PdfSpikeTest>();
    device.Step();
    ASSERT_TRUE(device.StepUntil(SelfTest::AllOver));
    ASSERT_EQ(SelfTest::Results().size(), 5u);
    for (auto& result : SelfTest::Results()) {
        // A self test that made no check at all would also have no failures, so at least one pass
        // is asked for.
        EXPECT_GT(result.passed, 0) << result.test;
        EXPECT_EQ(result.failed, 0) << result.test;
    }

    EXPECT_EQ(StoredValues(), before);
    EXPECT_EQ(preferences.manualServerUrl.Get(), "10.0.0.1");
    EXPECT_EQ(ServerSettings::Settings["ours"], "1");
    EXPECT_TRUE(TourLists::xmlFilesFeatured.Size() == 1 && edition.apiKey.empty() && edition.serverUrlV2.empty());
    EXPECT_EQ(QuizManager::The().quizSettings.maxattempts, 7);
    EXPECT_FALSE(std::filesystem::exists(Path(StorageManager::configPath) / "Reports"));
    // The lists are static and the fixture does not clear them.
    TourLists::Reset();
}

TEST_F(SelfTestsTest, TheServersStandInAnswersAsItIsTold) {
    struct Host : Component {};
    MockTransport transport(Object::Create("Host").Add<Host>());
    auto slow = std::make_shared<MockEndpoint>(MockEndpoint{.response = ApiResponse::Ok("slow"), .delaySeconds = 2});
    auto silent = std::make_shared<MockEndpoint>(MockEndpoint{.simulateTimeout = true});
    // The second entry for "tours" takes the place of the first, so its answer is the slow one.
    transport.When("tours", std::make_shared<MockEndpoint>()).When("featured", silent).When("tours", slow);

    // The first address contains both "tours" and "featured". The slow endpoint answers it, and
    // the silent one is called just once, by the second request.
    auto answer = transport.Post("https://x/tours/featured", "{}"), none = transport.Get("https://x/featured");
    // 1.9 seconds is just short of the delay of 2, and 0.2 more takes the time past it.
    device.Run(1.9);
    EXPECT_FALSE(answer.Ready());
    device.Run(0.2);
    ASSERT_TRUE(answer.Ready());
    EXPECT_EQ(answer.Value().body + slow->lastRequestBody, "slow{}");
    device.Run(60);
    EXPECT_TRUE(!none.Ready() && silent->callCount == 1);
    // No endpoint fits this address. The value is read without a step in between, so the failure
    // has to be there at once.
    EXPECT_FALSE(transport.Get("https://x/config").Value().success);
}

TEST_F(SelfTestsTest, NothingRunsInAUsualProgram) {
    LumoraConfig::Get().enableRuntimeTests = false;
    Object::Create("Trial").Add<Trial>(true);
    // Longer than a trial needs, so one that had started would have left a result by now.
    device.Run(3);
    EXPECT_TRUE(SelfTest::Results().empty());
}

} // namespace
} // namespace lumora
