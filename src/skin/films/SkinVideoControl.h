#pragma once

#include "engine/pointers/Pointer.h"

namespace lumora {

class FilmBar;
class SkinElementVideo;

/// The player's own controls on a skin's film: a click on the picture plays and pauses, and a bar lies along its foot.
class SkinVideoControl : public Component, public PointerClick {
public:
    /// `videoControls` as the skin has it: 0 no bar, 1 while a pointer is on the film, else always.
    static SkinVideoControl& Build(SkinElementVideo& owner, int videoControls);
    /// The bar is smaller on a narrow film.
    void Fit(glm::vec2 size);

    void Update() override;
    void OnDisable() override;
    void OnPointerClick(PointerEvent& event) override;

private:
    void BuildBar();

    Ref<SkinElementVideo> skinVideo;
    Ref<FilmBar> bar;
    bool followsPointer = false, hovered = false;
    /// A finger does not stay: after a tap the bar does, for a while.
    bool tapped = false;
};

} // namespace lumora
