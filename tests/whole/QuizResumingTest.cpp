#include "engine/base/Random.h"
#include "engine/graphics/Image.h"
#include "whole/SampleQuiz.h"

#include <fmt/format.h>
#include <gtest/gtest.h>

#include <set>
#include <thread>

namespace lumora {
namespace {

TEST(SampleQuizRun, GoesOnAfterABreakAndIsPassed) {
    Program program;
    SampleQuiz quiz, half;
    for (auto* later : {"node3|Species", "node3|Gardener", "node4|Duties"}) half.answers.erase(later);
    half.answers["node2|Steps"] = {"109"};
    ASSERT_EQ(program.Complete(half.Words(program, {"--offscreen", "--visit", "node1,node2"})), 0) << program.Said();
    ASSERT_EQ(program.Complete(quiz.Words(program, {"--offscreen"})), 0) << program.Said();
    EXPECT_TRUE(program.WaitFor("resumed", {{"score", 3}}));
    EXPECT_TRUE(program.WaitFor("ended", {{"score", 10}, {"passed", true}}));
    for (auto& event : program.Events()) EXPECT_NE(event["event"], "mistake") << event;
}

constexpr int killsOfEach = 10, answersInARun = 6;

/// Writes a tour with one node that has enough questions for all runs.
void WriteLongQuiz(const Program& program) {
    Image face(8, 8);
    std::ranges::fill(face.pixels, 200);
    WriteFile(program.folder / "tour/face.png", EncodePng(face));
    std::string xml = R"(<?xml version="1.0"?><tour start="n"><panorama id="n"><input tilesize="8")";
    for (int side = 0; side < 6; side++) xml += fmt::format(R"( tile{}url="face.png")", side);
    xml += "/><hotspots>";
    for (int number = 0; number < (killsOfEach + 1) * answersInARun; number++) {
        std::string question = R"({"Text": {"question": "?", "answer": "a", "points": 1, "replies": {"true": "Yes"},)"
                               R"( "actions": {"true": "showResult();"}}})";
        xml += fmt::format(R"(<hotspot id="q{}" pan="180" tilt="0"><custompropertyvalue variablename="lumo_question")"
                           R"( value='{}'/></hotspot>)",
                           number, question);
    }
    WriteFile(program.folder / "tour/pano.xml", xml + "</hotspots></panorama></tour>");
}

/// Gives answers for as many questions as this run can reach at most. On any machine, some questions are left for the
/// next run.
void WriteAnswersOfRun(const Program& program, int run) {
    Json answers;
    for (int number = 0; number < (run + 1) * answersInARun; number++) answers[fmt::format("n|q{}", number)] = {"a"};
    WriteFile(program.folder / "answers.json", WriteJson(answers));
}

/// Ten visitors whose program is killed a hundred times in all.
struct KilledQuiz : testing::TestWithParam<int> {};

TEST_P(KilledQuiz, ResumesWithEveryAnswerThatItHadShownAResultFor) {
    Program program;
    WriteLongQuiz(program);
    Random random(GetParam());
    std::set<std::string> shown;
    for (int kills = 0; kills <= killsOfEach; kills++) {
        WriteAnswersOfRun(program, kills);
        std::filesystem::remove(program.folder / "report.jsonl");
        program.Start(
            {"--offscreen", "--size", "320x180", "--answers", "answers.json", "--report", "report.jsonl", "tour"});
        // The kill comes at a random moment within the time that one answer takes, however busy the machine is. The
        // first answer shows that the quiz was resumed.
        ASSERT_TRUE(program.WaitFor("answered")) << program.Said();
        auto began = std::chrono::steady_clock::now();
        ASSERT_TRUE(program.WaitFor("answered")) << program.Said();
        std::this_thread::sleep_for((std::chrono::steady_clock::now() - began) * random.Fraction());
        program.Kill();

        std::set<std::string> resumed;
        for (auto& event : program.Events())
            if (event["event"] == "resumed")
                for (auto& [id, answer] : event["answers"].items()) resumed.insert(id);
        ASSERT_TRUE(std::ranges::includes(resumed, shown)) << "after " << kills << " kills";
        for (auto& event : program.Events())
            if (event["event"] == "answered") EXPECT_TRUE(shown.insert(event["question"]).second) << event;
    }
}
INSTANTIATE_TEST_SUITE_P(, KilledQuiz, testing::Range(0, 10));

} // namespace
} // namespace lumora
