/*
 * Builds the dialog's two panels, one that asks and one that shows the judgement, from the same
 * pieces: a tinted column that starts hidden, a head with a badge, scrolling texts, and a row with
 * the main button. The question panel is made in steps: Create adds the head and the introduction,
 * the caller adds more texts and the answers, and AddButtons ends it. Words and points come from
 * the question, its number and the total score from the quiz manager.
 */
#include "learning/quiz/dialog/QuestionPanels.h"

#include "foundation/edition/Customization.h"
#include "foundation/language/LanguageTools.h"
#include "foundation/values/ColourText.h"
#include "learning/quiz/QuizManager.h"
#include "learning/quiz/dialog/AnswerWidgets.h"
#include "ui/widgets/FlowLayout.h"
#include "ui/widgets/ScrollingText.h"

namespace lumora {

namespace {

// Only 1 takes the singular text. 0 takes the other one, with "0" filled in.
std::string PointsInWords(int points) {
    return LanguageTools::GetTranslation(points == 1 ? "Quiz/OnePoint" : "Quiz/Points", {}, {std::to_string(points)});
}

Rectangle& AddQuestionGround(std::string name, Rectangle& parent, float width) {
    Rectangle& panel = Look::AddPanelColumn(std::move(name), parent, width, 16);
    panel.Get<Plate>()->SetTint(Customization::Get().colorSettings.questionBackground);
    panel.GetObject().SetActive(false);
    return panel;
}

void AddScrollingWords(const char* name, Rectangle& parent, const TextStyle& style, int mostLines,
                       const std::string& words, const Colour& colour) {
    ScrollingText& shown = ScrollingText::Create(name, parent, style, mostLines);
    shown.GetLabel().SetTint(colour);
    shown.SetText(words);
}

/// Adds a badge, a small line, and a heading below that. Without an icon, the badge shows a question mark.
Rectangle& AddQuestionHead(Rectangle& panel, const char* icon, const Colour& colour, const std::string& above,
                           const std::string& heading) {
    LineLayout& row = Look::AddRow("Top", panel);
    Rectangle& top = *row.Get<Rectangle>();
    Look::BadgeParts badge = Look::AddBadge("Badge", top, icon ? icon : "?", colour);
    if (!icon) {
        // The question mark is a letter among icons, so the label gets a bold text style and is
        // centred both ways.
        badge.icon->SetStyle({.size = 24, .weight = FontWeight::Bold, .lineHeight = 24});
        badge.icon->SetAlignment(AlignX::Centre, AlignY::Middle);
    }

    LineLayout& column = Look::AddColumn("Words", top, 0);
    column.fillAcross = true;
    Rectangle& words = *column.Get<Rectangle>();
    Look::TakeRest(words);
    if (!above.empty()) Look::AddText("Small", words, {}, Look::OneLine(Look::small), Look::mist).SetText(above);
    AddScrollingWords("Heading", words, Look::heading, 5, heading, Customization::Get().colorSettings.dialogTitle);
    // The row is handed back so that the question panel can still put its close button behind the
    // words. The result panel has no such button and ignores it.
    return top;
}

void AddQuestionText(Rectangle& panel, const std::string& text, int mostLines) {
    if (!text.empty())
        AddScrollingWords("Text", panel, Look::text, mostLines, text, Customization::Get().colorSettings.dialogText);
}

/// People answer in the order of their own way, which need not be that of the tour's file. A question keeps the number
/// with which it was answered first.
auto NumberOnTheWay(const QuestionRuntime& question, const QuestionStore& all) {
    // A question without attempts gets the latest time there is, which puts it behind all that
    // were answered.
    auto firstAnswer = [](const QuestionRuntime& asked) {
        return asked.result.attempts.empty() ? WallTime::max() : asked.result.attempts.front().wallClockTime;
    };
    // Counts the questions that were answered earlier. With two answered and two open ones, the
    // numbers are 1, 2, 3 and 3: open questions share the next free number until one of them is
    // answered.
    return 1 + std::ranges::count_if(all, [&](auto& other) { return firstAnswer(*other) < firstAnswer(question); });
}

VRButton& AddMainButton(const char* name, Rectangle& row, std::string_view words) {
    VRButton& button = *Look::AddButton(name, row, words, nullptr, Look::ButtonKind::Main).button;
    button.sendToRemote = true;
    return button;
}

} // namespace

QuestionPanel QuestionPanel::Create(Rectangle& parent, const QuestionRuntime& question, float width) {
    const QuestionDefinition& asked = question.definition;
    const QuestionStore& all = QuizManager::The().questions;
    std::string above = LanguageTools::GetTranslation(
        "Quiz/Number", {}, {std::to_string(NumberOnTheWay(question, all)), std::to_string(all.Count())});
    // Parts that say nothing are left out. A question with 5 points and a title reads: number,
    // comma, points, dot, title. With 0 points and no title, only the number is left.
    if (asked.points != 0) above += ", " + PointsInWords(asked.points);
    if (!asked.title.empty()) above += " · " + ReadableQuestionText(asked.title);

    // Lives until the end of the function, and so spans the reading of the author's colour below.
    ColourOwner owner("question", asked.questionid);
    QuestionPanel made{AddQuestionGround("Question", parent, width)};
    Rectangle& top = AddQuestionHead(*made.panel, nullptr, GetColorFromString(asked.color), above,
                                     ReadableQuestionText(asked.question));
    made.closeButton =
        Look::AddIconButton("Close", top, "Dialog/Close", Look::Icon::close, Look::ButtonKind::Quiet).button;
    made.closeButton->sendToRemote = true;
    AddQuestionText(*made.panel, ReadableQuestionText(asked.introString), 6);
    return made;
}

void QuestionPanel::AddText(const std::string& text) const { AddQuestionText(*panel, text, 6); }

// `okButton` isn't set before this has run, so whoever connects to it must call this first.
void QuestionPanel::AddButtons(const QuestionDefinition& question) {
    LineLayout& row = Look::AddRow("Buttons", *panel);
    row.alignment = {1, 0};
    Rectangle& extras = FlowLayout::Create("Extra", *row.Get<Rectangle>(), {8, 8});
    // The extra buttons take all the width that is left, even if there are none, which keeps the
    // answer button at the end of the row.
    Look::TakeRest(extras);
    extras.GetObject().Add<ButtonCreator>().Init(question.buttons);
    okButton = AddMainButton("Answer", *row.Get<Rectangle>(), "Quiz/Answer");
}

ResultPanel ResultPanel::Create(Rectangle& parent, const QuestionRuntime& question, std::optional<AnswerResult> judged,
                                const std::string& text) {
    constexpr float width = 400;
    const QuestionDefinition& asked = question.definition;
    ColourOwner owner("question", asked.questionid);
    ResultPanel made{AddQuestionGround("Result", parent, width)};
    if (judged) {
        // Points are mentioned only if the question is worth some and the quiz shows its score.
        // Otherwise the line above the heading is left out.
        bool showsPoints = asked.points != 0 && QuizManager::The().quizSettings.showscore;
        // A wrong or incomplete answer reads as 0 points, even where the question's result keeps
        // points from another answer.
        std::string points = PointsInWords(judged->correct ? question.result.pointsearned : 0);
        std::string total = WriteNumber(QuizManager::The().LatestScore().raw);
        std::string inAll = LanguageTools::GetTranslation("Quiz/InAll", {}, {points, total});
        // The order matters: "incomplete" is only looked at when the answer isn't correct. An
        // incomplete answer has the icon and colour of a wrong one, and differs from it in the
        // word alone.
        const char* word = judged->correct ? "Quiz/Right" : judged->incomplete ? "Quiz/Incomplete" : "Quiz/Wrong";
        AddQuestionHead(*made.panel, judged->correct ? Look::Icon::tick : Look::Icon::close,
                        judged->correct ? Look::leaf : Look::clay, showsPoints ? inAll : "",
                        LanguageTools::GetTranslation(word));
    } else {
        // With nothing judged, the head falls back to the question mark in the question's own
        // colour, and the title serves as heading.
        AddQuestionHead(*made.panel, nullptr, GetColorFromString(asked.color), {}, ReadableQuestionText(asked.title));
    }
    AddQuestionText(*made.panel, ReadableQuestionText(text), 12);
    LineLayout& row = Look::AddRow("Buttons", *made.panel);
    row.alignment.x = 1;
    made.goOnButton = AddMainButton("GoOn", *row.Get<Rectangle>(), "Quiz/GoOn");
    return made;
}

} // namespace lumora
