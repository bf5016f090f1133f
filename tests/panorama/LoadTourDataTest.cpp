/*
 * Checks how the nodes of a tour are opened, left and returned to, above all when something goes
 * wrong on the way. A test alters the tour's data or files, asks for a node and steps frames until
 * the loader has arrived or given up. It then compares the state that the loader shares with the
 * rest of the program: the current and the awaited node, the visits, the fade and the tiles of the
 * cube. The messages keep the titles shown to the user and the function behind "try again", and
 * the log tells the reason.
 */
#include "panorama/LoadTourData.h"

#include "engine/net/HttpTransfer.h"
#include "foundation/ports/GuidedSession.h"
#include "foundation/values/ViewAngles.h"
#include "panorama/NodeWorld.h"
#include "panorama/QuadHandler.h"
#include "state/skin/SkinEvents.h"
#include "state/tour/Navigator.h"
#include "state/tour/NodeMedia.h"
#include "state/tour/NodeObjects.h"
#include "support/WebServer.h"
#include "xr/devices/XRManager.h"

namespace lumora {

namespace {

constexpr glm::u8vec3 red{255, 0, 0}, green{0, 255, 0};

// Starts with two nodes. Red has a starting direction of its own and green has none, so a pan of
// 90 shows that the values of red were used.
class LoadTourDataTest : public NodeWorld {
protected:
    LoadTourDataTest() {
        tour.AddNode("red", red, {{"userdata_title", "The red room"}, {"view_start_pan", "90"}});
        tour.AddNode("green", green, {{"userdata_title", "The green room"}});
    }
    // These functions are static, and the test of pictures and films stores one that refers to its
    // local variables. They have to go before another test opens a node.
    ~LoadTourDataTest() {
        NodeMedia::showImage = NodeMedia::showVideo = nullptr;
        NodeMedia::showPanoramaVideo = nullptr;
    }

