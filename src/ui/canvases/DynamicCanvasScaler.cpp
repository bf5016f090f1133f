#include "ui/canvases/DynamicCanvasScaler.h"

#include "engine/base/KeyValueStore.h"
#include "engine/base/Texts.h"
#include "ui/canvases/PanelCanvas.h"

namespace lumora {

void DynamicCanvasScaler::SetControls(const Controls& newControls) {
    controls = newControls;
    if (auto& slider = controls.scaleSlider) {
        slider->SetLimits(0, 1);
        slider->onChanged.Add(*this,
                              [this](float t) { SetPreviewResolution(glm::mix(maxResolution, minResolution, t)); });
    }
    if (auto& input = controls.scaleInput)
        input->onEndEdit.Add(
            *this, [this](auto& text) { SetPreviewResolution(float(ReadNumber(text).value_or(currentResolution))); });
    if (controls.okButton) controls.okButton->onClick.Add(*this, [this] { ApplyPreview(); });
    if (controls.cancelButton) controls.cancelButton->onClick.Add(*this, [this] { CancelPreview(); });
    if (controls.resetButton) controls.resetButton->onClick.Add(*this, [this] { ResetToDefault(); });
    SetPreviewResolution(currentResolution);
}

void DynamicCanvasScaler::SetPreviewResolution(float resolution) {
    if (!std::isnan(resolution)) currentResolution = std::clamp(resolution, minResolution, maxResolution);
    if (auto* panels = Get<PanelCanvas>())
        panels->reference = glm::vec2(currentResolution);
    else
        Get<Canvas>()->SetReference(glm::vec2(currentResolution));
    if (auto& slider = controls.scaleSlider)
        slider->SetValue((maxResolution - currentResolution) / (maxResolution - minResolution), false);
    if (auto& input = controls.scaleInput) input->SetText(std::to_string(int(currentResolution)), false);
}

void DynamicCanvasScaler::ApplyPreview() {
    appliedResolution = currentResolution;
    KeyValueStore::Get().SetFloat(prefsKey, appliedResolution);
}

void DynamicCanvasScaler::SetResolution(float resolution) {
    SetPreviewResolution(resolution);
    ApplyPreview();
}

void DynamicCanvasScaler::LoadFromPrefs() {
    SetPreviewResolution(KeyValueStore::Get().GetFloat(prefsKey).value_or(defaultResolution));
    appliedResolution = currentResolution;
}

} // namespace lumora
