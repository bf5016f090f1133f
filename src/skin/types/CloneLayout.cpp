/*
 * Computes where a cloner's clones stand and how large their cells are. CellOf gives each clone a
 * column and a row, and Lengths finds the size of each line from the largest clone in it. Places
 * adds these up from pivot to pivot, while ContentSize sums them with the padding. Nothing is kept
 * between calls.
 */
#include "skin/types/CloneLayout.h"

#include <numeric>

namespace lumora {

CloneLayout::Direction CloneLayout::DirectionNamed(std::string_view name) {
    return name == "horizontal"     ? Direction::Horizontal
           : name == "vertical"     ? Direction::Vertical
           : name == "singlerow"    ? Direction::SingleRow
           : name == "singlecolumn" ? Direction::SingleColumn
                                    : Direction::None;
}

glm::ivec2 CloneLayout::CellOf(int index) const {
    if (direction == Direction::None) return {0, 0};
    // With a repeat of 3, clone 5 is in column 1, row 2 when horizontal, and in column 2, row 1
    // when vertical.
    int inLine = Single() ? 1 : std::max(repeat, 1);
    return Horizontal() ? glm::ivec2(index / inLine, index % inLine) : glm::ivec2(index % inLine, index / inLine);
}

std::vector<float> CloneLayout::Lengths(int axis) const {
    // Widths follow the content only when the clones grow sideways; heights do so except in a
    // single row.
    bool byContent = !measured.empty() && (axis == 0 ? Horizontal() : direction != Direction::SingleRow);
    std::vector<float> lengths;
    for (int index = 0; index < count; index++) {
        size_t line = size_t(CellOf(index)[axis]);
        // Clones come in order, so a new line is at most one past the last.
        if (line == lengths.size()) lengths.push_back(0);
        lengths[line] = std::max(lengths[line], byContent ? measured[size_t(index)][axis] : cell[axis]);
    }
    return lengths;
}

std::vector<CloneLayout::Place> CloneLayout::Places() const {
    std::vector<Place> places(size_t(std::max(count, 0)));
    for (int axis : {0, 1}) {
        // Lines follow each other to the right and downwards.
        bool inverted = invert && axis == (Horizontal() ? 0 : 1);
        // Unless inverted, x grows to the right and y falls.
        bool rising = (axis == 0) != inverted;
        // So much of a clone lies between its pivot and the next one.
        float ahead = rising ? 1 - pivot[axis] : pivot[axis];
        std::vector<float> lengths = Lengths(axis);
        // Padding shifts the start only for measured clones, from the side where they begin: left
        // or top, or the opposite one when inverted.
        std::vector<float> offsets(lengths.size(), measured.empty() ? 0 : padding[rising ? axis : axis + 2]);
        for (size_t line = 1; line < lengths.size(); line++)
            offsets[line] = offsets[line - 1] + ahead * lengths[line - 1] + (1 - ahead) * lengths[line];
        for (size_t index = 0; index < places.size(); index++) {
            size_t line = size_t(CellOf(int(index))[axis]);
            places[index].position[axis] = rising ? offsets[line] : -offsets[line];
            places[index].size[axis] = lengths[line];
        }
    }
    return places;
}

glm::vec2 CloneLayout::ContentSize() const {
    glm::vec2 size;
    for (int axis : {0, 1}) {
        std::vector<float> lengths = Lengths(axis);
        size[axis] = std::accumulate(lengths.begin(), lengths.end(), padding[axis] + padding[axis + 2]);
    }
    return size;
}

} // namespace lumora
