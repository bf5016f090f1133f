/*
 * Keeps two numbers: currentResolution is what the canvas shows, and appliedResolution is what
 * Cancel returns to. Slider, field, reset, cancel and loading all go through SetPreviewResolution,
 * which limits the number, gives it to the canvas and brings the controls into line. Only
 * ApplyPreview writes to the store. Awake loads the kept choice, and Start then connects the
 * controls and sets the same number again, so that they show it.
 */
#include "ui/canvases/DynamicCanvasScaler.h"

#include "engine/base/KeyValueStore.h"
#include "engine/base/Log.h"
#include "engine/base/Texts.h"
#include "engine/scene/World.h"
#include "engine/ui/Widgets.h"
#include "ui/canvases/PanelCanvas.h"

namespace lumora {

// Null both for a setting left empty and for an object without such a control, so callers need a
// single test.
template <class T> static T* ScalerControl(const Ref<Object>& object) { return object ? object->Get<T>() : nullptr; }

std::vector<DynamicCanvasScaler*> DynamicCanvasScaler::All() {
    std::vector<DynamicCanvasScaler*> all;
    for (Object* top : World::Get().TopObjects())
        for (auto* scaler : top->GetAllBelow<DynamicCanvasScaler>(true)) all.push_back(scaler);
    return all;
}

void DynamicCanvasScaler::Start() {
    if (!Get<Canvas>()) Log::Error("[DynamicCanvasScaler] {} is no canvas", GetObject().ScenePath());
    if (auto* slider = ScalerControl<Slider>(scaleSlider)) {
        slider->SetLimits(0, 1);
        // The scale is reversed, as fewer units make things larger: 0 gives 2400, 0.5 gives 1520
        // and 1 gives 640.
        slider->onChanged.Add(*this,
                              [this](float t) { SetPreviewResolution(glm::mix(maxResolution, minResolution, t)); });
    }
    // Text that is no number falls back to the current one, and the field is then rewritten with
    // it.
    if (auto* input = ScalerControl<InputField>(scaleInput))
        input->onEndEdit.Add(
            *this, [this](auto& text) { SetPreviewResolution(float(ReadNumber(text).value_or(currentResolution))); });
    if (auto* button = ScalerControl<Button>(okButton)) button->onClick.Add(*this, [this] { ApplyPreview(); });
    if (auto* button = ScalerControl<Button>(cancelButton)) button->onClick.Add(*this, [this] { CancelPreview(); });
    if (auto* button = ScalerControl<Button>(resetButton)) button->onClick.Add(*this, [this] { ResetToDefault(); });
    SetPreviewResolution(currentResolution);
}

void DynamicCanvasScaler::SetPreviewResolution(float resolution) {
    // std::clamp would let a NaN through, so it is dropped here and the old number stays. The
    // steps below still run.
    if (!std::isnan(resolution)) currentResolution = std::clamp(resolution, minResolution, maxResolution);
    if (auto* panels = Get<PanelCanvas>())
        panels->reference = glm::vec2(currentResolution);
    else if (auto* canvas = Get<Canvas>())
        canvas->SetReference(glm::vec2(currentResolution));
    // The reverse of the mapping in Start: 1520 gives (2400 - 1520) / 1760 = 0.5.
    if (auto* slider = ScalerControl<Slider>(scaleSlider))
        slider->SetValue((maxResolution - currentResolution) / (maxResolution - minResolution), false);
    if (auto* input = ScalerControl<InputField>(scaleInput))
        input->SetText(std::to_string(int(currentResolution)), false);
}

void DynamicCanvasScaler::ApplyPreview() {
    appliedResolution = currentResolution;
    KeyValueStore::Get().SetFloat(prefsKey, appliedResolution);
}

void DynamicCanvasScaler::LoadFromPrefs() {
    SetPreviewResolution(KeyValueStore::Get().GetFloat(prefsKey).value_or(defaultResolution));
    // Taken after the limits were applied: a stored 3000 counts as 2400 here, while the store
    // itself is left as it is.
    appliedResolution = currentResolution;
}

} // namespace lumora
