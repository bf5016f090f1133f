/*
 * Plays whole quizzes through a skin and checks what the skin is told and how the answers are
 * judged. A test declares its questions and settings first, then calls Begin, and from then on
 * works the elements of a hotspot by their ids through Press and Work, or sends scripts. Both
 * helpers let the world settle, so what came of a step can be read at once: Told reads the
 * hotspot's variables, Rows the labels of its elements, and ResultOf the judgement. Some tests
 * replay recorded clicks to show that a led device ends in the same state.
 */
#include "learning/quiz/QuizWorld.h"

#include "foundation/ports/InteractionRule.h"
#include "hotspots/areas/PolygonHandler.h"
#include "learning/quiz/skin/SkinQuizBridge.h"
#include "skin/elements/SkinCanvasHolder.h"
#include "skin/logic/HotspotVariables.h"
#include "skin/types/SkinElementCloner.h"
#include "support/TestPaths.h"

namespace lumora {
namespace {

// Ends in a comma and a space, so that a test can append the rest of the question, such as its
// answer.
const std::string fruit = "'answers': {'a': 'Apple', 'b': 'Bean', 'c': 'Cherry'}, ";

/// Uses the skin that tools/sample-tour/quiz.py writes.
struct SkinQuiz : QuizWorld {
    // If the skin cannot be read, value() throws here, before a test works with elements that were
    // not built.
    void Begin() { QuizWorld::Begin(ReadFile(Path(TestPaths::data) / "quiz-skin.xml").value()); }

