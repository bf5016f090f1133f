/*
 * Feeds small tours written as XML text to the reader and checks what it leaves in the shared
 * state: the open tour, the preferences, the translations and the mistakes told to the author. The
 * tests go through Read, which waits for the workers and hands back the error as text, where an
 * empty text means success. The last test calls the reader directly to drop the answer. Because
 * the state is global, the fixture resets it before and after each test. Mistakes of an author
 * don't fail the reading, while a tour that can't be used fails and leaves the open one as it was.
 */
#include "tour/readers/TourReader.h"

#include "engine/base/Texts.h"
#include "engine/base/Workers.h"
#include "foundation/language/ProjectTranslation.h"
#include "foundation/ports/EventManager.h"
#include "foundation/preferences/Preferences.h"
#include "state/skin/SkinPlaceholders.h"
#include "state/tour/NodeState.h"

#include <gtest/gtest.h>

namespace lumora {

namespace {

// Many expectations count on this text: two nodes, four hotspots, the title Demo, and Hall as the
// title of the first node. The four hotspots lead to a node, a video, another tour and a command,
// in this order. The levels of the second node are deliberately not sorted by size.
const char* const Demo = R"(<?xml version="1.0"?>
<tour start="node1" appversion="7.1.2" title="Demo">
 <panorama id="node1">
  <input tilesize="1024" tile0url="img a/o_0.jpg" tile1url="img a/o_1.jpg"/>
  <view pannorth="12" fovmode="2"><start pan="10" tilt="-5" fov="70"/></view>
  <userdata title="Hall" tags="Compass|hotspotdepth=5"/>
  <hotspots>
   <hotspot id="P1" skinid="ht_node" title="Go" url="{node2}" pan="30" tilt="1"/>
   <hotspot id="P2_distance3_x" url="clip.MP4?x=1" pan="0" tilt="0"/>
   <polyhotspot id="A1" url="other/tour.xml#n4"><vertex tilt="1" pan="10"/><vertex tilt="2" pan="20"/></polyhotspot>
   <hotspot id="P3" url="cmd:gallery" pan="0" tilt="0"/>
  </hotspots>
 </panorama>
 <panorama id="node2"><input leveltileurl="t/%l/%x_%y.jpg" leveltilesize="512">
   <level width="4096" height="4096"/><level width="512" height="512"/>
   <level width="2048" height="2048"/><level width="1024" height="1024"/></input></panorama>
 <masternode><translations><json>{"languages":["de"],"projectLanguage":"en","translations":{"Go":["Los"]}}</json>
  <projecttranslation langcode="en" langname="English"/></translations></masternode>
</tour>)";

class TourReaderTest : public testing::Test {
protected:
    // Reset comes first, since it would wipe the address and the distances set after it. The
    // distances 9 and 10 differ from each other and from those in the demo, so a test can tell
    // where a value came from.
    TourReaderTest() {
        Reset();
        TourState::SetTour(Address::OfTour("https://h/t/"));
        preferences.hotspotDistance.SetForThisRun(9);
        preferences.polyHotspotDistance.SetForThisRun(10);
    }
    ~TourReaderTest() override { Reset(); }
    static void Reset() {
        TourState::Reset();
        NodeState::Reset();
        Preferences::Reset();
        EventManager::Reset();
        ProjectTranslation::ResetTranslations();
    }

    // The order matters: the workers must finish before the calls that they posted can run, and
    // only then can the answer be ready. The answer is held in a variable all the while, because a
    // reading whose answer is dropped opens nothing. An unfinished reading gives "no answer",
    // which can't be mistaken for the empty text of success.
    static std::string Read(std::string text, std::string forceNode = {}) {
        auto answer = TourReader::ReadTour(std::move(text), std::move(forceNode));
        Workers::Drain();
        RunPosted();
        return answer.Ready() ? answer.Value().ForLog() : "no answer";
    }
};

} // namespace

