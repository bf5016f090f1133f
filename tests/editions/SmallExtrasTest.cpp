#include "editions/extras/PanelExtras.h"
#include "editions/extras/SixySudokuGenerator.h"
#include "engine/ui/Graphic.h"
#include "xr/PointingViewer.h"

#include <set>

namespace lumora {
namespace {

TEST(SixySudoku, EveryGridIsSolvedAndEveryPuzzleIsSparse) {
    for (uint64_t seed = 0; seed < 50; seed++) {
        SixySudokuGenerator generator(seed);
        auto grid = generator.GenerateSudokuGrid(), puzzle = generator.GenerateSparsePuzzle(grid);
        for (size_t i = 0; i < 6; i++) {
            std::set<int> row, column, box;
            int inRow = 0, inColumn = 0;
            for (size_t k = 0; k < 6; k++) {
                row.insert(grid[i][k]);
                column.insert(grid[k][i]);
                box.insert(grid[i / 2 * 2 + k / 3][i % 2 * 3 + k % 3]);
                inRow += puzzle[i][k] != 0;
                inColumn += puzzle[k][i] != 0;
                EXPECT_TRUE(puzzle[i][k] == 0 || puzzle[i][k] == grid[i][k]);
            }
            const std::set<int> all{1, 2, 3, 4, 5, 6};
            EXPECT_TRUE(row == all && column == all && box == all) << seed;
            EXPECT_TRUE(inRow <= 2 && inColumn <= 2) << seed;
        }
    }
}

struct PanelExtrasTest : testing::Test, PointingViewer {
    PanelExtrasTest() { screen.GetObject().Add<Canvas>().SetKind(Canvas::Kind::Screen); }
    Rectangle& screen = Object::Create("Screen").Add<Rectangle>();
};

TEST_F(PanelExtrasTest, APanelFollowsItsTitleBar) {
    Rectangle& panel = Rectangle::Create("Panel", screen, {200, 200});
    Rectangle& bar = Rectangle::Create("Bar", panel, {200, 40});
    bar.GetObject().Add<Picture>();
    bar.GetObject().Add<DragTitleBar>().dragContent = panel.GetObject();
    device.Step();
    glm::vec3 before = panel.GetObject().Position();
    device.input.MoveMouse({400, 300});
    device.input.Press(MouseButton::Left);
    device.Step();
    for (float x : {430.f, 460.f}) {
        device.input.MoveMouse({x, 280});
        device.Step();
    }
    device.input.Release(MouseButton::Left);
    device.Step();
    glm::vec3 moved = panel.GetObject().Position() - before;
    EXPECT_GT(moved.x, 0);
    EXPECT_NEAR(moved.x / moved.y, -3, 0.1f);
}

} // namespace
} // namespace lumora
