/*
 * Reads small krpano documents and compares the values, links and tile addresses with the ones
 * expected. Parse puts the scenes into a root element and expects no error, so documents that must
 * be refused go to the reader directly. The tests then look up the results under the scene's name.
 * Hotspot angles come out with their signs turned, and so does the start direction of a view.
 */
#include "tour/readers/TourReader.h"

#include <gtest/gtest.h>

namespace lumora {

namespace {

TourReading Parse(const std::string& scenes) {
    auto reading = TourReader::Parse("<krpano version='1.20'>" + scenes + "</krpano>", {});
    EXPECT_FALSE(reading.error);
    EXPECT_EQ(reading.type, "krpano");
    return reading;
}

} // namespace

TEST(KrpanoTourTest, ReadsThePicturesOfEveryVersion) {
    struct Case {
        const char* name;
        std::string images;
        /// The front face as one picture, or the second tile of the third row at the chosen level.
        std::string picture;
        // Empty when the scene has one picture for each face instead of tiles; otherwise the
        // widths from small to large.
        std::vector<int> widths;
    };
    // With face 0, column 1 and row 2, %s becomes f, and %v and %h count from one: 3 and 2, or 03
    // and 02 with a zero in the placeholder. In multires the first number is the tile size and the
    // rest are widths. Pictures meant for headsets win over tiles, and levels are sorted by width
    // even where the largest stands first.
    const Case cases[] = {
        {"pictures for headsets beside tiles",
         R"(<image type="CUBE" multires="true" tilesize="512" if="!webvr.isenabled"><level tiledimagewidth="1280">
                <cube url="p/x.tiles/%s/l2/%v/l2_%s_%v_%h.jpg"/></level></image>
            <image if="webvr.isenabled"><cube url="p/x.tiles/vr/pano_%s.jpg"/></image>)",
         "p/x.tiles/vr/pano_f.jpg",
         {}},
        {"the same with longer conditions",
         R"(<image if='!(webvr.isenabled OR device.mobilevr)'><cube url="no_%s.jpg"/></image>
            <image if="webvr.isenabled OR device.mobilevr"><cube url="vr %s.jpg"/></image>)",
         "vr%20f.jpg",
         {}},
        {"tiles alone, an element for each level",
         R"(<image type="CUBE" multires="true" tilesize="512" if="!webvr.isenabled">
              <level tiledimagewidth="2560"><cube url="p/%s/l2/%0v/l2_%s_%0v_%0h.jpg"/></level>
              <level tiledimagewidth="1280"><cube url="p/%s/l1/%0v/l1_%s_%0v_%0h.jpg"/></level></image>)",
         "p/f/l2/03/l2_f_03_02.jpg",
         {1280, 2560}},
        {"tiles in one address",
         R"(<image><cube url="p/%s/l%l/%v/l%l_%s_%v_%h.jpg" multires="512,1152,2176"/></image>)",
         "p/f/l2/3/l2_f_3_2.jpg",
         {1152, 2176}},
        {"the tour's folder by its name", R"(<image><cube url="%FIRSTXML%/p/%s.jpg"/></image>)", "p/f.jpg", {}},
    };
    for (auto& [name, images, picture, widths] : cases) {
        SCOPED_TRACE(name);
        auto tour = Parse("<scene name='s'>" + images + "</scene>").tour;
        auto& levels = tour.tileLevels["s"];
        EXPECT_EQ(levels.widths, widths);
        if (widths.empty())
            EXPECT_EQ(tour.panoDict["s"]["input_tile0url"], picture);
        else
            EXPECT_EQ(levels.Address(levels.chosen, {.face = 0, .column = 1, .row = 2}), picture);
    }
}

TEST(KrpanoTourTest, ALeanIsUndoneAndWhatIsNotShownIsNamed) {
    // The first and third angle change sign, while the middle one is kept: 2.5|10|-2 gives -2.5,
    // 10 and 2.
    Record node =
        Parse(R"(<scene name="s"><image prealign="2.5|10|-2"><cube url="%s.jpg"/></image></scene>)").tour.panoDict["s"];
    EXPECT_EQ(node["input_levelingpitch"] + " " + node["input_levelingpan"] + " " + node["input_levelingroll"],
              "-2.5 10 2");
    for (auto [image, kind] :
         {std::pair(R"(<image><flat url="a.jpg"/></image>)", "flat scenes"),
          {R"(<image type="CYLINDER" hfov="1.00"><level><cylinder url="a.jpg"/></level></image>)", "flat scenes"},
          {R"(<image><sphere url="plugin:video"/></image>)", "video spheres"}})
        EXPECT_NE(
            TourReader::Parse(fmt::format("<krpano><scene>{}</scene></krpano>", image), {}).error.ForLog().find(kind),
            std::string::npos)
            << image;
}

