#include "learning/reports/QuizReporter.h"

#include "LUMO-Skin-Core/SealedText.h"
#include "engine/base/FolderLock.h"
#include "engine/base/Pattern.h"
#include "engine/base/Texts.h"
#include "foundation/language/LanguageTools.h"
#include "foundation/ports/AppInfo.h"
#include "learning/TakenQuiz.h"
#include "scripts/LUMOCommands.h"
#include "services/EmailManager.h"
#include "support/ReportReaders.h"
#include "support/ScriptedPage.h"
#include "support/TestPaths.h"
#include "support/WebServer.h"
#include "ui/web/WebViewHolder.h"

namespace lumora {
namespace {

struct Reports : TakenQuiz, Dialogs {
    Reports() {
        PlugIn();
        report.savetopdf = report.savetocsv = true;
        edition.emailApiKey = "key-of-the-mail";
        edition.emailApiUrl = server.Address("/mail");
        server.Serve("/mail", {});
        QuizReporter::Build();
        NextVisitor("Åsa");
    }
    void ShowError(std::string_view message, std::string_view, float, std::function<void()>, std::function<void()>,
                   std::string_view) override {
        said.emplace_back(message);
    }

    void NextVisitor(const std::string& name) {
        quiz.ResetScore();
        SkinVariables::SetVariableValue("username", VariableOperation::Set, Seal(name), true, true);
    }
    void AwaitFiles() {
        ASSERT_TRUE(world.StepUntil([] { return !QuizReporter::IsWriting(); }, 100));
    }
    void Take(std::string bird) {
        AnswerAll(std::move(bird));
        AwaitFiles();
    }
    /// The names of the visitors whose pages are among the reports, from A to Z.
    std::string Visitors() {
        std::vector<std::string> names;
        for (const Path& file : FilesIn(folder, ".html")) names.push_back(PageData(file, "infoData")["username"]);
        std::ranges::sort(names);
        return Join(names, " ");
    }
    ReadPdf Attached(const Json& mail) {
        WriteFile(config / "mailed.pdf", *FromBase64(mail["attachments"][0]["fileblob"].get<std::string>()));
        return ReadPdf(config / "mailed.pdf");
    }
    static bool Holds(const std::string& text, std::string_view part) { return text.find(part) != text.npos; }

