/*
 * Moves values over time by calling a setter with an eased progress in each step. The Tween
 * functions wrap a start and an end value into such a setter and hand it to the world's TweenList,
 * which keeps one entry for each tween. An entry works out its progress from the time since its
 * start, not from the last step, so uneven frames do not add up to an error. Stopped and finished
 * entries are only marked `over`, and the list erases them at the end of its next Step.
 */
#include "engine/scene/Tween.h"

#include "engine/base/Clock.h"
#include "engine/base/Log.h"
#include "engine/scene/Pace.h"
#include "engine/scene/WorldState.h"

#include <algorithm>
#include <cmath>

namespace lumora {

float ApplyEase(Ease ease, float progress) {
    auto power = [](float value, int exponent) { return std::pow(value, static_cast<float>(exponent)); };
    auto in = [&](int exponent) { return power(progress, exponent); };
    auto out = [&](int exponent) { return 1 - power(1 - progress, exponent); };
    // Joins the ease-in and its mirror image at the middle. With exponent 2, progress 0.25 gives
    // 0.5² / 2 = 0.125, and 0.75 gives 1 - 0.5² / 2 = 0.875.
    auto inOut = [&](int exponent) {
        return progress < 0.5f ? power(2 * progress, exponent) / 2 : 1 - power(2 - 2 * progress, exponent) / 2;
    };
    constexpr float quarter = glm::half_pi<float>();
    switch (ease) {
    case Ease::Linear: return progress;
    case Ease::SineIn: return 1 - std::cos(progress * quarter);
    case Ease::SineOut: return std::sin(progress * quarter);
    case Ease::SineInOut: return (1 - std::cos(progress * 2 * quarter)) / 2;
    case Ease::QuadIn: return in(2);
    case Ease::QuadOut: return out(2);
    case Ease::QuadInOut: return inOut(2);
    case Ease::CubicIn: return in(3);
    case Ease::CubicOut: return out(3);
    case Ease::CubicInOut: return inOut(3);
    case Ease::QuintIn: return in(5);
    case Ease::QuintOut: return out(5);
    case Ease::QuintInOut: return inOut(5);
    }
    return progress;
}

void TweenList::Start(const Referable& target, std::string_view property, TweenOptions options,
                      std::function<void(float)> set) {
    // A new tween replaces the one that runs on the same property, so that two never fight over a
    // value. The replaced one does not call its `done`.
    Stop(target, property);
    auto entry =
        std::make_unique<Entry>(Entry{target, std::string(property), std::move(options), std::move(set), Time::Now()});
    Entry& added = *entry;
    entries.push_back(std::move(entry));
    added.Step(); // sets the first value at once: nobody sees the old one until the next frame
}

void TweenList::Step() {
    // A setter or `done` may start more tweens. Those have taken their first step in Start, and
    // the entries are held by pointer, so `entry` stays valid when the vector grows.
    size_t count = entries.size();
    for (size_t i = 0; i < count; i++) {
        Entry& entry = *entries[i];
        entry.Step();
    }
    std::erase_if(entries, [](auto& entry) { return entry->over; });
}

void TweenList::Entry::Step() {
    // Sums of frame times are a little off: without this, the last step could come a frame late.
    constexpr double tolerance = 1e-6;
    double elapsed = Time::Now() - start - options.delay;
    if (!target) over = true;
    if (over) return;
    if (elapsed < -tolerance) return Pace::Expect(-elapsed);

    // With a positive length, 0 or fewer cycles means without end. A tween without length gets at
    // least one cycle, so that it is over at once and the division below is not reached.
    int cycles = options.seconds > 0 ? options.cycles : std::max(options.cycles, 1);
    KeepPace(options.seconds * cycles - elapsed);
    bool last = cycles > 0 && elapsed + tolerance >= options.seconds * cycles;
    // The last step is set to the very end of the last cycle: for 3 cycles, position 3 and cycle 2
    // give progress 1, where rounding down would give 0 and jump back to the start.
    double position = last ? cycles : std::max(elapsed, 0.0) / options.seconds;
    double cycle = last ? cycles - 1 : std::floor(position);
    float progress = static_cast<float>(position - cycle);
    // Odd cycles run backwards. With 2 seconds a cycle, 2.5 seconds is position 1.25 in cycle 1,
    // and progress 0.25 becomes 0.75. An even number of cycles therefore ends at the start value.
    if (options.backAndForth && std::fmod(cycle, 2) == 1) progress = 1 - progress;
    Guarded("Tween", [&] { set(ApplyEase(options.ease, progress)); });

    // The setter may have stopped this tween or destroyed its target, and then `done` must not be
    // called.
    if (!last || over || !target) return;
    over = true;
    if (options.done) Guarded("Tween", options.done);
}

/// While a tween is seen, each frame differs from the last one, and so the next one comes at once. One that nobody sees
/// only has to end in time.
void TweenList::Entry::KeepPace(double left) {
    constexpr int framesToBeSeen = 3;
    bool isHeard = property == "volume";
    // Steps 0, 1 and 2 ask for the next frame at once. After them only the remaining time counts,
    // unless `steps` is set back.
    if (isHeard || steps < framesToBeSeen) Pace::Expect(0);
    if (left > 0) Pace::Expect(left);
    steps++;
}

void TweenList::Stop(const Referable& target, std::optional<std::string_view> property) {
    // Only marks the entries, because this may be called from a setter while Step walks over the
    // list.
    for (auto& entry : entries)
        if (entry->Is(target, property)) entry->over = true;
}

bool TweenList::Running(const Referable& target, std::string_view property) const {
    return std::ranges::any_of(entries, [&](auto& entry) { return entry->Is(target, property); });
}

TweenList& Tween::Tweens() { return World::Get().state->tweens; }

void Tween::Float(Referable& target, std::string_view property, float from, float to, TweenOptions options,
                  std::function<void(float)> set) {
    Tweens().Start(target, property, std::move(options),
                   [from, to, set = std::move(set)](float progress) { set(glm::mix(from, to, progress)); });
}

void Tween::Vector(Referable& target, std::string_view property, glm::vec4 from, glm::vec4 to, TweenOptions options,
                   std::function<void(glm::vec4)> set) {
    Tweens().Start(target, property, std::move(options),
                   [from, to, set = std::move(set)](float progress) { set(glm::mix(from, to, progress)); });
}

void Tween::Position(Object& target, glm::vec3 toLocal, TweenOptions options) {
    // The start value is read here, before any delay, and so continues from where an earlier tween
    // left the object. The reference to the target is used only after the entry has checked that
    // the target still exists.
    Tweens().Start(target, "position", std::move(options), [&target, from = target.LocalPosition(), toLocal](float at) {
        target.SetLocalPosition(glm::mix(from, toLocal, at));
    });
}

void Tween::Rotation(Object& target, const glm::quat& toLocal, TweenOptions options) {
    Tweens().Start(target, "rotation", std::move(options), [&target, from = target.LocalRotation(), toLocal](float at) {
        // Slerp turns at an even rate and takes the shorter way round: a turn of 270 degrees goes
        // 90 degrees the other way.
        target.SetLocalRotation(glm::slerp(from, toLocal, at));
    });
}

void Tween::Scale(Object& target, glm::vec3 toLocal, TweenOptions options) {
    Tweens().Start(target, "scale", std::move(options), [&target, from = target.LocalScale(), toLocal](float at) {
        target.SetLocalScale(glm::mix(from, toLocal, at));
    });
}

// Objects that are destroyed after the world may still call this.
void Tween::Stop(const Referable& target, std::string_view property) {
    if (World::Exists()) Tweens().Stop(target, property);
}
void Tween::StopAll(const Referable& target) {
    if (World::Exists()) Tweens().Stop(target, std::nullopt);
}
bool Tween::Running(const Referable& target, std::string_view property) {
    return World::Exists() && Tweens().Running(target, property);
}

} // namespace lumora
