#include "support/TourWay.h"
#include "whole/Program.h"

#include <gtest/gtest.h>

namespace lumora {

namespace {

struct TourWaysWhole : testing::TestWithParam<TourWay>, Program {
    /// Takes the quiz as far as these answers go.
    int Visit(const Json& answers) {
        WriteFile(folder / "answers.json", WriteJson(answers));
        std::string address = (GetParam().place == TourWay::Server ? server.Address() : "Tours/") + GetParam().address;
        return Complete({"--offscreen", "--size", "320x180", "--answers", "answers.json", "--report", "report.jsonl",
                         "--set", "AppSettings.startWithSampleTour=false", "--set", "AppSettings.autoStart=true",
                         "--set", "AppSettings.autoStartAddress=" + address});
    }
    void Put(const std::string& title) const {
        for (auto* tour : {"hall", "yard"}) GetParam().Put(content, folder / "served", tour, title);
    }
    const Path content = folder / "data/lumora/Lumora";
    WebServer server;
};

TEST_P(TourWaysWhole, AnswersAreThereTheNextDayThoughItsAuthorHasBeenThere) {
    Put("The old one");
    server.ServeFolder(folder / "served");
    ASSERT_EQ(Visit({{"a|question", {"a"}}}), 0) << Said();
    ASSERT_TRUE(WaitFor("answered", {{"score", 1}}));
    Put("The new one");
    ASSERT_EQ(Visit({{"b|question", {"a"}}}), 0) << Said();
    EXPECT_TRUE(WaitFor("resumed", {{"score", 1}}) && WaitFor("tour", {{"title", "The new one"}}) &&
                WaitFor("answered", {{"score", 2}}) && WaitFor("ended"));
    for (auto& event : Events()) EXPECT_NE(event["event"], "mistake") << event;
}

INSTANTIATE_TEST_SUITE_P(, TourWaysWhole, testing::ValuesIn(everyTourWay), testing::PrintToStringParamName());

} // namespace
} // namespace lumora
