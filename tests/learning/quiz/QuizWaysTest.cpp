#include "learning/quiz/QuizWorld.h"
#include "learning/quiz/SavedQuizzes.h"
#include "learning/quiz/dialog/QuestionHandler.h"

#include "engine/base/Workers.h"
#include "foundation/preferences/UserName.h"
#include "hotspots/HotspotVR.h"
#include "learning/records/LessonReporterManager.h"
#include "learning/reports/QuizReporter.h"
#include "services/FileLane.h"
#include "state/tour/NodeObjects.h"
#include "support/LearningPlatform.h"
#include "support/ReportReaders.h"
#include "ui/dialogs/DialogManager.h"
#include "ui/dialogs/ErrorManager.h"
#include "ui/widgets/VRInputField.h"

namespace lumora {
namespace {

/// A device with a quiz whose questions are worth 2 points each, and a learning platform.
struct Device {
    const TemporaryFolder files, tours;
    LearningPlatform platform;
    std::string settings = "'scoretopass': 4, 'report': {'filesave': true, 'savetocsv': true}";
    std::string questions = "AB";
    bool asksForName = false;
    int visits = 0;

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
        world.clock->SetWall(world.clock->Wall() + std::chrono::hours(device.visits++));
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
        for (char id : device.questions) Ask({id}, "Text", "'answer': 'right'", float(id - 'A') * 40);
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

