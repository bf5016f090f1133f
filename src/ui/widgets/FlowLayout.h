#pragma once

#include "engine/ui/Layout.h"

namespace lumora {

/// Places members one after another from the left, like words: a member that does not fit begins the next row.
class FlowLayout : public LayoutGroup {
public:
    /// `gap` is the space between neighbours and between rows.
    static Rectangle& Create(std::string name, Rectangle& parent, glm::vec2 gap);

    LayoutSize Measure(int axis) const override;
    void Arrange(int axis) override;

    /// On: unless all members fit into a single row, the first one has a row of its own, and the others share the next.
    bool firstAlone = false;

private:
    /// The place of every member, from the upper left and downward.
    std::vector<Rect> Places() const;
    glm::vec2 gap{0};
};

} // namespace lumora
