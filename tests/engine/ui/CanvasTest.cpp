/*
 * Builds interfaces out of objects and components, draws them into a small display and judges them
 * by what was drawn: single pixels, whole frames against a named picture, or the renderer's counts
 * for the last frame. The fixture puts a camera into the inherited scene and fits the screen
 * canvas to the display. The tests change objects first, then step the world and then capture,
 * since the step brings the changes into the picture. Pixel positions count from the lower left,
 * like the corners of rectangles. Where chance picks the content, a fixed seed repeats the same
 * sequence in each run.
 */
#include "engine/base/Random.h"
#include "engine/text/Fonts.h"
#include "engine/ui/InterfaceScene.h"
#include "support/TestDisplay.h"

using namespace lumora;

namespace {

struct CanvasTest : InterfaceScene {
    // The base class has already sized the display to 1280 by 720. This member is built after it
    // and makes it 640 by 360, so the constructor must set the canvas's reference to the same size
    // to keep one unit equal to one pixel.
    TestDisplay display{640, 360};
    Object& eyes = Object::Create("Eyes");
    CanvasTest() {
        Fonts::UseOnlyOwn();
        eyes.tag = "MainCamera";
        // As bytes this background is 77, 102, 128, which FadesWithAGroupAboveIt expects to see
        // once its plate has faded.
        eyes.Add<Camera>().clearColour = Colour(0.3f, 0.4f, 0.5f, 1);
        canvas.GetObject().Get<Canvas>()->SetReference({640, 360});
    }
    static Label& Write(Rectangle& place, std::string_view text, float size) {
        Label& label = place.GetObject().Add<Label>();
        label.SetStyle({.size = size, .align = AlignX::Centre});
        label.SetText(text);
        return label;
    }
};

} // namespace

/// Text and shapes are sharp from near, from far and from the side. Clips hide what is outside.
TEST_F(CanvasTest, StandsInTheWorld) {
    canvas.GetObject().SetActive(false);
    // World units for one canvas unit: the board of 400 by 240 becomes 2 by 1.2 in the world.
    const float unit = 0.005f;
    Rectangle& board = Canvas::CreateInWorld("Board", {400, 240}, unit);
    board.GetObject().SetLocalPosition({0.4f, 0, 2.2f});
    board.GetObject().SetLocalRotation(Euler(0, 40, 0));
    board.GetObject()
        .Add<Plate>()
        .SetRadii({20, 20, 60, 4})
        .SetBorder(3, Colour(1))
        .SetShadow(10, 30, {0, 0, 0, 0.4f})
        .SetTint({0.06f, 0.15f, 0.18f, 1});
    // Fill takes the margins left, bottom, right and top, so the title gets 360 by 90 at the top
    // of the board: 400 - 20 - 20 and 240 - 130 - 20.
    Write(Rectangle::Create("Title", board).Fill(20, 130, 20, 20), "Seen from the side 😀", 36);

    Rectangle& window = Rectangle::Create("Window", board).Pin({0, 0}, {20, 20}, {200, 100});
    window.GetObject().Add<Clip>().radius = 50;
    // The plate is 280 by 180 and still covers the window when turned by 20 degrees: the window's
    // corner at (100, -50) from the middle lies at about (77, -81) in the plate's own frame,
    // within 140 by 90. The outline that shows is thus the round clip's, not the plate's.
    Rectangle& moved = Rectangle::Create("Moved", window).Fill(-40, -40, -40, -40);
    moved.GetObject().SetLocalRotation(Euler(0, 0, 20));
    moved.GetObject().Add<Plate>().SetTint({1, 0.8f, 0.28f, 1});
    // A second clip, turned against the first. The dark plate and the text are both larger than
    // its 100 by 60 and must be cut by the two clips together.
    Rectangle& inner = Rectangle::Create("Inner", moved, {100, 60});
    inner.GetObject().Add<Clip>();
    Rectangle::Create("Dark", inner, {300, 300}).GetObject().Add<Plate>().SetTint({0, 0, 0, 1});
    Write(Rectangle::Create("Text", inner, {300, 100}), "cut off", 40);

    Rectangle& turning = Rectangle::Create("Ring", board).Pin({1, 0}, {-40, 20}, {100, 100});
    turning.GetObject().Add<Ring>().SetThickness(12).SetFill(0.6f).SetStart(-40).SetTint({0.47f, 0.85f, 0.65f, 1});
    // A fill is a share of the whole turn: this one is 64 degrees, and the 0.6 above is 216.
    Rectangle::Create("Sector", turning, {60, 60}).GetObject().Add<Ring>().SetFill(64 / 360.f).SetStart(60);

    Rectangle& near = Canvas::CreateInWorld("Near", {400, 100}, unit);
    near.GetObject().SetLocalPosition({-0.42f, 0.1f, 0.5f});
    // Size over distance is 80 / 0.5 = 160 here and 30 / 4 = 7.5 for the far text, so one frame
    // shows letters about 21 times apart in size.
    Write(near, "Rg&", 80);
    Rectangle& far = Canvas::CreateInWorld("Far", {400, 100}, unit);
    far.GetObject().SetLocalPosition({-1.5f, -1.4f, 4});
    Write(far, "Far away it can still be read", 30);
    world.Step();
    EXPECT_TRUE(LooksLike(Display::Capture(), "canvas-in-world"));
}

