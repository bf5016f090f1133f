/*
 * Lays out short and absurd texts and checks the plain text, lines, glyphs, caret places and links
 * that result. The tests share one plain style and change copies of it where they need another.
 * Lines are 30 high and y falls from 0 at the top, so the second line spans -30 to -60, which the
 * places in the tests rely on. Further tests hold the layout to finite sizes and bearable times
 * for extreme input.
 */
#include "engine/text/TextLayout.h"
#include "engine/text/Fonts.h"

#include <gtest/gtest.h>

using namespace lumora;

namespace {

struct TextLayoutTest : testing::Test {
    // Glyph counts and widths are compared below, so they must not depend on the fonts of the
    // machine.
    static void SetUpTestSuite() { Fonts::UseOnlyOwn(); }
    const TextStyle plain{.size = 20, .lineHeight = 30};
    TextStyle With(std::function<void(TextStyle&)> change) const {
        TextStyle style = plain;
        change(style);
        return style;
    }
};

} // namespace

TEST_F(TextLayoutTest, TagsNestAndWhatIsNoneStays) {
    struct Case {
        const char *text, *plain;
    };
    // Tags may overlap, and a closing tag without an opening one vanishes. Unknown or unfinished
    // tags stay as text, and a sign in quotes doesn't end a tag. A byte that is not UTF-8 becomes
    // the replacement sign.
    for (auto& [text, expected] : {Case{"<b>a<i>b</b>c</i>", "abc"},
                                   {"a < b <img src=x> c>d", "a < b <img src=x> c>d"},
                                   {"one<br>two<BR/>three", "one\ntwo\nthree"},
                                   {"<link=\"a>b\"><u>x</u></link>", "x"},
                                   {"<size=\"8\">x</size> <size=-5>y", "x y"},
                                   {"</b>x<b", "x<b"},
                                   {"a\r\nb", "a\nb"},
                                   {"bad \xff byte", "bad \uFFFD byte"},
                                   {"", ""}})
        EXPECT_EQ(TextLayout(text, plain).PlainText(), expected) << text;
    EXPECT_EQ(TextLayout("<b>x</b>", With([](auto& style) { style.tags = false; })).PlainText(), "<b>x</b>");
}

TEST_F(TextLayoutTest, ColoursAndSizesFollowTheInnermostTag) {
    auto glyphs =
        TextLayout("a<color=#ff0000>b<color=nonsense>c</color><color=rgb(255, 0,0)>d</color></color>e<size=200%>f",
                   plain)
            .Glyphs();
    ASSERT_EQ(glyphs.size(), 6);
    const Colour white(1), red(1, 0, 0, 1);
    // The tag with an unreadable colour keeps the red around it, but still counts as open, so its
    // closing tag doesn't end the outer red.
    const Colour expected[] = {white, red, red, red, white, white};
    for (int i = 0; i < 6; i++) EXPECT_EQ(glyphs[i].colour, expected[i]) << i;
    EXPECT_NEAR(glyphs[5].place.size.y / TextLayout("f", plain).Glyphs()[0].place.size.y, 2, 0.01);
}

