#include "learning/reports/GoogleSheetChannel.h"

#include "engine/base/Digests.h"
#include "engine/base/Log.h"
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
};

void VisitMembers(UnsentRow& row, auto visit) {
    visit("url", row.url);
    visit("origin", row.origin);
    visit("body", row.body);
}

} // namespace

class GoogleSheetChannel::UnsentRows : public Outbox {
public:
    void Awake() override { Open(Path(StorageManager::configPath) / "Reports" / "Unsent"); }
    void Add(const UnsentRow& row) { Outbox::Add(StoredRecord::Write(row)); }

private:
    std::optional<HttpRequest> RequestFor(const Json& content) override {
        auto row = StoredRecord::Read<UnsentRow>(content);
        return HttpRequest{.address = Address::Kept(row.url, row.origin),
                           .method = "POST",
                           .body = WriteJson(row.body),
                           .headers = {{"Content-Type", "application/json"}}};
    }

    Outcome Judge(const Json& content, const HttpResponse& answer) override {
        // Google's scripts answer a request that they have handled with a redirect to their output.
        Outcome outcome = answer.status == 302 ? Outcome::Delivered : UsualOutcome(answer);
        if (outcome != Outcome::Delivered)
            Log::Error("[GoogleSheetChannel] {} did not take a row, which is {}: {}",
                       GetMainAddress(StoredRecord::Read<UnsentRow>(content).url),
                       outcome == Outcome::Later ? "sent later" : "set aside", answer.error);
        return outcome;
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
    rows->Add({sheet.Text(), sheet.Reach().Text(), {{"data", text}, {"signature", HmacSha256(key, text)}}});
    return nullptr;
}

} // namespace lumora
