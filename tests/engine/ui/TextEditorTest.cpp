#include "engine/ui/TextEditor.h"

#include <gtest/gtest.h>

namespace lumora {
namespace {

using Content = TextEditor::Content;

TEST(TextEditorTest, PlacesAreWholeLetters) {
    // A separate accent, a family in one emoji, a flag, a syllable of Devanagari, and an umlaut.
    for (std::string letter : {"e\u0301", "👨‍👩‍👧", "🇦🇹", "नि", "ü"}) {
        SCOPED_TRACE(letter);
        TextEditor editor;
        editor.SetText("a" + letter + "b");
        EXPECT_EQ(editor.Places().Count(), 3u);
        EXPECT_EQ(editor.Places().Next(1), 1 + letter.size());
        EXPECT_EQ(editor.Places().Previous(1 + letter.size()), 1u);
        editor.Select(2, 2); // a position inside the letter
        EXPECT_EQ(editor.Caret(), 1u);
        editor.MoveTo(1 + letter.size(), false);
        editor.DeleteTo(editor.Places().Previous(editor.Caret()));
        EXPECT_EQ(editor.Text(), "ab");
        EXPECT_EQ(editor.Caret(), 1u);
    }
}

TEST(TextEditorTest, KeepsWhatFits) {
    struct {
        Content content;
        int longest;
        std::string typed, kept;
    } cases[]{{Content::Text, 0, "one\r\ntwo\n", "one two"},
              {Content::Text, 0, "tab\there\x01\x7f", "tab here"},
              {Content::Text, 3, "añ🇦🇹o", "añ🇦🇹"},
              {Content::Integer, 0, "-1-2a3.4", "-1234"},
              {Content::Decimal, 0, " 1,5.7 m", "1.57"},
              {Content::Decimal, 0, "١٠٩٫٥", "109.5"},
              {Content::Integer, 0, "－１０９", "-109"},
              {Content::Sum, 0, "1,5.7 x ١٠٩٫٥ : -2=", "1.57×109.5÷-2"},
              {Content::Email, 0, " a b@c.org\n", "ab@c.org"},
              {Content::Password, 0, "  secret\n", "  secret"},
              {Content::Text, 0, "bad \xff byte", "bad \uFFFD byte"}};
    for (auto& one : cases) {
        SCOPED_TRACE(one.typed);
        TextEditor editor;
        editor.content = one.content;
        editor.maxLength = one.longest;
        editor.Insert(one.typed);
        EXPECT_EQ(editor.Text(), one.kept);
    }
    TextEditor lines;
    lines.multiLine = true;
    lines.Insert("one\r\ntwo\r");
    EXPECT_EQ(lines.Text(), "one\ntwo\n");
}

TEST(TextEditorTest, TypingReplacesTheSelection) {
    TextEditor editor;
    editor.SetText("the old house");
    editor.SelectWord(5);
    EXPECT_EQ(editor.Selected(), "old");
    editor.Insert("new");
    EXPECT_EQ(editor.Text(), "the new house");
    EXPECT_EQ(editor.Caret(), 7u);
    editor.MoveTo(4, true);
    EXPECT_EQ(editor.Selected(), "new");
    editor.DeleteTo(0);
    EXPECT_EQ(editor.Text(), "the  house") << "the selection only";

    editor.content = Content::Integer;
    editor.SetText("-15");
    editor.MoveTo(0, false);
    editor.Insert("2");
    EXPECT_EQ(editor.Text(), "-15") << "nothing stands before the sign";
    editor.Select(0, 1);
    editor.Insert("2");
    EXPECT_EQ(editor.Text(), "215");
    editor.Insert("x");
    EXPECT_EQ(editor.Text(), "215");
}

} // namespace
} // namespace lumora