TEST_F(TextLayoutTest, WrapsAndCuts) {
    const char* words = "one two three four five six seven eight nine ten";
    TextLayout free(words, plain), wrapped(words, plain, 100);
    EXPECT_EQ(free.LineCount(), 1);
    EXPECT_GT(wrapped.LineCount(), 3);
    EXPECT_EQ(wrapped.Size(), glm::vec2(100, wrapped.LineCount() * 30));
    // Guards against rounding, by which a text laid out at its own measured width could wrap.
    EXPECT_EQ(TextLayout(words, plain, free.Size().x).LineCount(), 1) << "its own width is enough for a text";

    const char* longWord = "a lighthouse";
    TextLayout broken(longWord, plain, 60), whole(longWord, With([](auto& style) { style.wholeWords = true; }), 60);
    EXPECT_GT(broken.LineCount(), 2);
    EXPECT_EQ(broken.Size().x, 60);
    EXPECT_EQ(whole.LineCount(), 2);
    // With whole words kept, the long word sticks out, and the size tells its real width instead
    // of the 60 asked for.
    EXPECT_NEAR(whole.Size().x, TextLayout("lighthouse", plain).Size().x, 0.1);

    auto cut = With([](auto& style) { style.maxLines = 2; });
    EXPECT_EQ(TextLayout(words, cut, 100).LineCount(), 2);
    TextLayout paragraphs("a\nb\nc", cut, 100);
    EXPECT_EQ(paragraphs.LineCount(), 2);
    EXPECT_EQ(paragraphs.Glyphs().size(), 3) << "a, b and the sign that something is cut";
    // Two paragraphs fit into two lines, so no sign of a cut is added.
    EXPECT_EQ(TextLayout("a\nb", cut, 100).Glyphs().size(), 2);
    EXPECT_EQ(TextLayout("a\u2029b\u2029c", cut, 100).LineCount(), 2) << "Unicode's own sign for a new paragraph";
    EXPECT_EQ(TextLayout("a\nb<br>c", With([](auto& style) { style.maxLines = 1; }), 100).Glyphs().size(), 3);
}

TEST_F(TextLayoutTest, RightToLeftBeginsAtTheRight) {
    TextLayout hebrew("שלום", plain, 300);
    for (auto& glyph : hebrew.Glyphs()) EXPECT_GT(glyph.place.min.x, 200);
    // The text begins at the right edge, so the caret before its first letter stands at the full
    // width of 300.
    EXPECT_NEAR(hebrew.CaretAt(0).min.x, 300, 0.1);
    EXPECT_LT(hebrew.CaretAt(hebrew.PlainText().size()).min.x, 280);
    EXPECT_EQ(hebrew.IndexAt({299, -10}), 0);
}

TEST_F(TextLayoutTest, CaretStandsBetweenLetters) {
    // For each position of the caret, a click at that point must lead back to it.
    for (const char* text : {"fill", "two\nlines", "e\u0301a", "\n\nx\n", "aשלb", "😀!", ""}) {
        TextLayout layout(text, plain, 200);
        for (size_t i = 0; i <= layout.PlainText().size(); i++) {
            // Skips the later bytes of a UTF-8 letter, as no caret can stand inside it. The texts
            // have no tags, so places in them and in the plain text agree.
            if (i < layout.PlainText().size() && (text[i] & 0xC0) == 0x80) continue;
            // The accent belongs to the letter before it, and a caret can't come between them.
            if (std::string_view(text).substr(i).starts_with("\u0301")) continue;
            Rect caret = layout.CaretAt(i);
            EXPECT_EQ(caret.size, glm::vec2(0, 30));
            size_t found = layout.IndexAt(caret.Centre());
            // Compares places and not indices, since two indices may share one place, as where the
            // direction of writing changes.
            EXPECT_EQ(layout.CaretAt(found).min, caret.min) << text << " at " << i << " found " << found;
        }
    }
    TextLayout lines("two\nlines", plain);
    EXPECT_EQ(lines.CaretAt(4).min, glm::vec2(0, -60));
    // Points outside the text go to the nearest line and its nearer end: below and left gives 4,
    // the start of the second line, above and right gives 3, just before the line break.
    EXPECT_EQ(lines.IndexAt({-5, -100}), 4);
    EXPECT_EQ(lines.IndexAt({500, 5}), 3);
}

TEST_F(TextLayoutTest, LinksAreFoundOnEveryLine) {
    TextLayout layout("see <link=\"a.html\">a long link that wraps</link> here", plain, 120);
    ASSERT_GT(layout.LineCount(), 2);
    EXPECT_EQ(layout.LinkAt({5, -15}), "");
    // The height -45 is the middle of the second line, which begins within the link, while the
    // first begins with "see".
    EXPECT_EQ(layout.LinkAt({5, -45}), "a.html");
    EXPECT_EQ(layout.LinkAt({500, -45}), "");
}

