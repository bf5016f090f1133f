#pragma once

#include "engine/ui/Canvas.h"

namespace lumora {

/// Where a part of an open question stands: over a flat screen, or in a headset at one place between the viewer and
/// its mark, where it stays while the head looks around for the answer.
class QuestionCanvas : public Component {
public:
    /// The render layer of questions.
    static constexpr int layer = 11;

    static QuestionCanvas& Create(std::string name, Object& parent);
    void LateUpdate() override;

    /// What stands in this lies in the middle of it.
    Rectangle& Content() const { return *content; }
    /// All of this is seen: on a screen the content is made smaller where that needs it.
    Ref<Rectangle> kept;

    /// On a screen: the content's middle, from that of what is free.
    glm::vec2 onScreen{0};
    /// On a screen it keeps to the left edge instead, and leaves the picture free.
    bool aside = false;
    /// In a headset: whither from the viewer.
    glm::quat direction{1, 0, 0, 0};
    float scale = 1;

private:
    void StandInWorld();
    void FitScreen();

    Ref<Rectangle> content;
};

} // namespace lumora
