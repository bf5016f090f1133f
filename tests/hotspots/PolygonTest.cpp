#include "engine/graphics/Renderer.h"
#include "foundation/language/LanguageTools.h"
#include "hotspots/areas/MeshPointerHandler.h"
#include "hotspots/areas/PolygonGeometry.h"
#include "hotspots/areas/PolygonHandler.h"
#include "state/tour/TourState.h"
#include "support/FreshDevice.h"
#include "support/TestDisplay.h"

namespace lumora {

namespace {

using Mode = PolygonHandler::Mode;
using Values = std::initializer_list<std::pair<const char*, const char*>>;

PolygonGeometry Area(std::string_view panAndTilt) { return {CollectVertices(panAndTilt, "polystring"), 10}; }

/// The area in square degrees; accurate enough for small ones.
float SizeOf(const PolygonGeometry& area) {
    float size = 0;
    for (size_t i = 0; i < area.triangles.size(); i += 3) {
        const glm::vec3* corner = &area.triangles[i];
        size += glm::length(glm::cross(corner[1] - corner[0], corner[2] - corner[0])) / 2;
    }
    return glm::degrees(glm::degrees(size / 100));
}

class PolygonTest : public testing::Test {
protected:
    PolygonTest() {
        Preferences::Init();
        LanguageTools::Init();
        Object& eye = Object::Create("Camera");
        eye.tag = "MainCamera";
        camera = eye.Add<Camera>();
        PointAt(35);
    }
    ~PolygonTest() { TourState::Reset(); }

    /// An area that reaches ten degrees to each side of `pan`. Writes its events to `told`.
    PolygonHandler& AddArea(const std::string& id, int pan, Values more = {}) {
        Record values;
        values.Set("polytype", "polystring");
        values.Set("vertices", fmt::format("{0}|-10|{1}|-10|{1}|10|{0}|10", pan - 10, pan + 10));
        for (auto [key, value] : more) values.Set(key, value);
        auto& area = Object::Create(id).Add<PolygonHandler>();
        area.OnHoverEnter.Add(area, [this, id] { told += id + "+ "; });
        area.OnHoverExit.Add(area, [this, id] { told += id + "- "; });
        area.OnClicked.Add(area, [this, id] { told += id + "! "; });
        area.CreatePoly(values, "node");
        return area;
    }
    glm::vec2 PixelAt(float pan) const { return camera->WorldToScreen(PanTiltPoint(pan, 0, 1)); }
    void PointAt(float pan) {
        world.input.MoveMouse(PixelAt(pan));
        for (int i = 0; i < 3; i++) world.Step(0.15);
    }
    void Click() {
        world.input.Press();
        world.input.Release();
        world.Step();
    }
    std::string Told() { return std::exchange(told, {}); }
    testing::AssertionResult ShowsAt(float pan, glm::ivec3 colour) {
        world.Step(0.3);
        return Shows(Display::Capture(), PixelAt(pan), colour);
    }

