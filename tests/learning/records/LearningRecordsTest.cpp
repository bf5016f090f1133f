/*
 * Checks what a learning platform receives while a learner answers a quiz, through lost networks,
 * crashes, new codes and changes of tour. LearningRecords points the reporter at a platform of its
 * own; a test connects by typing the code shown, answers questions, and compares the chain of
 * verbs that arrived. Statements are delivered while the world is stepped, so a test has to wait,
 * with Verbs or StepUntil, before it looks at them. Two tests need none of this and check launch
 * data and durations alone.
 */
#include "engine/base/SecretStore.h"
#include "engine/base/Workers.h"
#include "learning/TakenQuiz.h"
#include "learning/records/LessonReporterManager.h"
#include "learning/records/Statement.h"
#include "learning/records/StatementQueue.h"
#include "media/sound/AudioManager.h"
#include "services/FileLane.h"
#include "support/LearningPlatform.h"
#include "ui/dialogs/DialogManager.h"

namespace lumora {
namespace {

struct LearningRecords : TakenQuiz {
    using Line = LearningPlatform::Line;

    // The address in the settings leads nowhere on purpose: lrs-config.json must win over it, or
    // no code would be shown. The file is written before the manager is built, so that it is there
    // whenever the manager reads it.
    LearningRecords() {
        Customization::Get().appLrsSettings.platformUrl = "https://not-this-one.example";
        WriteFile(StorageManager::settingsPath + "lrs-config.json", WriteJson({{"platformUrl", platform.Address()}}));
        DialogManager::Build();
        LessonReporterManager::Build();
    }
    // Holds for each test of this fixture: no secret of the platform may turn up in the log. The
    // members are still alive in this body, and only EXPECT can be used, as ASSERT cannot return
    // from a destructor.
    ~LearningRecords() override {
        EXPECT_EQ(platform.Refusals(), std::vector<std::string>());
        for (const std::string& secret : platform.Secrets()) EXPECT_FALSE(world.Logged(secret)) << secret;
    }

    static LessonReporterManager& Lesson() { return LessonReporterManager::The(); }
    // Gives an empty text while the code is hidden, so waiting for a code and noticing a closed
    // panel use the same check.
    static std::string CodeShown() {
        Object* code = DialogManager::GetDialog("LearningPairing")->GetObject().Child("Code");
        return code->ActiveInScene() ? code->GetBelow<Label>()->Text() : "";
    }
    // A failed ASSERT leaves only this helper, not the test that called it, so later expectations
    // may fail as a consequence.
    void Connect(const std::string& activity = LearningPlatform::usualActivity) {
        Lesson().Connect();
        ASSERT_TRUE(world.StepUntil([&] { return !CodeShown().empty(); }));
        platform.TypeCode(activity);
        ASSERT_TRUE(world.StepUntil([] { return Lesson().IsConnected(); })) << world.LogText();
    }
    /// The verbs that the platform has received, after all have arrived.
    std::string Verbs() {
        // The step comes first so that what has just happened can enter the queue. Otherwise
        // nothing might be waiting yet and the check would pass too early.
        world.Step();
        EXPECT_TRUE(world.StepUntil([] { return Lesson().Waiting() == 0; }, 600));
        // The list goes back to the start of the test, so a second call repeats the verbs of the
        // first.
        return platform.Verbs();
    }
    /// Opens a tour from the menu.
    static void Leave() {
        // The reset is raised while the state says Menu, so whoever listens sees the tour being
        // left for the menu. Afterwards the state is Tour again for the answers that follow.
        StateManager::appState = AppState::Menu;
        EventManager::onResetTour();
        StateManager::appState = AppState::Tour;
    }
    /// Ends without notifying anybody.
    void Crash() {
        Lesson().GetObject().Destroy();
        DialogManager::The().GetObject().Destroy();
        // Gives the destroyed objects a step to go before their successors are built. What was
        // stored on disk stays for the new manager.
        world.Step();
        DialogManager::Build();
        LessonReporterManager::Build();
    }

