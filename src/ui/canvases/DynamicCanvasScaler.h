#pragma once

#include "engine/ui/Button.h"
#include "engine/ui/InputField.h"
#include "engine/ui/Slider.h"

#include <string>

namespace lumora {

/// Lets the user choose how large the canvas beside it is drawn, as the number of units that fill the screen. A choice
/// shows at once, and is kept over runs when it is confirmed.
class DynamicCanvasScaler : public Component {
public:
    static constexpr float defaultResolution = 640, minResolution = 640, maxResolution = 2400;

    explicit DynamicCanvasScaler(std::string prefsKey = "CanvasScalerRefResolution") : prefsKey(std::move(prefsKey)) {}
    void Awake() override { LoadFromPrefs(); }

    /// Any of them may be missing. Sliding up makes things larger.
    struct Controls {
        Ref<Slider> scaleSlider;
        Ref<InputField> scaleInput;
        Ref<Button> okButton, cancelButton, resetButton;
    };
    void SetControls(const Controls& newControls);

    /// What shows now, and what is kept.
    float CurrentResolution() const { return currentResolution; }
    float AppliedResolution() const { return appliedResolution; }

    void SetPreviewResolution(float resolution);
    void ResetToDefault() { SetPreviewResolution(defaultResolution); }
    void ApplyPreview();
    void CancelPreview() { SetPreviewResolution(appliedResolution); }
    /// Shows and keeps it.
    void SetResolution(float resolution);
    void LoadFromPrefs();

private:
    const std::string prefsKey;
    Controls controls;
    float currentResolution = defaultResolution, appliedResolution = defaultResolution;
};

} // namespace lumora
