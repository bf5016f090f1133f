#pragma once

#include "engine/base/Ref.h"

#include <algorithm>
#include <functional>
#include <iterator>
#include <memory>
#include <typeinfo>
#include <utility>
#include <vector>

namespace lumora {

/// Keeps a listener connected until this subscription is destroyed.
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
/// Logs what a listener threw; called in the catch block.
void LogListenerError(const std::type_info& listener);
} // namespace detail

/// An event and its listeners. Raising it calls them at once, in the order in which they were added. A listener may add
/// and remove others and raise the event again; a listener that is added meanwhile is called from the next time on. An
/// exception from a listener is logged, and the others are still called.
template <class... Args> class Event {
public:
    using Listener = std::function<void(Args...)>;

    Event() = default;
    Event(Event&&) noexcept = default;
    Event& operator=(Event&&) noexcept = default;

    /// The listener is removed when its owner is destroyed.
    void Add(const Referable& owner, Listener listener) { List().Add({std::move(listener), &owner, owner}); }
    /// The listener is removed when the subscription is destroyed.
    [[nodiscard]] Subscription Add(Listener listener) {
        List().Add({std::move(listener)});
        return Subscription([weak = std::weak_ptr(list), entry = list->entries.back().get()] {
            if (auto listeners = weak.lock()) listeners->End([entry](const Entry& other) { return &other == entry; });
        });
    }
    /// Ends all listeners of this owner.
    void Remove(const Referable& owner) {
        if (list) list->End([&owner](const Entry& entry) { return entry.owner == &owner; });
    }
    void RemoveAll() {
        if (list) list->End([](const Entry&) { return true; });
    }
    bool HasListeners() const {
        return list && std::ranges::any_of(list->entries, [](auto& entry) { return entry->Alive(); });
    }

    void Invoke(Args... args) const {
        if (!list) return;
        auto listeners = list; // a listener may destroy the event itself
        listeners->running++;
        size_t count = listeners->entries.size();
        for (size_t i = 0; i < count; i++) {
            Entry& entry = *listeners->entries[i];
            if (!entry.Alive()) continue;
            try {
                entry.call(args...);
            } catch (...) {
                detail::LogListenerError(entry.call.target_type());
            }
        }
        listeners->running--;
        listeners->Tidy();
    }
    void operator()(Args... args) const { Invoke(args...); }

private:
    struct Entry {
        Listener call;
        const Referable* owner = nullptr;
        Ref<const Referable> life;
        bool ended = false;
        bool Alive() const { return !ended && (!owner || life); }
    };
    struct Listeners {
        std::vector<std::unique_ptr<Entry>> entries;
        int running = 0;
        /// The number of entries at which those of dead owners are looked for. An event that is never raised, such as a
        /// change of the language, would keep something of every hotspot that there ever was.
        size_t crowded = 32;

        void Add(Entry entry) {
            if (entries.size() >= crowded) {
                Tidy();
                crowded = 2 * entries.size() + 32;
            }
            entries.push_back(std::make_unique<Entry>(std::move(entry)));
        }
        template <class Which> void End(Which which) {
            for (auto& entry : entries)
                if (which(*entry)) entry->ended = true;
            Tidy();
        }
        void Tidy() {
            if (running || std::ranges::all_of(entries, [](auto& entry) { return entry->Alive(); })) return;
            auto firstDead = std::stable_partition(entries.begin(), entries.end(), [](auto& e) { return e->Alive(); });
            // Removed listeners are destroyed outside the list: what they captured may remove other listeners.
            std::vector dead(std::move_iterator(firstDead), std::move_iterator(entries.end()));
            entries.erase(firstDead, entries.end());
        }
    };
    Listeners& List() {
        if (!list) list = std::make_shared<Listeners>();
        return *list;
    }
    std::shared_ptr<Listeners> list;
};

} // namespace lumora
