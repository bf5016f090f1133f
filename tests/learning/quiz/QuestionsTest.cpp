#include "foundation/ports/EventManager.h"
#include "learning/quiz/QuizOutcome.h"
#include "learning/quiz/QuizSessionManager.h"
#include "learning/quiz/QuizSnapshot.h"
#include "learning/quiz/QuizUtils.h"
#include "learning/quiz/questions/QuestionParser.h"
#include "state/skin/SkinVariables.h"
#include "support/FreshDevice.h"

#include <gtest/gtest.h>

namespace lumora {
namespace {

using Texts = std::vector<std::string>;

struct Questions : testing::Test {
    ~Questions() override { SkinVariables::Reset(); }

    /// Each text becomes a hotspot: q0, q1 and so on.
    static TourData::NodeRecords Hotspots(const Texts& written, const std::string& address = {}) {
        TourData::NodeRecords hotspots;
        for (auto& text : written) {
            Record& hotspot = hotspots["hall"].emplace_back();
            hotspot.Set("id", fmt::format("q{}", hotspots["hall"].size() - 1));
            hotspot.Set("x_mode", "question");
            hotspot.Set("title", "Its mark");
            hotspot.Set("x_url", address);
            hotspot.Set("lumo_question", text);
        }
        return hotspots;
    }
    static QuestionParser::ParseResult Parse(const Texts& written, const std::string& address = {},
                                             std::string_view otherXml = {}) {
        return QuestionParser::ParseAll(Hotspots(written, address), {"hall"}, otherXml);
    }
    static QuestionRuntime Read(std::string_view type, std::string_view members) {
        auto parsed = Parse({fmt::format(R"({{"{}": {{"question": "?", {}}}}})", type, members)});
        EXPECT_EQ(parsed.errors, Texts());
        return parsed.questions.at(0).ToRuntime();
    }
    static AnswerResult Give(QuestionRuntime& question, const Texts& answer, std::string_view retention = "last") {
        AnswerResult judged = QuizScoreEngine::CheckAnswer(question.definition, question.result, answer, retention);
        QuizOutcome::RecordAttempt(question.result, answer, judged);
        return judged;
    }

    FreshDevice device;
};

TEST_F(Questions, AreReadAsPeopleWriteThem) {
    auto parsed = Parse({" Look first.\n"
                         R"({"buttons": {"b": {"startname": "Play", "id": "sea"}, "c": {"id": "nameless"}}})"
                         "{“multiplechoice”: {“Question”: “It’s #(ut) {or\nnot}, \\“he\\” says”, \"points\": \"3\","
                         R"( "answer": "New York,b&b", "answers": {"b": "5\" nails", "a": 7}, "fuzzyfactor": 2}})"
                         R"({"Buttons": {"x": {}}} {"Misspelt": {}})",
                         R"({"Text": {"question": "First", "points": 1}} {"Number": {"answer": 42}})"},
                        "img/Photo.PNG?v=2");
    EXPECT_EQ(parsed.errors, Texts());
    const Question &first = parsed.questions.at(0), &merged = parsed.questions.at(1);
    EXPECT_TRUE(first.isValid);
    EXPECT_EQ(first.introString, "Look first.");
    EXPECT_EQ(first.question, "It’s $(ut) {or\nnot}, “he” says");
    EXPECT_EQ(first.title, "Its mark");
    EXPECT_EQ(first.points, 3);
    EXPECT_EQ(first.fuzzyfactor, 0);
    EXPECT_EQ(first.answerList, (Texts{"NewYork", "b"}));
    EXPECT_EQ(first.answers.begin()->second, "5\" nails");
    EXPECT_EQ(first.buttons.size(), 1u);
    EXPECT_EQ(first.mediaType, MediaType::Image);
    EXPECT_EQ(std::tie(merged.questionMode, merged.question, merged.answer),
              std::tuple(QuestionMode::Number, "First", "42"));

    for (auto [file, type] : {std::pair("cat.jpeg", MediaType::Image),
                              {"cat.webp", MediaType::Image},
                              {"a.pdf#page=3", MediaType::Pdf},
                              {"a.webm", MediaType::None}})
        EXPECT_EQ(Parse({R"({"Text": {"question": "?"}})"}, file).questions.at(0).mediaType, type) << file;
}

