#include "services/telemetry/GoogleAnalytics.h"

#include "engine/base/Log.h"
#include "engine/base/Random.h"
#include "engine/net/Http.h"
#include "engine/scene/Object.h"
#include "foundation/edition/ServiceSettings.h"
#include "foundation/ports/AppInfo.h"
#include "foundation/preferences/Consent.h"

#include <nlohmann/json.hpp>

namespace lumora {

void GoogleAnalytics::Build() {
    const ServiceSettings& services = ServiceSettings::Get();
    if (Customization::Get().appSettings.useAnalytics && !services.measurementUrl.empty() &&
        !services.measurementId.empty())
        Object::Create("GoogleAnalytics").Add<GoogleAnalytics>();
}

Routine GoogleAnalytics::SendEvent(std::string name) {
    co_await Until(Consent::ToTracking);
    const ServiceSettings& services = ServiceSettings::Get();
    bool nameless = Customization::Get().appSettings.anonymizeData;
    Json event{{"name", name}, {"parameters", Json::object()}};
    Json payload{{"client_id", nameless ? NewUuid() : AppInfo::userDeviceId}, {"events", Json::array({event})}};
    HttpRequest request{.address = Address::OfProgram(
                            fmt::format("{}?api_secret={}&measurement_id={}", services.measurementUrl,
                                        EscapeUrl(services.measurementSecret), EscapeUrl(services.measurementId))),
                        .method = "POST",
                        .body = WriteJson(payload),
                        .headers = {{"Content-Type", "application/json"}},
                        .timeout = 20};
    HttpResponse answer = co_await Http::Send(std::move(request));
    if (answer.Ok())
        Log::Info("[GoogleAnalytics] Event sent");
    else
        Log::Info("[GoogleAnalytics] Error sending the event: {}", answer.error);
}

} // namespace lumora
