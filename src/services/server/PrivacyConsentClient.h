#pragma once

#include "services/Outbox.h"

namespace lumora {

/// Tells the edition's server what each user has decided about their data, one record after the other. Without the
/// signed interface the records wait.
class PrivacyConsentClient : public Outbox, public Singleton<PrivacyConsentClient> {
public:
    void Awake() override;
    /// As PrivacySettings::PolicyConsent makes it.
    void SubmitConsent(Json record) { Add(std::move(record)); }

private:
    std::optional<HttpRequest> RequestFor(const Json& content) override;
    Outcome Judge(const Json& content, const HttpResponse& answer) override;
};

} // namespace lumora
