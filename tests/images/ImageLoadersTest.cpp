#include "images/ImageLoaders.h"

#include "support/FreshDevice.h"
#include "support/TestDisplay.h"
#include "support/WebServer.h"

namespace lumora {
namespace {

struct LoadTextureTest : testing::Test, TestDisplay {
    /// The width of the picture that a new LoadTexture shows if the server announces this path and version.
    int Shown(const std::string& path, int version) {
        Object& object = Rectangle::Create("Logo", Object::Create("Holder"), glm::vec2(100)).GetObject();
        auto& loader = object.Add<LoadTexture>();
        loader.imageId = "../logo";
        loader.SetImage(Address::OfProgram(server.Address(path)), version);
        auto view = [&] { return object.GetBelow<ImageView>(); };
        int width = world.StepUntil([&] { return view() && view()->GetTexture(); }) ? view()->GetTexture()->Width() : 0;
        object.Destroy();
        world.Step();
        return width;
    }
    FreshDevice world;
    WebServer server;
};

TEST_F(LoadTextureTest, TheCopyServesUntilAnotherVersionHasReallyCome) {
    server.Serve("/logo.png", {EncodePng(Image(10, 10))});
    EXPECT_EQ(Shown("/logo.png", 1), 10);
    EXPECT_EQ(Shown("/logo.png", 1), 10);
    EXPECT_EQ(server.Requests().size(), 1u);

    server.Serve("/logo.png", {"<html>"});
    EXPECT_EQ(Shown("/logo.png", 2), 10);
    server.Serve("/logo.png", {EncodePng(Image(20, 20))});
    EXPECT_EQ(Shown("/logo.png", 2), 20);

    std::filesystem::remove_all(Folders::Data() / "images");
    EXPECT_EQ(Shown("/logo.png", 2), 20) << "a copy that is gone is fetched again";
}

TEST_F(LoadTextureTest, ANewerEditionNamesAnotherPicture) {
    for (int width : {10, 20}) {
        std::string path = fmt::format("/{}.png", width);
        server.Serve(path, {EncodePng(Image(width, 10))});
        for (int start = 0; start < 2; start++) {
            Object& object = Rectangle::Create("Logo", Object::Create("Holder"), glm::vec2(100)).GetObject();
            object.Add<LoadTexture>().filePath = server.Address(path);
            auto view = [&] { return object.GetBelow<ImageView>(); };
            ASSERT_TRUE(world.StepUntil([&] { return view() && view()->GetTexture(); }));
            EXPECT_EQ(view()->GetTexture()->Width(), width);
            object.Destroy();
            world.Step();
        }
    }
    EXPECT_EQ(server.Requests().size(), 2u) << "each is fetched once";
}

TEST_F(LoadTextureTest, WithoutPictureAndCopyTheDefaultFadesIn) {
    Path standby = Folders::Data() / "standby.png";
    WriteFile(standby, EncodePng(Image(7, 7)));
    Object& object = Rectangle::Create("Logo", Object::Create("Holder"), glm::vec2(100)).GetObject();
    auto& loader = object.Add<LoadTexture>();
    loader.filePath = server.Address("/missing.png");
    loader.defaultTexture = standby.string();
    loader.fadeInOnLoaded = true;
    world.Step();
    EXPECT_EQ(object.Get<CanvasGroup>()->alpha, 0);
    ASSERT_TRUE(world.StepUntil([&] { return object.Get<CanvasGroup>()->alpha == 1; }));
    EXPECT_EQ(object.GetBelow<ImageView>()->GetTexture()->Width(), 7);
}

} // namespace
} // namespace lumora
