#pragma once

#include "engine/scene/Component.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/Graphic.h"
#include "ui/canvases/PanelCanvas.h"

#include <optional>
#include <string>

namespace lumora {

/// The signs over the picture: the name of the place for a moment, the button for the menu, and on the first place a
/// hint on how to move. A tour's skin has signs of its own, so only the menu's button stays then.
class FirstView : public Component, public Singleton<FirstView> {
public:
    static void Build();
    /// The width of an upright window in units, for these signs and their neighbours: wide enough for a long name.
    static constexpr float uprightWidth = 700;
    /// The menu's button stands in the upper right corner, as far as this from both edges.
    static constexpr float margin = 24, menuButtonSize = 48;

    void Awake() override;
    void Update() override;
    /// For somebody who has just come.
    void ShowHintAgain() { hintShown = false; }

private:
    void BuildPlace(Rectangle& canvas);
    void BuildMenuButton(Rectangle& canvas);
    void BuildHint(Rectangle& canvas);
    void Arrange();
    /// Words the hint for what the viewer points with now.
    void TellHowToPoint();
    /// Explains anew to a viewer in a headset who has lost the last controller.
    void FollowLoss();
    void FitHint();
    /// Moves the menu's button along the screen's edge when the skin shows something in its place.
    void MakeWayForSkin();

    void ShowPlace();
    void FitNames();
    void TellOfMarks();
    Routine ShowHint();
    /// How far the hint must move up so that it hides none of the marks that it explains.
    void PlaceHint();
    float HintRise() const;
    /// Whether the hint covers something that the viewer has opened.
    bool HintIsInTheWay() const;
    /// Measures how far the viewer has turned since the hint came.
    void FollowTurning();

    Ref<CanvasGroup> view, placeGroup, hintGroup;
    Ref<PanelCanvas> signs;
    Ref<Object> menuButton;
    Ref<Label> tourName, placeName;
    /// A part of the hint whose text depends on how the viewer points.
    struct Advice {
        void Build(const char* name, Rectangle& hint);
        /// An empty term hides it.
        void Tell(const char* sign, std::string_view words);
        Ref<Label> icon, text;
        std::string_view term;
    };
    Advice pointing, menu;
    RoutineHandle placeLeaves, explanation;
    std::string shownPlace;
    bool hintShown = false, markOpened = false, inHeadset = false, skinned = false;
    double nextLookAtSkin = 0;
    /// When the viewer had more than the mouse to click with; none once the loss was explained.
    std::optional<double> lastPointed;
    float turned = 0, lastPan = 0, hintRise = 0;
};

} // namespace lumora
