#pragma once

#include "engine/net/HttpDelivery.h"

#include <curl/curl.h>

#include <atomic>
#include <chrono>

namespace lumora {

/// A request on its way through the web. It lives on the thread that moves all transfers.
class HttpTransfer {
public:
    /// `url` is the request's address as curl takes it.
    HttpTransfer(HttpRequest request, const std::string& url, HttpDelivery delivery);
    ~HttpTransfer();
    HttpTransfer(const HttpTransfer&) = delete;
    HttpTransfer& operator=(const HttpTransfer&) = delete;

    CURL* Handle() const { return handle; }
    /// The handle of the second connection for the same request, or null.
    CURL* OtherHandle() const { return other; }
    /// Real seconds for which the server's machine has not answered a new connection. 0 when no connection is missing.
    double Connecting() const;
    /// Makes a handle that asks for a second connection. Call it once. The connection that comes first carries the
    /// request, and the other one ends unused.
    CURL* AskAgain();

    const HttpRequest& Request() const { return request; }
    /// Whether the answer has begun to arrive.
    bool Answered() const { return answered; }
    /// Whether the server closes the connection after this answer.
    bool ServerCloses() const;
    /// Seconds from opening the connection, or from sending the request on an old one, to the answer.
    double TimeToAnswer() const;
    /// Delivers the answer, or the failure. False when the other handle still carries the request.
    bool Finish(CURL* finished, CURLcode result);

    /// Real seconds for which a server may stay silent, for requests without a limit of their own.
    static inline std::atomic<long> patience = 30;

private:
    template <class T> void Set(CURLoption option, T value) { curl_easy_setopt(handle, option, value); }
    bool Uploads() const { return !request.body.empty() || request.method == "POST" || request.method == "PUT"; }
    /// Whether the server has refused: the body is then its explanation, not the file that was asked for.
    bool Refused() const;
    void SetMethod();
    void SetHeaders();
    void SetLimits();
    void WatchConnection();
    bool Carries(CURL* connected, const char* machine);
    static std::string ServerBehindProxy(CURL* asking);
    curl_socket_t Connect(const curl_sockaddr& machine);
    void ReadHeader(std::string_view line);
    bool ReadBody(std::string_view part);
    void Judge(CURLcode result);

    HttpRequest request;
    /// Narrower than the address's own once a server has answered.
    TourReach reach;
    HttpDelivery delivery;
    HttpResponse response;
    std::unique_ptr<FileWriter> file;
    CURL *handle = curl_easy_init(), *other = nullptr;
    std::chrono::steady_clock::time_point askedForConnection;
    /// The request or a redirect has led to a machine that may not be asked.
    bool forbidden = false;
    bool connecting = false, connected = false, answered = false;
    curl_slist* headers = nullptr;
    char details[CURL_ERROR_SIZE] = "";
};

} // namespace lumora
