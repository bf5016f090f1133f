#include "learning/reports/QuizReporter.h"

#include "engine/base/Digests.h"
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
#include "scripts/LUMOCommands.h"
#include "services/EmailManager.h"
#include "ui/web/WebViewHolder.h"

namespace lumora {

namespace {

bool ReportsAllowed() { return QuizReporter::Instance() && Customization::Get().appQuestionSettings.allowReports; }

void ShowReporterError(std::string_view message) { QuizUtils::ShowError(message, "[QuizReporter]"); }

void ShowChannelError(const std::string& reason) {
    if (reason.empty()) return;
    Log::Error("[QuizReporter] A report is not saved: {}", reason);
    Dialogs::Get().ShowError(LanguageTools::GetTranslation("Reason/NotSaved"),
                             LanguageTools::GetTranslation("Report/Failed"), 0, {}, {}, "red");
}

/// The whole e-mail without its attachment. Values that the tour leaves out come from the edition.
EmailManager::Email EmailFor(const Report& report) {
    const AppSettings& edition = Customization::Get().appSettings;
    auto either = [](const std::string& own, const std::string& usual) { return own.empty() ? usual : own; };
    EmailManager::Email email{.subject = report.emailsubject,
                              .textBody = report.emailbody,
                              .fromEmail = either(report.emailfrom, edition.emailFrom),
                              .replyEmail = either(report.emailreplyto, edition.emailReplyTo)};
    for (const std::string& part : Split(Replace(either(report.emailto, edition.emailTo), ";", ","), ","))
        if (!Trim(part).empty()) email.toEmail.emplace_back(Trim(part));
    return email;
}

/// An id for the quiz's end, made from data in the snapshot: so it is the same for the same answers in the same run of
/// the quiz.
std::string IdOfEnd(const QuizManager& quiz) {
    std::string end = QuizStateStore::GetSnapshotPath().string() + WriteIsoTime(quiz.session.StartTimeUtc());
    for (auto& question : quiz.questions)
        for (auto& attempt : question->result.attempts) end += WriteIsoTime(attempt.wallClockTime);
    return Sha256(end).substr(0, 32);
}

} // namespace

QuizReporter& QuizReporter::Build() {
    const std::pair<const char*, void (*)()> commands[] = {{"quiz.createReport", CreateReport},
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
void QuizReporter::OnQuit() {
    if (!disk.Busy()) return;
    showOrders++;
    disk.Finish();
    RunPosted();
}

void QuizReporter::CreateReport() { Create(NewUuid()); }

void QuizReporter::CreateFinalReport() {
    if (QuizManager::Instance()) Create(IdOfEnd(*QuizManager::Instance()));
}

void QuizReporter::Create(std::string reportId) {
    QuizManager* quiz = QuizManager::Instance();
    if (!ReportsAllowed() || !quiz) return;
    Log::Info("[QuizReporter] Creating report");
    QuizReporter& self = *Instance();
    const QuizSettings& settings = quiz->quizSettings;
    auto data = std::make_shared<QuizReportData>(QuizReportData::Build(*quiz, settings));
    data->reportId = reportId;
    ReportReceipt receipt(std::move(reportId));
    self.lacksFile = false;
    for (auto& channel : self.channels) {
        if (!channel->IsEnabled(settings) || !channel->IsAllowed(Customization::Get().appQuestionSettings)) continue;
        IQuizReportChannel::Writing write;
        try {
            write = channel->Generate(data, settings);
        } catch (const std::exception& error) {
            ShowChannelError(fmt::format("{}: {}", channel->ChannelName(), error.what()));
        }
        // After a failure, the last report must not be taken for this one.
        auto lacksFile = std::make_shared<bool>();
        auto work = [write, receipt, lacksFile, paths = self.reportPaths, name = channel->ChannelName()] {
            Path& written = (*paths)[name];
            Path earlier = std::exchange(written, {});
            if (!write || !(written = receipt.Find(name)).empty()) return;
            ReportText report = write(earlier);
            receipt.Add(name, report);
            *lacksFile = true;
            WriteFileOrThrow(report.file, report.content);
            *lacksFile = false;
            Log::Info("[QuizReporter] Saved {}", (written = report.file).string());
        };
        self.disk.Do(std::move(work), [&self, lacksFile](const std::string& reason) {
            self.lacksFile |= *lacksFile;
            ShowChannelError(reason);
        });
    }
}

void QuizReporter::WhenWritten(std::vector<std::string> names, std::function<void(const Path&)> then) {
    auto found = std::make_shared<Path>();
    auto find = [found, names = std::move(names), paths = reportPaths] {
        for (const std::string& name : names)
            if (found->empty()) *found = (*paths)[name];
    };
    disk.Do(std::move(find), [found, then = std::move(then)](auto&) { then(*found); });
}

void QuizReporter::ShowWebReport() {
    if (!ReportsAllowed()) return;
    QuizReporter& self = *Instance();
    self.WhenWritten({"html"}, [&self, order = ++self.showOrders](const Path& file) {
        if (order != self.showOrders) return;
        auto page = ReadFile(file);
        if (!page) return ShowReporterError("[ShowReport] No report found, make sure the report is created first");
        if (!WebViewHolder::Instance()) return ShowReporterError("[ShowReport] This player shows no web pages");
        WebViewHolder::Instance()->ShowHtmlView(*page);
    });
}

void QuizReporter::HideReport() {
    if (!ReportsAllowed()) return;
    Instance()->showOrders++;
    if (WebViewHolder::Instance()) WebViewHolder::Instance()->HideWebView();
}

void QuizReporter::EmailReport() {
    if (!Instance() || !QuizManager::Instance()) return;
    auto send = [email = EmailFor(QuizManager::Instance()->quizSettings.report)](const Path& file) mutable {
        if (file.empty())
            return ShowReporterError("[EmailReport] No report found, make sure the report is created first");
        if (email.toEmail.empty())
            return ShowReporterError(
                "[EmailReport] No 'emailto' value found in the report section of the \"settings\". Email not sent.");
        email.attachFileName = file.filename().string();
        email.attachFile = file;
        if (EmailManager::Instance()) EmailManager::Instance()->SendEmail(email);
    };
    Instance()->WhenWritten({"pdf", "html"}, std::move(send));
}

void QuizReporter::ResetLastReport() {
    if (!Instance()) return;
    Instance()->reportPaths = std::make_shared<ReportPaths>();
    Instance()->lacksFile = false;
}

} // namespace lumora
