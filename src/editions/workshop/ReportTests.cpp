/*
 * Builds a made-up quiz result, has the HTML and PDF channels turn it into report files in the
 * tests' folder, and reads those files back to check them. ReportTest holds what both channel
 * tests share: the sample data and settings, the checks of the switches, and Write, which runs a
 * channel's work in two steps, first here and then on a worker. PdfSpikeTest needs no channel; it
 * draws a page block by block and adds an entry to the finished PDF. An error thrown in a test
 * ends it, and SelfTest then counts it as failed.
 */
#include "editions/workshop/ReportTests.h"

#include "engine/base/Digests.h"
#include "engine/base/Json.h"
#include "engine/base/Log.h"
#include "engine/base/Pattern.h"
#include "engine/base/Workers.h"
#include "foundation/storage/FileKinds.h"
#include "foundation/storage/StorageManager.h"
#include "learning/quiz/QuizOutcome.h"
#include "learning/reports/HtmlReportChannel.h"
#include "learning/reports/PdfReportChannel.h"
#include "learning/reports/ReportPages.h"
#include "services/FileLane.h"

#include <nlohmann/json.hpp>
#include <poppler-document.h>

namespace lumora {

namespace {

// The data, the settings and the checks of the output share these two texts, so a change here
// keeps them in step.
constexpr const char *sampleTitle = "Test Report", *sampleQuiz = "Spike Test Quiz";

/// While it exists, reports are written to the tests' folder and not to the user's.
class SampleFolder {
public:
    // The members below are initialised before this body runs, so the old paths are saved before
    // they are overwritten.
    SampleFolder() { StorageManager::configPath = StorageManager::templatesPath = SelfTest::Folder().string() + "/"; }
    // The destructor of a copy would put the user's paths back while the first object still needs
    // the tests' folder.
    SampleFolder(const SampleFolder&) = delete;
    // Being a destructor, this also restores the paths when Generate throws.
    ~SampleFolder() {
        StorageManager::configPath = before;
        StorageManager::templatesPath = templatesBefore;
    }

private:
    const std::string before = StorageManager::configPath, templatesBefore = StorageManager::templatesPath;
};

// Makes a question that has been answered once. A correct one is worth 3 points and earns 3; a
// wrong one is worth 0 and earns 0.
QuestionRuntime MakeQuestion(std::string id, std::string text, bool correct, bool hidden) {
    Question question;
    question.questionid = std::move(id);
    question.title = question.question = std::move(text);
    question.isValid = true;
    question.questionMode = QuestionMode::MultipleChoice;
    question.points = correct ? 3 : 0;
    question.hidefromreport = hidden;
    QuestionRuntime asked = question.ToRuntime();
    asked.result.answered = true;
    asked.result.pointsearned = question.points;
    asked.result.answercorrect = correct;
    QuizOutcome::RecordAttempt(asked.result, {correct ? "Correct answer" : "Wrong answer"}, {.correct = correct});
    return asked;
}

/// The data that a page holds for its script; null if there is none.
Json DataIn(const std::string& page, std::string_view variable) {
    // For "infoData" this looks for: var infoData = "..."; and takes what is between the quotes.
    // Base64 contains no quotes, so the first closing quote ends the data. Text that can't be
    // decoded or parsed gives null too, just like a missing variable.
    auto found = Pattern(fmt::format("var {} = \"([^\"]*)\";", variable)).Find(page);
    auto text = found ? FromBase64((*found)[1]) : std::nullopt;
    return text ? ParseJson(*text).value_or(Json()) : Json();
}

// Poppler hands over a raw pointer that the caller owns, or null if it can't read the file. The
// exception leaves RunTest and ends the test as failed, so callers needn't check for null.
std::unique_ptr<poppler::document> OpenPdf(const Path& file) {
    std::unique_ptr<poppler::document> document(poppler::document::load_from_file(file.string()));
    if (!document) throw std::runtime_error(file.string() + " is no PDF");
    return document;
}

// Poppler returns UTF-8 as a list of bytes and not as a string, so they are copied. A missing
// entry gives an empty string, which the check for an unsigned report relies on.
std::string InfoOf(const poppler::document& document, const std::string& key) {
    auto bytes = document.info_key(key).to_utf8();
    return {bytes.begin(), bytes.end()};
}

} // namespace

// Each total is set by hand and not worked out from the questions, but they agree among
// themselves: 7 of 10 points are 70% and reach the 5 needed to pass, and 2 correct and 1 incorrect
// make 3 questions. The hidden fourth question is not in these counts.
IQuizReportChannel::Data ReportTest::BuildSyntheticData(std::string hmacKey) {
    QuizReportData data;
    data.quizName = sampleQuiz;
    data.reportTitle = sampleTitle;
    data.date = "2026-01-01";
    data.time = "12:00:00";
    data.completed = data.passed = true;
    data.score = 7, data.scoreMax = 10, data.scoreToPass = 5, data.scorePercentage = 70;
    data.questionsCorrect = 2, data.questionsIncorrect = 1;
    data.questionsAnswered = data.questionsTotal = 3;
    // The same moment as the date and time texts above. The end is 5 minutes later, which gives
    // the 300 seconds below.
    data.timeStarted = std::chrono::sys_days(std::chrono::year(2026) / 1 / 1) + std::chrono::hours(12);
    data.timeFinished = data.timeStarted + std::chrono::minutes(5);
    data.timeElapsed = data.timeElapsedAbsolute = 300;
    for (auto& [id, text, correct, hidden] : {std::tuple("q1", "Capital of France?", true, false),
                                              {"q2", "Largest ocean?", true, false},
                                              {"q3", "2 + 2 = ?", false, false},
                                              {"q4", "Hidden question", true, true}})
        data.questions.push_back(MakeQuestion(id, text, correct, hidden));
    data.hmacKey = std::move(hmacKey);
    return std::make_shared<QuizReportData>(std::move(data));
}

// Both channels get a file name, so one set of settings serves either test. PdfReportChannelTest
// replaces the PDF name for its signed report.
QuizSettings ReportTest::BuildTestSettings() {
    QuizSettings settings;
    settings.quizname = sampleQuiz;
    settings.report = {.title = sampleTitle, .fileincrement = false};
    settings.report.filename = "Reports/SpikeTest_HtmlChannel.html";
    settings.report.pdffilename = "Reports/SpikeTest_PdfChannel.pdf";
    return settings;
}

// The size alone would also be right if a visible question were dropped instead of q4, so q4 is
// looked for as well.
void ReportTest::TestReportableQuestions() {
    auto data = BuildSyntheticData();
    auto reported = data->GetReportableQuestions();
    Assert("GetReportableQuestions filters hidden", reported.size() == 3);
    Assert("GetReportableQuestions excludes Q4",
           std::ranges::none_of(reported, [](auto* question) { return question->questionid() == "q4"; }));
}

// The pointers to members say which switch belongs to the channel, so one method serves both. The
// name also gives the expected extension: "pdf" must lead to ".pdf".
void ReportTest::TestSwitches(const IQuizReportChannel& channel, std::string_view name, bool Report::*wanted,
                              bool AppQuestionSettings::*allowed) {
    Assert("ChannelName", channel.ChannelName() == name);
    Assert("FileExtension", channel.FileExtension() == fmt::format(".{}", name));
    QuizSettings settings = BuildTestSettings();
    AppQuestionSettings edition;
    // Trying both values catches a channel that ignores its switch, since a constant answer is
    // wrong in one of the two rounds.
    for (bool on : {true, false}) {
        settings.report.*wanted = edition.*allowed = on;
        Assert(fmt::format("IsEnabled {}", on), channel.IsEnabled(settings) == on);
        Assert(fmt::format("IsAllowed {}", on), channel.IsAllowed(edition) == on);
    }
}

// The channel is taken by reference and used in a coroutine, so the caller must keep it until the
// routine has ended. The caller's path must start out empty, because a failure leaves it as it is.
Routine ReportTest::Write(IQuizReportChannel& channel, IQuizReportChannel::Data data, QuizSettings settings,
                          Path& file) {
    IQuizReportChannel::Writing writing;
    {
        // The changed paths are global, so they are put back before the co_await below lets other
        // code run. Generate must therefore have read them by the time it returns; the job it
        // hands back would see the user's paths again.
        SampleFolder folder;
        writing = channel.Generate(std::move(data), settings);
    }
    // The worker gets its own copy of the job, so it needs nothing from this routine's frame. Both
    // composing the report and writing it to disk happen there, off the calling thread.
    JobResult<Path> written = co_await Workers::Run([writing](std::stop_token) {
        ReportText report = writing({});
        WriteFileOrThrow(report.file, report.content);
        return report.file;
    });
    // After a failure the path stays empty and both checks below fail: an empty path doesn't exist
    // either.
    if (!written) Log::Error("[{}] Generate FAILED: {}", Type().name, written.error);
    if (written) file = *written;
    Assert("Generate returns path", !file.empty());
    Assert("Output file exists", std::filesystem::exists(file));
}

// Sums up the checks made so far, so it must come last. A test that ends by an exception doesn't
// get here and has no such line. A full HTML run has 27 checks: 7 of utilities, 2 of questions, 6
// of switches, 2 of writing and 10 of the page.
void ReportTest::Summarise() const {
    auto [passed, failed] = std::pair(Found().passed, Found().failed);
    std::string verdict = failed ? fmt::format("{} FAILED", failed) : "ALL PASSED";
    Log::Write(failed ? LogType::Error : LogType::Log,
               fmt::format("[{}] {} — {} passed, {} failed", Type().name, verdict, passed, failed));
}

Routine HtmlReportChannelTest::RunTest() {
    Log::Info("[HtmlReportChannelTest] Starting...");
    TestUtilities();
    TestReportableQuestions();
    HtmlReportChannel channel;
    TestSwitches(channel, "html", &Report::filesave, &AppQuestionSettings::allowHtmlReport);
    Path file;
    // The channel lives in this coroutine's frame, which lasts through the wait, so Write can hold
    // a reference to it.
    co_await Write(channel, BuildSyntheticData(), BuildTestSettings(), file);
    if (auto page = ReadFile(file)) {
        TestPage(*page);
        Log::Info("[HtmlReportChannelTest] Output: {} ({} bytes)", file.string(), page->size());
    }
    Summarise();
}

// An unknown ending and an empty one must both fall back to the general binary type.
void HtmlReportChannelTest::TestUtilities() {
    for (auto [ending, type] : {std::pair(".html", "text/html"),
                                {".pdf", "application/pdf"},
                                {".csv", "text/csv"},
                                {".xyz", "application/octet-stream"},
                                {"", "application/octet-stream"}})
        Assert(fmt::format("GetMimeType {}", ending), FileKinds::GetMimeType(ending) == type);
    // The message is empty and the key is not, so swapped arguments would give another digest. The
    // expected text also fixes the form: hex digits in lower case.
    Assert("HMAC-SHA256 known vector",
           HmacSha256("key", "") == "5d5d139563c95b5967b9bd9a8c9b233a9dedb45072794cd232dc1b74832607d0");
    Assert("SHA256 known vector",
           Sha256("hello") == "2cf24dba5fb0a30e26e83b2ac5b9e29e1b161e5c1fa7425e73043362938b9824");
}

// Checks the three blocks of data that the page's script reads. The details must have 3 entries,
// because the fourth question is hidden.
void HtmlReportChannelTest::TestPage(const std::string& page) {
    Json info = DataIn(page, "infoData"), summary = DataIn(page, "summaryData"), details = DataIn(page, "detailsData");
    Assert("Contains infoData var", info.is_object());
    Assert("Contains summaryData var", summary.is_object());
    Assert("Contains detailsData var", details.is_array() && details.size() == 3);
    // With "" as the default, a missing field gives a failed check instead of an exception.
    Assert("Info contains test quiz name", info.value("quizname", "") == sampleQuiz);
    Assert("Info has 'reporttitle' field", info.value("reporttitle", "") == sampleTitle);
    // These fields must be present; their values are not compared.
    for (auto* field : {"score", "scoremax", "scorepercentage", "questionscorrect", "timestarted"})
        Assert(fmt::format("Summary has '{}' field", field), summary.contains(field));
}

Routine PdfReportChannelTest::RunTest() {
    Log::Info("[PdfReportChannelTest] Starting...");
    PdfReportChannel channel;
    TestSwitches(channel, "pdf", &Report::savetopdf, &AppQuestionSettings::allowPdfReport);
    TestReportableQuestions();
    // One round without a key and one with a key. The signed report has its own file name, so both
    // files can be looked at afterwards.
    for (bool isSigned : {false, true}) {
        QuizSettings settings = BuildTestSettings();
        if (isSigned) settings.report.pdffilename = "Reports/SpikeTest_PdfChannel_HMAC.pdf";
        Path file;
        co_await Write(channel, BuildSyntheticData(isSigned ? "mock-hidden-pin-908" : ""), settings, file);
        // Write has already counted this failure. Opening an empty path would throw and end the
        // test before the signed round.
        if (file.empty()) continue;
        auto document = OpenPdf(file);
        // SHA-256 gives 32 bytes, which are 64 hex digits. The check covers the length and the
        // lower-case digits, not whether the value fits the report.
        std::string signature = InfoOf(*document, "X-Quiz-HMAC");
        if (isSigned)
            Assert("HMAC is 64 hex chars",
                   signature.size() == 64 && signature.find_first_not_of("0123456789abcdef") == signature.npos);
        else
            Assert("No HMAC when key empty", signature.empty());
        Assert("PDF title set", InfoOf(*document, "Title") == sampleTitle);
        Assert("PDF author set", InfoOf(*document, "Author") == "VR Lumora Pro");
        Log::Info("[PdfReportChannelTest] {} output: {} ({} bytes)", isSigned ? "HMAC" : "No-HMAC", file.string(),
                  std::filesystem::file_size(file));
    }
    Summarise();
}

// Each draw call adds a block to the same pages object, so the order of the calls is the order in
// the document.
Routine PdfSpikeTest::RunTest() {
    // Nothing is signed here. The text just has to come back unchanged from the saved file.
    constexpr const char* signature = "hvcvg-rluz-xesm-ddqaifinioe";
    ReportPages pages("Quiz Report - Spike Test", "VR Lumora Pro", "Made by VR Lumora Pro as a spike test");
    pages.DrawTitleBar("Quiz Report");
    auto draw = [&pages](const char* section, std::initializer_list<std::pair<const char*, std::string>> lines) {
        pages.DrawSectionHeader(section);
        for (auto& [key, value] : lines) pages.DrawKeyValue(key, value);
    };
    draw("Info", {{"Quiz Name:", "Sample Geography Quiz"},
                  {"Date:", FormatTime("%Y-%m-%d", Time::Wall())},
                  {"Time:", FormatTime("%H:%M:%S", Time::Wall())}});
    draw("Summary", {{"Score:", "8 / 10 (80%)"},
                     {"Passed:", "Yes"},
                     {"Completed:", "Yes"},
                     {"Questions Correct:", "8"},
                     {"Questions Incorrect:", "2"},
                     {"Time Elapsed:", "4m 32s"}});
    pages.DrawSectionHeader("Questions");
    // The head has five columns, and each row below gives five cells in the same order.
    pages.DrawTableHead({"#", "Question", "Answer", "Correct", "Points"});
    pages.DrawTableRow({"1", "What is the capital of France?", "Paris", "Yes", "1"});
    pages.DrawTableRow({"2", "Largest ocean on Earth?", "Pacific", "Yes", "1"});
    pages.DrawTableRow({"3", "Which continent is Brazil in?", "South America", "Yes", "1"});

    Path file = Folder() / "Reports" / "SpikeTest.pdf";
    // Poppler opens the PDF by its path below, so the finished pages must be on disk first.
    WriteFileOrThrow(file, pages.Finish());
    // The PDF writer can't add custom entries, so they are added to the finished file.
    auto document = OpenPdf(file);
    document->set_info_key("X-Quiz-HMAC", poppler::ustring::from_latin1(signature));
    // Poppler may still read from the original while it saves, so the result goes to a second
    // file, "SpikeTest.pdf.signed". The rename then replaces the original.
    document->save((file.string() + ".signed"));
    std::filesystem::rename(file.string() + ".signed", file);
    // The file is opened again, because the document in memory would show the entry even if saving
    // had lost it.
    std::string readBack = InfoOf(*OpenPdf(file), "X-Quiz-HMAC");
    Assert("The page is saved with its entry", readBack == signature);
    Log::Info("[PdfSpikeTest] SUCCESS - PDF saved to: {}", file.string());
    Log::Info("[PdfSpikeTest] File size: {} bytes", std::filesystem::file_size(file));
    Log::Info("[PdfSpikeTest] HMAC metadata: {}", readBack);
    // Nothing is awaited here, so this statement is what makes the method a coroutine and gives it
    // a Routine to return.
    co_return;
}

} // namespace lumora