    /// Types another name: in the quiz where that asks for one, else in the settings.
    void TypeName(const std::string& name) {
        if (device.asksForName) {
            Choose("Name", name);
            quiz.ActiveView()->ConfirmAnswer();
        } else {
            VRInputField& field = Look::AddField("Name", DialogManager::The().CanvasPlace(), 300);
            field.preference = &preferences.chosenUserName;
            field.SetText(name, false);
            field.GetObject().SetActive(false);
        }
        world.Run(0.5);
    }
    /// Then says who is there.
    void SayWho(const char* button) {
        ErrorManager::The().CancelAll(); // the last lesson's platform does not hear of the next person
        DialogPanel* panel = DialogManager::GetDialog("SamePerson");
        ASSERT_TRUE(panel->IsOpen());
        Work(*panel->GetObject().Descendant(std::string("Buttons/") + button));
        Settle();
        if (quiz.ActiveView()) quiz.ActiveView()->IsResultVisible() ? GoOn() : Script("quiz.cancelQuestion()");
    }
    std::string Name() const { return device.asksForName ? ResultOf("Name").answeredtext : GetUserName(); }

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
                         visit.Connect(), visit.SayWho("Same");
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
    device.settings += ", 'maxattempts': 2";
    for (auto [name, hasAnswered] : {std::pair("Ann", false), {"Bo", false}, {"ann ", true}}) {
        Visit visit(device);
        EXPECT_FALSE(visit.ResultOf("Name").answered || visit.ResultOf("A").answered) << name;
        visit.Answer("Name", name), visit.GoOn();
        EXPECT_EQ(visit.ResultOf("A").answered, hasAnswered) << name;
        if (!hasAnswered) visit.Answer("A"), visit.GoOn();
        for (auto& corrected : {name + std::string("e"), std::string(name)})
            visit.TypeName(corrected), visit.SayWho("Same");
        EXPECT_TRUE(visit.ResultOf("A").answered) << "a corrected name";
        visit.Open("other");
        visit.Open("quiz");
        EXPECT_TRUE(visit.ResultOf("Name").answered && visit.ResultOf("A").answered) << "a link and back";
        visit.End();
    }
}

TEST(QuizResult, IsOnePersonsThoughNamesChange) {
    for (bool inQuiz : {true, false}) {
        SCOPED_TRACE(inQuiz ? "in the quiz" : "in the settings");
        Device device;
        device.asksForName = inQuiz;
        Visit visit(device);
        visit.Connect();
        visit.TypeName("An");
        if (inQuiz) visit.Settle(), visit.GoOn();
        visit.TypeName("Ann");
        if (inQuiz) visit.Settle(), visit.GoOn();
        EXPECT_FALSE(DialogManager::IsDialogOpen("SamePerson")) << "nothing but the name was answered";
        visit.Answer("A"), visit.GoOn();
        const WallTime start = visit.quiz.run.session.StartTimeUtc();

        for (Key key : {Key::Escape, Key::Enter}) {
            visit.TypeName("Bo");
            EXPECT_EQ(visit.Name(), "Ann") << "whoever ends the program now has changed nothing";
            key == Key::Escape ? void(DialogManager::GoBack()) : visit.Press(key);
            visit.Settle();
            EXPECT_FALSE(DialogManager::IsDialogOpen("SamePerson"));
            if (visit.quiz.ActiveView()) visit.Script("quiz.cancelQuestion()");
            EXPECT_EQ(visit.Name(), "Ann") << "a hasty key decides nothing";
        }

        visit.TypeName("Anne"), visit.SayWho("Same");
        EXPECT_EQ(visit.Name(), "Anne");
        EXPECT_TRUE(visit.ResultOf("A").answered && LessonReporterManager::The().IsConnected());
        EXPECT_EQ(visit.quiz.run.session.StartTimeUtc(), start);

        visit.world.Run(5);
        visit.TypeName("Bo"), visit.SayWho("Other");
        EXPECT_EQ(visit.Name(), "Bo");
        EXPECT_FALSE(visit.ResultOf("A").answered || LessonReporterManager::The().IsConnected());
        visit.Answer("B", "wrong"), visit.GoOn();
        EXPECT_NE(visit.quiz.run.session.StartTimeUtc(), start);

        visit.TypeName("Anne"), visit.SayWho("Other");
        EXPECT_TRUE(visit.ResultOf("A").answered && !visit.ResultOf("B").answered) << "she is back";
        visit.End();
        std::string told = device.platform.Verbs();
        EXPECT_EQ(told, inQuiz ? "initialized answered answered answered answered terminated"
                               : "initialized answered terminated");
    }
}

TEST(QuizResult, OfSomebodyWithoutANameIsOnlyTheNextOnesIfTheySaySo) {
    for (bool same : {true, false}) {
        SCOPED_TRACE(same ? "the same person" : "the next one");
        Device device;
        device.asksForName = true;
        {
            Visit visit(device);
            visit.Answer("A"), visit.GoOn();
            visit.Kill();
        }
        Visit next(device);
        next.TypeName("Bo");
        EXPECT_FALSE(next.ResultOf("Name").answered);
        next.SayWho(same ? "Same" : "Other");
        EXPECT_EQ(next.Name(), "Bo");
        EXPECT_EQ(next.ResultOf("A").answered, same);
        next.quiz.GiveUp([] { LoadTourData::ResetTour(); });
        next.Open("quiz");
        EXPECT_FALSE(next.ResultOf("A").answered) << "whoever starts again gets nobody's answers";
    }
}

TEST(QuizResult, HasTheNameThatStandsThereWhenTheTimeIsUp) {
    Device device;
    device.asksForName = true;
    device.settings += ", 'timelimit': 600";
    Visit visit(device);
    visit.Answer("A"), visit.GoOn();
    visit.Choose("Name", "Ann");
    visit.world.Step(600);
    visit.Settle();
    EXPECT_EQ(visit.Name(), "Ann");
    EXPECT_TRUE(visit.quiz.Clock().HasEnded() && !DialogManager::IsDialogOpen("SamePerson"));
}

TEST(QuizResult, OfSomebodyWhoHasLeftIsNotToldForWhoeverConnectsNext) {
    for (auto [button, told] : {std::pair("Other", "initialized answered terminated"),
                                {"Same", "initialized answered answered completed passed terminated"},
                                {"Cancel", ""}})
        for (bool beforeTheTour : {true, false}) {
            SCOPED_TRACE(fmt::format("{}, {}", button, beforeTheTour ? "connected first" : "connected in the tour"));
            Device device;
            {
                Visit visit(device);
                visit.Answer("A"), visit.GoOn();
                visit.Kill();
            }
            Visit next(device);
            if (beforeTheTour) LoadTourData::ResetTour();
            next.Connect();
            if (beforeTheTour) next.Open("quiz");
            next.world.Run(0.5);
            EXPECT_EQ(device.platform.Verbs(), "");
            next.SayWho(button);
            EXPECT_EQ(next.ResultOf("A").answered, button != std::string("Other"));
            next.Answer("B"), next.GoOn();
            next.End();
            EXPECT_EQ(device.platform.Verbs(), told);
            auto row = device.LastRow();
            EXPECT_EQ(row["QUIZ_SCORE"], button == std::string("Other") ? "2" : "4");
        }
}

TEST(QuizResult, ThatANameBringsBackIsToldForWhoeverHasConnectedAndGivesIt) {
    for (bool inQuiz : {true, false})
        for (bool beforeTheTour : {true, false}) {
            SCOPED_TRACE(fmt::format("{}, {}", inQuiz ? "in the quiz" : "in the settings",
                                     beforeTheTour ? "before the tour" : "in the tour"));
            Device device;
            device.asksForName = inQuiz;
            auto giveName = [&](Visit& visit) {
                visit.TypeName("Ann");
                if (inQuiz) visit.Settle(), visit.GoOn();
            };
            {
                Visit visit(device);
                giveName(visit), visit.Answer("A"), visit.GoOn();
                visit.Kill();
            }
            Visit next(device);
            if (beforeTheTour) LoadTourData::ResetTour();
            next.Connect();
            if (beforeTheTour && inQuiz) next.Open("quiz");
            giveName(next);
            if (beforeTheTour && !inQuiz) next.Open("quiz");
            next.world.Run(0.5);
            EXPECT_FALSE(DialogManager::IsDialogOpen("SamePerson"));
            next.Answer("B"), next.GoOn();
            next.End();
            EXPECT_EQ(device.platform.Verbs(),
                      inQuiz ? "initialized answered answered answered completed passed terminated"
                             : "initialized answered answered completed passed terminated");
        }
}

TEST(QuizResult, OfWhoeverHadNoCodeIsNotTheNextLearnersAndWaitsForItsName) {
    for (bool named : {true, false}) {
        SCOPED_TRACE(named ? "with a name" : "without one");
        Device device;
        device.asksForName = named;
        Visit visit(device);
        if (named) visit.Answer("Name", "Ann"), visit.GoOn();
        visit.Answer("A"), visit.GoOn();
        visit.Connect(), visit.SayWho("Other");
        EXPECT_FALSE(visit.ResultOf("A").answered);
        visit.Answer("B", "wrong"), visit.GoOn();
        if (named) {
            visit.TypeName("Ann"), visit.SayWho("Other");
            EXPECT_TRUE(visit.ResultOf("A").answered && !visit.ResultOf("B").answered) << "she is back";
        }
        visit.End();
        EXPECT_EQ(device.platform.Verbs(), "initialized answered terminated");
    }
}

TEST(QuizResult, FollowsAnotherNameInEachTour) {
    Device device;
    Visit visit(device);
    visit.Answer("A"), visit.GoOn();
    visit.Open("other");
    visit.TypeName("Ann"), visit.SayWho("Same");
    visit.Open("quiz");
    EXPECT_TRUE(visit.ResultOf("A").answered);
    visit.Open("other");
    visit.TypeName("Bo"), visit.SayWho("Other");
    visit.Open("quiz");
    EXPECT_FALSE(visit.ResultOf("A").answered);
}

TEST(QuizResult, WaitsForItsNameOnceSomebodyElseHasBegunInAnotherTour) {
    for (std::string name : {"Ann", "Bo"}) {
        SCOPED_TRACE(name);
        Device device;
        device.asksForName = true;
        Visit visit(device);
        auto giveName = [&](const std::string& typed) { visit.TypeName(typed), visit.Settle(), visit.GoOn(); };
        giveName("Ann"), visit.Answer("A"), visit.GoOn();
        visit.Open("other");
        giveName(name);
        visit.Answer("A"), visit.GoOn();
        visit.TypeName(name + "e"), visit.SayWho("Same"); // a corrected name is nobody else's
        visit.Open("quiz");
        EXPECT_EQ(visit.ResultOf("A").answered, name == "Ann");
        if (name != "Ann") giveName("Ann");
        EXPECT_TRUE(visit.ResultOf("A").answered);
    }
}

TEST(QuizResult, OfTheNextLearnerIsNotToldForTheLastOne) {
    struct Case {
        std::string name, corrected;
        bool lastHasFinished = false, connectsThere = false, isHeard = true;
    };
    for (const Case& learner : {Case{"ann ", "Anna"},
                                {"Amn", "Ann"},
                                {"Bo", "", false, false, false},
                                {"Bo", "", true, false, false},
                                {"Bo", "", false, true}}) {
        SCOPED_TRACE(fmt::format("{} {} {}", learner.name, learner.lastHasFinished, learner.connectsThere));
        Device device;
        device.asksForName = true;
        Visit visit(device);
        auto giveName = [&](const std::string& typed) { visit.TypeName(typed), visit.Settle(), visit.GoOn(); };
        auto answer = [&](const char* id) { visit.Answer(id, "wrong"), visit.GoOn(); };
        visit.Connect();
        giveName("Ann"), answer("A");
        if (learner.lastHasFinished) answer("B");
        visit.Open("other");
        giveName(learner.name), answer("A");
        if (!learner.corrected.empty()) visit.TypeName(learner.corrected), visit.SayWho("Same");
        if (learner.connectsThere) LessonReporterManager::The().Disconnect(), visit.Connect(), visit.SayWho("Same");
        visit.Open("quiz");
        answer("B");
        EXPECT_EQ(LessonReporterManager::The().IsConnected(), learner.isHeard);
    }
}

TEST(QuizResult, IsJoinedWithWhatACorrectedNameHasSaved) {
    for (bool inQuiz : {true, false}) {
        SCOPED_TRACE(inQuiz ? "in the quiz" : "in the settings");
        Device device;
        device.asksForName = inQuiz;
        Visit visit(device);
        auto giveFirstName = [&](const char* name) {
            visit.TypeName(name);
            if (inQuiz) visit.Settle(), visit.GoOn();
        };
        giveFirstName("Ann"), visit.Answer("A"), visit.GoOn();
        visit.TypeName("An"), visit.SayWho("Other");
        visit.Answer("B"), visit.GoOn();
        const WallTime start = visit.quiz.run.session.StartTimeUtc();
        visit.TypeName("Ann"), visit.SayWho("Same");
        EXPECT_TRUE(visit.ResultOf("A").answered && visit.ResultOf("B").answered);
        EXPECT_EQ(visit.quiz.run.session.StartTimeUtc(), start);
        visit.world.Run(0.5);
        EXPECT_TRUE(visit.quiz.Clock().HasEnded());
        visit.End();
        auto row = device.LastRow();
        EXPECT_EQ(row["QUIZ_SCORE"] + row["QUIZ_PASSED"], "4True");
    }
}

TEST(QuizResult, KeepsTheTriesOfEarlierWhereTheNameComesLate) {
    Device device;
    device.asksForName = true;
    device.questions = "ABC";
    device.settings += ", 'maxattempts': 2";
    for (int day = 0; day < 3; day++) {
        Visit visit(device);
        if (day == 0) {
            visit.Answer("Name", "Ann"), visit.GoOn();
            visit.Answer("A", "wrong"), visit.GoOn(), visit.Answer("B"), visit.GoOn();
        } else {
            visit.Answer("A", day == 1 ? "wrong again" : "right"), visit.GoOn();
            visit.Answer("B", "wrong"), visit.GoOn();
            visit.TypeName("Ann"), visit.SayWho("Same");
            EXPECT_EQ(visit.ResultOf("A").answeredtext, "wrong again");
            EXPECT_EQ(visit.ResultOf("A").attempts.size(), 2u);
            EXPECT_TRUE(visit.ResultOf("B").answercorrect);
            EXPECT_EQ(visit.ResultOf("Name").attempts.size(), 1u);
        }
        visit.Kill();
    }
}

TEST(QuizResult, IsReportedAlsoWhereTheNameThatCompletesItComesLate) {
    Device device;
    device.asksForName = true;
    device.questions = "ABC";
    device.settings += ", 'completionthreshold': 0.5";
    {
        Visit visit(device);
        visit.Answer("Name", "Ann"), visit.GoOn(), visit.Answer("A"), visit.GoOn();
        visit.End();
        EXPECT_EQ(device.LastRow()["QUIZ_PASSED"], "False");
    }
    Visit visit(device);
    visit.Answer("B"), visit.GoOn();
    visit.TypeName("Ann"), visit.SayWho("Same");
    visit.End();
    auto row = device.LastRow();
    EXPECT_EQ(row["QUIZ_SCORE"] + row["QUIZ_PASSED"], "4True");
}

TEST(QuizResult, OfSomebodyWithoutANameIsOverOnceTheNextOneSaysSoUnlessTheDeviceHasOne) {
    for (std::string settingsName : {"", "Tablet 3"}) {
        SCOPED_TRACE(settingsName);
        Device device;
        device.asksForName = true;
        {
            Visit visit(device);
            preferences.chosenUserName.SetText(settingsName);
            visit.Answer("A"), visit.GoOn();
            visit.Kill();
        }
        {
            Visit next(device);
            preferences.chosenUserName.SetText(settingsName);
            next.TypeName("Bo"), next.SayWho("Other");
            next.Answer("A", "wrong"), next.GoOn(), next.Answer("B"), next.GoOn();
            next.world.Run(1);
            next.Answer("A"), next.GoOn();
            next.End();
            EXPECT_EQ(device.LastRow()["QUIZ_SCORE"], "4");
            Json table = ReadTable(device.files / "config" / "Reports" / "Report.csv");
            EXPECT_EQ(table.size(), settingsName.empty() ? 4u : 3u)
                << table << "the answers without a name, Bo's, and Bo's corrected ones";
        }
        Visit last(device);
        preferences.chosenUserName.SetText(settingsName);
        EXPECT_EQ(last.ResultOf("A").answered, !settingsName.empty());
        EXPECT_FALSE(last.ResultOf("B").answered);
    }
}

TEST(QuizResult, OfSomebodyWithoutANameIsNotFailedInTheCourseWhenTheNextOneBegins) {
    Device device;
    device.asksForName = true;
    Visit visit(device);
    visit.Connect();
    visit.Answer("A", "wrong"), visit.GoOn();
    visit.TypeName("Bo"), visit.SayWho("Other");
    visit.End();
    EXPECT_EQ(device.platform.Verbs(), "initialized answered terminated");
    EXPECT_EQ(device.LastRow()["USER_NAME"], "");
}

TEST(QuizResult, IsLeftWithVariablesAndNamesBeforeTheNextVisitorIsAnnounced) {
    for (bool inQuiz : {true, false}) {
        SCOPED_TRACE(inQuiz ? "in the quiz" : "in the settings");
        Device device;
        device.asksForName = inQuiz;
        Visit visit(device);
        int others = 0;
        Subscription count = EventManager::onNextVisitor.Add([&](bool) {
            if (others++) return;
            EXPECT_FALSE(visit.ResultOf("A").answered || SkinVariables::HasVariable("gift"));
            EXPECT_EQ(visit.Value("coins"), "1");
        });
        auto stamp = [&] { return visit.quiz.quizSettings.report.csvformat.columns.front().value; };
        const std::string first = stamp();
        SkinVariables::CreateVariable("coins", "number", "1");
        visit.Script("setVariable(coins, +, 3); setVariable(gift, =, 'hers')");
        visit.world.Run(5);
        visit.TypeName("Ann");
        if (inQuiz) visit.Settle(), visit.GoOn();
        EXPECT_EQ(visit.Value("coins") + visit.Value("gift"), "4hers") << "whoever gives a first name was here before";
        visit.Answer("A"), visit.GoOn();
        visit.TypeName("Anne"), visit.SayWho("Same");
        EXPECT_EQ(visit.Value("coins") + visit.Value("gift"), "4hers");
        EXPECT_TRUE(others == 0 && stamp() == first);
        visit.TypeName("Bo"), visit.SayWho("Other");
        EXPECT_TRUE(others == 1 && stamp() != first);
        visit.Answer("B"), visit.GoOn();
        visit.TypeName("Anne"), visit.SayWho("Other");
        EXPECT_EQ(visit.Value("coins") + visit.Value("gift"), "4hers") << "she is back";
    }
}

TEST(QuizResult, UnderANameOfItsOwnIsNotTheNextOnesEither) {
    Device device;
    Visit visit(device);
    visit.Answer("A"), visit.GoOn();
    device.asksForName = true;
    visit.Open("other");
    visit.Answer("Name", "Ann"), visit.GoOn(), visit.Answer("A"), visit.GoOn();
    device.asksForName = false;
    visit.TypeName("Bo"), visit.SayWho("Other");
    EXPECT_FALSE(visit.ResultOf("Name").answered || visit.ResultOf("A").answered);
    device.asksForName = true;
    visit.Open("quiz"), visit.Open("other");
    EXPECT_FALSE(visit.ResultOf("Name").answered || visit.ResultOf("A").answered);
    visit.Answer("Name", "Ann"), visit.GoOn();
    EXPECT_TRUE(visit.ResultOf("A").answered) << "she is back";
}

TEST(QuizResult, LeavesWhoeverTypesANameWhileTheProgramEndsTheName) {
    Device device;
    Visit visit(device);
    visit.quiz.GetObject().Destroy(); // all ends in one frame
    visit.TypeName("Ann");
    EXPECT_EQ(GetUserName(), "Ann");
}

TEST(QuizResult, BelongsToTheLessonAlsoAfterANewNameAndAKill) {
    Device device;
    {
        Visit visit(device);
        visit.Connect();
        visit.Answer("A"), visit.GoOn();
        visit.TypeName("Anne"), visit.SayWho("Same");
        visit.Kill();
    }
    Visit next(device);
    preferences.chosenUserName.SetText("Anne");
    next.Answer("B");
    EXPECT_TRUE(next.ResultOf("A").answered);
    EXPECT_TRUE(next.world.Logged("Your lesson has ended"));
}

TEST(QuizResult, IsJudgedEverywhereByTheCoursesMark) {
    for (std::string_view when : {"known before", "known late", "killed at the end", "led by a guide"}) {
        SCOPED_TRACE(when);
        Device device;
        device.settings = "'scoretopass': 2, 'report': {'filesave': true, 'savetocsv': true}";
        device.platform.SetLaunchData({{"masteryScore", 0.9}});
        bool late = when == "known late", killed = when == "killed at the end";
        {
            Visit visit(device);
            if (!late) visit.Connect();
            visit.Answer("A"), visit.GoOn(), visit.Answer("B", "wrong");
            if (when == "led by a guide") {
                struct : GuidedSession {
                    SessionStatus Status() const override { return {.joined = true, .locked = true}; }
                } locked;
                locked.PlugIn();
                visit.quiz.TakePart(QuizSnapshot{.savedAt = Time::Wall()}.ToJson(true));
                visit.session.PlugIn();
            }
            if (killed) {
                visit.Kill();
            } else {
                visit.GoOn();
                EXPECT_EQ(visit.Value("lumo_quiz_passed"), late ? "True" : "False");
                if (late) visit.Connect(), visit.SayWho("Same");
                visit.world.Run(1);
                visit.End();
            }
        }
        if (killed) {
            Visit next(device);
            next.world.Run(1);
            next.End();
        }
        auto row = device.LastRow();
        EXPECT_EQ(row["QUIZ_SCORE"] + row["QUIZ_PASSED"], "2False");
        Json page = PageData(device.files / "config" / "Reports" / "Report.html", "summaryData");
        EXPECT_TRUE(page["passed"] == false && page["scoretopass"] == 3.6) << page;
        std::string told = device.platform.Verbs();
        EXPECT_TRUE(told.ends_with("completed failed terminated")) << told;
        EXPECT_EQ(device.platform.Refusals(), std::vector<std::string>());
    }
}

TEST(QuizResult, OfACourseThatIsPassedStaysSo) {
    for (bool isHeard : {true, false}) {
        SCOPED_TRACE(isHeard ? "in a course" : "without one");
        Device device;
        device.settings = "'scoretopass': 2, 'report': {'filesave': true, 'savetocsv': true}";
        Visit visit(device);
        if (isHeard) visit.Connect();
        visit.Answer("A"), visit.GoOn(), visit.Answer("B", "wrong"), visit.GoOn();
        visit.world.Run(1);
        if (isHeard) LessonReporterManager::The().Disconnect();
        visit.Choose("A", "wrong");
        EXPECT_EQ(visit.quiz.ActiveView()->IsReadOnly(), isHeard);
        visit.Script("quiz.confirmAnswer()");
        isHeard ? visit.Script("quiz.cancelQuestion()") : visit.GoOn();
        EXPECT_EQ(visit.quiz.QuizPassed(), isHeard);
        visit.Answer("B"), visit.GoOn();
        EXPECT_TRUE(visit.ResultOf("B").answercorrect) << "what was wrong can become right";
        visit.End();
        EXPECT_EQ(device.LastRow()["QUIZ_SCORE"], isHeard ? "4" : "2");
    }
}

TEST(QuizResult, AreLostOnlyWhereThereAreAnswersAndTheQuizGoesOn) {
    struct : GuidedSession {
        SessionStatus Status() const override { return {.available = true, .joined = true, .locking = true}; }
    } leading;
    Device device;
    device.asksForName = true;
    Visit visit(device);
    auto loses = [&] { return visit.quiz.HasAnswersToLose(); };
    visit.Answer("Name", "Ann"), visit.GoOn();
    EXPECT_FALSE(loses()) << "a name is typed again at once";
    leading.PlugIn();
    EXPECT_TRUE(loses()) << "nobody knows what those who are led have answered";
    visit.session.PlugIn();
    visit.Answer("A"), visit.GoOn();
    EXPECT_TRUE(loses());
    visit.Answer("B"), visit.GoOn();
    EXPECT_FALSE(loses()) << "it has ended";
    leading.PlugIn();
    EXPECT_FALSE(loses());
    visit.session.PlugIn();
}

TEST(QuizResult, FollowsItsTourToANewPlaceForEverybody) {
    Device device;
    device.asksForName = true;
    Visit visit(device);
    const std::string before = TourState::tour.Text();
    visit.Answer("Name", "Ann"), visit.GoOn(), visit.Answer("A"), visit.GoOn();
    visit.TypeName("Bo"), visit.SayWho("Other");
    SavedQuizzes::FollowTour(before, Replace(before, "/quiz/", "/other/"));
    visit.Answer("B"), visit.GoOn();
    visit.Open("other");
    EXPECT_FALSE(visit.ResultOf("B").answered);
    visit.Answer("Name", "Bo"), visit.GoOn();
    EXPECT_TRUE(visit.ResultOf("B").answered) << "that came after the new version";
    visit.TypeName("Ann"), visit.SayWho("Other");
    EXPECT_TRUE(visit.ResultOf("A").answered && !visit.ResultOf("B").answered);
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
        visitor.Script("setVariable(gift, =, 'hers')");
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
        EXPECT_TRUE(guide.ResultOf("A").answercorrect && SkinVariables::HasVariable("gift"));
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
        EXPECT_FALSE(SkinVariables::HasVariable("gift"));
        guide.End();
    }
    EXPECT_FALSE(std::filesystem::exists(guides.files / "config/Reports"));
    std::string told = guides.platform.Verbs();
    EXPECT_EQ(told.find("answered"), told.rfind("answered")) << told;
    Visit later(guides);
    EXPECT_TRUE(hasOwn(later));
}

TEST(QuizResult, OfTheGuideAloneFollowsANameThatIsGivenWhileWatching) {
    for (bool same : {true, false}) {
        SCOPED_TRACE(same ? "the same guide" : "the next one");
        Device device;
        Visit guide(device);
        guide.Answer("A"), guide.GoOn();
        guide.Script("setVariable(gift, =, 'hers')");
        guide.quiz.PutAside();
        QuizSnapshot visitors{.savedAt = Time::Wall(), .quizStarted = true};
        visitors.results["hall|B"] = {.answeredtext = "right", .answered = true};
        visitors.customVariables["coins"] = {"number", "5"};
        guide.quiz.TakePart(visitors.ToJson(true));
        guide.TypeName("Bo"), guide.SayWho(same ? "Same" : "Other");
        EXPECT_TRUE(guide.ResultOf("B").answered && !guide.ResultOf("A").answered);
        EXPECT_EQ(guide.Value("coins"), "5");
        guide.quiz.TakeBack();
        for (auto* when : {"back", "after a link and back"}) {
            SCOPED_TRACE(when);
            EXPECT_EQ(guide.ResultOf("A").answered, same);
            EXPECT_EQ(guide.ResultOf("A").attempts.size(), same ? 1u : 0u);
            EXPECT_EQ(SkinVariables::HasVariable("gift"), same);
            EXPECT_FALSE(guide.ResultOf("B").answered || SkinVariables::HasVariable("coins"));
            guide.Open("other"), guide.Open("quiz");
        }
        preferences.chosenUserName.SetText("");
        EXPECT_EQ(guide.ResultOf("A").answered, !same);
    }
}

TEST(QuizResult, OfTheGuideStaysWhenAWatchedUserStartsAgain) {
    Device device;
    {
        Visit guide(device);
        guide.Answer("A"), guide.GoOn();
        guide.quiz.PutAside();
        guide.quiz.GiveUp([] { LoadTourData::ResetTour(); });
        guide.End();
    }
    Visit later(device);
    EXPECT_TRUE(later.ResultOf("A").answered);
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

TEST(QuizResult, HasItsEndAlsoWhereAScriptMakesItsReportAsTheTimeIsUp) {
    Device device;
    Visit visit(device);
    visit.hotspots.clear();
    for (auto* id : {"A", "B"})
        visit.Ask(id, "Text", "'answer': 'right', 'actions': {'after': 'quiz.createReport();'}", *id == 'A' ? 0 : 40);
    visit.Settings(device.settings + ", 'timelimit': 60");
    visit.Begin();
    visit.Answer("A");
    visit.world.Step(60);
    visit.Settle();
    visit.End();
    EXPECT_NE(device.LastRow()["QUIZ_ENDTIME"], "");
}

} // namespace
} // namespace lumora
