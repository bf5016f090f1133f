#pragma once

#include "engine/pointers/Pointer.h"

namespace lumora {

class FilmBar;
class SkinElementVideo;

/// The player's own controls on a skin's film: a click on the picture plays and pauses, and a bar lies along its foot.
class SkinVideoControl : public Component, public PointerClick {
public:
    /// `videoControls` is the skin's value: 0 means no bar, 1 a bar while a pointer or the keys are on the film, any
    /// other a permanent bar.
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
    /// After a tap, the bar stays for a while, since a finger does not stay on the film.
    bool tapped = false;
};

} // namespace lumora