TEST_F(Questions, CurledQuotesStandAroundTextsOrWithinThem) {
    const std::pair<const char*, const char*> cases[] = {
        {R"({"Text": {"question": "What is “lux”, „Hund“?", "points": 1}})", "What is “lux”, „Hund“?"},
        {R"({“Text”: {“question”: “The sign says “Stop”, he said”, “points”: 1}})", "The sign says “Stop”, he said"},
        {R"({„Text“: {„question“: „Wo ist der „Hund“?“, „points“: 1}})", "Wo ist der „Hund“?"},
        {R"({“Text”: {“question”: “5" nails”, "points": 1}})", "5\" nails"},
        {"{\u00A0\"Text\":\u00A0{\"question\": \"a\u00A0b\",\u202F\"points\": 1}}", "a\u00A0b"},
        {R"({"Text": {"question": "Mixed”, "points": 1}})", "Mixed"}};
    for (auto& [written, question] : cases) {
        auto parsed = Parse({written});
        EXPECT_EQ(parsed.errors, Texts()) << written;
        EXPECT_EQ(parsed.questions.at(0).question, question);
        EXPECT_EQ(parsed.questions.at(0).points, 1);
    }
    auto script = Parse({R"({"Text": {"question": "?", "actions": {"true": "goto(‘hall’, ‘’);",
                                                                    "false": "setTitle(a, It’s late);"}}})"});
    EXPECT_TRUE(script.questions.at(0).isValid) << "an apostrophe within a word is no quote";
    EXPECT_EQ(*script.questions.at(0).actions.Find("true"), "goto('hall', '');");
}

