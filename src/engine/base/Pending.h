#pragma once

#include <atomic>
#include <functional>
#include <memory>
#include <optional>
#include <utility>

namespace lumora {

namespace detail {
/// Counts the answers that somebody still waits for.
struct Awaited {
    static inline std::atomic<int> count = 0;
    Awaited() { count++; }
    ~Awaited() { count--; }
    Awaited(const Awaited&) = delete;
    Awaited& operator=(const Awaited&) = delete;
};
} // namespace detail

/// An answer that arrives later, on the main thread. A routine waits for it with `co_await`. When its last Pending is
/// destroyed, nobody wants the answer any more and the work is called off.
template <class T> class Pending {
public:
    Pending() = default;

    bool Ready() const { return state && state->value.has_value(); }
    const T& Value() const { return *state->value; }
    T Take() { return std::move(*state->value); }
    /// Calls `action` once, on the main thread, when the answer is there: at once if it has come already.
    void Then(std::function<void(const T&)> action) {
        if (Ready())
            action(Value());
        else
            state->then = std::move(action);
    }

    /// The side that gives the answer. Holding a Giver does not keep the work alive.
    class Giver {
    public:
        /// False when nobody waits any more.
        bool Wanted() const { return !state.expired(); }
        /// Main thread only.
        void Give(T value) const {
            if (auto held = state.lock()) {
                held->value.emplace(std::move(value));
                held->callOff = nullptr;
                held->awaited.reset();
                if (auto then = std::exchange(held->then, nullptr)) then(*held->value);
            }
        }

    private:
        friend class Pending;
        struct State {
            std::optional<T> value;
            std::function<void(const T&)> then;
            std::function<void()> callOff;
            std::optional<detail::Awaited> awaited{std::in_place};
            ~State() {
                if (callOff) callOff();
            }
        };
        std::weak_ptr<State> state;
    };

    /// A new answer and its giver. `callOff` runs when the last Pending is dropped before the answer has come.
    static std::pair<Pending, Giver> Create(std::function<void()> callOff = {}) {
        Pending pending;
        pending.state = std::make_shared<typename Giver::State>();
        pending.state->callOff = std::move(callOff);
        Giver giver;
        giver.state = pending.state;
        return {std::move(pending), std::move(giver)};
    }
    /// An answer that is there already.
    static Pending Of(T value) {
        auto [pending, giver] = Create();
        giver.Give(std::move(value));
        return pending;
    }

private:
    std::shared_ptr<typename Giver::State> state;
};

} // namespace lumora
