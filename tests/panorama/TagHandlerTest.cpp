/*
 * Checks how the tag text that an author writes for a tour or a node becomes preferences, which
 * mistakes in it are reported, and how a tag moves hotspots. ActivateTags takes one string, split
 * at "|", with a scope and a node id, while FindMistakes only returns messages. Preferences, tags
 * and the open tour are shared between tests, so the tests that activate tags reset them at their
 * end.
 */
#include "panorama/TagHandler.h"

#include "foundation/preferences/Preferences.h"
#include "state/tour/TourState.h"

#include <gtest/gtest.h>

namespace lumora {

TEST(TagHandlerTest, TurnsTagsIntoPreferences) {
    Preferences::Reset();
    // Only the first "=" splits a tag, so the video API becomes "a=b". An effect in the tour's
    // scope changes nothing.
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

TEST(TagHandlerTest, TellsAuthorsOfTagsThatCanNotWorkAndLeavesThemTheirOwn) {
    const std::pair<const char*, const char*> mistakes[] = {
        {"effect=buterflies", "the effects are snow, rain, leaves, butterflies, confetti"},
        {"hotspotdepht=300", "is \"hotspotdepth\" meant?"},
        {"hidehotspot", "is \"hidehotspots\" meant?"},
        {"showtitles=yes", "write 1 or 0"},
        {"floor=1,2", "a point for decimals"},
        {"floor = 1.2", "no blanks"},
        {"compass,markvisited", "\"|\" stands between"},
    };
    for (auto [tag, reason] : mistakes) {
        // The author's own tag "coast" stands in front to show that it adds no second message.
        auto told = TagHandler::FindMistakes(Scope::Pano, std::string("coast|") + tag);
        ASSERT_EQ(told.size(), 1u) << tag;
        EXPECT_NE(told[0].find(tag), std::string::npos);
        EXPECT_NE(told[0].find(reason), std::string::npos) << told[0];
    }
    EXPECT_EQ(TagHandler::FindMistakes(Scope::Pano, "||Kompass|coast, view|colour=red|Effect=Snowfall|effect=none|"
                                                    "Compass|showtitles=no|floor=-1.5|backgroundid=a|videoapi=a=b"),
              std::vector<std::string>());
    EXPECT_EQ(TagHandler::FindMistakes(Scope::Tour, "effect=snow").size(), 1u);
}

TEST(TagHandlerTest, MovesTheHotspotsOfTheNodeThatOpens) {
    Record free, fixed;
    free.Set("type", "Normal");
    fixed.Set("type", "Normal");
    fixed.Set("x_distance_org", "7");
    TourState::open.hotspotsDict["n"] = {free, fixed};
    TagHandler::ActivateTags(Scope::Pano, "hotspotdepth=4", "n");
    // The tag's depth 4 applies only where the hotspot has no x_distance_org; the other takes its
    // own 7.
    EXPECT_EQ(TourState::open.hotspotsDict["n"][0]["distance"], "4.000");
    EXPECT_EQ(TourState::open.hotspotsDict["n"][1]["distance"], "7.000");
    TourState::Reset();
    TagHandler::ResetTags();
    Preferences::Reset();
}

} // namespace lumora
