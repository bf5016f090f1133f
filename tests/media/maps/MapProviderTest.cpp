#include "media/maps/MapProvider.h"
#include "state/tour/TourState.h"
#include "support/FreshDevice.h"

#include <gtest/gtest.h>

namespace lumora {

TEST(MapProvider, KnowsWhatToursCallTheirMaps) {
    const std::array<const char*, 3> cases[] = {{"OpenStreetMap", "outdoors", "OpenTopoMap.OpenTopoMap"},
                                                {"openstreetmap", "googlehybrid", "osm.Mapnik"},
                                                {"x", "googlehybrid", "google.Satellite"},
                                                {"googleapi", "terrain", "google.Terrain"},
                                                {"google", "", "google.Relief"},
                                                {"mapbox", "Satellite", "Mapbox.Satellite"},
                                                {"mapbox", "streets", "Mapbox.Map"},
                                                {"here", "", "osm.Mapnik"}};
    for (auto [provider, style, type] : cases) {
        EXPECT_EQ(MapProvider::ResolveMapType(provider, style), type) << provider << " " << style;
        EXPECT_NE(MapProvider::OfType(type, "key").value().attribution, "") << type;
    }
}

TEST(MapProvider, AKeyStaysAKeyAndAWebTourReachesNoFile) {
    FreshDevice world;
    auto address = [](const std::optional<MapProvider>& provider) {
        return provider.value().Tiles().addresses({3, 4, 5}).at(0);
    };
    EXPECT_TRUE(address(MapProvider::OfType("Mapbox.Map", "a&{x}")).ends_with("/3/4/5?access_token=a%26%7Bx%7D"));
    EXPECT_FALSE(MapProvider::OfType("Mapbox.Map"));

    TourState::SetTour(Address::OfTour("https://example.org/tour/"));
    EXPECT_EQ(address(MapProvider::Custom("tiles/{z}/{x}/{y}.png")), "https://example.org/tour/tiles/3/4/5.png");
    EXPECT_EQ(MapProvider::Custom("https://me:secret@{s}.example.net:81/{z}")->attribution, "© a.example.net");
    EXPECT_FALSE(MapProvider::Custom("file:///home/{z}/{x}/{y}.png"));
    EXPECT_TRUE(world.Logged("leaves its folder"));
}

} // namespace lumora
