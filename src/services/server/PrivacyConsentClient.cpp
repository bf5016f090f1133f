#include "services/server/PrivacyConsentClient.h"

#include "engine/base/Log.h"
#include "foundation/edition/Customization.h"
#include "foundation/preferences/Consent.h"
#include "services/server/ApiConfig.h"
#include "services/server/ApiSigning.h"

#include <nlohmann/json.hpp>

namespace lumora {

void PrivacyConsentClient::Awake() {
    if (Claim(*this)) Open(Folders::Data() / "UnsentConsent");
}

void PrivacyConsentClient::SubmitConsent(Json record) {
    record["edition"] = Customization::Get().Name();
    Add(std::move(record));
}

std::optional<HttpRequest> PrivacyConsentClient::RequestFor(const Json& content) {
    if (!ApiConfig::IsV2Enabled() || !IsOwn(content)) return {};
    Json record = content;
    record.erase("edition"); // only for this device
    // A user who refuses or withdraws consent is identified only by the digest in "unique_id".
    if (!Consent::ToData())
        for (auto* name : {"serial_number", "custom_id"}) record[name] = "";
    return ApiSigning::SignedPost(ApiConfig::ConsentEndpoint(), WriteJson(record));
}

Outbox::Outcome PrivacyConsentClient::Judge(const Json&, const HttpResponse& answer) {
    if (answer.Ok()) {
        Log::Info("[PrivacyConsentClient] Consent submitted successfully");
        return Outcome::Delivered;
    }
    Log::Info("[PrivacyConsentClient] Submit failed: {}", answer.error);
    // A refused signature may be valid next time: with the server's clock, or with the key of an updated edition.
    return ApiSigning::LearnClock(answer) || answer.status == 401 ? Outcome::Later : UsualOutcome(answer);
}

} // namespace lumora
