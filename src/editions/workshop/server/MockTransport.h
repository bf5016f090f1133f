#pragma once

#include "engine/base/OrderedMap.h"
#include "engine/scene/Component.h"
#include "services/server/ApiClient.h"

#include <memory>
#include <string>

namespace lumora {

/// How one part of the server behaves, and what it was asked.
struct MockEndpoint {
    ApiResponse response = ApiResponse::Ok("{}");
    double delaySeconds = 0;
    /// No answer ever comes.
    bool simulateTimeout = false;
    bool simulateNetworkError = false;

    int callCount = 0;
    /// Empty for a GET.
    std::string lastRequestBody;
};

/// Answers calls of the edition's server from within the program: nothing is sent.
class MockTransport : public IApiTransport {
public:
    /// Answers that take their time come only while the host lives.
    explicit MockTransport(Component& host) : host(host) {}
    /// For addresses with this text in them; of several, the first one counts. The same text again replaces its
    /// endpoint.
    MockTransport& When(std::string_view addressFragment, std::shared_ptr<MockEndpoint> endpoint);

    Pending<ApiResponse> Post(std::string address, std::string body) override;
    Pending<ApiResponse> Get(std::string address) override { return Post(std::move(address), {}); }

private:
    Ref<Component> host;
    OrderedMap<std::shared_ptr<MockEndpoint>> endpoints;
};

} // namespace lumora
