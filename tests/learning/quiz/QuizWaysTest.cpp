#include "learning/quiz/QuizWorld.h"
#include "learning/quiz/dialog/QuestionHandler.h"

#include "engine/base/Workers.h"
#include "hotspots/HotspotVR.h"
#include "learning/records/LessonReporterManager.h"
#include "learning/reports/QuizReporter.h"
#include "services/FileLane.h"
#include "state/tour/NodeObjects.h"
#include "support/LearningPlatform.h"
#include "support/ReportReaders.h"
#include "ui/dialogs/DialogManager.h"

namespace lumora {
namespace {

/// A device with a quiz of two questions, worth 2 points each, and a learning platform.
struct Device {
    const TemporaryFolder files, tours;
    LearningPlatform platform;
    std::string settings = "'scoretopass': 4, 'report': {'filesave': true, 'savetocsv': true}";
    bool asksForName = false;

    /// The last row of the table, by its columns.
    std::map<std::string, std::string> LastRow() const {
        std::map<std::string, std::string> row;
        Json table = ReadTable(files / "config" / "Reports" / "Report.csv");
        for (size_t column = 0; column < table[0].size(); column++) row[table[0][column]] = table.back()[column];
        return row;
    }
};

/// A run of the program on a device.
struct Visit : QuizWorld {
    explicit Visit(Device& device) : device(device) {
        std::filesystem::copy(device.files.Get(), world.folder.Get(), everything);
        for (auto* name : {"quiz", "other"}) {
            std::filesystem::remove(device.tours / name);
            std::filesystem::create_directory_symlink(tour.Picture("hall", 0).parent_path(), device.tours / name);
        }
        WriteFile(StorageManager::settingsPath + "lrs-config.json",
                  WriteJson({{"platformUrl", device.platform.Address()}}));
        Customization::Get().appQuestionSettings.allowReports = true;
        QuizReporter::Build();
        DialogManager::Build();
        LessonReporterManager::Build();
        Open("quiz");
    }
    void TestBody() override {}

    void Open(const std::string& name) {
        LoadTourData::ResetTour();
        TourState::SetTour(Address::OfTour("file://" + (device.tours / name / "pano.xml").string()));
        hotspots.clear();
        for (auto* id : {"A", "B"}) Ask(id, "Text", "'answer': 'right'", *id == 'A' ? 0 : 40);
        if (device.asksForName) Ask("Name", "Text", "'savetovariable': 'username', 'points': 0", -40);
        Settings(device.settings);
        Begin();
    }
    void Connect() {
        LessonReporterManager& lesson = LessonReporterManager::The();
        std::string before = device.platform.Code();
        lesson.Connect();
        ASSERT_TRUE(world.StepUntil([&] { return device.platform.Code() != before; }));
        device.platform.TypeCode();
        ASSERT_TRUE(world.StepUntil([&] { return lesson.IsConnected(); })) << world.LogText();
    }
    /// Stops at the question's result.
    void Answer(const std::string& id, const std::string& typed = "right") {
        Choose(id, typed);
        Script("quiz.confirmAnswer()");
    }
    void Choose(const std::string& id, const std::string& typed) {
        for (HotspotVR* hotspot : NodeObjects::All<HotspotVR>())
            if (hotspot->hotspotId == id) hotspot->MyClick();
        Settle();
        ASSERT_TRUE(quiz.ActiveView()) << id;
        quiz.ActiveView()->Choose({typed});
    }
    void GoOn() { Script("quiz.closeResult()"); }

    void End() {
        LessonReporterManager& lesson = LessonReporterManager::The();
        quiz.OnQuit();
        QuizReporter::The().OnQuit();
        lesson.OnQuit();
        // On a busy machine, the program's end does not wait until all has arrived.
        EXPECT_TRUE(world.StepUntil([&] { return lesson.Waiting() == 0; }));
        Kill();
    }
    /// What comes after this leaves no traces.
    void Kill() {
        LessonReporterManager::The().GetObject().Destroy();
        world.Step();
        Workers::Drain();
        std::filesystem::copy(world.folder.Get(), device.files.Get(), everything);
        // A file that was deleted must not come back.
        std::vector<Path> deleted;
        for (auto& file : std::filesystem::recursive_directory_iterator(device.files.Get()))
            if (!exists(world.folder / relative(file.path(), device.files.Get()))) deleted.push_back(file);
        for (const Path& file : deleted) std::filesystem::remove_all(file);
    }

