/*
 * Parses short tour documents and compares the dictionaries, node pairs and mistakes with what is
 * expected. The tests go from the pairing of nodes into eyes over the choice of a tile level and
 * the meaning of a click to texts, areas and values of the whole tour. ParseHotspot, Panorama and
 * the lambdas build a small document around the part in question, and a hotspot's results are
 * found under the node n.
 */
#include "tour/readers/TourReader.h"

#include <gtest/gtest.h>

namespace lumora {

namespace {

TourReading Parse(const std::string& text) { return TourReader::Parse(text, {"7", true}); }

TourReading ParseHotspot(const std::string& hotspot) {
    return Parse("<tour><panorama id='n'><input/><hotspots>" + hotspot + "</hotspots></panorama></tour>");
}

std::string Panorama(const std::string& id, const std::string& tags = {}, const std::string& input = {}) {
    return fmt::format("<panorama id='{}'><input {}/><userdata title='{}' tags='{}'/></panorama>", id, input, id, tags);
}

using NodeSets = std::vector<std::vector<std::string>>;

} // namespace

TEST(Pano2VrTourTest, PairsTheNodesOfBothEyes) {
    auto sets = [](const std::string& nodes) { return Parse("<tour>" + nodes + "</tour>").tour.eyeNodePairs; };
    std::string bcd = Panorama("B") + Panorama("C") + Panorama("D");
    EXPECT_EQ(sets(Panorama("A") + bcd), (NodeSets{{"A"}, {"B"}, {"C"}, {"D"}}));
    // One tagged node is enough to pair the whole tour in file order. Tags are separated by | and
    // their letter case does not matter.
    EXPECT_EQ(sets(Panorama("A", "x|Stereo") + bcd), (NodeSets{{"A", "B"}, {"C", "D"}}));
    // The reversing tag swaps the eyes of a pair even when a later node carries it, and a node
    // left over stands alone.
    EXPECT_EQ(sets(Panorama("A") + Panorama("B") + Panorama("C", "STEREOREVERSE")), (NodeSets{{"B", "A"}, {"C"}}));
    // A node with its own pictures for both eyes ends the pairing.
    EXPECT_EQ(sets(Panorama("A", "stereo") + Panorama("B") + Panorama("C", "", "stereo='1'") + Panorama("D")),
              (NodeSets{{"A", "B"}, {"C"}, {"D"}}));
    auto tour = Parse("<tour>" + Panorama("A", "stereo") + bcd + "</tour>").tour;
    // The id counts the pairs from zero: B belongs to the first, C to the second.
    EXPECT_EQ(tour.panoDict["B"]["panorama_stereoid"], "0");
    EXPECT_EQ(tour.panoDict["C"]["panorama_stereoid"], "1");
}

TEST(Pano2VrTourTest, PlacesThatLeadToEachOtherAreNoPair) {
    auto node = [](const std::string& id, const char* next, const char* tags = "") {
        // Doubled braces are literal ones to fmt, so a next of B gives the url {B}.
        return fmt::format("<panorama id='{}'><input/><userdata tags='{}'/><hotspots><hotspot url='{{{}}}'/></hotspots>"
                           "</panorama>",
                           id, tags, next);
    };
    // A leads to B, so despite the tag they are two places and not two eyes at one. The tour stays
    // unpaired, and the author is told about the tag.
    auto mono = Parse("<tour>" + node("A", "B", "Stereo") + node("B", "C") + node("C", "B") + "</tour>");
    EXPECT_EQ(mono.tour.eyeNodePairs, (NodeSets{{"A"}, {"B"}, {"C"}}));
    EXPECT_FALSE(mono.tour.stereoPairs) << "or nobody could zoom";
    ASSERT_EQ(mono.mistakes.size(), 1u);
    EXPECT_NE(mono.mistakes[0].find("Node \"A\": the tag \"Stereo\""), std::string::npos);

    // A third node that leads to both A and B also shows them to be two places.
    std::string hub = "<panorama id='H'><hotspots><hotspot url='{A}'/><hotspot url='{B}'/></hotspots></panorama>";
    EXPECT_EQ(Parse("<tour>" + Panorama("A", "Stereo") + Panorama("B") + hub + "</tour>").tour.eyeNodePairs,
              (NodeSets{{"A"}, {"B"}, {"H"}}));

    // A leads to L and so stands alone, whereas L and R both lead to M, and M and N both lead to
    // L. Pairing thus starts at L, and the links name only the first eye of a pair.
    auto mixed = Parse("<tour>" + node("A", "L") + node("L", "M", "stereo") + node("R", "M") + node("M", "L") +
                       node("N", "L") + "</tour>");
    EXPECT_EQ(mixed.tour.eyeNodePairs, (NodeSets{{"A"}, {"L", "R"}, {"M", "N"}}));
    EXPECT_TRUE(mixed.mistakes.empty());
}

TEST(Pano2VrTourTest, OfTwoNodesWithTheSameIdOnlyTheLaterOneIsAPlace) {
    auto reading =
        Parse("<tour>" + Panorama("A", "old") + Panorama("B") + Panorama("A", "new") + Panorama("C") + "</tour>");
    EXPECT_EQ(reading.tour.eyeNodePairs, (NodeSets{{"A"}, {"B"}, {"C"}})) << "the way from A over B ends at C";
    // A keeps the position of its first appearance but has the values of its last, here the tag
    // new.
    EXPECT_EQ(reading.nodeOrder, (std::vector<std::string>{"A", "B", "C"}));
    EXPECT_EQ(reading.tour.panoDict["A"]["userdata_tags"], "new");
    EXPECT_EQ(reading.mistakes.size(), 1u);
}

TEST(Pano2VrTourTest, ChoosesTheResolutionNearestToTheViewersNeed) {
    struct Case {
        std::string pattern;
        std::vector<int> widths;
        // Counted as the pattern counts it: from zero for %l, from one for %L, and from the
        // largest level for %r.
        std::string chosen;
        float zoom;
        std::string address;
    };
    // The first three cases hold the same widths in different order, and 2048 is taken: it is 2 by
    // %l, 3 by %L and 1 by %r, where 4096 is 0. Capital letters count faces, columns and rows from
    // one as well, and zeros set the number of digits, so row 4 becomes 005 under %00Y.
    const Case cases[] = {
        {"%c/%l/%x_%y.jpg", {4096, 512, 2048, 1024}, "2", 1, "1/2/3_4.jpg"},
        {"%C/%L/%X_%00Y.jpg", {4096, 512, 2048, 1024}, "3", 1, "2/3/4_005.jpg"},
        {"%s/%r/%0X it.jpg", {512, 1024, 2048, 4096}, "1", 1, "r/1/04%20it.jpg"},
        {"%l", {1024, 3072}, "1", 1.336f, "1"},
    };
    for (auto& [pattern, widths, chosen, zoom, address] : cases) {
        SCOPED_TRACE(pattern);
        std::string levels;
        for (int width : widths) levels += fmt::format("<level width='{0}' height='{0}'/>", width);
        auto tour = Parse(fmt::format("<tour><panorama id='n'><input leveltileurl='{}'>{}</input></panorama></tour>",
                                      pattern, levels))
                        .tour;
        EXPECT_EQ(tour.panoDict["n"]["input_levelchosen"], chosen);
        auto& read = tour.tileLevels["n"];
        EXPECT_EQ(tour.panoDict["n"]["input_level" + chosen + "width"], std::to_string(read.widths[read.chosen]));
        EXPECT_NEAR(read.widthFactors[read.chosen], zoom, 0.001);
        EXPECT_EQ(read.Address(read.chosen, {.face = 1, .column = 3, .row = 4}), address);
    }
}

TEST(Pano2VrTourTest, FindsWhatAClickDoes) {
    struct Case {
        std::string attributes, mode, url, node;
    };
    // File endings are recognised whatever their letter case and despite a part after #. A bare id
    // becomes an address only with the skinid of a video service, and the id x_tour turns a page
    // into a tour, where a folder gets index.html.
    const Case cases[] = {
        {"url=''  skinid='ht_youtube'", "none", "", ""},
        {"url='{node4}'", "node", "", "node4"},
        {"url='a.mp3'", "audio", "a.mp3", ""},
        {"url='A.WebP'", "image", "A.WebP", ""},
        {"url='m.glb'", "3dmodel", "m.glb", ""},
        {"url='d.pdf#page=2'", "pdf", "d.pdf#page=2", ""},
        {"url='https://youtu.be/abc'", "video", "https://youtu.be/abc", ""},
        {"url='abc' skinid='ht_youtube'", "video", "https://youtu.be/abc", ""},
        {"url='123' skinid='ht_vimeo'", "video", "https://vimeo.com/123", ""},
        {"url='next/#n2' id='x_tour'", "tour", "next/index.html", "n2"},
        {"url='next/tour.html#n2' id='x_tour'", "tour", "next/tour.html", "n2"},
        {"url='page.html'", "url", "page.html", ""},
        {"url='' skinid='ht_question'", "question", "", ""},
    };
    for (auto& [attributes, mode, url, node] : cases) {
        SCOPED_TRACE(attributes);
        auto tour = ParseHotspot("<hotspot " + attributes + "/>").tour;
        auto& hotspot = tour.hotspotsDict["n"].at(0);
        EXPECT_EQ(hotspot["x_mode"], mode);
        EXPECT_EQ(hotspot["x_url"], url);
        EXPECT_EQ(hotspot["x_targetnode"], node);
        // The first entry is the node's own model.
        EXPECT_EQ(tour.modelDict["n"].size(), mode == "3dmodel" ? 2u : 0u);
        EXPECT_EQ(tour.tourHasQuestions, mode == "question");
    }
}

TEST(Pano2VrTourTest, TakesScriptsAndQuestionsOutOfTexts) {
    struct Case {
        std::string hotspot, key, value, description;
    };
    const std::string question = R"xml(<hotspot skinid="ht_question_mc"
                                         description='Pick one {"multiplechoice":{"a":1}}'/>)xml";
    // The delimiter xml is needed, as a bracket followed by a quote occurs within the texts and
    // would end a plain raw string. Curly quotes in a script become straight, and a script ends
    // where the label of the next one begins.
    const Case cases[] = {
        {R"xml(<hotspot description="Hello {[Name]}"/>)xml", "description", "Hello $(*name)", "Hello $(*name)"},
        {R"xml(<hotspot description="Go on. VRScript-onclick: goto(“node2”) vrscript-onenter: show(info) {x}"/>)xml",
         "lumo_h_onclick", "goto(\"node2\")", "Go on."},
        {R"xml(<hotspot description="vrscript: a() vrscript-onclick: b()"/>)xml", "customvar_lumo_h_onclick", "b()",
         ""},
        {R"xml(<hotspot><custompropertyvalue variablename="lumo_h_onexit" value="Kill( 'lumo_onstart')"/></hotspot>)xml",
         "lumo_h_onexit", "Kill( 'lumo_n_onstart')", ""},
        {question, "lumo_question", R"({"multiplechoice":{"a":1}})", "Pick one"},
        {question, "skinid", "ht_lumo_question_mc", "Pick one"},
    };
    for (auto& [hotspot, key, value, description] : cases) {
        SCOPED_TRACE(hotspot);
        auto tour = ParseHotspot(hotspot).tour;
        auto& record = tour.hotspotsDict["n"].at(0);
        EXPECT_EQ(record[key], value);
        EXPECT_EQ(record["description"], description);
    }
}