TEST_F(TourReaderTest, OpensATourWholeWithWhatItsTagsAsk) {
    ASSERT_EQ(Read(Demo), "");
    EXPECT_EQ(TourState::tourXmlType, "pano2vr");
    EXPECT_EQ(TourState::open.startNode, "node1");
    // Node sets are counted from zero in the order of the nodes, so the first node gives 0.
    EXPECT_EQ(TourState::open.tourDict["start_nodeset"], "0");
    EXPECT_EQ(SkinPlaceholders::nodeOrder, (std::vector<std::string>{"node1", "node2"}));
    EXPECT_EQ(*TourState::UserData("node1").Find("$(ut)"), "Hall");
    // The tags of a node are split at the bar. "Compass" turns on this preference, and
    // "hotspotdepth=5" shows in the distances below.
    EXPECT_TRUE(preferences.showCompass.Get());
    EXPECT_TRUE(ProjectTranslation::HasTranslation("Go"));

    auto& hotspots = TourState::open.hotspotsDict["node1"];
    // This must stop the test, because the loop below uses the position of a hotspot as an index
    // into the four expected rows.
    ASSERT_EQ(hotspots.size(), 4u);
    struct Expected {
        std::string mode, enabled, url, node, distance;
    };
    // The rows follow the order in the demo. The distance 3 comes from the id "P2_distance3_x",
    // which wins over the tag. P1 and P3 take 5 from the tag instead of the preference 9, and the
    // polygon keeps its own preference, 10. The video is known by its ending in spite of the
    // capitals and the query. The part after "#" in the tour's address becomes the target node.
    const Expected expected[] = {
        {"node", "true", "", "node2", "5.000"},
        {"video", "false", "https://h/t/clip.MP4?x=1", "", "3.000"},
        {"tour", "true", "https://h/t/other/tour.xml", "n4", "10.000"},
        {"command", "true", "cmd:gallery", "", "5.000"},
    };
    for (size_t i = 0; i < hotspots.size(); i++) {
        auto& hotspot = hotspots[i];
        SCOPED_TRACE(hotspot["id"]);
        EXPECT_EQ(hotspot["x_mode"], expected[i].mode);
        EXPECT_EQ(hotspot["x_enabled"], expected[i].enabled);
        EXPECT_EQ(hotspot["x_url"], expected[i].url);
        EXPECT_EQ(hotspot["x_targetnode"], expected[i].node);
        EXPECT_EQ(hotspot["distance"], expected[i].distance);
    }
}

TEST_F(TourReaderTest, BeginsAtTheNodeThatWasAskedForWhereTheTourHasIt) {
    struct Case {
        std::string force, start;
    };
    // "NODE2" finds "node2", so case doesn't count. A node that the tour doesn't have is passed
    // over without an error, and the tour's own start node is used.
    for (auto& [force, start] : {Case{"", "node1"}, Case{"NODE2", "node2"}, Case{"gone", "node1"}}) {
        SCOPED_TRACE(force);
        ASSERT_EQ(Read(Demo, force), "");
        EXPECT_EQ(TourState::open.startNode, start);
        // The comparison gives 1 for node2 and 0 for node1, which are the positions of the two
        // nodes.
        EXPECT_EQ(TourState::open.startNodeSetIndex, start == "node2");
        EXPECT_EQ(TourState::open.tourDict["start_title"], "Hall") << "the tour is called the same";
    }
}

TEST_F(TourReaderTest, BeginsWhereThereIsSomethingToSee) {
    // A scene with only a flat picture can't be the start, while one cube picture for each side or
    // a cube cut into tiles can. The flat scene stands first, so simply taking the first scene
    // would fail the test.
    std::string scenes = R"(<scene name="flat"><image><flat url="a.jpg"/></image></scene>
                            <scene name="cube"><image><cube url="%s.jpg"/></image></scene>
                            <scene name="tiles"><image><cube url="%s/%l/%v_%h.jpg" multires="512,1024"/></image></scene>)";
    // Each row holds the start scene of the tour, the scene asked for, and the one expected. The
    // flat scene is turned down in both roles: as the start it gives way to the cube, and when
    // asked for it doesn't replace the start that the tour names.
    for (auto [start, force, begins] :
         {std::array{"", "", "cube"}, {"flat", "", "cube"}, {"tiles", "", "tiles"}, {"cube", "flat", "cube"}}) {
        SCOPED_TRACE(start + std::string(" ") + force);
        ASSERT_EQ(Read(fmt::format("<krpano startscene='{}'>{}</krpano>", start, scenes), force), "");
        EXPECT_EQ(TourState::open.startNode, begins);
    }
}

TEST_F(TourReaderTest, SaysWhatIsWrongAndLeavesTheOpenTourAlone) {
    // Without a tour that is already open, the checks below couldn't show that a failed reading
    // leaves it alone.
    ASSERT_EQ(Read(Demo), "");
    const std::pair<const char*, const char*> broken[] = {
        {"<tour><panorama></tour>", "damaged (line 1"},
        {"", "damaged"},
        {"<!DOCTYPE html><html><p>Sign in</html>", "web page"},
        {"<krpano><encrypted>KENCPUZR</encrypted></krpano>", "encrypted"},
        {"<encrypted>KENCPUZR</encrypted>", "encrypted"},
        {"<menu/>", "doesn't contain supported tour"},
        {"<tour><panorama id='a'/></tour>", "doesn't contain supported panorama"},
        {"<krpano version='1.20.9'><image><cube url='%s.jpg'/></image></krpano>", "has no scenes"},
        {"<krpano><scene name='a'/></krpano>", "doesn't contain supported (WebVR) panorama"},
        {"<tour appversion='8.0'><panorama id='a'><input/></panorama></tour>", "version 8.0 which is not supported"},
    };
    // Only a part of each message is compared. No reason is empty, so a reading that wrongly
    // succeeds fails here too.
    for (auto [text, reason] : broken) {
        SCOPED_TRACE(text);
        EXPECT_NE(Read(text).find(reason), std::string::npos);
        // The demo has two nodes, so a broken tour that had replaced it, even partly, would show
        // in this number or in the title.
        EXPECT_EQ(TourState::open.panoDict.size(), 2u);
        EXPECT_EQ(TourState::open.tourDict["tour_title"], "Demo");
    }
}

