#pragma once

#include "engine/scene/Component.h"
#include "engine/ui/Graphic.h"

namespace lumora {

/// Shows that the next place is loading: a ring that fills, on the black view. Most places have loaded before it
/// appears.
class LoadingIndicator : public Component, public Singleton<LoadingIndicator> {
public:
    static void Build();
    static void Show();
    static void Hide();

    void Awake() override;
    void Update() override;

    /// From 0 to 1: the place's tiles, and the skin when the tour has one.
    static float ComputeProgress();

private:
    bool shown = false;
    double shownSince = 0;
    float displayedProgress = 0;
    bool skinSeen = false;
    /// The edition's own sign, else the ring with its texts.
    Object& Sign() const;
    Ref<Object> loadingObject;
    Ref<Ring> ring;
    Ref<Label> percentage, place;
};

} // namespace lumora
