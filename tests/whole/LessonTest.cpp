#include "engine/base/Texts.h"
#include "engine/graphics/Image.h"
#include "services/FileLane.h"
#include "support/LearningPlatform.h"
#include "support/ReportReaders.h"
#include "whole/SampleQuiz.h"

#include <fmt/format.h>
#include <gtest/gtest.h>

namespace lumora {
namespace {

/// A learner who takes the sample quiz for a course, with the mouse.
struct Lesson : testing::Test {
    Lesson() {
        program.OpenScreen();
        platform.SetLaunchData({{"masteryScore", 0.8}});
        WriteFile(data / "Lumora" / "lrs-config.json", WriteJson({{"platformUrl", platform.Address()}}));
        quiz.answers["node2|Steps"] = {"109"};
    }

    bool PressInTourMenu(glm::ivec2 middle) { return program.Press({1232, 48}) && program.Press(middle); }

    /// Goes from the tour to Settings, Privacy, Connect, and back. Whoever has answered without a code says so.
    bool Connect(bool hasAnswered = false) {
        return PressInTourMenu({900, 462}) && ConnectInMenu(LearningPlatform::usualActivity, hasAnswered) &&
               program.Act("key Escape");
    }
    /// The same within the menu of all tours. An earlier lesson is ended first.
    bool ConnectInMenu(const std::string& activity = LearningPlatform::usualActivity, bool hasAnswered = false) {
        std::string before = platform.Code(), connected = "Connected to";
        size_t times = Split(Log(), connected).size();
        bool asked = program.Press({1192, 56}) && program.Press({200, 440}) &&
                     (times == 1 || program.Press({1128, 232})) && program.Press({1128, 160}) &&
                     program.WaitUntil([&] { return platform.Code() != before; });
        platform.TypeCode(activity);
        return asked && program.WaitUntil([&] { return Split(Log(), connected).size() > times; }) &&
               (!hasAnswered || program.Press({820, 407})) && program.Press({1192, 56}) &&
               program.Shows({200, 36}, {31, 61, 70});
    }
    std::string Log() const { return ReadFile(data / "log.txt").value_or(""); }
    void ExpectNoSecrets() {
        for (const std::string& secret : platform.Secrets())
            EXPECT_EQ((Log() + program.Said()).find(secret), std::string::npos) << secret;
    }
    std::vector<std::string> QuestionsTold() const {
        std::vector<std::string> told;
        for (const Json& statement : platform.Statements())
            if (statement["object"].contains("definition"))
                told.push_back(UnescapeUrl(Split(statement["object"]["id"].get<std::string>(), "/").back()) +
                               (statement["result"]["success"] == true ? "" : " wrong"));
        return told;
    }

    LearningPlatform platform;
    Program program;
    SampleQuiz quiz;
    const Path data = program.folder / "data" / "lumora", reports = data / "Reports";
};

TEST_F(Lesson, OutlastsAKillAndALostNetworkAndIsToldOnceAndInOrder) {
    const std::vector<std::string> words = quiz.Words(program, {"--set", "skipSplashInEditor"});
    program.Start(words);
    ASSERT_TRUE(program.WaitFor("answered") && Connect(true)) << program.Said();
    ASSERT_TRUE(PressInTourMenu({468, 394}) && program.WaitFor("answered", {{"question", "node2|Leaflet"}}));
    program.Kill();
    ExpectNoSecrets();

    std::filesystem::remove(program.folder / "report.jsonl");
    program.Start(words);
    // The learner reads that the lesson has ended.
    ASSERT_TRUE(program.WaitFor("resumed", {{"score", 3}}) && program.WaitFor("node") && program.Press({823, 424}) &&
                Connect())
        << Log();
    ASSERT_TRUE(PressInTourMenu({812, 338}) && program.WaitUntil([&] { return QuestionsTold().size() == 5; }));
    platform.SetLine(LearningPlatform::Line::Down);
    ASSERT_TRUE(PressInTourMenu({812, 394}) && program.WaitFor("ended", {{"score", 10}, {"passed", true}}));
    ASSERT_EQ(program.End(), 0) << program.Said();
    EXPECT_EQ(QuestionsTold().size(), 5u);
    ExpectNoSecrets();

    platform.SetLine(LearningPlatform::Line::Up);
    program.Start({"--set", "skipSplashInEditor"});
    ASSERT_TRUE(program.WaitUntil([&] { return FilesIn(data / "LearningRecords", ".json").empty(); }));
    ASSERT_EQ(program.End(), 0);

    EXPECT_EQ(platform.Refusals(), std::vector<std::string>());
    // The answer before the kill may be reported in either launch.
    Pattern order("^initialized( answered)+ terminated initialized( answered)+ completed passed terminated$");
    ASSERT_TRUE(order.Matches(platform.Verbs())) << platform.Verbs();
    EXPECT_EQ(Join(QuestionsTold(), ", "),
              "node1|Flashes, node2|Steps wrong, node2|Leaflet, node3|Species, node3|Gardener, node4|Duties");
    EXPECT_EQ(platform.Statements().end()[-2]["result"]["score"].dump(),
              R"({"raw":10,"min":0,"max":12,"scaled":0.8333})");

    EXPECT_EQ(FilesIn(reports, ".html").size() + FilesIn(reports, ".pdf").size(), 2u);
    EXPECT_EQ(PageData(reports / "Report.html", "summaryData")["score"], 10);
    EXPECT_EQ(PageData(reports / "Report.html", "detailsData")[1]["answer"], "109");
    EXPECT_NE(ReadPdf(reports / "Report.pdf").Text(0).find("Score: 10 / 12 (83%)"), std::string::npos);
    Json table = ReadTable(reports / "Report.csv");
    ASSERT_EQ(table.size(), 2u);
    EXPECT_EQ(table[0][9].dump() + table[1][9].dump(), R"("QUIZ_SCORE""10")");
    EXPECT_TRUE(FilesIn(data / "QuizState", ".json").empty());
}

/// Two tours on the device, each with one place and one question in its middle.
struct SmallLessons : Lesson {
    SmallLessons() {
        Image face(8, 8);
        std::ranges::fill(face.pixels, 100);
        for (auto* name : {"first", "second"}) {
            WriteFile(Tour(name) / "face.png", EncodePng(face));
            std::string xml = R"(<tour><panorama id="n"><input tilesize="8")";
            for (int side = 0; side < 6; side++) xml += fmt::format(R"( tile{}url="face.png")", side);
            WriteFile(Tour(name) / "pano.xml",
                      xml + R"(/><hotspots><hotspot id="q" pan="0" tilt="0"><custompropertyvalue )"
                            R"(variablename="lumo_question" value='{"Text": {"question": "Where?", "answer": "here", )"
                            R"("points": 1, "replies": {"true": "Right"}, "actions": {"true": "showResult();"}}} )"
                            R"({"Settings": {"report": {"filesave": true, "savetocsv": true}}}'/></hotspot>)"
                            "</hotspots></panorama></tour>");
        }
        program.Start({"--set", "skipSplashInEditor", "--report", "report.jsonl", Tour("first").string()});
    }
    Path Tour(const std::string& name) const { return data / "Lumora" / name; }

