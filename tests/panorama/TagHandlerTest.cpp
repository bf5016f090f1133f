#include "panorama/TagHandler.h"

#include "foundation/preferences/Preferences.h"
#include "state/tour/TourState.h"

#include <gtest/gtest.h>

namespace lumora {

TEST(TagHandlerTest, TurnsTagsIntoPreferences) {
    Preferences::Reset();
    TagHandler::ActivateTags("tour", "||Compass|floor=1.2|showtitles=yes|videoapi=a=b|effect=rain|own=X", "-1");
    EXPECT_TRUE(Preferences::GetBool("tour", "bShowCompass"));
    EXPECT_FLOAT_EQ(Preferences::GetFloat("tour", "fFloorHeight"), 1.2f);
    EXPECT_FALSE(Preferences::GetBool("tour", "bAlwaysShowTitles"));
    EXPECT_EQ(Preferences::GetString("tour", "sVideoApi"), "a=b");
    EXPECT_EQ(TagHandler::TagDictPano["-1"]["own"], "X");
    EXPECT_FALSE(Preferences::Has("tour", "bEffectRain"));

    TagHandler::ActivateTags("pano", "Effect=Rainstorm", "n");
    EXPECT_TRUE(Preferences::GetBool("pano", "bEffectRain"));
    TagHandler::ResetTags();
    Preferences::Reset();
}

TEST(TagHandlerTest, MovesTheHotspotsOfTheNodeThatOpens) {
    Record free, fixed;
    free.Set("type", "Normal");
    fixed.Set("type", "Normal");
    fixed.Set("x_distance_org", "7");
    TourState::open.hotspotsDict["n"] = {free, fixed};
    TagHandler::ActivateTags("pano", "hotspotdepth=4", "n");
    EXPECT_EQ(TourState::open.hotspotsDict["n"][0]["distance"], "4.000");
    EXPECT_EQ(TourState::open.hotspotsDict["n"][1]["distance"], "7.000");
    TourState::Reset();
    TagHandler::ResetTags();
    Preferences::Reset();
}

} // namespace lumora
