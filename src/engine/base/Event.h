#pragma once

#include "engine/base/Ref.h"

#include <functional>
#include <memory>
#include <utility>
#include <vector>

namespace lumora {

/// Keeps a listener connected; it ends with this.
class Subscription {
public:
    Subscription() = default;
    explicit Subscription(std::function<void()> end) : end(std::move(end)) {}
    Subscription(Subscription&& other) noexcept : end(std::exchange(other.end, nullptr)) {}
    Subscription& operator=(Subscription&& other) noexcept {
        if (this != &other) {
            End();
            end = std::exchange(other.end, nullptr);
        }
        return *this;
    }
    ~Subscription() { End(); }
    void End() {
        if (auto action = std::exchange(end, nullptr)) action();
    }

private:
    std::function<void()> end;
};

namespace detail {
/// Logs what a listener throws; the other listeners are still called.
void CallListener(const std::function<void()>& call);
} // namespace detail

/// Something that happens, and who wants to know. Listeners are called at once, in the order in which
/// they were added; they may add, remove and raise while it runs. One added meanwhile hears the next one.
template <class... Args> class Event {
public:
    using Listener = std::function<void(Args...)>;

    /// The listener ends with its owner.
    void Add(const Referable& owner, Listener listener) {
        listeners->push_back({Ref<const Referable>(&owner), &owner, std::move(listener), ++*lastId});
    }
    /// The listener ends with the subscription.
    [[nodiscard]] Subscription Add(Listener listener) {
        int id = ++*lastId;
        listeners->push_back({{}, nullptr, std::move(listener), id});
        return Subscription([weak = std::weak_ptr(listeners), id] {
            if (auto list = weak.lock())
                for (auto& entry : *list)
                    if (entry.id == id) entry.call = nullptr;
        });
    }
    /// Ends all listeners of this owner.
    void Remove(const Referable& owner) {
        for (auto& entry : *listeners)
            if (entry.ownerKey == &owner) entry.call = nullptr;
    }
    void RemoveAll() {
        for (auto& entry : *listeners) entry.call = nullptr;
    }
    bool HasListeners() const {
        for (auto& entry : *listeners)
            if (entry.Alive()) return true;
        return false;
    }

    void Invoke(Args... args) const {
        auto list = listeners; // the event itself may die in a listener
        struct Depth {
            int& value;
            explicit Depth(int& value) : value(value) { ++value; }
            ~Depth() { --value; }
        };
        auto depthHolder = depth;
        {
            Depth running(*depthHolder);
            size_t count = list->size();
            for (size_t i = 0; i < count; i++) {
                if (!(*list)[i].Alive()) continue;
                auto call = (*list)[i].call; // the list may grow meanwhile
                detail::CallListener([&] { call(args...); });
            }
        }
        if (*depthHolder == 0) std::erase_if(*list, [](auto& entry) { return !entry.Alive(); });
    }
    void operator()(Args... args) const { Invoke(args...); }

private:
    struct Entry {
        Ref<const Referable> owner;
        const Referable* ownerKey = nullptr;
        Listener call;
        int id = 0;
        bool Alive() const { return call && (!ownerKey || owner); }
    };
    std::shared_ptr<std::vector<Entry>> listeners = std::make_shared<std::vector<Entry>>();
    std::shared_ptr<int> lastId = std::make_shared<int>(0);
    std::shared_ptr<int> depth = std::make_shared<int>(0);
};

} // namespace lumora
