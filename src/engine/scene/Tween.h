#pragma once

#include "engine/base/Maths.h"
#include "engine/scene/Component.h"

#include <functional>

namespace lumora {

class TweenList;

enum class Ease {
    Linear,
    SineIn,
    SineOut,
    SineInOut,
    QuadIn,
    QuadOut,
    QuadInOut,
    CubicIn,
    CubicOut,
    CubicInOut,
    QuintIn,
    QuintOut,
    QuintInOut
};
float ApplyEase(Ease ease, float progress);

/// How a value moves. Tweens count game time, and go on while their target is hidden.
struct TweenOptions {
    float seconds = 0;
    float delay = 0;
    Ease ease = Ease::QuadOut;
    /// How often the tween runs; 0: without end.
    int cycles = 1;
    /// Every second cycle runs backward.
    bool backAndForth = false;
    /// Called at the end, but not when the tween is stopped or replaced, or when its target is destroyed.
    std::function<void()> done;
};

/// Moves values over time. The first value is set when the call returns, or after the delay; without seconds and delay
/// all is over by then. A newer tween of the same property of the same target replaces the older one.
class Tween {
public:
    /// `property` names the value that moves, so that it can be replaced and stopped: "alpha", "volume".
    static void Float(Referable& target, std::string_view property, float from, float to, TweenOptions options,
                      std::function<void(float)> set);
    static void Vector(Referable& target, std::string_view property, glm::vec4 from, glm::vec4 to, TweenOptions options,
                       std::function<void(glm::vec4)> set);
    static void Position(Object& target, glm::vec3 toLocal, TweenOptions options);
    static void Rotation(Object& target, const glm::quat& toLocal, TweenOptions options);
    static void Scale(Object& target, glm::vec3 toLocal, TweenOptions options);

    /// Stops the tween and leaves the value where it is.
    static void Stop(const Referable& target, std::string_view property);
    static void StopAll(const Referable& target);
    static bool Running(const Referable& target, std::string_view property);

private:
    static TweenList& Tweens();
};

} // namespace lumora
