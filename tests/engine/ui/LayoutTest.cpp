/*
 * Checks where rectangles end up when their anchors, a line, a grid or their own content decide
 * it. The tests build a tree under one box, change it, and compare places written as text, counted
 * from the lower left of the parent. Anchors take effect at once, while layout groups work during
 * a step of the world or when told to lay out now. The last test makes random changes and compares
 * the layout of a step with a complete one.
 */
#include "engine/ui/Layout.h"
#include "engine/base/Random.h"
#include "engine/ui/InterfaceScene.h"

using namespace lumora;

namespace {

struct LayoutTest : InterfaceScene {
    Rectangle& box = Rectangle::Create("box", canvas).Pin({0, 0}, {0, 0}, {400, 300});

    /// The lower left corner and the size, relative to the box.
    static std::string PlaceOf(const Rectangle& place) {
        const Object& object = place.GetObject();
        // An object's position is that of its pivot, counted from the parent's pivot. Adding its
        // own lower left corner and taking away the parent's makes the result independent of both:
        // with the box's pivot at {1, 1} its corner is (-800, -300), and the filled rectangle
        // still reads 10,20.
        glm::vec2 corner =
            glm::vec2(object.LocalPosition()) + place.Local().min - object.Parent()->Get<Rectangle>()->Local().min;
        return fmt::format("{:g},{:g} {:g}x{:g}", corner.x, corner.y, place.Size().x, place.Size().y);
    }
    // The sizes are wishes to the layout group of the box, not sizes given to the rectangle.
    LayoutElement& Member(const char* name, glm::vec2 size, glm::vec2 flexible = {-1, -1}) {
        LayoutElement& member = Rectangle::Create(name, box).GetObject().Add<LayoutElement>();
        member.preferred = size;
        member.flexible = flexible;
        return member;
    }
    std::string Places() {
        std::string all;
        for (Object* child : box.GetObject().Children())
            all += (all.empty() ? "" : "; ") + PlaceOf(*child->Get<Rectangle>());
        return all;
    }
};

} // namespace

TEST_F(LayoutTest, AnchorsHoldAtOnce) {
    Rectangle& filled = Rectangle::Create("filled", box).Fill(10, 20, 30, 40);
    Rectangle& corner = Rectangle::Create("corner", filled).Pin({1, 1}, {-5, -5}, {50, 50});
    EXPECT_EQ(PlaceOf(filled), "10,20 360x240");
    // Pinned by its upper right corner, 5 inside a parent of 360 by 240: 360 - 5 - 50 = 305 and
    // 240 - 5 - 50 = 185.
    EXPECT_EQ(PlaceOf(corner), "305,185 50x50");
    int told = 0;
    filled.onResized.Add(filled, [&] { told++; });
    box.SetSizeOffset({800, 300});
    EXPECT_EQ(PlaceOf(corner), "705,185 50x50");
    // The corner has moved already. The listener must have been told once, and the second step
    // must not tell it again.
    world.Step();
    world.Step();
    EXPECT_EQ(told, 1);
    box.SetPivot({1, 1});
    EXPECT_EQ(PlaceOf(filled), "10,20 760x240");
    // The box now hangs from its upper right corner, so its lower left one lies at (-800, -300) in
    // the world.
    EXPECT_EQ(filled.WorldCorners()[0], glm::vec3(10 - 800, 20 - 300, 0));

    // The object is moved directly, not through its rectangle.
    corner.GetObject().SetLocalPosition(corner.GetObject().LocalPosition() + glm::vec3(-100, 0, 0));
    EXPECT_EQ(corner.Position(), glm::vec2(-105, -5));
    // The new size must start from where the object was moved: the right edge is at 760 - 105 =
    // 655, and 655 - 60 = 595.
    corner.SetSizeOffset({60, 50});
    EXPECT_EQ(PlaceOf(corner), "595,185 60x50");
    glm::vec3 before = corner.GetObject().Position();
    corner.GetObject().SetParent(&canvas.GetObject());
    // A new parent keeps the object where it was in the world, and the new size grows around the
    // pivot without moving it.
    corner.SetSizeOffset({50, 50});
    EXPECT_EQ(corner.GetObject().Position(), before);
}

