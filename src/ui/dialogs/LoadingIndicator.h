#pragma once

#include "engine/scene/Component.h"
#include "engine/ui/Graphic.h"

namespace lumora {

/// Tells that the next place is on its way: a ring that fills, on the black view. Most places come before it shows.
class LoadingIndicator : public Component, public Singleton<LoadingIndicator> {
public:
    static void Build();
    static void Show();
    static void Hide();

    void Awake() override;
    void Update() override;

    /// 0 to 1: the place's tiles, and the skin when the tour has one.
    static float ComputeProgress();

private:
    bool shown = false;
    double shownSince = 0;
    float displayedProgress = 0;
    bool skinSeen = false;
    /// The edition's own, else the ring with its texts.
    Object& Sign() const;
    Ref<Object> loadingObject;
    Ref<Ring> ring;
    Ref<Label> percentage, place;
};

} // namespace lumora
