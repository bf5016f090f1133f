#pragma once

#include "engine/ui/Graphic.h"
#include "foundation/edition/SettingsClass.h"
#include "services/diagnostics/ProbeText.h"

#include <memory>
#include <vector>

namespace lumora {

/// For a screen that stays black: tells once a second what lies over all of it, which cameras draw where, and which
/// colour its middle has. A magenta plate shows that the interface reaches the screen.
class ViewBlockerReport : public Component, public SettingsClass {
public:
    using SettingsClass::SettingsClass;
    void Start() override;

    SETTING(float, refreshInterval, 1, "seconds");

    /// What hides the whole screen, the topmost first.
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