    bool OpenAllTours() { return program.WaitFor("node") && PressInTourMenu({900, 434}); }
    /// Stops at the question's result.
    bool Answer() {
        return program.Click({640, 360}) && program.Shows({800, 362}, {31, 61, 70}) && program.Act("type here") &&
               program.Act("key Return") && program.WaitFor("answered");
    }

    const std::string whole = "initialized answered completed passed terminated";
};

TEST_F(SmallLessons, AreCreditedToTheCodeWithWhichTheyWereTakenAlsoWhenTheLastResultIsNotClosed) {
    const std::string tides = "https://school.example/tides";
    ASSERT_TRUE(OpenAllTours() && ConnectInMenu() && program.Act("key Escape") && Answer());
    ASSERT_TRUE(program.Act("key Return") && program.WaitFor("ended", {{"passed", true}}));
    ASSERT_TRUE(PressInTourMenu({900, 434}) && ConnectInMenu(tides)) << Log();
    EXPECT_EQ(platform.Verbs(tides), "");
    ASSERT_TRUE(program.Press({471, 56}) && program.Press({520, 290}, {0, -12}) && program.WaitFor("node") && Answer());
    ASSERT_EQ(program.End(), 0) << program.Said();

    EXPECT_EQ(platform.Verbs(), whole);
    EXPECT_EQ(platform.Verbs(tides), whole);
    EXPECT_EQ(platform.Refusals(), std::vector<std::string>());
    EXPECT_EQ(PageData(reports / "Report.html", "summaryData")["passed"], true);
    EXPECT_EQ(FilesIn(reports, ".html").size(), 2u);
    EXPECT_EQ(ReadTable(reports / "Report.csv").size(), 3u);
}

TEST_F(SmallLessons, LoseNothingThatWaitsWhenTheDevicesSettingsComeAndGo) {
    ASSERT_TRUE(OpenAllTours() && ConnectInMenu() && program.Act("key Escape"));
    platform.SetLine(LearningPlatform::Line::Down);
    ASSERT_TRUE(Answer());
    ASSERT_EQ(program.End(), 0) << program.Said();

    const Path settings = data / "Lumora" / "vr-settings.xml";
    WriteFile(settings, "<settings/>");
    program.Start({"--offscreen", Tour("first").string()});
    ASSERT_EQ(program.Wait(), 0) << program.Said();
    std::filesystem::remove(settings);
    EXPECT_EQ(platform.Verbs(), "");
    platform.SetLine(LearningPlatform::Line::Up);
    program.Start({"--set", "skipSplashInEditor"});
    ASSERT_TRUE(program.WaitUntil([&] { return FilesIn(data / "LearningRecords", ".json").empty(); }));
    ASSERT_EQ(program.End(), 0);
    EXPECT_EQ(platform.Verbs(), whole);
    EXPECT_EQ(platform.Refusals(), std::vector<std::string>());
}

} // namespace
} // namespace lumora
