/*
 * Checks the search for objects in free text and the reading of number pairs.
 */
#include "LUMO-Tools/TextSpans.h"

#include <gtest/gtest.h>

namespace lumora {

TEST(TextSpans, FindsObjectsInFreeText) {
    using Spans = std::vector<std::string>;
    // Brackets within quotes do not count, and a stray or unclosed one gives no span.
    EXPECT_EQ(GetTextInBalancedChars(R"(} 12" {"a":{"b":1}} y {"c":"\"}\\"} {open)"),
              (Spans{R"({"a":{"b":1}})", R"({"c":"\"}\\"})"}));
    EXPECT_EQ(ReplaceNewlinesInQuotes("{\n\"a\\\"\nb\\\\\"\n}"), "{\n\"a\\\"\\nb\\\\\"\n}");
}

TEST(TextSpans, ReadsAPairOfNumbers) {
    EXPECT_EQ(ParseVector2("(0.50, 1.00)"), glm::vec2(0.5f, 1));
    // Anything but exactly two numbers gives zero for both.
    for (auto* text : {"", "()", "1;2", "(a, 1)", "1,2,3"}) EXPECT_EQ(ParseVector2(text), glm::vec2(0)) << text;
}

} // namespace lumora
