#include "panorama/TagHandler.h"

#include "foundation/preferences/Preferences.h"
#include "state/tour/TourState.h"

#include <gtest/gtest.h>

namespace lumora {

TEST(TagHandlerTest, TurnsTagsIntoPreferences) {
    Preferences::Reset();
    TagHandler::ActivateTags(Scope::Tour, "||Compass|floor=1.2|showtitles=yes|videoapi=a=b|effect=rain|own=X", "-1");
    EXPECT_TRUE(preferences.showCompass.Get());
    EXPECT_FLOAT_EQ(preferences.floorHeight.Get(), 1.2f);
    EXPECT_FALSE(preferences.alwaysShowTitles.Get());
    EXPECT_EQ(preferences.videoApi.Get(), "a=b");
    EXPECT_EQ(TagHandler::TagDictPano["-1"]["own"], "X");
    EXPECT_FALSE(preferences.effectRain.Get());

    TagHandler::ActivateTags(Scope::Pano, "Effect=Rainstorm", "n");
    EXPECT_TRUE(preferences.effectRain.Get());
    TagHandler::ResetTags();
    Preferences::Reset();
}

TEST(TagHandlerTest, MovesTheHotspotsOfTheNodeThatOpens) {
    Record free, fixed;
    free.Set("type", "Normal");
    fixed.Set("type", "Normal");
    fixed.Set("x_distance_org", "7");
    TourState::open.hotspotsDict["n"] = {free, fixed};
    TagHandler::ActivateTags(Scope::Pano, "hotspotdepth=4", "n");
    EXPECT_EQ(TourState::open.hotspotsDict["n"][0]["distance"], "4.000");
    EXPECT_EQ(TourState::open.hotspotsDict["n"][1]["distance"], "7.000");
    TourState::Reset();
    TagHandler::ResetTags();
    Preferences::Reset();
}

} // namespace lumora
