#include "services/server/ApiClient.h"

#include "services/server/ApiSigning.h"

namespace lumora {

namespace {

using Giver = Pending<ApiResponse>::Giver;

/// A call to the server. It ends when its answer is dropped.
struct Call {
    std::string address, body;
    Pending<HttpResponse> sending;
};

ApiResponse ResponseOf(const HttpResponse& answer) {
    return answer.Ok() ? ApiResponse::Ok(answer.body)
                       : ApiResponse::Fail(answer.error.ForLog(), answer.status, answer.body);
}

void SendSigned(const std::weak_ptr<Call>& weak, const Giver& giver, bool again) {
    auto call = weak.lock();
    if (!call) return;
    HttpRequest request;
    try {
        request = ApiSigning::SignedPost(call->address, call->body);
    } catch (const std::exception& fault) {
        return giver.Give(ApiResponse::Fail(fault.what()));
    }
    request.timeout = HttpTransport::timeout;
    call->sending = Http::Send(std::move(request));
    call->sending.Then([weak, giver, again](const HttpResponse& answer) {
        if (again && ApiSigning::LearnClock(answer)) return SendSigned(weak, giver, false);
        giver.Give(ResponseOf(answer));
    });
}

} // namespace

Pending<ApiResponse> HttpTransport::Post(std::string address, std::string body) {
    auto call = std::make_shared<Call>(Call{std::move(address), std::move(body), {}});
    auto [answer, giver] = Pending<ApiResponse>::Create([call] {});
    SendSigned(call, giver, true);
    return std::move(answer);
}

Pending<ApiResponse> HttpTransport::Get(std::string address) {
    auto call = std::make_shared<Call>();
    auto [answer, giver] = Pending<ApiResponse>::Create([call] {});
    call->sending = Http::Get(Address::OfProgram(address), timeout);
    call->sending.Then([giver = giver](const HttpResponse& response) { giver.Give(ResponseOf(response)); });
    return std::move(answer);
}

} // namespace lumora
