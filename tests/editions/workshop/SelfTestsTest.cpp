#include "editions/workshop/ApiTestRunner.h"
#include "foundation/edition/Customization.h"
#include "foundation/edition/LumoraConfig.h"
#include "support/FreshDevice.h"

#include <gtest/gtest.h>

#include <stdexcept>

namespace lumora {
namespace {

struct SelfTestsTest : testing::Test {
    SelfTestsTest() { LumoraConfig::Get().enableRuntimeTests = true; }
    ~SelfTestsTest() override { SelfTest::Forget(); }

    FreshDevice device;
};

/// Half passes, half fails, and then it breaks, if it shall.
struct Trial : SelfTest {
    explicit Trial(bool breaks) : breaks(breaks) {}
    Routine RunTest() override {
        together += ++atOnce > 1;
        Assert("right", true);
        co_await Seconds(0.5);
        atOnce--;
        Assert("wrong", false);
        if (breaks) throw std::runtime_error("broken");
    }
    bool breaks;
    static inline int atOnce = 0, together = 0;
};

TEST_F(SelfTestsTest, TheyTakeTurnsAndAllFindingsAreGathered) {
    for (bool breaks : {false, true}) Object::Create("Trial").Add<Trial>(breaks);
    device.Step();
    EXPECT_FALSE(SelfTest::AllOver());
    ASSERT_TRUE(device.StepUntil(SelfTest::AllOver));
    EXPECT_EQ(Trial::together, 0);
    ASSERT_EQ(SelfTest::Results().size(), 2u);
    using Lines = std::vector<std::string>;
    auto &first = SelfTest::Results().front(), &second = SelfTest::Results().back();
    EXPECT_EQ(first.passed, 1);
    EXPECT_EQ(first.failures, Lines{"wrong"});
    EXPECT_EQ(second.failures, (Lines{"wrong", "it ended before its last check"}));
    EXPECT_TRUE(device.Logged("[Trial] FAIL: wrong"));
    EXPECT_TRUE(device.Logged("broken"));
}

TEST_F(SelfTestsTest, OneThatIsTakenAwayCountsAsFailed) {
    Object& object = Object::Create("Trial");
    object.Add<Trial>(false);
    device.Run(1.2);
    object.Destroy();
    device.Step();
    EXPECT_TRUE(SelfTest::AllOver());
    EXPECT_EQ(SelfTest::Results().front().failed, 1);
}

TEST_F(SelfTestsTest, NothingRunsInAUsualProgram) {
    LumoraConfig::Get().enableRuntimeTests = false;
    Object::Create("Trial").Add<Trial>(true);
    device.Run(3);
    EXPECT_TRUE(SelfTest::Results().empty());
}

} // namespace
} // namespace lumora
