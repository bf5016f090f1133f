/*
 * Feeds small hand-written skins, scripts and templates to the loader and checks which elements,
 * variables, hotspot nodes and author messages come of them. The helpers compose the XML; Wear and
 * Loads start a load and step the world until it is over, and the tests then read the static
 * registries of SkinGlobals and SkinLoadState. The base fixture resets the skin around each test,
 * but translations and the assets folder are static too, so the tests that change those put them
 * back themselves.
 */
#include "foundation/language/ProjectTranslation.h"
#include "foundation/ports/AppInfo.h"
#include "skin/SkinWorld.h"
#include "skin/reading/SkinTemplate.h"
#include "support/TestPaths.h"

namespace lumora {
namespace {

struct SkinLoading : SkinWorld {
    // Writes no version, unlike Wear, and puts `beside` ahead of the elements.
    static std::string Skin(std::string_view elements, std::string_view beside = {}) {
        return fmt::format("<skin>{}<elements>{}</elements></skin>", beside, elements);
    }
    static std::string Variable(std::string_view name, std::string_view value, std::string_view more = {}) {
        return fmt::format("<variable><name>{}</name><type>text</type><initvalue>{}</initvalue>{}</variable>", name,
                           value, more);
    }
    // Wraps from the inside out: for a depth of 3, level2 is the innermost element and level0 the
    // outermost.
    static std::string Nested(int depth) {
        std::string xml;
        while (depth-- > 0) xml = Xml(fmt::format("level{}", depth), "container", xml);
        return xml;
    }
    // One string checks presence, order and duplicates together.
    static std::string Ids() {
        std::vector<std::string> ids;
        for (auto& element : SkinGlobals::SkinElements()) ids.push_back(element->skin_id);
        return Join(ids, " ");
    }
    // Searches everything reported since the fixture was built, because a new load does not clear
    // `mistakes`.
    bool Told(std::string_view part) const { return Join(mistakes, "\n").find(part) != std::string::npos; }
};

TEST_F(SkinLoading, BuildsInTheOrderOfTheFileAndLosesOnlyWhatIsBroken) {
    Wear("<!-- a remark -->" +
         Xml("bar", "container",
             Xml("a", "pdf", Xml("a_novr", "rectangle") + Xml("ht_info", "hotspot")) +
                 "<element><id>typeless</id></element>" +
                 Xml("field", "text", "<cssclasses>wide InputField</cssclasses>")) +
         "<element><type>text</type></element>" + Xml("help_WebOnly", "container") + Xml("ht_node", "hotspot") +
         Xml("a", "text", "<cssclasses>inputfields</cssclasses>"));
    // A parent comes before its children and a branch before its next sibling. The hotspots are
    // absent because they are only kept as nodes.
    EXPECT_EQ(Ids(), "bar a a_novr field a");
    EXPECT_EQ(Element("a_novr").parentElement, &Element("a"));
    // The class is found among several and whatever its case, but only as a whole word:
    // "inputfields" leaves the second "a" a text.
    EXPECT_EQ(Element("field").skin_type, "inputfield");
    EXPECT_EQ(SkinGlobals::ElementsWithId("a").at(1)->skin_type, "text");
    EXPECT_TRUE(SkinGlobals::hotspotXmlNodes.contains("ht_info") && SkinGlobals::hotspotXmlNodes.contains("ht_node"));
    EXPECT_TRUE(Told("typeless") && Told("without an id"));
}

TEST_F(SkinLoading, TheLooksOfMarkersAreKeptButNotShown) {
    Wear(Xml("pin", "rectangle") + Xml("map", "map", "<mapmarkercloneid>pin</mapmarkercloneid>"));
    EXPECT_EQ(Ids(), "map");
    EXPECT_TRUE(SkinGlobals::skinXmlElementNodes.contains("pin"));

    Wear(Xml("dot", "rectangle") + Xml("here", "rectangle") +
         Xml("mark", "mark", "<normalcloneid>dot</normalcloneid><activecloneid>here</activecloneid>"));
    // Unlike the map's marker, the looks of a mark are built, but as its children and no longer as
    // roots.
    EXPECT_EQ(Ids(), "mark dot here") << "only the mark's own copies stand";
    for (auto* look : {"dot", "here"}) EXPECT_EQ(Element(look).parentElement, &Element("mark"));
}

TEST_F(SkinLoading, ABrokenSkinLeavesNothingButALineForItsAuthor) {
    int settled = 0;
    Subscription counting = SkinLoadState::onSkinLoadSettled.Add([&] { settled++; });
    std::pair<std::string, const char*> broken[] = {
        {"<skin><elements>", "can't be read"},
        {"<html/>", "no <skin>"},
        {R"(<skin marginleft="0"><element id="old" type="text"/></skin>)", "old form"}};
    for (auto& [xml, told] : broken) {
        // A working skin goes first, so that the empty registries below prove that the failed load
        // has cleared it away.
        Wear(Xml("before", "rectangle") + Xml("ht_node", "hotspot"));
        // Wear loads a skin itself, so the count starts again just before the load that is to
        // fail.
        settled = 0;
        EXPECT_FALSE(Loads({.xml = xml}));
        EXPECT_TRUE(Told(told)) << told;
        EXPECT_EQ(Ids(), "");
        EXPECT_TRUE(SkinGlobals::hotspotXmlNodes.empty());
        EXPECT_EQ(settled, 1);
    }
}

TEST_F(SkinLoading, AScriptAloneIsSettledAtOnceAndInSilence) {
    // Load is called without stepping the world, so the outcome has to stand when it returns.
    SkinLoader::Load({.js = "player.addVariable('a', 0, '');"});
    EXPECT_TRUE(SkinLoadState::skinLoadingError);
    EXPECT_TRUE(mistakes.empty());
}

TEST_F(SkinLoading, WhatLiesTooDeepIsLeftOut) {
    // The element after the deep branch shows that cutting the branch short does not end the
    // reading.
    Wear(Nested(1500) + Xml("after", "rectangle"));
    EXPECT_TRUE(Has("level20") && Has("after") && !Has("level1499"));
    EXPECT_TRUE(Told("deep in each other"));
}

TEST_F(SkinLoading, ANewerSkinOrTourCallsOffOneThatIsBeingBuilt) {
    std::string many;
    // So many elements keep the build from finishing in one step; StepUntil then stops as soon as
    // the first of them stands, in the middle of the build.
    for (int i = 0; i < 3000; i++) many += Xml("old", "rectangle");
    auto begin = [&] {
        SkinLoader::Load({.xml = Skin(Xml("root", "container", many))});
        ASSERT_TRUE(world.StepUntil([] { return Has("old"); }));
    };
    begin();
    ASSERT_TRUE(Loads({.xml = Skin(Xml("new", "rectangle"))}));
    // Gives a build that was not called off the time to add more of its elements.
    world.Run(0.2);
    EXPECT_EQ(Ids(), "new");

    begin();
    EventManager::onResetTour();
    SkinLoadState::ResetSkin();
    world.Run(0.2);
    EXPECT_EQ(Ids(), "");
    EXPECT_FALSE(SkinLoadState::Settled());
}

TEST_F(SkinLoading, TheTemplateAddsWhatTheSkinLacks) {
    auto part = [](auto id, std::string inner = {}) { return Xml(id, "container", inner); };
    // The merge goes by id. "extra" is new and is appended, while "bar" exists and takes nothing
    // from its namesake. Inside a hotspot "b" is added, and question_container is the one existing
    // child that is filled up, with "answer".
    ASSERT_TRUE(Loads({.xml = Skin(part("bar", Xml("ht", "hotspot", part("a") + part("question_container"))),
                                   Variable("both", "skin")),
                       .templateXml = Skin(part("extra") + part("bar", part("unwanted")) +
                                               Xml("ht", "hotspot",
                                                   part("a", part("unwanted")) + part("b") +
                                                       part("question_container", part("answer"))),
                                           Variable("both", "template") + Variable("added", "template"))}));
    // Loading only keeps the hotspot's merged node, so it has to be built by hand before its
    // children can be listed.
    SkinCreator::ProcessElement(SkinGlobals::hotspotXmlNodes.at("ht"), *SkinGlobals::HotspotHolder, nullptr);
    EXPECT_EQ(Ids(), "bar extra ht a question_container answer b");
    EXPECT_EQ(SkinVariables::GetValue("both") + " " + SkinVariables::GetValue("added"), "skin template");

    // A broken template costs only its additions; the skin itself still loads.
    EXPECT_TRUE(Loads({.xml = Skin(part("bar")), .templateXml = "<skin>"}));
    EXPECT_TRUE(Told("template can't be read"));
}

TEST_F(SkinLoading, TheScriptIsReadBeforeTheSkinStands) {
    auto translation = [](auto* text) {
        // Doubled braces are literal ones to fmt, and the single pair takes the text.
        return fmt::format(
            R"(player.addTranslations('{{"projectLanguage":"en","languages":["de"],"translations":{{"Map":["{}"]}}}}');)",
            text);
    };
    ProjectTranslation::tourLanguages["de"] = "Deutsch";
    // The skin's script wins over the XML for "name", and over the template's script for "Map".
    ASSERT_TRUE(Loads({.xml = Skin("", Variable("name", "from xml", "<expose>1</expose>")),
                       .js = "player.addVariable('name', 0, 'from script');\n" + translation("Karte"),
                       .templateJs = translation("Plan")}));
    EXPECT_EQ(SkinVariables::GetValue("name"), "from script");
    ProjectTranslation::SetLanguage("de");
    EXPECT_EQ(ProjectTranslation::GetTranslation("Map"), "Karte");
    ProjectTranslation::ResetTranslations();
}

TEST_F(SkinLoading, ASkinReachesNoFileOutsideItsTour) {
    const std::string& folder = TourState::loadingXmlPath;
    EXPECT_EQ(SkinGlobals::ResolveSkinUrl("a.png").Text(), folder + "skin/a.png");
    EXPECT_EQ(SkinGlobals::ResolveSkinUrl("../images/a.png").Text(), folder + "images/a.png");
    EXPECT_EQ(SkinGlobals::ResolveSkinUrl("https://example.org/a.png").Text(), "https://example.org/a.png");
    std::string own = (SkinTemplate::Folder() / "skin/a.png").string();
    EXPECT_EQ(SkinGlobals::ResolveSkinUrl(own).Text(), "file://" + own);
    // The last path begins with an allowed folder and leaves it only through its dots, so
    // comparing the beginning of the raw text would not be enough.
    for (std::string outside :
         {std::string("../../a.png"), std::string("file:///etc/passwd"), own + "/../../../../a.png"}) {
        EXPECT_EQ(SkinGlobals::ResolveSkinUrl(outside).Text(), "") << outside;
        EXPECT_TRUE(world.Logged("leaves its folder"));
    }

    Customization::Get().appSkinSettings.usePngForWebp = true;
    EXPECT_EQ(SkinGlobals::ResolveTourUrl("a/B.WEBP").Text(), folder + "a/B.png");
}

TEST_F(SkinLoading, TheTemplateIsWrittenOutOnceForEachVersionAndOnlyWhole) {
    // Runs the copying to its end under the given version and returns what the written file then
    // holds, or "none".
    auto extract = [&](const char* version) {
        AppInfo::appVersion = version;
        RoutineHandle copying = SkinGlobals::Build().StartRoutine(SkinTemplate::EnsureExtractedAsync());
        EXPECT_TRUE(world.StepUntil([&] { return !copying.Running(); }));
        return ReadFile(SkinTemplate::RootPath() / "skin/a.svg").value_or("none");
    };
    Path packaged = world.folder / "assets/skin-template";
    // The remark, the empty line, the leading space and the CRLF endings must not become part of a
    // file name.
    WriteFile(packaged / "manifest.txt", "# remark\r\n\r\n skin/a.svg\r\n");
    WriteFile(packaged / "skin/a.svg", "one");
    Folders::SetAssets(packaged.parent_path());
    EXPECT_EQ(extract("1"), "none");
    Customization::Get().appSkinSettings.writeSkinTemplateFiles = true;
    EXPECT_EQ(extract("1"), "one");
    EXPECT_EQ(SkinTemplate::Folder(), SkinTemplate::RootPath());

    WriteFile(packaged / "skin/a.svg", "two");
    // The version decides, not the content: the changed package is ignored until the version
    // changes.
    EXPECT_EQ(extract("1"), "one");
    EXPECT_EQ(extract("2"), "two");

    WriteFile(packaged / "manifest.txt", "missing.svg");
    // The failed copy leaves the earlier file in place, but Folder goes back to the packaged
    // template.
    EXPECT_EQ(extract("3"), "two");
    EXPECT_TRUE(world.Logged("not written out"));
    EXPECT_EQ(SkinTemplate::Folder(), packaged);
    WriteFile(SkinTemplate::RootPath() / ".lock", "");
    EXPECT_EQ(SkinTemplate::Folder(), SkinTemplate::RootPath());
    Folders::SetAssets(TestPaths::assets);
}

} // namespace
} // namespace lumora
