#include "engine/graphics/Renderer.h"
#include "panorama/CubeCellsTracer.h"
#include "panorama/LoadZoom.h"
#include "panorama/NodeWorld.h"
#include "panorama/QuadHandler.h"
#include "scripts/VRScript.h"
#include "state/tour/NodeObjects.h"
#include "support/TestDisplay.h"
#include "xr/devices/XRManager.h"

namespace lumora {

namespace {

/// The colour of the world in a direction.
using Scenery = std::function<glm::vec3(glm::vec3)>;

/// A smooth pattern that is different everywhere, and steep enough to show tiles that are off by a pixel.
glm::vec3 Waves(glm::vec3 direction) { return 135.0f + 110.0f * glm::sin(6.0f * direction + glm::vec3(0.3f, 1, 2)); }
glm::vec3 OtherWaves(glm::vec3 direction) { return 255.0f - Waves(direction); }
glm::vec3 Black(glm::vec3) { return glm::vec3(0); }

/// The direction that an exported face shows at a point. `x` and `y` go from -1 to 1, to the right and up.
glm::vec3 DirectionOf(int face, float x, float y) {
    glm::vec3 directions[] = {{x, y, 1}, {1, y, -x}, {-x, y, -1}, {-1, y, x}, {x, 1, -y}, {x, -1, y}};
    return glm::normalize(directions[face]);
}

struct Cut {
    glm::ivec2 size{80};
    int tile = 32, overlap = 1;
};

class CubePictureTest : public NodeWorld {
protected:
    /// Writes the tiles of one level, as "<prefix><face><eye>_<column>_<row>.png".
    void Export(const std::string& prefix, Cut cut, const Scenery& scenery, const char* eye = "") {
        for (int face = 0; face < 6; face++)
            for (int left = 0; left < cut.size.x; left += cut.tile)
                for (int top = 0; top < cut.size.y; top += cut.tile) {
                    std::string name =
                        fmt::format("{}{}{}_{}_{}.png", prefix, face, eye, left / cut.tile, top / cut.tile);
                    WriteFile(tour.Picture("", 0).parent_path() / name,
                              EncodePng(Paint(cut, face, {left, top}, scenery)));
                }
    }
    static Image Paint(Cut cut, int face, glm::ivec2 corner, const Scenery& scenery) {
        glm::ivec2 size = glm::min(glm::ivec2(cut.tile), cut.size - corner) + 2 * cut.overlap;
        Image image(size.x, size.y);
        for (int y = 0; y < size.y; y++)
            for (int x = 0; x < size.x; x++) {
                glm::vec2 pixel = glm::vec2(corner + glm::ivec2(x, y) - cut.overlap) + 0.5f;
                glm::vec2 place = (2.0f * pixel - glm::vec2(cut.size)) / float(cut.size.x);
                glm::u8vec4 colour(glm::round(scenery(DirectionOf(face, place.x, -place.y))), 255);
                std::copy_n(&colour[0], 4, image.Pixel(x, size.y - 1 - y));
            }
        return image;
    }

    /// A node with exported levels in files "<id><level>-...". The first level is shown first; each one is twice as
    /// sharp as the one before.
    Record& AddTiled(const std::string& id, std::vector<Cut> cuts) {
        TileLevels& levels = TourState::open.tileLevels[id];
        levels.patterns = {id + "%l-%c_%x_%y.png"};
        for (Cut cut : cuts) {
            levels.widthFactors.push_back(float(1 << levels.widths.size()));
            levels.widths.push_back(cut.size.x);
            levels.heights.push_back(cut.size.y);
        }
        TourState::open.eyeNodePairs.push_back({id});
        Record& values = TourState::open.panoDict[id];
        values.Set("input_leveltilesize", std::to_string(cuts[0].tile));
        values.Set("input_overlap", std::to_string(cuts[0].overlap));
        return values;
    }
    Record& AddExported(const std::string& id, Cut cut, const Scenery& scenery) {
        Export(id + "0-", cut, scenery);
        return AddTiled(id, {cut});
    }

