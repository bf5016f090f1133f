/*
 * Parses, writes and reads out JSON through ParseJson, WriteJson and Fill. Bad input gives an
 * empty result and an error text, while Fill reports by its return value whether it set the
 * variable, which otherwise keeps what it held.
 */
#include "engine/base/Json.h"

#include <fmt/format.h>
#include <gtest/gtest.h>
#include <nlohmann/json.hpp>

namespace lumora {

TEST(Json, TellsWhatIsWrongAndWhere) {
    std::string error;
    EXPECT_FALSE(ParseJson("{\n  \"name\": \"Hall\",\n  \"token\": \"geheim", &error));
    EXPECT_NE(error.find("line 3"), std::string::npos) << error;
    // The message gives the place but must not quote the text, which may hold a secret.
    EXPECT_EQ(error.find("geheim"), std::string::npos) << error;
    EXPECT_FALSE(ParseJson("", &error));
    EXPECT_FALSE(ParseJson("{} {}", &error));
    EXPECT_FALSE(ParseJson(std::string(100000, '['), &error));
    EXPECT_EQ(error, "nested too deeply");
    std::string crowd = "{";
    for (int i = 0; i < 100000; i++) crowd += fmt::format("\"{}\":0,", i);
    // The loop leaves a trailing comma, so this adds the member that closes the object properly,
    // number 100001.
    EXPECT_FALSE(ParseJson(crowd + "\"\":0}", &error));
    EXPECT_EQ(error, "an object with too many members");
    // Brackets inside a string don't count as nesting, and the escaped quotation mark doesn't end
    // the string.
    EXPECT_TRUE(ParseJson("[\"" + std::string(1000, '[') + "\\\"\"]"));
}

TEST(Json, KeepsTheOrderAndWritesAnyText) {
    auto value = ParseJson(R"({"z":1,"a":[true,null]})");
    ASSERT_TRUE(value);
    EXPECT_EQ(WriteJson(*value), R"({"z":1,"a":[true,null]})");
    EXPECT_EQ(WriteJson(Json{{"title", "caf\xE9"}}), "{\"title\":\"caf\uFFFD\"}");
}

TEST(Json, FillsOnlyWhatFits) {
    auto object = ParseJson(R"({"NAME":"x","name":"Hall","none":null,"empty":"","count":3.0,"half":2.5,
                               "huge":1e300,"on":true})");
    ASSERT_TRUE(object);
    std::string text = "before";
    // The exact name wins over "NAME", though that stands first; "Empty" below finds "empty" only
    // because no exact match exists.
    EXPECT_TRUE(Fill(*object, "name", text));
    EXPECT_EQ(text, "Hall");
    EXPECT_TRUE(Fill(*object, "Empty", text));
    EXPECT_EQ(text, "");
    text = "before";
    EXPECT_FALSE(Fill(*object, "missing", text));
    EXPECT_FALSE(Fill(*object, "count", text));
    EXPECT_EQ(text, "before");
    // Null empties a text, but below it leaves a number untouched.
    EXPECT_TRUE(Fill(*object, "none", text));
    EXPECT_EQ(text, "");

    int count = 7;
    EXPECT_FALSE(Fill(*object, "half", count));
    EXPECT_FALSE(Fill(*object, "huge", count));
    EXPECT_FALSE(Fill(*object, "none", count));
    EXPECT_EQ(count, 7);
    // 3.0 is whole and fits an int, unlike 2.5 and 1e300.
    EXPECT_TRUE(Fill(*object, "Count", count));
    EXPECT_EQ(count, 3);

    float half = 0;
    bool on = false;
    EXPECT_TRUE(Fill(*object, "half", half) && Fill(*object, "on", on));
    EXPECT_EQ(half, 2.5f);
    EXPECT_TRUE(on);
    EXPECT_FALSE(Fill(*object, "huge", half));
    EXPECT_FALSE(Fill(Json::array(), "on", on));
}

} // namespace lumora
