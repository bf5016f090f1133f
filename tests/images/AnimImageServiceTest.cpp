#include "images/AnimImageService.h"

#include "engine/graphics/FrameReader.h"
#include "engine/graphics/Renderer.h"
#include "engine/pointers/Pointers.h"
#include "engine/ui/Interface.h"
#include "foundation/ports/EventManager.h"
#include "images/ImageView.h"
#include "support/FreshDevice.h"
#include "support/TestDisplay.h"
#include "support/TestPaths.h"
#include "support/WebServer.h"

namespace lumora {
namespace {

using namespace std::string_literals;

std::string Sample(const char* name) { return ReadFile(Path(TestPaths::data) / "images" / name).value(); }

/// The sample GIF with a screen of this size and its frames repeated.
std::string GifOf(int side, int times) {
    std::string gif = Sample("three.gif");
    for (size_t at : {6, 8}) gif[at] = char(side & 255), gif[at + 1] = char(side >> 8);
    size_t first = gif.find("\x21\xf9\x04");
    std::string frames = gif.substr(first, gif.size() - 1 - first);
    for (int i = 1; i < times; i++) gif.insert(first, frames);
    return gif;
}

struct AnimImageServiceTest : testing::Test, TestDisplay {
    /// Collects the results that a holder gets.
    struct Holder {
        AnimImageHandle handle;
        std::vector<ImageResult> told;
        bool visible = true;
    };
    void Hold(Holder& holder, const std::string& path, std::string file, bool retain = false) {
        if (!file.empty()) server.Serve(path, {std::move(file)});
        holder.handle = AnimImageService::Load({.address = Address::OfProgram(server.Address(path)),
                                                .retain = retain,
                                                .isVisible = [&] { return holder.visible; }},
                                               [&](const ImageResult& image) { holder.told.push_back(image); });
        ASSERT_TRUE(world.StepUntil([&] { return !holder.told.empty(); })) << path;
    }
    FreshDevice world;
    WebServer server;
};

TEST_F(AnimImageServiceTest, APictureIsToldByItsContentSharedAndFreedWithItsLastHolder) {
    size_t before = Texture::TotalBytes();
    {
        Holder first, second;
        Hold(first, "/a.jpg", EncodePng(Image(40, 20)));
        Hold(second, "/a.jpg", {});
        world.Run(1);
        ASSERT_EQ(first.told.size(), 1u);
        EXPECT_EQ(first.told[0].size, glm::vec2(40, 20));
        EXPECT_EQ(first.told[0].texture, second.told[0].texture);
    }
    EXPECT_EQ(Texture::TotalBytes(), before);
    Holder again;
    Hold(again, "/a.jpg", {});
    EXPECT_EQ(server.Requests().size(), 1u);
}

TEST_F(AnimImageServiceTest, OnlyDarkShapesWithoutAGroundNeedALightOne) {
    struct Case {
        const char* path;
        /// The opacity around the shape, and the brightness of its two halves.
        uint8_t ground, left, right;
        bool needed;
    };
    for (auto [path, ground, left, right, needed] :
         {Case{"/ink", 0, 20, 60, true}, Case{"/chalk", 0, 255, 255, false}, Case{"/night", 255, 20, 60, false},
          Case{"/sign", 0, 20, 255, false}}) {
        Image drawing(100, 100);
        for (int y = 0; y < 100; y++)
            for (int x = 0; x < 100; x++) {
                bool shape = y > 40 && y < 60;
                uint8_t grey = !shape ? 0 : x < 50 ? left : right, opacity = shape ? 255 : ground;
                std::ranges::copy(std::array{grey, grey, grey, opacity}, drawing.Pixel(x, y));
            }
        Holder holder;
        Hold(holder, path, EncodePng(drawing));
        EXPECT_EQ(holder.told.at(0).needsLightGround, needed) << path;
    }
}

TEST_F(AnimImageServiceTest, ATourThatIsOpenedAnewShowsThePicturesThatLieThereNow) {
    Holder before, after;
    Hold(before, "/a.png", EncodePng(Image(40, 20)), true);
    EventManager::onResetTour();
    before.handle.End();
    Hold(after, "/a.png", EncodePng(Image(20, 20)), true);
    EXPECT_EQ(after.told[0].size, glm::vec2(20, 20));
}

TEST_F(AnimImageServiceTest, AnimationsLoopEndAndRestWhileNobodySeesThem) {
    Holder endless, once, streamed;
    Hold(endless, "/a.gif", Sample("three.gif"));
    Hold(once, "/b.webp", Sample("three-once.webp"));
    Hold(streamed, "/c.gif", GifOf(1024, 20));
    ASSERT_TRUE(world.StepUntil([&] { return endless.told.size() > 9 && streamed.told.size() > 5; }));
    for (size_t i = 0; i < 9; i++) EXPECT_EQ(endless.told[i].frameIndex, int(i % 3));
    EXPECT_EQ(once.told.size(), 3u);
    EXPECT_LT(Texture::TotalBytes(), 16u << 20) << "sixty frames of four megabytes pass through one texture";

    endless.visible = streamed.visible = false;
    world.Run(0.1);
    size_t told = endless.told.size() + streamed.told.size();
    world.Run(2);
    EXPECT_EQ(endless.told.size() + streamed.told.size(), told);
}

TEST_F(AnimImageServiceTest, AnAnimationRestsWhileItIsOutOfView) {
    Renderer renderer;
    Pointers pointers;
    Interface interface;
    Object& head = Object::Create("Camera");
    head.Add<Camera>();
    Rectangle& canvas = Canvas::CreateInWorld("Canvas", {1, 1}, 1);
    canvas.GetObject().SetPosition({0, 0, 3});
    auto& view = Rectangle::Create("Picture", canvas).Fill().GetObject().Add<ImageView>();
    for (const char* file : {"three.gif", "three-once.webp"}) {
        view.Load({Address::OfProgram(file), std::make_shared<const std::string>(Sample(file))});
        head.SetRotation(Euler(0, 180, 0));
        ASSERT_TRUE(world.StepUntil([&] { return view.GetTexture() != nullptr; }));
        auto changes = [&](double seconds) {
            int count = 0;
            TexturePtr last = view.GetTexture();
            for (double end = Time::Now() + seconds; Time::Now() < end; world.Step())
                count += std::exchange(last, view.GetTexture()) != view.GetTexture();
            return count;
        };
        changes(0.1);
        EXPECT_EQ(changes(2), 0) << file;
        head.SetRotation(Euler(0, 0, 0));
        EXPECT_GE(changes(2), 2) << file;
        view.Clear();
    }
}

TEST(FrameReader, AGifThatIsCutOffPlaysWhatIsWhole) {
    std::string gif = Sample("three.gif"), cut = gif.substr(0, gif.size() - 6);
    auto reader = FrameReader::Open(cut);
    ASSERT_TRUE(reader);
    EXPECT_EQ(reader->frameCount, 2);
    EXPECT_EQ(reader->Next()->image.Pixel(3, 3)[0], 255);
    EXPECT_EQ(reader->Next()->image.Pixel(3, 3)[1], 255);
    EXPECT_FALSE(reader->Next());
}

TEST_F(AnimImageServiceTest, WhatIsMissingDamagedOrClaimsGigabytesFailsOnce) {
    auto jpeg = [](char kind, const std::string& size, int scans) {
        std::string file =
            "\xff\xd8\xff\xdb\0\x43\0"s + std::string(64, 1) + "\xff" + kind + "\0\x0b\x08"s + size + "\x01\x01\x11\0"s;
        file += "\xff\xc4\0\x14\0\x01"s + std::string(16, 0);
        for (int i = 0; i < scans; i++) file += "\xff\xda\0\x08\x01\x01\0\0\0\0"s;
        return file + "\xff\xd9";
    };
    std::string png = EncodePng(Image(64, 64)), hugePng = png, webp = Sample("three-once.webp");
    hugePng.replace(16, 8, "\0\0\x40\0\0\0\x40\0"s);
    webp.replace(24, 6, "\x2f\x75\0\x2f\x75\0"s);
    const std::pair<std::string, const char*> cases[] = {
        {"", "404"},
        {"<html>", "no JPEG"},
        {png.substr(0, png.size() / 2), "cut off"},
        {jpeg('\xc2', "\xff\xdc\xff\xdc", 1), "too large"},
        {jpeg('\xc0', "\xff\xdc\xff\xdc", 1), "too large"},
        {jpeg('\xc2', "\x01\0\x01\0"s, 20000), "too many scans"},
        {jpeg('\xc2', "\x10\0\x10\0"s, 60), "too many scans"},
        {hugePng, "too large"},
        {webp, "too large"},
        {GifOf(8192, 1), "too large"},
        {"<svg xmlns='http://www.w3.org/2000/svg'><g></svg>", "SVG"},
    };
    for (int number = 0; auto& [file, reason] : cases) {
        Holder holder;
        Hold(holder, fmt::format("/{}.png", number++), file);
        world.Run(0.2);
        ASSERT_EQ(holder.told.size(), 1u);
        EXPECT_NE(holder.told[0].error.ForLog().find(reason), std::string::npos)
            << number << holder.told[0].error.ForLog();
    }
}

TEST_F(AnimImageServiceTest, AnSvgIsDrawnAsLargeAsItIsSeenAndReachesNoFile) {
    Renderer renderer;
    Pointers pointers;
    Interface interface;
    Image white(4, 4);
    std::ranges::fill(white.pixels, 255);
    WriteFile(world.folder / "secret.png", EncodePng(white));
    auto svg = std::make_shared<const std::string>(
        fmt::format("<svg xmlns='http://www.w3.org/2000/svg' viewBox='0 0 4 2'><rect width='2' height='2' fill='#f00'/>"
                    "<image x='2' width='2' height='2' href='file://{}'/></svg>",
                    (world.folder / "secret.png").string()));
    auto& view = Rectangle::Create("Picture", Canvas::CreateOnScreen("Canvas")).Fill().GetObject().Add<ImageView>();
    Object::Create("Camera").Add<Camera>();
    view.Load({Address::OfProgram("own"), svg});
    ASSERT_TRUE(world.StepUntil([&] { return view.GetTexture() && view.GetTexture()->Width() >= 320; }));
    world.Step();
    Image seen = Display::Capture();
    EXPECT_EQ(seen.Pixel(158, 90)[0], 255);
    EXPECT_EQ(seen.Pixel(161, 90)[0], 0);
}

} // namespace
} // namespace lumora
