#pragma once

#include "engine/net/HttpTransfer.h"

#include <map>
#include <mutex>
#include <optional>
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

    /// Real seconds. A request that a small server has not answered by then no longer holds back the next ones, and a
    /// connection that has not come by then gets a second one beside it.
    static inline std::atomic<double> patience = 0.2;

private:
    /// What a server's answers have told about it.
    struct Server {
        /// Whether the server closes each connection after its answer.
        bool closes = false;
        /// Seconds to the quickest answer so far.
        double timeToAnswer = 1;
        /// How many requests may still stand in the server's queue.
        int unanswered = 0;

        bool HasRoom() const;
    };
    struct Entry {
        std::unique_ptr<HttpTransfer> transfer;
        Server* server = nullptr;
        std::optional<std::chrono::steady_clock::time_point> begun;

        bool MayStandInQueue() const;
    };

    HttpThread();
    void Give(uint64_t number, std::unique_ptr<HttpTransfer> order);
    void Run();
    bool TakeOrders();
    void BeginTransfers();
    void FinishTransfers();
    int AskAgain();
    void Leave(const Entry& entry);

    CURLM* multi = nullptr;
    std::mutex mutex;
    std::thread thread;
    bool ending = false;
    /// By number: a transfer to start, or null for one to abort.
    std::vector<std::pair<uint64_t, std::unique_ptr<HttpTransfer>>> orders;
    uint64_t lastNumber = 0;
    /// The transfers that are under way or wait, in the order in which they came. Only the thread itself touches them
    /// and the servers.
    std::map<uint64_t, Entry> transfers;
    std::map<std::string, Server> servers;
};

} // namespace lumora