TEST_F(Questions, ABrokenOneSaysWhichAndWhyAndCostsNoOther) {
    const std::pair<std::string, std::string> cases[] = {
        {R"({"Text": {"question": "?" "answer": "a"}})", R"(Error: after "question": syntax error)"},
        {R"({"Text": {"question": "?", "replies": {"true": "a", "false" "b"}}})", R"(after "false" in "replies": )"},
        {R"({"Text": {question: "?"}})", "at the beginning: "},
        {R"({"Text": {"question": "?", "points": "many"}})", R"("points" must be a whole number)"},
        {R"({"Text": {"question": "?", "answers": ["a"]}})", R"("answers" must be an object)"},
        {R"({"Text": {"question": "?})", "never closed"},
        {R"({"Text": "?"})", "must be an object"},
        {R"({"Text": {"answer": "a"}})", "empty question text"},
        {R"({"Text": {"question": "?", "actions": {"true": "a('b', 'c);"}}})", "Uneven number of single quotes"},
        {R"({"YesNo": {"question": "?"}})", "Unknown question type: YesNo"},
        {R"({"Txet": {"question": "?"}})", "Unknown question type: Txet in node: hall hotspot: q0: is \"Text\" meant?"},
        {R"({'Text': {'question': '?'}})",
         R"(type: 'Text' in node: hall hotspot: q0: "Text" must stand in double quotes)"},
        {R"({MultipleChoice: {question: '?'}})", R"("MultipleChoice" must stand in double quotes)"},
        {R"({"Text": {"answers": )" + std::string(5000, '[') + "}}", "nested too deeply"},
    };
    for (auto& [written, why] : cases) {
        auto parsed = Parse({written, R"({"Text": {"question": "?"}})"});
        ASSERT_EQ(parsed.errors.size(), 1u) << written;
        EXPECT_TRUE(parsed.errors[0].find(why) != std::string::npos && parsed.errors[0].find("q0") != std::string::npos)
            << parsed.errors[0];
        EXPECT_FALSE(parsed.questions.at(0).isValid) << written;
        EXPECT_TRUE(parsed.questions.at(1).isValid) << written;
    }
}

TEST_F(Questions, AnAnswerThatIsNotThereIsToldToTheAuthorAlone) {
    std::string mistakes;
    auto listening = EventManager::onAuthorError.Add([&](auto& text) { mistakes += text; });
    constexpr auto question = R"({{"MultipleChoice": {{"question": "?", "answers": {{"a b": "A"}}, "answer": "{}"}}}})";
    for (auto answer : {"a b", "", "a b|c"}) {
        EXPECT_EQ(mistakes, "");
        auto parsed = Parse({fmt::format(question, answer)});
        EXPECT_TRUE(parsed.errors.empty() && parsed.questions.at(0).isValid) << answer;
    }
    EXPECT_EQ(mistakes, "The question hall|q0 has no answer \"c\"");
}

TEST_F(Questions, WhatIsMisspeltIsToldToTheAuthorAlone) {
    std::string mistakes;
    auto listening = EventManager::onAuthorError.Add([&](auto& text) { mistakes += text + "\n"; });
    auto parsed = Parse(
        {R"({"Text": {"question": "?", "point": 3}} {"buttons": {"b": {"startname": "x", "type": "play"}}})",
         R"({"Settings": {"scoretopas": 5, "timelimitaction": "Submit", "scoreretention": "newest"}})",
         R"({"Text": {"question": "?"}, "points": 3} {"Setting": {}} {"button": {}} {"Buttons": {}} {'Order': {}} {x})"});
    EXPECT_TRUE(parsed.errors.empty() && parsed.questions.at(0).isValid);
    EXPECT_EQ(parsed.settings.timelimitaction, "submit");
    EXPECT_EQ(mistakes,
              "The question hall|q0 has members that mean nothing: \"point\" (is \"points\" meant?)\n"
              "A button of the question hall|q0: \"type\" can't be \"play\", only one of: playaudio, showimage\n"
              "The quiz's \"Settings\": \"scoreretention\" can't be \"newest\", only one of: first, last, best\n"
              "The quiz's \"Settings\" has members that mean nothing: \"scoretopas\" (is \"scoretopass\" meant?)\n"
              "The question hall|q2 ignores \"points\", which stands beside \"Text\" in the same braces\n"
              "The question hall|q2 has a block that means nothing, \"Setting\": is \"Settings\" meant?\n"
              "The question hall|q2 has a block that means nothing, \"button\": is \"buttons\" meant?\n"
              "The question hall|q2 has a block that means nothing, \"Buttons\": is \"buttons\" meant?\n"
              "The question hall|q2 has a block that means nothing, 'Order': \"Order\" must stand in double quotes\n"
              "The question hall|q2 has a block that means nothing, x\n");
}

TEST_F(Questions, ItsAuthorHearsOfQuestionsThatNobodyCanSolve) {
    std::string mistakes;
    auto listening = EventManager::onAuthorError.Add([&](auto& text) { mistakes += text + "\n"; });
    Parse({R"({"Number": {"question": "?", "answer": "3,5"}})", R"({"Number": {"question": "?"}})",
           R"({"Order": {"question": "?", "answers": {"a": "A", "b": "B"}, "answer": "b, a"}})"});
    EXPECT_EQ(mistakes, "");
    Parse({R"({"Number": {"question": "?", "answer": "three"}})", R"({"Text": {"question": "?", "points": 3}})",
           R"({"Order": {"question": "?", "answers": {"a": "A", "b": "B"}, "answer": "b"}})"});
    EXPECT_EQ(mistakes, "The question hall|q0 can't be solved: its answer \"three\" is no number\n"
                        "The question hall|q1 has no \"answer\", so nobody gets its 3 points\n"
                        "The question hall|q2 can't be solved: its answer must name all that is to be put in order\n");
}

TEST_F(Questions, ItsAuthorHearsWhenNobodyCanPass) {
    std::string mistakes;
    auto listening = EventManager::onAuthorError.Add([&](auto& text) { mistakes += text; });
    const std::string asks = R"({"Text": {"question": "?", "answer": "fog", "points": 5}})";
    Parse({asks, asks, R"({"Settings": {"scoretopass": 10}})"});
    Parse({asks, asks, R"({"Settings": {"scoretopass": 50}})"}, {}, "score += 40");
    EXPECT_EQ(mistakes, "");
    Parse({asks, asks, R"({"Settings": {"scoretopass": 50}})"});
    EXPECT_EQ(mistakes, "Nobody can pass the quiz: \"scoretopass\" is 50, but there are only 10 points");
}

TEST_F(Questions, ItsAuthorHearsOfTextsAndScriptsThatNoAnswerWouldShow) {
    std::string mistakes;
    auto listening = EventManager::onAuthorError.Add([&](auto& text) { mistakes += text + "\n"; });
    auto sound = Parse({R"x({"MultipleChoice": {"question": "?", "answers": {"a b": "A", "c": "C"}, "answer": "c",
                            "replies": {"true": "t", "incomplete": "i", "C": "c"},
                            "actions": {"before": "showResult()", "cancel": "wait(1)", "a b": "wait(2)"}}})x",
                        R"x({"Text": {"question": "?", "answer": "fog", "replies": {"mist": "Nearly", "false": "No"},
                          "actions": {"false": "showResult();"}}})x"});
    EXPECT_EQ(mistakes, "");
    auto odd =
        Parse({R"x({"MultipleChoice": {"question": "?", "answers": {"a": "A"}, "answer": "a",
                          "replies": {"ture": "t", "b": "B"}, "actions": {"True": "wait(1)", "a": "showRsult()"}}})x",
               R"x({"Text": {"question": "?", "answer": "fog", "actions": {"flase": "wait(1)"}}})x", "What is this?"});
    EXPECT_TRUE(sound.errors.empty() && odd.errors.empty());
    EXPECT_EQ(mistakes, "The question hall|q0 never uses \"ture\" in its \"replies\": is \"true\" meant?\n"
                        "The question hall|q0 never uses \"b\" in its \"replies\"\n"
                        "The question hall|q0 never uses \"True\" in its \"actions\": is \"true\" meant?\n"
                        "The question hall|q0 has a mistake in its script \"a\": there is no command \"showrsult\": is "
                        "\"showresult\" meant?\n"
                        "The question hall|q0 never shows its \"replies\": one of its \"actions\" must say "
                        "showResult();\n"
                        "The question hall|q1 never uses \"flase\" in its \"actions\": is \"false\" meant?\n"
                        "The question hall|q2 has no JSON in its property \"lumo_question\", so it can't be asked\n");
}

