#include "foundation/values/TextValues.h"
#include "foundation/storage/VideoAddresses.h"
#include "foundation/values/ColourText.h"
#include "foundation/values/Misspelt.h"
#include "foundation/values/RecordValues.h"
#include "foundation/values/TextMatch.h"

#include "engine/base/Log.h"

#include <gtest/gtest.h>
#include <nlohmann/json.hpp>

namespace lumora {

TEST(RecordValues, GiveTheDefaultForWhatCannotBeRead) {
    Record record;
    for (auto& [key, value] : std::map<std::string, std::string>{{"empty", ""},
                                                                 {"comma", "1,5"},
                                                                 {"padded", " 42 "},
                                                                 {"fraction", "7.0"},
                                                                 {"hex", "0x10"},
                                                                 {"zero", "0"},
                                                                 {"TRUE", "TRUE"},
                                                                 {"blank", "True "},
                                                                 {"vector", "1, 2.5,-3"},
                                                                 {"short", "1,2"}})
        record.Set(key, value);

    EXPECT_EQ(GetDictString(record, "empty", "x"), "");
    EXPECT_EQ(GetDictString(record, "missing", "x"), "x");
    EXPECT_EQ(GetDictFloat(record, "comma"), 1.5f);
    EXPECT_EQ(GetDictFloat(record, "empty", 9), 9);
    EXPECT_EQ(GetDictInt(record, "padded"), 42);
    EXPECT_EQ(GetDictInt(record, "fraction", 3), 3);
    EXPECT_EQ(GetDictInt(record, "hex", 3), 3);
    EXPECT_TRUE(GetDictBool(record, "TRUE"));
    EXPECT_FALSE(GetDictBool(record, "blank", true));
    EXPECT_FALSE(GetDictBool(record, "zero", true));
    EXPECT_TRUE(GetDictBool(record, "empty", true));
}

TEST(RecordValues, OnlyMissingAttributesGetTheDefault) {
    pugi::xml_document document;
    document.load_string("<a word='abc' none=''/>");
    auto node = document.first_child();
    EXPECT_EQ(GetAttribInt(node, "word", 1), 1);
    EXPECT_EQ(GetAttribInt(node, "missing", 1), 1);
    EXPECT_EQ(GetAttribString(node, "none", "x"), "");
    EXPECT_EQ(GetAttribString({}, "none", "x"), "x");
}

TEST(TextValues, ReadListsAndTimes) {
    EXPECT_EQ(StringToStringList("a, b,a", true, true), (std::vector<std::string>{"a", "b"}));
    EXPECT_EQ(StringToStringList("a,,b"), (std::vector<std::string>{"a", "", "b"}));
    for (auto [text, seconds] : std::map<std::string, float>{
             {"1m30s", 90}, {"90", 90}, {"45s10m", 645}, {"", 0}, {"1h5m7s", 3907}, {"2M", 120}})
        EXPECT_EQ(ConvertToSeconds(text), seconds) << text;
}

TEST(ColourText, EveryNotation) {
    Log::SetTerminal(false);
    struct Case {
        const char* text;
        int red, green, blue, alpha;
    };
    for (auto& c : std::vector<Case>{{"", 0, 0, 0, 255},
                                     {"none", 0, 0, 0, 255},
                                     {"None", 255, 255, 255, 255},
                                     {" RED ", 255, 0, 0, 255},
                                     {"red,128", 255, 0, 0, 128},
                                     {"red,abc", 255, 0, 0, 255},
                                     {"red,128,5", 255, 0, 0, 255},
                                     {"cyan", 49, 189, 244, 255},
                                     {"transparent,255", 0, 0, 0, 255},
                                     {"rgba(0,0,0,0.5)", 0, 0, 0, 128},
                                     {"rgba(10,20,30,x)", 10, 20, 30, 0},
                                     {"rgb(300,-5,128.5)", 255, 0, 0, 255},
                                     {"rgb(1,2)", 255, 255, 255, 255},
                                     {"rgb )1,2,3(", 255, 255, 255, 255},
                                     {"10/20/30/40", 10, 20, 30, 40},
                                     {"10/20/300", 255, 255, 255, 255},
                                     {"#FF8000", 255, 128, 0, 255},
                                     {"#F80", 255, 136, 0, 255},
                                     {"0xFF8000", 255, 128, 0, 255},
                                     {"#FF800080", 255, 128, 0, 128},
                                     {"FF8000,64", 255, 128, 0, 64},
                                     {"12345", 255, 255, 255, 255},
                                     {"maincolor,128", 255, 255, 255, 255}}) {
        Colour colour = GetColorFromString(c.text) * 255.0f;
        EXPECT_EQ(glm::ivec4(glm::round(colour)), glm::ivec4(c.red, c.green, c.blue, c.alpha)) << c.text;
    }
}

TEST(Misspelt, NamesWhatWasMeantAndNothingFarFetched) {
    const std::vector<std::string_view> names{"scoretopass", "timelimit", "card1", "show"};
    const std::pair<const char*, const char*> cases[] = {{"scoretopas", "scoretopass"},
                                                         {"TimeLimits", "timelimit"},
                                                         {"crad1", "card1"},
                                                         {"card2", ""},
                                                         {"shw", ""},
                                                         {"show", "show"}};
    for (auto [word, meant] : cases) EXPECT_EQ(NameMeantBy(word, names), meant) << word;
    Json object{{"Show", 1}, {"_note", 1}, {"timelimt", 1}, {"colour", 1}};
    EXPECT_EQ(UnknownMembers(object, names), R"("timelimt" (is "timelimit" meant?), "colour")");
}

TEST(TextMatch, ForgivesSpelling) {
    EXPECT_EQ(ComputeLevenshteinDistance("flaw", "lawn"), 2);
    EXPECT_EQ(ComputeLevenshteinDistance("", "abc"), 3);
    EXPECT_EQ(ComputeLevenshteinDistance("Zürich", "zurich"), 1);
    EXPECT_TRUE(IsFuzzyMatch("Paris", "paris", 0));
    EXPECT_FALSE(IsFuzzyMatch("Paris", "paris", 0, true));
    for (auto* typed : {"Große  Tür", "Große\u00A0Tür", "Große Tu\u0308r", " Große\tTür\u202F"})
        EXPECT_TRUE(IsFuzzyMatch(typed, "Große Tür", 0, true)) << typed;
    EXPECT_FALSE(IsFuzzyMatch("GroßeTür", "Große Tür", 0)) << "a blank that is missing";
    OrderedMap<std::string> answers{{"cat", "first"}, {"car", "second"}};
    EXPECT_EQ(GetFuzzyMatchString(answers, "cas", 1), "first");
    EXPECT_EQ(GetFuzzyMatchString(answers, "dog", 1), std::nullopt);

    Log::SetTerminal(false);
    EXPECT_TRUE(CompareWithTolerance("3,14", "3.1416", 0.01f));
    EXPECT_TRUE(CompareWithTolerance("0.1", "0.2", 0.1f));
    EXPECT_FALSE(CompareWithTolerance("3,14", "pi", 10));
    EXPECT_EQ(StripHTML("<font size=2>Hello</font></br><HotSpot a>"), "Hello</font><BR>");
}

TEST(VideoAddresses, HintsAndPasswords) {
    auto film = CreateMediaReference("https://h/clip_360_TB.mp4?x=_alr.mp4");
    EXPECT_EQ(film.stereo, StereoPacking::TopBottom);
    EXPECT_EQ(film.alpha, AlphaPacking::None);
    film = CreateMediaReference("clip_360_alr.mp4");
    EXPECT_EQ(film.stereo, StereoPacking::Mono);
    EXPECT_EQ(film.alpha, AlphaPacking::LeftRight);

    std::vector<std::pair<std::string, std::string>> headers{{"Authorization", "old"}, {"Accept", "x"}};
    EXPECT_EQ(SetVideoCredentials("https://me:p%40ss@h/a.mp4", headers), "https://h/a.mp4");
    ASSERT_EQ(headers.size(), 2u);
    EXPECT_EQ(headers[1].second, "Basic bWU6cEBzcw=="); // me:p@ss
    EXPECT_EQ(SetVideoCredentials("https://me@h/a@b.mp4", headers), "https://h/a@b.mp4");
    EXPECT_EQ(headers.size(), 1u);
    EXPECT_EQ(SetVideoCredentials("https://h/a@b.mp4", headers), "https://h/a@b.mp4");
}

} // namespace lumora
