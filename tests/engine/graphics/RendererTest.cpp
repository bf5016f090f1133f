#include "engine/graphics/Renderer.h"
#include "engine/graphics/PicturesInView.h"
#include "engine/graphics/Rehearsal.h"
#include "support/TestDisplay.h"
#include "support/TestWorld.h"

#include <SDL.h>
#include <gtest/gtest.h>

namespace lumora {
namespace {

constexpr glm::ivec3 black{0}, white{255}, red{255, 0, 0}, green{0, 255, 0}, blue{0, 0, 255};

/// A camera at the origin that looks along z. At a distance of 1 metre it sees 1 metre upward.
struct RendererTest : testing::Test {
    RendererTest() {
        camera.GetObject().tag = "MainCamera";
        camera.fieldOfView = 90;
    }

    Image Draw() {
        world.Step();
        return Display::Capture();
    }
    static TexturePtr OnePixel(glm::ivec4 colour) {
        Image image(1, 1);
        for (int i = 0; i < 4; i++) image.pixels[i] = uint8_t(colour[i]);
        return Texture::Create(image);
    }
    MeshRenderer& Add(MaterialPtr material, glm::vec3 position, float size = 1) {
        auto& renderer = Object::Create("Thing").Add<MeshRenderer>();
        renderer.GetObject().SetLocalPosition(position);
        renderer.GetObject().SetLocalScale(size);
        renderer.mesh = Mesh::Quad();
        renderer.material = std::move(material);
        return renderer;
    }
    MeshRenderer& Add(Colour colour, glm::vec3 position, float size = 1) {
        auto material = std::make_shared<Material>("colour");
        material->Set("_Colour", colour);
        if (colour.a < 1) material->blend = Material::Blend::Transparent;
        return Add(material, position, size);
    }

