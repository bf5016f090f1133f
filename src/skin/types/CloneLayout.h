#pragma once

#include "engine/base/Maths.h"

#include <string_view>
#include <vector>

namespace lumora {

/// The places of a cloner's clones. The class only computes.
struct CloneLayout {
    enum class Direction {
        None,       ///< all clones in the same place
        Horizontal, ///< column after column
        Vertical,   ///< row after row
        SingleRow,
        SingleColumn
    };
    static Direction DirectionNamed(std::string_view name);

    Direction direction = Direction::None;
    /// The clones grow to the left, or upwards.
    bool invert = false;
    /// How many clones are in a column or row of a grid.
    int repeat = 1;
    glm::vec2 cell{0};
    /// The point of a clone that is placed: 0,0 lower left to 1,1 upper right.
    glm::vec2 pivot{0, 1};
    /// Left, bottom, right, top.
    glm::vec4 padding{0};
    int count = 0;
    /// The sizes of all clones, when they are as large as their content; else empty.
    std::vector<glm::vec2> measured;

    /// Whether it grows sideways.
    bool Horizontal() const { return direction == Direction::Horizontal || direction == Direction::SingleRow; }
    bool Single() const { return direction == Direction::SingleRow || direction == Direction::SingleColumn; }

    struct Place {
        glm::vec2 position{0}, size{0};
    };
    /// The places of all clones; y counts upwards.
    std::vector<Place> Places() const;
    glm::vec2 ContentSize() const;

private:
    /// Column and row.
    glm::ivec2 CellOf(int index) const;
    /// The widths of the columns, or the heights of the rows.
    std::vector<float> Lengths(int axis) const;
};

} // namespace lumora
