#pragma once

#include "engine/scene/RoutineList.h"
#include "engine/scene/StepLists.h"
#include "engine/scene/TweenList.h"
#include "engine/scene/World.h"

#include <array>

namespace lumora {

/// What the world keeps for its objects and components. For the files of this folder only.
struct World::State {
    StepLists steps;
    RoutineList routines;
    TweenList tweens;
    unsigned lastComponent = 0;

    std::vector<std::unique_ptr<Object>> deadObjects;
    /// Those that were destroyed alone; their objects still own them.
    std::vector<Component*> deadComponents;

    /// What others do within a stage.
    struct Action {
        std::function<void()> call;
        int order = 0;
        bool ended = false;
    };
    struct Actions {
        std::vector<std::shared_ptr<Action>> sorted, added;
    };
    std::array<Actions, static_cast<size_t>(Stage::Bury) + 1> actions;

    /// The stage's own work between the actions of lower and of higher order.
    template <class Work> void Run(Stage stage, Work work);

    double fixedRest = 0;
    bool stepping = false, paused = false, focused = true, inputFocused = true;
};

} // namespace lumora