/// Mixing is exact where one plate is seen through another: with colours, groups, clips and custom materials.
TEST_F(CanvasTest, MixesLikeAStyleSheet) {
    eyes.Get<Camera>()->clearColour = Colour(0, 0, 1, 1);
    // Gives a bare place, without the plate that the inherited Add puts on it, so that each part
    // can carry a graphic of its own kind.
    auto add = [&](Rectangle& parent, glm::vec2 corner, glm::vec2 size) -> Object& {
        return Rectangle::Create("part", parent).Pin({0, 0}, corner, size).GetObject();
    };
    Object& half = add(canvas, {0, 0}, {100, 100});
    half.Add<Plate>().SetTint({1, 0, 0, 0.5f});
    world.Step();
    EXPECT_TRUE(Shows(Display::Capture(), {50, 50}, {128, 0, 128}));
    auto& group = half.Add<CanvasGroup>();
    group.FadeTo(0.5f, 0.2f);
    // The fade takes 0.2 seconds, so 0.3 runs past its end. The group's 0.5 then multiplies the
    // tint's 0.5: a quarter of red is 64, three quarters of blue are 191.
    world.Run(0.3);
    EXPECT_TRUE(Shows(Display::Capture(), {50, 50}, {64, 0, 191}));

    // A picture and a mesh with custom materials are faded and clipped too.
    Object& frame = add(canvas, {200, 100}, {100, 100});
    frame.Add<Clip>();
    frame.Add<CanvasGroup>().alpha = 0.5f;
    Image yellow(1, 1);
    yellow.pixels = {255, 255, 0, 255};
    // The frame covers 200 to 300 across and 100 to 200 up. The picture spans 150 to 250 across,
    // so the clip takes its left half.
    auto& picture = add(*frame.Get<Rectangle>(), {-50, 0}, {100, 50}).Add<Picture>();
    picture.SetTexture(Texture::Create(yellow)).SetMaterial(std::make_shared<Material>("unlit"));
    auto& mesh = add(*frame.Get<Rectangle>(), {50, 50}, {100, 50}).Add<MeshGraphic>();
    // The corners count from the lower left of the mesh's place and are not stretched to fit it:
    // the mesh reaches from 150 to 190 up, and its width of 1000 runs on until the clip ends it at
    // 300.
    mesh.SetMesh(std::make_shared<Mesh>(Mesh::Data{{2}, {0, 0, 0, 40, 1000, 40, 1000, 0}, {0, 1, 2, 0, 2, 3}}),
                 std::make_shared<Material>("colour"));
    auto& hole = add(*frame.Get<Rectangle>(), {-50, -50}, {200, 200}).Add<Plate>();
    // The plate covers 150 to 350 across but shows only outside the frame's clip, the reverse of
    // its siblings. The group fades it all the same, so green over blue gives 0, 128, 128.
    hole.SetOutsideClip(true);
    hole.SetTint({0, 1, 0, 1});
    world.Step();
    Image seen = Display::Capture();
    EXPECT_TRUE(Shows(seen, {220, 120}, {128, 128, 128}));
    EXPECT_TRUE(Shows(seen, {190, 120}, {0, 128, 128})) << "the picture is cut off, the hole's frame is not";
    EXPECT_TRUE(Shows(seen, {280, 120}, {0, 0, 255}));
    EXPECT_TRUE(Shows(seen, {280, 180}, {128, 128, 255}));
    EXPECT_TRUE(Shows(seen, {280, 195}, {0, 0, 255}));
    EXPECT_TRUE(Shows(seen, {360, 180}, {0, 0, 255}));

    // The edge moves out by 20 for both sides of the clip: the picture now begins at 180, and the
    // green plate gives way up to there.
    frame.Get<Clip>()->beyond = 20;
    world.Step();
    EXPECT_TRUE(Shows(Display::Capture(), {190, 120}, {128, 128, 128})) << "the picture may stand out";
    EXPECT_TRUE(Shows(Display::Capture(), {170, 120}, {0, 128, 128}));
}