TEST_F(TextLayoutTest, TakesAbsurdWidthsAndThousandsOfUnderlinedLines) {
    EXPECT_EQ(TextLayout("a wide text", plain, 1e30f).LineCount(), 1);
    std::string list;
    for (int i = 0; i < 2000; i++) list += "<u>a</u>\n";
    EXPECT_EQ(TextLayout(list, plain).Strokes().size(), 2000u);
}

TEST_F(TextLayoutTest, TakesThousandsOfTagsTabsAndLettersWithoutASpace) {
    // These texts once took seconds each.
    auto repeated = [](std::string_view text, int times) {
        std::string all;
        while (times-- > 0) all += text;
        return all;
    };
    auto cut = With([](auto& style) { style.maxLines = 2; });
    EXPECT_EQ(TextLayout(repeated("<b>a", 2000) + repeated("</b>b", 2000), cut, 200).LineCount(), 2);
    // The tags are never closed, and the last line break opens an empty line, hence 2001.
    EXPECT_EQ(TextLayout(repeated("<u>a\n", 2000), plain).LineCount(), 2001);
    EXPECT_EQ(TextLayout(repeated("<size=12>a</size><link=x><color=red>b</color></link>", 3000), plain).Glyphs().size(),
              6000u);
    // Tabs take up room but have no glyphs, so the letter alone is counted.
    EXPECT_EQ(TextLayout(repeated("\t", 20000) + "a", plain).Glyphs().size(), 1u);
    TextLayout word(repeated("ä", 15000), plain, 600);
    EXPECT_EQ(word.Glyphs().size(), 15000u);
}

TEST_F(TextLayoutTest, ALongWordIsBrokenWithAHyphenOnlyWhereItsAuthorHasPutOne) {
    // The first text has 15 letters and signs and gets none added. The second has 10 letters, and
    // its soft hyphen becomes visible at the break, which makes 11.
    for (auto& [text, glyphs] : {std::pair("info@lighthouse", 15u), {"light\u00ADhouse", 11u}}) {
        TextLayout broken(text, plain, 80);
        EXPECT_GT(broken.LineCount(), 1) << text;
        EXPECT_EQ(broken.Glyphs().size(), glyphs) << text;
    }
}

TEST_F(TextLayoutTest, AbsurdSizesAreFinite) {
    // NAN is neither below nor above any limit, so a plain comparison would let it through.
    for (float size : {0.0f, -5.0f, 1e-20f, 1e20f, INFINITY, NAN})
        for (float spacing : {0.0f, 1e20f}) {
            auto style = With([&](auto& style) {
                style.size = size;
                style.letterSpacing = spacing;
            });
            TextLayout layout("a <size=1e30>b</size> <size=1e-30>c", style, 100);
            EXPECT_TRUE(std::isfinite(layout.Size().x) && std::isfinite(layout.Size().y)) << size << " " << spacing;
        }
}

TEST_F(TextLayoutTest, EveryScriptHasLetters) {
    for (const char* text :
         {"Việt Nam", "Ελλάδα", "Россия", "مرحبا", "नमस्ते", "ไทย", "中文", "かな", "한국", "😀", "\uF3DF", "\uE000"}) {
        TextLayout layout(text, plain);
        EXPECT_FALSE(layout.Glyphs().empty()) << text;
        // An area above 1 shows that a real shape was found and not an empty glyph.
        for (auto& glyph : layout.Glyphs()) EXPECT_GT(glyph.place.size.x * glyph.place.size.y, 1) << text;
    }
    EXPECT_TRUE(TextLayout("😀", plain).Glyphs().at(0).coloured);
    // Both signs must come from the same typeface.
    EXPECT_EQ(TextLayout("中。", plain).Size().x, TextLayout("中中", plain).Size().x);
}
