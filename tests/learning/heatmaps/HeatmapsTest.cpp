/*
 * Records where a visitor's head points and checks the counts, the files they are saved in and the
 * pictures and page made from them. The fixture builds a tour with a white and a black place,
 * turns recording on and starts the manager; Look then turns the head and lets frames pass, and
 * SamplesAt makes the manager save and reads the count of one cell back from the disk. Settings,
 * preferences and the storage path are shared state, which is why each test sets what it needs
 * before it looks.
 */
#include "foundation/ports/GuidedSession.h"
#include "foundation/values/TimeTexts.h"
#include "learning/heatmaps/HeatmapDataStorage.h"
#include "learning/heatmaps/HeatmapSessionManager.h"
#include "panorama/NodeWorld.h"
#include "support/TestDisplay.h"

#include <nlohmann/json.hpp>

namespace lumora {
namespace {

// A base of its own, listed before NodeWorld: bases are built in order and destroyed in reverse,
// so the display is there before the world and outlives it.
struct HeatmapDisplay {
    TestDisplay display{64, 36};
};

struct Heatmaps : HeatmapDisplay, NodeWorld {
    Heatmaps() {
        StorageManager::preferredStoragePath = (world.folder / "Tours/").string();
        // The title holds signs that neither a file name nor a page may take as they are. The
        // picture test expects the file "The hall..x.png" and no bare "<hall>" in the page.
        tour.AddNode("hall", {255, 255, 255}, {{"userdata_title", "The <hall>/../x"}});
        tour.AddNode("garden", {0, 0, 0});
        for (auto* each : {&preferences.allowHeatmaps, &preferences.useHeatmaps}) each->SetForThisRun(true);
        HeatmapSessionManager::Build();
    }
    ~Heatmaps() override {
        // This saves the rest of the data, so it must happen while the folder is still set.
        EventManager::onResetTour();
        StorageManager::preferredStoragePath.clear();
    }

