#pragma once

#include "engine/base/Maths.h"
#include "engine/base/Ref.h"
#include "engine/scene/Component.h"

#include <memory>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

namespace lumora {

/// Render layers that have a meaning. A layer is a number from 0 to 31.
namespace Layer {
inline constexpr int Default = 0, Interface = 5, NotMagnified = 6, AboveBackdrop = 7, LeftEye = 8, RightEye = 9,
                     BothEyes = 10, Models = 21, Maps = 24;
}

/// A thing in the world: a place, a name, and components that give it behaviour. Owned by its parent.
class Object final : public Referable {
public:
    /// A new active object at its parent's place and in its layer; without a parent it stands at the top of the world.
    static Object& Create(std::string name, Object* parent = nullptr);
    static Object& Create(std::string name, Object& parent) { return Create(std::move(name), &parent); }
    /// A new object that is switched off: fill it, then activate it once.
    static Object& CreateInactive(std::string name, Object* parent = nullptr);
    /// Takes the object and everything below it out of its parent and of all look-ups at once; the components end with
    /// the frame.
    void Destroy();
    void DestroyChildren();
    bool IsDestroyed() const { return destroyed; }

    // Name, tag and layer.
    const std::string& Name() const { return name; }
    void SetName(std::string newName);
    /// Names from the top, joined by "/": the same on every device.
    std::string ScenePath() const;
    std::string tag;
    int Layer() const { return layer; }
    void SetLayer(int newLayer, bool withChildren = false);

    // Parent, children and siblings.
    Object* Parent() const { return parent; }
    /// The children in their order. Take a copy to walk over them while they are moved or destroyed.
    const std::vector<Object*>& Children() const { return children; }
    /// Keeps the object's place in the world, or else its local values. An object that comes below a destroyed one is
    /// destroyed too.
    void SetParent(Object* newParent, bool keepWorld = true);
    int SiblingIndex() const;
    /// An index behind the last sibling, or below 0, means the last place.
    void SetSiblingIndex(int index);
    void MoveToLastSibling() { SetSiblingIndex(-1); }
    bool IsBelow(const Object& ancestor) const;

    // Active or switched off.
    bool Active() const { return active; }
    bool ActiveInScene() const { return activeInScene; }
    /// Calls OnEnable or OnDisable down the whole subtree before it returns.
    void SetActive(bool on);

    // Components.
    template <class T, class... Args> T& Add(Args&&... args) {
        auto component = std::make_unique<T>(std::forward<Args>(args)...);
        T& added = *component;
        Attach(std::move(component), ComponentType::Of<T>());
        return added;
    }
    template <class T> T* Get() const {
        for (auto& component : components)
            if (T* found = As<T>(*component)) return found;
        return nullptr;
    }
    template <class T> T& GetOrAdd() {
        T* found = Get<T>();
        return found ? *found : Add<T>();
    }
    /// The nearest component of this type, on this object or above.
    template <class T> T* GetAbove(bool withInactive = false) const {
        for (const Object* object = this; object; object = object->parent)
            if (withInactive || object->activeInScene)
                if (T* found = object->Get<T>()) return found;
        return nullptr;
    }
    /// The first component of this type, on this object or below, depth first.
    template <class T> T* GetBelow(bool withInactive = false) const {
        if (!withInactive && !activeInScene) return nullptr;
        if (T* found = Get<T>()) return found;
        for (Object* child : children)
            if (T* found = child->GetBelow<T>(withInactive)) return found;
        return nullptr;
    }
    template <class T> std::vector<T*> GetAllBelow(bool withInactive = false) const {
        std::vector<T*> found;
        CollectBelow(found, withInactive);
        return found;
    }
    const std::vector<std::unique_ptr<Component>>& Components() const { return components; }

    // Objects below, by name.
    Object* Child(std::string_view childName) const;
    /// The object at a path of names joined by "/". Inactive ones count too.
    Object* Descendant(std::string_view path) const;
    /// The first object below with this name, depth first. Inactive ones count too.
    Object* FindBelow(std::string_view objectName) const;

    // Position, rotation and scale. Local values are relative to the parent; a rectangle's place is set by layout.
    const glm::vec3& LocalPosition() const { return localPosition; }
    const glm::quat& LocalRotation() const { return localRotation; }
    const glm::vec3& LocalScale() const { return localScale; }
    void SetLocalPosition(glm::vec3 position);
    void SetLocalRotation(const glm::quat& rotation);
    void SetLocalScale(glm::vec3 scale);
    void SetLocalScale(float scale) { SetLocalScale(glm::vec3(scale)); }
    glm::vec3 Position() const;
    glm::quat Rotation() const;
    void SetPosition(glm::vec3 position);
    void SetRotation(const glm::quat& rotation);
    glm::vec3 Forward() const { return Rotation() * glm::vec3(0, 0, 1); }
    glm::vec3 Up() const { return Rotation() * glm::vec3(0, 1, 0); }
    glm::vec3 Right() const { return Rotation() * glm::vec3(1, 0, 0); }
    const glm::mat4& WorldMatrix() const;
    glm::vec3 ToWorld(glm::vec3 point) const { return glm::vec3(WorldMatrix() * glm::vec4(point, 1)); }
    glm::vec3 ToLocal(glm::vec3 point) const { return glm::vec3(glm::inverse(WorldMatrix()) * glm::vec4(point, 1)); }

    ~Object();

private:
    friend class World;
    friend class Component;
    explicit Object(std::string name) : name(std::move(name)) {}

    /// A destroyed component is no longer found, but those of a destroyed object find each other until they end.
    template <class T> T* As(Component& component) const {
        if (component.IsDestroyed() && !destroyed) return nullptr;
        if constexpr (std::is_final_v<T>) // the renderer looks these up in every frame, in thousands of objects
            return typeid(component) == typeid(T) ? static_cast<T*>(&component) : nullptr;
        else
            return dynamic_cast<T*>(&component);
    }
    template <class T> void CollectBelow(std::vector<T*>& found, bool withInactive) const {
        if (!withInactive && !activeInScene) return;
        for (auto& component : components)
            if (T* match = As<T>(*component)) found.push_back(match);
        for (Object* child : children) child->CollectBelow(found, withInactive);
    }
    void Attach(std::unique_ptr<Component> component, const ComponentType& type);
    void Release(Component& component);
    void MarkDestroyed();
    std::vector<Object*>& Siblings() const;
    void JoinSiblings();
    void LeaveSiblings();
    static Object* FindPath(const std::vector<Object*>& among, std::string_view path, bool withInactive);
    static Object* FindName(const std::vector<Object*>& among, std::string_view objectName, bool withInactive);
    void UpdateActive();
    void CollectChanged(bool parentActive, std::vector<Object*>& changed);
    void CollectAll(std::vector<Object*>& all);
    void TellChildrenChanged();
    void PlaceChanged();

    std::string name;
    int layer = Layer::Default;
    Object* parent = nullptr;
    std::vector<Object*> children;
    /// The first child of each name. Made when somebody looks for a name among many children.
    mutable std::unique_ptr<std::unordered_map<std::string_view, Object*>> childrenByName;
    /// The place among the siblings, as it was when somebody last asked for it.
    mutable size_t siblingIndex = 0;
    std::vector<std::unique_ptr<Component>> components;
    bool active = true, activeInScene = false, destroyed = false;
    glm::vec3 localPosition{0}, localScale{1};
    glm::quat localRotation{1, 0, 0, 0};
    mutable glm::mat4 worldMatrix{1};
    mutable bool worldMatrixValid = false;
};

template <class T> T* Component::Get() const { return object->Get<T>(); }

} // namespace lumora
