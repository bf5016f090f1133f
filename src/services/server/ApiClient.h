#pragma once

#include "engine/net/Http.h"

#include <memory>

namespace lumora {

struct ApiResponse {
    bool success = false;
    /// 200 for every success; 0 when no answer came, or nothing could be sent.
    int statusCode = 0;
    /// Also of an error.
    std::string body;
    /// Without any secret; for the log.
    std::string error;

    static ApiResponse Ok(std::string body) { return {true, 200, std::move(body), {}}; }
    static ApiResponse Fail(std::string error, int status = 0, std::string body = {}) {
        return {false, status, std::move(body), std::move(error)};
    }
};

/// What carries calls to the server. Every call gets one answer, whatever happens.
class IApiTransport {
public:
    virtual ~IApiTransport() = default;
    /// JSON, signed.
    virtual Pending<ApiResponse> Post(std::string address, std::string body) = 0;
    virtual Pending<ApiResponse> Get(std::string address) = 0;
};

/// Over HTTP. A signature that the server refuses for its time is renewed by the server's clock, once.
class HttpTransport : public IApiTransport {
public:
    Pending<ApiResponse> Post(std::string address, std::string body) override;
    Pending<ApiResponse> Get(std::string address) override;

    /// Seconds.
    static constexpr double timeout = 20;
};

/// Calls of the edition's server: `ApiResponse answer = co_await ApiClient::Post(ApiConfig::ConfigEndpoint(), json);`
class ApiClient {
public:
    static Pending<ApiResponse> Post(std::string address, std::string body) {
        return transport->Post(std::move(address), std::move(body));
    }
    static Pending<ApiResponse> Get(std::string address) { return transport->Get(std::move(address)); }

    /// For self-tests. Null: HTTP again. Calls under way go on as they began.
    static void SetTransport(std::shared_ptr<IApiTransport> other) {
        transport = other ? std::move(other) : std::make_shared<HttpTransport>();
    }
    static std::shared_ptr<IApiTransport> Transport() { return transport; }

private:
    static inline std::shared_ptr<IApiTransport> transport = std::make_shared<HttpTransport>();
};

} // namespace lumora
