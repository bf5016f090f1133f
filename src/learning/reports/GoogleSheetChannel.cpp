#include "learning/reports/GoogleSheetChannel.h"

#include "engine/base/Digests.h"
#include "engine/base/Log.h"
#include "engine/base/Pattern.h"
#include "foundation/edition/Customization.h"
#include "foundation/storage/Addresses.h"
#include "foundation/storage/StorageManager.h"
#include "foundation/values/StoredRecord.h"
#include "learning/reports/ReportColumns.h"
#include "services/Outbox.h"
#include "state/tour/TourState.h"

namespace lumora {

namespace {

struct UnsentRow {
    /// The spreadsheet's address, and the text of its limits.
    std::string url, origin;
    Json body;
    /// The edition whose own spreadsheet it is; empty for a tour's.
    std::string edition;
};

void VisitMembers(UnsentRow& row, auto visit) {
    visit("url", row.url);
    visit("origin", row.origin);
    visit("body", row.body);
    visit("edition", row.edition);
}

} // namespace

class GoogleSheetChannel::UnsentRows : public Outbox {
public:
    void Awake() override { Open(Path(StorageManager::configPath) / "Reports" / "Unsent"); }
    void Add(const UnsentRow& row) { Outbox::Add(StoredRecord::Write(row)); }

private:
    std::optional<HttpRequest> RequestFor(const Json& content) override {
        auto row = StoredRecord::Read<UnsentRow>(content);
        Address sheet = Address::Kept(row.url, row.origin);
        // The edition may have got another address or key since the row was written.
        if (!row.edition.empty() && row.edition == Customization::Get().Name()) {
            const AppQuestionSettings& edition = Customization::Get().appQuestionSettings;
            if (IsWebAddress(edition.googleSheetUrl)) sheet = Address::OfProgram(edition.googleSheetUrl);
            if (!edition.googleSheetApiKey.empty())
                row.body["signature"] = HmacSha256(edition.googleSheetApiKey, row.body.value("data", ""));
        }
        return HttpRequest{.address = sheet,
                           .method = "POST",
                           .body = WriteJson(row.body),
                           .headers = {{"Content-Type", "application/json"}}};
    }

    Outcome Judge(const Json& content, const HttpResponse& answer) override {
        bool isEditions = !content.value("edition", "").empty();
        Outcome outcome = isEditions ? OutcomeAtEditions(answer) : UsualOutcome(answer);
        // Google's scripts answer a request that they have handled with a redirect to their output. Those that not
        // everybody may use lead to a login instead.
        if (answer.status == 302) outcome = LeadsToLogin(answer) ? Outcome::NextStart : Outcome::Delivered;
        if (outcome != Outcome::Delivered)
            Log::Error("[GoogleSheetChannel] {} did not take a row, which is {}: {}", GetMainAddress(answer.address),
                       outcome == Outcome::Refused ? "set aside" : "sent later", answer.error);
        return outcome;
    }

    static bool LeadsToLogin(const HttpResponse& answer) {
        static const Pattern login(R"(^[^?]*(login|\bsign[-_]?in)\b)", Pattern::IgnoreCase);
        return login.Matches(answer.Header("Location"));
    }
};

GoogleSheetChannel::GoogleSheetChannel(Object& host) : rows(host.Add<UnsentRows>()) {}

IQuizReportChannel::Writing GoogleSheetChannel::Generate(Data data, const QuizSettings& settings) {
    const std::string& url = settings.report.googlesheeturl;
    bool onWeb = IsWebAddress(url);
    if (!onWeb || url.find("%%deploymentid%%") != url.npos) throw std::runtime_error("The spreadsheet has no address");
    const AppQuestionSettings& edition = Customization::Get().appQuestionSettings;
    bool isEditions = url == edition.googleSheetUrl;
    ReportRow row(settings.report.googlesheetformat, isEditions ? ReportReader::Trusted : ReportReader::Other);
    if (row.names.empty()) throw std::runtime_error("The spreadsheet has no columns");
    const std::string& key =
        isEditions && !edition.googleSheetApiKey.empty() ? edition.googleSheetApiKey : data->hmacKey;
    if (key.empty()) throw std::runtime_error("There is no key to sign the spreadsheet's row with");

    std::string text = WriteJson({{"id", data->reportId},
                                  {"time", FormatUtc("%Y-%m-%dT%H:%M:%SZ")},
                                  {"columns", row.names},
                                  {"values", row.values}});
    // The row may leave in a later run, with another tour open, but still asks for this one.
    Address sheet = isEditions ? Address::OfProgram(url) : TourState::Named(url);
    if (!sheet) throw std::runtime_error("The spreadsheet's address tells who the viewer is");
    rows->Add({sheet.Text(),
               sheet.Reach().Text(),
               {{"data", text}, {"signature", HmacSha256(key, text)}},
               isEditions ? Customization::Get().Name() : ""});
    return nullptr;
}

} // namespace lumora
