#include "engine/graphics/Renderer.h"
#include "engine/text/Fonts.h"
#include "engine/ui/Graphic.h"
#include "engine/ui/Interface.h"
#include "support/TestDisplay.h"
#include "support/TestWorld.h"

using namespace lumora;

TEST(Look, Page) {
    TestDisplay display(1280, 720);
    TestWorld world;
    Renderer renderer;
    Pointers pointers;
    Interface interface;
    Fonts::UseOnlyOwn();
    Rectangle& canvas = Canvas::CreateOnScreen("Canvas");
    Rectangle& plate = Rectangle::Create("Plate", canvas, {400, 200});
    plate.GetObject()
        .Add<Plate>()
        .SetRadius(20)
        .SetBorder(1, {1, 1, 1, 1})
        .SetShadow(10, 30, {0, 0, 0, 0.4})
        .SetTint({0.1, 0.2, 0.3, 1});
    Rectangle& label = Rectangle::Create("Label", plate);
    label.Fill(24, 24, 24, 24).GetObject().Add<Label>().SetText("Hello <b>world</b>");
    world.Step();
    Image picture = Display::Capture();
    EXPECT_TRUE(Shows(picture, {640, 300}, {26, 51, 77}));
    EXPECT_TRUE(Shows(picture, {441, 360}, {26, 51, 77}));
    EXPECT_TRUE(Shows(picture, {440, 360}, {255, 255, 255}));
    EXPECT_TRUE(Shows(picture, {439, 360}, {0, 0, 0}));
}
