/*
 * Checks the text helpers: reading and writing numbers, splitting and replacing, comparing and
 * sorting, and converting between UTF-8, UTF-16 and UTF-32. Most checks are pairs of input and
 * expected result, with the inputs chosen at the edges of a rule. One test changes the global
 * locale and has to put it back.
 */
#include "engine/base/Texts.h"

#include <gtest/gtest.h>

#include <limits>
#include <locale>

namespace lumora {

TEST(Texts, ReadsNumbersWholeOrNotAtAll) {
    struct Case {
        std::string_view text;
        std::optional<double> number;
        std::optional<int> integer;
    };
    // A number must fill the whole text apart from spaces around it. An integer must also fit an
    // int, so 2147483648 is only a number while -2147483648 is both. 1e39 would fit a double but
    // is refused, being beyond the range of a float.
    for (auto& [text, number, integer] : std::initializer_list<Case>{
             {" 12 ", 12, 12},
             {"+7", 7, 7},
             {"-0.5", -0.5, {}},
             {".5", .5, {}},
             {"1e3", 1000, {}},
             {"2147483648", 2147483648., {}},
             {"-2147483648", -2147483648., std::numeric_limits<int>::min()},
             {"", {}, {}},
             {"+", {}, {}},
             {"+-5", {}, {}},
             {"1,5", {}, {}},
             {"12px", {}, {}},
             {"nan", {}, {}},
             {"inf", {}, {}},
             {"1e39", {}, {}},
             {"0x10", {}, {}},
         }) {
        EXPECT_EQ(ReadNumber(text), number) << text;
        EXPECT_EQ(ReadInteger(text), integer) << text;
    }
}

TEST(Texts, WritesNumbersForPeopleAndReadsThemBack) {
    EXPECT_EQ(WriteNumber(2.f), "2");
    EXPECT_EQ(WriteNumber(0.1f), "0.1");
    EXPECT_EQ(WriteNumber(-12.5), "-12.5");
    EXPECT_EQ(WriteNumber(100000.), "100000");
    EXPECT_EQ(WriteNumber(-0.), "0");
    for (double value : {1 / 3., 1e-7, 6.02e23, 123456789.125}) EXPECT_EQ(ReadNumber(WriteNumber(value)), value);

    EXPECT_EQ(WriteFixed(1.5, 3), "1.500");
    // Halves are rounded away from zero, not to the even neighbour, which would give 2.
    EXPECT_EQ(WriteFixed(2.5, 0), "3");
    // The double nearest to 1.005 lies slightly below it, so rounding its exact value would give
    // 1.00; the digits a person would write decide.
    EXPECT_EQ(WriteFixed(1.005, 2), "1.01");
    // What rounds to zero loses its minus sign.
    EXPECT_EQ(WriteFixed(-0.001, 2), "0.00");
    // Doubles of this size lie 256 apart, so the last digits are those of the nearest one, written
    // out in full.
    EXPECT_EQ(WriteFixed(1767225600123456789., 0), "1767225600123456768");
    EXPECT_EQ(WriteRounded(1.5, 3), "1.5");
    // Only zeros after the decimal point are dropped, not those of 100.
    EXPECT_EQ(WriteRounded(100, 0), "100");
    EXPECT_EQ(WriteRounded(99.9999, 3), "100");
}

TEST(Texts, NumbersIgnoreTheSystemsLanguage) {
    struct Comma : std::numpunct<char> {
        char do_decimal_point() const override { return ','; }
        char do_thousands_sep() const override { return '.'; }
        std::string do_grouping() const override { return "\3"; }
    };
    // The locale takes ownership of the new facet and deletes it, so nothing here has to.
    std::locale before = std::locale::global(std::locale(std::locale(), new Comma));
    EXPECT_EQ(ReadNumber("1.5"), 1.5);
    EXPECT_EQ(WriteNumber(1234.5), "1234.5");
    EXPECT_EQ(WriteFixed(1234.5, 2), "1234.50");
    std::locale::global(before);
}

TEST(Texts, SplitsJoinsAndReplaces) {
    using Parts = std::vector<std::string>;
    EXPECT_EQ(Split("a,,b,", ","), (Parts{"a", "", "b", ""}));
    // There is one part more than there are separators, so an empty text gives one empty part.
    EXPECT_EQ(Split("", ","), Parts{""});
    EXPECT_EQ(Join({"a", "b", "c"}, ", "), "a, b, c");
    // Replaced text is not searched again, or this would never end.
    EXPECT_EQ(Replace("aaa", "a", "aa"), "aaaaaa");
    EXPECT_EQ(Replace("abc", "", "x"), "abc");
    EXPECT_EQ(Trim("\t a b \r\n"), "a b");
}

TEST(Texts, ComparesWithoutCase) {
    EXPECT_TRUE(EqualsIgnoringCase("Panorama", "pANORAMA"));
    EXPECT_TRUE(ContainsIgnoringCase("index.HTML?x", ".html"));
    EXPECT_TRUE(StartsWithIgnoringCase("HTTPS://", "https:"));
    EXPECT_FALSE(EndsWithIgnoringCase("g", "jpg"));
    EXPECT_EQ(Lower("ÄÖÜ ΣΑΣ Ж"), "äöü σασ ж");
    EXPECT_EQ(Upper("straße é"), "STRAßE É");
}

TEST(Texts, NamesAreSortedAsPeopleLookForThem) {
    const std::vector<std::string> names{"",        "Ähre",     "Apfel",   "Größe",      "Große Halle", "Tour",
                                         "Tour 2",  "tour 02b", "Tour 10", "Tour 10, 9", "Tour 10, 10", "Zoo",
                                         "Музей 9", "Музей 10"};
    // Starts from the reverse order, so that the sorting has to do all the work. In the expected
    // order numbers count by value, 2 before 02b before 10, and accents matter less than the
    // letters that follow.
    std::vector<std::string> sorted(names.rbegin(), names.rend());
    std::ranges::sort(sorted, {}, SortingKey);
    EXPECT_EQ(sorted, names);
}

TEST(Texts, BrokenLettersNeverSwallowGoodOnes) {
    struct Case {
        std::string_view bytes;
        std::u32string letters;
    };
    // A sequence that begins well but breaks off becomes one mark, and the letter after it is
    // kept: \xE2\x82 gives one and "<" survives. Bytes that can't begin or continue a letter get
    // one mark each.
    for (auto& [bytes, letters] : std::initializer_list<Case>{
             {"a\xE4z", U"a\uFFFDz"},                 // Latin-1
             {"\xF0\x9F\x98", U"\uFFFD"},             // cut off
             {"\xC0\xAF", U"\uFFFD\uFFFD"},           // "/" in a form that is too long
             {"\xED\xA0\x80", U"\uFFFD\uFFFD\uFFFD"}, // half a pair
             {"\xE2\x82<", U"\uFFFD<"},
         }) {
        EXPECT_EQ(ToUtf32(bytes), letters);
        EXPECT_FALSE(IsUtf8(bytes));
    }
    // The replacement letter itself is valid when it is properly encoded.
    EXPECT_TRUE(IsUtf8("a\u00E4\u20AC\U0001F600\uFFFD"));
}

TEST(Texts, CountsAndCutsAsUtf16) {
    EXPECT_EQ(LengthUtf16("aä😀"), 4u);
    // The emoji takes two units, the third and fourth, so a cut at 3 would halve it and falls back
    // to 2.
    EXPECT_EQ(CutUtf16("aä😀b", 3), "aä");
    EXPECT_EQ(CutUtf16("aä😀b", 4), "aä😀");
    EXPECT_EQ(FromUtf16(ToUtf16("aä€😀")), "aä€😀");
    EXPECT_EQ(FromUtf16(std::u16string{0xD83D, u'x'}), "\uFFFDx");
}

TEST(Texts, EscapesAddressesAndMarkup) {
    EXPECT_EQ(EscapeUrl("a b/ä?~"), "a%20b%2F%C3%A4%3F~");
    // Escapes with small hex digits are read, and what is no complete escape stays as it is.
    EXPECT_EQ(UnescapeUrl("a%20b%2f%C3%A4%zz%4"), "a b/ä%zz%4");
    EXPECT_EQ(EscapeHtml("<a href=\"x\">'&'"), "&lt;a href=&quot;x&quot;&gt;&#39;&amp;&#39;");
}

} // namespace lumora
