/*
 * Checks how lengths in CSS are worked out and how a list of declarations is split. An expression
 * gives a number, or nothing when it is no length; a bad declaration is reported by its text while
 * the others are still read.
 */
#include "LUMO-Tools/ParseCSS.h"

#include <gtest/gtest.h>

namespace lumora {

TEST(ParseCSS, WorksOutLengths) {
    // Percentages refer to the 400 passed below: 50% is 200, and the smaller of 10 and 5% (20) is
    // 10, which leaves 190. Angles without a unit are degrees, so sin(90) is 1 and 2ch makes 32.
    // Halves round away from zero, and mod takes the sign of its first number.
    const std::pair<const char*, float> lengths[] = {{"calc(100% - 20px)", 380},
                                                     {"calc(50% - min(10px, 5%))", 190},
                                                     {"calc(10 - 4 - 3)", 3},
                                                     {"calc(10px -5px)", 5},
                                                     {"CALC(5PX)", 5},
                                                     {"calc(100% - 20px) !important; ", 380},
                                                     {".5px", 0.5f},
                                                     {"round(-2.5)", -3},
                                                     {"mod(-7, 3)", -1},
                                                     {"-25%", -100},
                                                     {"calc(sin(90) * 2ch)", 32},
                                                     {"cos(180deg)", -1},
                                                     {"atan(1)", 45},
                                                     {"minmax(1px, 5px)", 5},
                                                     {"clamp(10px, 5px, 20px)", 10}};
    for (auto& [text, length] : lengths) EXPECT_EQ(ParseCSS::ParseCalcExpression(text, 400), length) << text;
}

TEST(ParseCSS, RefusesWhatIsNoLength) {
    for (std::string text : {"", "calc(100%", "1 2", "auto", "calc(1 / 0)"})
        EXPECT_FALSE(ParseCSS::ParseCalcExpression(text, 400)) << text;
    // The brackets are balanced, so it is their depth that is refused; a parser that calls itself
    // for each one could run out of stack.
    EXPECT_FALSE(ParseCSS::ParseCalcExpression(std::string(100000, '(') + "1" + std::string(100000, ')'), 400));
}

TEST(CssDeclarationParser, KnowsCommentsFromAddresses) {
    std::vector<std::string> malformed;
    auto read =
        CssDeclarationParser::Parse("Width: 10px // old; x: a://b//c; /* c: 1; */ back: url(a;b); oops;; c: 2/**/3;"
                                    "--say: the keeper's; d: 'a;b'",
                                    &malformed);
    EXPECT_EQ(malformed, std::vector<std::string>{"oops"});
    EXPECT_EQ(read, (decltype(read){{"width", "10px"},
                                    {"x", "a://b//c"},
                                    {"back", "url(a;b)"},
                                    {"c", "2 3"},
                                    {"--say", "the keeper's"},
                                    {"d", "'a;b'"}}));
}

} // namespace lumora
