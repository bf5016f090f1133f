#pragma once

#include "engine/scene/Object.h"

namespace lumora {

/// A phone in a viewer with two lenses: the way in, and the way out by a touch in the upper left corner. Exists only in
/// a program that is made for phones.
class CardboardStuff : public Component, public Singleton<CardboardStuff> {
public:
    void Awake() override { Claim(*this); }
    void Start() override;
    void Update() override;

    void ToggleXR();
    void RequestEnterXR();
    void RequestExitVR();
    /// Shows the edition's own panel, `AppSettings::cardboardMenu`, before the viewer, and continues from there.
    static void ActivatePreloadScreen();
    void ActivateCardboardXR();

    /// The side of the square corner that leads out, as a part of the screen's height; 0: there is none.
    float closeCatcherSize = 0.22f;
    /// The point counts in pixels from the lower left.
    bool PointInCloseCatcher(glm::vec2 point) const;
    /// Whether a finger or the mouse has pressed the corner in this frame.
    bool CloseCatcherPressed() const;
};

} // namespace lumora
