#pragma once

#include "engine/ui/Graphic.h"

namespace lumora {

/// Steps a global preference that is a number up and down, saves it, and shows it in the label beside it.
class NumberSpinner : public Component {
public:
    struct Steps {
        float minValue = 0.1f, maxValue = 5, incrementValue = 1;
        /// Shown; what is stored keeps all of them.
        int decimals = 0;
        /// A term of LanguageTools in which the number stands for "{0}"; empty: the number alone.
        std::string formatString;
    };
    NumberSpinner(std::string settingsName, Steps steps)
        : settingsName(std::move(settingsName)), steps(std::move(steps)) {}
    void Awake() override;

    void NumberUp() { StepBy(steps.incrementValue); }
    void NumberDown() { StepBy(-steps.incrementValue); }

private:
    void StepBy(float way);
    void Show();
    const std::string settingsName;
    const Steps steps;
};

} // namespace lumora
