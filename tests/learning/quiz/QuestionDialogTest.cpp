/*
 * Runs whole quizzes in a small tour and checks what the visitor reads, which points count, what
 * other devices are told and what lies on the disk. Ask and Settings describe the questions, and
 * Begin makes a quiz of them, so they have to come first; a second Begin stands for a new start of
 * the program. Tests then act through marks, parts of the dialog, keys or scripts and let the
 * world settle before they look. Heard returns the events and script notes since it was last
 * called, and recorded clicks are played back through FollowGuide as those of a guide.
 */
#include "learning/quiz/QuizWorld.h"

#include "engine/base/Workers.h"
#include "hotspots/HotspotVR.h"
#include "hotspots/areas/PolygonHandler.h"
#include "hotspots/marks/HotspotMark.h"
#include "images/ImageLoaders.h"
#include "learning/quiz/QuizTest.h"
#include "learning/quiz/dialog/AnswerWidgets.h"
#include "learning/quiz/dialog/QuestionHandler.h"
#include "learning/reports/QuizReporter.h"
#include "state/tour/NodeObjects.h"
#include "support/FullDisk.h"
#include "tour/TourFileLoader.h"
#include "tour/TourManager.h"
#include "ui/dialogs/ErrorManager.h"

namespace lumora {
namespace {

// A session that this device has joined and in which it is held. Status reads the members anew at
// each call, so a test can change them halfway. The guide's asking depends on held as well:
// releasing the device also ends the question it was asked.
struct Locked : GuidedSession {
    SessionStatus Status() const override {
        return {.available = true, .joined = true, .host = station, .locked = held, .leaderAsks = held && asks};
    }
    bool held = true, asks = false, station = false;
};

// The answer without a text is no choice: the tests that read the dialog or its order find just
// the three colours. The comma at the end lets a test add the right answer straight behind it.
const std::string colours = "'answers': {'r': 'Red', 'g': 'Green', 'b': 'Blue', 'none': ''}, ";

struct QuestionDialog : QuizWorld {
    // Throws for an unknown id, so that a misspelt one fails with its name.
    static HotspotVR& Hotspot(std::string_view id) {
        for (HotspotVR* hotspot : NodeObjects::All<HotspotVR>())
            if (hotspot->hotspotId == id) return *hotspot;
        throw std::runtime_error(fmt::format("There is no hotspot {}", id));
    }
    // Looks below the view that is open at this moment and throws when there is none. A reference
    // from here lasts no longer than that dialog, so tests fetch a part again after closing and
    // opening.
    Object& Part(std::string_view name) const {
        Object* part = quiz.ActiveView() ? quiz.ActiveView()->GetObject().FindBelow(name) : nullptr;
        if (!part) throw std::runtime_error(fmt::format("No open question has a part {}", name));
        return *part;
    }
    // Works the part in whichever way is in use, mouse, touch, keys, laser or gaze, and waits for
    // the result. The using declaration below keeps the base's Use for choosing that way, which
    // this overload would otherwise hide.
    void Use(std::string_view part) {
        Work(Part(part));
        Settle();
    }
    using InterfaceWorld::Use;
    // Clicks the hotspot itself, so a question opens even where its mark is out of the pointer's
    // reach.
    void Open(std::string_view id) {
        Hotspot(id).MyClick();
        Settle();
    }
    /// Answers by script, without pointers.
    void Answer(std::string_view id, const Texts& answer) {
        Open(id);
        Part("Answers").Get<AnswerWidgets>()->RestoreAnswer(answer);
        // The reply is closed in the same script. A test that wants to read it has to confirm the
        // answer on its own.
        Script("quiz.confirmAnswer(); quiz.closeResult();");
    }
    /// All visible texts of the open question.
    std::string Words() const {
        // Labels in the icon font and empty ones are left out; the rest are joined in the order in
        // which they stand in the dialog, which makes the expected texts sensitive to a change of
        // layout.
        Texts words;
        for (Label* label : Part("QuestionDialog").GetAllBelow<Label>())
            if (label->Style().font != "Phosphor" && !label->Text().empty()) words.push_back(label->Text());
        return Join(words, "|");
    }
    /// The small sign at the question's mark: a letter of the icon font, or nothing.
    static std::string Sign(std::string_view id) {
        const Object& sign = *Hotspot(id).GetObject().FindBelow("UV-Visited");
        return sign.Active() ? sign.GetBelow<Label>()->Text() : "";
    }
    // A missing file is read as an empty text, which gives no snapshot, so the result also tells
    // whether there is one.
    static std::optional<QuizSnapshot> OnDisk() {
        return QuizSnapshot::FromJson(ReadFile(QuizStateStore::GetSnapshotPath()).value_or(""));
    }
};

using QuestionsInEveryWay = InEveryWay<QuestionDialog>;

// Runs once for each way of pointing. Red is pressed before blue to show that a second choice
// replaces the first where one answer is right. The quiz has a single question, so closing its
// reply also ends it.
TEST_P(QuestionsInEveryWay, AnAnswerIsChosenJudgedAndScored) {
    Ask("Sky", "MultipleChoice", colours + "'answer': 'b'");
    Begin();
    Work(Hotspot("Sky").GetObject().GetBelow<HotspotMark>()->Disc().GetObject());
    EXPECT_EQ(Words(), "?|Question 1 of 1, 2 points|Sky?|Red|Green|Blue|Answer");
    for (auto* part : {"MC-Answer-r", "MC-Answer-b", "Answer"}) Use(part);
    EXPECT_EQ(Words(), "2 points, 2 in all|Right|Yes|Go on");
    Use("GoOn");
    EXPECT_FALSE(quiz.ActiveView());
    EXPECT_EQ(TextAt("Quiz/Score"), "SCORE: 2");
    EXPECT_EQ(Heard(), "started ended ");
}

// As long as the guide asks, a wrong answer may be given again through the mark. The guide then
// moves on while the second reply is being read, and that must not take the reply away.
TEST_P(QuestionsInEveryWay, AWrongAnswerIsCorrectedUnderAGuidesLock) {
    Ask("Sky", "MultipleChoice", colours + "'answer': 'b'");
    Begin();
    ControllerHandler::The().ownTools.emplace_back(Object::Create("Bar"));
    Locked locked;
    locked.asks = true;
    locked.PlugIn();
    Open("Sky");
    for (auto* part : {"MC-Answer-r", "Answer", "GoOn"}) Use(part);
    EXPECT_FALSE(quiz.ActiveView());
    Work(Hotspot("Sky").GetObject().GetBelow<HotspotMark>()->Disc().GetObject());
    for (auto* part : {"MC-Answer-b", "Answer"}) Use(part);
    locked.asks = false;
    Settle();
    EXPECT_EQ(Words(), "2 points, 2 in all|Right|Yes|Go on") << "whoever reads a reply goes on reading";
    Use("GoOn");
    EXPECT_FALSE(quiz.ActiveView());
}
INSTANTIATE_TEST_SUITE_P(, QuestionsInEveryWay, everyWay);

// Whichever way a guide leaves a question, exactly one click must reach the others, and that click
// alone must close it for them. Each way is tried from the state in which it occurs: with the
// answer still to be given or with the reply on screen.
TEST_F(QuestionDialog, HoweverAGuideLeavesItItClosesForAll) {
    Ask("Sky", "MultipleChoice", colours + "'answer': 'b'");
    Begin();
    RecordedSession session;
    struct Way {
        const char* name;
        bool answered;
        std::function<void()> leave;
    };
    auto escape = [&] { quiz.CloseQuestion(); };
    for (auto& [name, answered, leave] : {Way{"Close", false, [&] { Use("Close"); }},
                                          {"Escape", false, escape},
                                          {"GoOn", true, [&] { Use("GoOn"); }},
                                          {"Escape", true, escape}}) {
        SCOPED_TRACE(fmt::format("{}, answered: {}", name, answered));
        // Brings the question into the state that the case needs and tells whether that worked. It
        // is called twice: for the guide who leaves, and for the follower on whom the click is
        // repeated.
        auto open = [&, answered = answered] {
            Open("Sky");
            if (answered) {
                Part("Answers").Get<AnswerWidgets>()->RestoreAnswer({"b"});
                Script("quiz.confirmAnswer()");
            }
            return quiz.IsQuestionOpen() && quiz.ActiveView()->IsResultVisible() == answered;
        };
        ASSERT_TRUE(open());
        // Forgets the clicks of opening and answering, so that the count below is that of leaving.
        session.clicks.clear();
        leave();
        ASSERT_EQ(session.clicks.size(), 1u);
        auto click = session.clicks.back();
        world.Run(0.3);
        ASSERT_TRUE(open());
        EXPECT_TRUE(RecordedSession::Repeat(click));
        EXPECT_FALSE(quiz.IsQuestionOpen());
        Settle();
    }
}

// Plays a guide's clicks to three kinds of followers. Who waits gets the guide's answer, who has
// begun gives the own input when the guide presses Answer, and who has answered keeps what was
// given. For the number the guide types 7 and 3, so the one who waits ends with 73 and the others
// with 42.
TEST_F(QuestionDialog, AGuidesAnswerIsWholeAndCountsForAllWhoHaveNotAnswered) {
    Ask("Flag", "MultipleChoice", colours + "'answer': 'r&b'");
    Ask("Age", "Number", "'answer': 7", 40);
    Ask("Where", "Locate", "'answer': 'door&gate'", 60);
    AddArea("door", -10), AddArea("wall", -20), AddArea("gate", -30);
    Begin();
    auto area = [&](float pan) { return [=, this] { ClickAt(PixelOf(pan, 18)); }; };
    auto tick = [&](const char* part) { return [=, this] { Use(part); }; };
    auto type = [&](const char* text) { return [=, this] { Type(text); }; };
    using Steps = std::vector<std::function<void()>>;
    struct Case {
        const char* id;
        Steps guides, own;
        const char *answer, *ownAnswer;
    };
    for (auto& [id, guides, own, answer, ownAnswer] :
         {Case{"Flag", {tick("MC-Answer-r"), tick("MC-Answer-b")}, {tick("MC-Answer-g")}, "r,b", "g"},
          Case{"Age", {type("7"), type("3")}, {type("42")}, "73", "42"},
          Case{"Where", {area(-10), area(-30)}, {area(-20), area(-30)}, "door,gate", "wall,gate"}}) {
        Open(id);
        session.clicks.clear();
        for (auto& step : guides) step(), Settle();
        Use("Answer");
        // Takes the clicks up to Answer and leaves out the one that closes the reply, so the
        // followers are still reading at the end.
        const auto clicks = std::exchange(session.clicks, {});
        Use("GoOn");
        for (auto* who : {"waits", "begins", "has answered"}) {
            SCOPED_TRACE(fmt::format("{}: who {}", id, who));
            // The three followers are played on one device, so each has to start without the
            // answers of the one before.
            quiz.ResetScore();
            bool begins = who != std::string_view("waits"), answered = who == std::string_view("has answered");
            Open(id);
            for (auto& step : begins ? own : Steps()) step(), Settle();
            for (auto& part : answered ? Texts{"Answer", "GoOn"} : Texts()) Use(part);
            if (answered) Open(id);
            for (auto& click : clicks) {
                // Checked just before the guide's Answer arrives: by then the guide's ticks must
                // have reached whoever waits and left alone whoever has begun.
                if (click.path.ends_with("/Answer") && !answered)
                    EXPECT_EQ(Join(Part("Answers").Get<AnswerWidgets>()->GetSelectedAnswer(), ","),
                              begins ? ownAnswer : answer);
                FollowGuide(click);
                world.Run(0.25);
            }
            Settle();
            EXPECT_EQ(ResultOf(id).answeredtext, answered ? ownAnswer : answer);
            EXPECT_EQ(ResultOf(id).attempts.size(), 1u);
            EXPECT_TRUE(quiz.ActiveView()->IsResultVisible()) << "all read a reply";
            Use("GoOn");
        }
    }
}

// The sum 109*3 is handed in as its result, 327. Afterwards a follower has typed 45+ when the
// guide's keys arrive; they must not get in between, so that the 1 typed last makes 46.
TEST_F(QuestionDialog, ASumIsAnsweredWithItsResultAndStaysWhileAGuideTypes) {
    Ask("Sum", "Number", "'answer': 327, 'calculator': true");
    Begin();
    Open("Sum");
    session.clicks.clear();
    Type("109*3");
    const auto typed = session.clicks;
    Use("Answer");
    EXPECT_EQ(ResultOf("Sum").answeredtext, "327");
    Use("GoOn");
    quiz.ResetScore();
    Open("Sum");
    Type("45+");
    for (auto& click : typed) FollowGuide(click);
    Type("1");
    Use("Answer");
    EXPECT_EQ(ResultOf("Sum").answeredtext, "46");
}

// An answer that is saved as the user's name is personal. What the guide typed must appear in no
// click, and following those clicks must leave the question open for the follower's own name.
TEST_F(QuestionDialog, ForTheirNamesAllAreAskedThemselves) {
    Ask("Name", "Text", "'savetovariable': 'username'");
    Ask("Other", "Text", "'answer': 'a'", 40);
    Begin();
    std::vector<RecordedSession::Click> clicks;
    {
        struct Leading : RecordedSession {
            SessionStatus Status() const override { return {.available = true, .joined = true, .locking = true}; }
        } leading;
        Open("Name");
        Type("Guide");
        for (auto* part : {"Answer", "GoOn"}) Use(part);
        clicks = leading.clicks;
    }
    for (auto& click : clicks) EXPECT_EQ(click.parameter.find("Guide"), click.parameter.npos) << click.component;
    quiz.ResetScore();
    // Guide and follower share this process and its variables, so the guide's name has to be
    // emptied before the follower's part.
    SkinVariables::SetVariableValue("username", VariableOperation::Set, "");
    Open("Name");
    for (auto& click : clicks)
        if (World::Get().FindByPath(click.path)) FollowGuide(click), world.Run(1.2);
    Type("Anna");
    Use("Answer");
    EXPECT_EQ(ResultOf("Name").answeredtext, "Anna");
    EXPECT_EQ(SkinVariables::GetText("username"), "Anna");
}

// Under a guide's question, closing merely hides it: the quiz still counts it as open, its canvas
// is off, and its mark brings it back. The guide's answer must get through in either state and
// bring the reply into sight.
TEST_F(QuestionDialog, WhomAGuideHoldsPutsAQuestionAwayAndStillGetsTheGuidesAnswer) {
    Ask("Sky", "MultipleChoice", colours + "'answer': 'b'");
    Ask("Other", "Text", "'answer': 'a'", 40);
    Begin();
    Open("Sky");
    session.clicks.clear();
    for (auto* part : {"MC-Answer-b", "Answer"}) Use(part);
    const auto clicks = std::exchange(session.clicks, {});
    Use("GoOn");
    quiz.ResetScore();

    Locked locked;
    locked.asks = true;
    locked.PlugIn();
    // Open and visible are two things here. This is true just when the dialog's canvas is drawn as
    // well.
    auto seen = [&] { return quiz.ActiveView() && Canvas::Of(Part("Question"))->Enabled(); };
    auto clickMark = [&] { Work(Hotspot("Sky").GetObject().GetBelow<HotspotMark>()->Disc().GetObject()); };
    Open("Sky");
    // The guide has opened it twice, while this device was still loading the place.
    quiz.ActiveView()->CancelQuestion();
    Settle();
    Open("Sky");
    // The button and the manager's own closing must both lead to the hidden state, and the mark
    // must undo each of them.
    for (auto& leave : std::vector<std::function<void()>>{[&] { Use("Close"); }, [&] { quiz.CloseQuestion(); }}) {
        leave();
        Settle();
        EXPECT_TRUE(quiz.IsQuestionOpen() && !seen());
        clickMark();
        EXPECT_TRUE(seen());
    }
    Use("Close");
    for (auto& click : clicks) FollowGuide(click), Settle();
    EXPECT_TRUE(ResultOf("Sky").answercorrect && seen()) << "everybody reads the reply";
    Use("GoOn");

    quiz.ResetScore();
    Open("Other");
    Use("Close");
    // Keys that are pressed while the question is hidden must not end up in its field, so a single
    // "a" is found there afterwards.
    Type("unseen");
    Work(Hotspot("Other").GetObject().GetBelow<HotspotMark>()->Disc().GetObject());
    Type("a");
    EXPECT_EQ(Part("Answers").Get<AnswerWidgets>()->GetSelectedAnswer(), Texts{"a"});
    Use("Close");
    // Once the guide lets go, a question that is still hidden must close, or the quiz would have
    // one open that nobody can see.
    locked.held = false;
    world.Step();
    EXPECT_FALSE(quiz.IsQuestionOpen()) << "nothing stays behind";
}

// The table lists when a question may be opened again under the guide's lock. It may after a wrong
// answer of one's own, but not when that answer was right, when it was the guide's, when the
// question has no right answer, when the attempts are used up, or when a retry would reset what
// was reached.
TEST_F(QuestionDialog, WhomAGuideHoldsTriesAgainWhereNothingIsLostUntilTheGuideGoesOn) {
    ControllerHandler::The().ownTools.emplace_back(Object::Create("Bar"));
    const std::string scripts = "'actions': {'false': 'showResult();', 'after': 'setVariable(heard, =, report);'}";
    struct Case {
        const char *settings, *right, *own, *guides;
        bool again;
    };
    for (auto& [settings, right, own, guides, again] : {Case{"", "b", "r", "", true},
                                                        {"", "b", "b", "", false},
                                                        {"", "b", "", "r", false},
                                                        {"", "", "r", "", false},
                                                        {"'maxattempts': 1", "b", "r", "", false},
                                                        {"'resetonretry': true", "b", "r", "", false}}) {
        SCOPED_TRACE(fmt::format("{} right: {}, own: {}, the guide's: {}", settings, right, own, guides));
        hotspots.clear();
        Ask("Sky", "MultipleChoice", fmt::format("{}'answer': '{}', {}", colours, right, scripts));
        Settings(settings);
        AddHotspot("Note", {{"pan", "-30"}, {"description", "Read me"}});
        Begin();
        quiz.ResetScore();
        // Throws away what Begin and the reset have caused, so that the comparison at the end
        // starts from the opening of the question.
        Heard();
        Locked locked;
        locked.asks = true;
        locked.PlugIn();
        // Hands over an answer as if it came from the guide's device. The guard marks the scope as
        // a repetition, so that it isn't sent on as an action of this device; it ends with the
        // lambda.
        auto takeGuides = [&](std::string_view answer) {
            GuidedSession::Unsent repeated(GuidedSession::Reach::Repeated);
            quiz.ActiveView()->TakeAnswer(
                fmt::format(R"({{"node": "hall", "hotspot": "Sky", "answer": ["{}"]}})", answer));
        };
        auto clickMark = [&] { Work(Hotspot("Sky").GetObject().GetBelow<HotspotMark>()->Disc().GetObject()); };
        Open("Sky");
        if (*guides) takeGuides(guides);
        for (auto& part : *own ? Texts{fmt::format("MC-Answer-{}", own), "Answer"} : Texts()) Use(part);
        Settle();
        Use("GoOn");
        {
            GuidedSession::Unsent repeated(GuidedSession::Reach::Repeated);
            // The guide shows a note in the meantime. Opening the question again, or failing to,
            // must leave that note open.
            Open("Note");
        }
        clickMark();
        ASSERT_EQ(quiz.IsQuestionOpen(), again);
        EXPECT_TRUE(Hotspot("Note").IsOpen()) << "the guide shows it";
        if (!again) continue;
        Use("MC-Answer-b");
        // The visitor has already ticked blue for the second try, so the guide's green comes too
        // late to change it.
        takeGuides("g");
        Settle();
        EXPECT_EQ(Part("Answers").Get<AnswerWidgets>()->GetSelectedAnswer(), Texts{"b"}) << "nobody is interrupted";
        locked.asks = false;
        Settle();
        clickMark();
        EXPECT_FALSE(quiz.IsQuestionOpen()) << "the guide has gone on";
        // The script after the answer has run once: a second try that was opened but never handed
        // in adds no report.
        EXPECT_EQ(Heard(), "started report ended ");
    }
}

// The clicks contain a close and a second opening. On a held device that arrives late, they must
// still end with the guide's answer. Played once more to somebody who has answered red, they must
// keep red and show the reply to it.
TEST_F(QuestionDialog, AQuestionThatAGuideOpensOnceMoreIsTheGuidesAgain) {
    Ask("Sky", "MultipleChoice", colours + "'answer': 'b'");
    Begin();
    session.clicks.clear();
    Open("Sky");
    Use("Close");
    Open("Sky");
    for (auto* part : {"MC-Answer-b", "Answer"}) Use(part);
    const auto clicks = std::exchange(session.clicks, {});
    Use("GoOn");
    quiz.ResetScore();
    // These clicks come late, where the place had to load first: the guide has the question open all the time.
    Locked locked;
    locked.asks = true;
    locked.PlugIn();
    for (auto& click : clicks) FollowGuide(click), Settle();
    EXPECT_EQ(ResultOf("Sky").answeredtext, "b");
    Use("GoOn");
    quiz.ResetScore();
    Open("Sky");
    for (auto* part : {"MC-Answer-r", "Answer", "GoOn"}) Use(part);
    for (auto& click : clicks) FollowGuide(click), Settle();
    EXPECT_EQ(ResultOf("Sky").answeredtext, "r");
    EXPECT_TRUE(quiz.ActiveView()->IsResultVisible()) << "whoever has an answer reads the reply to it";
}

// The difference to the test before is the station flag. Here the clicks include the one that
// leaves the reply, and following them must close the question that was opened again, as no guide
// would come to do it.
TEST_F(QuestionDialog, AtAStationThatAVisitorLeadsAQuestionOpenedAgainIsTheVisitorsToo) {
    Ask("Sky", "MultipleChoice", colours + "'answer': 'b'");
    Begin();
    Open("Sky");
    session.clicks.clear();
    for (auto* part : {"MC-Answer-b", "Answer", "GoOn"}) Use(part);
    const auto clicks = std::exchange(session.clicks, {});
    quiz.ResetScore();
    Locked locked;
    locked.asks = locked.station = true;
    locked.PlugIn();
    Open("Sky");
    for (auto* part : {"MC-Answer-r", "Answer", "GoOn"}) Use(part);
    Open("Sky");
    for (auto& click : clicks) FollowGuide(click), Settle();
    EXPECT_FALSE(quiz.IsQuestionOpen()) << "it would stay behind";
}

// The state is taken while red is ticked, and a click on blue follows later. Without own input the
// follower goes from r to r,b. An own tick or an earlier answer makes the question the follower's,
// and the later click changes nothing.
TEST_F(QuestionDialog, WhoIsLockedWhileItIsOpenFollowsTheGuidesTicksUntilTheFirstOwnOne) {
    Ask("Flag", "MultipleChoice", colours + "'answer': 'r&b'");
    // Two attempts are allowed, so the follower who has already answered can still have the
    // question open.
    Settings("'maxattempts': 2");
    Begin();
    auto ticked = [&] { return Join(Part("Answers").Get<AnswerWidgets>()->GetSelectedAnswer(), ","); };
    Open("Flag");
    Use("MC-Answer-r");
    const std::string open = Hotspot("Flag").GetObject().Get<QuestionHandler>()->GetState();
    session.clicks.clear();
    Use("MC-Answer-b");
    const auto laterTick = session.clicks;
    Use("Close");

    for (auto* own : {"nothing", "a tick", "an answer"}) {
        SCOPED_TRACE(own);
        bool answered = own == std::string_view("an answer");
        if (answered) Answer("Flag", {"g"});
        Locked locked;
        locked.PlugIn();
        Hotspot("Flag").GetObject().Get<QuestionHandler>()->SetState(open);
        EXPECT_EQ(ticked(), answered ? "g" : "r");
        if (own == std::string_view("a tick")) Use("MC-Answer-g");
        const std::string before = ticked();
        for (auto& click : laterTick) FollowGuide(click);
        EXPECT_EQ(ticked(), own == std::string_view("nothing") ? "r,b" : before);
        quiz.ActiveView()->CancelQuestion();
        Settle();
    }
}

// Seeds 1 and 2 give different orders of the five answers, as a guide's and a follower's device
// would have. Taking over the guide's state must also bring the guide's order, or the same place
// in the list would mean different answers.
TEST_F(QuestionDialog, ItsShuffledAnswersStandAsAtWhoeverShowsIt) {
    const std::string letters = "'answers': {'a': 'A', 'b': 'B', 'c': 'C', 'd': 'D', 'e': 'E'}, 'randomize': true, ";
    Ask("Choose", "MultipleChoice", letters + "'answer': 'a'");
    Ask("Sort", "Order", letters + "'answer': 'a,b,c,d,e'", 40);
    Begin();
    for (auto* id : {"Choose", "Sort"}) {
        auto words = [&](int seed, const std::string& state = {}) {
            if (quiz.ActiveView()) quiz.ActiveView()->CancelQuestion(), Settle();
            session.status.randomSeedBase = seed;
            state.empty() ? Open(id) : Hotspot(id).GetObject().Get<QuestionHandler>()->SetState(state);
            // A shuffled order must not pass for input. Otherwise a follower would count as having
            // begun and would no longer get the guide's answer.
            EXPECT_FALSE(quiz.ActiveView()->HasInput()) << "nobody has begun to answer";
            return Words();
        };
        // The initialisers run from left to right: the first leaves the question open, and the
        // second reads the state of just that dialog.
        const std::string theirs = words(1), state = Hotspot(id).GetObject().Get<QuestionHandler>()->GetState();
        EXPECT_NE(words(2), theirs);
        EXPECT_EQ(words(2, state), theirs);
    }
}

// The follower already has the right answer and reopens the question, so the reply is on screen.
// Parts for answering are missing there, hence the check before each click; the guide's red must
// replace neither the answer nor the reply.
TEST_F(QuestionDialog, WhoseRightAnswerStaysReadsTheReplyToItWhileAGuideAnswersWrongly) {
    Ask("Sky", "MultipleChoice", colours + "'answer': 'b'");
    Begin();
    Open("Sky");
    session.clicks.clear();
    for (auto* part : {"MC-Answer-r", "Answer"}) Use(part);
    const auto clicks = std::exchange(session.clicks, {});
    Use("GoOn");
    quiz.ResetScore();
    Answer("Sky", {"b"});
    quiz.run.toldAsPassed = true;
    Open("Sky");
    for (auto& click : clicks)
        if (IsThere(click.path)) FollowGuide(click), Settle();
    EXPECT_EQ(ResultOf("Sky").answeredtext, "b");
    EXPECT_TRUE(quiz.ActiveView()->IsResultVisible());
}

// In this mode the solution is shown and nothing can be handed in. "&" joins parts that belong
// together and is written as a comma, "|" separates alternatives and is written as a slash. A
// question without a right answer just says that it is to be read.
TEST_F(QuestionDialog, InReviewItTellsTheRightAnswerAndTakesNone) {
    Ask("Flag", "MultipleChoice", colours + "'answer': 'r&b'");
    Ask("Age", "Number", "'answer': 7", 40);
    Ask("Where", "Locate", "'answer': 'gate|sign'", 60);
    Ask("Like", "MultipleChoice", colours + "'answer': ''", 80);
    Settings("'lessonmode': 'review'");
    AddArea("door", -10), AddArea("sign", -20), AddArea("gate", -30);
    Begin();
    for (auto [id, words] : {std::pair("Flag", "Right answer: Red, Blue"),
                             {"Age", "Right answer: 7"},
                             {"Where", "Right answer: The gate / The sign"},
                             {"Like", "only read"}}) {
        Open(id);
        EXPECT_NE(Words().find(words), std::string::npos) << Words();
        EXPECT_EQ(Words().find("|Answer"), std::string::npos) << "there is nothing to give";
        for (float pan : {-10, -20}) ClickAt(PixelOf(pan, 18)), Settle();
        // The right areas are selected from the start, and the clicks on the door and the sign
        // must not change that. For the other questions the selection stays empty.
        EXPECT_EQ(Join(quiz.locate.SelectedIds(), " "), id == std::string_view("Where") ? "gate sign" : "");
        Use("Close");
        EXPECT_FALSE(quiz.ActiveView() || ResultOf(id).answered);
    }
}

// Nothing ticked is no attempt, and one of two right ticks earns nothing. The second try finds the
// same shuffled order and the blue tick still set, so that adding red completes the answer.
TEST_F(QuestionDialog, SeveralAreTickedAndComeBackForASecondTry) {
    Ask("Flag", "MultipleChoice", colours + "'answer': 'r&b', 'randomize': true");
    Ask("Other", "Text", "'answer': 'a'", 40);
    Settings("'maxattempts': 2");
    Begin();
    Open("Flag");
    std::string shuffled = Words();
    Use("Answer");
    EXPECT_FALSE(ResultOf("Flag").answered) << "nothing is ticked";
    for (auto* part : {"MC-Answer-b", "Answer"}) Use(part);
    EXPECT_EQ(Words(), "0 points, 0 in all|Not all of it|No|Go on");
    Use("GoOn");

    Open("Flag");
    EXPECT_EQ(Words(), shuffled);
    for (auto* part : {"MC-Answer-r", "Answer", "GoOn"}) Use(part);
    EXPECT_EQ(ResultOf("Flag").answeredtext, "r,b");
    // Two texts side by side: 50 percent, as 2 of 4 points are reached, and 1 question without an
    // answer.
    EXPECT_EQ(Value("lumo_quiz_scorepercent") + Value("lumo_quiz_unanswered"), "501");
    Open("Flag");
    EXPECT_FALSE(quiz.ActiveView()) << "no attempt is left";

    // With this option a question without attempts opens again for reading. Confirming there must
    // not add a third attempt.
    Customization::Get().appQuestionSettings.legacyQuizReopenReadOnly = true;
    Open("Flag");
    Script("quiz.confirmAnswer()");
    EXPECT_EQ(ResultOf("Flag").attempts.size(), 2u);
    Use("Close");
    EXPECT_FALSE(quiz.ActiveView());
}

// The field opens with the earlier "x", and the first key replaces it. A change of language and
// dragging the view must not end the typing, so that "7" is added to "b". A plain click does end
// it, and the "8" after that is lost.
TEST_F(QuestionDialog, ASecondTryIsTypedInPlaceOfTheFirst) {
    Ask("Bay", "Text", "'answer': 'B7'");
    Ask("Other", "Text", "'answer': 'a'", 40);
    Settings("'timelimit': 600");
    Begin();
    Answer("Bay", {"x"});
    for (Way way : {Way::Mouse, Way::Touch}) {
        Use(way);
        Open("Bay");
        if (way == Way::Touch) Use("Field"); // for the on-screen keys
        Type("b");
        ProjectTranslation::SetLanguage(way == Way::Mouse ? "de" : "en");
        Settle();
        const Object& mark = Hotspot("Other").GetObject().GetBelow<HotspotMark>()->Disc().GetObject();
        if (way == Way::Mouse) { // looks around for the answer
            // One drag starts on empty ground and one on the mark of the other question. Neither
            // may count as a click, which would end the typing or open that question.
            for (glm::vec2 start : {glm::vec2(40, 60), pointers.MiddleOf(mark).value()}) {
                world.input.MoveMouse(start);
                world.input.Press();
                world.Step();
                world.input.MoveMouse(start + glm::vec2(0, 50));
                world.Step();
                world.input.Release();
                world.Step();
            }
        }
        Type("7");
        if (way == Way::Mouse) {
            ClickAt({40, 60});
            Type("8"); // a click has ended the typing
        }
        EXPECT_EQ(Part("Answers").Get<AnswerWidgets>()->GetSelectedAnswer(), Texts{"b7"});
        Use("Close");
    }
}

// Opening by mouse leaves no part selected for the keys, so Tab has to find the first answer by
// itself. The Answer press without a tick does nothing, and after the real one Tab begins anew at
// the button of the reply.
TEST_F(QuestionDialog, TabBeginsAtTheFirstAnswerThoughAMouseHasOpenedIt) {
    Ask("Sky", "MultipleChoice", colours + "'answer': 'b'");
    Ask("Other", "Text", "'answer': 'a'", 40);
    Begin();
    Work(Hotspot("Sky").GetObject().GetBelow<HotspotMark>()->Disc().GetObject());
    Press(Key::Tab);
    EXPECT_EQ(pointers.Selected(), &Part("MC-Answer-r"));
    Use("Answer");
    Use("MC-Answer-r"), Use("Answer");
    Press(Key::Tab);
    EXPECT_EQ(pointers.Selected(), &Part("GoOn"));
}

// Numbers follow the order in which the questions are first opened and not their place in the
// tour: C becomes 1, A 2 and B 3. Opening one again, after cancelling or answering, keeps its
// number.
TEST_F(QuestionDialog, ItsNumberIsThatOfItsUsersWay) {
    for (auto* id : {"A", "B", "C"}) Ask(id, "Text", "'answer': 'a'", id[0] == 'A' ? 0 : id[0] == 'B' ? 40 : 80);
    Begin();
    int number = 0;
    for (auto* id : {"C", "A", "B"}) {
        const std::string said = fmt::format("Question {} of 3", ++number);
        for (auto* time : {"first", "again"}) {
            Open(id);
            EXPECT_NE(Words().find(said), std::string::npos) << id << " " << time << ": " << Words();
            Script("quiz.cancelQuestion()");
            Answer(id, {"x"});
            world.Run(0.1);
        }
    }
}

// Three hundred words and seventeen answers don't fit on the screen. The content must scroll at
// its full scale, not shrink, and the keys must still reach the last answer, q. With the score
// switched off, the reply has no line of points.
TEST_F(QuestionDialog, ALongOneScrollsAndStaysReadable) {
    std::string many, words;
    for (char key = 'a'; key <= 'p'; key++) many += fmt::format("'{0}': 'Answer {0}', ", key);
    for (int word = 0; word < 300; word++) words += "words ";
    Ask("Long", "MultipleChoice", "'question': '" + words + "', 'answers': {" + many + "'q': 'Last'}, 'answer': 'q'");
    Settings("'showscore': false");
    Begin();
    Open("Long");
    EXPECT_EQ(Part("Content").LocalScale().x, 1);
    Use(Way::Keys);
    for (auto* part : {"MC-Answer-q", "Answer"}) Use(part);
    EXPECT_TRUE(ResultOf("Long").answercorrect);
    EXPECT_EQ(Words(), "Right|Yes|Go on");
}

// Covers both ways to sort. A dragged row takes a new place once it is far enough down; a pressed
// row moves one place down, and from the last place back to the first.
TEST_F(QuestionDialog, RowsAreDraggedOrPressedIntoTheirOrder) {
    Ask("Rainbow", "Order", colours + "'answer': 'g,b,r'");
    Begin();
    Open("Rainbow");
    auto order = [&] { return Join(Part("Answers").Get<AnswerWidgets>()->GetSelectedAnswer(), ""); };
    // Two neighbouring rows lie 64 units of the dialog apart. Dividing their distance in pixels by
    // that gives one unit, so the drags below don't depend on the size of the window.
    glm::vec2 top = *pointers.MiddleOf(Part("r")), unit = (*pointers.MiddleOf(Part("g")) - top) / 64.0f;
    auto dragTo = [&](float down) {
        world.input.MoveMouse(top + down * unit);
        world.Run(0.05);
    };
    dragTo(0);
    world.input.Press();
    // At 50 of 64 units the row still keeps its place; at 300 it is below the whole list and goes
    // to the end.
    for (float down : {0, 20, 50}) dragTo(down);
    EXPECT_EQ(order(), "rgb");
    dragTo(300);
    EXPECT_EQ(order(), "gbr");
    world.input.Release();
    Settle();
    // The released row comes to rest two rows further down, 2 * 64 = 128 units below where it
    // began.
    EXPECT_NEAR(pointers.MiddleOf(Part("r"))->y, top.y + 128 * unit.y, 0.5);

    Use(Way::Keys);
    Use("r");
    // From gbr the press takes r round to the front, rgb. Two more make grb and gbr, which is the
    // right answer.
    EXPECT_EQ(order(), "rgb");
    for (auto* part : {"r", "r", "Answer"}) Use(part);
    EXPECT_TRUE(ResultOf("Rainbow").answercorrect);
}

// The list of seventeen rows is longer than its window. A pointer held far below must keep the
// list scrolling with the dragged row, and the row must stay in sight after the drop and after the
// jump back to the top.
TEST_F(QuestionDialog, ALongListFollowsTheRowThatMoves) {
    std::string rows;
    for (char key = 'a'; key <= 'p'; key++) rows += fmt::format("'{0}': 'Row {0}', ", key);
    Ask("Many", "Order", "'answers': {" + rows + "'q': 'Last'}, 'answer': 'b'");
    Begin();
    Open("Many");
    auto place = [&](char key) {
        // Turns a letter into its place in the list, so place('a') is the first row and place('q')
        // the seventeenth.
        return Part("Answers").Get<AnswerWidgets>()->GetSelectedAnswer().at(size_t(key - 'a'));
    };
    glm::vec2 top = *pointers.MiddleOf(Part("a")), unit = (*pointers.MiddleOf(Part("b")) - top) / 64.0f;
    world.input.MoveMouse(top);
    world.Step();
    world.input.Press();
    for (float down : {20.0f, 2000.0f}) {
        world.input.MoveMouse(top + down * unit);
        world.Run(0.05);
    }
    EXPECT_TRUE(pointers.MiddleOf(Part("a"))) << "it stays in sight";
    // The pointer rests during these seconds. The row reaches the end because the list goes on
    // scrolling under it.
    world.Run(4);
    EXPECT_EQ(place('q'), "a");
    world.input.Release();
    Settle();
    EXPECT_TRUE(pointers.MiddleOf(Part("a")));
    Use(Way::Keys);
    Use("a");
    EXPECT_EQ(place('a'), "a");
    EXPECT_TRUE(pointers.MiddleOf(Part("a")));
}

// The visitor types markup, a reference to a variable and a script call. All of it must reach the
// reply and the variable as plain text, and the quiz must go on, which the missing "ended" proves.
TEST_F(QuestionDialog, WhatIsTypedStaysText) {
    Ask("Name", "Text",
        "'savetovariable': 'name', 'replies': {'false': 'Hello %name%'}, "
        "'actions': {'after': 'setVariable(copy, =, `#(*name)`);'}");
    Ask("Age", "Number", "'answer': 7", 40);
    Begin();
    const std::string typed = "<b>$(*score)'); quiz.end(); %score";
    Open("Name");
    Type(typed);
    EXPECT_FALSE(IsThere("Keyboard/Keys"));
    RecordedSession session;
    Press(Key::Enter);
    ASSERT_GE(session.clicks.size(), 2u);
    // Enter must be passed on as a click on the Answer button, since followers replay clicks and
    // not keys.
    EXPECT_TRUE((session.clicks.end() - 2)->path.ends_with("/Answer")) << "those who are led must answer, too";
    Settle();
    // The invisible word joiner behind "<" keeps the label from reading a tag; the visitor sees
    // the text as typed. The variable further down holds it without that sign.
    EXPECT_NE(Words().find("Hello <\u2060b>$(*score)'); quiz.end(); %score"), std::string::npos) << Words();
    Press(Key::Enter);
    Settle();
    EXPECT_EQ(Value("copy"), typed);
    EXPECT_EQ(Heard(), "started ");

    // The filter turns every target away, as a message in front would. Opening the question must
    // not pull the keys into its field then.
    pointers.filter = [](auto&) { return false; };
    Open("Age");
    EXPECT_FALSE(pointers.Selected() && pointers.Selected()->IsBelow(Part("QuestionDialog")))
        << "a message in front has the keys";
    pointers.filter = {};
    Script("quiz.cancelQuestion()");
    Settle();

    Open("Age");
    // Escape must close the question even though its field has the keys.
    Press(Key::Escape);
    EXPECT_FALSE(quiz.ActiveView());
    Settle();
    Open("Age");
    Use(Way::Touch);
    Use("Field");
    EXPECT_TRUE(IsThere("Keyboard/Keys"));
    // The number field drops the letter, so a 7 is handed in.
    Type("x7");
    Use("Answer");
    EXPECT_TRUE(ResultOf("Age").answercorrect);
}

// The calculator opens along with the question unless it would cover something: a picture beside
// the question or, in a window of 640 by 480, the question itself. Its result, 12, is taken over
// by the equals sign, and Enter then answers and puts the keys away.
TEST_F(QuestionDialog, OpensWithItsCalculatorWhereThatHidesNothing) {
    Ask("Sum", "Number", "'answer': 12, 'calculator': true");
    Ask("Picture", "Number", "'answer': 12, 'calculator': true", 40);
    hotspots.back().Set("x_url", "garden_0.png");
    Begin();
    auto opens = [this](const char* id) {
        Open(id);
        return IsThere("Keyboard/Keys/Calculator");
    };
    EXPECT_TRUE(opens("Sum"));
    Type("3*4=");
    Press(Key::Enter);
    Settle();
    EXPECT_TRUE(ResultOf("Sum").answercorrect && !IsThere("Keyboard/Keys"));
    Use("GoOn");
    EXPECT_FALSE(opens("Picture"));
    Use("Close");
    quiz.ResetScore();
    Display::Resize(640, 480);
    world.Run(0.1);
    EXPECT_FALSE(opens("Sum")) << "a small window";
}

// While an area question is open, titles are hidden and other hotspots take no clicks. Both must
// come back when it closes, which the mode of the door and the note show at the end.
TEST_F(QuestionDialog, AreasAreTheAnswersWhileAllElseIsOutOfSight) {
    Ask("Where", "Locate", "'answer': 'door&gate', 'hidepolytitles': true");
    AddHotspot("Note", {{"pan", "-30"}, {"description", "Read me"}});
    AddArea("door", -10), AddArea("wall", -20), AddArea("gate", -30);
    Begin();
    auto mode = [](const char* id) { return Hotspot(id).GetObject().GetBelow<PolygonHandler>()->GetMode(); };
    auto before = mode("door");
    world.input.MoveMouse(PixelOf(-20, 18));
    world.Run(0.1);
    EXPECT_EQ(ControllerHandler::activeTitle->Text(), "The wall");
    Open("Where");
    EXPECT_EQ(ControllerHandler::activeTitle->Text(), "") << "also where the pointer was before";
    ClickAt(PixelOf(-30, 0));
    EXPECT_FALSE(Hotspot("Note").IsOpen());
    // The wall is clicked twice, which selects it and takes it back, so two areas remain.
    for (int pan : {-10, -20, -30, -20}) {
        ClickAt(PixelOf(float(pan), 18));
        Settle();
    }
    EXPECT_NE(Words().find("Selected: 2"), std::string::npos);
    EXPECT_EQ(std::pair(mode("door"), mode("wall")),
              std::pair(PolygonHandler::Mode::Visible, PolygonHandler::Mode::Interactive));
    for (auto* part : {"Answer", "GoOn"}) Use(part);
    EXPECT_TRUE(ResultOf("Where").answercorrect);
    EXPECT_EQ(mode("door"), before);
    ClickAt(PixelOf(-30, 0));
    EXPECT_TRUE(Hotspot("Note").IsOpen());
}

// The dialog stays in its place in the room while the head turns, and is put in front again when
// the headset has been taken off and put on.
TEST_F(QuestionDialog, AnOpenOneComesBeforeWhoeverPutsTheHeadsetOn) {
    Ask("Sky", "MultipleChoice", colours + "'answer': 'b'");
    Begin();
    Use(Way::Laser);
    Open("Sky");
    auto isAhead = [this] {
        glm::vec3 way = Part("QuestionDialog").Position() - rig.head->Position();
        // The dot product of two unit vectors is the cosine of the angle between them, so 0.98
        // allows a little over 11 degrees.
        return glm::dot(Normalised(way), rig.head->Forward()) > 0.98f;
    };
    EXPECT_TRUE(isAhead());
    script->next.head->rotation = Euler(0, 150, 0);
    world.Run(0.1);
    EXPECT_FALSE(isAhead()) << "it stays in its place while its viewer looks around";
    for (bool worn : {false, true}) {
        script->next.worn = worn;
        world.Run(0.1);
    }
    EXPECT_TRUE(isAhead());
}

// A look of five seconds is long enough to trigger more than once, yet each area must be chosen a
// single time and not be taken back. The endings of two ids give those areas other behaviour under
// a pointer, which must make no difference here.
TEST_F(QuestionDialog, ALookChoosesAnAreaOnceWhateverItsClicksDoElse) {
    Ask("Where", "Locate", "'answer': 'door&gate_hover&sign_nohover'");
    AddArea("door", 10), AddArea("gate_hover", 20), AddArea("sign_nohover", 38);
    Begin();
    Use(Way::Gaze);
    Open("Where");
    EXPECT_GT(Part("QuestionDialog").Position().x, 0) << "at the left it would cover the sign";
    for (float pan : {10, 20, 38}) Look(pan, 18, 5);
    EXPECT_EQ(Join(quiz.locate.SelectedIds(), " "), "door gate_hover sign_nohover");
}

// With gaze, whatever appears under a resting look could be pressed by accident. A part counts
// only after the look has come to it, not when the dialog has opened there or a row has slid
// beneath it.
TEST_F(QuestionDialog, WhatComesUnderALookIsNoAnswer) {
    Ask("Flag", "MultipleChoice", colours + "'answer': 'r&b'");
    Ask("Sort", "Order", "'answers': {'1': 'One', '2': 'Two', '3': 'Three'}, 'answer': '3,2,1'", 40);
    Begin();
    Use(Way::Gaze);
    auto lookAt = [&](std::string_view part, double seconds) {
        const Object& row = Part(part);
        glm::vec3 place = row.ToWorld({row.Get<Rectangle>()->Local().Centre(), 0});
        // The direction is worked out in the space of the rig, because the scripted head is placed
        // relative to it and not to the world.
        script->next.head->rotation = LookRotation(rig.offset->ToLocal(place) - script->next.head->position);
        world.Run(seconds);
        return Join(Part("Answers").Get<AnswerWidgets>()->GetSelectedAnswer(), ",");
    };
    Open("Flag");
    lookAt("MC-Answer-g", 0.5);
    quiz.CloseQuestion();
    Settle();
    Open("Flag");
    EXPECT_EQ(lookAt("MC-Answer-g", 5), "") << "the question has opened there";
    // Looking away for a moment is enough: coming back counts as a new look and chooses the
    // answer.
    lookAt("Answer", 0.2);
    EXPECT_EQ(lookAt("MC-Answer-g", 5), "g");
    quiz.CloseQuestion();
    Settle();
    Open("Sort");
    // Row 1 moves down once and row 2 takes its place under the look. Without the rule the ten
    // seconds would press that one as well and turn the order back.
    EXPECT_EQ(lookAt("1", 10), "2,1,3") << "the next row has moved up";
}

// Each script leaves its own name in a variable, so Heard shows their order. By default "after"
// runs ahead of the script for the result; the older option turns this round. What follows
// showResult in a script waits until the reply is closed, which is why "closed" comes last.
TEST_F(QuestionDialog, ScriptsRunInTheirOrder) {
    auto notes = [](std::initializer_list<const char*> keys) {
        Texts scripts;
        for (auto* key : keys) scripts.push_back(fmt::format("'{0}': 'setVariable(heard, =, {0}_);'", key));
        return Join(scripts, ", ");
    };
    Ask("A", "Text",
        "'answer': 'a', 'actions': {" + notes({"before", "true", "after", "cancel"}) +
            ", 'false': 'showResult(Oh); setVariable(heard, =, closed);'}");
    Ask("B", "Text", "'actions': {'after': 'click(A);'}", 40);
    // The threshold of 2 keeps the quiz from ending when both questions are answered, so no
    // "ended" mixes with the notes.
    Settings("'completionthreshold': 2, 'quizname': 'EndQuiz('");
    Begin();
    Answer("A", {"a"});
    EXPECT_EQ(Heard(), "started before_ after_ true_ ");
    Customization::Get().appQuestionSettings.legacyQuizActionOrder = true;
    Answer("A", {"a"});
    EXPECT_EQ(Heard(), "before_ true_ after_ ");
    Answer("A", {"x"});
    EXPECT_EQ(Heard(), "before_ after_ closed ");

    Open("A");
    Answer("B", {"x"});
    // Opening B cancels A, and B's own script then opens A again, whose "before" runs a second
    // time.
    EXPECT_EQ(Heard(), "before_ cancel_ before_ ") << "one leads to the next";
    EXPECT_EQ(Value("lumo_quiz_active_question_id"), "A");
    GoTo("garden");
    // Leaving the place closes the open question without running its cancel script, so just the
    // value "False" is left.
    EXPECT_EQ(Heard() + Value("lumo_quiz_question_active"), "False") << "the tour ends its quiz itself";
}

// When the time runs out, what stands in the open question is handed in. With the usual ending
// that also ends the quiz and closes it to further answers until it is started again. With "warn"
// a variable is set and the question stays open.
TEST_F(QuestionDialog, TheTimeLimitTakesWhatStandsThere) {
    Ask("A", "Text", "'answer': 'a'");
    Ask("B", "Text", "'answer': 'b'", 40);
    Settings("'timelimit': 60, 'completionthreshold': 0.5");
    Begin();
    Open("A");
    Part("Answers").Get<AnswerWidgets>()->RestoreAnswer({"a"});
    // These 58 seconds and the short while spent opening leave one second. The two steps thus lie
    // on either side of the limit.
    world.Step(58);
    EXPECT_EQ(Heard() + Value("lumo_quiz_timeremaining"), "started 00:01");
    EXPECT_FALSE(world.Logged("The time is up"));
    world.Step(2);
    EXPECT_TRUE(world.Logged("The time is up")) << "the visitor is told why the question closes";
    Settle();
    Use("GoOn");
    EXPECT_EQ(Heard() + Value("lumo_quiz_passed") + Value("score"), "ended True2");
    // The message is already in the log once, so the second one is searched for behind this
    // position.
    size_t before = world.LogText().size();
    Open("B");
    EXPECT_FALSE(quiz.ActiveView());
    EXPECT_NE(world.LogText().find("The time is up", before), std::string::npos)
        << "a click that opens nothing says why";
    EXPECT_TRUE(world.Logged("choose \"Start again\"")) << "and what opens it again";
    EXPECT_EQ(Heard() + Sign("A") + Sign("B"), std::string(Look::Icon::tick) + Look::Icon::close);
    quiz.ResetScore();
    Open("B");
    EXPECT_EQ(Heard() + Value("lumo_quiz_timeremaining") + Sign("B"), "started 00:59");

    Begin();
    Open("B");
    world.Step(60);
    EXPECT_EQ(Heard(), "started ended ");
    EXPECT_TRUE(world.Logged("The time is up") && !quiz.ActiveView());

    Settings("'timelimit': 60, 'timelimitaction': 'warn'");
    Begin();
    Open("B");
    world.Step(60);
    EXPECT_EQ(Heard() + Value("lumo_quiz_timelimitexceeded"), "started True");
    EXPECT_TRUE(quiz.ActiveView());
    // A new start must set the variable back. It would otherwise stay True, and a listener would
    // notice no change when the time runs out again.
    quiz.StartQuiz();
    EXPECT_EQ(SkinVariables::GetText("lumo_quiz_timelimitexceeded"), "False")
        << "or nobody would hear of the next time";
}

// Reading on after the end must cost no time and leave nothing on the disk, while another answer
// takes the quiz up again and ends it once more. The clock then goes on from where it stopped.
TEST_F(QuestionDialog, AfterTheEndOnlyAnotherAnswerCounts) {
    Ask("A", "Text", "'answer': 'a'");
    Settings("'timelimit': 60, 'maxattempts': 3");
    Begin();
    Open("A");
    world.Step(20);
    Part("Answers").Get<AnswerWidgets>()->RestoreAnswer({"x"});
    Script("quiz.confirmAnswer(); quiz.closeResult();");
    EXPECT_EQ(Heard() + Sign("A"), "started ended ") << "there are tries left";
    double taken = quiz.run.session.Elapsed();

    world.Step(1000);
    Open("A");
    // Going to the background is a moment at which a running quiz could be saved. One that has
    // ended must not be.
    quiz.OnPause(true);
    world.Step(10);
    Use("Close");
    EXPECT_EQ(Heard(), "");
    EXPECT_EQ(quiz.run.session.Elapsed(), taken);
    EXPECT_FALSE(OnDisk()) << "or it would end once more at the next start";

    Open("A");
    world.Step(10);
    Answer("A", {"a"});
    EXPECT_EQ(Heard() + Sign("A"), std::string("started ended ") + Look::Icon::tick);
    // The thousand seconds between the two answers are left out; just the ten with the question
    // open, and what the answer itself takes, are added.
    EXPECT_NEAR(quiz.run.session.Elapsed(), taken + 10, 2) << "the time in between does not count";

    Open("A");
    world.Step(60);
    EXPECT_EQ(Heard(), "");
    EXPECT_TRUE(world.Logged("The time is up") && !quiz.ActiveView());
}

// The reply may depend on a script that is still waiting. The dialog has to stay while one can
// still come, and to close by itself when the script ends without any, as for a score that is not
// above 5.
TEST_F(QuestionDialog, AResultMayComeLaterOrNotAtAll) {
    Ask("Late", "Text", "'answer': 'a', 'actions': {'true': 'wait(5); showResult();'}");
    Ask("None", "Text", "'actions': {'false': 'wait(1); checkVariable(score, >, 5, `showResult(Well)`);'}", 40);
    Settings("'timelimit': 60");
    Begin();
    Open("None");
    Part("Answers").Get<AnswerWidgets>()->RestoreAnswer({"x"});
    Script("quiz.confirmAnswer()");
    EXPECT_TRUE(quiz.ActiveView());
    world.Run(1);
    EXPECT_FALSE(quiz.ActiveView()) << "nobody sees that it is open";

    Open("Late");
    Part("Answers").Get<AnswerWidgets>()->RestoreAnswer({"a"});
    // The time limit hands the answer in, so the quiz ends before the reply is there. The waiting
    // script must still be able to show it.
    world.Step(60);
    Settle();
    EXPECT_EQ(Heard(), "started ended ");
    EXPECT_TRUE(world.Logged("The time is up"));
    world.Run(5);
    EXPECT_TRUE(quiz.ActiveView() && quiz.ActiveView()->IsResultVisible());
}

// The script of A opens B on this device. Followers run that script themselves when they get the
// answer, so sending its click as well would open B twice. Two clicks go out, and the second
// carries the answer as data.
TEST_F(QuestionDialog, OtherDevicesHearOfTheAnswerAloneNotOfWhatItsScriptClicks) {
    Ask("A", "Text", "'answer': 'a', 'actions': {'true': 'click(B);'}");
    Ask("B", "Text", "'answer': 'b'", 40);
    Begin();
    Open("A");
    Part("Answers").Get<AnswerWidgets>()->RestoreAnswer({"a"});
    world.Step();
    session.clicks.clear();
    Use("Answer");
    EXPECT_EQ(Value("lumo_quiz_active_question_id"), "B");
    ASSERT_EQ(session.clicks.size(), 2u);
    EXPECT_NE(session.clicks[1].parameter.find(R"("answer":["a"])"), std::string::npos);
}

// The first question lacks a colon and can't be read. It is reported to the author and left out of
// the count, so the other question alone makes 100 percent and ends the quiz.
TEST_F(QuestionDialog, ABrokenQuestionKeepsNobodyFromFinishing) {
    Ask("Broken", "Text", "'answer' 'a'");
    Ask("Sound", "Text", "'answer': 'a'", 40);
    Begin();
    Open("Broken");
    EXPECT_TRUE(world.Logged("hall|Broken") && world.Logged("Invalid question, please check JSON validity"));
    EXPECT_EQ(mistakes.size(), 2u);
    Script("setVariable(score, =, 10)");
    Answer("Sound", {"a"});
    EXPECT_EQ(Heard() + Value("lumo_quiz_scorepercent"), "started ended 100");
    Script("setVariable(score, +, 10)");
    Answer("Sound", {"x"});
    // The last answer is wrong and earns nothing, so these ten points come from a script. Counting
    // the answers anew must not wipe them out.
    EXPECT_EQ(Value("score"), "10") << "what scripts have added outlasts each count";
}

// Beginning the quiz checks the names in texts and scripts before anybody answers. A misspelt
// element gets the nearest existing id as a suggestion. The reference to the variable lumo_gate
// draws no message.
TEST_F(QuestionDialog, ItsAuthorHearsWhatItNamesThatStandsNowhere) {
    Ask("gate", "Text",
        "'answer': 'no', 'question': 'Is {[guest]} at the $(*lumo_gate)?', 'actions': {'true': 'hide(gaet);'}");
    Begin();
    EXPECT_EQ(mistakes, (Texts{"The question hall|gate names \"{[guest]}\", and there is no such variable",
                               "The question hall|gate has a mistake in its script \"true\": \"hide\" finds no element "
                               "\"gaet\": is \"gate\" meant?"}));
}

// The same hotspots are put into a second place, which makes two questions. Once the two places
// are declared a pair for the eyes, they are one again, and a single answer has to end the quiz
// with full points.
TEST_F(QuestionDialog, OneOnBothEyesOfAPairCountsOnce) {
    Ask("A", "Text", "'answer': 'a'");
    Begin();
    TourState::open.hotspotsDict["garden"] = TourState::open.hotspotsDict["hall"];
    quiz.ParseQuestions();
    ASSERT_EQ(quiz.questions.Count(), 2);
    TourState::open.eyeNodePairs = {{"hall", "garden"}};
    quiz.ParseQuestions();
    Answer("A", {"a"});
    EXPECT_EQ(Heard() + Value("lumo_quiz_scorepercent"), "started ended 100");
}

// The question opens before its picture has been read, so the size is waited for. A window that
// turns upright moves the picture below the question, and a missing file is reported to the author
// without keeping the question from opening.
TEST_F(QuestionDialog, APictureStandsBesideItsQuestionOrIsMissed) {
    Ask("Seen", "Text", "'answer': 'a'");
    hotspots.back().Set("x_url", "garden_0.png");
    Ask("Lost", "Text", "'answer': 'a'", 40);
    hotspots.back().Set("x_url", "lost.png");
    Begin();
    Open("Seen");
    // The reference becomes empty when the object is destroyed; the check further down uses this
    // to see that the first dialog is gone.
    Ref<Object> picture = Part("QuestionMedia").GetBelow<ImageView>()->GetObject();
    EXPECT_TRUE(world.StepUntil([&] { return picture->Get<Rectangle>()->Size() == glm::vec2(560); }));
    EXPECT_TRUE(mistakes.empty());
    Display::Resize(180, 320);
    world.Run(0.1);
    // Corners 0 and 2 lie opposite each other, so their distance is the picture's diagonal in the
    // window.
    auto corners = picture->Get<Rectangle>()->WorldCorners();
    EXPECT_GT(glm::distance(corners[0], corners[2]), 120) << "an upright window has room for it below";
    corners = Part("Answers").Get<Rectangle>()->WorldCorners();
    EXPECT_GT(corners[2].x - corners[0].x, 145) << "there the question is as wide as the window";
    Display::Resize(320, 180);
    Open("Lost");
    EXPECT_FALSE(picture);
    ASSERT_TRUE(world.StepUntil([this] { return !mistakes.empty(); }));
    EXPECT_TRUE(world.Logged("The picture could not be shown: File not found."));
}

// An answer is right in whichever language of the tour it is given: "kater" is typed into the
// German text and handed in with the English one. The typed word survives both changes, and the
// open reply is translated anew.
TEST_F(QuestionDialog, ItSpeaksTheToursLanguageAndUnderstandsEachOfThem) {
    Ask("A", "Text",
        "'question': 'You have #(*score). Who purrs?', 'answer': 'cat|tomcat', 'showscore': '%score% in all', "
        "'replies': {'true': 'Right, %points% points.', 'tomcat': 'A tomcat, even.'}");
    Ask("B", "Text", "'answer': 'b'", 40);
    inGerman = {{"You have #(*score). Who purrs?", {"Du hast #(*score). Wer schnurrt?"}},
                {"cat|tomcat", {"Katze|Kater"}},
                {"tomcat", {"Kater"}},
                {"Right, %points% points.", {"Richtig, %points% Punkte."}},
                {"A tomcat, even.", {"Sogar ein Kater."}},
                {"%score% in all", {"%score% insgesamt"}}};
    Customization::Get().appSettings.allowTourTranslation = true;
    auto speak = [this](const char* language) {
        ProjectTranslation::SetLanguage(language);
        Settle();
        return Words();
    };
    Begin();
    Open("A");
    Type("kater");
    EXPECT_EQ(speak("de"), "?|Question 1 of 2, 2 points|Du hast 0. Wer schnurrt?|kater|Answer");
    EXPECT_EQ(speak("en"), "?|Question 1 of 2, 2 points|You have 0. Who purrs?|kater|Answer");
    Use("Answer");
    // The word matches the second alternative, so the reply for "tomcat" is added to the general
    // one, with the score as the last line.
    EXPECT_EQ(Words(), "2 points, 2 in all|Right|Right, 2 points.\nA tomcat, even.\n\n2 in all|Go on");
    EXPECT_EQ(speak("de"), "2 points, 2 in all|Right|Richtig, 2 Punkte.\nSogar ein Kater.\n\n2 insgesamt|Go on");
    Use("GoOn");
    Begin();
    EXPECT_TRUE(ResultOf("A").answercorrect) << "it is judged before its language is back";

    quiz.quizSettings.lessonmode = "review";
    Open("A");
    EXPECT_NE(Words().find("Right answer: Katze"), std::string::npos) << Words();
}

// The order matters: the snapshot is written first, and the reply and the score follow when that
// is done. A visitor who has seen a result can therefore count on finding it after a crash.
TEST_F(QuestionDialog, AnAnswerIsOnTheDiskBeforeAnythingTellsOfIt) {
    Ask("A", "Text", "'answer': 'a'");
    Ask("B", "Text", "'answer': 'b'", 40);
    Begin();
    Open("A");
    Part("Answers").Get<AnswerWidgets>()->RestoreAnswer({"a"});
    quiz.ActiveView()->ConfirmAnswer();
    // Right after confirming, no frame has passed. The write is still to come, so neither the
    // reply nor the score may have changed.
    EXPECT_TRUE(!quiz.ActiveView()->IsResultVisible() && Value("score") == "0");
    ASSERT_TRUE(world.StepUntil([&] { return quiz.ActiveView()->IsResultVisible(); }));
    EXPECT_TRUE(OnDisk().value().results.Has("hall|A"));

    // On a full disk the quiz goes on, but can't be resumed later.
    Use("GoOn");
    // Waits for earlier writes, so that the full disk hits the answer to B and nothing before it.
    Workers::Drain();
    Open("B");
    FullDisk full(10);
    Part("Answers").Get<AnswerWidgets>()->RestoreAnswer({"b"});
    Script("quiz.confirmAnswer()");
    EXPECT_TRUE(quiz.ActiveView()->IsResultVisible() && world.Logged("Failed to save snapshot"));
    // The failed write must leave the file from before intact, with the one answer to A.
    EXPECT_EQ(OnDisk().value().results.Size(), 1u);
    quiz.run.session.Reset();
}

// After the end the snapshot is the one record of the answers until the report is written. It must
// still be there when the pending work is done, and may go just after the report has been saved.
TEST_F(QuestionDialog, AnswersStayOnTheDiskUntilTheirReportIsThere) {
    QuizReporter::Build();
    Customization::Get().appQuestionSettings.allowReports = true;
    Ask("A", "Text", "'answer': 'a'");
    Ask("B", "Text", "'answer': 'b'", 40);
    Settings("'report': {'filesave': true}");
    Begin();
    Answer("A", {"a"});
    const Path snapshot = QuizStateStore::GetSnapshotPath();
    quiz.EndQuiz();
    Workers::Drain();
    EXPECT_TRUE(exists(snapshot));
    EXPECT_TRUE(world.StepUntil([&] { return !exists(snapshot); }));
    EXPECT_TRUE(exists(world.folder / "config" / "Reports" / "Report.html"));
}

// The answer is saved while there is room, and the disk fills up before the report. The old
// snapshot stays, so the next start finds the answer, writes the report and then removes the file.
TEST_F(QuestionDialog, AnswersWhoseReportFitsNotOnTheDiskComeBack) {
    QuizReporter::Build();
    Customization::Get().appQuestionSettings.allowReports = true;
    Ask("A", "Text", "'answer': 'a'");
    Settings("'report': {'filesave': true}");
    Begin();
    {
        Open("A");
        Part("Answers").Get<AnswerWidgets>()->RestoreAnswer({"a"});
        Script("quiz.confirmAnswer()");
        FullDisk full(10);
        Use("GoOn");
        ASSERT_TRUE(world.StepUntil([] { return !QuizReporter::IsWriting(); }));
        // Gives the messages about the failed report a few frames to reach the log.
        world.Run(0.1);
    }
    EXPECT_TRUE(quiz.run.session.HasEnded());
    for (auto* line : {"Failed to save snapshot", "A report is not saved", "Report.html", "no room left"})
        EXPECT_TRUE(world.Logged(line)) << line;
    Begin();
    EXPECT_TRUE(ResultOf("A").answered);
    EXPECT_TRUE(world.StepUntil([&] { return !exists(QuizStateStore::GetSnapshotPath()); }));
    EXPECT_TRUE(exists(world.folder / "config" / "Reports" / "Report.html"));
}

// The program may stop between the parts of a report: table, page and the row for the spreadsheet.
// The next start finishes what is missing, without a second line in the table and without a new id
// for the row.
TEST_F(QuestionDialog, AQuizThatIsKilledAtItsEndIsReportedOnce) {
    QuizReporter::Build();
    Customization::Get().appQuestionSettings.allowReports = true;
    Ask("A", "Text", "'answer': 'a'");
    Settings("'report': {'filesave': true, 'savetocsv': true, 'savetogooglesheet': true, 'hmackey': 'k', "
             "'googlesheeturl': 'http://127.0.0.1:1/'}");
    Begin();
    Open("A");
    Part("Answers").Get<AnswerWidgets>()->RestoreAnswer({"a"});
    Script("quiz.confirmAnswer()");
    const Path snapshot = QuizStateStore::GetSnapshotPath(), reports = world.folder / "config" / "Reports";
    // Kept from the moment before the end, since the finished report deletes the file. Writing it
    // back below puts the disk into the state of an interrupted end.
    const std::string lastSaved = ReadFile(snapshot).value();
    Use("GoOn");
    ASSERT_TRUE(world.StepUntil([&] { return !exists(snapshot); }));
    const auto table = ReadFile(reports / "Report.csv");

    // As if the program had been killed before it wrote the page.
    std::filesystem::remove(reports / "Report.html");
    WriteFile(snapshot, lastSaved);
    Begin();
    ASSERT_TRUE(world.StepUntil([&] { return !exists(snapshot); }));
    EXPECT_EQ(Replace(Heard(), " ", ""), "startedendedresumedended");
    EXPECT_TRUE(table && ReadFile(reports / "Report.csv") == table);
    EXPECT_TRUE(exists(reports / "Report.html"));
    // Each attempt to report may leave a file of its own among the unsent rows. A set of their ids
    // tells whether they all stand for the same row.
    std::set<std::string> ids;
    for (const Path& row : FilesIn(reports / "Unsent", ".json"))
        ids.insert(Json::parse(Json::parse(*ReadFile(row))["body"]["data"].get<std::string>())["id"]);
    EXPECT_EQ(ids.size(), 1u) << "the spreadsheet enters it once";

    // Taking the quiz again creates a new report.
    quiz.StartQuiz();
    Answer("A", {"a"});
    ASSERT_TRUE(world.StepUntil([&] { return !exists(snapshot) && !QuizReporter::IsWriting(); }));
    // Starting anew makes a report of its own, so the table has to grow this time.
    EXPECT_GT(ReadFile(reports / "Report.csv")->size(), table->size());
    EXPECT_TRUE(world.StepUntil([&] { return world.Logged("sent later"); }));
}

// Progress belongs to the user: another name starts from nothing, and the first one returns to 2
// points for the answer plus 5 from the script. Score, skin variables, the saved answer, the
// language and the time taken all come back.
TEST_F(QuestionDialog, AQuizGoesOnWhereThisUserBrokeItOff) {
    Ask("A", "Text", "'answer': 'a', 'savetovariable': 'typed'");
    Ask("B", "Text", "'answer': 'b'", 40);
    const std::string skin = "<skin><variable><name>door</name><type>text</type><initvalue>shut</initvalue></variable>"
                             "<elements/></skin>";
    Begin(skin);
    Answer("A", {"a"});
    // The last of these variables is one that carries out a command when it is set. Its value is
    // saved like the others, but restoring it must not run the command again.
    Script(
        "setVariable(score, +, 5); setVariable(door, =, open); setVariable(vrscript, =, 'setVariable(heard, =, x)')");
    Script("setVariable(heard, =, '')");
    Customization::Get().appSettings.allowTourTranslation = true;
    ProjectTranslation::SetLanguage("de");
    Heard();
    world.Step(100);

    preferences.chosenUserName.SetForThisRun("Ann");
    EXPECT_EQ(Heard() + Value("score"), "0") << "somebody else begins anew";
    Begin(skin);
    // Three texts side by side: no points, the door as the skin sets it, and no chosen language.
    EXPECT_EQ(Heard() + Value("score") + Value("door") + ProjectTranslation::GetCurrentLanguage(), "0shut");
    preferences.chosenUserName.SetForThisRun("");
    EXPECT_EQ(Replace(Heard(), " ", "") + Value("score"), "resumed7");
    Begin(skin);
    EXPECT_EQ(Replace(Heard(), " ", ""), "resumed") << "no command is carried out again";
    EXPECT_EQ(Value("score") + Value("door") + Value("typed") + ProjectTranslation::GetCurrentLanguage(), "7openade");
    EXPECT_GT(quiz.run.session.Elapsed(), 100);

    // The program ends while the last result is shown. The quiz then ends after the next start.
    Open("B");
    Part("Answers").Get<AnswerWidgets>()->RestoreAnswer({"b"});
    Script("quiz.confirmAnswer()");
    // Saved while the last reply is on screen. Put back below, it stands for a program that ended
    // before the reply was closed.
    std::string lastSaved = ReadFile(QuizStateStore::GetSnapshotPath()).value();
    Use("GoOn");
    Workers::Drain();
    EXPECT_FALSE(OnDisk());
    WriteFile(QuizStateStore::GetSnapshotPath(), lastSaved);
    Heard();
    Begin(skin);
    // With both answers in the snapshot nothing is left to ask, so the quiz ends right after
    // resuming, with 7 + 2 = 9 points.
    EXPECT_EQ(Replace(Heard(), " ", "") + Value("score"), "resumedended9");
}

// Time is measured by a clock that only runs forward. Here the wall clock jumps far ahead and then
// far back, each time with ten seconds of play, and just those twenty seconds may be added; the
// limit of 600 must not be hit.
TEST_F(QuestionDialog, SettingTheDevicesClockTakesAndGivesNoTime) {
    Ask("A", "Text", "'answer': 'a'");
    Ask("B", "Text", "'answer': 'b'", 40);
    Settings("'timelimit': 600");
    Begin();
    Answer("A", {"a"});
    const double before = quiz.run.session.Elapsed();
    for (int days : {2000, -1}) {
        world.clock->SetWall(WallTime(std::chrono::seconds(1767225600) + std::chrono::days(days)));
        world.Run(10);
    }
    EXPECT_TRUE(quiz.run.session.IsRunning());
    EXPECT_NEAR(quiz.run.session.Elapsed(), before + 20, 0.5);
}

// An answer is kept by its question's wording and kind, and judged anew by the present key. A
// changed letter keeps it, a corrected key takes its points, and another question or another mode
// drops it.
TEST_F(QuestionDialog, AfterAnUpdateOfTheTourAnAnswerCountsOnlyForItsOwnQuestion) {
    auto ask = [this](const char* sky, const char* flag, int points) {
        hotspots.clear();
        Ask("A", "Text", fmt::format("'question': '{}', 'answer': 'a'", sky));
        Ask("B", "MultipleChoice",
            fmt::format("{}'question': '{}', 'answer': 'b', 'points': {}", colours, flag, points));
        Ask("C", "Text", "'answer': 'c'", 40);
    };
    ask("The sky?", "The flag?", 2);
    Begin();
    Answer("A", {"a"});
    Answer("B", {"b"});
    ask("The skye?", "The flag?", 1);
    Begin();
    EXPECT_TRUE(ResultOf("A").answered && ResultOf("B").answered) << "only a letter has changed";
    // A still earns 2 points, and B, which was worth 2, now gives 1.
    EXPECT_EQ(Value("score"), "3") << "no answer earns more than its question is worth now";

    hotspots.clear();
    Ask("A", "Text", "'question': 'The skye?', 'answer': 'b'");
    Ask("B", "MultipleChoice", colours + "'question': 'The flag?', 'answer': 'r'");
    Ask("C", "Text", "'answer': 'c'", 40);
    Begin();
    EXPECT_TRUE(ResultOf("A").answered && ResultOf("B").answered);
    EXPECT_EQ(Value("score"), "0") << "the keys have been corrected";

    hotspots.clear();
    Ask("A", "Text", "'question': 'And the sea?', 'answer': 'c'");
    Ask("B", "Order", colours + "'question': 'The flag?', 'answer': 'r,g,b'");
    Ask("C", "Text", "'answer': 'c'", 40);
    Begin();
    EXPECT_FALSE(ResultOf("A").answered || ResultOf("B").answered);
}

// A snapshot whose file name doesn't match is looked up by the address inside it. It counts when
// that address is an earlier, shorter text of the same tour, and not when it belongs to a
// different one.
TEST_F(QuestionDialog, AnswersAreFoundUnderAnOlderTextOfTheToursAddress) {
    Ask("A", "Text", "'answer': 'a'");
    Ask("B", "Text", "'answer': 'b'", 40);
    Begin();
    Answer("A", {"a"});
    Workers::Drain();
    const Path file = QuizStateStore::GetSnapshotPath();
    std::string saved = ReadFile(file).value(), address = TourState::tour.Text();
    ASSERT_NE(saved.find(address), saved.npos);
    for (std::string older : {TourState::tour.Folder().Text(), std::string("http://example.org/other/")}) {
        // Writes a fresh file, which is then removed together with what is in memory. The answer
        // can thus come back from the renamed copy alone.
        Begin();
        Workers::Drain();
        std::filesystem::remove(file);
        quiz.questions[0].result = {};
        quiz.run.session.Reset();
        WriteFile(file.parent_path() / "0123456789abcdef.json", Replace(saved, address, older));
        Begin();
        EXPECT_EQ(ResultOf("A").answered, address.starts_with(older));
    }
}

// Running out of time hands in what stands there, with two exceptions: a tick changed after an
// answer was given, and a list in which nobody has moved a row.
TEST_F(QuestionDialog, WhatIsTickedAfterAnAnswerTakesNoPointsWhenTheTimeIsUp) {
    Ask("A", "MultipleChoice", colours + "'answer': 'r'");
    Ask("B", "Order", colours + "'answer': 'r,g,b'", 40);
    Settings("'timelimit': 60");
    Begin();
    Answer("A", {"r"});
    Open("A");
    quiz.ActiveView()->Choose({"b"});
    world.Step(60);
    Settle();
    EXPECT_EQ(Heard() + Value("score"), "started ended 2");
    EXPECT_EQ(ResultOf("A").attempts.size(), 1u);

    quiz.ResetScore();
    Open("B");
    // The rows stand in the right order from the beginning, so taking them as an answer would give
    // points for nothing.
    world.Step(60);
    Settle();
    EXPECT_FALSE(ResultOf("B").answered) << "nobody has moved a row";
    EXPECT_TRUE(world.Logged("The time is up"));
}

// The script adds its 3 points before it shows the reply, so the reply already tells 2 + 3 = 5,
// and the same sum must stand in the skin and decide about passing. The percentage stops at 100,
// although 5 of 2 points are reached.
TEST_F(QuestionDialog, PointsFromScriptsCountEverywhere) {
    Ask("A", "Text", "'answer': 'a', 'actions': {'true': 'setVariable(score, +, 3); showResult();'}");
    Settings("'scoretopass': 5");
    Begin();
    Open("A");
    quiz.ActiveView()->Choose({"a"});
    Script("quiz.confirmAnswer()");
    EXPECT_NE(Words().find("2 points, 5 in all"), std::string::npos) << Words();
    Use("GoOn");
    EXPECT_EQ(TextAt("Quiz/Score"), "SCORE: 5");
    for (auto [name, value] : {std::pair("score", "5"),
                               {"lumo_quiz_score", "5"},
                               {"lumo_quiz_scoremax", "2"},
                               {"lumo_quiz_scorepercent", "100"},
                               {"lumo_quiz_passed", "True"}})
        EXPECT_EQ(Value(name), value) << name;
}

// The callback given to GiveUp does nothing, so the quiz is left but not begun anew, and the
// snapshot has to stay. Restarting the tour does begin anew: nothing is resumed, and the file is
// gone.
TEST_F(QuestionDialog, WhoStartsAgainHasNoOldAnswers) {
    Ask("A", "Text", "'answer': 'a'");
    Ask("B", "Text", "'answer': 'b'", 40);
    Begin();
    Answer("A", {"a"});
    quiz.GiveUp([] {});
    EXPECT_TRUE(OnDisk()) << "it was not allowed to begin anew";

    auto& files = Object::Create("Files").Add<TourFileLoader>();
    ErrorManager::Build(Object::Create("Messages"));
    NodeState::Reset(); // where a place is shown, the tour is read first
    Object& session = Object::Create("Session");
    session.Add<NextTour>();
    session.Add<FirstTour>();
    session.Add<TourManager>().RestartTour();
    files.ResetLoader();
    Begin();
    EXPECT_EQ(Heard(), "started left ");
    EXPECT_FALSE(ResultOf("A").answered || OnDisk());
}

// The first text has a version that can't be used, the second breaks off in the middle. Both must
// clear the way for a new quiz, and damaged content is set aside under another name instead of
// being lost.
TEST_F(QuestionDialog, ASnapshotThatIsOfNoUseIsOutOfTheWay) {
    Ask("A", "Text", "'answer': 'a'");
    for (auto* text : {R"({"version": 2, "results": {"hall|A": {"answered": true}}})", R"({"results": {"hall|A)"}) {
        WriteFile(QuizStateStore::GetSnapshotPath(), text);
        Begin();
        Workers::Drain();
        EXPECT_FALSE(ResultOf("A").answered || exists(QuizStateStore::GetSnapshotPath()));
    }
    EXPECT_TRUE(world.Logged("is damaged") && exists(QuizStateStore::GetSnapshotPath() += ".damaged"));
}

// While the restriction is on, the ray can't press a mark but still works the dialog of a question
// that was opened otherwise. It is switched on twice and off once to show that the calls are not
// counted.
TEST_F(QuestionDialog, RaysCanBeKeptToQuestions) {
    Ask("Sky", "MultipleChoice", colours + "'answer': 'b'");
    Use(Way::Laser);
    Begin();
    auto& test = Object::Create("Test").Add<QuizTest>();
    test.rayInteractors = {ControllerHandler::The().rightController};
    world.Step();
    auto pressMark = [&] { Work(Hotspot("Sky").GetObject().GetBelow<HotspotMark>()->Disc().GetObject()); };
    test.QuestionOn(), test.QuestionOn();
    pressMark();
    EXPECT_FALSE(quiz.ActiveView());
    Open("Sky");
    Use("Close");
    EXPECT_FALSE(quiz.ActiveView());
    test.QuestionOff();
    pressMark();
    EXPECT_TRUE(quiz.ActiveView());
}

} // namespace
} // namespace lumora
