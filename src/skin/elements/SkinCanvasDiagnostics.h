#pragma once

#include "engine/scene/Object.h"

#include <string_view>

namespace lumora {

class SkinCanvasHolder;

/// For developers who examine why a skin is too large or too small: logs the measures of its canvases. When an edition
/// places this component, it does so once for each skin that has loaded.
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
