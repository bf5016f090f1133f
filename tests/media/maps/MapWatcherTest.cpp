#include "media/maps/MapWatcher.h"

#include "ui/InterfaceWorld.h"

namespace lumora {
namespace {

struct MapWatcherTest : InterfaceWorld {
    struct Watched : RecordedSession {
        SessionStatus Status() const override { return status; }
        SessionStatus status{.available = true, .joined = true, .viewed = true};
    } watched;
};

TEST_F(MapWatcherTest, WhoeverWatchesSeesTheSamePartInAMapOfAnotherSizeAndGetsTheOwnOneBack) {
    Rectangle& canvas = Canvas::CreateOnScreen("Canvas");
    MapView& theirs = MapView::Create("Theirs", Rectangle::Create("Large", canvas, {400, 300}));
    theirs.GetObject().Add<MapWatcher>();
    theirs.SetZoom(3);
    theirs.SetCentre({0.3, 0.6});
    world.Run(0.5);
    ASSERT_EQ(watched.clicks.size(), 1u) << "it rests";
    std::string part = watched.clicks[0].parameter;

    watched.status = {.available = true, .joined = true, .viewing = true};
    MapView& own = MapView::Create("Own", Rectangle::Create("Small", canvas, {200, 150}));
    auto& watcher = own.GetObject().Add<MapWatcher>();
    MapArea before = own.Seen();
    for (const char* nonsense : {"", "1 1 0 0", "a b c d"}) watcher.ReceiveSync(nonsense);
    EXPECT_EQ(own.Seen().min, before.min);
    watcher.ReceiveSync(part);
    EXPECT_LT(glm::distance(own.Seen().min, theirs.Seen().min), 1e-5);
    EXPECT_LT(glm::distance(own.Seen().max, theirs.Seen().max), 1e-5);
    world.Run(0.1);
    watched.status.viewing = false;
    world.Run(0.1);
    EXPECT_LT(glm::distance(own.Seen().min, before.min), 1e-5);
}

} // namespace
} // namespace lumora