    LearningPlatform platform;
    // How many characters of the log, not lines, have been looked at already; the next look starts
    // there.
    size_t linesSeen = 0;
    const Path folder = Path(StorageManager::configPath) / "LearningRecords";
};

TEST(LearningLaunches, AreRefusedWhereATokenCouldBeOverheardOrMisused) {
    const Json sound{{"endpoint", "https://a.example/lrs"},
                     {"actor", R"({"name": "Ann"})"},
                     {"registration", "r"},
                     {"activityId", "a"},
                     {"fetch", "http://localhost:81/f"}};
    // The unchanged data must be readable, including an actor that is JSON inside a string and
    // plain http on localhost. Only then does a throw below come from the one value that was
    // replaced.
    EXPECT_EQ(Cmi5Launch::Read(sound).actor["name"], "Ann");
    // The numeric address is no host in the second and third case: before an @ it is a user name,
    // and followed by a.example it is part of a longer name. The line break in the token would
    // start a header of its own.
    for (auto [key, value] : {std::pair("endpoint", "http://a.example/"),
                              {"endpoint", "http://127.0.0.1@a.example/"},
                              {"endpoint", "http://127.0.0.1.a.example/"},
                              {"fetch", "file:///etc/passwd"},
                              {"auth-token", "a\r\nHost: b"},
                              {"actor", "Ann"},
                              {"registration", ""}}) {
        Json reply = sound;
        reply[key] = value;
        EXPECT_THROW(Cmi5Launch::Read(reply), std::runtime_error) << value;
    }
}

TEST(Statements, TellDurationsInHundredths) {
    // 272.5 seconds are 4 minutes and 32.5. 59.999 rounds up to 60 and must carry into the minutes
    // instead of giving PT60S, and 3601.234 leaves out its zero minutes.
    for (auto [seconds, text] :
         {std::pair(272.5, "PT4M32.5S"), {0, "PT0S"}, {59.999, "PT1M0S"}, {3601.234, "PT1H1.23S"}})
        EXPECT_EQ(Statement::Duration(seconds), text);
}

TEST_F(LearningRecords, ThePanelShowsOneCodeAfterAnotherUntilItIsClosed) {
    platform.SetLine(Line::Down);
    Lesson().Connect();
    ASSERT_TRUE(world.StepUntil([&] { return world.Logged("did not connect"); }));
    platform.SetLine(Line::Up);
    // The code appears without a second call of Connect, so the manager has to go on trying after
    // the first failure.
    ASSERT_TRUE(world.StepUntil([&] { return !CodeShown().empty(); }));
    std::string first = CodeShown();
    EXPECT_EQ(first, platform.Code());
    world.Step(301);
    ASSERT_TRUE(world.StepUntil([&] { return CodeShown() != first; }));
    // Closing the panel ends the attempt: the code typed afterwards is the current one, and still
    // nobody gets connected.
    Work(DialogManager::GetDialog("LearningPairing")->mainButton->GetObject());
    platform.TypeCode();
    EXPECT_FALSE(world.StepUntil([] { return Lesson().IsConnected(); }, 10));
    EXPECT_TRUE(world.Logged("did not connect"));
}

TEST_F(LearningRecords, TellALessonFromItsFirstQuestionUntilItsTourIsLeft) {
    // Half of the points is enough on this platform. The quiz ends with 5 of 10, which is exactly
    // 0.5 and counts as passed.
    platform.SetLaunchData({{"masteryScore", 0.5}}, {{"audioPreference", "off"}});
    Connect();
    EXPECT_EQ(AudioManager::GetMainVolume(), 0);
    // Leaving before the first question must tell nothing, which is why the chain has only one
    // initialized and one terminated.
    Leave();
    OpenTour();
    AnswerAll("Gull, big");
    quiz.EndQuiz();
    Leave();
    EXPECT_EQ(Verbs(), "initialized answered answered answered completed passed terminated")
        << "by the platform's score";

    auto statements = platform.Statements();
    ASSERT_EQ(statements.size(), 7u);
    // The question's id is node1|q0, and the bar has to be encoded as %7C to stand in an address.
    EXPECT_EQ(statements[1]["object"]["id"], "https://school.example/light/question/node1%7Cq0");
    EXPECT_EQ(statements[1]["object"]["definition"]["choices"][1]["description"]["und"], "Starboard");
    // Several choices are joined by [,] in the order in which they were given.
    EXPECT_EQ(statements[2]["result"].dump(),
              R"({"response":"b[,]a","success":true,"score":{"scaled":1},"duration":"PT2.5S"})");
    EXPECT_EQ(statements[3]["result"]["success"], false);
    // Index 5 is the passed statement. Its 7.5 seconds are three times the 2.5 of the answer
    // above.
    EXPECT_EQ(statements[5]["result"].dump(),
              R"({"score":{"raw":5,"min":0,"max":10,"scaled":0.5},"success":true,"duration":"PT7.5S"})");
    EXPECT_FALSE(Lesson().IsConnected());
    // The token is removed some time after the lesson has ended, so this has to be waited for.
    EXPECT_TRUE(world.StepUntil([] { return !SecretStore::Get("LearningLaunches"); })) << "the token is kept no longer";
}

TEST_F(LearningRecords, ACourseIsCompletedAndPassedOnceOverAllItsLaunches) {
    for (auto* bird : {"Gull", "Skua", "Gull"}) {
        Connect();
        quiz.ResetScore();
        AnswerAll(bird);
        // Corrects the last answer after a Gull. In the first launch this comes after completed
        // and brings passed; the later launches are just as good, but repeat neither.
        Answer(2, {"Skua"});
        Lesson().Disconnect();
        // Called for its waiting only: everything must have arrived before the crash, or the next
        // launch would have leftovers to send.
        Verbs();
        Crash();
    }
    EXPECT_EQ(Verbs(), "initialized answered answered answered completed answered passed terminated "
                       "initialized answered answered answered answered terminated "
                       "initialized answered answered answered answered terminated");
}

TEST_F(LearningRecords, NothingIsJudgedWhereTheLearnerLeavesOrGetsNoCreditOrOnlyBrowses) {
    Connect();
    Answer(0, {"b"});
    Leave();
    // One answer of three was given, so the lesson ends without completed, passed or failed.
    EXPECT_EQ(Verbs(), "initialized answered terminated");

    OpenTour();
    quiz.quizSettings.credit = "no-credit";
    Connect();
    // The same answers lead to completed and passed elsewhere. Without credit only the answers are
    // told.
    AnswerAll("Skua");
    Lesson().Disconnect();
    platform.SetLaunchData({{"launchMode", "Browse"}});
    // Credit is given again, so that the launch mode alone explains why not even the answers are
    // told now.
    quiz.quizSettings.credit = "credit";
    Connect();
    AnswerAll("Skua");
    Lesson().Disconnect();
    EXPECT_EQ(Verbs(), "initialized answered terminated initialized answered answered answered terminated "
                       "initialized terminated");
}

TEST_F(LearningRecords, WhatALostNetworkAndACrashHeldBackArrivesOnceAndInOrder) {
    Answer(0, {"a"});
    Connect();
    EXPECT_EQ(Verbs(), "initialized answered") << "an answer that counts is told, though it came before the code";
    // The platform gets the statement but its reply is lost, so the sender must send it again. The
    // chain at the end shows that it is still counted once.
    platform.SetLine(Line::LosesAnswers);
    Answer(1, {"b", "a"});
    ASSERT_TRUE(world.StepUntil([&] { return platform.Statements().size() == 3; }));
    platform.SetLine(Line::Down);
    Answer(2, {"Gull"});
    Crash();
    // What has not been confirmed lies on disk across the crash, and these files may hold the
    // platform's secrets as little as the log.
    ASSERT_EQ(FilesIn(folder, ".json").size(), 4u);
    for (const Path& file : FilesIn(folder, ".json"))
        for (const std::string& secret : platform.Secrets()) EXPECT_EQ(ReadFile(file)->find(secret), std::string::npos);

    // The second answer still waits because its reply was lost. With the third answer, completed,
    // failed and terminated that makes five.
    ASSERT_TRUE(world.StepUntil([] { return Lesson().Waiting() == 5; }));
    platform.SetLine(Line::Up);
    EXPECT_EQ(Verbs(), "initialized answered answered answered completed failed terminated");
}

TEST_F(LearningRecords, ASecondPlayerOnTheMachineLeavesTheLessonOfTheFirstAlone) {
    Connect();
    Answer(0, {"a"});
    EXPECT_EQ(Verbs(), "initialized answered");
    // Stands for another running program, since both queues keep their launches under the same
    // secret. Had the second overwritten it, one entry would be left instead of two, and the first
    // lesson could not go on.
    auto& other = Object::Create("OtherPlayer").Add<StatementQueue>();
    other.StartRoutine(other.Begin({.id = "other", .endpoint = "https://a.example/", .registration = "r"}));
    ASSERT_TRUE(world.StepUntil([&] { return other.Current(); }));
    world.Run(2);
    Workers::Drain();
    EXPECT_EQ(ParseJson(SecretStore::Get("LearningLaunches").value())->size(), 2u);
    Answer(1, {"b", "a"});
    Answer(2, {"Skua"});
    Leave();
    EXPECT_EQ(Verbs(), "initialized answered answered answered completed passed terminated");
}

TEST_F(LearningRecords, WhatThePlatformHasRefusedIsToldToTheLearnerAndSentWithTheNextCode) {
    Connect();
    platform.SetLine(Line::Refuses);
    AnswerAll("Skua");
    // Refused statements no longer count as waiting, but they are kept, as the next code has to
    // deliver them.
    ASSERT_TRUE(world.StepUntil([] { return Lesson().Waiting() == 0; }));
    EXPECT_TRUE(Lesson().IsRefused() && world.Logged("have not arrived") && world.Logged("The platform refused"));
    platform.SetLine(Line::Up);
    // Remembers the old code, since the test must not type it again but wait for its successor.
    std::string before = platform.Code();
    Lesson().Connect();
    ASSERT_TRUE(world.StepUntil([&] { return platform.Code() != before; }));
    platform.TypeCode();
    ASSERT_TRUE(world.StepUntil([] { return !Lesson().IsRefused(); }));
    EXPECT_EQ(Verbs(), "initialized answered answered answered completed passed");
}

TEST_F(LearningRecords, NobodyHearsOfAnothersAnswersAndTheLearnerReadsIt) {
    Connect();
    Answer(0, {"a"});
    Lesson().Disconnect();
    // One attempt by somebody else is enough to hold the quiz back: the second lesson does not
    // even send initialized.
    quiz.questions[0].result.attempts[0].learner = "another";
    Connect();
    Answer(1, {"b", "a"});
    EXPECT_EQ(Verbs(), "initialized answered terminated");
    EXPECT_TRUE(world.Logged("somebody else's answers"));
}

TEST_F(LearningRecords, WhatOneActivityHasHeardGoesToNoOther) {
    const std::string tides = "https://school.example/tides";
    Connect();
    AnswerAll("Skua");
    Lesson().Disconnect();
    Connect(tides);
    // Opening a question and leaving it unanswered must not bring the message; the answer below
    // does.
    quiz.BeginQuestion(quiz.questions.GetById("node1|q0"), view);
    quiz.LeaveQuestion();
    EXPECT_FALSE(world.Logged("another lesson")) << "who only looks back need not know";
    Answer(0, {"b"});
    Verbs();
    EXPECT_TRUE(world.Logged("went to another lesson"));
    EXPECT_EQ(platform.Verbs(tides), "");

    // A new score starts the quiz afresh, and this run belongs to the second activity from its
    // first statement on.
    quiz.ResetScore();
    AnswerAll("Skua");
    Lesson().Disconnect();
    EXPECT_EQ(Verbs(), "initialized answered answered answered completed passed terminated");
    EXPECT_EQ(platform.Verbs(tides), "initialized answered answered answered completed passed terminated");
}

TEST_F(LearningRecords, ALearnerReadsThatNoLessonHearsAQuiz) {
    const Address first = TourState::tour, second = Address::OfTour("file:///tours/second/pano.xml");
    // Looks only at what was logged since the last call and moves the mark forward, so a message
    // is reported once and cannot satisfy a later expectation.
    auto warned = [this] {
        world.Step();
        size_t before = std::exchange(linesSeen, world.LogText().size());
        std::string since = world.LogText().substr(before);
        for (auto* text : {"does not hear of this quiz", "hears only of the first quiz"})
            if (since.find(text) != since.npos && world.Logged(text)) return std::string(text);
        return std::string();
    };
    TourState::SetTour(Address::OfTour("file:///tours/older/pano.xml"));
    Answer(0, {"a"});
    EXPECT_EQ(warned(), "") << "nobody has connected";
    Connect();
    Answer(0, {"a"});
    TourState::SetTour(first);
    Answer(0, {"a"});
    EXPECT_EQ(warned(), "") << "a newer version in another folder";
    TourState::SetTour(second);
    // The linked tour brings a quiz of its own, so neither points nor learner are carried over
    // from the first.
    quiz.ResetScore(), quiz.TakeLearner({});
    Answer(0, {"a"});
    EXPECT_EQ(warned(), "hears only of the first quiz") << "a linked tour";
    TourState::SetTour(first);
    Answer(1, {"b", "a"});
    EXPECT_EQ(warned(), "");
    Leave();
    OpenTour();
    TourState::SetTour(second);
    // The same answer is given twice, and only the first may bring the message.
    for (auto* text : {"does not hear of this quiz", ""}) {
        Answer(0, {"a"});
        EXPECT_EQ(warned(), text) << "another tour from the menu, once";
    }
    Crash();
    quiz.ResetScore();
    Answer(0, {"a"});
    EXPECT_EQ(warned(), "") << "after a new start, that quiz was never heard";
    TourState::SetTour(first);
    // The open lesson belongs to the learner without this name, so only that learner is warned
    // once the name is taken away again.
    preferences.chosenUserName.SetForThisRun("Somebody else");
    Answer(1, {"a"});
    EXPECT_EQ(warned(), "");
    preferences.chosenUserName.SetForThisRun("");
    Answer(1, {"a"});
    EXPECT_EQ(warned(), "does not hear of this quiz") << "it was not passed";
}

TEST_F(LearningRecords, PointsAreToldWithTheirDecimals) {
    platform.SetLaunchData({{"masteryScore", 0.6}});
    Connect();
    Answer(0, {"b"});
    // The skin adds half a point to the 5 from the answers. 5.5 of 10 is 0.55, which misses the
    // 0.6 that is asked for; rounded to whole points it would have passed.
    SkinVariables::SetVariableValue("lumo_quiz_deltascore", VariableOperation::Set, "0.5", true, true);
    Answer(1, {"a", "b"});
    Answer(2, {"Skua"});
    Lesson().Disconnect();
    EXPECT_EQ(Verbs(), "initialized answered answered answered completed failed terminated");
    // The last statement is terminated, so the judgement with its score is the one before it.
    EXPECT_EQ(platform.Statements().end()[-2]["result"]["score"].dump(),
              R"({"raw":5.5,"min":0,"max":10,"scaled":0.55})");
}

TEST_F(LearningRecords, WhatAnExpiredTokenCouldNotDeliverLeavesUnderTheNextCode) {
    Connect();
    Answer(0, {"a"});
    Verbs();
    platform.Revoke();
    Answer(1, {"b", "a"});
    ASSERT_TRUE(world.StepUntil([] { return !Lesson().IsConnected(); }));
    EXPECT_TRUE(world.Logged("needs a new code"));
    // Answered without a connection and followed by a crash, and still it must reach the platform.
    Answer(2, {"Skua"});
    Crash();
    Connect();
    // The new code opens a launch of its own, hence the second initialized. The first answer is
    // not repeated, as it had arrived before the token expired.
    EXPECT_EQ(Verbs(), "initialized answered initialized answered answered completed passed");
}

} // namespace
} // namespace lumora
