#pragma once

#include "engine/scene/Object.h"

namespace lumora {

/// A phone in a viewer with two lenses: the way in, and the way out by a touch in the upper left corner. There is one
/// only in a program that is made for phones.
class CardboardStuff : public Component, public Singleton<CardboardStuff> {
public:
    void Awake() override { Claim(*this); }
    void Start() override;
    void Update() override;

    void ToggleXR();
    void RequestEnterXR();
    void RequestExitVR();
    /// Shows the edition's own panel before the viewer, `AppSettings::cardboardMenu`; and goes on from there.
    static void ActivatePreloadScreen();
    void ActivateCardboardXR();

    /// The side of the corner, as a part of the screen's height; 0: there is none.
    float closeCatcherSize = 0.22f;
    /// Pixels from the lower left.
    bool PointInCloseCatcher(glm::vec2 point) const;
    /// In this frame, by a finger or the mouse.
    bool CloseCatcherPressed() const;
};

} // namespace lumora
