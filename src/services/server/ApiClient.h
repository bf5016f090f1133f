#pragma once

#include "engine/net/Http.h"

#include <memory>

namespace lumora {

struct ApiResponse {
    bool success = false;
    /// 200 for every success; 0 when no answer came, or nothing could be sent.
    int statusCode = 0;
    /// The answer's body, also that of an error.
    std::string body;
    /// For the log; contains no secrets.
    std::string error;

    static ApiResponse Ok(std::string body) { return {true, 200, std::move(body), {}}; }
    static ApiResponse Fail(std::string error, int status = 0, std::string body = {}) {
        return {false, status, std::move(body), std::move(error)};
    }
};

/// Carries calls to the server. Every call gets exactly one answer, whatever happens.
class IApiTransport {
public:
    virtual ~IApiTransport() = default;
    /// Sends JSON, with a signature.
    virtual Pending<ApiResponse> Post(std::string address, std::string body) = 0;
    virtual Pending<ApiResponse> Get(std::string address) = 0;
};

/// Uses HTTP. When the server refuses a signature because of its time, the call is signed again by the server's clock,
/// once.
class HttpTransport : public IApiTransport {
public:
    Pending<ApiResponse> Post(std::string address, std::string body) override;
    Pending<ApiResponse> Get(std::string address) override;

    /// In seconds.
    static constexpr double timeout = 20;
};

/// Calls of the edition's server: `ApiResponse answer = co_await ApiClient::Post(ApiConfig::ConfigEndpoint(), json);`
class ApiClient {
public:
    static Pending<ApiResponse> Post(std::string address, std::string body) {
        return transport->Post(std::move(address), std::move(body));
    }
    static Pending<ApiResponse> Get(std::string address) { return transport->Get(std::move(address)); }

    /// For self-tests. Null: HTTP again. Calls that are under way go on with the old transport.
    static void SetTransport(std::shared_ptr<IApiTransport> other) {
        transport = other ? std::move(other) : std::make_shared<HttpTransport>();
    }
    static std::shared_ptr<IApiTransport> Transport() { return transport; }

private:
    static inline std::shared_ptr<IApiTransport> transport = std::make_shared<HttpTransport>();
};

} // namespace lumora