    static constexpr auto everything =
        std::filesystem::copy_options::recursive | std::filesystem::copy_options::overwrite_existing;
    Device& device;
};

struct Way {
    const char* name;
    void (*take)(Device& device);
};

const Way ways[] = {{"InOneGo",
                     [](Device& device) {
                         Visit visit(device);
                         visit.Connect();
                         for (auto* id : {"A", "B"}) visit.Answer(id), visit.GoOn();
                         visit.End();
                     }},
                    {"ClosedAtTheLastResult",
                     [](Device& device) {
                         Visit visit(device);
                         visit.Connect();
                         visit.Answer("A"), visit.GoOn(), visit.Answer("B");
                         visit.End();
                     }},
                    {"KilledAtTheLastResult",
                     [](Device& device) {
                         {
                             Visit visit(device);
                             visit.Connect();
                             visit.Answer("A"), visit.GoOn(), visit.Answer("B");
                             visit.Kill();
                         }
                         Visit next(device);
                         next.world.Run(1);
                         next.End();
                     }},
                    {"ClosedInTheMiddle",
                     [](Device& device) {
                         for (auto* id : {"A", "B"}) {
                             Visit visit(device);
                             visit.Connect();
                             visit.Answer(id), visit.GoOn();
                             visit.End();
                         }
                     }},
                    {"ByALinkedTourAndBack",
                     [](Device& device) {
                         Visit visit(device);
                         visit.Connect();
                         visit.Answer("A"), visit.GoOn();
                         visit.Open("other");
                         visit.Answer("A", "wrong"), visit.GoOn();
                         visit.Open("quiz");
                         visit.Answer("B"), visit.GoOn();
                         visit.End();
                     }},
                    {"InAnotherLanguage",
                     [](Device& device) {
                         Visit visit(device);
                         visit.Connect();
                         visit.Answer("A"), visit.GoOn();
                         LanguageTools::SetLanguage("de");
                         visit.Answer("B"), visit.GoOn();
                         visit.End();
                         LanguageTools::SetLanguage("en");
                     }},
                    {"UntilTheTimeIsUp",
                     [](Device& device) {
                         device.settings += ", 'timelimit': 600";
                         Visit visit(device);
                         visit.Connect();
                         visit.Answer("A"), visit.GoOn(), visit.Choose("B", "right");
                         visit.world.Step(600);
                         visit.Settle();
                         visit.End();
                         EXPECT_TRUE(visit.world.Logged("The time is up"));
                     }},
                    {"CorrectedAfterwards",
                     [](Device& device) {
                         Visit visit(device);
                         visit.Connect();
                         visit.Answer("A"), visit.GoOn(), visit.Answer("B", "wrong"), visit.GoOn();
                         visit.world.Run(5);
                         visit.Answer("B"), visit.GoOn();
                         visit.End();
                     }},
                    {"ConnectedLate", [](Device& device) {
                         Visit visit(device);
                         for (auto* id : {"A", "B"}) visit.Answer(id), visit.GoOn();
                         visit.Connect();
                         visit.End();
                     }}};

/// However a learner comes to the end of a quiz, the result is the same everywhere.
struct AQuiz : testing::TestWithParam<Way> {};

TEST_P(AQuiz, HasTheSameResultEverywhere) {
    Device device;
    GetParam().take(device);

    const Path reports = device.files / "config" / "Reports";
    Json page = PageData(reports / "Report.html", "summaryData");
    auto row = device.LastRow();
    EXPECT_EQ(row["QUIZ_SCORE"] + row["QUIZ_COMPLETED"] + row["QUIZ_PASSED"], "4TrueTrue");
    EXPECT_NE(row["QUIZ_ENDTIME"], "");
    EXPECT_EQ(page["score"], 4);
    EXPECT_TRUE(page["completed"] == true && page["passed"] == true && page["timefinished"] != "");
    EXPECT_TRUE(FilesIn(device.files / "config" / "QuizState", ".json").size() <= 1u);

    std::string told = device.platform.Verbs();
    EXPECT_TRUE(Pattern("^[^c]* completed( answered)? passed terminated$").Matches(told)) << told;
    EXPECT_EQ(told.find("failed"), told.npos);
    EXPECT_EQ(device.platform.Refusals(), std::vector<std::string>());
}
INSTANTIATE_TEST_SUITE_P(, AQuiz, testing::ValuesIn(ways), [](auto& way) { return way.param.name; });

TEST(QuizResult, CanStillBecomeBetterAfterABreakWhereOnlyTheThresholdHasEndedIt) {
    Device device;
    device.settings += ", 'completionthreshold': 0.5";
    for (auto* id : {"A", "B"}) {
        Visit visit(device);
        visit.Answer(id), visit.GoOn();
        visit.End();
        auto row = device.LastRow();
        EXPECT_EQ(row["QUIZ_SCORE"] + row["QUIZ_PASSED"], *id == 'A' ? "2False" : "4True");
    }
    Visit third(device);
    EXPECT_FALSE(third.ResultOf("A").answered) << "a quiz that is passed begins anew";
}

TEST(QuizResult, IsThatOfTheNameThatItHasAskedFor) {
    Device device;
    device.asksForName = true;
    for (auto [name, hasAnswered] : {std::pair("Ann", false), {"Bo", false}, {"ann ", true}}) {
        Visit visit(device);
        EXPECT_FALSE(visit.ResultOf("Name").answered || visit.ResultOf("A").answered) << name;
        visit.Answer("Name", name), visit.GoOn();
        EXPECT_EQ(visit.ResultOf("A").answered, hasAnswered) << name;
        if (!hasAnswered) visit.Answer("A"), visit.GoOn();
        visit.Answer("Name", name + std::string("e")), visit.GoOn();
        visit.Answer("Name", name), visit.GoOn();
        EXPECT_TRUE(visit.ResultOf("A").answered) << "a corrected name";
        visit.Open("other");
        visit.Open("quiz");
        EXPECT_TRUE(visit.ResultOf("Name").answered && visit.ResultOf("A").answered) << "a link and back";
        visit.End();
    }
}

TEST(QuizResult, OfAWatchedUserLeavesNoTraceAtTheGuide) {
    Device guides, visitors;
    std::vector<std::string> answers;
    std::string openQuestion, shownResult;
    {
        Visit visitor(visitors);
        visitor.Answer("A");
        shownResult = dynamic_cast<QuestionFlow&>(*visitor.quiz.ActiveView()).GetState();
        visitor.GoOn();
        visitor.Choose("B", "half");
        answers = visitor.quiz.WriteParts();
        openQuestion = dynamic_cast<QuestionFlow&>(*visitor.quiz.ActiveView()).GetState();
    }
    auto hasOwn = [](Visit& user) {
        return user.ResultOf("A").answered && !user.ResultOf("A").answercorrect && !user.ResultOf("B").answered;
    };
    {
        Visit guide(guides);
        guide.Connect();
        guide.Answer("A", "wrong"), guide.GoOn();

        guide.quiz.PutAside();
        EXPECT_FALSE(guide.ResultOf("A").answered);
        for (const std::string& part : answers) guide.quiz.TakePart(part);
        EXPECT_TRUE(guide.ResultOf("A").answercorrect);
        auto open = [](const char* id, const std::string& state) {
            for (HotspotVR* hotspot : NodeObjects::All<HotspotVR>())
                if (hotspot->hotspotId == id) hotspot->GetObject().GetOrAdd<QuestionHandler>().SetState(state);
        };
        open("A", shownResult);
        EXPECT_EQ(guide.quiz.GetScore(), guide.ResultOf("A").pointsearned) << "that is told with the result";
        guide.quiz.SetState(R"({"userScore": 2})");
        EXPECT_EQ(guide.quiz.GetScore(), 2);
        guide.GoOn();
        open("B", openQuestion);
        ASSERT_TRUE(guide.quiz.ActiveView() && guide.quiz.ActiveView()->HasInput()) << "half answered";
        guide.quiz.ActiveView()->Choose({"right"});
        guide.Script("quiz.confirmAnswer()"), guide.GoOn();
        EXPECT_TRUE(guide.quiz.QuizPassed()) << "that is the visitor's quiz";

        guide.quiz.TakeBack();
        EXPECT_TRUE(hasOwn(guide) && guide.quiz.run.session.IsRunning());
        guide.End();
    }
    EXPECT_FALSE(std::filesystem::exists(guides.files / "config/Reports"));
    std::string told = guides.platform.Verbs();
    EXPECT_EQ(told.find("answered"), told.rfind("answered")) << told;
    Visit later(guides);
    EXPECT_TRUE(hasOwn(later));
}

TEST(QuizResult, HasOneReportWithItsEndWhereTheLastScriptMakesIt) {
    Device device;
    Visit visit(device);
    visit.hotspots.clear();
    visit.Ask("A", "Text", "'answer': 'right', 'actions': {'after': 'quiz.createReport();'}");
    visit.Settings(device.settings);
    visit.Begin();
    visit.Answer("A"), visit.GoOn();
    visit.End();
    EXPECT_EQ(ReadTable(device.files / "config" / "Reports" / "Report.csv").size(), 2u);
    EXPECT_NE(device.LastRow()["QUIZ_ENDTIME"], "");
}

} // namespace
} // namespace lumora
