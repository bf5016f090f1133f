/*
 * Builds the default marks of a node from hotspot records and checks which are made, where they
 * stand and how they behave. A test first fills the tour, the settings and the preferences, as
 * Open() creates the marks from them; Made() and ExpectAt() then read the resulting objects. Later
 * tests drive pointers, headset poses and scripts, and the last one compares a whole rendered view
 * with a stored picture.
 */
#include "panorama/DefaultHotspots.h"

#include "panorama/HotspotTour.h"
#include "skin/SkinGlobals.h"
#include "state/skin/SkinTriggers.h"

namespace lumora {

namespace {

class DefaultHotspots : public HotspotTour {
protected:
    static std::string Made() {
        std::vector<std::string> ids;
        for (HotspotVR* hotspot : NodeObjects::All<HotspotVR>()) ids.push_back(hotspot->hotspotId);
        return Join(ids, " ");
    }
    static void ExpectAt(std::string_view id, glm::vec3 point) {
        glm::vec3 found = Mark(id).Position();
        EXPECT_LT(glm::distance(found, point), 0.01f) << id << " is at " << found.x << " " << found.y << " " << found.z;
    }
};

TEST_F(DefaultHotspots, StandWhereTheTourSays) {
    Add("near", {{"pan", "90"}, {"x_distance_org", "0.5"}});
    Add("far", {{"tilt", "30"}, {"x_distance_org", "250"}});
    Add("usual", {{"pan", "-135"}, {"tilt", "-20"}, {"x_distance_org", "abc"}});
    tour.AddNode("chart", {9, 9, 9}, {{"flat", "1"}, {"width", "2000"}, {"height", "1000"}});
    Add("corner", {{"pan", "100"}, {"tilt", "50"}}, "chart");
    Open();
    // The distance is kept between 1.5 and 100: 0.5 becomes 1.5, and 250 becomes 100, which at
    // tilt 30 gives a height of 50 and a depth of 86.6. Text that is no number falls back to 9.
    ExpectAt("near", {-1.5, 0, 0});
    ExpectAt("far", {0, 50, 86.6});
    ExpectAt("usual", PanTiltPoint(-135, -20, 9));
    Open("chart");
    // On a flat node, pan and tilt are lengths across the picture and not angles. Pan 100 and tilt
    // 50 give the direction (-50, 25, 50), which is then brought to distance 9.
    ExpectAt("corner", 9.0f * glm::normalize(glm::vec3(-50, 25, 50)));
}

TEST_F(DefaultHotspots, BothEyesTellHowFarAwayTheyAre) {
    tour.AddNode("hallRight", {9, 9, 9});
    tour.AddNode("gardenRight", {9, 9, 9});
    TourState::open.eyeNodePairs = {{"hall", "hallRight"}, {"garden", "gardenRight"}};
    // Puts the same mark into the pictures of both eyes. Only the left record has a distance, and
    // the expected places show that it is not used when the node has a partner for the other eye.
    auto addTwice = [&](const char* id, const char* left, const char* right) {
        Add(id, {{"pan", left}, {"x_distance_org", "3"}, {"x_mode", "image"}, {"x_url", id}});
        Add(id, {{"pan", right}, {"x_mode", "image"}, {"x_url", id}}, "hallRight");
    };
    addTwice("north", "359.5", "0.5");
    addTwice("tooNear", "10", "14.9");
    addTwice("parallel", "20", "20");
    addTwice("strangers", "30", "35");
    Add("door", {{"pan", "40"}, {"x_mode", "node"}, {"x_targetnode", "garden"}});
    Add("wrongEye", {{"pan", "42"}, {"x_mode", "node"}, {"x_targetnode", "garden"}}, "hallRight");
    Add("door", {{"pan", "40.5"}, {"tilt", "0.8"}, {"x_mode", "node"}, {"x_targetnode", "gardenRight"}}, "hallRight");
    Open();
    EXPECT_EQ(Made(), "north tooNear parallel strangers door");
    // One degree between the eyes, counted across zero, means a distance of 3.61, and the mark
    // stands at the mean of both directions. Half a degree doubles that to 7.22, as for the door.
    // A difference of 4.9 would bring the mark nearer than 2 and is held there; no difference
    // gives 9. At 5 degrees the two no longer count as one, and the left direction is kept.
    ExpectAt("north", {0, 0, 3.61});
    ExpectAt("tooNear", PanTiltPoint(12.45, 0, 2));
    ExpectAt("parallel", PanTiltPoint(20, 0, 9));
    ExpectAt("strangers", PanTiltPoint(30, 0, 9));
    ExpectAt("door", PanTiltPoint(40.25, 0.4, 7.22));
}

TEST_F(DefaultHotspots, WhatLeadsNowhereOrIsNotAllowedIsLeftOut) {
    Customization::Get().appSettings.blockOnlineTours = true;
    Customization::Get().appSettings.allowWeb = false;
    TourState::open.panoDict["garden"].Set("invalid", "no pictures");
    Add("unknown", {{"x_mode", "node"}, {"x_targetnode", "attic"}});
    Add("invalid", {{"x_mode", "node"}, {"x_targetnode", "garden"}});
    Add("model", {{"x_mode", "3dmodel"}});
    Add("page", {{"x_mode", "url"}});
    Add("online", {{"x_mode", "tour"}, {"x_url", "https://a.example/pano.xml"}});
    Add("stored", {{"x_mode", "tour"}, {"x_url", "storage://a/pano.xml"}});
    Open();
    EXPECT_EQ(Made(), "stored");
}

TEST_F(DefaultHotspots, ASkinKeepsThoseItKnows) {
    Customization::Get().appSkinSettings.ignoreUnknownSkinId = true;
    SkinGlobals::hotspotXmlNodes["ht_node"] = {};
    for (auto* skinId : {"ht_node", "ht_unknown", "HT_Classic"}) Add(skinId, {{"skinid", skinId}});
    Add("plain");
    LoadTourData::The().StartRoutine(CreateDefaultHotspots("hall", 0, true));
    // The known id is left to the skin, and the unknown one is dropped because of
    // ignoreUnknownSkinId. HT_Classic and a mark without a skin id still get a default mark.
    EXPECT_EQ(Made(), "HT_Classic plain");
}

TEST_F(DefaultHotspots, ThoseThatWaitForAScriptWaitOnOtherDevicesToo) {
    TourState::open.panoDict["hall"].Set("userdata_tags", "hidehotspots");
    Add("waits");
    Add("shown");
    Open();
    VRScript::GetElement("shown")->ShowImage(0);
    for (auto* id : {"waits", "shown"}) {
        ElementControl& element = *VRScript::GetElement(id);
        // Applying an element's own state stands for another device that receives it: the mark
        // that waits must stay hidden, and the one shown by the script must stay visible.
        element.SetState(element.GetState());
        EXPECT_EQ(Mark(id).ActiveInScene(), id == std::string("shown")) << id;
    }
}

TEST_F(DefaultHotspots, TitlesFollowMarkersBeforePreferences) {
    for (auto* id : {"plain", "a_showtitle", "a_showtitle_hidetitle"}) Add(id, {{"title", "<font size=3>Name</font>"}});
    preferences.alwaysHideTitles.SetFor(Scope::Tour, true);
    Open();
    for (HotspotVR* hotspot : NodeObjects::All<HotspotVR>()) hotspot->MyPointerEnter();
    // Without a marker the preference hides the title, _showtitle overrules the preference, and
    // _hidetitle overrules _showtitle.
    EXPECT_EQ(Words("plain") + "," + Words("a_showtitle") + "," + Words("a_showtitle_hidetitle"), ",Name,");

    Label& title = *Find("a_showtitle")->GetObject().FindBelow("UT-Title")->Get<Label>();
    // A title of more than 200 letters is set at 0.6 of its size. The same length comes twice to
    // prove that the factor is not applied again to 10.8, and 200 letters bring back the full 18.
    for (auto [letters, size] : {std::pair(201, 10.8f), {201, 10.8f}, {200, 18.0f}}) {
        Find("a_showtitle")->SetTitle(std::string(size_t(letters), 'a'));
        EXPECT_FLOAT_EQ(title.Style().size, size);
    }
}

TEST_F(DefaultHotspots, ArrowsLieOnTheGroundAndMakeRoomForEachOther) {
    preferences.hotspots3dArrows.SetFor(Scope::Tour, true);
    Add("down", {{"tilt", "-30"}, {"x_mode", "node"}, {"x_targetnode", "hall"}});
    Add("up", {{"pan", "2"}, {"tilt", "10"}, {"title", "Out"}, {"x_mode", "node"}, {"x_targetnode", "garden"}});
    Add("a_no3darrow", {{"x_mode", "node"}, {"x_targetnode", "garden"}});
    TourState::open.panoDict["hall"].Set("view_start_tilt", "-20");
    Open();
    ExpectAt("a_no3darrow", {0, 0, 9});
    EXPECT_LT(Mark("up").Position().y, -1);
    // The two arrows are only two degrees apart, so the one for the higher mark is moved further
    // out along the ground. Its tilt of 10 does not lift it off the ground.
    EXPECT_GT(Mark("up").Position().z, Mark("down").Position().z + 0.7f);
    Point(Mark("up"));
    EXPECT_EQ(Words("up"), "Out");
    Click();
    WaitFor("garden");
}

TEST_F(DefaultHotspots, WhoHasNoButtonsFindsTheMenuAtTheFeet) {
    Add("text");
    Open();
    PutOnHeadset();
    Pose& head = *script->next.head;
    auto isThere = [&] {
        world.Run(1);
        return Find("MenuHotspot") != nullptr;
    };
    EXPECT_FALSE(isThere()) << "the mouse has a button for it";
    // A tracked hand has no menu button, so the mark appears; as soon as a controller is there,
    // too, it goes.
    script->next.hands.right.emplace().aim = Pose();
    EXPECT_TRUE(isThere());
    EXPECT_EQ(SkinTriggers::data.numpoinths, 1);
    for (auto [language, name] : {std::pair("de", "Menü"), {"en", "Menu"}}) {
        LanguageTools::SetLanguage(language);
        EXPECT_EQ(Find("MenuHotspot")->Title(), name);
    }
    script->next.controllers.right.emplace().aim = Pose();
    EXPECT_FALSE(isThere());
    preferences.gazeMode.SetForThisRun(true);
    Open("garden");
    for (float heading : {0, 130}) {
        head.rotation = Euler(0, heading, 0);
        EXPECT_TRUE(isThere());
        // The mark lies in the direction the viewer was facing when looking level. Looking 60
        // degrees down from there and resting for 2.2 seconds clicks it by gaze. Taking the list
        // away with exchange lets the second heading prove its own single click.
        head.rotation = Euler(60, heading, 0);
        world.Run(2.2);
        EXPECT_EQ(std::exchange(asked, {}), std::vector<std::string>{"menu"}) << heading;
    }
}

TEST_F(DefaultHotspots, LookAsTheyShould) {
    Renderer renderer;
    int place = 0;
    // Eleven marks stand 6 degrees apart, from pan 30 to -30, so that none hides its neighbour.
    for (auto* mode : {"node", "tour", "none", "image", "video", "audio", "pdf", "url", "question", "menu", "command"})
        Add(mode, {{"pan", std::to_string(30 - 6 * place++)},
                   {"tilt", "-16"},
                   {"x_mode", mode},
                   {"x_targetnode", "hall"},
                   {"title", mode == std::string("video") ? "Clipping day" : "The drawing, 1893"}});
    Add("urns",
        {{"pan", "4"},
         {"tilt", "-7"},
         {"title", "The boxwood urns"},
         {"description",
          "Cut from local sandstone in 1894 and planted with box ever since. The gardeners clip the "
          "balls by eye, twice a year, and turn each urn a quarter so that every side gets its share of sun. In "
          "winter they stand wrapped in straw. The left one cracked in the frost of 1963."
          R"(<hotspot id="video"><hotspot id="image">)"}});
    Add("cast", {{"pan", "28"}, {"tilt", "8"}, {"title", "How it was cast"}, {"x_mode", "video"}});
    Add("a_showtitle", {{"pan", "28"}, {"title", "The garden"}, {"x_mode", "node"}, {"x_targetnode", "garden"}});
    Add("a_3darrow", {{"pan", "20"}, {"x_mode", "node"}, {"x_targetnode", "garden"}});
    TourState::open.panoDict["hall"].Set("view_start_fov", "95");
    Open();
    Click(Mark("urns"));
    Point(Mark("cast"));
    EXPECT_TRUE(LooksLike(Display::Capture(), "hotspots"));
}

} // namespace

} // namespace lumora
