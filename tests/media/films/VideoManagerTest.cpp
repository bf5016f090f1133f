#include "media/films/VideoManager.h"

#include "support/Films.h"
#include "support/TestDisplay.h"

namespace lumora {

TEST(VideoManager, OnePlayerMakesPicturesOfAllFilmsThatCanBePlayed) {
    TestDisplay display;
    TestWorld world;
    auto& manager = Object::Create("Thumbnails").Add<VideoManager>();
    manager.maxConcurrent = 1;
    manager.reduceResolution = true;
    manager.targetWidth = manager.targetHeight = 16;
    manager.videoList = {TestFilm("none.mp4").string(), TestFilm("corners.mp4").string()};
    ASSERT_TRUE(StandUntil(world, [&] { return !manager.videoTextures.empty(); }));

    TexturePtr picture = manager.videoTextures.at(TestFilm("corners.mp4").string());
    ASSERT_EQ(picture->Width(), 16);
    RenderTarget target(16, 8, false);
    Material copy("unlit");
    Renderer::Blit(picture, target, copy);
    EXPECT_TRUE(Shows(target.Read(), {13, 6}, {0, 255, 0}));
}

} // namespace lumora
