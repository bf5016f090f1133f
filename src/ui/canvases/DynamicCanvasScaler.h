#pragma once

#include "foundation/edition/SettingsClass.h"

#include <string>
#include <vector>

namespace lumora {

/// Lets the user choose how large the canvas beside it is drawn, as the number of units that fill the screen: in the
/// settings, and with controls of the edition. A choice shows at once, and is kept over runs when it is confirmed.
class DynamicCanvasScaler : public Component, public SettingsClass {
public:
    /// All in the scene.
    static std::vector<DynamicCanvasScaler*> All();

    static constexpr float defaultResolution = 640, minResolution = 640, maxResolution = 2400;

    using SettingsClass::SettingsClass;
    void Awake() override { LoadFromPrefs(); }
    void Start() override;

    SETTING(std::string, prefsKey, "CanvasScalerRefResolution", "under which the choice is kept");
    SETTING(Ref<Object>, scaleSlider, {}, "sliding up makes things larger; any of these controls may be missing");
    SETTING(Ref<Object>, scaleInput, {}, "a field for the number");
    SETTING(Ref<Object>, okButton, {}, "keeps what is shown");
    SETTING(Ref<Object>, cancelButton, {}, "goes back to what is kept");
    SETTING(Ref<Object>, resetButton, {}, "shows the usual size");

    float Resolution() const { return currentResolution; }
    void SetPreviewResolution(float resolution);
    void ResetToDefault() { SetPreviewResolution(defaultResolution); }
    void ApplyPreview();
    void CancelPreview() { SetPreviewResolution(appliedResolution); }
    void LoadFromPrefs();

private:
    float currentResolution = defaultResolution, appliedResolution = defaultResolution;
};

} // namespace lumora
