#pragma once

#include "engine/ui/Layout.h"

namespace lumora {

/// One after another from the left, like words: what does not fit begins the next row.
class FlowLayout : public LayoutGroup {
public:
    /// `gap` is the room between neighbours and between rows.
    static Rectangle& Create(std::string name, Rectangle& parent, glm::vec2 gap);

    LayoutSize Measure(int axis) const override;
    void Arrange(int axis) override;

    /// Unless all of them fit into one row, the first one has a row of its own, and the others share the next.
    bool firstAlone = false;

private:
    /// Of each member, from the upper left and downward.
    std::vector<Rect> Places() const;
    glm::vec2 gap{0};
};

} // namespace lumora
