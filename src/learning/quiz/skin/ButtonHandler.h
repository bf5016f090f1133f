#pragma once

#include "hotspots/ButtonCreator.h"

namespace lumora {

/// Beside a skin's cloner: fills it with a question's extra buttons. A click on a clone plays or stops its sound, or
/// shows or hides its picture. The clone's title says what the next click does.
class ButtonHandler : public Component {
public:
    void Populate(const std::vector<QuestionButton>& questionButtons);
    /// Stops the sounds.
    void Cleanup();

    void Update() override;
    void OnDestroy() override { Cleanup(); }

private:
    void Fill();

    std::vector<QuestionButton> buttons;
    /// Which elements were playing or visible when the clones were made.
    std::vector<bool> shownOn;
};

} // namespace lumora