TEST_F(TourReaderTest, TitlesThatWereExportedAsHtmlAreWords) {
    // The title is markup inside an attribute. Once the XML is decoded it reads as a paragraph
    // within a div, and only the words between the tags should be left. Single quotes surround it
    // because the class name needs the double ones.
    auto title = [](const char* words) {
        return fmt::format("title='&lt;div class=\"ggmarkdown\">&lt;p>{}&lt;/p>&lt;/div>'", words);
    };
    // The three titles go to the tour, the node and the master node, and each must arrive in its
    // own field.
    ASSERT_EQ(Read(fmt::format("<tour {}><panorama id='a'><input/><userdata {}/></panorama><masternode><userdata {}/>"
                               "</masternode></tour>",
                               title("Old forts"), title("Fort Santiago"), title("Forts"))),
              "");
    EXPECT_EQ(TourState::open.tourDict["tour_title"], "Old forts");
    EXPECT_EQ(TourState::open.tourDict["masternode_title"], "Forts");
    EXPECT_EQ(TourState::NodeValues("a")["userdata_title"], "Fort Santiago");
}

TEST_F(TourReaderTest, TellsTheAuthorAboutNumbersThatAreNone) {
    std::vector<std::string> mistakes;
    // The listener refers to the list, which is declared before it and so outlives it.
    auto listening = EventManager::onAuthorError.Add([&](const std::string& text) { mistakes.push_back(text); });
    ASSERT_EQ(Read(R"(<tour><panorama id="a"><input leveltileurl="%l"><level width="big"/></input>
                      <hotspots><hotspot id="P" pan="left" tilt="3"/></hotspots></panorama>
                      <customproperty variablename="level" variabletype="1" defaultvalue="abc"/>
                      <customproperty variablename="Level" variabletype="1" defaultvalue="1.5"/></tour>)"),
              "");
    // The whole list is compared, so the order counts too: first the variables of the project,
    // then the node. "level" and "Level" are the same name, and the second one is refused although
    // its value 1.5 is a number.
    EXPECT_EQ(mistakes,
              (std::vector<std::string>{"The project's variable \"level\" is a number, and can't begin as \"abc\"",
                                        "The project's variable \"Level\" is there twice: the first one counts",
                                        "Node \"a\": a resolution has no width or height in pixels",
                                        "Node \"a\": the pan of <hotspot id=\"P\"> is no number: \"left\""}));
    // Only the pan was wrong, so the tilt beside it is kept.
    EXPECT_EQ(TourState::open.hotspotsDict["a"][0]["tilt"], "3");
}

