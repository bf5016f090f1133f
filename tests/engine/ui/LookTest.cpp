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
    plate.GetObject().Add<Plate>().SetRadius(20).SetBorder(1, {1, 1, 1, 1}).SetShadow(10, 30, {0, 0, 0, 0.4}).SetTint({0.1, 0.2, 0.3, 1});
    Rectangle& label = Rectangle::Create("Label", plate);
    label.Fill(24, 24, 24, 24).GetObject().Add<Label>().SetText("Hello <b>world</b>");
    world.Step();
    EXPECT_TRUE(LooksLike(Display::Capture(), "states"));
}
