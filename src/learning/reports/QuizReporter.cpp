#include "learning/reports/QuizReporter.h"

#include "content/TellAuthor.h"
#include "engine/base/Digests.h"
#include "engine/base/FileWriter.h"
#include "engine/base/FolderLock.h"
#include "engine/base/Log.h"
#include "engine/base/Random.h"
#include "engine/base/Texts.h"
#include "foundation/edition/Customization.h"
#include "foundation/language/LanguageTools.h"
#include "foundation/ports/Dialogs.h"
#include "learning/quiz/QuizManager.h"
#include "learning/quiz/QuizUtils.h"
#include "learning/reports/CsvReportChannel.h"
#include "learning/reports/GoogleSheetChannel.h"
#include "learning/reports/HtmlReportChannel.h"
#include "learning/reports/PdfReportChannel.h"
#include "learning/reports/ReportColumns.h"
#include "learning/reports/ReportFile.h"
#include "scripts/LUMOCommands.h"
#include "services/EmailManager.h"
#include "ui/web/WebViewHolder.h"

namespace lumora {

namespace {

/// Of a quiz that is only watched, its own device makes the report.
bool ReportsAllowed() {
    const QuizManager* quiz = QuizManager::Instance();
    return QuizReporter::Instance() && Customization::Get().appQuestionSettings.allowReports &&
           !(quiz && quiz->IsAside());
}

void ShowReporterError(std::string_view message) { QuizUtils::ShowError(message, "[QuizReporter]"); }

/// Whether the device could not keep a file. Otherwise the tour or the edition asks for something that can't be.
bool IsOfDevice(const Failure& failure) { return failure && failure != Failure::Kind::Unknown; }

void ShowChannelError(std::string_view channel, const Failure& failure) {
    if (!failure) return;
    Log::Error("[QuizReporter] A report is not saved: {}: {}", channel, failure);
    if (!IsOfDevice(failure)) TellAuthor("report", channel, {}, failure);
    Dialogs::Get().ShowError(LanguageTools::GetTranslation(IsOfDevice(failure) ? "Reason/NotSaved" : "Report/SeeLog"),
                             LanguageTools::GetTranslation("Report/Failed"), 0, {}, {}, "red");
}

bool IsMailedByTour(const Report& report) {
    return !Trim(report.emailto).empty() && report.emailto != Customization::Get().appSettings.emailTo;
}

/// The whole e-mail without its attachment. Values that the tour leaves out come from the edition.
EmailManager::Email EmailFor(const Report& report) {
    const AppSettings& edition = Customization::Get().appSettings;
    auto either = [](const std::string& own, const std::string& usual) { return own.empty() ? usual : own; };
    ReportReader reader = IsMailedByTour(report) ? ReportReader::Other : ReportReader::Trusted;
    EmailManager::Email email{.subject = FormatForReport(report.emailsubject, reader),
                              .textBody = FormatForReport(report.emailbody, reader),
                              .fromEmail = either(report.emailfrom, edition.emailFrom),
                              .replyEmail = either(report.emailreplyto, edition.emailReplyTo)};
    for (const std::string& part : Split(Replace(either(report.emailto, edition.emailTo), ";", ","), ","))
        if (!Trim(part).empty()) email.toEmail.emplace_back(Trim(part));
    return email;
}

/// For scripts. When the last question's script asks for the report, the quiz ends first, so that the report has its
/// end.
void CreateReportForScript() {
    QuizManager* quiz = QuizManager::Instance();
    quiz && quiz->EndIfCompleted() ? QuizReporter::CreateFinalReport() : QuizReporter::CreateReport();
}

/// An id for the quiz's end, made from data in the snapshot: so it is the same for the same answers in the same run of
/// the quiz, if they are judged by the same mark.
std::string IdOfEnd(const QuizManager& quiz) {
    std::string end = QuizStateStore::GetSnapshotPath().string() + WriteIsoTime(quiz.run.session.StartTimeUtc());
    for (auto& question : quiz.questions)
        for (auto& attempt : question->result.attempts) end += WriteIsoTime(attempt.wallClockTime);
    if (quiz.run.masteryScore >= 0) end += WriteNumber(float(quiz.run.masteryScore));
    return Sha256(end).substr(0, 32);
}

} // namespace

QuizReporter& QuizReporter::Build() {
    const std::pair<const char*, void (*)()> commands[] = {{"quiz.createReport", CreateReportForScript},
                                                           {"quiz.showReport", ShowWebReport},
                                                           {"quiz.hideReport", HideReport},
                                                           {"quiz.emailReport", EmailReport}};
    for (auto [name, order] : commands) LUMOCommands::Add(name, [order = order](auto*, auto&) { order(); });
    auto& reporter = Object::Create("QuizReporter").Add<QuizReporter>();
    Object::Create("EmailManager").Add<EmailManager>();
    return reporter;
}

QuizReporter::QuizReporter(bool appendToCSV) : appendToCSV(appendToCSV) {}
QuizReporter::~QuizReporter() = default;

void QuizReporter::Awake() {
    if (!Claim(*this)) return;
    channels.push_back(std::make_unique<HtmlReportChannel>());
    channels.push_back(std::make_unique<PdfReportChannel>());
    channels.push_back(std::make_unique<CsvReportChannel>(appendToCSV));
    channels.push_back(std::make_unique<GoogleSheetChannel>(GetObject()));
}

/// An e-mail may still be waiting for its report.
void QuizReporter::OnQuit() { Finish(); }

void QuizReporter::Finish() {
    if (!IsWriting()) return;
    The().showOrders++;
    The().disk.Finish();
    RunPosted();
}

void QuizReporter::CreateReport() { Create(NewUuid()); }

void QuizReporter::CreateFinalReport() {
    if (QuizManager::Instance()) Create(IdOfEnd(QuizManager::The()));
}

void QuizReporter::Create(std::string reportId) {
    QuizManager* quiz = QuizManager::Instance();
    if (!ReportsAllowed() || !quiz) return;
    Log::Info("[QuizReporter] Creating report");
    QuizReporter& self = *Instance();
    const QuizSettings& settings = quiz->quizSettings;
    auto dataFor = [&](ReportReader reader) {
        auto data = std::make_shared<QuizReportData>(QuizReportData::Build(*quiz, settings, reader));
        data->reportId = reportId;
        return data;
    };
    auto data = dataFor(ReportReader::Trusted);
    auto dataForTour = IsMailedByTour(settings.report) ? dataFor(ReportReader::Other) : nullptr;
    ReportReceipt receipt(reportId);
    self.lacksFile = false;
    self.isInterim = quiz->Clock().IsRunning();
    for (auto& channel : self.channels) {
        if (!channel->IsEnabled(settings) || !channel->IsAllowed(Customization::Get().appQuestionSettings)) continue;
        IQuizReportChannel::Writing write, forTour;
        try {
            write = channel->Generate(data, settings);
            if (dataForTour && channel->IsMailed()) forTour = channel->Generate(dataForTour, settings);
        } catch (const std::exception& error) {
            ShowChannelError(channel->ChannelName(), FailureOf(error));
        }
        // After a failure, the last report must not be taken for this one.
        auto work = [write, forTour, receipt, reports = self.lastReports, name = channel->ChannelName(),
                     user = Lower(Trim(data->userName)), folder = ReportFile::UsualFolder()] {
            Written last = std::exchange((*reports)[name], {.user = user, .forTour = forTour});
            // One without a name gets it. One with another name may be another visitor's.
            Path earlier = last.user.empty() || last.user == user ? last.file : Path();
            Path& written = (*reports)[name].file;
            if (!write || !(written = receipt.Find(name)).empty()) return;
            try {
                // Several players may add to one table, or find the same free name.
                std::filesystem::create_directories(folder);
                FolderLock turn;
                turn.Await(folder);
                ReportText report = write(earlier);
                receipt.Add(name, report);
                WriteFileOrThrow(report.file, report.content);
                Log::Info("[QuizReporter] Saved {}", (written = report.file).string());
            } catch (const std::filesystem::filesystem_error& error) {
                throw Failed(WhyNotWritten(error.code().value(), error.path1().string()));
            }
        };
        self.disk.Do(std::move(work), [&self, name = channel->ChannelName()](const Failure& failure) {
            self.lacksFile |= IsOfDevice(failure);
            ShowChannelError(name, failure);
        });
    }
}

const QuizReporter::Written* QuizReporter::FirstOf(const LastReports& reports,
                                                   std::initializer_list<const char*> channels) {
    for (const char* name : channels)
        if (auto found = reports.find(name); found != reports.end() && !found->second.file.empty())
            return &found->second;
    return nullptr;
}

void QuizReporter::ShowWebReport() {
    if (!ReportsAllowed()) return;
    QuizReporter& self = *Instance();
    QuizManager* quiz = QuizManager::Instance();
    if (quiz) quiz->EndIfCompleted();
    bool goesOn = quiz && quiz->Clock().IsRunning();
    auto page = std::make_shared<std::optional<std::string>>();
    auto read = [page, reports = self.lastReports] {
        if (auto* written = FirstOf(*reports, {"html"})) *page = ReadFile(written->file);
    };
    self.disk.Do(std::move(read), [&self, page, goesOn, order = ++self.showOrders](auto&) {
        if (order != self.showOrders) return;
        if (!*page && goesOn) return Log::Info("[ShowReport] The quiz goes on: there is no report yet");
        if (!*page) return ShowReporterError("[ShowReport] No report found, make sure the report is created first");
        if (!WebViewHolder::Instance()) return ShowReporterError("[ShowReport] This player shows no web pages");
        self.shown = WebViewHolder::The().ShowHtmlView(**page);
    });
}

void QuizReporter::HideReport() {
    if (!ReportsAllowed()) return;
    The().showOrders++;
    if (WebViewHolder::Instance()) WebViewHolder::The().HideWebView();
}

void QuizReporter::EmailReport() {
    QuizManager* quiz = QuizManager::Instance();
    if (!Instance() || !quiz || quiz->IsAside()) return;
    quiz->EndIfCompleted();
    if (quiz->Clock().IsRunning() && !The().isInterim)
        return Log::Info("[EmailReport] The quiz goes on: no e-mail is sent yet");
    bool answered = std::ranges::any_of(quiz->questions, [](auto& question) { return question->result.answered; });
    const Report& settings = quiz->quizSettings.report;
    auto email = std::make_shared<EmailManager::Email>(EmailFor(settings));
    auto attach = [email, byTour = IsMailedByTour(settings), reports = The().lastReports] {
        const Written* report = FirstOf(*reports, {"pdf", "html"});
        if (!report || (byTour && !report->forTour)) return;
        ReportText attached = byTour ? report->forTour({}) : ReportText{.file = report->file};
        email->attachFileName = attached.file.filename().string();
        email->attachFile = report->file;
        email->attachContent = std::move(attached.content);
    };
    The().disk.Do(std::move(attach), [email, answered](const Failure& error) {
        if (error) return ShowReporterError("[EmailReport] " + error.ForLog());
        if (email->attachFile.empty())
            return ShowReporterError("[EmailReport] No report found, make sure the report is created first");
        if (!answered) return Log::Info("[EmailReport] Nobody has answered a question: no e-mail is sent");
        if (email->toEmail.empty())
            return ShowReporterError(
                "[EmailReport] No 'emailto' value found in the report section of the \"settings\". Email not sent.");
        if (EmailManager::Instance()) EmailManager::The().SendEmail(*email);
    });
}

void QuizReporter::ResetLastReport() {
    if (!Instance()) return;
    The().lastReports = std::make_shared<LastReports>();
    The().lacksFile = The().isInterim = false;
}

} // namespace lumora