TEST(Pano2VrTourTest, KeepsAreasWithCornersOnly) {
    auto tour = ParseHotspot(R"(<polyhotspot id="a"><vertex tilt="1" pan="10"/><vertex tilt="2" pan="20"/></polyhotspot>
                                <polyhotspot id="empty"/>
                                <polyhotspot id="short"><polystring>1/2</polystring></polyhotspot>
                                <polyhotspot id="b"><polystring>1/2/3/4/5/6</polystring></polyhotspot>)")
                    .tour;
    auto& areas = tour.hotspotsDict["n"];
    // An area without corners, or with a single one in its polystring, is dropped.
    ASSERT_EQ(areas.size(), 2u);
    // Corners from vertex elements are stored tilt first, and those of a polystring in the order
    // written, pan first. The area's own pan and tilt come from its first corner.
    EXPECT_EQ(areas[0]["vertices"] + areas[0]["pan"] + "," + areas[0]["tilt"], "1|10|2|20|10,1");
    EXPECT_EQ(areas[1]["vertices"] + "," + areas[1]["pan"] + "," + areas[1]["polytype"], "1|2|3|4|5|6,1,polystring");
}

TEST(Pano2VrTourTest, ReadsTheWholeToursValues) {
    auto reading = Parse(R"xml(<tour start="a"><masternode>
        <userdata title="T" comment='Mine&#10; { "SkinData": {"Parameters":{"lumo_skinpath":"s.xml"},
            "menutables":{"menu":[{"Tag":"x","Title":"X"}]}}}'/>
        <translations><json/></translations><hotspots><label width="180"/></hotspots></masternode>
        <map id="m2" type="file"/><map id="m1"/>
        <customproperty variablename="score" variabletype="1" defaultvalue="3"/>
        <media><sound id="s" url="no"><source url="1.mp3"/><source url="2.mp3"/></sound></media>
        <panorama id="a"><input/><userdata><mapcoords mapid="m1" x="4"/>
            <custompropertyvalue variablename="lumo_onstart" value="go()"/></userdata>
            <media><sound><source url="1.mp3"/><source url="2.mp3"/></sound>
                <video/><image><source url="1.png"/><source url="2.png"/></image></media>
            <model file="m.glb" position="(1.5,2,-3)"/></panorama></tour>)xml");
    auto& tour = reading.tour;
    // The comment holds free text followed by JSON; the JSON is cut out, which leaves Mine.
    EXPECT_EQ(tour.tourDict["masternode_comment"], "Mine");
    EXPECT_EQ(*tour.skinData.parameters.Find("lumo_skinpath"), "s.xml");
    EXPECT_EQ(tour.skinData.menuTables.Find("menu")->at(0).title, "X");
    EXPECT_EQ(tour.tourDict["masternode_hotspots_label_width"], "180");
    EXPECT_EQ(tour.tourDict["first_floorplan"], "m2");
    EXPECT_EQ(tour.mapCoordsDict["a"].at(0)["x"], "4");
    EXPECT_EQ(tour.variables.at(0).name + tour.variables[0].type + tour.variables[0].value, "scorenumber3");
    EXPECT_TRUE(reading.translations.child("json"));

    // Sounds of the whole tour are kept under -1. Here the last source is taken, as for the image
    // below, while the node's sound takes its first; the url attribute gives way to the sources.
    EXPECT_EQ(tour.audioDict["-1"].at(0)["url"], "2.mp3");
    EXPECT_EQ(tour.audioDict["a"].at(0)["url"], "1.mp3");
    EXPECT_EQ(tour.imageDict["a"].at(0)["url"] + tour.imageDict["a"][0]["x_order"], "2.png1");
    // The n in the key is put in by the reader and is not the node's id, which is a here.
    EXPECT_EQ(tour.panoDict["a"]["userdata_custom_lumo_n_onstart"], "go()");
    auto model = nlohmann::json::parse(tour.modelDict["a"].at(0)["description"])["modeloptions"];
    EXPECT_EQ(model["offsetZ"], -3);
    EXPECT_EQ(model["scale"], 1);
}

TEST(Pano2VrTourTest, ReadsALonePanoramaWithoutAName) {
    // A byte order mark and a line break stand before the XML declaration, where strict XML allows
    // no white space; the reader has to cope with both.
    auto reading = Parse("\xEF\xBB\xBF\n<?xml version='1.0'?><panorama id=''><input tile0url='a b.jpg'/></panorama>");
    EXPECT_FALSE(reading.error);
    // An empty id is replaced, since the dictionaries are keyed by it.
    EXPECT_EQ(reading.nodeOrder, std::vector<std::string>{"node1"});
    EXPECT_EQ(reading.tour.panoDict["node1"]["input_tile0url"], "a%20b.jpg");
}

} // namespace lumora
