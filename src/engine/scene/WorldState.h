#pragma once

#include "engine/scene/RoutineList.h"
#include "engine/scene/StepLists.h"
#include "engine/scene/TweenList.h"
#include "engine/scene/World.h"

#include <array>

namespace lumora {

/// The world's lists of objects and components. For the files of this folder only.
struct World::State {
    StepLists steps;
    RoutineList routines;
    TweenList tweens;
    unsigned lastComponent = 0;

    std::vector<std::unique_ptr<Object>> deadObjects;
    /// Components that were destroyed without their objects, which still own them.
    std::vector<Component*> deadComponents;

    /// An action that was added to a stage.
    struct Action {
        std::function<void()> call;
        int order = 0;
        bool ended = false;
    };
    struct Actions {
        std::vector<std::shared_ptr<Action>> sorted, added;
    };
    std::array<Actions, static_cast<size_t>(Stage::Bury) + 1> actions;

    /// Runs a stage: the actions of lower order, the world's own work, then the actions of higher order.
    template <class Work> void Run(Stage stage, Work work);

    double fixedRest = 0;
    bool stepping = false, quitTold = false, paused = false, focused = true, inputFocused = true;
};

} // namespace lumora
