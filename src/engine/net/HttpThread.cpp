#include "engine/net/HttpThread.h"

#include <algorithm>
#include <cmath>

namespace lumora {

using std::chrono::steady_clock;

namespace {

/// As many connections as browsers open.
constexpr long ConnectionsPerServer = 6;
/// The most requests that a small server has yet to answer. It lets five connections wait. When one more comes, the
/// system tries again only after a second, and a tour's films and pages also need connections.
constexpr int MostUnanswered = 3;
/// Seconds to the answer of a quick server. When a server takes longer or is far away, more requests at once save time.
constexpr double QuickServer = 0.02;

std::string ServerOf(const std::string& address) {
    return address.substr(0, address.find('/', address.find("//") + 2));
}

} // namespace

bool HttpThread::Server::HasRoom() const {
    return !closes || timeToAnswer > QuickServer || unanswered < MostUnanswered;
}

bool HttpThread::Entry::MayStandInQueue() const {
    return begun && !transfer->Answered() && steady_clock::now() - *begun < std::chrono::duration<double>(patience);
}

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
    for (auto& [number, entry] : transfers) Leave(entry);
    transfers.clear();
    orders.clear();
    ending = false;
}

void HttpThread::Run() {
    while (TakeOrders()) {
        int running = 0;
        curl_multi_perform(multi, &running);
        FinishTransfers();
        BeginTransfers();
        curl_multi_poll(multi, nullptr, 0, AskAgain(), nullptr);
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
            Server& server = servers[ServerOf(transfer->Request().address.Text())];
            transfers[number] = {std::move(transfer), &server};
        } else if (auto aborted = transfers.find(number); aborted != transfers.end()) {
            Leave(aborted->second);
            transfers.erase(aborted);
        }
    }
    return true;
}

void HttpThread::Leave(const Entry& entry) {
    if (entry.begun) curl_multi_remove_handle(multi, entry.transfer->Handle());
    if (CURL* other = entry.transfer->OtherHandle()) curl_multi_remove_handle(multi, other);
}

void HttpThread::BeginTransfers() {
    for (auto& [name, server] : servers) server.unanswered = 0;
    for (auto& [number, entry] : transfers) entry.server->unanswered += entry.MayStandInQueue();
    for (auto& [number, entry] : transfers) {
        // A request's own time limit counts from here, so a request that has one doesn't wait.
        if (entry.begun || (!entry.server->HasRoom() && entry.transfer->Request().timeout == 0)) continue;
        curl_multi_add_handle(multi, entry.transfer->Handle());
        entry.begun = steady_clock::now();
        entry.server->unanswered++;
    }
}

/// Returns the milliseconds after which the thread has to look again.
int HttpThread::AskAgain() {
    double wait = 60;
    for (auto& [number, entry] : transfers) {
        if (!entry.begun) wait = std::min<double>(wait, patience / 2);
        double connecting = entry.transfer->OtherHandle() ? 0 : entry.transfer->Connecting();
        if (connecting >= patience)
            curl_multi_add_handle(multi, entry.transfer->AskAgain());
        else if (connecting > 0)
            wait = std::min<double>(wait, patience - connecting);
    }
    return int(std::ceil(wait * 1000));
}

void HttpThread::FinishTransfers() {
    int left = 0;
    while (CURLMsg* message = curl_multi_info_read(multi, &left)) {
        if (message->msg != CURLMSG_DONE) continue;
        CURL* handle = message->easy_handle;
        CURLcode result = message->data.result;
        auto finished = std::ranges::find_if(transfers, [&](auto& entry) {
            return entry.second.transfer->Handle() == handle || entry.second.transfer->OtherHandle() == handle;
        });
        auto& [transfer, server, begun] = finished->second;
        if (transfer->Answered()) {
            server->closes = transfer->ServerCloses();
            server->timeToAnswer = std::min(server->timeToAnswer, transfer->TimeToAnswer());
        }
        curl_multi_remove_handle(multi, handle);
        if (!transfer->Finish(handle, result)) continue;
        Leave(finished->second);
        transfers.erase(finished);
    }
}

} // namespace lumora
