#include "engine/net/HttpThread.h"

namespace lumora {

namespace {

/// As many connections as browsers open. More would overflow the queue of a small server, and the system tries again
/// only after a second.
constexpr long ConnectionsPerServer = 6;

} // namespace

HttpThread& HttpThread::Get() {
    // Never destroyed, as a request may be dropped while the program ends. The thread itself ends before the things
    // that it uses.
    static auto* instance = new HttpThread;
    static struct AtExit {
        ~AtExit() { instance->Shutdown(); }
    } atExit;
    return *instance;
}

HttpThread::HttpThread() {
    curl_global_init(CURL_GLOBAL_DEFAULT);
    multi = curl_multi_init();
    curl_multi_setopt(multi, CURLMOPT_MAX_HOST_CONNECTIONS, ConnectionsPerServer);
}

uint64_t HttpThread::Start(std::unique_ptr<HttpTransfer> transfer) {
    uint64_t number = ++lastNumber;
    Give(number, std::move(transfer));
    std::lock_guard lock(mutex);
    if (!thread.joinable()) thread = std::thread([this] { Run(); });
    return number;
}

void HttpThread::Abort(uint64_t number) { Give(number, nullptr); }

void HttpThread::Give(uint64_t number, std::unique_ptr<HttpTransfer> order) {
    std::lock_guard lock(mutex);
    orders.emplace_back(number, std::move(order));
    curl_multi_wakeup(multi);
}

void HttpThread::Shutdown() {
    {
        std::lock_guard lock(mutex);
        if (!thread.joinable()) return;
        ending = true;
        curl_multi_wakeup(multi);
    }
    thread.join();
    for (auto& [number, transfer] : transfers) curl_multi_remove_handle(multi, transfer->Handle());
    transfers.clear();
    orders.clear();
    ending = false;
}

void HttpThread::Run() {
    while (TakeOrders()) {
        int running = 0;
        curl_multi_perform(multi, &running);
        FinishTransfers();
        curl_multi_poll(multi, nullptr, 0, 60000, nullptr);
    }
}

bool HttpThread::TakeOrders() {
    decltype(orders) taken;
    {
        std::lock_guard lock(mutex);
        if (ending) return false;
        taken.swap(orders);
    }
    for (auto& [number, transfer] : taken) {
        if (transfer) {
            curl_multi_add_handle(multi, transfer->Handle());
            transfers[number] = std::move(transfer);
        } else if (auto aborted = transfers.find(number); aborted != transfers.end()) {
            curl_multi_remove_handle(multi, aborted->second->Handle());
            transfers.erase(aborted);
        }
    }
    return true;
}

void HttpThread::FinishTransfers() {
    int left = 0;
    while (CURLMsg* message = curl_multi_info_read(multi, &left)) {
        if (message->msg != CURLMSG_DONE) continue;
        CURL* handle = message->easy_handle;
        CURLcode result = message->data.result;
        auto finished = std::find_if(transfers.begin(), transfers.end(),
                                     [&](auto& entry) { return entry.second->Handle() == handle; });
        curl_multi_remove_handle(multi, handle);
        finished->second->Finish(result);
        transfers.erase(finished);
    }
}

} // namespace lumora
