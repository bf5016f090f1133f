#include "ui/widgets/NumberSpinner.h"

#include "foundation/language/LanguageTools.h"
#include "foundation/language/ReadableNumber.h"
#include "foundation/preferences/Preferences.h"

namespace lumora {

void NumberSpinner::Awake() {
    Preferences::RegisterEvent(
        "global", settingsName, *this, [this](auto&&...) { Show(); }, true);
    LanguageTools::onLanguageChanged.Add(*this, [this] { Show(); });
}

void NumberSpinner::StepBy(float way) {
    float next = std::clamp(Preferences::GetFloat(settingsName) + way, steps.minValue, steps.maxValue);
    Preferences::SetFloat("global", settingsName, next, true);
}

void NumberSpinner::Show() {
    std::string number = ReadableNumber(Preferences::GetFloat(settingsName), steps.decimals);
    Get<Label>()->SetText(steps.formatString.empty() ? number
                                                     : LanguageTools::GetTranslation(steps.formatString, {}, {number}));
}

} // namespace lumora
