/*
 * Answers each request from a table of endpoints: the first entry whose text occurs in the address
 * records the call, and its settings decide whether the answer fails, comes late or never comes.
 */
#include "editions/workshop/server/MockTransport.h"

#include "engine/base/Log.h"

#include <algorithm>

namespace lumora {

MockTransport& MockTransport::When(std::string_view addressFragment, std::shared_ptr<MockEndpoint> endpoint) {
    endpoints[addressFragment] = std::move(endpoint);
    return *this;
}

Pending<ApiResponse> MockTransport::Post(std::string address, std::string body) {
    auto found =
        std::ranges::find_if(endpoints, [&](auto& entry) { return address.find(entry.first) != address.npos; });
    if (found == endpoints.end()) {
        std::string error = "No mock configured for: " + address;
        Log::Warning("[MockTransport] {}", error);
        return Pending<ApiResponse>::Of(ApiResponse::Fail(std::move(error)));
    }
    MockEndpoint& endpoint = *found->second;
    endpoint.lastRequestBody = std::move(body);
    endpoint.callCount++;
    auto [answer, giver] = Pending<ApiResponse>::Create();
    // The call is already counted here, so a test can also check requests that get no answer.
    if (endpoint.simulateTimeout) return std::move(answer);
    ApiResponse response =
        endpoint.simulateNetworkError ? ApiResponse::Fail("Simulated network error") : endpoint.response;
    // If the host is already gone, a delayed answer is given at once.
    if (endpoint.delaySeconds > 0 && host)
        host->After(endpoint.delaySeconds, [giver = giver, response] { giver.Give(response); });
    else
        giver.Give(std::move(response));
    return std::move(answer);
}

} // namespace lumora
