/*
 * Resolves text paths to objects and components of the scene, and shuffles lists repeatably from a
 * seed. The lookups build on each other: a component is sought on the object that the edition's
 * lookup gives, which tries the silent search before the one that logs a failure.
 */
#include "foundation/values/ScenePaths.h"

#include "engine/base/Log.h"
#include "engine/base/Random.h"
#include "engine/scene/World.h"
#include "foundation/ports/GuidedSession.h"

#include <algorithm>
#include <random>
#include <vector>

namespace lumora {

Object* GetGameObjectByPath(std::string_view path) {
    while (path.starts_with('/')) path.remove_prefix(1);
    if (Object* object = World::Get().FindByPath(path)) return object;
    // The rest of the path is followed from the top object: "Canvas/Menu/Quit" seeks "Menu/Quit"
    // below "Canvas".
    if (size_t slash = path.find('/'); slash != std::string_view::npos)
        if (Object* top = World::Get().Find(path.substr(0, slash)))
            if (Object* object = top->Descendant(path.substr(slash + 1))) return object;
    Log::Error("[GetGameObjectByPath] Object not found: {}", path);
    return nullptr;
}

Object* FindInScene(std::string_view path) {
    if (Object* object = World::Get().FindByPath(path)) return object;
    for (Object* top : World::Get().TopObjects()) {
        if (!path.starts_with(top->Name())) continue;
        std::string_view below = path.substr(top->Name().size());
        if (below.empty()) return top;
        // A top object's name may merely begin the path: "Menu" leaves "Bar/Quit" of
        // "MenuBar/Quit", which has no leading slash, so the search goes on.
        if (Object* object = below.front() == '/' ? top->Descendant(below.substr(1)) : nullptr) return object;
    }
    return nullptr;
}

Object* GetObjectForEdition(std::string_view path) {
    Object* object = FindInScene(path);
    return object ? object : GetGameObjectByPath(path);
}

Component* GetComponentByPath(std::string_view path) {
    size_t slash = path.rfind('/');
    if (slash == std::string_view::npos) return nullptr;
    std::string_view type = path.substr(slash + 1);
    // What follows a colon is dropped: "Canvas/Title/Text:color" seeks a "Text" on "Canvas/Title".
    type = type.substr(0, type.find(':'));
    Object* object = GetObjectForEdition(path.substr(0, slash));
    if (!object) return nullptr;
    for (auto& component : object->Components())
        if (component->Type().name == type && !component->IsDestroyed()) return component.get();
    return nullptr;
}

int GenerateSeed() {
    std::random_device device;
    return 1000 + Random(device()).Below(8999);
}

void ShuffleList(std::vector<std::string>& list, std::string_view uniqueSeed, int baseSeed) {
    // Made once per run, so the same list and `uniqueSeed` give the same order again until the
    // program ends.
    static const int ownSeed = GenerateSeed();
    if (!baseSeed) baseSeed = GuidedSession::Get().Status().randomSeedBase;
    if (!baseSeed) baseSeed = ownSeed;
    Random random(static_cast<uint64_t>(baseSeed) + (uniqueSeed.empty() ? 0 : TextHash(uniqueSeed)));
    // Devices agree only if their lists start in the same order, since the draws pick positions.
    for (int count = static_cast<int>(list.size()); count > 1; count--)
        std::swap(list[random.Below(count)], list[count - 1]);
}

} // namespace lumora
