#pragma once

#include "engine/base/FileWriter.h"
#include "engine/net/Http.h"

#include <atomic>
#include <memory>

namespace lumora {

/// Brings the answer to one request, and its progress, from any thread to the main one.
class HttpDelivery {
public:
    using Listener = std::function<void(int64_t, int64_t)>;

    /// The listener is called as long as somebody on the main thread holds it.
    HttpDelivery(Pending<HttpResponse>::Giver giver, const std::shared_ptr<Listener>& listener)
        : giver(std::move(giver)), listener(listener), wantsProgress(listener && *listener) {}

    bool WantsProgress() const { return wantsProgress; }
    void Progress(int64_t bytes, int64_t all);
    /// `file` takes its place only when the request succeeded and the answer is still wanted.
    void Finish(HttpResponse response, std::unique_ptr<FileWriter> file = nullptr);

private:
    struct Parcel;
    struct Count {
        std::atomic<int64_t> bytes = 0, all = 0;
        std::atomic<bool> posted = false;
    };
    Pending<HttpResponse>::Giver giver;
    std::weak_ptr<Listener> listener;
    bool wantsProgress;
    std::shared_ptr<Count> count = std::make_shared<Count>();
};

} // namespace lumora