TEST_F(Questions, ItsAuthorHearsThatOneHidesAnotherWithItsId) {
    std::string mistakes;
    auto listening = EventManager::onAuthorError.Add([&](auto& text) { mistakes += text + "\n"; });
    const std::string asks = R"({"Text": {"question": "?", "answer": "fog", "points": 5}})";
    auto hotspots = Hotspots({asks, asks, R"({"Settings": {"scoretopass": 10}})"});
    hotspots["hall"][1].Set("id", "q0");
    QuestionParser::ParseAll(hotspots, {"hall"}, {});
    EXPECT_EQ(mistakes,
              "The question hall|q0 is there twice, and only one of the two can be asked: give the other an id of its "
              "own\nNobody can pass the quiz: \"scoretopass\" is 10, but there are only 5 points\n");
}

TEST_F(Questions, TheToursSettingsLieOverTheEditions) {
    auto& edition = Customization::Get().appQuestionSettings;
    edition.timeLimit = 60, edition.maxAttempts = 2;
    edition.csvFormat = R"({"columns": [{"name": "A", "value": "a"}]})";
    auto read = [](std::string_view members) {
        auto parsed = Parse({fmt::format(R"({{"Settings": {{{}}}}})", members)});
        EXPECT_TRUE(parsed.questions.empty());
        parsed.settings.Initialize();
        return parsed;
    };
    QuizSettings settings = read(R"("TimeLimit": 90, "pointsonretry": false, "report": {"emailto": "a@b"})").settings;
    EXPECT_EQ(std::tie(settings.timelimit, settings.maxattempts, settings.scoreretention), std::tuple(90, 2, "first"));
    EXPECT_EQ(std::tie(settings.report.emailto, settings.report.title), std::tuple("a@b", "Quiz Report"));
    EXPECT_EQ(settings.report.csvformat.columns.size(), 1u);
    EXPECT_EQ(settings.report.googlesheetformat.columns.size(), 11u);
    EXPECT_EQ(read(R"("pointsonretry": false, "scoreretention": "best")").settings.scoreretention, "best");

    for (auto* broken : {R"("report": {"hmackey": "s3cret" "x"})", R"("report": {"hmackey": ["s3cret"]})",
                         R"("report": {"hmackey": "s3cret\q"})"}) {
        auto errors = read(broken).errors;
        ASSERT_EQ(errors.size(), 1u);
        EXPECT_EQ((errors[0] + device.LogText()).find("s3cret"), std::string::npos) << errors[0];
    }
}

