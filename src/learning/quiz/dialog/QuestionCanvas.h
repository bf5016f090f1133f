#pragma once

#include "engine/ui/Canvas.h"

namespace lumora {

/// The place for a part of an open question: over a flat screen, or in a headset between the viewer and the question's
/// mark. There it stays while the viewer looks around for the answer.
class QuestionCanvas : public Component {
public:
    /// The render layer of questions.
    static constexpr int layer = 11;

    static QuestionCanvas& Create(std::string name, Object& parent);
    void LateUpdate() override;

    /// Children are centred in this rectangle.
    Rectangle& Content() const { return *content; }
    /// This rectangle must be fully visible: on a screen, the content is made smaller if necessary.
    Ref<Rectangle> kept;

    /// On a screen: the place of the content's middle, relative to the middle of the free part.
    glm::vec2 onScreen{0};
    /// On: on a screen the content stays at the left edge, and leaves the picture free.
    bool aside = false;
    /// On: nothing of the canvas is seen, and a guide's clicks still reach it.
    bool putAway = false;
    /// In a headset: the direction from the viewer.
    glm::quat direction{1, 0, 0, 0};
    float scale = 1;

private:
    void StandInWorld();
    void FitScreen();

    Ref<Rectangle> content;
};

} // namespace lumora