    TestWorld world;
    TestDisplay display{200, 100};
    Renderer renderer;
    Camera& camera = Object::Create("Camera").Add<Camera>();
};

TEST_F(RendererTest, APictureStandsUprightBeforeAViewerWhoLooksAlongZ) {
    Image image(2, 2);
    const uint8_t fields[] = {0, 255, 0, 255, 255, 255, 255, 255, 255, 0, 0, 255, 0, 0, 255, 255};
    std::copy(std::begin(fields), std::end(fields), image.pixels.begin());
    auto material = std::make_shared<Material>("unlit");
    material->Set("_Texture", Texture::Create(image, Texture::Filter::Nearest));
    MeshRenderer& picture = Add(material, {0, 0, 1});

    Image seen = Draw();
    EXPECT_TRUE(Shows(seen, {80, 30}, green));
    EXPECT_TRUE(Shows(seen, {120, 30}, white));
    EXPECT_TRUE(Shows(seen, {80, 70}, red));
    EXPECT_TRUE(Shows(seen, {120, 70}, blue));
    EXPECT_TRUE(Shows(seen, {100, 20}, black));

    // Show only the right half of the texture, in grey. When the head turns right, the picture moves left.
    picture.material = std::make_shared<Material>("unlit+GREY");
    picture.material->Set("_Texture", material->GetTexture("_Texture"), {0.5f, 1}, {0.5f, 0});
    camera.GetObject().SetLocalRotation(Euler(0, 45, 0));
    seen = Draw();
    EXPECT_TRUE(Shows(seen, {45, 40}, white));
    EXPECT_TRUE(Shows(seen, {45, 60}, {29, 29, 29}));
    EXPECT_TRUE(Shows(seen, {110, 50}, black));
}

TEST_F(RendererTest, TilesMeetWithoutASeam) {
    // Six faces of five by five tiles. Each has its own rotation, and they only just touch.
    camera.clearColour = Colour(1, 0, 0, 1);
    auto material = std::make_shared<Material>("unlit");
    material->testDepth = material->writeDepth = false;
    const glm::vec3 faces[] = {{0, 0, 0}, {0, 90, 0}, {0, 180, 0}, {0, 270, 0}, {-90, 0, 0}, {90, 0, 0}};
    for (glm::vec3 angles : faces) {
        Object& face = Object::Create("Face");
        face.SetLocalRotation(Euler(angles));
        for (int i = 0; i < 25; i++) {
            MeshRenderer& tile = Add(material, {(i % 5 - 2) * 80, (i / 5 - 2) * 80, 200}, 80);
            tile.GetObject().SetParent(&face, false);
        }
    }
    for (int view = 0; view < 24; view++) {
        camera.GetObject().SetLocalRotation(Euler(float(view * 37 % 180 - 90), float(view * 53), float(view % 3 * 10)));
        Image seen = Draw();
        int wrong = 0;
        for (size_t i = 0; i < seen.pixels.size(); i += 4) wrong += seen.pixels[i + 1] != 255;
        EXPECT_EQ(wrong, 0) << "view " << view;
    }
    EXPECT_LT(Renderer::LastFrame().items, 100) << "what is out of sight is left out";
}

TEST_F(RendererTest, ColoursBlendAsInABrowser) {
    Add({1, 0, 0, 1}, {0, 0, 2}, 10);
    auto picture = std::make_shared<Material>("unlit");
    picture->blend = Material::Blend::Transparent;
    picture->Set("_Texture", OnePixel({128, 128, 128, 128})); // white, half transparent
    Add(picture, {-1, 0, 1});
    auto faded = picture->Copy();
    faded->Set("_Colour", Colour(1, 1, 1, 0.5f));
    Add(faded, {0, 0, 1});
    auto light = picture->Copy();
    light->blend = Material::Blend::Additive;
    light->Set("_Texture", OnePixel({0, 100, 0, 0}));
    Add(light, {1, 0, 1});

    Image seen = Draw();
    EXPECT_TRUE(Shows(seen, {50, 50}, {255, 128, 128}));
    EXPECT_TRUE(Shows(seen, {100, 50}, {255, 64, 64}));
    EXPECT_TRUE(Shows(seen, {150, 50}, {255, 100, 0}));
}

TEST_F(RendererTest, WhatLiesOverWhat) {
    // Each case changes one of two overlapping panels. The second one is farther away, so it is covered at first.
    struct {
        const char* rule;
        std::function<void(MeshRenderer& near, MeshRenderer& far)> change;
        bool farOnTop;
    } cases[] = {
        {"distance", [](auto&, auto&) {}, false},
        {"queue", [](auto&, auto& far) { far.material->queue = 2001; }, true},
        {"order before queue", [](auto& near, auto& far) { near.material->queue = 3000, far.order = 1; }, true},
        {"layer before order", [](auto& near, auto& far) { near.order = 9, far.sortingLayer = SortingLayer::GUI; },
         true},
        {"opaque things hide what is behind them",
         [](auto& near, auto& far) { near.material->blend = Material::Blend::Opaque, far.order = 1; }, false},
        {"but not what does without depth",
         [](auto& near, auto& far) {
             near.material->blend = Material::Blend::Opaque;
             far.material->testDepth = false;
         },
         true},
    };
    for (auto& [rule, change, farOnTop] : cases) {
        MeshRenderer& near = Add({1, 0, 0, 0.99f}, {0, 0, 1});
        MeshRenderer& far = Add({0, 0, 1, 0.99f}, {0, 0, 2}, 2);
        change(near, far);
        EXPECT_TRUE(Shows(Draw(), {100, 50}, farOnTop ? blue : red)) << rule;
        near.GetObject().Destroy();
        far.GetObject().Destroy();
    }
}

TEST_F(RendererTest, CamerasSeeTheirLayersInTheirPartOfTheirTarget) {
    Add({1, 0, 0, 1}, {0, 0, 1}, 9).GetObject().SetLayer(Layer::LeftEye);
    Add({0, 0, 1, 1}, {0, 0, 1}, 9).GetObject().SetLayer(Layer::RightEye);
    camera.mask = LayerBit(Layer::LeftEye);
    camera.viewport = {{0, 0}, {0.5f, 1}};
    auto& right = Object::Create("Right").Add<Camera>();
    right.mask = LayerBit(Layer::RightEye);
    right.viewport = {{0.5f, 0}, {0.5f, 1}};
    Image seen = Draw();
    EXPECT_TRUE(Shows(seen, {99, 50}, red));
    EXPECT_TRUE(Shows(seen, {100, 50}, blue));

    // A disabled camera draws into a texture when asked. Another object shows that texture.
    right.SetEnabled(false);
    right.viewport = {};
    right.viewport.size = {1, 1};
    right.target = std::make_shared<RenderTarget>(30, 20);
    right.Render();
    EXPECT_TRUE(Shows(right.target->Read(), {15, 10}, blue));
    auto screen = std::make_shared<Material>("unlit");
    screen->Set("_Texture", right.target->Picture());
    Add(screen, {0, 0, 0.5f}, 9).GetObject().SetLayer(Layer::LeftEye);
    EXPECT_TRUE(Shows(Draw(), {50, 50}, blue));

    RenderTarget copy(30, 20, false);
    Material tint("unlit");
    tint.Set("_Colour", Colour(1, 1, 0.5f, 1));
    Renderer::Blit(right.target->Picture(), copy, tint);
    EXPECT_TRUE(Shows(copy.Read(), {29, 19}, {0, 0, 128}));
}

TEST_F(RendererTest, TheOverlayIsDrawnInPixelsOverEverything) {
    Add({1, 0, 0, 1}, {0, 0, 0.2f}, 9);
    Material colour("colour");
    colour.Set("_Colour", Colour(0, 1, 0, 1));
    Rect clip{{20, 10}, {30, 40}};
    Subscription overlay = Renderer::Overlay().Add([&] {
        glm::mat4 place = glm::scale(glm::translate(glm::mat4(1), {40, 30, 0}), {60, 40, 1});
        Renderer::DrawOverlay({{.mesh = Mesh::Quad().get(), .material = &colour, .model = place, .clip = &clip}},
                              Display::Size());
    });
    Image seen = Draw();
    EXPECT_TRUE(Shows(seen, {19, 30}, red));
    EXPECT_TRUE(Shows(seen, {20, 10}, green));
    EXPECT_TRUE(Shows(seen, {49, 49}, green));
    EXPECT_TRUE(Shows(seen, {50, 30}, red));
}

TEST_F(RendererTest, LinesFaceTheCameraAndNeverBreakUp) {
    auto& line = Object::Create("Line").Add<LineRenderer>();
    line.width = 0.2f;
    line.startColour = {1, 0, 0, 1};
    line.endColour = {0, 0, 1, 1};
    line.SetPoints({{-1, 0, 1}, {1, 0, 1}});
    Image seen = Draw();
    EXPECT_TRUE(Shows(seen, {55, 53}, {243, 0, 12}, 16));
    EXPECT_TRUE(Shows(seen, {145, 46}, {12, 0, 243}, 16));
    EXPECT_TRUE(Shows(seen, {100, 57}, black));

    // A line much thinner than a pixel, at an angle, that starts behind the viewer: it must be faint but without gaps.
    line.startColour = line.endColour = Colour(1);
    line.width = 0.01f;
    line.SetPoints({{-0.2f, -0.1f, -1}, {3, 2, 10}});
    seen = Draw();
    for (int x = 116; x < 145; x++) {
        int light = 0;
        for (int y = 0; y < 100; y++) light += seen.Pixel(x, y)[0];
        EXPECT_GT(light, 10) << x;
    }

    line.width = 0.2f;
    line.closed = true;
    line.SetPoints({{-1, -0.7f, 1}, {-1, 0.7f, 1}, {1, 0.7f, 1}, {1, -0.7f, 1}});
    EXPECT_TRUE(LooksLike(Draw(), "closed-line"));
}

/// A line thinner than a pixel is faint, but it has no gaps: in a picture that is drawn smaller, and as a solid thing.
TEST_F(RendererTest, ThinPartsStayWhole) {
    Image fine(240, 240);
    for (int y = 0; y < 240; y++) fine.Pixel(60 + y / 2, y)[0] = 255;
    auto picture = std::make_shared<Material>("unlit+FINE");
    picture->Set("_Texture", Texture::Create(fine));
    auto bar = std::make_shared<Material>("colour");
    bar->Set("_Colour", Colour(1, 0, 0, 1));
    struct {
        const char* what;
        MaterialPtr material;
        glm::vec3 size;
        float turned;
    } cases[] = {{"picture", picture, {1.6f, 1.6f, 1}, 0}, {"solid", bar, {0.01f, 1.7f, 1}, 12}};
    for (auto& [what, material, size, turned] : cases) {
        Object& thing = Add(material, {0, 0, 1}).GetObject();
        thing.SetLocalScale(size);
        thing.SetLocalRotation(Euler(0, 0, turned));
        Image seen = Draw();
        for (int y = 12; y < 88; y++) {
            int light = 0;
            for (int x = 0; x < 200; x++) light += seen.Pixel(x, y)[0];
            EXPECT_GT(light, 40) << what << ", row " << y;
        }
        thing.Destroy();
    }
}

/// The solid things of two eyes are drawn together, unless somebody needs the first eye's picture at once.
TEST_F(RendererTest, EachEyeSeesAllAlsoWhereTheirSolidThingsAreDrawnTogether) {
    camera.SetEnabled(false);
    Add(Colour(1, 0, 0, 1), {0, 0, 1}, 0.4f).GetObject().SetLocalRotation(Euler(0, 0, 30));
    Add(Colour(0, 0, 1, 0.5f), {0.2f, 0, 0.9f}, 0.4f);
    // It ends behind the others, so that their left edge has another ground than their right one.
    Add(Colour(0, 1, 0, 0.5f), {-1, 0, 1.2f}, 2);
    std::vector<Ref<Camera>> eyes;
    for (float aside : {-0.1f, 0.1f}) {
        auto& eye = Object::Create("Eye").Add<Camera>();
        eye.GetObject().SetLocalPosition({aside, 0, 0});
        eye.target = std::make_shared<RenderTarget>(120, 100);
        eyes.emplace_back(eye);
    }
    auto see = [&](Camera& eye) {
        Renderer::Forget();
        world.Step();
        return eye.target->Read().pixels;
    };
    std::vector<std::vector<uint8_t>> alone;
    for (int eye : {0, 1}) {
        eyes[1 - eye]->SetEnabled(false);
        alone.push_back(see(*eyes[eye]));
        eyes[1 - eye]->SetEnabled(true);
    }
    EXPECT_NE(alone[0], alone[1]);
    // The first frame makes room for both.
    for (int frame = 0; frame < 2; frame++)
        for (int eye : {0, 1}) EXPECT_EQ(see(*eyes[eye]), alone[eye]) << "eye " << eye << ", frame " << frame;
    for (int eye : {0, 1})
        eyes[eye]->afterRender.Add(*eyes[eye], [&, eye] { EXPECT_EQ(eyes[eye]->target->Read().pixels, alone[eye]); });
    see(*eyes[0]);
}

TEST_F(RendererTest, ThingsOutliveTheDisplay) {
    auto texture = OnePixel({255, 0, 0, 255});
    RenderTarget target(8, 8);
    Add({0, 0, 1, 1}, {0, 0, 1});
    EXPECT_TRUE(Shows(Draw(), {100, 50}, blue));
    size_t bytes = Texture::TotalBytes();

    Display::Close();
    world.Step();
    EXPECT_EQ(texture->Handle(), 0u);
    EXPECT_EQ(texture->Width(), 1);
    auto made = Texture::Create(400, 300);
    EXPECT_EQ(made->Width(), 400);
    EXPECT_EQ(target.Read().width, 8);
    texture.reset();
    EXPECT_LT(Texture::TotalBytes(), bytes);

    TestDisplay again(200, 100);
    EXPECT_TRUE(Shows(Draw(), {100, 50}, blue));
}

TEST_F(RendererTest, ABrokenShaderIsReportedOnce) {
    Add(std::make_shared<Material>("missing"), {0, 0, 1});
    Draw();
    EXPECT_TRUE(world.Logged("missing.glsl"));
    size_t lines = world.LogText().size();
    Draw();
    EXPECT_EQ(world.LogText().size(), lines);
}

TEST_F(RendererTest, AHiddenWindowIsDrawnOnlyForWhoeverReadsItsPicture) {
    setenv("SDL_VIDEODRIVER", "offscreen", true);
    Display::Open({.width = 200, .height = 100});
    MeshRenderer& thing = Add(Colour(1, 0, 0, 1), {0, 0, 1});
    TexturePtr picture = OnePixel({255, 255, 255, 255});
    thing.material->Set("_Picture", picture);
    int drawn = 0;
    Subscription counting = Renderer::Overlay().Add([&] { drawn++; });
    auto drawnWhileItMoves = [&] {
        drawn = 0;
        for (int frame = 0; frame < 10; frame++) {
            thing.GetObject().SetLocalScale(1 + frame * 0.01f);
            world.Step();
        }
        return drawn;
    };
    EXPECT_GE(drawnWhileItMoves(), 10);
    SDL_HideWindow(SDL_GL_GetCurrentWindow());
    drawnWhileItMoves();
    EXPECT_EQ(drawnWhileItMoves(), 0);
    EXPECT_TRUE(PicturesInView::Misses(*picture)) << "an animation rests";
    {
        Subscription reading = World::Get().At(Stage::EndOfFrame, [] { Display::Capture(); });
        EXPECT_GE(drawnWhileItMoves(), 10);
    }
    EXPECT_EQ(drawnWhileItMoves(), 0);
    EXPECT_FALSE(PicturesInView::Misses(*picture)) << "whoever reads few frames sees it move, too";
    SDL_ShowWindow(SDL_GL_GetCurrentWindow());
    EXPECT_GE(drawnWhileItMoves(), 10);
    Display::Close();
    unsetenv("SDL_VIDEODRIVER");
}

TEST_F(RendererTest, WhatIsRehearsedIsDrawnOnceAndNeverSeen) {
    Add(Colour(0, 1, 0, 1), {0, 0, 5}, 50);
    Image before = Draw();
    int placed = 0;
    for (const char* kind : {"stone", "glass", "stone"})
        Rehearsal::Expect(kind, [&, opacity = kind == std::string_view("glass") ? 0.5f : 1](Object& place) {
            placed++;
            Add(Colour(1, 0, 0, opacity), {0, 0, 0}, 3).GetObject().SetParent(&place, false);
        });
    while (Rehearsal::Waits()) Rehearsal::Next();
    EXPECT_EQ(placed, 2);
    EXPECT_EQ(Draw().pixels, before.pixels);
    EXPECT_EQ(world.LogText().find("Rehearsal"), std::string::npos);
}

} // namespace
} // namespace lumora
