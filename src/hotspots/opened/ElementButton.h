#pragma once

#include "engine/ui/Graphic.h"
#include "hotspots/ButtonCreator.h"

namespace lumora {

class ElementControl;

/// A button that plays and stops a sound of the node, or shows and hides one of its pictures. Its label says what the
/// next click does.
class ElementButton : public Component {
public:
    static void Create(std::string name, Rectangle& parent, const QuestionButton& button);
    /// Takes the labels of a button for the same element. False for another one, or where there is no such element.
    bool Rename(const QuestionButton& now);

    void Update() override;
    /// A sound stops when its button is hidden.
    void OnDisable() override;

private:
    bool IsSound() const { return button.type == "playaudio"; }
    bool IsOn() const;
    void Toggle();

    QuestionButton button;
    Ref<ElementControl> element;
    Ref<Label> caption;
};

} // namespace lumora