    /// All elements with this id in a hotspot, in the order of their objects.
    static std::vector<Object*> Parts(const std::string& hotspot, std::string_view id) {
        // Clones share the id of their element, so a list of answers gives one entry for each row.
        // An id that no element has gives an empty vector.
        std::vector<Object*> parts;
        for (SkinElement* element :
             SkinGlobals::PanoElementsDict.at(hotspot)->GetObject().GetAllBelow<SkinElement>(true))
            if (element->skin_id == id) parts.push_back(&element->GetObject());
        return parts;
    }
    // The index counts the rows as they lie now, so after a reorder the same number means another
    // answer. A place that does not exist throws from at.
    void Press(const std::string& hotspot, std::string_view id, size_t which = 0) {
        Work(*Parts(hotspot, id).at(which)->GetBelow<Plate>(true)->GetObject().Get<Rectangle>());
    }
    void Work(const Rectangle& part) {
        InterfaceWorld::Work(part.GetObject());
        Settle();
    }
    // Takes the names without their lumo_q_ prefix. Each variable must exist, since the result of
    // Find is dereferenced unchecked; an empty value still leaves its separating space.
    static std::string Told(const std::string& hotspot, std::initializer_list<const char*> names) {
        Texts values;
        for (auto* name : names)
            values.push_back(
                HotspotVariables::Find(*SkinGlobals::PanoElementsDict.at(hotspot), fmt::format("lumo_q_{}", name))
                    ->textValue);
        return Join(values, " ");
    }
    // Reads the labels in the present order of the objects, which is how a reorder becomes visible
    // to a test.
    static std::string Rows(const std::string& hotspot, std::string_view id = "answer") {
        Texts rows;
        for (Object* row : Parts(hotspot, id)) rows.push_back(row->GetBelow<Label>(true)->Text());
        return Join(rows, " ");
    }
};

using SkinQuizInWays = InEveryWay<SkinQuiz>;

TEST_P(SkinQuizInWays, AnswersAreChosenThroughTheSkin) {
    // Both a and c belong to the answer: Cherry alone is judged incomplete in the first attempt,
    // and Apple is added in the second.
    Ask("Red", "MultipleChoice", fruit + "'answer': 'a&c'");
    Settings("'maxattempts': 2");
    Begin();
    EXPECT_EQ(Told("Red", {"question", "type", "active"}), "Red? multiplechoice False");
    Press("Red", "question_mark");
    EXPECT_EQ(Rows("Red"), "Apple Bean Cherry");
    // Bean is chosen, then Cherry, then Bean again, which takes it back. Only c is left, and the
    // list has a comma at both of its ends.
    for (size_t row : {1, 2, 1}) Press("Red", "answer", row);
    EXPECT_EQ(Told("Red", {"answers_selected", "answers_b_selected", "hasanswer"}), ",c, False True");
    Press("Red", "question_confirm");
    EXPECT_EQ(Told("Red", {"result_text", "result_incomplete", "attemptsremaining"}), "No True 1");
    Press("Red", "question_resultclose");

    // Only Apple is pressed in the second attempt, so the 2 points show that Cherry was still
    // chosen. The last press on the mark opens nothing, as both attempts are used up and active
    // stays False.
    for (auto* part : {"question_mark", "answer", "question_confirm", "question_resultclose", "question_mark"})
        Press("Red", part);
    EXPECT_EQ(Told("Red", {"result_points", "maxattempts_reached", "active"}), "2 True False");
    Script("quiz.reset()");
    EXPECT_EQ(Told("Red", {"answered", "result_points", "maxattempts_reached"}), "False 0 False");
    EXPECT_EQ(mistakes, Texts());
}
// Each way becomes a test of its own, so the same presses must lead to the same values in all
// four.
INSTANTIATE_TEST_SUITE_P(, SkinQuizInWays, testing::Values(Way::Mouse, Way::Touch, Way::Gaze, Way::Laser));

TEST_F(SkinQuiz, ClonesAreDraggedIntoTheirOrder) {
    Ask("Sort", "Order", fruit + "'answer': 'b,a,c'");
    Ask("Other", "Text", "'answer': 'a'", 40);
    Begin();
    Press("Sort", "question_mark");
    auto order = [](const Object* part) { return Canvas::Of(*part)->order; };
    world.input.MoveMouse({1, 1});
    Settle();
    // The rows of the open question must have a higher canvas order than the mark of another
    // hotspot.
    EXPECT_GT(order(Parts("Sort", "answer")[0]), order(Parts("Other", "question_mark")[0])) << "no mark lies over it";
    glm::vec2 top = *pointers.MiddleOf(Parts("Sort", "answer")[0]->GetBelow<Plate>()->GetObject());
    glm::vec2 next = *pointers.MiddleOf(Parts("Sort", "answer")[1]->GetBelow<Plate>()->GetObject());
    world.input.MoveMouse(top);
    world.Step();
    world.input.Press();
    // glm::mix goes on beyond 1, so the last position lies 30 percent past the middle of the next
    // row: with rows 100 pixels apart, at 130. The step after each move lets the world see the
    // drag pass through these positions instead of one jump.
    for (float down : {0.0f, 0.5f, 1.0f, 1.3f}) {
        world.input.MoveMouse(glm::mix(top, next, down));
        world.Step();
    }
    // The button is still down, yet the dragged row is already the second of the objects, so index
    // 1 is the one in the hand.
    EXPECT_GT(order(Parts("Sort", "answer")[1]), order(Parts("Sort", "answer")[2])) << "the one in the hand is seen";
    world.input.Release();
    Settle();
    // The last press opens the answered question again, and the rows must then lie in the order
    // that was given as the answer.
    for (auto* part : {"question_confirm", "question_resultclose", "question_mark"}) Press("Sort", part);
    EXPECT_TRUE(ResultOf("Sort").answercorrect);
    EXPECT_EQ(Rows("Sort"), "Bean Apple Cherry");
}

TEST_F(SkinQuiz, RowsThatHaveMovedAreMovedOnByWhoeverGetsThemLater) {
    Ask("Sort", "Order", fruit + "'answer': 'b,a,c'");
    Begin();
    Press("Sort", "question_mark");
    // Moves a row without any pointer, gives the world time to notice, and returns the last
    // recorded click, which is what other devices would get.
    auto move = [&](size_t from, int to) {
        Parts("Sort", "answer").at(from)->GetAbove<SkinElementClone>()->GetObject().SetSiblingIndex(to);
        world.Run(0.1);
        return session.clicks.back();
    };
    // Apple goes to the second place, which gives Bean Apple Cherry. The state taken here is older
    // than the second move, like that of a device which joins in between.
    move(0, 1);
    const std::string moved = SkinQuizBridge::Active()->GetState();
    auto next = move(2, 0);
    ASSERT_EQ(next.method, "OrderChildrenByName");
    EXPECT_EQ(Rows("Sort"), "Cherry Bean Apple");

    Script("quiz.cancelQuestion()");
    // Puts the question back to the order between the two moves, so that following the second one
    // must lead to Cherry Bean Apple again.
    SkinGlobals::PanoElementsDict.at("Sort")->Get<SkinQuizBridge>()->SetState(moved);
    EXPECT_EQ(Rows("Sort"), "Bean Apple Cherry");
    FollowGuide(next);
    EXPECT_EQ(Rows("Sort"), "Cherry Bean Apple");
    for (auto* part : {"question_confirm", "question_resultclose", "question_mark"}) Press("Sort", part);
    // Following the same click twice changes nothing, because it orders the rows by name. A record
    // of places, third to first, would now give Apple Cherry Bean.
    FollowGuide(next);
    EXPECT_EQ(Rows("Sort"), "Cherry Bean Apple") << "whoever has answered calls them as all others do";
}

TEST_F(SkinQuiz, FieldsBringTheKeyboardAndTheLastAnswer) {
    // The text with its dollar sign and brackets must come back exactly as typed, both when it is
    // judged and when the question is opened again.
    Ask("Word", "Text", "'answer': '$(ut)'", 25);
    Ask("Sum", "Number", "'answer': 12, 'calculator': true", -25);
    Begin();
    InterfaceWorld::Use(Way::Touch); // who has a mouse has a keyboard, too
    for (auto* part : {"question_mark", "question_textinput"}) Press("Word", part);
    EXPECT_TRUE(IsThere("Keyboard/Keys/Letters"));
    Type("$(ut)");
    // The base must be named, since the Press of SkinQuiz hides the one that takes a key.
    InterfaceWorld::Press(Key::Enter);
    for (auto* part : {"question_confirm", "question_resultclose", "question_mark"}) Press("Word", part);
    EXPECT_EQ(Told("Word", {"result_correct", "input", "hasanswer"}), "True $(ut) True");

    // Opening a second question closes the first, so no more than one of them is active.
    Press("Sum", "question_mark");
    EXPECT_EQ(Told("Word", {"active"}), "False");
    Press("Sum", "question_numberinput");
    EXPECT_TRUE(IsThere("Keyboard/Keys/Calculator") && !IsThere("Keyboard/Keys/Letters"));
    // The term is confirmed without an equals sign, so confirming has to work it out: 6x2 is 12,
    // the expected answer.
    Type("6x2");
    Script("quiz.confirmAnswer()");
    EXPECT_TRUE(ResultOf("Sum").answercorrect);
    EXPECT_FALSE(IsThere("Keyboard/Keys"));
}

TEST_F(SkinQuiz, ACalculatorThatTheSkinOpensLosesNothingThatIsTyped) {
    Ask("Word", "Text", "'answer': '327'", -25);
    Ask("Sum", "Number", "'answer': 327", 25);
    Begin();
    // In a text question the calculator turns 109*3= into 327, but it must leave 10:30 as it is
    // and not take the colon for a division.
    for (auto [typed, inText] : {std::pair("109*3=", "327"), {"10:30", "10:30"}}) {
        Press("Word", "question_mark");
        Script("quiz.showKeyboard(calculator)");
        Type(typed);
        EXPECT_EQ(Told("Word", {"input"}), inText);
        Script("quiz.cancelQuestion()");
    }
    Press("Word", "question_mark");
    Script("quiz.showKeyboard(calculator)");
    Type("327");
    Work(*At("Keyboard/Keys/Calculator/OK").Get<Rectangle>());
    EXPECT_EQ(Told("Word", {"input"}), "327");

    Press("Sum", "question_mark");
    Script("quiz.showKeyboard(calculator)");
    // The term is still open when the field is pressed. It must count as 327 all the same, or the
    // answer would be judged wrong.
    Type("109*3");
    Press("Sum", "question_numberinput");
    Script("quiz.confirmAnswer()");
    EXPECT_TRUE(ResultOf("Sum").answercorrect) << "letters come in place of the calculator";
}

TEST_F(SkinQuiz, WhatIsTypedIsTheAnswerOfLedDevicesToo) {
    Ask("Word", "Text", "'answer': 'gate'", 25);
    Begin();
    for (auto* part : {"question_mark", "question_textinput"}) Press("Word", part);
    Type("gat");
    // A copy, so the recorded click keeps its own text. With the added letter it says gate, and
    // the device that repeats it must answer with that instead of its own gat.
    auto typed = session.clicks.back();
    typed.parameter += "e";
    EXPECT_TRUE(RecordedSession::Repeat(typed));
    Script("quiz.confirmAnswer()");
    EXPECT_TRUE(ResultOf("Word").answercorrect);
}

TEST_F(SkinQuiz, ChosenAreasAreListedAndNothingStaysOpenBehindANode) {
    Ask("Where", "Locate", "'answer': 'gate'", 15);
    Ask("Other", "Text", "'answer': 'a'", -20);
    AddArea("door", -10), AddArea("gate", -30);
    Begin();
    Press("Where", "question_mark");
    ClickAt(PixelOf(-20, 0));
    // The answer is a single area, so the click on the gate replaces the door, and one row is
    // left.
    for (float pan : {-10, -30}) ClickAt(PixelOf(pan, 18));
    Settle();
    EXPECT_EQ(Rows("Where") + Told("Where", {"answers_locatecount"}), "The gate1");
    Script("setVariable(lumo_polygon_mode_nonvr, =, -1)");
    // The last click chose the gate and the one before it the door, so repeating the latter must
    // bring the door back.
    EXPECT_TRUE(RecordedSession::Repeat(*(session.clicks.end() - 2)));
    Settle();
    EXPECT_EQ(Rows("Where"), "The door") << "so does a device that is led";
    // Pressing a listed row takes its area out of the answer again.
    Press("Where", "answer");
    EXPECT_EQ(Told("Where", {"answers_locatecount", "hasanswer"}), "0 False");
    ClickAt(PixelOf(-30, 18));
    Press("Where", "question_confirm");
    EXPECT_TRUE(ResultOf("Where").answercorrect);

    GoTo("garden");
    // The two values are joined without a space, so False by itself means that the id is empty,
    // too.
    EXPECT_EQ(Value("lumo_quiz_question_active") + Value("lumo_quiz_active_question_id"), "False");
    GoTo("hall");
    EXPECT_EQ(Told("Where", {"active", "result_visible", "answered"}), "False False True");
    Press("Other", "question_mark");
    EXPECT_EQ(Value("lumo_quiz_active_question_id"), "Other");
}

TEST_F(SkinQuiz, ALookChoosesAnAreaOnce) {
    Ask("Where", "Locate", "'answer': 'door&gate'", 15);
    AddArea("door", -10), AddArea("gate", -30);
    Begin();
    InterfaceWorld::Use(Way::Gaze);
    Press("Where", "question_mark");
    // Two areas belong to this answer, so the second is added to the first instead of replacing
    // it, and neither may be listed twice or dropped while the look rests on it.
    for (float pan : {-10, -30}) Look(pan, 18, 7);
    EXPECT_EQ(Rows("Where"), "The door The gate");
}

TEST_F(SkinQuiz, AreasAnswerAlsoWhereTheSkinShowsNone) {
    Ask("Where", "Locate", "'answer': 'gate'", 15);
    AddArea("gate", -30);
    Begin();
    Script("setVariable(lumo_show_polygons, =, false)");
    Press("Where", "question_mark");
    ClickAt(PixelOf(-30, 18));
    for (auto* part : {"question_confirm", "question_resultclose"}) Press("Where", part);
    EXPECT_TRUE(ResultOf("Where").answercorrect);
    // The area has taken the click although its handler is off. This also shows that All, called
    // with true, returns handlers that are not enabled.
    EXPECT_FALSE(World::Get().All<PolygonHandler>(true).at(0)->ActiveAndEnabled());
}

TEST_F(SkinQuiz, ExtraButtonsSayWhatTheyDoNext) {
    // The text closes the question and opens the block of buttons itself. It leaves two braces
    // open, which must be closed by what Ask puts behind it.
    Ask("Look", "Text",
        "'answer': 'a'}} {'buttons': {'b': {'startname': 'Show', 'stopname': 'Hide', 'type': "
        "'showimage', 'id': 'Hint'}");
    AddHotspot("Hint", {{"pan", "40"}});
    Begin();
    Press("Look", "question_mark");
    // The label names the next action: the image is there from the start, so the button offers to
    // hide it, and after the press to show it.
    EXPECT_EQ(Rows("Look", "extra"), "Hide");
    Press("Look", "extra");
    EXPECT_TRUE(VRScript::GetElement("Hint")->Hidden());
    EXPECT_EQ(Rows("Look", "extra"), "Show");
}

TEST_F(SkinQuiz, InReviewItTellsTheAnswerAndScoresNone) {
    Ask("Red", "MultipleChoice", fruit + "'answer': 'a'");
    Settings("'lessonmode': 'review'");
    Begin();
    for (auto* part : {"question_mark", "answer", "question_confirm"}) Press("Red", part);
    // The answer is confirmed and the right one is told, but the question does not count as
    // answered.
    EXPECT_EQ(Told("Red", {"review_mode", "correct_answer", "answered"}), "True a False");
}

TEST_F(SkinQuiz, ItsTextsAreInTheToursLanguageAlsoWithValuesInThem) {
    Ask("Red", "MultipleChoice",
        "'question': '#(*score) so far. Which is red?', 'answers': {'a': 'Apple', 'b': 'Bean'}, 'answer': 'a', "
        "'replies': {'true': '%points% points'}");
    // The keys hold the placeholders as they are written, so a text has to be translated before
    // values such as the score are put into it.
    inGerman = {{"#(*score) so far. Which is red?", {"Bisher #(*score). Was ist rot?"}},
                {"Apple", {"Apfel"}},
                {"Bean", {"Bohne"}},
                {"%points% points", {"%points% Punkte"}}};
    Customization::Get().appSettings.allowTourTranslation = true;
    Begin();
    for (auto* part : {"question_mark", "answer"}) Press("Red", part);
    ProjectTranslation::SetLanguage("de");
    Settle();
    EXPECT_EQ(Told("Red", {"question"}) + " " + Rows("Red"), "Bisher 0. Was ist rot? Apfel Bohne");
    // The choice was made in English and outlives the change of language, as it is kept by id and
    // not by label.
    EXPECT_EQ(Told("Red", {"answers_selected", "answers_a_selected"}), ",a, True");
    Press("Red", "question_confirm");
    EXPECT_EQ(Told("Red", {"result_text"}), "2 Punkte");
    // Nothing settles between this change and the next line, so the variable must follow the
    // language at once.
    ProjectTranslation::SetLanguage("en");
    EXPECT_EQ(Told("Red", {"result_text"}), "2 points");
}

TEST_F(SkinQuiz, UnderAGuidesLockOnlyTheOpenQuestionAnswers) {
    Ask("Red", "MultipleChoice", fruit + "'answer': 'a'");
    Ask("Other", "Text", "'answer': 'a'", 40);
    Begin();
    Press("Red", "question_mark");
    // The question is opened before the lock is plugged in. With this setting its own parts go on
    // working, while the mark of the other question is barred.
    Customization::Get().appQuestionSettings.allowQuestionsWhenControlled = true;
    struct Locked : GuidedSession {
        SessionStatus Status() const override { return {.available = true, .joined = true, .locked = true}; }
    } locked;
    locked.PlugIn();
    EXPECT_FALSE(IsInteractionAllowed(*Parts("Other", "question_mark").at(0)));
    for (auto* part : {"answer", "question_confirm", "question_resultclose"}) Press("Red", part);
    // The lock must still hold at the end: the question is let through, not the controllers set
    // free.
    EXPECT_TRUE(ResultOf("Red").answercorrect && ControllerHandler::The().ControllersLocked());
}

} // namespace
} // namespace lumora