TEST_F(LayoutTest, LinesShareTheirRoom) {
    auto& row = box.GetObject().Add<LineLayout>();
    // Left, bottom, right and top, which leaves 360 by 240. The first member's top is at 300 - 40,
    // so with a height of 50 it starts at 210.
    row.padding = {10, 20, 30, 40};
    row.spacing = 5;
    Member("a", {100, 50});
    Member("b", {50, 60});
    world.Step();
    EXPECT_EQ(Places(), "10,210 100x50; 115,200 50x60");
    row.alignment = {0.5f, 0};
    // Alignment is a plain field, so the box has to be marked by hand. The members take 155 of
    // 360, and half of the rest plus the padding is 112.5.
    box.MarkDirty();
    world.Step();
    EXPECT_EQ(Places(), "112.5,20 100x50; 217.5,20 50x60");
    Member("c", {0, 10}, {1, -1});
    world.Step();
    // From 360 go 100, 50 and two gaps of 5, which leaves 200.
    EXPECT_EQ(Places(), "10,20 100x50; 115,20 50x60; 170,20 200x10") << "what is flexible takes the rest";
    LayoutElement& wide = *box.GetObject().Child("a")->Get<LayoutElement>();
    wide.preferred.x = 500;
    wide.smallest.x = 100;
    wide.Get<Rectangle>()->MarkDirty();
    world.Step();
    // Without the gaps 350 remain for wishes of 550. The wide member may shrink down to 100 and
    // gives up the missing 200, while the second keeps its 50.
    EXPECT_EQ(Places(), "10,20 300x50; 315,20 50x60; 370,20 0x10") << "too little room";
    wide.GetObject().SetActive(false);
    world.Step();
    EXPECT_EQ(PlaceOf(*box.GetObject().Child("b")->Get<Rectangle>()), "10,20 50x60");
}

TEST_F(LayoutTest, WidthsComeBeforeHeights) {
    auto& column = box.GetObject().Add<LineLayout>();
    column.column = true;
    column.fillAcross = true;
    box.GetObject().Add<FitContent>().height = true;
    auto& label = Rectangle::Create("text", box).GetObject().Add<Label>();
    label.SetStyle({.lineHeight = 26});
    label.SetText("A text that needs more than one line when it may be as wide as this column and no wider");
    Rectangle::Create("plain", box, {10, 30});
    box.LayOutNow();
    int lines = label.Layout().LineCount();
    EXPECT_GT(lines, 1);
    // The number of lines depends on the width, so the column must settle the width before the
    // label can say its height. Each line adds 26, and the plain rectangle 30.
    EXPECT_EQ(box.Size(), glm::vec2(400, 26 * lines + 30));
    // The height of 0 does not last, because FitContent replaces it in the step.
    box.SetSizeOffset({1000, 0});
    world.Step();
    EXPECT_EQ(box.Size(), glm::vec2(1000, 26 + 30));
    label.SetText("One\ntwo\nthree");
    world.Step();
    EXPECT_EQ(box.Size().y, 3 * 26 + 30);
}

