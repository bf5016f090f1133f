/*
 * Sends pictures, clouds of points and a desktop through their encoders and checks by colour what
 * comes out. A test connects an encoder's chunks to a decoder, or keeps them for later, and steps
 * the world until a result is there. Textures are then drawn into a readable target and compared
 * at a few places, with a tolerance where the coding loses detail. Encoders work only for a
 * listener, so each test that expects a stream adds one first.
 */
#include "engine/graphics/Drawable.h"
#include "engine/graphics/Renderer.h"
#include "streaming/streams/DesktopCapture.h"
#include "streaming/streams/GameViewDecoder.h"
#include "streaming/streams/PointCloudStream.h"
#include "streaming/streams/TextureEncoder.h"
#include "support/TestDisplay.h"
#include "support/TestScreen.h"
#include "support/TestWorld.h"

#include <gtest/gtest.h>
#include <xcb/xcb.h>

using namespace lumora;

namespace {

constexpr glm::ivec3 red{255, 0, 0}, green{0, 204, 51}, grey{128, 128, 128};

// Draws the texture into a target of the same size, because the pixels are read from a target. It
// needs a working display and a texture that isn't null.
Image PictureOf(const TexturePtr& texture) {
    RenderTarget copy(texture->Width(), texture->Height(), false);
    Material plain("unlit");
    Renderer::Blit(texture, copy, plain);
    return copy.Read();
}

/// Paints a rectangle at the desktop's top edge.
void Paint(const std::string& screenName, uint32_t colour, int16_t x, uint16_t width, uint16_t height) {
    // Opens a connection of its own for each call. The fill is only queued at first, so the
    // function must wait for a reply before it disconnects, or a capture could come before the
    // paint.
    xcb_connection_t* display = xcb_connect(screenName.c_str(), nullptr);
    xcb_window_t root = xcb_setup_roots_iterator(xcb_get_setup(display)).data->root;
    xcb_gcontext_t pen = xcb_generate_id(display);
    xcb_create_gc(display, pen, root, XCB_GC_FOREGROUND, &colour);
    xcb_rectangle_t part{x, 0, width, height};
    xcb_poly_fill_rectangle(display, root, pen, 1, &part);
    // Waits until the server has done all requests.
    free(xcb_get_input_focus_reply(display, xcb_get_input_focus(display), nullptr));
    xcb_disconnect(display);
}

} // namespace

TEST(PlacedStreams, ATextureIsSeenElsewhere) {
    TestDisplay display;
    TestWorld world;
    auto& encoder = Object::Create("Encoder").Add<TextureEncoder>();
    auto& decoder = Object::Create("Decoder").Add<GameViewDecoder>();
    encoder.resolution = {320, 180};
    encoder.stream.quality = 90;
    encoder.onDataByteReadyEvent.Add(decoder, [&](const std::string& chunk) { decoder.ProcessImageData(chunk); });
    Image picture(64, 64);
    // Sets the first and the fourth byte of each pixel, red and opacity, which gives an opaque
    // red.
    for (size_t i = 0; i < picture.pixels.size(); i++) picture.pixels[i] = i % 4 == 0 || i % 4 == 3 ? 255 : 0;
    // The decoder is already connected, but there is no texture to stream yet, so nothing may
    // arrive.
    world.Run(0.2);
    EXPECT_FALSE(decoder.GetReceivedTexture());
    encoder.StreamTexture(Texture::Create(picture));
    ASSERT_TRUE(world.StepUntil([&] { return decoder.GetReceivedTexture() != nullptr; }));
    Image seen = PictureOf(decoder.GetReceivedTexture());
    // The height of 180 becomes 176, the next lower multiple of 16. The width of 320 is such a
    // multiple already.
    EXPECT_EQ(glm::ivec2(seen.width, seen.height), glm::ivec2(320, 176));
    EXPECT_TRUE(Shows(seen, {160, 88}, red, 20));
    // The encoder keeps the source texture at its own size. Only the stream is scaled, hence 64
    // here and 320 above.
    Image copy = DecodeImage(VelaJPEGCore::VelaEncodeToJPEG(encoder.GetStreamTexture(), 90));
    EXPECT_EQ(copy.width, 64);
    EXPECT_TRUE(Shows(copy, {32, 32}, red, 3));
}

TEST(PlacedStreams, CaptureNothingForNobody) {
    TestDisplay display;
    TestWorld world;
    Renderer renderer;
    auto& camera = Object::Create("Camera").Add<Camera>();
    camera.GetObject().tag = "MainCamera";
    auto& encoder = Object::Create("Encoder").Add<VelaPCStreamEncoder>();
    world.Run(0.3);
    // The encoder makes its child "Eye" only once somebody listens. The second encoder differs
    // from this one in nothing but its listener.
    EXPECT_FALSE(encoder.GetObject().Child("Eye"));
    encoder.GetObject().Destroy();
    auto& wanted = Object::Create("Encoder").Add<VelaPCStreamEncoder>();
    wanted.onDataByteReadyEvent.Add(wanted, [](auto&) {});
    world.Run(0.3);
    EXPECT_TRUE(wanted.GetObject().Child("Eye"));
}

