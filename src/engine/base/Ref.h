#pragma once

#include <concepts>
#include <memory>

namespace lumora {

/// The base of everything that a Ref can point at without owning it.
class Referable {
public:
    Referable() = default;
    Referable(const Referable&) = delete;
    Referable& operator=(const Referable&) = delete;

protected:
    ~Referable() {
        if (life) *life = false;
    }
    /// Makes every Ref to this object false from now on, also later ones, though the object may live on until the end
    /// of the frame.
    void Forget() { *Life() = false; }

private:
    template <class T> friend class Ref;
    const std::shared_ptr<bool>& Life() const {
        if (!life) life = std::make_shared<bool>(true);
        return life;
    }
    mutable std::shared_ptr<bool> life;
};

/// A weak reference, which becomes false when its object is destroyed. Main thread only.
template <class T> class Ref {
public:
    Ref() = default;
    Ref(std::nullptr_t) {}
    Ref(T* target) : target(target), life(target ? target->Life() : nullptr) {}
    Ref(T& target) : Ref(&target) {}
    template <std::convertible_to<T*> U> Ref(U target) : Ref(static_cast<T*>(target)) {}
    template <class U>
    requires std::convertible_to<U*, T*> Ref(const Ref<U>& other) : target(other.target), life(other.life) {}

    T* Get() const { return life && *life ? target : nullptr; }
    T* operator->() const { return Get(); }
    T& operator*() const { return *Get(); }
    explicit operator bool() const { return Get() != nullptr; }
    bool operator==(const Ref& other) const { return Get() == other.Get(); }
    bool operator==(const T* other) const { return Get() == other; }

private:
    template <class U> friend class Ref;
    T* target = nullptr;
    std::shared_ptr<bool> life;
};

} // namespace lumora