    std::string told;
    FreshDevice world;
    TestDisplay display{640, 360};
    Renderer renderer;
    Pointers pointers;
    Ref<Camera> camera;
};

constexpr glm::ivec3 black{0}, sun{255, 203, 71}, faintSun{38, 30, 11};

} // namespace

TEST(PolygonGeometryTest, CornersInBothOrders) {
    std::vector<PolygonCorner> wanted{{.tilt = 1, .pan = 10}, {.tilt = 2, .pan = 20}};
    EXPECT_EQ(CollectVertices("1|10|2|20|", "vertex"), wanted);
    EXPECT_EQ(CollectVertices("10|1|20|2|30", "polystring"), wanted);
    EXPECT_THROW(CollectVertices("1|2|3|4", "spline"), std::runtime_error);
    for (auto* text : {"", "1|x|3|4", "1|1e300"}) EXPECT_THROW(Area(text), std::runtime_error) << text;
}

TEST(PolygonGeometryTest, FillsWhatIsInsideTheOutline) {
    for (auto [corners, size] : {std::pair{"0|0|4|0|4|4|0|4", 16},
                                 {"0|4|4|4|4|0|0|0", 16},
                                 {"178|0|-178|0|-178|4|178|4", 16},       // behind the viewer
                                 {"0|0|4|0|4|0|4|4|0|4|0|0", 16},         // duplicate corners
                                 {"0|0|2|0|4|0|4|4|0|4", 16},             // a corner in the middle of an edge
                                 {"0|0|6|0|6|4|4|4|4|2|2|2|2|4|0|4", 20}, // a concave area
                                 {"0|-89|90|-89|180|-89|270|-89", 2},     // around a logo on the floor
                                 {"0|88|90|88|180|88|270|88|360|88", 8},  // around a lamp, and back to the first corner
                                 {"0|0|4|4", 0}})
        EXPECT_NEAR(SizeOf(Area(corners)), size, 0.1) << corners;
    // The floor of a room, from beside one of its walls.
    EXPECT_GT(SizeOf(Area("135|-13|-168|-13|-83|-23|46|-24")), 11'000);
    // A ring is drawn in one go, there and back. Some of it may be filled twice.
    EXPECT_GT(SizeOf(Area("0|-88|90|-88|180|-88|270|-88|360|-88|360|-89|270|-89|180|-89|90|-89|0|-89")), 6);
    EXPECT_NO_THROW(Area("0|0|4|4|4|0|0|4"));
}

TEST(PolygonGeometryTest, LongSidesFollowTheSphere) {
    EXPECT_EQ(Area("0|0|8|0|4|6").triangles.size(), 3u);
    EXPECT_EQ(Area("0|0|12|0|6|6").triangles.size(), 12u);
    EXPECT_EQ(Area("0|0|25|0").outline.size(), 6u);
    PolygonGeometry wide = Area("90|0|0|0|0|30");
    EXPECT_LT(glm::distance(wide.outline.front(), {-10, 0, 0}), 1e-4);
    for (auto* points : {&wide.triangles, &wide.outline})
        for (glm::vec3 point : *points) ASSERT_NEAR(glm::length(point), 10, 1e-3);
}

TEST_F(PolygonTest, WithoutAStyleItLightsUpUnderThePointer) {
    AddArea("a", 0, {{"distance", "3"}});
    EXPECT_TRUE(ShowsAt(0, black));
    PointAt(0);
    EXPECT_TRUE(ShowsAt(0, faintSun));
    EXPECT_TRUE(ShowsAt(10, sun));
    Click();
    PointAt(35);
    EXPECT_TRUE(ShowsAt(0, black));
    EXPECT_EQ(Told(), "a+ a! a- ");
}

TEST_F(PolygonTest, TheHotspotsColoursComeBeforeTheNodesAndThoseBeforeTheTours) {
    TourState::open.tourDict.Set("masternode_hotspots_polystyle_backgroundcolor", "0x00FF00");
    TourState::open.tourDict.Set("masternode_hotspots_polystyle_backgroundalpha", "1");
    TourState::open.panoDict["node"].Set("polystyle_backgroundalpha", "0.4");
    TourState::open.panoDict["node"].Set("polystyle_mode", "often");
    AddArea("a", 0);
    AddArea("b", -25, {{"backgroundcolor", "0xFF0000"}});
    EXPECT_TRUE(ShowsAt(0, {0, 102, 0}));
    EXPECT_TRUE(ShowsAt(-25, {255, 0, 0}));
}

TEST_F(PolygonTest, Modes) {
    auto& area = AddArea("a", 0);
    for (auto [mode, atRest, underPointer, heard] : {std::tuple{Mode::Disable, black, black, ""},
                                                     {Mode::Hidden, black, black, "a+ a! a- "},
                                                     {Mode::Visible, faintSun, faintSun, "a+ a! a- "}}) {
        area.SetMode(mode, true);
        EXPECT_TRUE(ShowsAt(0, atRest));
        PointAt(0);
        EXPECT_TRUE(ShowsAt(0, underPointer));
        Click();
        PointAt(35);
        EXPECT_EQ(Told(), heard);
    }
    area.ResetMode();
    EXPECT_EQ(area.GetMode(), Mode::Interactive);
}

TEST_F(PolygonTest, AHiddenOneIsSeenWhileTheKeysSelectIt) {
    auto& area = AddArea("a", 0);
    area.SetMode(Mode::Hidden, false);
    world.Step();
    pointers.Select(&area.GetObject().GetBelow<MeshPointerHandler>()->GetObject());
    world.Step();
    EXPECT_TRUE(ShowsAt(0, faintSun));
    pointers.Select(nullptr);
    world.Step();
    EXPECT_TRUE(ShowsAt(0, black));
}

TEST_F(PolygonTest, AreasThatLightUpTogetherGoOutWithTheOneUnderThePointer) {
    auto &first = AddArea("a", 0), &second = AddArea("b", -25);
    for (auto* area : {&first, &second}) area->SetMode(Mode::InteractiveAll, false);
    PointAt(0);
    first.HandleEnter(); // a second pointer enters
    PointAt(35);
    EXPECT_TRUE(ShowsAt(-25, faintSun));
    first.GetObject().Destroy();
    world.Step();
    EXPECT_TRUE(ShowsAt(-25, black));
}

TEST_F(PolygonTest, WhatLiesBehindHearsEverythingOnce) {
    auto& front = AddArea("a", 0, {{"distance", "5"}});
    AddArea("b", 0, {{"distance", "6"}});
    AddArea("c", 0, {{"distance", "7"}});
    AddArea("far", 0, {{"distance", "150"}});
    PointAt(1);
    Click();
    PointAt(35);
    EXPECT_EQ(Told(), "b+ c+ a+ a! b! c! a- b- c- ");

    PointAt(1);
    front.SetPropagateEvents(false);
    Click();
    EXPECT_EQ(Told(), "b+ c+ a+ b- c- a! ");
}

TEST_F(PolygonTest, OneThatCannotBeBuiltIsLeftOut) {
    Ref<PolygonHandler> area = Object::Create("a").Add<PolygonHandler>();
    area->CreatePoly({}, "node");
    EXPECT_FALSE(area);
    EXPECT_TRUE(world.Logged("Error creating polygonal hotspot"));
}

} // namespace lumora