/// Drawing hidden parts of a large panel or a long list would be slow without a graphics card.
TEST_F(CanvasTest, DrawsNoMoreThanIsSeen) {
    eyes.Get<Camera>()->clearColour = Colour(0, 0, 0, 1);
    canvas.GetObject().Get<Canvas>()->SetReference({427, 240}); // puts the edges between pixels
    Rectangle& panel = Add("Panel", canvas, {20, 20}, {301, 197});
    // At about 1.5 pixels to a unit the panel begins near pixel 30 and its border is some 3 pixels
    // wide, hence red at 31 and a plain inside from 36.
    panel.Get<Plate>()->SetRadius(17).SetBorder(2, {1, 0, 0, 1}).SetTint({1, 1, 1, 0.5f});
    world.Step();
    Image seen = Display::Capture();
    EXPECT_TRUE(Shows(seen, {31, 180}, {255, 0, 0})) << "the border";
    EXPECT_TRUE(Shows(seen, {32, 32}, {0, 0, 0})) << "a round corner";
    // Half-clear white shows up seams: where two pieces overlapped, a pixel would be 191 instead
    // of 128, and in a gap it would be 0.
    for (int x = 36; x < 476; x++) ASSERT_TRUE(Shows(seen, {x, 180}, {128, 128, 128}, 1)) << x;
    for (int y = 36; y < 320; y++) ASSERT_TRUE(Shows(seen, {250, y}, {128, 128, 128}, 1)) << y;

    panel.GetObject().Add<Clip>();
    auto trianglesWith = [&](int rows) {
        for (int i = 0; i < rows; i++) Add("Row", panel, {0, i * 50}, {100, 50});
        world.Step();
        return Renderer::LastFrame().triangles;
    };
    // Rows of 50 units fill the panel's 197 with four of them. The fifth would start at 200,
    // outside the clip, so 100 rows must cost just as many triangles.
    int few = trianglesWith(4);
    for (Object* row : std::vector(panel.GetObject().Children())) row->Destroy();
    EXPECT_EQ(trianglesWith(100), few);
    for (Object* row : panel.GetObject().Children()) row->Get<Plate>()->SetTint({1, 1, 1, 0});
    world.Step();
    EXPECT_LT(Renderer::LastFrame().triangles, few) << "what is not there costs nothing";
}

/// What stands on many canvases is drawn in a few calls, and looks as if it stood on one: things that cover each other
/// keep their order.
TEST_F(CanvasTest, DrawsManyCanvasesTogether) {
    eyes.SetLocalPosition({300, 0, -20});
    auto drawOn = [&](int canvases) {
        Object& boards = Object::Create("Boards");
        boards.SetLocalPosition({300, 0, -19});
        Rectangle* board = nullptr;
        // The seed starts afresh in each call, so both pictures get the same discs in the same
        // order and differ only in the number of canvases.
        Random random(3);
        for (int i = 0; i < 120; i++) {
            // The first disc needs a board, so the number of canvases must be at least 1. The
            // boards share one place, which means that depth cannot tell which disc lies on top.
            if (i < canvases) board = &Canvas::CreateInWorld("Board", {640, 360}, 0.003f, &boards);
            glm::vec2 corner(random.Below(600), random.Below(320));
            Rectangle& disc = Rectangle::Create("Disc", *board).Pin({0, 0}, corner, {40, 40});
            disc.GetObject().Add<Plate>().SetRadius(20).SetTint({random.Fraction(), 0, random.Fraction(), 0.8f});
            if (i % 2) Write(Rectangle::Create("Sign", disc).Fill(), "A", 30);
        }
        world.Step();
        boards.Destroy();
        return Display::Capture();
    };
    Image one = drawOn(1), many = drawOn(120);
    // The counts belong to the last frame, the one with 120 canvases. Its 120 discs and 60 signs
    // would make 180 items if each were drawn alone.
    EXPECT_LT(Renderer::LastFrame().items, 40);
    int different = 0;
    for (size_t i = 0; i < one.pixels.size(); i++) different += std::abs(one.pixels[i] - many.pixels[i]) > 2;
    EXPECT_EQ(different, 0);
}