TEST(KrpanoTourTest, LinksScenesHoweverTheyAreNamed) {
    // The first three links point at a scene that comes later, in other letter case, quoted or not
    // and among other calls; each must end at the name as that scene itself spells it.
    auto reading = Parse(R"xml(
        <include url="skin.xml"/><action name="startup">loadscene(get(x));</action><style name="hot"/>
        <scene name="scene_A" title="First" effect="snow"><image><cube url="a_%s.jpg"/></image>
          <view hlookat="-12.5" vlookat="3" heading="oops"/>
          <hotspot name="h0" ath="30" atv="-4.5" linkedscene="SCENE_b"/>
          <hotspot name="h1" onclick="set(x,1); loadscene(scene_b); set(a,b);"/>
          <hotspot name="h2" onclick="loadscene('scene_b', null, MERGE);"/>
          <hotspot name="h3" onclick="loadscene(get(linkedscene), null, MERGE)"/>
          <hotspot name="h4" url="tours/page/#node4"/>
          <hotspot name="h5" url="a.JPG?x=1"/>
          <hotspot name="h6" linkedscene="scene_b"><point ath="60" atv="0"/><point ath="80" atv="0"/>
            <point ath="80" atv="-20"/></hotspot></scene>
        <scene name="scene_B" title="Second"><image><cube url="b_%s.jpg"/></image></scene>)xml");
    auto& tour = reading.tour;
    auto& node = tour.panoDict["scene_A"];
    // The hlookat of -12.5 becomes 12.5, the unreadable heading becomes 0, and the effect is kept
    // as a tag.
    EXPECT_EQ(node["view_start_pan"] + "," + node["view_pannorth"] + "," + node["userdata_tags"], "12.5,0,effect=snow");
    EXPECT_EQ(reading.mistakes.size(), 4u) << "the heading, and three hotspots that are passed over";

    auto& hotspots = tour.hotspotsDict["scene_A"];
    ASSERT_EQ(hotspots.size(), 7u);
    EXPECT_EQ(hotspots[0]["pan"] + "," + hotspots[0]["tilt"], "-30,4.5");
    for (int i : {0, 1, 2}) EXPECT_EQ(hotspots[i]["x_targetnode"] + hotspots[i]["title"], "scene_BSecond") << i;
    // A target worked out by get() is not known when the file is read.
    EXPECT_EQ(hotspots[3]["x_mode"], "none");
    // An address ending in a folder gets index.html, and the part after # becomes the node.
    EXPECT_EQ(hotspots[4]["x_url"] + "," + hotspots[4]["x_tourtargetnode"], "tours/page/index.html,node4");
    EXPECT_EQ(hotspots[5]["x_mode"], "image");
    // Each corner is tilt, then pan, both with turned sign: ath 80 and atv -20 give 20|-80.
    EXPECT_EQ(hotspots[6]["type"] + " " + hotspots[6]["vertices"], "Poly 0|-60|0|-80|20|-80|");
}

TEST(KrpanoTourTest, GivesEachEyeItsPictures) {
    auto tour = Parse(R"(<scene name="s"><image stereo="true" stereolabels="L|R"><cube url="%s_%t.jpg"/></image>
                           <hotspot name="h"/></scene>
                         <scene name="t"><image stereo="true"><cube url="%s_%t/%l/%v_%h.jpg" multires="512,1024"/></image>
                         </scene>)")
                    .tour;
    // The extra brackets keep the commas in the braces from splitting the macro's arguments.
    ASSERT_EQ(tour.eyeNodePairs,
              (std::vector<std::vector<std::string>>{{"s", "s_lumo_stereo"}, {"t", "t_lumo_stereo"}}));
    // The placeholder %t takes the labels L and R where they are given, else 1 and 2; tile 1 is
    // the face r.
    EXPECT_EQ(tour.panoDict["s"]["input_tile1url"], "r_L.jpg");
    EXPECT_EQ(tour.panoDict["s_lumo_stereo"]["input_tile1url"], "r_R.jpg");
    EXPECT_EQ(tour.tileLevels["t_lumo_stereo"].Address(0, {}), "f_2/1/1_1.jpg");
    // The second eye gets the hotspot too, though the scene lists it once.
    EXPECT_EQ(tour.hotspotsDict["s_lumo_stereo"].size(), 1u);
}

} // namespace lumora