TEST_F(Questions, AnswersAreJudgedByTheirType) {
    struct Case {
        const char *type, *members;
        Texts given;
        std::string_view outcome;
    };
    const Case cases[] = {
        {"MultipleChoice", R"("answer": "a")", {"b"}, "false"},
        {"MultipleChoice", R"("answer": "a|b")", {"b"}, "true"},
        {"MultipleChoice", R"("answer": "a&b&c")", {"c", "a", "b"}, "true"},
        {"MultipleChoice", R"("answer": "a,b,c")", {"a", "c"}, "incomplete"},
        {"MultipleChoice", R"("answer": "a,b,c")", {"a", "x"}, "false"},
        {"Locate", R"("answer": "Red door")", {"Red door"}, "true"},
        {"Order", R"("answer": "b, a")", {"b", "a"}, "true"},
        {"Order", R"("answer": "b,a")", {"a", "b"}, "false"},
        {"Order", R"("answer": "lamp on, tea, to bed")", {"lamp on", "tea", "to bed"}, "true"},
        {"Text", R"("answer": "salt & pepper")", {"Salt & pepper "}, "true"},
        {"Text", R"("answer": "cat|tomcat", "fuzzyfactor": 1)", {"tomkat"}, "true"},
        {"Text", R"("answer": "Paris", "casesensitive": true)", {"paris"}, "false"},
        {"Text", R"("answer": "l’eau")", {"l'eau"}, "true"},
        {"Text", R"("answer": "l'eau")", {"l’eau"}, "true"},
        {"Number", R"("answer": "3.1416", "tolerance": 0.01)", {"3,14"}, "true"},
        {"Number", R"("answer": 3.1416)", {"3.14"}, "false"},
        {"Number", R"("answer": 1000)", {"1.000"}, "true"},
        {"Number", R"("answer": 1)", {"1.000"}, "true"},
        {"Number", R"("answer": -1234567)", {"-1.234567"}, "true"},
        {"Number", R"("answer": 1234567)", {"1,234,567"}, "true"},
        {"Number", R"("answer": 100)", {"1.00"}, "false"},
        {"Number", R"("answer": 125)", {"0.125"}, "false"},
    };
    for (auto& [type, members, given, outcome] : cases) {
        QuestionRuntime question = Read(type, members);
        EXPECT_EQ(Give(question, given).OutcomeKey(), outcome) << members;
    }
}

TEST_F(Questions, TheRetentionSaysWhichAnswerCounts) {
    struct Case {
        const char *retention, *answers;
        bool allowRetry;
        int points, attemptsUntilCorrect;
    };
    const Case cases[] = {{"first", "--+", true, 0, 2}, {"first", "+-", true, 5, 0}, {"last", "+-+", true, 5, 0},
                          {"last", "+-+", false, 0, 0}, {"last", "-+", true, 5, 1},  {"best", "-+-", true, 5, 1}};
    for (auto& one : cases) {
        auto question = Read("Text", fmt::format(R"("answer": "+", "points": 5, "allowretry": {})", one.allowRetry));
        for (char answer : std::string_view(one.answers)) Give(question, {{answer}}, one.retention);
        EXPECT_EQ(std::tie(question.result.pointsearned, question.result.attemptsuntilcorrect),
                  std::tie(one.points, one.attemptsUntilCorrect))
            << one.retention << one.answers;
        EXPECT_EQ(question.result.answercorrect, one.points > 0);
    }
}

TEST_F(Questions, ADynamicScoreCountsWhatWasAnswered) {
    QuestionStore store;
    for (int points : {10, 20, 30}) store.Add(Read("Text", fmt::format(R"("answer": "a", "points": {})", points)));
    EXPECT_EQ(QuizScoreEngine::CalculateScore(store, "dynamic").score.scaled, 0);
    Give(store[0], {"a"});
    Give(store[1], {"b"});
    EXPECT_FLOAT_EQ(QuizScoreEngine::CalculateScore(store, "dynamic").score.scaled, 1 / 3.0f);
    EXPECT_FLOAT_EQ(QuizScoreEngine::CalculateScore(store, "").score.scaled, 1 / 6.0f);
}

TEST_F(Questions, RepliesAndScriptsFollowTheOutcomeAndTheAnswer) {
    SkinVariables::CreateVariable("who", "text", "Ann");
    auto question = Read("Text", R"("answer": "cat", "points": 3, "showscore": "%POINTS% for %who%, %nobody%",
        "replies": {"true": "Well done", "false": "No", "dog": "Woof"}, "actions": {"true": "a();", "cat": "b();"})");
    auto outcome = [&](const char* typed) {
        AnswerResult judged = Give(question, {typed});
        return QuizOutcome::BuildResultText(question, judged) + "|" + QuizOutcome::BuildFinalActions(question, judged);
    };
    EXPECT_EQ(outcome("Cat"), "Well done\n\n3 for Ann, %nobody%|a();b();");
    EXPECT_EQ(outcome("dog"), "No\nWoof\n\n0 for Ann, %nobody%|");
    EXPECT_EQ(outcome("true"), "No\n\n0 for Ann, %nobody%|") << "the script of a right answer can't be typed";
}

TEST_F(Questions, ASnapshotGivesBackEqualResults) {
    auto question = Read("Text", R"("answer": "a", "points": 2)");
    for (auto* typed : {"\"ä\"\n", "a"}) {
        device.Step(1.2345);
        Give(question, {typed});
    }
    QuizSnapshot snapshot{.startTime = WallTime(std::chrono::milliseconds(1767225600250))};
    snapshot.results["hall|q0"] = question.result;
    auto read = QuizSnapshot::FromJson(snapshot.ToJson());
    ASSERT_TRUE(read);
    EXPECT_EQ(read->results["hall|q0"], question.result);
    EXPECT_EQ(read->startTime, snapshot.startTime);
    EXPECT_NE(snapshot.ToJson().find(R"("startTime": "2026-01-01T00:00:00.250Z")"), std::string::npos);
    EXPECT_FALSE(QuizSnapshot::FromJson(R"({"results": {"a": {"answered": "perhaps"}}})"));
}

TEST_F(Questions, TimesHaveTheirForms) {
    QuizSessionManager session;
    EXPECT_EQ(session.TimeRemainingFormatted(90) + session.TimeRemainingFormatted(0), "01:30");
    EXPECT_EQ(session.TimeRemainingFormatted(3600), "01:00:00");
    session.TryStart();
    device.Step(25 * 3600);
    EXPECT_TRUE(session.IsTimeLimitExceeded(90) && !session.TryStart() && session.TryEnd());
    device.Step(60);
    EXPECT_EQ(session.TimeElapsed(), "01:00:00");

    for (auto [seconds, text] : {std::pair(3725.5, "0001:02:05.50"), {-5, "0000:00:00.00"}, {59.999, "0000:01:00.00"}})
        EXPECT_EQ(ScormTimeUtils::FormatTimespan(seconds), text);
}

} // namespace
} // namespace lumora