    void Look(float pan, float tilt, float fov) {
        rig.head->SetRotation(Euler(-tilt, -pan, 0));
        rig.SetFieldOfView(fov);
    }
    /// Whether every pixel of the screen has the colour of `scenery`.
    testing::AssertionResult Sees(const Scenery& scenery, int tolerance = 3) {
        world.Step();
        Image seen = Display::Capture();
        for (int y = 0; y < seen.height; y++)
            for (int x = 0; x < seen.width; x++) {
                glm::vec3 wanted = scenery(rig.centre->ScreenRay(glm::vec2(x, y) + 0.5f).direction);
                if (auto result = Shows(seen, {x, y}, glm::round(wanted), tolerance); !result) return result;
            }
        return testing::AssertionSuccess();
    }
    /// Looks at all faces and all edges between them, and from near at a corner of the cube and at a joint of tiles.
    void ExpectAllAround(const Scenery& scenery, int tolerance = 3) {
        for (glm::vec3 view : {glm::vec3(10, 40, 110),
                               {130, 40, 110},
                               {250, 40, 110},
                               {70, -40, 110},
                               {190, -40, 110},
                               {310, -40, 110},
                               {45, 35.26f, 8},
                               {11.3f, 11.1f, 8}}) {
            Look(view.x, view.y, view.z);
            EXPECT_TRUE(Sees(scenery, tolerance)) << "pan " << view.x << ", tilt " << view.y;
        }
    }

    /// Waits until all sharper tiles are loaded, and returns their number.
    size_t ZoomTiles() {
        auto all = [] {
            auto tiles = NodeObjects::DummyLeft->GetAllBelow<QuadHandler>();
            std::erase_if(tiles, [](auto* tile) { return !tile->GetObject().Name().starts_with("ZOOM"); });
            return tiles;
        };
        world.Step(0.2);
        EXPECT_TRUE(world.StepUntil(
            [&] { return std::ranges::all_of(all(), [](auto* tile) { return tile->Picture() != nullptr; }); }));
        return all().size();
    }

