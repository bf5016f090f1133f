#pragma once

#include "engine/scene/Object.h"
#include "foundation/values/Record.h"

#include <optional>

namespace lumora {

/// Fits a node's flat picture into a flat view, and lets the view turn no further than to its edges.
class FlatPicture : public Component {
public:
    /// Half the picture's width and height at a distance of 1; none for a panorama.
    static std::optional<glm::vec2> HalfExtent(const Record& node);

    explicit FlatPicture(glm::vec2 halfExtent) : halfExtent(halfExtent) {}
    void Awake() override;
    void LateUpdate() override;
    void OnDestroy() override { LookAhead(); }

private:
    void Fit();
    static void LookAhead();
    glm::vec2 halfExtent;
    /// The view's height, in degrees, at which the window shows the whole picture.
    float whole = 0;
};

} // namespace lumora
