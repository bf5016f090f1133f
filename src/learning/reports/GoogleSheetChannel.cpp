#include "learning/reports/GoogleSheetChannel.h"

#include "engine/base/Digests.h"
#include "engine/base/Log.h"
#include "foundation/edition/Customization.h"
#include "foundation/storage/Addresses.h"
#include "foundation/storage/PersonalData.h"
#include "foundation/storage/StorageManager.h"
#include "learning/reports/ReportColumns.h"
#include "services/Outbox.h"

#include <nlohmann/json.hpp>

namespace lumora {

class GoogleSheetChannel::UnsentRows : public Outbox {
public:
    void Awake() override { Open(Path(StorageManager::configPath) / "Reports" / "Unsent"); }
    using Outbox::Add;

private:
    std::optional<HttpRequest> RequestFor(const Json& row) override {
        return HttpRequest{.address = row.at("url"),
                           .method = "POST",
                           .body = WriteJson(row.at("body")),
                           .headers = {{"Content-Type", "application/json"}},
                           .reach = TourReach(row.value("origin", ""))};
    }

    Outcome Judge(const Json& row, const HttpResponse& answer) override {
        // Google's scripts answer a request that they have handled with a redirect to their output.
        Outcome outcome = answer.status == 302 ? Outcome::Delivered : UsualOutcome(answer);
        if (outcome != Outcome::Delivered)
            Log::Error("[GoogleSheetChannel] {} did not take a row, which is {}: {}",
                       GetMainAddress(row.at("url").get<std::string>()),
                       outcome == Outcome::Later ? "sent later" : "set aside", answer.error);
        return outcome;
    }
};

GoogleSheetChannel::GoogleSheetChannel(Object& host) : rows(host.Add<UnsentRows>()) {}

IQuizReportChannel::Writing GoogleSheetChannel::Generate(Data data, const QuizSettings& settings) {
    const std::string& url = settings.report.googlesheeturl;
    bool onWeb = IsWebAddress(url);
    if (!onWeb || url.find("%%deploymentid%%") != url.npos) throw std::runtime_error("The spreadsheet has no address");
    ReportRow row(settings.report.googlesheetformat);
    if (row.names.empty()) throw std::runtime_error("The spreadsheet has no columns");
    const AppQuestionSettings& edition = Customization::Get().appQuestionSettings;
    bool isEditions = url == edition.googleSheetUrl;
    const std::string& key =
        isEditions && !edition.googleSheetApiKey.empty() ? edition.googleSheetApiKey : data->hmacKey;
    if (key.empty()) throw std::runtime_error("There is no key to sign the spreadsheet's row with");

    // A server that the tour has chosen gets no more data about the viewer than any other address of the tour.
    if (!isEditions)
        for (std::string& value : row.values)
            if (!PersonalData::MayLeave(value)) value.clear();

    std::string text = WriteJson({{"id", data->reportId},
                                  {"time", FormatUtc("%Y-%m-%dT%H:%M:%SZ")},
                                  {"columns", row.names},
                                  {"values", row.values}});
    // The row may leave in a later run, with another tour open, but still asks for this one.
    std::string origin = isEditions ? "" : TourReach::Current().Origin();
    rows->Add({{"url", url}, {"origin", origin}, {"body", {{"data", text}, {"signature", HmacSha256(key, text)}}}});
    return nullptr;
}

} // namespace lumora