TEST_F(LayoutTest, NestedGroupsGrowWithTheirContent) {
    auto& outer = box.GetObject().Add<LineLayout>();
    outer.column = true;
    Rectangle& inner = Rectangle::Create("inner", box);
    inner.GetObject().Add<LineLayout>().spacing = 10;
    Rectangle& below = Rectangle::Create("below", box, {40, 40});
    for (int i = 0; i < 3; i++) Rectangle::Create(std::to_string(i), inner, {20, 20});
    world.Step();
    // Three members of 20 and two gaps of 10 make the inner row 80 wide, although no size was ever
    // given to it. The tall member later makes it 110 by 100 and pushes the rectangle below it
    // down by 80.
    EXPECT_EQ(Places(), "0,280 80x20; 0,240 40x40");
    Rectangle& tall = Rectangle::Create("tall", inner, {20, 100});
    world.Step();
    EXPECT_EQ(PlaceOf(inner), "0,200 110x100");
    EXPECT_EQ(PlaceOf(below), "0,160 40x40");
    tall.GetObject().Destroy();
    world.Step();
    EXPECT_EQ(PlaceOf(below), "0,240 40x40");
}

TEST_F(LayoutTest, GridsFillRowsOrColumns) {
    auto& grid = box.GetObject().Add<GridLayout>();
    grid.cell = {50, 40};
    grid.gap = {10, 5};
    grid.columns = 2;
    for (int i = 0; i < 3; i++) Rectangle::Create(std::to_string(i), box);
    world.Step();
    EXPECT_EQ(Places(), "0,260 50x40; 60,260 50x40; 0,215 50x40");
    grid.columnFirst = true;
    // Three cells in two columns need two rows, so the first column takes two members before the
    // second begins.
    box.LayOutNow();
    EXPECT_EQ(Places(), "0,260 50x40; 0,215 50x40; 60,260 50x40");
}

/// A partial layout must give the same result as a complete one.
TEST_F(LayoutTest, MissesNoChange) {
    Random random(3);
    for (int round = 0; round < 300; round++) {
        // Gathered anew in each round, since objects may have been destroyed in the last one. The
        // box is in the list too, and gets nothing but additions, so it stays.
        auto all = box.GetObject().GetAllBelow<Rectangle>(true);
        Rectangle& place = *all[random.Below(int(all.size()))];
        Object& some = place.GetObject();
        int what = &place == &box ? random.Below(3) : random.Below(10);
        if (what < 3) {
            Rectangle& added = Rectangle::Create(std::to_string(round), place, {20, 20});
            // Kind 0 is a label, 1 stays plain, 2 is a column, 3 a row and 4 a row that also fits
            // its height to its content.
            int kind = random.Below(5);
            if (kind == 0) added.GetObject().Add<Label>().SetText("Some words that may need more than a line");
            if (kind > 1) added.GetObject().Add<LineLayout>().column = kind == 2;
            if (kind == 4) added.GetObject().Add<FitContent>().height = true;
        } else if (what == 3) {
            some.SetActive(!some.Active());
        } else if (what == 4) {
            if (auto* label = some.Get<Label>()) label->SetText(std::string(random.Below(60), 'x'));
        } else if (what == 5) {
            some.SetSiblingIndex(0);
        } else if (what == 6) {
            some.Destroy();
        } else if (what == 7) {
            place.SetSizeOffset({random.Below(200), random.Below(100)});
        } else if (what == 8) {
            Object& other = all[random.Below(int(all.size()))]->GetObject();
            if (&other != &some && !other.IsBelow(some)) some.SetParent(&other, false);
        } else {
            auto& element = some.GetOrAdd<LayoutElement>();
            element.preferred = {random.Below(100), -1};
            element.flexible.x = float(random.Below(2));
            // The fields of the element are plain, so the layout has to be told of the change.
            place.MarkDirty();
        }
        if (random.Below(3) == 0) continue; // several changes before a layout
        world.Step();
        auto places = [&] {
            std::string text;
            for (auto* rectangle : box.GetObject().GetAllBelow<Rectangle>())
                text += rectangle->GetObject().ScenePath() + " " + PlaceOf(*rectangle) + "\n";
            return text;
        };
        std::string seen = places();
        // Lays out the whole tree once more. If the step left out something that a change had
        // touched, the two texts differ.
        box.LayOutNow();
        ASSERT_EQ(seen, places()) << "round " << round << ", change " << what << " of " << some.Name();
    }
}
