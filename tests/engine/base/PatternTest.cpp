/*
 * Runs regular expressions over UTF-8 text, checking the places and groups of matches, the flags,
 * and replacement by a function. Further tests feed in broken bytes and patterns that are costly
 * to search, which must end with no match in limited time.
 */
#include "engine/base/Pattern.h"

#include "engine/base/Log.h"

#include <gtest/gtest.h>

#include <ctime>
#include <stdexcept>

namespace lumora {

TEST(Pattern, FindsGroupsAndPlaces) {
    Pattern link("loadscene\\(([^,)]+)(,[^)]*)?\\)", Pattern::IgnoreCase);
    auto match = link.Find("gr\u00FC\u00DFe; LoadScene(s3); x");
    ASSERT_TRUE(match);
    EXPECT_EQ(match->start, 9u);
    EXPECT_EQ((*match)[1], "s3");
    // The optional second group took no part in the match and reads as an empty text.
    EXPECT_EQ((*match)[2], "");
    EXPECT_FALSE(link.Find("loadscene(s3)", 1));
    EXPECT_TRUE(Pattern("^\\w+$", Pattern::MultiLine).Matches("- -\n\u00C4rger"));
    EXPECT_FALSE(Pattern("a.b").Matches("a\nb"));
    EXPECT_TRUE(Pattern("a.b", Pattern::DotAll).Matches("a\nb"));
    EXPECT_THROW(Pattern("("), std::invalid_argument);
}

TEST(Pattern, FindsAndReplacesAll) {
    auto mark = [](const Pattern::Match& match) { return "<" + match[0] + ">"; };
    EXPECT_EQ(Pattern("\\d+").ReplaceAll("a1b22", mark), "a<1>b<22>");
    EXPECT_EQ(Pattern("x*").ReplaceAll("a\u00E4x", mark), "<>a<>\u00E4<x><>");
    // The literal is split because "\xFFab" would be read as a single escape. Bytes that are not
    // UTF-8 pass through unchanged.
    EXPECT_EQ(Pattern("b").ReplaceAll("\xFF"
                                      "ab\xC3",
                                      mark),
              "\xFF"
              "a<b>\xC3");
}

TEST(Pattern, HostileTextsEndSoon) {
    Log::SetTerminal(false);
    std::clock_t start = std::clock(); // the time of this program only, however busy the machine is
    // Patterns that would try every start against the whole rest of the text, or an endless number of combinations.
    std::string tags;
    for (int i = 0; i < 200000; i++) tags += "<a";
    // The text ends in "x!" and never holds "!x", so each of the 200000 starts fails only at the
    // end.
    EXPECT_FALSE(Pattern("<a.*?!x").Matches(tags + "x!"));
    EXPECT_FALSE(Pattern("(a+)+b").Matches(std::string(100000, 'a')));
    EXPECT_LT(std::clock() - start, 4 * CLOCKS_PER_SEC);
    Log::SetTerminal(true);
    // The limits must not cost an honest match, even one of 500000 letters.
    EXPECT_TRUE(
        Pattern("<title>(.*?)</title>", Pattern::DotAll).Matches("<title>" + std::string(500000, 'x') + "</title>"));
}

} // namespace lumora
