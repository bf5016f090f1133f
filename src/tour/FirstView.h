#pragma once

#include "engine/scene/Component.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/Graphic.h"
#include "ui/canvases/PanelCanvas.h"

#include <string>

namespace lumora {

/// What lies over the picture: the name of the place for a moment, the way to the menu, and on the first place a hint
/// on how to move. A tour's skin has signs of its own, and leaves only the way to the menu.
class FirstView : public Component, public Singleton<FirstView> {
public:
    static void Build();
    /// The units across an upright window, here and on what stands beside these signs. A long name fits.
    static constexpr float uprightWidth = 700;

    void Awake() override;
    void Update() override;

private:
    void BuildPlace(Rectangle& canvas);
    void BuildMenuButton(Rectangle& canvas);
    void BuildHint(Rectangle& canvas);
    void Arrange();
    void FitHint();
    /// Moves the menu's button along the screen's edge when the skin shows something where it stands.
    void MakeWayForSkin();

    void ShowPlace();
    void TellOfMarks();
    Routine ShowHint();
    /// How far it has to stand above its place to hide none of the marks that it tells of.
    float HintRise() const;
    /// Whether it lies over something that the viewer has opened.
    bool HintIsInTheWay() const;
    /// How far the viewer has turned since the hint came.
    void FollowTurning();

    Ref<CanvasGroup> view, placeGroup, hintGroup;
    Ref<PanelCanvas> signs;
    Ref<Object> menuButton;
    Ref<Label> tourName, placeName, lookingIcon, lookingText;
    RoutineHandle placeLeaves;
    std::string shownPlace;
    bool hintShown = false, markOpened = false, inHeadset = false;
    double nextLookAtSkin = 0;
    float turned = 0, lastPan = 0, hintRise = 0;
};

} // namespace lumora
