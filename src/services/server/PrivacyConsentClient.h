#pragma once

#include "services/Outbox.h"

namespace lumora {

/// Sends users' decisions about their data to the edition's server, one record after the other. Without the signed
/// interface the records wait, and so do those of other editions, which have servers of their own.
class PrivacyConsentClient : public Outbox, public Singleton<PrivacyConsentClient> {
public:
    void Awake() override;
    /// `record` is made by PrivacySettings::PolicyConsent.
    void SubmitConsent(Json record);

private:
    std::optional<HttpRequest> RequestFor(const Json& content) override;
    Outcome Judge(const Json& content, const HttpResponse& answer) override;
};

} // namespace lumora
