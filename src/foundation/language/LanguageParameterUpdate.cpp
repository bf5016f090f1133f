#include "foundation/language/LanguageParameterUpdate.h"

#include "engine/base/Log.h"
#include "engine/scene/Object.h"
#include "foundation/language/LanguageParameters.h"
#include "foundation/language/LocalizedText.h"

namespace lumora {

void LanguageParameterUpdate::Start() {
    if (!Get<LocalizedText>())
        Log::Error("[LanguageParameterUpdate Start] No text of the program at {}", GetObject().ScenePath());
    for (auto& name : watchParams)
        if (!LanguageParameters::GetParameterValue(name))
            Log::Error("[LanguageParameterUpdate Start] There is no value {}", name);
}

void LanguageParameterUpdate::OnEnable() {
    if (updateOnEnable) CheckValue();
}

void LanguageParameterUpdate::Update() {
    if (updateAlways) CheckValue();
}

void LanguageParameterUpdate::CheckValue() {
    std::vector<std::string> values;
    for (auto& name : watchParams) values.push_back(LanguageParameters::GetParameterValue(name).value_or(""));
    if (std::exchange(watchValues, values) == values) return;
    if (auto* text = Get<LocalizedText>()) text->Show();
}

} // namespace lumora
