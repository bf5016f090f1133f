/*
 * Loads tours and skins from a local web server and checks which file is taken, what comes with a
 * skin, what the author is told and how failing or slow answers are handled. The fixture's
 * callbacks store what the loader reports; Load and LoadSkin start a request and step the device
 * until such a report is there. Tour, skin state and placeholders are static, so whatever a test
 * changes there has to be put back afterwards.
 */
#include "tour/TourFileLoader.h"

#include "state/skin/SkinLoadState.h"
#include "state/skin/SkinPlaceholders.h"
#include "state/tour/TourState.h"
#include "support/FreshDevice.h"
#include "support/WebServer.h"

#include <gtest/gtest.h>

#include <map>
#include <mutex>

namespace lumora {

namespace {

struct TourFileLoaderTest : testing::Test {
    TourFileLoaderTest() {
        // Success and failure go into the same list, so that Load can wait for either; the prefix
        // tells them apart.
        loader.onTourXmlLoaded.Add(loader, [this](auto& xml) { answers.push_back(xml); });
        loader.onTourXmlFailed.Add(loader, [this](auto& error) { answers.push_back("failed: " + error.ForLog()); });
        loader.onSkinLoaded.Add(loader, [this](auto& files) { skin = files; });
    }
    ~TourFileLoaderTest() override {
        TourState::Reset();
        SkinLoadState::ResetSkin();
    }

    // Old answers are cleared first, or the wait would end at once with the one from the call
    // before. The tour has to be set before the load, which is given that address.
    std::string Load(const std::string& folder, const std::string& file) {
        answers.clear();
        TourState::SetTour(Address::OfTour(server.Address(folder) + file));
        loader.Load(TourState::tour);
        return world.StepUntil([&] { return !answers.empty(); }) ? answers.back() : "no answer";
    }
    // Expects a report even for a skin that cannot be had; its xml is then empty.
    SkinFiles LoadSkin(const std::string& path, bool isNamed = false) {
        skin.reset();
        TourFileLoader::LoadSkinFiles(TourState::Named(server.Address(path)), isNamed);
        EXPECT_TRUE(world.StepUntil([&] { return skin.has_value(); }));
        return skin.value_or(SkinFiles());
    }

