/*
 * Keeps the tree of objects with their places, activity and components. An object deletes its
 * children and components in its destructor, whereas Destroy only takes the subtree out, marks it
 * and hands it to the world. Changes of activity go through UpdateActive, which first updates the
 * subtree and then settles its components. Places are stored relative to the parent; world
 * matrices are worked out when asked for and kept until PlaceChanged.
 */
#include "engine/scene/Object.h"

#include "engine/base/Log.h"
#include "engine/scene/Ancestry.h"
#include "engine/scene/WorldState.h"

#include <algorithm>

namespace lumora {

namespace {
/// The matrix of an object that is scaled to nothing has no inverse: an object that is moved below it keeps its values.
glm::mat4 InverseOrNone(const glm::mat4& matrix) {
    return glm::determinant(matrix) == 0 ? glm::mat4(1) : glm::inverse(matrix);
}
} // namespace

Object& Object::Create(std::string name, Object* parent) {
    Object& object = CreateInactive(std::move(name), parent);
    // Below a hidden parent this sets the object's own flag only; it becomes active in the scene
    // when the parent does.
    object.SetActive(true);
    return object;
}

Object& Object::CreateInactive(std::string name, Object* parent) {
    auto* object = new Object(std::move(name));
    object->active = false;
    object->parent = parent;
    object->JoinSiblings();
    if (parent) {
        object->layer = parent->layer;
        // Such a child is not queued in deadObjects: it stands in its parent's list and is deleted
        // with it.
        if (parent->destroyed) object->MarkDestroyed();
        parent->TellChildrenChanged();
    }
    return *object;
}

Object::~Object() {
    for (Object* child : children) delete child;
    while (!components.empty()) {
        auto last = std::move(components.back()); // the component may still look at the others in its destructor
        components.pop_back();
    }
}

void Object::Destroy() {
    if (destroyed) return;
    std::vector<Object*> all;
    CollectAll(all);
    // Must leave the list, or the parent's destructor would delete the object as well. `parent`
    // itself stays set, so ScenePath still gives the full path.
    LeaveSiblings();
    World::State& world = *World::Get().state;
    world.deadObjects.emplace_back(this);
    world.steps.Remove();
    // The whole subtree is marked before the first routine is stopped, so a StartRoutine called
    // meanwhile is refused everywhere in it.
    for (Object* object : all) object->MarkDestroyed();
    for (Object* object : all)
        for (size_t i = 0; i < object->components.size(); i++) object->components[i]->StopRoutines();
    if (parent) parent->TellChildrenChanged();
}

void Object::MarkDestroyed() {
    destroyed = true;
    // With this false, CollectChanged sees no change in a destroyed object and stops there.
    activeInScene = false;
    Forget();
    for (auto& component : components) component->MarkDestroyed();
}

void Object::DestroyChildren() {
    if (destroyed) return; // an object's components are buried together with it
    childrenByName.reset();
    // The list is emptied first, because each child's Destroy erases from it and would disturb the
    // loop. Children that a callback adds meanwhile go into the new list and stay.
    for (Object* child : std::exchange(children, {})) child->Destroy();
}

std::string Object::ScenePath() const { return parent ? parent->ScenePath() + "/" + name : name; }

void Object::SetLayer(int newLayer, bool withChildren) {
    layer = newLayer;
    if (withChildren)
        for (Object* child : children) child->SetLayer(newLayer, true);
}

void Object::SetName(std::string newName) {
    // The map's keys are views of the children's names, so it has to go before the name changes.
    if (parent) parent->childrenByName.reset();
    name = std::move(newName);
}

std::vector<Object*>& Object::Siblings() const { return parent ? parent->children : World::Get().top; }

void Object::JoinSiblings() {
    siblingIndex = Siblings().size();
    Siblings().push_back(this);
    // try_emplace keeps the first of several siblings with one name, as the search through the
    // list does.
    if (parent && parent->childrenByName) parent->childrenByName->try_emplace(name, this);
}

void Object::LeaveSiblings() {
    std::erase(Siblings(), this);
    // The whole map goes, not one entry: a later sibling of the same name may now be the first.
    if (parent) parent->childrenByName.reset();
}

void Object::SetParent(Object* newParent, bool keepWorld) {
    if (destroyed || newParent == parent) return;
    if (newParent && newParent->destroyed) return Destroy();
    // A loop of parents would make the walks up and down the tree endless.
    if (newParent && (newParent == this || newParent->IsBelow(*this))) {
        Log::Error("[Object.SetParent] \"{}\" cannot stand below itself", ScenePath());
        return;
    }
    // Both are taken while the old parent still counts; after the exchange they would give the new
    // place.
    glm::mat4 world = WorldMatrix();
    glm::quat rotation = Rotation();
    LeaveSiblings();
    Object* oldParent = std::exchange(parent, newParent);
    Ancestry::Changed();
    JoinSiblings();
    if (keepWorld) {
        // With plain parents, an object at world x 12 that moves below one at x 10 gets the local
        // x 2.
        glm::mat4 local = parent ? InverseOrNone(parent->WorldMatrix()) * world : world;
        localPosition = local[3];
        localRotation = parent ? glm::inverse(parent->Rotation()) * rotation : rotation;
        // Taking the rotation out of the local matrix leaves the scale on the diagonal. A slant,
        // which arises below a rotated and unevenly scaled parent, would stand beside the diagonal
        // and is dropped.
        glm::mat3 scale = glm::mat3_cast(glm::inverse(localRotation)) * glm::mat3(local);
        localScale = {scale[0][0], scale[1][1], scale[2][2]};
    }
    PlaceChanged();
    if (oldParent) oldParent->TellChildrenChanged();
    if (parent) parent->TellChildrenChanged();
    // Comes last, so that components which wake find the new parent and place.
    UpdateActive();
}

// The stored index is only a hint, since leaving the list does not renumber the others. When the
// first of three siblings leaves, the last still holds 2 in a list of two; the check fails and all
// are numbered anew, giving 1. An object that is no longer in the list gets the list's size.
int Object::SiblingIndex() const {
    auto& siblings = Siblings();
    auto isThere = [&] { return siblingIndex < siblings.size() && siblings[siblingIndex] == this; };
    if (!isThere())
        for (size_t i = 0; i < siblings.size(); i++) siblings[i]->siblingIndex = i;
    return static_cast<int>(isThere() ? siblingIndex : siblings.size());
}

void Object::SetSiblingIndex(int index) {
    if (destroyed) return;
    auto& siblings = Siblings();
    LeaveSiblings();
    // The index counts without the object itself, which has just left. Negative or too large means
    // last.
    bool last = index < 0 || index > static_cast<int>(siblings.size());
    siblingIndex = last ? siblings.size() : static_cast<size_t>(index);
    siblings.insert(siblings.begin() + static_cast<std::ptrdiff_t>(siblingIndex), this);
    if (parent) parent->TellChildrenChanged();
}

bool Object::IsBelow(const Object& ancestor) const {
    for (const Object* above = parent; above; above = above->parent)
        if (above == &ancestor) return true;
    return false;
}

void Object::SetActive(bool on) {
    active = on;
    UpdateActive();
}

/// First the whole subtree learns whether it is active, then its components are called: so a component that wakes finds
/// the others active.
void Object::UpdateActive() {
    std::vector<Object*> changed;
    CollectChanged(!parent || parent->activeInScene, changed);
    // Callbacks may destroy objects in this list; Destroy frees no memory, so the pointers hold.
    for (Object* object : changed)
        for (size_t i = 0; i < object->components.size(); i++) { // a callback may add more components
            Component& component = *object->components[i];
            if (!object->activeInScene) component.StopRoutines();
            component.Settle();
        }
}

void Object::CollectChanged(bool parentActive, std::vector<Object*>& changed) {
    bool now = active && parentActive && !destroyed;
    // Where nothing changes here, nothing changes below either, so the subtree is skipped.
    if (now == activeInScene) return;
    activeInScene = now;
    changed.push_back(this);
    for (Object* child : children) child->CollectChanged(now, changed);
}

void Object::CollectAll(std::vector<Object*>& all) {
    all.push_back(this);
    for (Object* child : children) child->CollectAll(all);
}

void Object::TellChildrenChanged() {
    for (size_t i = 0; i < components.size(); i++)
        if (components[i]->awake) components[i]->Call(&Component::OnChildrenChanged, "OnChildrenChanged");
}

void Object::Attach(std::unique_ptr<Component> component, const ComponentType& type) {
    Component& added = *component;
    added.object = this;
    // Only the address is kept, so the type has to outlive the component, as the static ones from
    // ComponentType::Of do.
    added.type = &type;
    added.number = ++World::Get().state->lastComponent;
    if (destroyed) added.MarkDestroyed();
    components.push_back(std::move(component));
    // Comes last because Awake may run inside it and needs the object, type and list in place.
    added.Settle();
}

// The component must be one of this object's own.
void Object::Release(Component& component) {
    auto place = std::ranges::find(components, &component, &std::unique_ptr<Component>::get);
    auto released = std::move(*place); // destroyed at the end of the function, when the list is whole again
    components.erase(place);
}

Object* Object::Child(std::string_view childName) const {
    constexpr size_t many = 32;
    if (children.size() < many) {
        auto found = std::ranges::find(children, childName, &Object::name);
        return found == children.end() ? nullptr : *found;
    }
    // Built at the first search among 32 or more children. Joining adds to it; leaving or renaming
    // drops it.
    if (!childrenByName) {
        childrenByName = std::make_unique<std::unordered_map<std::string_view, Object*>>();
        for (Object* child : children) childrenByName->try_emplace(child->name, child);
    }
    auto found = childrenByName->find(childName);
    return found == childrenByName->end() ? nullptr : found->second;
}

Object* Object::Descendant(std::string_view path) const { return FindPath(children, path, true); }

/// A name may hold a "/" itself, and siblings may share a name: so every child whose name fits the start of the path is
/// tried.
Object* Object::FindPath(const std::vector<Object*>& among, std::string_view path, bool withInactive) {
    for (Object* object : among) {
        // With children "a" and "a/b", the path "a/b/c" is tried as "b/c" below the first, then as
        // "c" below the second.
        if (!path.starts_with(object->name) || (!withInactive && !object->activeInScene)) continue;
        std::string_view rest = path.substr(object->name.size());
        if (rest.empty()) return object;
        // The name was only the beginning of a longer one, as "Door" is of "Doorway".
        if (rest.front() != '/') continue;
        if (Object* found = FindPath(object->children, rest.substr(1), withInactive)) return found;
    }
    return nullptr;
}

Object* Object::FindBelow(std::string_view objectName) const { return FindName(children, objectName, true); }

// Goes depth first: a match below the first child comes before the second child itself.
Object* Object::FindName(const std::vector<Object*>& among, std::string_view objectName, bool withInactive) {
    for (Object* object : among) {
        if (!withInactive && !object->activeInScene) continue;
        if (object->name == objectName) return object;
        if (Object* found = FindName(object->children, objectName, withInactive)) return found;
    }
    return nullptr;
}

void Object::SetLocalPosition(glm::vec3 position) {
    localPosition = position;
    PlaceChanged();
}

void Object::SetLocalRotation(const glm::quat& rotation) {
    localRotation = rotation;
    PlaceChanged();
}

void Object::SetLocalScale(glm::vec3 scale) {
    localScale = scale;
    PlaceChanged();
}

glm::vec3 Object::Position() const { return WorldMatrix()[3]; }

// Multiplied up the chain instead of read from the world matrix, whose axes also carry the scale.
glm::quat Object::Rotation() const { return parent ? parent->Rotation() * localRotation : localRotation; }

void Object::SetPosition(glm::vec3 position) {
    // The 1 as fourth component makes the parent's position count. Below an unrotated parent at x
    // 10 with scale 2, world x 16 becomes local x 3.
    SetLocalPosition(parent ? InverseOrNone(parent->WorldMatrix()) * glm::vec4(position, 1) : glm::vec4(position, 1));
}

void Object::SetRotation(const glm::quat& rotation) {
    SetLocalRotation(parent ? glm::inverse(parent->Rotation()) * rotation : rotation);
}

const glm::mat4& Object::WorldMatrix() const {
    if (!worldMatrixValid) {
        glm::mat3 axes = glm::mat3_cast(localRotation);
        // This is translation times rotation times scale, written straight into the columns.
        glm::mat4 local(glm::vec4(axes[0] * localScale.x, 0), glm::vec4(axes[1] * localScale.y, 0),
                        glm::vec4(axes[2] * localScale.z, 0), glm::vec4(localPosition, 1));
        // Asking the parent makes its matrix valid too, which is what lets PlaceChanged stop at an
        // outdated object.
        worldMatrix = parent ? parent->WorldMatrix() * local : local;
        worldMatrixValid = true;
    }
    return worldMatrix;
}

/// When an object's world matrix is outdated, those of all objects below are outdated already.
void Object::PlaceChanged() {
    if (!worldMatrixValid) return;
    worldMatrixValid = false;
    for (Object* child : children) child->PlaceChanged();
}

} // namespace lumora
