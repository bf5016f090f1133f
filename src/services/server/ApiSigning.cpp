#include "services/server/ApiSigning.h"

#include "engine/base/Clock.h"
#include "engine/base/Digests.h"
#include "engine/base/Json.h"
#include "engine/base/Pattern.h"
#include "services/server/ApiConfig.h"

#include <fmt/format.h>
#include <nlohmann/json.hpp>

#include <stdexcept>

namespace lumora {

static int64_t LocalSeconds() { return Time::Wall().time_since_epoch() / std::chrono::seconds(1); }

std::string ApiSigning::BuildCanonical(std::string_view scope, std::string_view method, std::string_view path,
                                       int64_t timestamp, std::string_view body) {
    return fmt::format("v1|{}|{}|{}|{}|{}", scope, method, path, timestamp, Sha256(body));
}

HttpRequest ApiSigning::SignedPost(const std::string& address, std::string body) {
    static const Pattern parts(R"(^https?://[^/?#]+([^?#]*)(\?[^#]*)?)", Pattern::IgnoreCase);
    auto found = parts.Find(address);
    if (!found) throw std::runtime_error("The server's address is no web address");
    std::string path = ((*found)[1].empty() ? "/" : (*found)[1]) + (*found)[2];
    int64_t timestamp = LocalSeconds() + ApiConfig::ClockSkewOffset();
    std::string signature =
        HmacSha256(ApiConfig::DeviceKeyBytes(), BuildCanonical("device", "POST", path, timestamp, body));
    return {.address = Address::OfProgram(address),
            .method = "POST",
            .body = std::move(body),
            .headers = {{"Content-Type", "application/json"},
                        {"X-App-Name", ApiConfig::AppSlug()},
                        {"X-Timestamp", std::to_string(timestamp)},
                        {"X-Signature", signature}}};
}

bool ApiSigning::LearnClock(const HttpResponse& answer) {
    auto refusal = answer.status == 401 ? ParseJson(answer.body) : std::nullopt;
    std::string reason;
    if (!refusal || !refusal->is_object() || !Fill(*refusal, "reason", reason) || reason != "clock_skew") return false;
    const Json* time = FindMember(*refusal, "server_time");
    constexpr int64_t latest = 253402300799; // the year 9999
    if (!time || !time->is_number_integer()) return false;
    if (auto seconds = time->get<int64_t>(); seconds <= 0 || seconds > latest) return false;
    ApiConfig::SetClockSkewOffset(time->get<int64_t>() - LocalSeconds());
    return true;
}

} // namespace lumora