// Mixes slips with things that look odd but are right. The tag "coast", the variable "mood", the
// targets "Top" and "_blank", the command "cmd:menu" and the whole sound "T", with its level
// "0,4", must pass without a word.
TEST_F(TourReaderTest, TellsTheAuthorWhatIsMisspelt) {
    std::vector<std::string> mistakes;
    auto listening = EventManager::onAuthorError.Add([&](const std::string& text) { mistakes.push_back(text); });
    ASSERT_EQ(Read(R"(<tour><panorama id="a"><input tile0url="0.jpg"/><userdata tags="coast|effect=snwo"/>
                      <hotspots><hotspot id="P" url="{A}"/><hotspot id="Q" url="a"/><hotspot id="R" url="{a}" target="$ahead">
                       <custompropertyvalue variablename="lumo_h_onclose" value="goto(b);"/>
                       <custompropertyvalue variablename="lumo_h_onclik" value="hide(P);"/>
                       <custompropertyvalue variablename="lumo_h_onexit" value="wait(1); setTitel(P, x);"/>
                       <custompropertyvalue variablename="lumo_h_onenter" value="hide(P"/>
                       <custompropertyvalue variablename="mood" value="calm"/></hotspot>
                      <hotspot id="H"><custompropertyvalue variablename="lumo_question" value="Why?"/></hotspot>
                       <hotspot id="I" url="i.jpg" target="rihgt"/><hotspot id="J" url="i.jpg" target="Top"/>
                       <hotspot id="K" url="i.jpg" target="_blank"/><hotspot id="L" url="cmd:home"/>
                       <hotspot id="M" url="cmd:menu"/></hotspots>
                      <media><sound id="S" loop="forever" mode="9" level="40%" url="s.ogg"/>
                       <sound id="T" loop="-1" mode="2" level="0,4" url="s.ogg"/></media></panorama>
                      <media><sound id="U" loop="yes" url="s.ogg"/></media></tour>)"),
              "");
    // Joined into one text, the messages may come in any order, and a failure prints them all.
    std::string all = Join(mistakes, "\n");
    for (auto* told :
         {"Node \"a\": the tag \"effect=snwo\"", "no node \"A\": is \"a\" meant?", "in braces, \"{a}\"",
          "\"R\" can't look to \"$ahead\"", "is \"lumo_h_onclick\" meant?",
          "the hotspot \"I\" has the target \"rihgt\": is \"right\" meant?",
          "hotspot \"R\": in the script lumo_h_onclose, \"goto\" leads nowhere: the tour has no node \"b\"",
          "hotspot \"R\": in the script lumo_h_onexit, there is no command \"settitel\": is \"settitle\" meant?",
          "hotspot \"L\": in the script url, there is no command \"cmd:home\"", "\"hide\" has an open end",
          "the hotspot \"H\" is no question", "the loop of <sound id=\"S\"> can't be \"forever\"",
          "the mode of <sound id=\"S\">", "the level of <sound id=\"S\"> is no number",
          "The whole tour: the loop of <sound id=\"U\">"})
        EXPECT_NE(all.find(told), all.npos) << told << "\n" << all;
    // Fifteen phrases are looked for above, so a message about something that is right would push
    // the count over.
    EXPECT_EQ(mistakes.size(), 15u) << all;
}

TEST_F(TourReaderTest, TellsTheAuthorWhatLeadsNowhere) {
    // With a tour on the local disk, the reader can tell that a neighbouring file is missing. The
    // https link of "T" must stay unmentioned all the same.
    TourState::SetTour(Address::OfTour("file:///tours/mine/"));
    std::vector<std::string> mistakes;
    auto listening = EventManager::onAuthorError.Add([&](const std::string& text) { mistakes.push_back(text); });
    // Corners that repeat count once: "B" lists three points, but the last two are equal, so two
    // are left. "C" has three different ones and passes. "A" earns two messages, for its single
    // corner and for the missing node "d". The node "b" is there twice, yet "P" may lead to it.
    ASSERT_EQ(Read(R"(<tour start="gone"><panorama id="a"><input tile0url="0.jpg"/><hotspots>
                      <hotspot id="P" url="{b}"/><hotspot id="Q" url="{c}"/><hotspot id="R" url="near/pano.xml"/>
                      <hotspot id="S" url="../other/pano.xml"/><hotspot id="T" url="https://h/pano.xml"/>
                      <polyhotspot id="A" url="{d}"><vertex pan="1" tilt="1"/></polyhotspot>
                      <polyhotspot id="B"><polystring>-3.2/0.3|-3.2/1.4|-3.2/1.4</polystring></polyhotspot>
                      <polyhotspot id="C"><polystring>-3/0|-3/1|-4/1</polystring></polyhotspot></hotspots></panorama>
                      <panorama id="b"/><panorama id="b"><input tile0url="0.jpg"/></panorama>
                      <masternode><translations><json>{"languages</json></translations></masternode></tour>)"),
              "");
    std::string all = Join(mistakes, "\n");
    for (auto* told : {"The start node \"gone\" is left out", "the area \"A\" has fewer than three corners",
                       "the area \"B\" has fewer than three corners",
                       "Node \"a\": the hotspot \"Q\" leads nowhere: the tour has no node \"c\"",
                       "the hotspot \"S\" leads nowhere: \"../other/pano.xml\" lies outside",
                       "the hotspot \"R\" leads nowhere: there is no file \"near/pano.xml\"",
                       "the hotspot \"A\" leads nowhere", "Translations are left out", "Node \"b\": a later one"})
        EXPECT_NE(all.find(told), all.npos) << told << "\n" << all;
    // Nine phrases for nine messages, so neither "P", "T" nor "C" may add one.
    EXPECT_EQ(mistakes.size(), 9u) << all;
}

TEST_F(TourReaderTest, ForgetsATourThatNobodyWantsAnyMore) {
    // The answer is thrown away at once, unlike in Read, which keeps it. The work and the posted
    // calls still run to their end, but they must not open the tour.
    TourReader::ReadTour(Demo);
    Workers::Drain();
    RunPosted();
    EXPECT_TRUE(TourState::open.panoDict.empty());
}

} // namespace lumora
