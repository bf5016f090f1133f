#include "engine/ui/InterfaceScene.h"
#include "support/TestDisplay.h"

namespace lumora {

namespace {

struct OpenDisplay {
    TestDisplay display{1280, 720};
};

/// A view with something of each kind in it, none of which moves by itself.
struct StillFrameTest : OpenDisplay, InterfaceScene {
    StillFrameTest() {
        wall.GetObject().SetPosition({0, 0, 3});
        wall.mesh = Mesh::Quad();
        wall.material = std::make_shared<Material>("unlit");
        wall.material->Set("_Texture", picture);
        text.SetText("at rest");
        world.Run(1);
    }
    /// How many frames are drawn meanwhile.
    long Drawn(const std::function<void()>& change, double seconds = 0.1) {
        long before = Renderer::LastFrame().number;
        change();
        world.Run(seconds);
        return Renderer::LastFrame().number - before;
    }

    Camera& camera = Object::Create("Camera").Add<Camera>();
    MeshRenderer& wall = Object::Create("Wall").Add<MeshRenderer>();
    TexturePtr picture = Texture::Create(8, 8);
    Label& text = Rectangle::Create("Text", canvas).Fill().GetObject().Add<Label>();
    Rectangle& plate = Add("Plate", canvas, {10, 10}, {100, 100});
};

} // namespace

TEST_F(StillFrameTest, AFrameIsDrawnWhenWhatIsSeenHasChanged) {
    std::vector<uint8_t> white(8 * 8 * 4, 255);
    RenderTarget film(8, 8);
    Material copy("unlit");
    const std::pair<const char*, std::function<void()>> changes[] = {
        {"the head turns", [&] { camera.GetObject().SetLocalRotation(Euler(0, 5, 0)); }},
        {"the view is zoomed", [&] { camera.fieldOfView -= 1; }},
        {"something moves", [&] { wall.GetObject().SetLocalScale(1.5f); }},
        {"a value of a material", [&] { wall.material->Set("_Colour", Colour(1, 0, 0, 1)); }},
        {"a part of a texture", [&] { picture->Update(2, 2, 1, 1, white.data()); }},
        {"another texture, perhaps in the same place in memory",
         [&] {
             wall.material->Set("_Texture", TexturePtr());
             picture.reset();
             wall.material->Set("_Texture", Texture::Create(8, 8));
         }},
        {"a picture that is drawn elsewhere", [&] { wall.material->Set("_Texture", film.Picture()); }},
        {"the next one in its place", [&] { Renderer::Blit(nullptr, film, copy); }},
        {"another shape",
         [&] {
             wall.mesh = std::make_shared<Mesh>(
                 Mesh::Data{.vertices = {0, 0, 0, 0, 0, 0, 1, 0, 0, 1, 1, 0, 0, 1, 0}, .indices = {0, 1, 2}});
         }},
        {"a text", [&] { text.SetText("in motion"); }},
        {"a colour of the interface",
         [&] {
             text.SetTint({1, 0, 0, 1});
         }},
        {"something fades", [&] { plate.GetObject().Add<CanvasGroup>().alpha = 0.5f; }},
        {"something is hidden", [&] { plate.GetObject().SetActive(false); }},
        {"the size of the window", [&] { Display::Resize(640, 360); }},
        {"the window fills the screen, or gives it back", [&] { Display::SwitchFullScreen(); }},
        {"the window has lost its picture", [&] { Renderer::Forget(); }},
    };
    for (auto& [name, change] : changes) {
        EXPECT_GT(Drawn(change), 0) << name;
        EXPECT_EQ(Drawn([] {}, 1), 0) << "after: " << name;
    }
    wall.GetObject().SetPosition({0, 0, -50});
    world.Run(0.1);
    EXPECT_EQ(Drawn([&] { wall.material->Set("_Colour", Colour(0, 1, 0, 1)); }), 0) << "nobody sees it";
}

} // namespace lumora