    /// The number of tiles that have their picture.
    size_t Tiles() const {
        // Tiles that exist but still wait for their picture, or have failed, are not counted.
        return std::ranges::count_if(CubeBuilder::Tiles(), [](auto* tile) { return tile->Picture() != nullptr; });
    }
    // Lets the same painted files come over HTTP, so that a test can count, change or refuse the
    // requests. Call it before the first node opens.
    void ComeFrom(WebServer& server) {
        server.ServeFolder(tour.Picture("red", 0).parent_path());
        TourState::SetTour(Address::OfTour(server.Address()));
    }
    // Repeated attempts count as well, since each request is listed by its path.
    static long Asked(const WebServer& server, const std::string& path) {
        return std::ranges::count(server.Requests(), path, &WebServer::Request::target);
    }
};

} // namespace

TEST_F(LoadTourDataTest, OneNodeAfterTheOther) {
    std::vector<std::string> told;
    // Node and title are joined without a space, so the expected entry is "redThe red room".
    auto changed = EventManager::onTourNodeChanged.Add([&](auto& node, auto& title) { told.push_back(node + title); });
    auto complete = EventManager::onTourExtrasLoaded.Add([&](auto& node, auto&) { told.push_back(node); });
    // Other sources may be reported here too. The one of interest is sent when a node is left.
    auto leaving = SkinEvents::onActionSource.Add([&](auto& source) {
        if (source == "reload") told.push_back(source);
    });

    ASSERT_TRUE(Opens("red")) << world.LogText();
    // One tile for each of the six faces of the cube.
    EXPECT_EQ(Tiles(), 6u);
    EXPECT_NEAR(GetCameraPan(), 90, 0.01);

    // Stands for something that belongs to the red room. The reference becomes empty when the
    // object is destroyed, which leaving the room has to do.
    Ref<Object> placed = Object::Create("picture in the red room", *NodeObjects::DummyBoth);
    NodeObjects::Place(*placed);
    // The pan that is asked for decides the direction on arrival.
    ASSERT_TRUE(Opens("green", "-45"));
    EXPECT_EQ(Tiles(), 6u);
    EXPECT_NEAR(GetCameraPan(), -45, 0.01);
    EXPECT_FALSE(placed);
    EXPECT_EQ(NodeState::previousTourNode, "red");
    // For each node the change is told before its extras are loaded. "reload" stands between the
    // two nodes and not before the first, because nothing was left then.
    EXPECT_EQ(told, (std::vector<std::string>{"redThe red room", "red", "reload", "greenThe green room", "green"}));
    EXPECT_TRUE(messages.titles.empty());
}

TEST_F(LoadTourDataTest, ANodeWithoutPicturesLeavesTheUserWhereHeWas) {
    ASSERT_TRUE(Opens("red"));
    // The files of red go as well, after it has been opened. So the way back cannot depend on
    // reading them again.
    for (auto* node : {"red", "green"}) tour.LosePictures(node);
    std::string failed;
    auto listening = EventManager::onTourNodeFailed.Add([&](auto& node, auto&) { failed = node; });

    LoadTourData::OpenPanorama("green");
    ASSERT_TRUE(world.StepUntil([&] { return !failed.empty(); }));
    ASSERT_TRUE(Arrives("red"));
    EXPECT_NEAR(GetCameraPan(), 90, 0.01);
    EXPECT_EQ(messages.titles, std::vector<std::string>{"The green room did not load"});
    EXPECT_TRUE(world.Logged("No picture of node green has come"));
    EXPECT_FALSE(TourState::IsVisited(TourState::currentTourXml, 1));
    // The way back is the same as before.
    EXPECT_EQ(SkinLoadState::nodesVisited, std::set<std::string>{"red"});
    EXPECT_EQ(SkinLoadState::nodesVisitOrder, std::vector<std::string>{"red"});
    // The failed step does not count: green is not a previous node, and neither is red itself.
    EXPECT_EQ(NodeState::previousTourNode, "");

    tour.Paint("green", green);
    // Trying again asks for green once more, and now its pictures are there.
    messages.tryAgain();
    EXPECT_TRUE(Arrives("green"));
}

TEST_F(LoadTourDataTest, AServerThatNeverAnswersIsNotWaitedForWithEveryTile) {
    ASSERT_TRUE(Opens("red"));
    // With a width of 32 and tiles of 8 there are 4 by 4 tiles on a face, which makes 96 for the
    // whole cube.
    TourState::open.tileLevels["green"] = {
        .widths = {32}, .heights = {32}, .widthFactors = {1}, .patterns = {"%c_%x_%y.png"}};
    TourState::open.panoDict["green"].Set("input_leveltilesize", "8");
    WebServer server;
    server.Handle([](auto&) { return WebServer::Answer{.delay = 1000}; });
    TourState::SetTour(Address::OfTour(server.Address()));
    // Shortens the wait for all transfers, as the value is static. The check after it is an
    // EXPECT, so that a failure still reaches the line that puts the value back.
    HttpTransfer::patience = 1;
    LoadTourData::OpenPanorama("green");
    EXPECT_TRUE(world.StepUntil([&] { return !messages.titles.empty(); }));
    HttpTransfer::patience = 30;
    EXPECT_EQ(messages.titles, std::vector<std::string>{"The green room did not load"});
    EXPECT_TRUE(world.Logged("No picture of node green has come"));
    EXPECT_EQ(NodeState::currentNodeId, "red");
    // Twelve requests, and six more for each second that a busy machine loses.
    EXPECT_LT(server.Requests().size(), 96u / 2);
}

TEST_F(LoadTourDataTest, APlaceOfAKindThatCannotBeShownLeadsBackUnlessSomethingStandsInIt) {
    // Without a tile size neither node has panorama images that could be shown.
    for (auto* node : {"red", "green"}) TourState::open.panoDict[node].Set("input_tilesize", "");
    ASSERT_TRUE(Opens("green")) << "there is no place to go back to";
    tour.AddNode("blue", {0, 0, 255});
    ASSERT_TRUE(Opens("blue"));
    LoadTourData::OpenPanorama("red");
    // The first title came from green, which stayed open for lack of a way back. The second comes
    // from red, which leads back to blue.
    ASSERT_TRUE(world.StepUntil([&] { return messages.titles.size() == 2; }));
    EXPECT_TRUE(Arrives("blue"));
    EXPECT_EQ(messages.titles, std::vector<std::string>(2, "This place can't be shown here"));

    // A model is enough to make the room a place. It opens without a third message, though the log
    // still notes the absence of panorama images.
    TourState::open.modelDict["red"].emplace_back().Set("file", "room.glb");
    EXPECT_TRUE(Opens("red"));
    EXPECT_EQ(messages.titles.size(), 2u);
    EXPECT_TRUE(world.Logged("doesn't contain panorama images"));
}

TEST_F(LoadTourDataTest, AFirstPlaceThatLeadsOnToNowhereStaysOpen) {
    // Takes over as navigator and counts how often the loader falls back to the menu.
    struct Menu : Navigator {
        Menu() { PlugIn(); }
        void ShowMenu(bool) override { calls++; }
        int calls = 0;
    } menu;
    tour.LosePictures("green");
    std::string next = "cellar";
    auto script = EventManager::onTourExtrasLoaded.Add([&](auto&, auto&) {
        // The name is taken out before the node is opened, so the script leads on once. Otherwise
        // the return to red would start it again.
        if (!next.empty()) LoadTourData::OpenPanorama(std::exchange(next, {}));
    });
    // The cellar does not exist in the tour. Red stays open, the user is told, and the menu is not
    // needed.
    EXPECT_TRUE(Opens("red"));
    EXPECT_EQ(messages.titles, std::vector<std::string>{"The place is not there"});
    EXPECT_EQ(menu.calls, 0);
    EXPECT_TRUE(world.Logged("cellar"));

    // The second round starts from an empty tour, so both nodes are added again. This time the
    // next node exists but has no pictures, so it fails later, during loading.
    LoadTourData::ResetTour();
    SkinLoadState::MarkSkinLoadSettled(false);
    tour.AddNode("red", red);
    tour.AddNode("green", green);
    tour.LosePictures("green");
    next = "green";
    LoadTourData::OpenPanorama("red");
    ASSERT_TRUE(world.StepUntil([&] { return messages.titles.size() == 2; }));
    EXPECT_TRUE(Arrives("red"));
    EXPECT_TRUE(world.Logged("No picture of node green has come"));
}

TEST_F(LoadTourDataTest, OnlyPlacesThatWereSeenAreStepsOnTheWay) {
    tour.AddNode("blue", {0, 0, 255});
    tour.LosePictures("blue");
    // The attic is among the visited places but not on the way, so the two lists can be told apart
    // below.
    SkinLoadState::SetVisits({"attic"}, {}); // a place from which the user has gone back
    ASSERT_TRUE(Opens("red"));
    ASSERT_TRUE(Opens("green"));
    LoadTourData::OpenPanorama("blue");
    ASSERT_TRUE(world.StepUntil([&] { return !messages.titles.empty(); }));
    ASSERT_TRUE(Arrives("green"));
    EXPECT_TRUE(world.Logged("No picture of node blue has come"));
    // Loading the open node anew is not a step: green is not added to the way twice, and the
    // previous node remains red.
    LoadTourData::OpenPanorama("green", {}, true);
    ASSERT_TRUE(Arrives("green"));
    EXPECT_EQ(SkinLoadState::nodesVisitOrder, (std::vector<std::string>{"red", "green"}));
    // Blue is missing from both lists because its pictures did not come.
    EXPECT_EQ(SkinLoadState::nodesVisited, (std::set<std::string>{"red", "green", "attic"}));
    EXPECT_EQ(NodeState::previousTourNode, "red");
}

TEST_F(LoadTourDataTest, ATourWhoseFirstPlaceShowsNothingBeginsAtAnotherOrIsLeft) {
    struct Menu : Navigator {
        Menu() { PlugIn(); }
        // The answer tells the loader whether there was a menu to go to. Without one it has to
        // deal with the failure itself.
        bool GiveUpTour(const std::string& reason) override {
            told = reason;
            return exists;
        }
        bool exists = true;
        std::string told;
    } menu;
    tour.LosePictures("red");
    LoadTourData::OpenPanorama("red");
    // There is no node to go back to, so the loader takes the other one of the tour.
    ASSERT_TRUE(Arrives("green"));
    EXPECT_EQ(messages.titles, std::vector<std::string>{"The red room did not load"});
    EXPECT_EQ(SkinLoadState::nodesVisited, std::set<std::string>{"green"});
    // Joined, both have to be empty: there is no previous node, and the tour was not given up.
    EXPECT_EQ(NodeState::previousTourNode + menu.told, "");

    // Now neither node has pictures. With a menu the tour is left and no message is added to the
    // one from before. Without a menu a second message appears.
    for (bool hasMenu : {true, false}) {
        LoadTourData::ResetTour();
        SkinLoadState::MarkSkinLoadSettled(false);
        for (auto* node : {"red", "green"}) {
            tour.AddNode(node, red);
            tour.LosePictures(node);
        }
        menu.exists = hasMenu;
        LoadTourData::OpenPanorama("red");
        EXPECT_TRUE(world.StepUntil([&] { return !menu.told.empty(); }));
        // The reason is taken out, so the wait in the next round does not end at once with the old
        // text.
        EXPECT_EQ(std::exchange(menu.told, {}), "Its pictures are not where they should be.");
        EXPECT_EQ(messages.titles.size(), hasMenu ? 1u : 2u);
    }
    // After the round without a menu, the first node is opened even though its pictures are
    // missing.
    EXPECT_TRUE(Arrives("red")) << "there is no other place at all";
    EXPECT_TRUE(world.Logged("No picture of node red has come"));
}

TEST_F(LoadTourDataTest, ALinkThatLeadsNowhereChangesNothing) {
    ASSERT_TRUE(Opens("red"));
    LoadTourData::OpenPanorama("cellar");
    // No frame has run since the call. The unknown node is refused at once, before the view starts
    // to fade.
    EXPECT_EQ(StateManager::fadeState, FadeState::Visible);
    EXPECT_EQ(messages.titles, std::vector<std::string>{"The place is not there"});
    LoadTourData::OpenPanorama("green");
    LoadTourData::OpenPanorama("cellar");
    // A wrong link does not push aside a node that is already on its way.
    EXPECT_EQ(NodeState::nodeToLoad, "green");
    EXPECT_TRUE(Arrives("green"));
    EXPECT_TRUE(world.Logged("cellar"));
}

TEST_F(LoadTourDataTest, WithoutAnOpenNodeALinkThatLeadsNowhereEndsInTheMenuUnlessATourIsComing) {
    struct Menu : Navigator {
        Menu() { PlugIn(); }
        void ShowMenu(bool) override { calls++; }
        int calls = 0;
    } menu;
    // While the XML of a tour is loading, a new place is about to come, and the menu would get in
    // its way.
    StateManager::tourLoadPhase = TourLoadPhase::LoadingXml;
    LoadTourData::OpenPanorama("cellar");
    EXPECT_TRUE(menu.calls == 0 && StateManager::IsLoadingTourXml());
    StateManager::tourLoadPhase = TourLoadPhase::Idle;
    LoadTourData::OpenPanorama("cellar");
    EXPECT_EQ(menu.calls, 1);
    EXPECT_TRUE(world.Logged("cellar"));
}

TEST_F(LoadTourDataTest, ATourThatIsLeftWhileANodeLoadsIsLeftWhole) {
    LoadTourData::OpenPanorama("red");
    // One frame lets the loading begin, so that the reset hits it halfway.
    world.Step();
    LoadTourData::ResetTour();
    // Gives whatever might still be running the time to finish and to write into the state that
    // was reset.
    world.Run(1);
    EXPECT_FALSE(NodeState::nodesLoading || NodeState::tourLoaded);
    EXPECT_EQ(NodeState::nodeToLoad + NodeState::currentNodeId, "");
    EXPECT_EQ(StateManager::tourLoadPhase, TourLoadPhase::Idle);
}

TEST_F(LoadTourDataTest, TheNewestWishCounts) {
    LoadTourData::OpenPanorama("red");
    world.Step();
    LoadTourData::OpenPanorama("green");
    EXPECT_TRUE(Arrives("green"));
    // Pictures of red that arrive late would show up in this time, either as the current node or
    // as more than six tiles.
    world.Run(3);
    EXPECT_EQ(NodeState::currentNodeId, "green");
    EXPECT_EQ(Tiles(), 6u);
}

TEST_F(LoadTourDataTest, WhoeverIsLedFollowsTheGuideAlone) {
    struct Led : GuidedSession {
        Led() { PlugIn(); }
        // Reports a user who has joined a session and follows its guide.
        SessionStatus Status() const override { return {.available = true, .joined = true, .following = true}; }
    } session;
    LoadTourData::OpenPanorama("red", {}, false, PanoramaCaller::Session);
    ASSERT_TRUE(Arrives("red"));
    // Without a caller named, the request counts as the user's own and is dropped at once: no fade
    // begins and no node is awaited.
    LoadTourData::OpenPanorama("green");
    EXPECT_EQ(StateManager::fadeState, FadeState::Visible);
    EXPECT_TRUE(NodeState::nodeToLoad.empty());

    tour.LosePictures("green");
    LoadTourData::OpenPanorama("green", {}, false, PanoramaCaller::Session);
    ASSERT_TRUE(world.StepUntil([&] { return !messages.titles.empty(); }));
    ASSERT_TRUE(Arrives("red"));
    EXPECT_TRUE(world.Logged("No picture of node green has come"));
    tour.Paint("green", green);
    // The second attempt has to keep the session as its caller. As a wish of the user it would be
    // refused like the one above.
    messages.tryAgain();
    EXPECT_TRUE(Arrives("green")) << "the guide is there";
}

TEST_F(LoadTourDataTest, TheWayBackNeedsNoConnection) {
    WebServer server;
    ComeFrom(server);
    ASSERT_TRUE(Opens("red"));
    ASSERT_TRUE(Opens("green"));
    for (auto* node : {"red", "green"}) {
        EXPECT_TRUE(Opens(node));
        EXPECT_EQ(Tiles(), 6u);
        // The file was requested when the node first opened. The count is still one, so the second
        // visit took it from memory.
        EXPECT_EQ(Asked(server, fmt::format("/{}_0.png", node)), 1);
    }
    EXPECT_TRUE(messages.titles.empty());
}

TEST_F(LoadTourDataTest, TheRightEyeGetsItsPicturesWithAHeadset) {
    // Red holds the pictures for the left eye and green those for the right.
    TourState::open.eyeNodePairs = {{"red", "green"}};
    ASSERT_TRUE(Opens("red"));
    EXPECT_EQ(Tiles(), 6u);
    XRManager::The().StartXR();
    auto layers = [] {
        std::map<int, int> counts;
        // Tiles without a picture are counted under -1. The comparison therefore holds only when
        // all twelve have theirs.
        for (auto* tile : CubeBuilder::Tiles()) counts[tile->Picture() ? tile->GetObject().Layer() : -1]++;
        return counts;
    };
    EXPECT_TRUE(world.StepUntil([&] {
        return layers() == std::map<int, int>{{Layer::LeftEye, 6}, {Layer::RightEye, 6}};
    }));
    EXPECT_EQ(NodeState::TilesShown(), 12);
}

TEST_F(LoadTourDataTest, NodesWithOneBackgroundShareTheCubeUnlessTilesAreMissingOrNewOnesAreWanted) {
    for (auto* node : {"red", "green"}) TourState::open.panoDict[node].Set("userdata_tags", "backgroundid=room");
    auto firstTile = [] { return Ref<QuadHandler>(CubeBuilder::Tiles().front()); };
    // Red opens with a gap in its cube. Green must not take that cube over, although the tags name
    // the same background, and gets six tiles of its own.
    std::filesystem::remove(tour.Picture("red", 3));
    ASSERT_TRUE(Opens("red"));
    EXPECT_TRUE(world.Logged("red_3.png"));
    ASSERT_TRUE(Opens("green"));
    EXPECT_EQ(Tiles(), 6u);

    auto tile = firstTile();
    // The cube of green is complete, so red can use it: the view does not fade, and the first tile
    // is still the same object.
    LoadTourData::OpenPanorama("red");
    EXPECT_EQ(StateManager::fadeState, FadeState::Visible);
    EXPECT_TRUE(Arrives("red") && tile);

    // A forced reload builds the tiles anew even with the same background, so the reference to the
    // old tile becomes empty.
    LoadTourData::OpenPanorama("green", {}, true);
    EXPECT_TRUE(Arrives("green") && !tile);
}

TEST_F(LoadTourDataTest, NodesThatLeadOnInACircleDoNotStopTheFrames) {
    // Each arrival asks for the other node from within the event. Were such a wish followed
    // without a pause, the next Step would not return.
    auto leading = EventManager::onTourNodeChanged.Add(
        [](auto& node, auto&) { LoadTourData::OpenPanorama(node == "red" ? "green" : "red"); });
    LoadTourData::OpenPanorama("red");
    world.Step();
    EXPECT_EQ(NodeState::currentNodeId, "green");
    // With the script gone, the last wish, which was for red, is carried out and the circle ends.
    leading.End();
    EXPECT_TRUE(Arrives("red"));
}

TEST_F(LoadTourDataTest, TilesThatFailDoNotHoldTheViewAndComeWhenTheServerIsBack) {
    WebServer server;
    ComeFrom(server);
    // A 404 is final, while a 503 may pass. The first tile is given up and the next two are tried
    // again.
    server.Serve("/red_0.png", {.status = 404});
    for (auto* path : {"/red_1.png", "/red_2.png"}) server.Serve(path, {.status = 503});
    ASSERT_TRUE(Opens("red"));
    // Faces 3, 4 and 5 have come. That is enough to open the node without a message.
    EXPECT_EQ(Tiles(), 3u);
    EXPECT_TRUE(world.Logged("Error loading"));
    EXPECT_TRUE(messages.titles.empty());

    auto tiles = CubeBuilder::Tiles();
    ASSERT_TRUE(world.StepUntil([&] { return tiles[1]->WaitsForConnection() && tiles[2]->WaitsForConnection(); }));
    // The first request and three repeats, after which the tile waits for the connection.
    EXPECT_EQ(Asked(server, "/red_1.png"), 4);

    for (int face : {1, 2})
        server.Serve(fmt::format("/red_{}.png", face), {.body = *ReadFile(tour.Picture("red", face))});
    // The two that waited join the three from before. The limit leaves time for the tiles to try
    // again by themselves.
    EXPECT_TRUE(world.StepUntil([&] { return Tiles() == 5; }, 11));
    EXPECT_EQ(NodeState::TilesShown(), 5);
    // A tile that has failed for good counts as done, so all six are loaded though five are shown.
    EXPECT_EQ(NodeState::imagesLoaded, 6);
    EXPECT_EQ(Asked(server, "/red_0.png"), 1);
}

TEST_F(LoadTourDataTest, ANodeWithSenselessSizesOpensWithoutACube) {
    TourState::open.tileLevels["red"] = {.widths = {4000}, .heights = {4000}, .patterns = {"%c.png"}};
    // A tile size of 1 would mean 4000 by 4000 tiles for each face, and 0 cannot be divided by.
    // The node has to open in each case, with no tiles.
    for (auto* tileSize : {"0", "1", "0.0001", ""}) {
        TourState::open.panoDict["red"].Set("input_leveltilesize", tileSize);
        EXPECT_TRUE(Opens("red"));
        EXPECT_TRUE(CubeBuilder::Tiles().empty());
    }
    EXPECT_TRUE(world.Logged("doesn't contain panorama images"));
}

TEST_F(LoadTourDataTest, PicturesAndFilmsStandInTheirPlacesForBothEyes) {
    TourState::open.eyeNodePairs = {{"red", "green"}};
    // The same text serves as id and address, so the entries for the two eyes can be matched by
    // it. A distance can be part of the id, as 3.5 is here.
    auto at = [](const char* id, const char* pan) {
        Record record;
        for (auto* key : {"id", "url", "x_url"}) record.Set(key, id);
        record.Set("pan", pan);
        return record;
    };
    TourState::open.imageDict = {{"red", {at("map_distance3.5_x", "359")}}, {"green", {at("map_distance3.5_x", "2")}}};
    TourState::open.videoDict = {{"red", {at("film", "89")}}, {"green", {at("film", "91")}}};
    TourState::open.panoDict["red"].Set("input_video_url", "round.mp4");
    std::map<std::string, MediaPlace> places;
    // One function serves pictures and films and notes each place under its name, made of the
    // kind, the node and the index in its list.
    NodeMedia::showImage = NodeMedia::showVideo = [&](const MediaPlace& place) {
        places[place.name] = place;
        return &Object::Create("medium");
    };
    NodeMedia::showPanoramaVideo = [](auto&, auto&) {};

    ASSERT_TRUE(Opens("red"));
    // The picture stands once for each eye, and the film once for both.
    EXPECT_EQ(places.size(), 3u);
    EXPECT_EQ(places["mediaImage_red_0"].linkedName, "mediaImage_green_0");
    EXPECT_EQ(places["mediaImage_red_0"].distance, 3.5f);
    EXPECT_EQ(NodeObjects::DummyRight->Child("mediaImage_green_0")->Layer(), Layer::RightEye);
    EXPECT_NEAR(places["mediaVideo_red_0"].distance, 1.77, 0.01);
    // The film is at 89 degrees for the left eye and 91 for the right. It is shown midway, at 90,
    // which points along negative x.
    EXPECT_NEAR(NodeObjects::DummyBoth->Child("mediaVideo_red_0")->Forward().x, -1, 1e-5);
    EXPECT_TRUE(NodeState::panoramaVideo);

    // The film stood nearer. At one distance the tour's order decides.
    EXPECT_GT(places["mediaVideo_red_0"].order, places["mediaImage_red_0"].order);
    TourState::open.imageDict["green"] = {at("soft edges", "89")};
    TourState::open.imageDict["green"][0].Set("x_order", "1");
    // The nodes are no longer a pair, so green opens alone with the media of its own lists.
    TourState::open.eyeNodePairs = {{"red"}, {"green"}};
    ASSERT_TRUE(Opens("green"));
    EXPECT_LT(places["mediaVideo_green_0"].order, places["mediaImage_green_0"].order);
}

} // namespace lumora
