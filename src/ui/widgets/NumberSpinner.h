#pragma once

#include "engine/ui/Graphic.h"
#include "foundation/preferences/Preference.h"

namespace lumora {

/// Increases and decreases a global preference that is a number, saves it, and shows it in the label beside it.
class NumberSpinner : public Component {
public:
    struct Steps {
        float minValue = 0.1f, maxValue = 5, incrementValue = 1;
        /// How many digits are shown behind the point; the stored value keeps all of them.
        int decimals = 0;
        /// A term of LanguageTools with "{0}" in place of the number; empty: only the number.
        std::string formatString;
    };
    NumberSpinner(UserChoice<float>& preference, Steps steps) : preference(preference), steps(std::move(steps)) {}
    void Awake() override;

    void NumberUp() { StepBy(steps.incrementValue); }
    void NumberDown() { StepBy(-steps.incrementValue); }

private:
    void StepBy(float way);
    void Show();
    UserChoice<float>& preference;
    const Steps steps;
};

} // namespace lumora
