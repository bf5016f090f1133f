#pragma once

#include "engine/base/ByteReader.h"

#include <functional>
#include <utility>

namespace lumora {

class NetworkComponent;

/// A value of a networked component that the server sets and every device of the session gets.
class ReplicatedValue {
public:
    /// Values travel in the order in which they are declared. Add new ones behind all others, so that devices of
    /// different versions still understand each other. A component has 64 at most.
    explicit ReplicatedValue(NetworkComponent* owner);
    ReplicatedValue(const ReplicatedValue&) = delete;

protected:
    ~ReplicatedValue() = default;
    /// Call this after the value was set on this device: the server sends it to all others. Returns true when the
    /// change must also be told on this device at once.
    bool Changed();

    NetworkComponent* const owner;

private:
    friend class NetworkComponent;
    virtual void Write(ByteWriter& writer) const = 0;
    /// Stores the value that has come. Take puts it in place once all values are there.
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

    /// Setting an equal value changes nothing. On a client only the local copy changes, until the server sends another
    /// value.
    Replicated& operator=(T next) {
        if (next == value) return *this;
        T old = std::exchange(value, std::move(next));
        if (Changed()) Tell(old);
        return *this;
    }
    /// `action` hears each change that comes from the server; on the server's own device it runs at once.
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

/// A reference to another networked component of the session: `ReplicatedLink<PlayerScript> isFollowing{this};`
template <class T> class ReplicatedLink : public ReplicatedValue {
public:
    using Hook = std::function<void(T* now)>;
    using ReplicatedValue::ReplicatedValue;

    /// Null when nothing is linked, and when the component has gone.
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
