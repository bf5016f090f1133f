#pragma once

#include "engine/ui/Graphic.h"
#include "foundation/edition/SettingsClass.h"
#include "services/diagnostics/ProbeText.h"

#include <memory>
#include <vector>

namespace lumora {

/// For a screen that stays black: logs once a second what covers the whole screen, which cameras draw where, and the
/// colour in the middle. A magenta plate shows whether the interface reaches the screen.
class ViewBlockerReport : public Component, public SettingsClass {
public:
    using SettingsClass::SettingsClass;
    void Start() override;

    SETTING(float, refreshInterval, 1, "seconds");

    /// The graphics that hide the whole screen, the topmost first.
    struct GraphicInfo {
        const Graphic* graphic = nullptr;
        const Canvas* canvas = nullptr;
        float alpha = 1;
        std::string Text() const;
    };
    static std::vector<GraphicInfo> CoveringGraphics();

private:
    Routine Report();
    void BuildReport();
    Routine CaptureCenterPixel();

    std::unique_ptr<ProbeText> summary, sign;
    std::string centerPixel;
};

} // namespace lumora