TEST_F(CanvasTest, FadesWithAGroupAboveIt) {
    auto& group = Object::Create("Both").Add<CanvasGroup>();
    Canvas::CreateOnScreen("One", 1, &group.GetObject()).GetObject().Add<Plate>();
    world.Step();
    EXPECT_TRUE(Shows(Display::Capture(), {100, 100}, {255, 255, 255}));
    group.alpha = 0;
    world.Step();
    EXPECT_TRUE(Shows(Display::Capture(), {100, 100}, {77, 102, 128}));
}

/// After any change below it, a canvas looks the same as one that is drawn from scratch.
TEST_F(CanvasTest, MissesNoChange) {
    display = TestDisplay(160, 90);
    canvas.GetObject().Get<Canvas>()->SetReference({160, 90});
    Random random(7);
    auto point = [&](float reach) { return glm::vec2(random.Fraction() - 0.5f, random.Fraction() - 0.5f) * reach; };
    for (int round = 0; round < 150; round++) {
        std::vector<Object*> all;
        for (auto* rectangle : canvas.GetObject().GetAllBelow<Rectangle>(true)) all.push_back(&rectangle->GetObject());
        Object& some = *all[random.Below(int(all.size()))];
        Object& other = *all[random.Below(int(all.size()))];
        bool isCanvas = &some == &canvas.GetObject();
        auto& place = *some.Get<Rectangle>();
        int what = random.Below(14);
        SCOPED_TRACE(fmt::format("round {}, change {}, {} objects", round, what, all.size()));
        // Changes 4 to 9 turn into an addition when they fall on the canvas itself, so it is never
        // hidden, moved or destroyed and the list of objects is never empty.
        if (what < 4 || (isCanvas && what < 10)) {
            Rectangle& added = Rectangle::Create(std::to_string(round), place, {60, 40}).SetPosition(point(80));
            Graphic* graphic = &added.GetObject().Add<Plate>().SetRadius(8);
            if (what % 2) added.GetObject().Add<Label>().SetText("Ab");
            graphic->SetTint({random.Fraction(), random.Fraction(), random.Fraction(), 1});
        } else if (what == 4) {
            some.SetActive(!some.Active());
        } else if (what == 5) {
            // An object cannot go below itself or one of its own descendants, as that would close
            // a loop.
            if (&other != &some && !other.IsBelow(some)) some.SetParent(&other, random.Below(2));
        } else if (what == 6) {
            some.SetSiblingIndex(0);
        } else if (what == 7) {
            some.Destroy();
        } else if (what == 8) {
            some.SetLocalRotation(Euler(0, 0, 30));
        } else if (what == 9) {
            place.SetSizeOffset({50, 50}).SetPosition(point(40));
        } else if (what == 10) {
            some.GetOrAdd<CanvasGroup>().alpha = random.Fraction();
        } else if (what == 11) {
            auto& clip = some.GetOrAdd<Clip>();
            clip.SetEnabled(!isCanvas && random.Below(2));
        } else if (what == 12) {
            if (auto* graphic = some.Get<Graphic>()) graphic->SetEnabled(!graphic->Enabled());
        } else if (!isCanvas) {
            auto& own = some.GetOrAdd<Canvas>();
            own.order = random.Below(3) - 1;
            own.OverrideSorting(random.Below(2));
        }
        world.Step();
        Image seen = Display::Capture();
        // Marks the canvas and the active ones nested in it as changed, so that the next step
        // draws them anew. A change that went unnoticed above then shows as a difference.
        for (auto* one : canvas.GetObject().GetAllBelow<Canvas>()) Canvas::ContentChanged(one->GetObject());
        world.Step();
        ASSERT_EQ(seen.pixels, Display::Capture().pixels);
    }
}
