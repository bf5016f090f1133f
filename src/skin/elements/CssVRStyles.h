#pragma once

#include "engine/base/Maths.h"

#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace lumora {

struct ElementBoxShadow {
    /// y counts downwards.
    glm::vec2 offset{0};
    float blur = 0, spread = 0;
    Colour color{0, 0, 0, 1};
};

/// The values that the player reads from an element's own style sheet. Words are in lower case.
struct CssVRStyles {
    CssVRStyles() = default;
    /// `mistakes` gets a line for each declaration that can't be used.
    explicit CssVRStyles(std::string_view css, std::vector<std::string>* mistakes = nullptr);
    /// "1920px, 1080px". None unless both are more than nothing.
    static std::optional<glm::vec2> ParseCanvasSize(std::string_view text);
    /// The player's settings in a skin's whole style sheet: its first rule for ".lumo".
    static CssVRStyles ParseLUMOStyles(std::string_view styleSheet);

    // These styles belong to the canvas of a root element.
    std::string canvasMode = "dynamic", panMode, tiltMode;
    /// Metres; 0: not given. Scripts change the first.
    float distance = 0, originalDistance = 0;
    float pan = 0, tilt = 0, canvasScaleWeight = 0.5f;
    glm::vec3 rotation{0};
    std::optional<glm::vec2> canvasScaleReference;
    bool toolTip = false, freezeWhenHovered = false, showInMagnifier = true;

    // These styles affect single types of elements.
    std::string keyboardMode = "auto", cloneColumnAlign = "none";
    bool webEager = false, webRetain = true;

    // These styles affect any element.
    float backdropBlur = 0;
    std::optional<ElementBoxShadow> boxShadow;
    /// Of all texts in it, unless they have their own; without a spread. None: not given.
    std::optional<std::vector<ElementBoxShadow>> textShadow;
    bool isFlex = false, fitContentWidth = false, fitContentHeight = false;
    std::string flexDirection = "column";
    float flexGap = 0;
    /// Top, right, bottom, left.
    glm::vec4 margin{0}, padding{0};
};

} // namespace lumora