    // With zero seconds the loop makes no step and the call just turns the head. Otherwise it
    // makes seconds times framesASecond steps, such as 12 for 0.2 seconds at 60 frames.
    void Look(float pan, float tilt, double seconds, int framesASecond = 60) {
        rig.head->SetRotation(Euler(-tilt, -pan, 0));
        for (int frame = 0; frame < seconds * framesASecond; frame++) world.Step(1.0 / framesASecond);
    }
    /// Everything that was recorded so far.
    std::vector<HeatmapData> Places() {
        // The event comes first and the drain second, so that a save which the event sets off is
        // finished before the files are read.
        EventManager::onMenuShown();
        Workers::Drain();
        return HeatmapDataStorage().LoadAllPlaces();
    }
    // Indexing a cell that nobody looked at gives 0 and changes just this loaded copy, not the
    // files.
    int64_t SamplesAt(const std::string& node, float pan, float tilt) {
        for (HeatmapData& place : Places())
            if (place.node == node) return place.cells[HeatmapData::CellAt(pan, tilt)];
        return 0;
    }
    // The data lies in a folder beside the one for tours, not inside it.
    const Path analytics = world.folder / "Analytics", data = analytics / "HeatmapData";
};

// A cell is half a degree wide and high: 720 columns from pan 180 down to -180, 360 rows from tilt
// 90 down to -90. Straight ahead is row 180, column 360, so 180 * 720 + 360 = 129960. Pan -180
// wraps round to column 0, and tilt -90 stays in the last row, 359.
TEST(HeatmapCells, LieAsOneSeesThePicture) {
    EXPECT_EQ(HeatmapData::CellAt(0, 0), 129960);
    EXPECT_EQ(HeatmapData::CellAt(90, 90), 180);
    EXPECT_EQ(HeatmapData::CellAt(-179.9f, 90), 719);
    EXPECT_EQ(HeatmapData::CellAt(-180, -90), 359 * 720);
}

TEST_F(Heatmaps, CountTenthsOfASecondAtAnyFrameRateAndAddUpTheVisitsOfAPlace) {
    ASSERT_TRUE(Opens("hall"));
    // The rate also serves as the pan, so each rate fills a cell of its own. The extra 0.2 keeps
    // the look away from the border between two cells.
    for (int rate : {15, 60, 90}) Look(rate + 0.2f, 10.2f, 1, rate);
    Look(-50.2f, 0.2f, 0);
    // A single frame of four seconds counts as five samples, half a second, and not as forty.
    world.Step(4);
    for (int rate : {15, 60, 90}) EXPECT_EQ(SamplesAt("hall", rate + 0.2f, 10.2f), 10) << rate;
    EXPECT_EQ(SamplesAt("hall", -50.2f, 0.2f), 5) << "a frame that hung";

    Look(0, 0, 0);
    ASSERT_TRUE(Opens("garden"));
    Look(0, 0, 1);
    ASSERT_TRUE(Opens("hall"));
    Look(60.2f, 10.2f, 2);
    // The 10 samples of the 60 frame run above and the 20 of this second visit lie in one cell,
    // for both visits share a file.
    EXPECT_EQ(SamplesAt("hall", 60.2f, 10.2f), 30);
    EXPECT_EQ(FilesIn(data, ".dat").size(), 2u);
    std::string session = Json::parse(*ReadFile(data / "session_metadata.json"))["Items"][0]["session"];
    EXPECT_EQ(HeatmapDataStorage().LoadPanoramaDataByNodeId(session, "hall")->nodeTitle, "The <hall>/../x");
    Json visits = Json::parse(*ReadFile(data / ("Run_" + session + "_1.json")))["visits"];
    ASSERT_EQ(visits.size(), 3u);
    EXPECT_EQ(visits[1]["node"], "garden");
    EXPECT_NEAR(visits[2]["seconds"].get<double>(), 2, 0.6);
}

// Each reason is switched on for a second, which must add nothing, and off for another, which must
// add ten. The count therefore climbs from 10 to 70, and a reason that failed to stop the
// recording would show up under its own name.
TEST_F(Heatmaps, CountOnlyWhileSomebodyWhoAgreedLooksAtThePlace) {
    struct Watching : GuidedSession {
        Watching() { PlugIn(); }
        SessionStatus Status() const override { return {.viewing = viewing}; }
        bool viewing = false;
    } session;
    Object& film = Object::Create("Film");
    Customization::Get().privacySettings.usePrivacyConsent = true;
    const std::pair<const char*, std::function<void(bool)>> reasons[] = {
        {"no consent", [](bool on) { preferences.consentDataStorage.SetForThisRun(!on); }},
        {"switched off", [](bool on) { preferences.useHeatmaps.SetForThisRun(!on); }},
        {"menu", [](bool on) { StateManager::appState = on ? AppState::Menu : AppState::Tour; }},
        {"no focus", [](bool on) { World::Get().Focus(!on); }},
        {"a film alone", [&film](bool on) { on ? NodeState::Isolate(film) : NodeState::EndIsolation(&film); }},
        {"another's view", [&](bool on) { session.viewing = on; }},
        {"a headset's picture", [](bool on) { Camera::Main()->covered = on; }}};
    ASSERT_TRUE(Opens("hall"));
    int64_t expected = 0;
    for (auto& [name, set] : reasons) {
        set(true);
        Look(30.2f, 0.2f, 1);
        set(false);
        Look(30.2f, 0.2f, 1);
        EXPECT_EQ(SamplesAt("hall", 30.2f, 0.2f), expected += 10) << name;
    }
}

TEST_F(Heatmaps, BecomePicturesThatAreWarmWhereVisitorsLookedOnThePlaceItself) {
    Image black(8, 8);
    // Every fourth byte is the alpha, so the faces become opaque and do not let anything shine
    // through.
    for (size_t i = 3; i < black.pixels.size(); i += 4) black.pixels[i] = 255;
    // The right and the top face.
    for (int face : {1, 4}) WriteFile(tour.Picture("hall", face), EncodePng(black));
    ASSERT_TRUE(Opens("hall"));
    // Look turns the head without a step of its own; the steps come from StepUntil, until a
    // picture of the place itself has been stored for the heatmap to be drawn on.
    ASSERT_TRUE(world.StepUntil([&] { return Look(90, 30, 0), !FilesIn(data / "Places", ".jpg").empty(); }));
    Look(90, 30, 30, 10);
    Look(179.9f, 0, 30, 10);
    // A file that can't be unpacked must be logged and passed over, while the other places still
    // become pictures.
    WriteFile(data / "20200101-000000_a_b.dat", R"({"not": "compressed"})");

    HeatmapSessionManager::The().SaveAsPictures();
    ASSERT_TRUE(world.StepUntil([&] { return !messages.titles.empty(); }, 100));
    EXPECT_EQ(messages.titles[0], "The pictures are saved");
    EXPECT_TRUE(world.Logged("Failed to read compressed JSON"));
    Image picture = DecodeImage(ReadFile(analytics / "Export" / "Untitled" / "The hall..x.png").value_or(""));
    ASSERT_EQ(glm::ivec2(picture.width, picture.height), glm::ivec2(1440, 720));
    // The picture has four pixels to a degree. Its rows are counted from the bottom here, unlike
    // the cells, so tilt 80 lies in row 680, near the top.
    auto at = [&](int pan, int tilt) { return picture.Pixel((180 - pan) * 4, (90 + tilt) * 4); };
    // Red minus blue: positive where the overlay is warm, negative where it is cold.
    auto warmth = [&](int pan, int tilt) { return at(pan, tilt)[0] - at(pan, tilt)[2]; };
    EXPECT_GT(warmth(90, 30), 60);
    EXPECT_GT(warmth(-179, 0), 60) << "across the picture's edge";
    for (auto [pan, tilt] : {std::pair(-90, 30), {90, -30}, {110, 30}}) EXPECT_LT(warmth(pan, tilt), 0);
    // Green shows the place under the overlay: bright on the white faces, dark on the right and
    // the top one that were replaced.
    EXPECT_GT(at(90, 0)[1], 150);
    EXPECT_LT(at(-90, 0)[1], 50);
    EXPECT_LT(at(0, 80)[1], 50);
    EXPECT_GT(at(0, -80)[1], 150);
    std::string page = ReadFile(analytics / "Viewer" / "index.html").value_or("");
    EXPECT_NE(page.find("../Export/Untitled/The%20hall..x.png"), page.npos);
    EXPECT_EQ(page.find("<hall>"), page.npos);
    EXPECT_NE(page.find("<h1>Where visitors looked</h1>"), page.npos);

    remove(data / "20200101-000000_a_b.dat");
    LanguageTools::SetLanguage("de");
    HeatmapSessionManager::The().SaveAsPictures();
    EXPECT_TRUE(world.StepUntil([&] { return messages.titles.size() > 1; }, 100));
    LanguageTools::SetLanguage("en");
    page = ReadFile(analytics / "Viewer" / "index.html").value_or("");
    for (auto* part : {"<html lang=\"de\">", "<h1>Wohin Besucher geschaut haben</h1>", " s lang betrachtet</small>"})
        EXPECT_NE(page.find(part), page.npos) << part;
    EXPECT_EQ(page.find("{["), page.npos);
}

TEST_F(Heatmaps, OfSessionsOlderThanWantedAreRemoved) {
    HeatmapDataStorage storage;
    std::string yesterday = FormatTime("%Y%m%d-%H%M%S", Time::Wall() - std::chrono::days(1));
    for (const std::string& session : {std::string("20200101-120000"), yesterday}) {
        storage.BeginSession(session, {{"session", session}});
        // Cell 7 is the eighth of the top row. Pan 176.3 falls into it, as (180 - 176.3) * 2 =
        // 7.4, and tilt 90 gives row 0.
        storage.Save({.session = session, .tourKey = "t", .node = "pier", .cells = {{7, 1}}});
        storage.SaveRun(session, 1, Json::object());
    }
    EXPECT_EQ(SamplesAt("pier", 176.3f, 90), 2);
    WriteFile(data / "HeatmapSettings.json", R"({"keepDays": 30})");
    // Recording a new session is what removes the outdated ones here. Two entries remain in the
    // list: yesterday's and the one that has just begun.
    ASSERT_TRUE(Opens("hall"));
    Look(0, 0, 0.2);
    EXPECT_EQ(SamplesAt("pier", 176.3f, 90), 1);
    EXPECT_FALSE(exists(data / "Run_20200101-120000_1.json"));
    EXPECT_TRUE(exists(data / ("Run_" + yesterday + "_1.json")));
    EXPECT_EQ(Json::parse(*ReadFile(data / "session_metadata.json"))["Items"].size(), 2u);
}

TEST_F(Heatmaps, ThatAreTooOldGoWithTheirPicturesAlsoWhileNothingIsRecorded) {
    HeatmapDataStorage storage;
    const std::string today = FormatTime("%Y%m%d-%H%M%S", Time::Wall()), old = "20200101-120000";
    auto visit = [&](const std::string& session, const char* node) {
        storage.BeginSession(session, {{"session", session}});
        storage.Save({.session = session, .tourKey = "t", .tourTitle = "Harbour", .node = node, .cells = {{7, 1}}});
    };
    auto savePictures = [&] {
        messages.titles.clear();
        HeatmapSessionManager::The().SaveAsPictures();
        ASSERT_TRUE(world.StepUntil([&] { return !messages.titles.empty(); }, 100));
    };
    // Recording stays off during the whole test, so the clearing has to come from saving the
    // pictures and, further down, from building the manager.
    preferences.useHeatmaps.SetForThisRun(false);
    visit(old, "pier");
    visit(today, "mole");
    savePictures();
    const Path pictures = analytics / "Export" / "Harbour";
    ASSERT_TRUE(exists(pictures / "pier.png") && exists(pictures / "mole.png"));
    WriteFile(pictures / "notes.txt", "by hand");
    WriteFile(data / "HeatmapSettings.json", R"({"keepDays": 1})");
    savePictures();
    // The picture goes with the data it was made from, but a file that somebody else put into the
    // folder stays.
    EXPECT_FALSE(exists(pictures / "pier.png"));
    EXPECT_TRUE(exists(pictures / "mole.png") && exists(pictures / "notes.txt"));

    HeatmapSessionManager::The().GetObject().Destroy();
    // With the limit lifted the old visit can be stored again, so that the manager built below
    // finds something to remove.
    WriteFile(data / "HeatmapSettings.json", "{}");
    visit(old, "pier");
    WriteFile(data / "HeatmapSettings.json", R"({"keepDays": 1})");
    world.Step();
    HeatmapSessionManager::Build();
    Workers::Drain();
    EXPECT_EQ(storage.LoadAllPlaces().size(), 1u) << "from the next start on";
    EXPECT_EQ(Json::parse(*ReadFile(data / "session_metadata.json"))["Items"].size(), 1u);
}

} // namespace
} // namespace lumora
