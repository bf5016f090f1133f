#pragma once

#include "engine/base/ByteReader.h"

#include <functional>
#include <utility>

namespace lumora {

class NetworkComponent;

/// A value of a networked component that the server sets and that every device of the session then has.
class ReplicatedValue {
public:
    /// Values travel in the order in which they are declared.
    explicit ReplicatedValue(NetworkComponent* owner);
    ReplicatedValue(const ReplicatedValue&) = delete;

protected:
    ~ReplicatedValue() = default;
    /// Set here: on the server it goes to everybody. True when it is told here at once, too.
    bool Changed();

    NetworkComponent* const owner;

private:
    friend class NetworkComponent;
    virtual void Write(ByteWriter& writer) const = 0;
    /// Keeps what has come until all of it is there.
    virtual void Read(ByteReader& reader) = 0;
    virtual void Take() = 0;
    uint64_t bit = 0;
};

/// `Replicated<bool> vrActive{this, true};`
template <class T> class Replicated : public ReplicatedValue {
public:
    using Hook = std::function<void(const T& old, const T& now)>;

    explicit Replicated(NetworkComponent* owner, T initial = {}) : ReplicatedValue(owner), value(std::move(initial)) {}

    operator const T&() const { return value; }
    const T& operator*() const { return value; }
    const T* operator->() const { return &value; }

    /// An equal value is no change. A client changes its own copy only, which lasts until the server sends another.
    Replicated& operator=(T next) {
        if (next == value) return *this;
        T old = std::exchange(value, std::move(next));
        if (Changed()) Tell(old);
        return *this;
    }
    /// Hears each change that comes from the server, on the server's own device at once.
    void OnChange(Hook action) { hook = std::move(action); }

private:
    void Write(ByteWriter& writer) const override { writer.Write(value); }
    void Read(ByteReader& reader) override { reader.Read(incoming = T{}); }
    void Take() override {
        if (incoming == value) return;
        T old = std::exchange(value, std::move(incoming));
        Tell(old);
    }
    void Tell(const T& old) {
        if (hook) hook(old, value);
    }

    T value, incoming{};
    Hook hook;
};

/// Names another networked component of the session: `ReplicatedLink<PlayerScript> isFollowing{this};`
template <class T> class ReplicatedLink : public ReplicatedValue {
public:
    using Hook = std::function<void(T* now)>;
    using ReplicatedValue::ReplicatedValue;

    /// Null for none, and for one that has gone.
    T* Get() const;
    operator T*() const { return Get(); }
    T* operator->() const { return Get(); }

    ReplicatedLink& operator=(T* target);
    void OnChange(Hook action) { hook = std::move(action); }

private:
    void Write(ByteWriter& writer) const override { writer.U32(id); }
    void Read(ByteReader& reader) override { incoming = reader.U32(); }
    void Take() override {
        if (std::exchange(id, incoming) != incoming && hook) hook(Get());
    }

    uint32_t id = 0, incoming = 0;
    Hook hook;
};

} // namespace lumora
