#pragma once

#include "engine/base/Event.h"
#include "engine/scene/Object.h"

#include <functional>
#include <memory>
#include <string_view>
#include <vector>

namespace lumora {

/// The steps of a frame, in their order.
enum class Stage {
    Input,      ///< system events become one snapshot; the head's pose is read
    Posted,     ///< answers from workers, network and players
    Pointers,   ///< enter, down, up, click, drags
    Start,      ///< new components start
    Fixed,      ///< physics and fixed steps
    Update,     //
    Routines,   ///< waiting routines go on
    Tweens,     //
    LateUpdate, //
    Layout,     ///< dirty rectangles are placed
    Render,     ///< the head's pose again, then cameras by depth
    EndOfFrame, ///< the finished picture can be read
    Bury,       ///< destroyed things end
};

/// The one world: all objects, and the frame that moves them.
class World {
public:
    World();
    /// Ends everything in the world: OnQuit, then OnDisable and OnDestroy.
    ~World();
    /// The present world. There is one while the program runs.
    static World& Get();
    static bool Exists();

    /// Runs a whole frame.
    void Step();
    /// Adds an action to a stage of each frame, for code that extends the engine. Lower orders run first; the world's
    /// own work has order 0.
    [[nodiscard]] Subscription At(Stage stage, std::function<void()> action, int order = 1);

    const std::vector<Object*>& TopObjects() const { return top; }
    /// Finds an active object: by name anywhere, or by path from the top.
    Object* Find(std::string_view name) const;
    Object* FindByPath(std::string_view path) const;
    template <class T> std::vector<T*> All(bool withInactive = false) const {
        std::vector<T*> found;
        for (Object* object : top) {
            auto below = object->GetAllBelow<T>(withInactive);
            found.insert(found.end(), below.begin(), below.end());
        }
        return found;
    }

    /// Ends the program after this frame.
    void Quit();
    bool Quitting() const { return quitting; }
    void Pause(bool paused);
    void Focus(bool focused);

private:
    friend class Component;
    friend class Object;
    friend class Tween;
    struct State;
    void Bury();
    void Tell(const std::function<void(Component&)>& callback, const char* name);
    std::unique_ptr<State> state;
    std::vector<Object*> top;
    bool quitting = false;
};

} // namespace lumora