    TestDisplay display{160, 120};
    Renderer renderer;
};

} // namespace

TEST_F(CubePictureTest, TilesFitTogetherWithoutSeams) {
    AddExported("a", {}, Waves);
    ASSERT_TRUE(Opens("a"));
    ExpectAllAround(Waves);
}

TEST_F(CubePictureTest, TilesWithoutOverlapLeaveNoCracks) {
    AddExported("a", {.size{160}, .tile = 64, .overlap = 0}, Waves);
    ASSERT_TRUE(Opens("a"));
    // Without an overlap, the last half pixel of a tile can't be blended.
    ExpectAllAround(Waves, 8);
}

TEST_F(CubePictureTest, WholeFacesFitTogether) {
    Export("a", {.tile = 80, .overlap = 4}, Waves);
    tour.AddNode("a", {}, {{"input_tilesize", "80"}});
    for (int face = 0; face < 6; face++)
        TourState::open.panoDict["a"].Set(fmt::format("input_tile{}url", face), fmt::format("a{}_0_0.png", face));
    ASSERT_TRUE(Opens("a"));
    ExpectAllAround(Waves);
}

TEST_F(CubePictureTest, NothingOfEarlierNodesStaysInTheRoomThatIsUsedAgain) {
    AddExported("a", {}, OtherWaves);
    AddExported("b", {}, Black);
    AddExported("c", {}, Waves);
    for (auto* node : {"a", "b", "c"}) ASSERT_TRUE(Opens(node));
    EXPECT_TRUE(Sees(Waves));
    ASSERT_TRUE(Opens("b"));
    EXPECT_TRUE(Sees(Black));
}

TEST_F(CubePictureTest, EachEyeHasItsOwnPictures) {
    Export("both0-", {}, Waves, "l");
    AddExported("both", {}, OtherWaves).Set("stereo", "1");
    AddExported("left", {}, Waves);
    AddExported("right", {.size{96}}, OtherWaves);
    TourState::open.eyeNodePairs = {{"both"}, {"left", "right"}};
    XRManager::vrActive = true;
    for (auto* node : {"both", "left"}) {
        ASSERT_TRUE(Opens(node));
        rig.centre->mask = rig.left->mask;
        EXPECT_TRUE(Sees(Waves)) << node;
        rig.centre->mask = rig.right->mask;
        EXPECT_TRUE(Sees(OtherWaves)) << node;
    }
    XRManager::vrActive = false;
}

TEST_F(CubePictureTest, AFlatPictureStandsAheadAlone) {
    Record& node = AddExported("a", {.size{80, 40}}, Waves);
    for (auto [key, value] : {std::pair("flat", "1"), {"width", "80"}, {"height", "40"}, {"view_start_tilt", "-25"}})
        node.Set(key, value);
    ASSERT_TRUE(Opens("a", "30"));
    EXPECT_NEAR(rig.centre->ScreenRay(glm::vec2(Display::Size()) * glm::vec2(1, 0.5f)).direction.x, std::sqrt(0.5),
                0.01)
        << "it is faced, and its edge is the screen's";
    for (glm::vec2 view : {glm::vec2(80, 0), {0, 55}}) {
        Look(view.x, view.y, 20);
        EXPECT_TRUE(Sees(Waves, 12)) << "the view stops at its edge";
        glm::vec3 left = rig.centre->ScreenRay({0, 0}).direction, right = rig.centre->ScreenRay({160, 0}).direction;
        EXPECT_NEAR(left.y / left.z, right.y / right.z, 1e-3) << "it does not tilt";
    }

    // In a headset, the head can turn further than the picture.
    World::Get().Find("FlatPicture")->Destroy();
    world.Step();
    Look(0, 0, 50);
    EXPECT_TRUE(Sees(Waves));
    for (glm::vec2 view : {glm::vec2(80, 0), {0, 55}}) {
        Look(view.x, view.y, 50);
        EXPECT_TRUE(Sees(Black));
    }
}

TEST_F(CubePictureTest, AWindowOfAnotherShapeShowsTheWholeFlatPictureUnlessItsViewerHasZoomedIn) {
    AddExported("a", {}, Waves).Set("flat", "1");
    Display::Resize(90, 160);
    ASSERT_TRUE(Opens("a"));
    for (auto [size, angle] : {std::pair(glm::ivec2(160, 90), 90.0f), {{90, 180}, 126.87f}}) {
        Display::Resize(size.x, size.y);
        EXPECT_NEAR(rig.centre->fieldOfView, angle, 0.1f) << size.x;
    }
    rig.SetFieldOfView(40);
    Display::Resize(160, 90);
    EXPECT_EQ(rig.centre->fieldOfView, 40);
}

TEST_F(CubePictureTest, ColoursGoUntilTheNextNode) {
    AddExported("a", {}, Waves);
    AddExported("b", {}, Waves);
    ASSERT_TRUE(Opens("a"));
    Object::Create("VRScript").Add<VRScript>();
    auto grey = [](glm::vec3 to) { return glm::vec3(glm::dot(Waves(to), {0.299f, 0.587f, 0.114f})); };
    for (const char* next : {"b", "a"}) {
        VRScript::ExecuteCommands(nullptr, "panoGrayscale()");
        EXPECT_TRUE(Sees(grey));
        ASSERT_TRUE(Opens(next));
        EXPECT_TRUE(Sees(Waves));
    }
}

TEST_F(CubePictureTest, ZoomingInLaysSharperTilesOverTheViewAndNowhereElse) {
    Cut coarse{.size{32}}, fine{.size{80}}, finest{.size{160}};
    Export("a0-", coarse, Black);
    Export("a1-", fine, Waves);
    Export("a2-", finest, OtherWaves);
    AddTiled("a", {coarse, fine, finest}).Set("input_levelingpan", "20");
    auto levelled = [](glm::vec3 direction) { return Euler(0, -20, 0) * direction; };
    ASSERT_TRUE(Opens("a"));
    EXPECT_EQ(ZoomTiles(), 0u);

    for (glm::vec2 view : {glm::vec2(25, 35.26f), {70, 90}, {-31.3f, 11.1f}}) {
        Look(view.x, view.y, 4);
        EXPECT_LE(ZoomTiles(), 4u);
        EXPECT_TRUE(Sees([&](glm::vec3 to) { return 0.9f * Waves(levelled(to)); }, 24)) << view.x;
    }
    // If the view zooms in further, the finest level stays, and the level before it is seen through it.
    Look(-25, 0, 4);
    ZoomTiles();
    Look(-25, 0, 0.5f);
    EXPECT_EQ(ZoomTiles(), 2u);
    EXPECT_TRUE(Sees([&](glm::vec3 to) { return 0.9f * OtherWaves(levelled(to)) + 0.09f * Waves(levelled(to)); }));
    EXPECT_EQ(NodeState::imagesLoaded, 6);

    Look(0, 0, 60);
    EXPECT_EQ(ZoomTiles(), 0u);
}

TEST_F(CubePictureTest, WhereTilesAreMissingACoarserPictureStands) {
    Cut coarsest{.size{32}}, coarse{.size{64}}, fine{.size{128}};
    Export("a0-", coarsest, Waves);
    Export("a1-", coarse, Waves);
    Export("a2-", fine, Waves);
    AddTiled("a", {coarsest, coarse, fine}).Set("input_levelingpan", "20");
    TourState::open.tileLevels["a"].chosen = 2;
    for (auto* tile : {"a2-0_1_1.png", "a2-0_2_1.png", "a2-4_3_0.png", "a1-0_0_0.png"})
        std::filesystem::remove(tour.Picture("", 0).parent_path() / tile);
    ASSERT_TRUE(Opens("a"));
    EXPECT_TRUE(world.Logged("Error loading"));
    EXPECT_TRUE(world.StepUntil([] {
        auto tiles = CubeBuilder::Tiles();
        return std::ranges::count_if(tiles, [](auto* tile) { return tile->Picture() != nullptr; }) == 93 + 7 + 2;
    }));
    EXPECT_EQ(NodeState::TilesShown(), 93);
    ExpectAllAround([](glm::vec3 to) { return Waves(Euler(0, -20, 0) * to); }, 8);
}

TEST_F(CubePictureTest, ALevelThatClaimsMillionsOfTilesHoldsUpNoFrame) {
    AddTiled("a", {{.size{130'000}}});
    CubeLevel level("a", Eye::Left);
    Object& cube = Object::Create("Cube");
    CubeLevel::AddFaces(cube);
    level.Shape(cube);
    EXPECT_LE(CubeCellsTracer::Trace(*rig.centre, level, cube).size(), 20'000u);
}

TEST(LoadZoomTest, TheLevelForAZoom) {
    TileLevels up{.widths = {1024, 2048, 4096, 8192}}, down{.widths = {8192, 4096, 2048, 1024}, .ascending = false};
    for (TileLevels levels : {up, down}) {
        levels.Choose();
        for (auto [zoom, width] : {std::pair{1.0f, 2048}, {1.5f, 4096}, {1.7f, 8192}, {5.0f, 8192}})
            EXPECT_EQ(levels.widths[LoadZoom::LevelFor(levels, zoom)], width) << zoom;
    }

    // The level that is shown first may be too coarse for a large window before anybody has zoomed in.
    TileLevels odd{.widths = {750, 1500, 3000}};
    odd.Choose();
    for (auto [zoom, width] : {std::pair{0.8f, 1500}, {0.95f, 3000}})
        EXPECT_EQ(odd.widths[LoadZoom::LevelFor(odd, zoom)], width) << zoom;
}

} // namespace lumora
