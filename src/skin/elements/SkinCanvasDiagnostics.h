#pragma once

#include "engine/scene/Object.h"

#include <string_view>

namespace lumora {

class SkinCanvasHolder;

/// For whoever wonders why a skin is too large or too small: the measures of its canvases, in the log. Placed, it
/// writes them once for each skin that has loaded.
class SkinCanvasDiagnostics : public Component {
public:
    static void LogScreenCanvas(std::string_view label, const SkinCanvasHolder& holder);
    static void LogWorldCanvas(std::string_view label, const SkinCanvasHolder& holder);
    /// The screen, and then every root element's canvas.
    static void LogAllSettled(std::string_view label);

    void LateUpdate() override;

private:
    bool skinLoaded = false;
};

} // namespace lumora
