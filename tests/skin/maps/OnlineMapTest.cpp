/*
 * Checks the map element with tiles from online providers: which tiles it asks for, what it shows
 * without them, and how zoom, filter, limits and the current node move it. The fixture adds two
 * nodes a tenth of a degree apart and one without a usable position. WearMap writes the provider's
 * settings into one map record and lets the world run, and the tests then compare requests,
 * colours and marker positions. Requests with https reach the test's own server, so a tile exists
 * only if a test serves it.
 */
#include "content/InternetManager.h"
#include "skin/maps/MapWorld.h"

namespace lumora {

namespace {

struct OnlineMap : MapWorld {
    OnlineMap() {
        AddNode("beach",
                {{"userdata_latitude", "56.9"}, {"userdata_longitude", "-10.6"}, {"userdata_tags", "coast|BEACH"}});
        AddNode("park", {{"userdata_latitude", "56.9"}, {"userdata_longitude", "-10.5"}, {"userdata_tags", "park"}});
        // Neither an empty latitude nor "nan" is a position, so this node must get no marker.
        AddNode("cellar", {{"userdata_latitude", ""}, {"userdata_longitude", "nan"}});
    }
    void WearMap(Values map, std::string_view inner = {}) {
        // The record stays between calls within a test, so a setting that a second call does not
        // name keeps its earlier value.
        Put(TourState::open.mapsDict["earth"], map);
        // An initial zoom of -1 stands for the closest one at which all markers fit.
        Wear(Map(fmt::format("<mapid>_firstmap</mapid><mapinitzoom>-1</mapinitzoom>{}", inner)));
        world.Run(0.5);
    }
    static std::string Attribution() {
        // The attribution hangs beside the view, under the same parent, so it is not found by
        // searching below the view.
        Object* plate = View().GetObject().Parent()->Child("Attribution");
        return plate ? plate->GetBelow<Label>()->Text() : "";
    }
    void Do(const char* type, const char* value = "") {
        Act(type, value);
        world.Run(0.5);
    }
    static constexpr glm::ivec3 blank{230, 227, 222};
};

TEST_F(OnlineMap, ShowsItsProvidersTilesUnderMarkersThatJustFit) {
    // The beach is in the west of this tile, the park in the next one.
    ServePicture("/tile.openstreetmap.org/12/1927/1256.png", red);
    ServePicture("/tile.openstreetmap.org/12/1928/1256.png", green);
    WearMap({{"mapprovider", "openstreetmap"}});
    // At level 12 the world is 256 * 4096 pixels wide, so a tenth of a degree is 291 pixels and
    // each marker is 145.6 from the middle. One level closer it would be 583, more than the map's
    // 400.
    EXPECT_EQ(View().Zoom(), 12);
    EXPECT_AT(PointOf("beach"), -145.6, 0);
    EXPECT_FALSE(Marker("cellar"));
    EXPECT_TRUE(ComesToShow({-120, 0}, red));
    EXPECT_TRUE(ComesToShow({120, 0}, green));
    EXPECT_EQ(Attribution(), "© OpenStreetMap contributors");
    // A map of 400 by 300 touches at most three columns and three rows of tiles of 256 pixels. The
    // next line makes sure that no other level was asked for.
    EXPECT_LE(Asked("/12/"), 9);
    EXPECT_EQ(Asked("/12/"), server.Requests().size());

    // Finer tiles don't arrive, so these stay.
    Do("mapzoomin");
    EXPECT_TRUE(world.StepUntil([&] { return Asked("/13/") >= 4; }));
    EXPECT_TRUE(ComesToShow({120, 0}, green));

    // The next time, the tiles come from the device's cache.
    Element("map").SetVisible(false);
    world.Step();
    // The hidden map keeps no tile pictures, so the red seen afterwards has to be loaded anew, and
    // the count at the end shows that the server was not asked again.
    EXPECT_TRUE(Element("map").GetObject().GetAllBelow<ImageView>(true).empty());
    Element("map").SetVisible(true);
    EXPECT_TRUE(ComesToShow({-120, 0}, red));
    EXPECT_EQ(Asked("/12/1927/1256"), 1);
}

TEST_F(OnlineMap, WithoutANetworkItIsBlankAndStillLeadsOn) {
    // Nothing answers at this port, and the address has no https, so it is not sent to the test's
    // server.
    WearMap({{"mapprovider", "custom"}, {"mapurltemplate", "http://127.0.0.1:1/{z}/{x}/{y}.png"}});
    EXPECT_TRUE(world.StepUntil([&] { return world.Logged("127.0.0.1:1/12/"); }));
    EXPECT_TRUE(ComesToShow({-120, 40}, blank));
    ClickAt(middle + PointOf("park"));
    EXPECT_EQ(opened, std::vector<std::string>{"park"});
    EXPECT_TRUE(mistakes.empty());
}

TEST_F(OnlineMap, BlankTilesAreAskedForAgainWhenTheInternetIsBack) {
    WearMap({{"mapprovider", "openstreetmap"}});
    auto& tiles = *View().GetObject().GetBelow<MapTiles>();
    // The first round has to end before the picture is served. Otherwise a late first request
    // could fetch it, and the test would pass without a second one.
    ASSERT_TRUE(world.StepUntil([&] { return !tiles.Has(MapTiles::State::Loading); }));
    EXPECT_TRUE(ComesToShow({-120, 40}, blank));
    ServePicture("/tile.openstreetmap.org/12/1927/1256.png", red);
    InternetManager::onInternetAvailable();
    EXPECT_TRUE(ComesToShow({-120, 0}, red));
}

TEST_F(OnlineMap, ActionsZoomFilterAndCentreItWhileItIsSeen) {
    WearMap({{"mapprovider", "openstreetmap"}, {"mapmaxzoom", "15"}},
            "<visible>0</visible><mapcenternode>1</mapcenternode>");
    Do("mapsetzoom", "5");
    // The filter ignores case and the space after the comma: "Beach" finds the tag "BEACH" of the
    // beach, and the park drops out.
    Do("mapsetfilter", "lake, Beach");
    EXPECT_TRUE(server.Requests().empty());
    Element("map").SetVisible(true);
    world.Run(0.5);
    // A single place would fit at any zoom, so mapmaxzoom sets the end.
    EXPECT_EQ(View().Zoom(), 15);
    EXPECT_AT(PointOf("beach"), 0, 0);

    // The second step comes before the first has had time to run, and both must count: 15 - 2 =
    // 13.
    Act("mapzoomout");
    Do("mapzoomout");
    EXPECT_EQ(View().Zoom(), 13);
    Do("mapsetzoom", "10");
    EXPECT_FALSE(Marker("park"));
    // A filter of nothing but a comma matches no node, while the empty one below lets all of them
    // through again.
    Do("mapsetfilter", ",");
    EXPECT_FALSE(Marker("beach"));
    Do("mapsetfilter");
    Do("mapzoombounds");
    EXPECT_AT(PointOf("park"), 145.6, 0);
    Arrive("park");
    EXPECT_AT(PointOf("park"), 0, 0);

    ClickAt(middle + glm::vec2(60, 60));
    ClickAt(middle + glm::vec2(60, 60));
    world.Run(0.5);
    EXPECT_AT(PointOf("park"), -60, -60);

    Element("map").SetVisible(false);
    // The node changes while the map is hidden, and the map must catch up when it is seen again.
    Arrive("beach");
    Element("map").SetVisible(true);
    world.Run(0.5);
    EXPECT_AT(PointOf("beach"), 0, 0);
}

TEST_F(OnlineMap, ItsMiddleStaysWithinTheToursLimits) {
    WearMap({{"mapprovider", "openstreetmap"}, {"maplimits", "57|-10.5|56.8|-10.6"}});
    // The drag by 380 would take the beach from -145.6 to 234. The map's middle may go no further
    // west than -10.6, the beach's own longitude, so the beach stops at 0.
    Drag(middle + glm::vec2(-190, 60), middle + glm::vec2(190, 60));
    LetGo();
    EXPECT_AT(PointOf("beach"), 0, 0);
}

TEST_F(OnlineMap, TheKeyInTheToursScriptGetsASessionAndIsNotLogged) {
    // The first script has a key too but belongs to another host, so its key must not be used.
    TourState::currentVedezInfo.externalJs = {"https://example.org/x.js?key=other",
                                              "https://maps.googleapis.com/maps/api/js?key=SECRET&v=3"};
    server.Serve("/tile.googleapis.com/v1/createSession", {R"({"session": "today"})"});
    WearMap({{"mapprovider", "google"}, {"mapstyle", "satellite"}});
    EXPECT_TRUE(world.StepUntil([&] { return world.Logged("2dtiles/12/") && Asked("/12/1927/1257"); }));
    EXPECT_EQ(Asked("/12/1927/1257?key=SECRET&session=today"), 1);
    // The session is the first request of all, since the tiles' addresses need its answer. The
    // map's style travels in its body.
    EXPECT_NE(server.Requests().at(0).body.find("satellite"), std::string::npos);
    EXPECT_EQ(Attribution(), "Map data © Google");
    EXPECT_FALSE(world.Logged("SECRET"));
}

TEST_F(OnlineMap, AProviderThatRefusesOrLacksItsKeyGivesWayToOpenStreetMap) {
    TourState::currentVedezInfo.externalJs = {"https://maps.googleapis.com/maps/api/js?key=SECRET"};
    // Google is asked for a session and gets none, as no answer is served here. Mapbox has no key
    // in the scripts and must not be asked at all.
    for (const char* provider : {"google", "mapbox"}) {
        // One part of these limits is not a number, which must not keep the map from showing its
        // markers.
        WearMap({{"mapprovider", provider}, {"maplimits", "1|2|three|4"}});
        EXPECT_TRUE(world.StepUntil([] { return Attribution() == "© OpenStreetMap contributors"; })) << provider;
        EXPECT_TRUE(Marker("park"));
    }
    EXPECT_EQ(Asked("mapbox"), 0);
    EXPECT_EQ(mistakes.size(), 1);
}

TEST_F(OnlineMap, OneThatIsHugeAsksForFewTiles) {
    WearMap({{"mapprovider", "openstreetmap"}},
            "<width>900000</width><height>900000</height><mapinitzoom>20</mapinitzoom>");
    // At 256 pixels each, this map would need about 3516 tiles a side. The number of pictures has
    // to stay bounded whatever the size.
    EXPECT_LE(View().GetObject().GetAllBelow<ImageView>().size(), 17 * 17);
}

} // namespace

} // namespace lumora