/// A cloud of points from a near and a far board, seen from the same place and then from the side.
TEST(PlacedStreams, PointsStandWhereTheyWereSeen) {
    TestDisplay display(320, 320);
    TestWorld world;
    Renderer renderer;
    auto& camera = Object::Create("Camera").Add<Camera>();
    camera.GetObject().tag = "MainCamera";
    camera.clearColour = Colour(0.5f, 0.5f, 0.5f, 1);
    // Also serves as a sign further down: once the decoder reports this value, it has taken over
    // the camera's data from the stream.
    camera.farPlane = 100;
    Object& boards = Object::Create("Boards");
    // The centres lie at -1/3 and 2/6 of their distance, so they appear equally far left and right
    // of the middle: columns 70 and 250, each 90 from 160.
    for (auto [place, colour] : {std::pair(glm::vec3(-1, 0, 3), Colour(1, 0, 0, 1)), {{2, 0, 6}, {0, 0.8f, 0.2f, 1}}}) {
        auto& board = Object::Create("Board", boards).Add<MeshRenderer>();
        board.GetObject().SetPosition(place);
        board.GetObject().SetLocalScale(2);
        board.mesh = Mesh::Quad();
        board.material = std::make_shared<Material>("colour");
        board.material->Set("_Colour", colour);
    }

    auto& encoder = Object::Create("Encoder").Add<VelaPCStreamEncoder>();
    Object& station = Object::Create("Station");
    auto& decoder = station.Add<VelaPCStreamDecoder>();
    std::vector<std::string> chunks;
    encoder.onDataByteReadyEvent.Add(encoder, [&](const std::string& chunk) { chunks.push_back(chunk); });
    EXPECT_EQ(encoder.StreamSize(), glm::ivec2(256));
    ASSERT_TRUE(world.StepUntil([&] { return chunks.size() > 10; }));
    // The chunks have been kept, so the originals can go. Whatever is captured from here on is
    // drawn from the decoded points.
    encoder.GetObject().Destroy();
    boards.Destroy();
    for (const std::string& chunk : chunks) {
        EXPECT_LE(chunk.size(), ChunkLayout::datagramSize);
        decoder.ProcessPointCloudData(chunk);
    }
    ASSERT_TRUE(world.StepUntil([&] { return decoder.SeenBy().farPlane == 100; }));
    world.Run(0.1);
    Image seen = Display::Capture();
    EXPECT_TRUE(Shows(seen, {70, 160}, red, 30));
    EXPECT_TRUE(Shows(seen, {250, 160}, green, 30));
    EXPECT_TRUE(Shows(seen, {160, 300}, grey, 30));

    // From the side, the near board is only a line.
    camera.GetObject().SetPosition({4, 0, 3});
    // The camera now looks along the plane of the near board, at the board's own depth of 3. All
    // its red points must therefore fall near the middle column, 160.
    camera.GetObject().SetRotation(Euler(0, -90, 0));
    world.Run(0.1);
    seen = Display::Capture();
    int inLine = 0;
    for (int x = 0; x < seen.width; x++)
        for (int y = 0; y < seen.height; y++)
            if (const uint8_t* pixel = seen.Pixel(x, y); pixel[0] > 200 && pixel[1] < 80) {
                EXPECT_NEAR(x, 160, 15);
                inLine++;
            }
    // Without this the test would also pass if no red point were drawn at all, since the loop
    // would then compare nothing.
    EXPECT_GT(inLine, 80);
}

TEST(PlacedStreams, ADesktopIsCaptured) {
    TestDisplay display;
    TestScreen screen(320, 200);
    Paint(screen.Name(), 0xff0000, 0, 160, 200);
    Paint(screen.Name(), 0x00cc33, 160, 160, 200);
    // Has to be set before the manager is made, so that it finds the painted screen.
    setenv("DISPLAY", screen.Name().c_str(), true);
    TestWorld world;
    auto& manager = Object::Create("Desktops").Add<VelaDesktopManager>();
    ASSERT_TRUE(world.StepUntil([&] { return manager.GetMonitorCount() > 0; }));
    EXPECT_FALSE(manager.GetDesktop(1));
    VelaDesktop& desktop = *manager.GetDesktop(0);
    // A frame is asked for first and is ready some steps later.
    desktop.RequestUpdate();
    ASSERT_TRUE(world.StepUntil([&] { return desktop.GetTextureFrameReady() != nullptr; }));
    Image seen = PictureOf(desktop.GetTextureFrameReady());
    EXPECT_EQ(glm::ivec2(seen.width, seen.height), glm::ivec2(320, 200));
    // No lossy coding lies between the screen and this texture, so the colours must match exactly.
    EXPECT_TRUE(Shows(seen, {40, 40}, red, 0));
    EXPECT_TRUE(Shows(seen, {280, 40}, green, 0));
    auto& encoder = Object::Create("Encoder").Add<TextureEncoder>();
    // With a monitor chosen, the encoder needs no call of `StreamTexture`. It uses the desktop's
    // own texture, as the comparison of the two pointers shows.
    encoder.monitor = 0;
    int chunks = 0;
    encoder.onDataByteReadyEvent.Add(encoder, [&](auto&) { chunks++; });
    EXPECT_TRUE(world.StepUntil([&] { return chunks > 0; }));
    EXPECT_EQ(encoder.GetStreamTexture(), desktop.GetTextureFrameReady());
    unsetenv("DISPLAY");
}
