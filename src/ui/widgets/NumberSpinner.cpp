#include "ui/widgets/NumberSpinner.h"

#include "foundation/language/LanguageTools.h"
#include "foundation/language/ReadableNumber.h"

namespace lumora {

void NumberSpinner::Awake() {
    Show();
    preference.onChange.Add(*this, [this](Scope) { Show(); });
    LanguageTools::onLanguageChanged.Add(*this, [this] { Show(); });
}

void NumberSpinner::StepBy(float way) {
    preference.Set(std::clamp(preference.Chosen() + way, steps.minValue, steps.maxValue));
}

void NumberSpinner::Show() {
    std::string number = ReadableNumber(preference.Chosen(), steps.decimals);
    Get<Label>()->SetText(steps.formatString.empty() ? number
                                                     : LanguageTools::GetTranslation(steps.formatString, {}, {number}));
}

} // namespace lumora
