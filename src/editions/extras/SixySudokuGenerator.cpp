#include "editions/extras/SixySudokuGenerator.h"

#include "engine/base/Log.h"

#include <fmt/ranges.h>

namespace lumora {

using Grid = SixySudokuGenerator::Grid;

/// The numbers that are not yet in the cell's row, in its column or in its box of two rows by three columns.
static std::vector<int> PossibleValues(const Grid& grid, size_t row, size_t column) {
    std::vector<int> values{1, 2, 3, 4, 5, 6};
    for (size_t i = 0; i < 6; i++)
        for (int taken : {grid[row][i], grid[i][column], grid[row / 2 * 2 + i / 3][column / 3 * 3 + i % 3]})
            std::erase(values, taken);
    return values;
}

static void Print(const char* title, const Grid& grid) {
    std::string text = title;
    for (auto& row : grid) text += fmt::format("\n{} ", fmt::join(row, " "));
    Log::Info("{}", text);
}

SixySudokuGenerator::SixySudokuGenerator() : SixySudokuGenerator(TextHash(NewUuid())) {}
SixySudokuGenerator::SixySudokuGenerator(uint64_t seed) : random(seed) {}

void SixySudokuGenerator::Start() {
    Grid grid = GenerateSudokuGrid();
    Print("Generated Sudoku Grid:", grid);
    Print("Generated Sudoku Puzzle:", GenerateSparsePuzzle(grid));
}

Grid SixySudokuGenerator::GenerateSudokuGrid() {
    Grid grid{};
    for (size_t row = 0; row < 6; row++)
        for (size_t column = 0; column < 6; column++) {
            std::vector<int> values = PossibleValues(grid, row, column);
            if (!values.empty()) {
                grid[row][column] = values[size_t(random.Below(int(values.size())))];
                continue;
            }
            // No number fits here. Start the row again; some way to fill it always exists.
            grid[row] = {};
            column = size_t(-1);
        }
    return grid;
}

Grid SixySudokuGenerator::GenerateSparsePuzzle(const Grid& grid) {
    Grid puzzle{};
    for (size_t row = 0; row < 6; row++)
        for (size_t column = 0, given = 0; column < 6 && given < 2; column++)
            if (random.Fraction() < 0.5f) {
                puzzle[row][column] = grid[row][column];
                given++;
            }
    for (size_t column = 0; column < 6; column++) {
        auto given = std::ranges::count_if(puzzle, [column](auto& row) { return row[column] != 0; });
        while (given > 2)
            if (std::exchange(puzzle[size_t(random.Below(6))][column], 0)) given--;
    }
    return puzzle;
}

} // namespace lumora
