#pragma once

#include "engine/net/HttpTransfer.h"

#include <map>
#include <mutex>
#include <thread>

namespace lumora {

/// Moves all web transfers side by side on one thread, which starts with the first of them.
class HttpThread {
public:
    static HttpThread& Get();

    /// Returns the number under which the transfer can be aborted.
    uint64_t Start(std::unique_ptr<HttpTransfer> transfer);
    void Abort(uint64_t number);
    void Shutdown();

private:
    HttpThread();
    void Give(uint64_t number, std::unique_ptr<HttpTransfer> order);
    void Run();
    bool TakeOrders();
    void FinishTransfers();

    CURLM* multi = nullptr;
    std::mutex mutex;
    std::thread thread;
    bool ending = false;
    /// By number: a transfer to start, or null for one to abort.
    std::vector<std::pair<uint64_t, std::unique_ptr<HttpTransfer>>> orders;
    uint64_t lastNumber = 0;
    /// The transfers that are under way. Only the thread itself touches them.
    std::map<uint64_t, std::unique_ptr<HttpTransfer>> transfers;
};

} // namespace lumora
