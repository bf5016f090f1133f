#pragma once

#include "engine/scene/Tween.h"

#include <memory>
#include <string>
#include <vector>

namespace lumora {

/// The tweens that run. Part of the world.
class TweenList {
public:
    void Start(const Referable& target, std::string_view property, TweenOptions options,
               std::function<void(float progress)> set);
    void Step();
    /// Stops the target's tweens of this property; without a property, all of them.
    void Stop(const Referable& target, std::optional<std::string_view> property);
    bool Running(const Referable& target, std::string_view property) const;

private:
    struct Entry {
        Ref<const Referable> target;
        std::string property;
        TweenOptions options;
        std::function<void(float progress)> set;
        double start = 0;
        int steps = 0;
        bool over = false;

        bool Is(const Referable& other, std::optional<std::string_view> name) const {
            return !over && target == &other && (!name || property == *name);
        }
        void Step();
        void KeepPace(double left);
    };
    std::vector<std::unique_ptr<Entry>> entries;
};

} // namespace lumora
