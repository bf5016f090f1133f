#pragma once

#include "engine/base/OrderedMap.h"
#include "engine/scene/Component.h"
#include "services/server/ApiClient.h"

#include <memory>
#include <string>

namespace lumora {

/// How one part of the server behaves, and the requests that it got.
struct MockEndpoint {
    ApiResponse response = ApiResponse::Ok("{}");
    double delaySeconds = 0;
    /// If true, the answer never comes.
    bool simulateTimeout = false;
    bool simulateNetworkError = false;

    int callCount = 0;
    /// Empty for a GET request.
    std::string lastRequestBody;
};

/// Answers requests to the edition's server inside the program. Nothing is sent.
class MockTransport : public IApiTransport {
public:
    /// Delayed answers only come while `host` exists.
    explicit MockTransport(Component& host) : host(host) {}
    /// Sets the endpoint for addresses that contain this text. If several match, the first one is used. Using the same
    /// text again replaces its endpoint.
    MockTransport& When(std::string_view addressFragment, std::shared_ptr<MockEndpoint> endpoint);

    Pending<ApiResponse> Post(std::string address, std::string body) override;
    Pending<ApiResponse> Get(std::string address) override { return Post(std::move(address), {}); }

private:
    Ref<Component> host;
    OrderedMap<std::shared_ptr<MockEndpoint>> endpoints;
};

} // namespace lumora
