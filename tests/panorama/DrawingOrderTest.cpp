/*
 * Checks that what is seen in front is also what a pointer meets, for a hotspot's description, a
 * picture overlay and skin elements. Each is opened or shown in turn over one place, and FrontAt()
 * names the first thing hit there. The whole sequence runs once in a window and once in a headset.
 */
#include "hotspots/opened/DescriptionHandler.h"
#include "hotspots/opened/MediaHandler.h"
#include "images/ImageView.h"
#include "media/overlays/MediaOverlay.h"
#include "media/sound/AudioManager.h"
#include "panorama/PictureTour.h"
#include "skin/SkinWorld.h"
#include "state/tour/NodeMedia.h"

namespace lumora {
namespace {

/// The parameter tells whether the viewer wears a headset.
struct DrawingOrderTest : PictureTour, testing::WithParamInterface<bool> {
    DrawingOrderTest() {
        // These handlers and the skin's globals are shared by the whole program, so the destructor
        // has to undo what the test has loaded and plugged in.
        MediaHandler::Register(AudioManager::Build());
        SkinGlobals::Build();
    }
    ~DrawingOrderTest() override {
        SkinLoadState::ResetSkin();
        NodeMedia::showImage = NodeMedia::showVideo = nullptr;
    }

    /// What a pointer on this part of the picture would meet, and what is seen there.
    std::string FrontAt(const Object& place) {
        world.Run(1);
        glm::vec3 eye = rig.head->Position(), way = Normalised(place.Position() - eye);
        // In a headset the ray runs from the head through the place; in a window the test asks for
        // the pixel at which the place is drawn. The first hit is the one in front.
        auto hits = GetParam() ? pointers.AllAlong({eye, way}) : pointers.AllAt(OnScreen(place));
        if (hits.empty()) return "";
        const Object& front = *hits.front().object;
        if (front.GetAbove<DescriptionHandler>()) return "description";
        if (front.GetAbove<MediaOverlay>()) return "picture";
        auto* element = front.GetAbove<SkinElement>();
        return element ? element->skin_id : front.Name();
    }
};
INSTANTIATE_TEST_SUITE_P(, DrawingOrderTest, testing::Bool(),
                         [](auto& info) { return info.param ? "Headset" : "Window"; });

TEST_P(DrawingOrderTest, WhatWasOpenedLastIsInFrontAndTakesTheClick) {
    Paint("red.png", red, {20, 10});
    Record& map = TourState::open.imageDict["hall"].emplace_back();
    for (auto& [key, value] :
         Values{{"id", "map"}, {"url", "red.png"}, {"fov", "10"}, {"pan", "-25"}, {"clickmode", "4"}})
        map.Set(key, value);
    Add("urn",
        {{"description", "Bronze, and a little older than it looks. It was found in the harbour, where it had lain "
                         "under an anchor since a winter that nobody remembers."}});
    Add("door", {{"skinid", "ht_node"}, {"pan", "-10"}, {"tilt", "6"}});
    const std::string shown = "<backgroundenabled>1</backgroundenabled>";
    // At 90 percent of the width and the height the notice covers the door, so it decides what is
    // met there while it is visible.
    const std::string large = "<width>90</width><wunit>percent</wunit><height>90</height><hunit>percent</hunit>";
    SkinLoader::Load(
        {.xml = "<skin><elements>" + SkinWorld::Xml("ht_node", "hotspot", SkinWorld::Xml("plate", "rectangle", shown)) +
                SkinWorld::Xml("notice", "rectangle", shown + large + "<visible>0</visible>") + "</elements></skin>"});
    Open();
    if (GetParam()) PutOnHeadset();
    const Object& door = SkinWorld::Element("plate").Content().GetObject();
    ASSERT_EQ(FrontAt(door), "plate");

    Find("urn")->MyClick();
    EXPECT_EQ(FrontAt(door), "description");
    SkinWorld::Element("notice").SetVisible(true);
    EXPECT_EQ(FrontAt(door), "notice");
    SkinWorld::Element("notice").SetVisible(false);
    EXPECT_EQ(FrontAt(door), "description");

    NodeObjects::All<MediaOverlay>().front()->Click();
    EXPECT_EQ(FrontAt(door), "picture");
    // The description is still open behind the picture. The first click closes it and the second
    // opens it anew, which brings it to the front. The pause keeps the second click from being
    // ignored as too soon.
    for (int click = 0; click < 2; click++) {
        world.Run(1);
        Find("urn")->MyClick();
    }
    EXPECT_EQ(FrontAt(door), "description");
}

} // namespace
} // namespace lumora
