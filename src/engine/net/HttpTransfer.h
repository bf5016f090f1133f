#pragma once

#include "engine/net/HttpDelivery.h"

#include <curl/curl.h>

#include <atomic>

namespace lumora {

/// A request on its way through the web. It lives on the thread that moves all transfers.
class HttpTransfer {
public:
    HttpTransfer(HttpRequest request, HttpDelivery delivery);
    ~HttpTransfer();
    HttpTransfer(const HttpTransfer&) = delete;
    HttpTransfer& operator=(const HttpTransfer&) = delete;

    CURL* Handle() const { return handle; }
    /// Delivers the answer, or the failure.
    void Finish(CURLcode result);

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
    void ReadHeader(std::string_view line);
    bool ReadBody(std::string_view part);
    void Judge(CURLcode result);
    void Fail(HttpResponse::Failure failure, std::string reason);

    HttpRequest request;
    HttpDelivery delivery;
    HttpResponse response;
    std::unique_ptr<FileWriter> file;
    CURL* handle = curl_easy_init();
    curl_slist* headers = nullptr;
    char details[CURL_ERROR_SIZE] = "";
};

} // namespace lumora
