#pragma once

#include "engine/base/Random.h"
#include "engine/scene/Component.h"

#include <array>
#include <string>
#include <vector>

namespace lumora {

/// Writes a sudoku of six by six to the log, first solved, then as a puzzle.
class SixySudokuGenerator : public Component {
public:
    /// The cells row by row; 0 is an empty cell.
    using Grid = std::array<std::array<int, 6>, 6>;
    void Start() override;

    explicit SixySudokuGenerator(uint64_t seed);
    SixySudokuGenerator();
    Grid GenerateSudokuGrid();
    /// Leaves at most two numbers in each row and column. The puzzle may have more than one solution.
    Grid GenerateSparsePuzzle(const Grid& grid);

private:
    Random random;
};

} // namespace lumora