    WebServer server;
    FreshDevice world;
    TourFileLoader& loader = Object::Create("Loader").Add<TourFileLoader>();
    std::vector<std::string> answers;
    std::optional<SkinFiles> skin;
};

TEST_F(TourFileLoaderTest, TheInformationFileMayNameAnotherFileBesideIt) {
    struct Case {
        const char *info, *asked, *answer;
    };
    // A name that leaves the folder, plainly or as %2F, is ignored in favour of the file asked
    // for, and so are the name of a missing file and broken JSON. With nothing asked for and
    // nothing named, tour.xml is loaded.
    const Case cases[] = {
        {R"({"configuration": "b.xml"})", "a.xml", "B"},
        {R"({"configuration": "b.xml"})", "missing.xml", "B"},
        {R"({"configuration": "missing.xml"})", "a.xml", "A"},
        {R"({"configuration": "../secret.xml"})", "a.xml", "A"},
        {R"({"configuration": "..%2Fsecret.xml"})", "a.xml", "A"},
        {R"({"configuration": "b.xml"})", "", "B"},
        {"{}", "", "usual"},
        {R"({"configuration": "b.x)", "a.xml", "A"},
    };
    server.Serve("/t/a.xml", {"A"});
    server.Serve("/t/b.xml", {"B"});
    server.Serve("/t/tour.xml", {"usual"});
    server.Serve("/secret.xml", {"secret"});
    for (auto& [info, asked, answer] : cases) {
        server.Serve("/t/gginfo.json", {info});
        EXPECT_EQ(Load("/t/", asked), answer) << info;
    }
    EXPECT_TRUE(TourState::ggInfoReady);
    EXPECT_FALSE(TourState::hasVedezInfo);
    // The broken information from the last case is still served, so nothing stands in for the
    // missing file, not even the usual tour.xml.
    EXPECT_EQ(Load("/t/", "missing.xml"), "failed: the server answers with status 404");
}

TEST_F(TourFileLoaderTest, ASkinComesWithItsScriptAndTemplateOrFromTheFallback) {
    server.Serve("/t/skin/skin.xml", {"\xEF\xBB\xBF<skin/>"});
    server.Serve("/t/skin.js", {"script"});
    server.Serve("/t/skin/skin-template.js", {"template"});
    // No pano.xml is served, so this load fails, but it sets the tour whose folder holds the
    // skins.
    Load("/t/", "pano.xml");

    std::string mistakes;
    Subscription listening = EventManager::onAuthorError.Add([&](auto& text) { mistakes += text; });
    EXPECT_EQ(LoadSkin("/t/skin.xml").xml, "");
    EXPECT_EQ(SkinLoadState::skinPath, server.Address("/t/skin/"));
    EXPECT_EQ(mistakes, "") << "a tour needs none";
    // A status of 503 is reported even without isNamed, while a 404 is reported only with it.
    server.Serve("/t/busy.xml", {.status = 503});
    EXPECT_EQ(LoadSkin("/t/busy.xml").xml, "");
    EXPECT_EQ(mistakes, "The skin (busy.xml) is left out: the server answers with status 503");
    mistakes.clear();
    LoadSkin("/t/night.xml", true);
    EXPECT_EQ(mistakes, "The skin (night.xml) is left out: the server answers with status 404");
    // An HTML page in place of the skin counts as no skin, so the fallback path is tried.
    server.Serve("/t/other.xml", {"<!DOCTYPE html><html>There is no such page</html>"});

    Customization::Get().appSkinSettings.fallbackSkinPath = "skin/skin.xml";
    SkinFiles files = LoadSkin("/t/other.xml");
    EXPECT_EQ(std::tie(files.xml, files.js, files.jsName, files.templateJs),
              std::tuple("<skin/>", "script", "skin.js", "template"));

    // On the disk, the script beside it tells that there is meant to be one.
    const Path folder = Folders::Data() / "exported";
    WriteFile(folder / "skin.js", "");
    TourState::SetTour(Address::OfTour("file://" + (folder / "pano.xml").string()));
    mistakes.clear();
    TourFileLoader::LoadSkinFiles(TourState::Named("skin.xml"));
    EXPECT_TRUE(world.StepUntil([&] { return !mistakes.empty(); }));
    EXPECT_EQ(mistakes, "The skin is left out: there is skin.js, but no skin.xml");

    // The skin is never built, so the program stops waiting for it after a minute.
    world.Run(61);
    EXPECT_TRUE(SkinLoadState::Settled());
    EXPECT_TRUE(world.Logged("force-clearing"));
}

TEST_F(TourFileLoaderTest, ItsAuthorHearsOnceOfMarksWhoseSoundsWaitForTheSkinsScript) {
    Load("/t/", "pano.xml");
    SkinPlaceholders::nodeOrder = {"quay", "pier"};
    TourState::open.audioDict["pier"].emplace_back().Set("loop", "-1");
    // Only pier has a sound, and bell is its first mark, so of the three marks bell is the one to
    // be named.
    for (auto [node, id] : {std::pair("quay", "sign"), {"pier", "bell"}, {"pier", "horn"}}) {
        Record& mark = TourState::open.hotspotsDict[node].emplace_back();
        for (auto [key, value] : {std::pair("id", id), {"skinid", "ht_sound"}, {"x_mode", "none"}})
            mark.Set(key, value);
    }
    std::vector<std::string> mistakes;
    Subscription listening = EventManager::onAuthorError.Add([&](auto& text) { mistakes.push_back(text); });
    server.Serve("/t/mute.js", {"player.setVolume(1);"});
    LoadSkin("/t/mute.xml");
    // That nothing is reported can only be seen by giving it time.
    world.Run(1);
    EXPECT_TRUE(mistakes.empty());
    server.Serve("/t/skin.js", {"player.playSound(\"Bell\", 1);"});
    LoadSkin("/t/skin.xml");
    EXPECT_TRUE(world.StepUntil([&] { return !mistakes.empty(); }));
    EXPECT_TRUE(mistakes.at(0).starts_with("The mark \"bell\" does nothing"));
    EXPECT_EQ(mistakes.size(), 1u);
    SkinPlaceholders::Reset();
}

TEST_F(TourFileLoaderTest, AServerThatFailsOnceIsAskedAgainAndASlowOneIsWaitedFor) {
    std::mutex mutex;
    std::map<std::string, int> asked;
    server.Handle([&](auto& request) -> WebServer::Answer {
        std::lock_guard lock(mutex);
        // Each address fails at its first request, so the loads below succeed only if the loader
        // asks again.
        if (++asked[request.target] == 1) return {.status = 503};
        return {.body = "<" + request.target + "/>"};
    });
    EXPECT_EQ(Load("/t/", "a.xml"), "</t/a.xml/>");
    SkinFiles files = LoadSkin("/t/skin.xml");
    EXPECT_EQ(files.xml, "</t/skin.xml/>");
    EXPECT_EQ(files.js, "</t/skin.js/>");

    server.Serve("/slow/a.xml", {.body = std::string(40000, ' '), .duration = 1});
    EXPECT_EQ(Load("/slow/", "a.xml").size(), 40000u);
    // This answer stays the same however often it is asked for, so the failure is reported in the
    // end.
    server.Serve("/t/b.xml", {.status = 500});
    EXPECT_EQ(Load("/t/", "b.xml"), "failed: the server answers with status 500");
}

TEST_F(TourFileLoaderTest, OnlyRelativePicturesOfATemplateMove) {
    std::string xml = TourFileLoader::RewriteTemplateImagePaths(
        "<s><a><image> a.png </image></a><imageover>/b.png</imageover><imageactive>C:/c.png</imageactive>"
        "<image>data:image/png;base64,YWJj</image></s>",
        "/t/");
    // The bracket in front shows that nothing was added before /b.png, C:/c.png and the data
    // address, while a.png loses its blanks and gains /t/.
    for (auto* path : {">/t/a.png<", ">/b.png<", ">C:/c.png<", ">data:image"})
        EXPECT_NE(xml.find(path), xml.npos) << xml;
}

} // namespace
} // namespace lumora