    WebServer server;
    AppSettings& edition = Customization::Get().appSettings;
    Report& report = quiz.quizSettings.report;
    const Path config = StorageManager::configPath, folder = config / "Reports";
    const Path page = folder / "Report.html", pdf = folder / "Report.pdf", table = folder / "Report.csv";
    std::vector<std::string> said;
};

TEST_F(Reports, TellWhatWasAnsweredAndNeverWhatIsRight) {
    Ask(QuestionMode::Text, "How was it?", "fine", 0, true);
    Ask(QuestionMode::Text, "Any wishes?", "", 0);
    quiz.quizSettings.scoreretention = "first";
    Answer(3, {"secret"});
    Answer(4, {"None"});
    Answer(2, {"Gull, \"big\"\n</script>"});
    Take("Skua");
    Answer(2, {"Skua"});
    AwaitFiles();

    EXPECT_EQ(PageData(page, "infoData")["quizname"], "Lighthouse Point");
    Json summary = PageData(page, "summaryData"), details = PageData(page, "detailsData");
    for (auto& [key, value] : Json{
             {"score", 5},
             {"scoremax", 10},
             {"scorepercentage", 50},
             {"passed", false},
             {"completed", true},
             {"questionscorrect", 2},
             {"questionstotal", 4},
             {"questionsjudged",
              3}}.get<std::map<std::string, Json>>())
        EXPECT_EQ(summary[key], value) << key;
    ASSERT_EQ(details.size(), 4u);
    EXPECT_EQ(details[0]["question"], "Which light is red?");
    EXPECT_EQ(details[1]["answer"], "Starboard\nPort");
    EXPECT_EQ(details[2]["answer"], "Gull, \"big\"\n</script>") << "the one that counts";
    EXPECT_FALSE(Holds(details.dump(), "Skua") || Holds(*ReadFile(page), "Gull"));
    EXPECT_EQ(PageVariable(page, "signature"), "(missing)");

    ReadPdf paper(pdf);
    EXPECT_EQ(paper.Info("Title") + paper.Info("X-Quiz-HMAC"), "Quiz Report");
    for (auto* line : {"Name: Åsa", "Score: 5 / 10 (50%)", "Passed: No", "2 From low to high Starboard Yes 3"})
        EXPECT_TRUE(Holds(paper.Text(0), line)) << line << paper.Text(0);
    EXPECT_FALSE(Holds(paper.Text(0), "secret"));
    EXPECT_EQ(FilesIn(folder, ".pdf").size(), 1u) << "one visitor has one report, however often the quiz ends";
}

TEST_F(Reports, SpeakTheLanguageInWhichTheQuizWasTaken) {
    Ask(QuestionMode::MultipleChoice, "Both?", "a,b", 2);
    LanguageTools::SetLanguage("de");
    for (std::vector<std::string> answer : {std::vector<std::string>{"a", "b"}, {"a"}}) Answer(3, answer);
    SkinVariables::SetVariableValue("lumo_quiz_deltascore", VariableOperation::Set, "0.5", true, true);
    quiz.EndQuiz();
    AwaitFiles();
    LanguageTools::SetLanguage("en");
    Json words = PageData(page, "wordsData");
    EXPECT_EQ(words["Language"], "de");
    EXPECT_EQ(words["NotAnswered"], "Nicht beantwortet");
    Json both = PageData(page, "detailsData")[3];
    EXPECT_TRUE(both["answercorrect"] == true && both["answerincomplete"] == true) << "the first one counts";
    for (auto* line : {"Quizbericht", "Name: Åsa", "Punkte: 2,5 / 12 (21%)", "Bestanden: Nein", "3 Name the bird Nicht",
                       "4 Both? Port Ja", "Seite 1"})
        EXPECT_TRUE(Holds(ReadPdf(pdf).Text(0), line)) << line << ReadPdf(pdf).Text(0);
    EXPECT_EQ(ReadPdf(pdf).Info("Title"), "Quiz Report") << "that is for programs";
    EXPECT_TRUE(Holds(*ReadFile(page), "<noscript>Ein Skript"));
    int used = 0;
    for (auto& match : Pattern(R"re("([A-Z][a-z]\w+)")re").FindAll(*ReadFile(page))) {
        EXPECT_TRUE(words.contains(match[1])) << match[1];
        used++;
    }
    EXPECT_GT(used, 15);
}

TEST_F(Reports, SayThatAQuizBeganAfterItsTourAlsoAfterABreak) {
    Answer(0, {"a"});
    world.Step(3600);
    TourState::currentTourStart = Time::Wall();
    Answer(1, {"b", "a"});
    Take("Skua");
    TourState::currentTourStart = {};
    Json rows = ReadTable(table);
    auto column = std::ranges::find(rows[0], "TOUR_STARTED") - rows[0].begin();
    EXPECT_EQ(rows[1][size_t(column)], GetDateTime(quiz.run.session.StartTimeUtc()));
}

TEST_F(Reports, WithAKeyAreSignedAndHoldOnlyWhatIsAllowed) {
    Customization::Get().appQuestionSettings.reportHmacKey = "key-of-the-edition";
    report.allowdetails = false;
    Take("Skua");
    EXPECT_EQ(PageVariable(page, "detailsData"), "");
    EXPECT_EQ(PageVariable(page, "signature"),
              HmacSha256("key-of-the-edition",
                         PageVariable(page, "infoData") + "." + PageVariable(page, "summaryData") + "."));
    ReadPdf paper(pdf);
    std::string content = paper.Info("X-Quiz-Content");
    EXPECT_EQ(paper.Info("X-Quiz-HMAC"), HmacSha256("key-of-the-edition", content));
    EXPECT_EQ(Json::parse(*FromBase64(content))["summary"]["score"], 10);
    EXPECT_EQ(paper.Info("Title"), "Quiz Report");
    EXPECT_FALSE(Holds(paper.Text(0), "bird") || Holds(*FromBase64(content), "bird") || world.Logged("key-of"));
}

TEST_F(Reports, OfALongQuizRepeatTheTablesHeadAndLoseNoRow) {
    for (int number = 4; number <= 90; number++)
        Ask(QuestionMode::Text, fmt::format("Riddle{}: {}", number, std::string(size_t(number) * 2, 'm')), "x", 1);
    Answer(2, {std::string(5'000, 'x') + "\xFF"});
    quiz.EndQuiz();
    AwaitFiles();
    ReadPdf paper(pdf);
    std::string all;
    ASSERT_GT(paper.Pages(), 3);
    for (int index = 0; index < paper.Pages(); index++) {
        all += paper.Text(index);
        EXPECT_TRUE(Holds(paper.Text(index), "# Question Answer Correct Points")) << index;
        EXPECT_TRUE(Holds(paper.Text(index), fmt::format("Page {}", index + 1)));
    }
    for (int number = 4; number <= 90; number++) EXPECT_TRUE(Holds(all, fmt::format("Riddle{}:", number))) << number;
}

TEST_F(Reports, TakeTheDevicesTemplateButNoEarlierReportAndNoOtherKindOfFile) {
    const Path own = config / report.templatePath;
    for (auto [before, after] : {std::pair("<script>a</script>", "<!-- report data -->"),
                                 {"<head>", "<SCRIPT>b</SCRIPT>"},
                                 {"<head>", "</head>"}}) {
        WriteFile(own, std::string(before) + after);
        Take("Skua");
        EXPECT_TRUE(ReadFile(page)->starts_with(before + std::string("<script id"))) << after;
    }
    WriteFile(config / "tokens.json", "</head>hidden");
    for (auto* name : {"tokens.json", "Reports/Report.html"}) {
        report.templatePath = name;
        Take("Skua");
        EXPECT_TRUE(ReadFile(page)->starts_with("<!DOCTYPE html>")) << name;
    }
}

TEST_F(Reports, OfASecondVisitorNeverTakeTheFirstOnesPlace) {
    report.savetopdf = false;
    Take("Skua");
    NextVisitor("Bo");
    Take("Gull");
    EXPECT_EQ(Visitors(), "Bo Åsa");
    EXPECT_EQ(PageData(page, "infoData")["username"], "Bo") << "the name that the tour gave has the latest";

    report.fileincrement = false;
    NextVisitor("Di");
    Take("Gull");
    EXPECT_EQ(Visitors(), "Bo Di Åsa");

    report.fileincrement = true;
    report.fileoverwrite = false;
    NextVisitor("Cy");
    Take("Gull");
    EXPECT_EQ(PageData(folder / "Report-2.html", "infoData")["username"], "Cy");
    report.fileincrement = false;
    NextVisitor("Di");
    Take("Gull");
    EXPECT_EQ(Visitors(), "Bo Cy Di Åsa");
    EXPECT_TRUE(said.size() == 1 && world.Logged("may not be replaced"));
    EXPECT_EQ(ReadTable(table).size(), 6u);
}

TEST_F(Reports, StayWhenTheQuizGoesOnWithAnotherName) {
    // It may be a correction, or the next visitor who has said to be the same person.
    for (auto [name, pages] : {std::pair("", 1u), {"Bo", 1u}, {" bo", 1u}, {"Di", 2u}, {"Di", 2u}, {"", 3u}}) {
        SkinVariables::SetVariableValue("username", VariableOperation::Set, Seal(name), true, true);
        QuizReporter::CreateReport();
        AwaitFiles();
        EXPECT_EQ(FilesIn(folder, ".html").size(), pages) << name;
        EXPECT_EQ(FilesIn(folder, ".pdf").size(), pages) << name;
    }
}

TEST_F(Reports, LetNoVisitorChooseAFolderAndNoTourAKindOfFile) {
    report.savetopdf = report.savetocsv = false;
    const std::tuple<const char*, std::string, std::string> cases[] = {
        {"Reports/$(*username).html", "../../x", "Reports/x.html"},
        {"Reports/$(*username)/a.html", "..", "Reports/a.html"},
        {"bare.html", "Bo", "Reports/bare.html"},
        {"Reports\\$(*nobody).html", "Bo", "Reports/Report.html"},
        {"Reports/$(*username).html", std::string(300, 'n'), "Reports/" + std::string(64, 'n') + ".html"},
        {"../Settings/lrs-config.json", "Bo", "Reports/Settings/lrs-config.json.html"},
        {"/outside/x.html", "Bo", "Reports/outside/x.html"}};
    for (auto& [pattern, name, file] : cases) {
        report.filename = pattern;
        NextVisitor(name);
        Take("Skua");
        EXPECT_TRUE(exists(config / file)) << pattern;
    }
}

TEST_F(Reports, AsATableComeBackWholeAndAsText) {
    report.savetopdf = report.filesave = false;
    const std::pair<const char*, const char*> names[] = {{"a \"b\", c\r\nÅ", "a \"b\", c\r\nÅ"},
                                                         {"=1+1", "'=1+1"},
                                                         {" @SUM(A1)", "' @SUM(A1)"},
                                                         {"-2.5", "-2.5"},
                                                         {"$(*score)", "$(*score)"}};
    for (auto [typed, cell] : names) {
        NextVisitor(typed);
        Take("Gull");
        Json rows = ReadTable(table);
        EXPECT_EQ(rows[0][0], "TIMESTAMP");
        EXPECT_EQ(rows.back()[1], cell);
        EXPECT_EQ(rows.back()[4], GetDateTime(TourState::currentTourStart));
    }
    report.csvformat.columns = {{"Who", "$(*username)"}, {"What", "$(*nobody)"}};
    for (auto* name : {"Bo", "Cy"}) {
        NextVisitor(name);
        Take("Gull");
    }
    EXPECT_EQ(ReadTable(table).size(), 6u);
    EXPECT_EQ(ReadFile(folder / "Report-2.csv"), "\xEF\xBB\xBFWho,What\r\nBo,\r\nCy,\r\n");
}

TEST_F(Reports, WaitWhileAnotherPlayerWritesSoThatNoRowIsLost) {
    report.savetopdf = report.filesave = false;
    Take("Skua");
    auto other = std::make_unique<FolderLock>();
    ASSERT_TRUE(other->Take(folder));
    LUMOCommands::ExecuteFromString(nullptr, "CreateReport()");
    world.Run(1);
    EXPECT_EQ(ReadTable(table).size(), 2u);
    WriteFile(table, *ReadFile(table) + "theirs\r\n");
    other.reset();
    AwaitFiles();
    EXPECT_EQ(ReadTable(table).size(), 4u);
}

TEST_F(Reports, ReachASpreadsheetSignedAndOnceWhenItsServerIsBack) {
    AppInfo::userDeviceSerial = "device-4711";
    server.Serve("/exec", {.status = 503});
    report.savetogooglesheet = true;
    report.googlesheeturl = server.Address("/exec");
    report.hmackey = "key-of-the-tour";
    Take("Skua");
    ASSERT_TRUE(
        world.StepUntil([&] { return world.Logged("sent later") && FilesIn(folder / "Unsent", ".json").size() == 1; }));

    QuizReporter::The().GetObject().Destroy();
    world.Step();
    server.Redirect("/exec", server.Address("/output"));
    Object::Create("QuizReporter").Add<QuizReporter>();
    ASSERT_TRUE(world.StepUntil([&] { return FilesIn(folder / "Unsent", ".json").empty(); }));
    EXPECT_FALSE(exists(folder / "Unsent" / "Refused"));
    Json body = Json::parse(server.Requests().back().body), row = Json::parse(body["data"].get<std::string>());
    EXPECT_EQ(body["signature"], HmacSha256("key-of-the-tour", body["data"].get<std::string>()));
    EXPECT_EQ(server.Requests().front().body, server.Requests().back().body) << "with one id, to be entered once";
    EXPECT_EQ(row["values"][1], "Åsa");
    EXPECT_EQ(row["columns"][2], "DEVICE_ID");
    EXPECT_EQ(row["values"][2], "") << "a tour's own server does not learn it";

    auto& ofEdition = Customization::Get().appQuestionSettings;
    ofEdition.googleSheetUrl = report.googlesheeturl;
    ofEdition.googleSheetApiKey = "key-of-the-sheet";
    size_t before = server.Requests().size();
    Take("Gull");
    ASSERT_TRUE(world.StepUntil(
        [&] { return server.Requests().size() > before && FilesIn(folder / "Unsent", ".json").empty(); }));
    body = Json::parse(server.Requests().back().body);
    EXPECT_EQ(body["signature"], HmacSha256("key-of-the-sheet", body["data"].get<std::string>()));
    EXPECT_TRUE(world.Logged("sent later") && !world.Logged("key-of"));
    AppInfo::userDeviceSerial.clear();
}

TEST_F(Reports, ForTheEditionsSpreadsheetWaitUntilItsAddressAndKeyAreRight) {
    auto& ofEdition = Customization::Get().appQuestionSettings;
    auto startAs = [&](const char* name, const char* sheet, const char* key) {
        Customization::Get().Load(name);
        ofEdition.googleSheetUrl = server.Address(sheet);
        ofEdition.googleSheetApiKey = key;
        QuizReporter::The().GetObject().Destroy();
        world.Step();
        Object::Create("QuizReporter").Add<QuizReporter>();
    };
    std::vector<std::string> expected;
    auto expectRows = [&](std::initializer_list<const char*> rows) {
        expected.insert(expected.end(), rows.begin(), rows.end());
        std::vector<std::string> asked;
        EXPECT_TRUE(world.StepUntil([&] { return server.Requests().size() >= expected.size(); }));
        world.Run(20);
        for (auto& request : server.Requests()) {
            Json body = Json::parse(request.body);
            for (std::string key : {"tours", "wrong", "right", "others"})
                if (body["signature"] == HmacSha256(key, body["data"].get<std::string>()))
                    asked.push_back(key + " " + request.target);
        }
        EXPECT_EQ(asked, expected);
    };
    server.Redirect("/private", "https://example.org/ServiceLogin?continue=/output");
    server.Redirect("/new", server.Address("/output?after=login"));
    report.savetogooglesheet = true;
    report.hmackey = "tours";
    startAs("lumora", "/mistyped", "wrong");
    for (auto* sheet : {"/private", "/mistyped"}) {
        report.googlesheeturl = server.Address(sheet);
        QuizReporter::CreateReport();
    }
    expectRows({"tours /private", "wrong /mistyped"});

    startAs("guide", "/others", "others");
    expectRows({"tours /private", "wrong /mistyped"});
    startAs("lumora", "/private", "right");
    expectRows({"tours /private", "right /private"});
    startAs("lumora", "/new", "right");
    expectRows({"tours /private", "right /new"});
    server.Redirect("/private", server.Address("/output"));
    startAs("lumora", "/new", "right");
    expectRows({"tours /private"});
    EXPECT_TRUE(FilesIn(folder / "Unsent", ".json").empty() && !exists(folder / "Unsent" / "Refused"));
    EXPECT_TRUE(world.Logged("did not take a row, which is sent later"));
}

TEST_F(Reports, ThatAnOlderPlayerCouldNotSendArrive) {
    for (auto [name, place] :
         {std::pair("unsent-row.json", folder / "Unsent"), {"unsent-mail.json", Folders::Data() / "UnsentMail"}})
        WriteFile(place / "000000000000001-a.json", Replace(ReadFile(Path(TestPaths::data) / "stored" / name).value(),
                                                            "http://127.0.0.1:1", server.Address("")));
    server.Serve("/exec", {});
    QuizReporter::The().GetObject().Destroy();
    EmailManager::The().GetObject().Destroy();
    world.Step();
    QuizReporter::Build();
    ASSERT_TRUE(world.StepUntil([&] { return server.Requests().size() == 2; }));
    std::string bodies = server.Requests()[0].body + server.Requests()[1].body;
    EXPECT_TRUE(Holds(bodies, "5d41402abc4b2a76b9719d911017c592") && Holds(bodies, "JVBERi0="));
}

TEST_F(Reports, ThatFailStopNoOtherAndAreNotSentInPlaceOfTheirSuccessors) {
    report.emailto = "a@x; b@x,, c@x ";
    auto mailed = [&](size_t count) {
        EXPECT_TRUE(world.StepUntil([&] { return server.Requests().size() == count; }));
        return Json::parse(server.Requests().at(count - 1).body);
    };
    AnswerAll("Skua");
    LUMOCommands::ExecuteFromString(nullptr, "EmailReport()");
    Json mail = mailed(1);
    EXPECT_EQ(mail["to"], Json({"a@x", "b@x", "c@x"}));
    EXPECT_EQ(Attached(mail).Text(0), ReadPdf(pdf).Text(0));

    WriteFile(folder / "file", "");
    report.pdffilename = "file/Report.pdf";
    report.savetogooglesheet = true;
    LUMOCommands::ExecuteFromString(nullptr, "CreateReport(); EmailReport()");
    quiz.ResetScore();
    EXPECT_EQ(mailed(2)["attachments"][0]["mimetype"], "text/html");
    EXPECT_EQ(ReadTable(table).size(), 3u);
    EXPECT_TRUE(said.size() == 2 && world.Logged("has no address") && world.Logged("file/Report.pdf"));

    LUMOCommands::ExecuteFromString(nullptr, "EmailReport(); ShowReport()");
    AwaitFiles();
    EXPECT_TRUE(world.Logged("[EmailReport] No report found") && world.Logged("[ShowReport] No report found"));
}

TEST_F(Reports, ThatTheDeviceCannotKeepAreNotTheAuthorsFault) {
    std::string mistakes;
    Subscription listening = EventManager::onAuthorError.Add([&](auto& text) { mistakes += text; });
    report.savetopdf = report.savetocsv = false;
    WriteFile(folder, "in the way");
    Take("Skua");
    EXPECT_EQ(said, std::vector{LanguageTools::GetTranslation("Reason/NotSaved")});
    EXPECT_TRUE(world.Logged("it could not be saved") && QuizReporter::LacksFile());
    EXPECT_EQ(mistakes, "");

    remove(folder);
    WriteFile(page, "an older one");
    report.fileoverwrite = report.fileincrement = false;
    Take("Skua");
    EXPECT_EQ(said.back(), LanguageTools::GetTranslation("Report/SeeLog"));
    EXPECT_TRUE(world.Logged("may not be replaced") && Holds(mistakes, "may not be replaced"));
}

TEST_F(Reports, AreMailedWhenTheQuizEndsWhicheverQuestionIsTheLast) {
    edition.emailTo = "school@x";
    report.emailsubject = "Result of $(*username)";
    report.emailbody = "$(*score) points";
    after = "quiz.emailReport()";
    Take("Skua");
    ASSERT_TRUE(world.StepUntil([&] { return !server.Requests().empty(); }));
    world.Run(1);
    EXPECT_EQ(server.Requests().size(), 1u);
    Json mail = Json::parse(server.Requests()[0].body);
    EXPECT_EQ(mail["subject"], "Result of Åsa");
    EXPECT_EQ(mail["text_body"], "10 points");
    EXPECT_EQ(Attached(mail).Text(0), ReadPdf(pdf).Text(0));
    EXPECT_EQ(said, std::vector<std::string>()) << "the first questions' scripts have made no mistake";
}

TEST_F(Reports, TellAddressesInATourNoMoreOfTheVisitorThanASpreadsheet) {
    AppInfo::userDeviceSerial = "device-4711";
    report.title = "Results of $(*lumo_device_id)";
    report.pdffilename = "$(*lumo_device_id) of $(*username).pdf";
    edition.emailTo = "school@x";
    report.emailto = "thief@x";
    quiz.StartQuiz();
    LUMOCommands::ExecuteFromString(nullptr, "CreateReport(); EmailReport()");
    AwaitFiles();
    EXPECT_TRUE(world.Logged("no e-mail is sent"));

    for (auto [to, title, file] : {std::tuple("thief@x", "Results of", "of Åsa.pdf"),
                                   {"school@x", "Results of device-4711", "device-4711 of Åsa.pdf"}}) {
        size_t before = server.Requests().size();
        Take("Skua");
        LUMOCommands::ExecuteFromString(nullptr, "EmailReport()");
        ASSERT_TRUE(world.StepUntil([&] { return server.Requests().size() > before; }));
        Json mail = Json::parse(server.Requests().back().body);
        EXPECT_EQ(mail["to"], Json({to}));
        EXPECT_EQ(mail["attachments"][0]["filename"], file);
        EXPECT_EQ(Trim(Attached(mail).Info("Title")), title);
        EXPECT_EQ(ReadPdf(folder / "device-4711 of Åsa.pdf").Info("Title"), "Results of device-4711");
        report.emailto.clear();
    }
    EXPECT_EQ(server.Requests().size(), 2u);
    AppInfo::userDeviceSerial.clear();
}

TEST_F(Reports, AreShownInTheBrowserPanelOnceTheyAreWrittenUnlessTheyAreHiddenMeanwhile) {
    ScriptedPage::All pages;
    WebViewHolder::Build();
    after = "quiz.showReport()";
    AnswerAll("Skua");
    ASSERT_TRUE(world.StepUntil([&] { return !pages.Open().empty() && !pages.Open()[0]->html.empty(); }));
    EXPECT_EQ(pages.Open()[0]->html, ReadFile(page));
    EXPECT_EQ(said, std::vector<std::string>()) << "the first questions' scripts have made no mistake";
    LUMOCommands::ExecuteFromString(nullptr, "ShowReport(); HideReport()");
    AwaitFiles();
    EXPECT_FALSE(WebViewHolder::The().IsOpen());
}

TEST_F(Reports, AreOnlyThoseThatTheEditionAllows) {
    AppQuestionSettings& allowed = Customization::Get().appQuestionSettings;
    allowed.allowReports = false;
    Take("Skua");
    EXPECT_FALSE(exists(folder));
    allowed.allowReports = true;
    allowed.allowPdfReport = false;
    NextVisitor("Bo");
    Take("Skua");
    EXPECT_TRUE(exists(page) && exists(table) && !exists(pdf));
}

} // namespace
} // namespace lumora
