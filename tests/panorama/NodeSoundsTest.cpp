/*
 * Checks when sounds of nodes, marks, the menu and the splash are heard, and how loud. Each test
 * sound is a pure tone named after its pitch, and Ears measures the loudness at one pitch, so
 * sounds that play together can be told apart. Records must be added before the node opens,
 * because opening it starts them. Loudness goes with the square of the volume: a level of 0.5 is
 * expected as 0.25, and that number returns throughout the tests.
 */
#include "NodeWorld.h"
#include "foundation/edition/Customization.h"
#include "foundation/language/ProjectTranslation.h"
#include "foundation/ports/StartupFlags.h"
#include "hotspots/HotspotVR.h"
#include "hotspots/opened/MediaHandler.h"
#include "media/sound/AudioManager.h"
#include "media/sound/InterfaceSounds.h"
#include "scripts/VRScript.h"
#include "support/Ears.h"
#include "ui/look/ButtonSounds.h"

namespace lumora {
namespace {

struct NodeSounds : NodeWorld {
    NodeSounds() {
        Object::Create("VRScript").Add<VRScript>();
        AudioManager::Build();
        tour.AddNode("hall", {120, 150, 130});
        tour.AddNode("garden", {60, 160, 60});
    }
    /// By default, the sound is heard everywhere and repeats forever.
    void Add(const std::string& node, int pitch,
             std::initializer_list<std::pair<std::string, std::string>> values = {}) {
        // The file goes beside the node's pictures and the record names it without a folder. A
        // tone lasts one second, so whatever is heard for longer is being repeated.
        std::string file = fmt::format("{}.wav", pitch);
        WriteFile(tour.Picture(node, 0).parent_path() / file, Tones({pitch}, 1));
        Record& record = TourState::open.audioDict[node].emplace_back();
        record.Set("id", fmt::format("tone{}", pitch));
        record.Set("url", file);
        record.Set("loop", "0");
        // Set last, so a test's values replace the defaults. With another url the tone's file is
        // still written, but the record no longer points to it.
        for (auto& [key, value] : values) record.Set(key, value);
    }
    float After(std::string_view script, int pitch) {
        VRScript::ExecuteCommands(nullptr, script);
        return ears.Loudness(pitch);
    }
    Ears ears{world};
};

TEST(SoundFields, FadeFromTheEdgeOfTheirArea) {
    // The area reaches 45 degrees to either side and 30 up and down, and the volume falls from 0.8
    // to 0.2 over the next 30. At pan -50, 5 degrees past the edge, that is 0.8 - 0.6 * 5 / 30 =
    // 0.7.
    SoundField field{.horAngle = 90, .verAngle = 60, .fieldAngle = 30, .minVolume = 0.2f, .maxVolume = 0.8f};
    auto at = [&](float pan, float tilt) { return field.VolumeAt(PanTiltPoint(pan, tilt, 1), {0, 0, 1}); };
    EXPECT_NEAR(at(40, 0), 0.8, 1e-3);
    EXPECT_NEAR(at(-50, 0), 0.7, 1e-3);
    EXPECT_NEAR(at(80, 0), 0.2, 1e-3);
    // Past both edges, by 5 degrees sideways and 15 downwards, the larger excess counts: 0.8 - 0.6
    // * 15 / 30 = 0.5. Their sum would give 0.4.
    EXPECT_NEAR(at(50, -45), 0.5, 1e-3);
    field.audioShape = AudioShape::Spherical;
    // In the spherical shape horAngle is the reach to each side, not the whole width: 105 is 15
    // past 90, half of the way down.
    EXPECT_NEAR(at(105, 0), 0.5, 1e-3);
}

TEST_F(NodeSounds, EndWithTheirNodeUnlessTheyAreKeptOrTheBackground) {
    Add("hall", 300, {{"mode", "0"}});
    Add("hall", 500);
    Add("hall", 700, {{"nodechangekeep", "1"}, {"level", "0.5"}});
    Add("garden", 300, {{"mode", "0"}, {"level", "0.5"}});
    ASSERT_TRUE(Opens("hall"));
    for (int pitch : {300, 500, 700}) ASSERT_TRUE(ears.ComesToHear(pitch));
    // The reference turns empty if the player is destroyed, so it tells a player that goes on from
    // a new one with the same file.
    Ref<AudioPlayerControl> background = AudioManager::GetBackgroundAudioSource();

    ASSERT_TRUE(Opens("garden"));
    EXPECT_TRUE(background) << "the same file goes on";
    // The background goes on, but takes the level of the garden's record, 0.5 instead of 1.
    EXPECT_NEAR(ears.Loudness(300), 0.25, 0.02);
    EXPECT_NEAR(ears.Loudness(500), 0, 0.01);
    EXPECT_NEAR(ears.Loudness(700), 0.25, 0.02);
    ASSERT_TRUE(Opens("hall"));
    EXPECT_NEAR(ears.Loudness(700), 0.25, 0.02) << "once, not twice";
    // Sounds that outlast a change of node must still end with the tour.
    LoadTourData::ResetTour();
    EXPECT_EQ(ears.Loudness(300) + ears.Loudness(700), 0);
}

TEST_F(NodeSounds, GrowLouderAsOneTurnsToThemAndRestInTheMenu) {
    // Pan grows to the left, so 90 is beside the left ear while the head looks straight ahead.
    Add("hall", 500, {{"mode", "3"}, {"pan", "90"}, {"pansize", "40"}, {"field", "100"}, {"ambientlevel", "0.2"}});
    ASSERT_TRUE(Opens("hall"));
    rig.head->SetRotation(Euler(0, 0, 0));
    ASSERT_TRUE(ears.ComesToHear(500));
    glm::vec2 beside = ears.Hear(500);
    EXPECT_GT(beside.x, 2 * beside.y);
    rig.head->SetRotation(Euler(0, 90, 0));
    // With the sound behind the listener the ambient level is left: 0.2 squared is 0.04, just
    // under the limit.
    EXPECT_LT(ears.Loudness(500), 0.05);
    rig.head->SetRotation(Euler(0, -90, 0));
    float ahead = ears.Loudness(500);
    EXPECT_GT(ahead, 1.5 * beside.x);
    StateManager::appState = AppState::Menu;
    EXPECT_EQ(ears.Loudness(500), 0);
    StateManager::appState = AppState::Tour;
    EXPECT_NEAR(ears.Loudness(500), ahead, 0.02);
}

TEST_F(NodeSounds, DoWhatScriptsSay) {
    Add("hall", 500, {{"loop", "-1"}});
    Add("hall", 700, {{"mode", "4"}});
    ASSERT_TRUE(Opens("hall"));
    // A known duration shows that the file has been read, so the silence checked next is not
    // merely that of a sound still loading.
    ASSERT_TRUE(world.StepUntil([] { return VRScript::GetElement("tone700")->Media().duration > 0; }));
    EXPECT_EQ(ears.Loudness(500) + ears.Loudness(700), 0) << "these wait to be played";
    After("play(tone500, 0)", 500);
    ASSERT_TRUE(ears.ComesToHear(500));
    // Each step starts from the state the one before it left, so the order matters. The half
    // volume set midway outlasts hiding, stopping and playing again, and hiding does not silence a
    // sound. Seeking to second 5 of a one-second tone ends it.
    const std::pair<const char*, float> steps[] = {{"mute(tone500)", 0},
                                                   {"unmute(tone500)", 1},
                                                   {"togglemute(tone500)", 0},
                                                   {"togglemute(tone500)", 1},
                                                   {"pause(tone500)", 0},
                                                   {"toggleplay(tone500)", 1},
                                                   {"setvolume(tone500, 0.5)", 0.25f},
                                                   {"hide(tone500)", 0.25f},
                                                   {"stop(tone500)", 0},
                                                   {"play(tone500)", 0.25f},
                                                   {"seek(tone500, 5)", 0}};
    for (auto [script, loudness] : steps) EXPECT_NEAR(After(script, 500), loudness, 0.02) << script;
}

TEST_F(NodeSounds, ComeBackAsLoudAsTheyWereAfterAllWasMutedAndOneThatIsMissingStopsNoOther) {
    Add("hall", 300, {{"url", "gone.mp3"}});
    Add("hall", 500);
    ASSERT_TRUE(Opens("hall"));
    ASSERT_TRUE(ears.ComesToHear(500));
    EXPECT_TRUE(world.StepUntil([&] { return world.Logged("gone.mp3"); }));
    // Unmuting must bring back this 0.5, not full volume; that is why 0.25 is expected at the end.
    AudioManager::SetMainVolume(0.5f);
    AudioManager::ToggleMuteMain();
    EXPECT_EQ(ears.Loudness(500), 0);
    AudioManager::ToggleMuteMain();
    EXPECT_NEAR(ears.Loudness(500), 0.25, 0.02);
}

TEST_F(NodeSounds, ThatAreMissingBehindEveryPlaceAreOneMistake) {
    std::vector<std::string> mistakes;
    auto listening = EventManager::onAuthorError.Add([&](auto& text) { mistakes.push_back(text); });
    for (auto* node : {"hall", "garden"}) Add(node, 300, {{"mode", "0"}, {"url", "gone.mp3"}});
    // Three visits meet the same missing background, yet the author is told once. The wait for the
    // closed source makes sure that the attempt in this node is over before the next one opens.
    for (auto* node : {"hall", "garden", "hall"}) {
        ASSERT_TRUE(Opens(node));
        EXPECT_TRUE(world.StepUntil([] { return !AudioManager::GetBackgroundAudioSource()->Source().IsOpen(); }));
        EXPECT_TRUE(world.Logged("gone.mp3"));
    }
    EXPECT_EQ(mistakes.size(), 1);
    // The last argument makes the node load again although it is the current one, and the same
    // mistake is then reported a second time.
    LoadTourData::OpenPanorama("hall", {}, true);
    EXPECT_TRUE(world.StepUntil([&] { return mistakes.size() == 2; })) << "who loads a node again looks for mistakes";
    EXPECT_TRUE(world.Logged("gone.mp3"));
}

TEST_F(NodeSounds, AreAsLoudAsTheUserWantsWhateverATourSets) {
    Add("hall", 500);
    ASSERT_TRUE(Opens("hall"));
    ASSERT_TRUE(ears.ComesToHear(500));
    // The user's volume is a factor of its own: a tour that sets the main volume to 1 cannot lift
    // it above this half.
    preferences.globalVolume.SetForThisRun(0.5f);
    AudioManager::SetMainVolume(1);
    EXPECT_NEAR(ears.Loudness(500), 0.25, 0.02);
    // The preferences are not part of the fixture, so a value left here would quieten later tests.
    preferences.globalVolume.SetForThisRun(1);
}

TEST_F(NodeSounds, OfTheMenuComeAndGoWithItAndThatOfTheSplashEndsWithTheSplash) {
    SplashController::splashFinished = false;
    Add("start", 300, {{"id", "Splash"}});
    Add("start", 500);
    // Add() writes into the dictionary of nodes, so the records are copied from there to the
    // menu's. The id "Splash" decides that the first is heard during the splash and not in the
    // menu.
    TourState::menuAudioDict = TourState::open.audioDict["start"];
    for (auto* part : {"splash", "menu"}) AudioManager::The().LoadAudio(part);
    ASSERT_TRUE(ears.ComesToHear(300));
    EXPECT_NEAR(ears.Loudness(500), 0, 0.01);
    // The flag changes before the event is raised, so a listener that reads it finds the splash
    // finished.
    SplashController::splashFinished = true;
    SplashController::onSplashScreenFinished();
    StateManager::appState = AppState::Menu;
    ASSERT_TRUE(ears.ComesToHear(500));
    EXPECT_NEAR(ears.Loudness(300), 0, 0.01);
    StateManager::appState = AppState::Tour;
    EXPECT_EQ(ears.Loudness(500), 0);
    // Static, so it would carry these records into the next test.
    TourState::menuAudioDict.clear();
}

TEST_F(NodeSounds, OfAMarkSpeakTheToursLanguage) {
    // A loop of -1 keeps the node from starting either tone, so what is heard later comes from the
    // mark.
    for (int pitch : {500, 700}) Add("hall", pitch, {{"loop", "-1"}});
    ASSERT_TRUE(Opens("hall"));
    Customization::Get().appSettings.allowTourTranslation = true;
    // Each file has a list with one entry per language, in the order of "languages": for "de",
    // 500.wav becomes 700.wav.
    ProjectTranslation::ParseSkinTranslation(
        R"({"languages": ["de"], "projectLanguage": "en", "translations": {"500.wav": ["700.wav"]}})");
    ProjectTranslation::tourLanguages["de"] = "Deutsch";
    ProjectTranslation::SetLanguage("de");
    auto& guide = Object::Create("Guide").Add<HotspotVR>();
    guide.x_mode = &HotspotModes::audio;
    guide.x_url = TourState::loadingXmlPath + "500.wav";
    guide.hotspotDict.Set("url", "500.wav");
    MediaHandler::OpenAudio(guide, MediaRequest::Of(guide));
    EXPECT_TRUE(ears.ComesToHear(700));
    ProjectTranslation::ResetTranslations();
}

TEST_F(NodeSounds, OfAnAreaGoOnButThatOfALinkInAMarksTextIsHeardOnce) {
    for (int pitch : {500, 700}) Add("hall", pitch, {{"loop", "-1"}});
    ASSERT_TRUE(Opens("hall"));
    auto& mark = Object::Create("Mark").Add<HotspotVR>();
    auto open = [](const char* file) -> HotspotVR& {
        auto& opener = Object::Create(file).Add<HotspotVR>();
        opener.hotspotType = HotspotType::Poly;
        opener.x_mode = &HotspotModes::audio;
        opener.x_url = TourState::loadingXmlPath + file;
        return opener;
    };
    HotspotVR &area = open("500.wav"), &link = open("700.wav");
    // The parent is what sets the two openers apart: with it, the second counts as a link in the
    // mark's text and plays once.
    link.parentHotspot = mark;
    for (HotspotVR* opener : {&area, &link}) MediaHandler::OpenAudio(*opener, MediaRequest::Of(*opener));
    EXPECT_TRUE(ears.ComesToHear(500));
    EXPECT_TRUE(ears.ComesToHear(700));
    // Longer than the one-second tone: the area's sound must have begun again by now, and the
    // link's must be over.
    world.Run(1.5);
    EXPECT_GT(ears.Loudness(500), 0.1);
    EXPECT_LT(ears.Loudness(700), 0.01);
}

TEST_F(NodeSounds, ThatDidNotComeAreAskedForAgainInTheNextNodeAndInAnotherLanguage) {
    for (auto* node : {"hall", "garden"}) Add(node, 300, {{"mode", "0"}, {"url", "late.wav"}});
    ASSERT_TRUE(Opens("hall"));
    ASSERT_TRUE(world.StepUntil([&] { return world.Logged("late.wav"); }));
    Path folder = tour.Picture("hall", 0).parent_path();
    // The file turns up after the hall has failed to find it. The garden names the same
    // background, and must try again rather than remember the failure.
    std::filesystem::copy(folder / "300.wav", folder / "late.wav");
    ASSERT_TRUE(Opens("garden"));
    ASSERT_TRUE(ears.ComesToHear(300));

    Customization::Get().appSettings.allowTourTranslation = true;
    // The German file does not exist, so the background closes. Going back to English must open
    // the file that does exist.
    ProjectTranslation::ParseSkinTranslation(
        R"({"languages": ["de"], "projectLanguage": "en", "translations": {"late.wav": ["fehlt.wav"]}})");
    ProjectTranslation::tourLanguages = {{"de", "Deutsch"}, {"en", "English"}};
    ProjectTranslation::SetLanguage("de");
    ASSERT_TRUE(world.StepUntil([] { return !AudioManager::GetBackgroundAudioSource()->Source().IsOpen(); }));
    EXPECT_TRUE(world.Logged("late.wav"));
    ProjectTranslation::SetLanguage("en");
    EXPECT_TRUE(ears.ComesToHear(300));
    ProjectTranslation::ResetTranslations();
}

TEST_F(NodeSounds, AButtonIsHeardAtEachPress) {
    Customization::Get().appSettings.useButtonSounds = true;
    Object::Create("InterfaceSounds").Add<InterfaceSounds>();
    for (int press = 0; press < 2; press++) {
        world.Run(0.5);
        // One zero instead of an empty list, because std::ranges::max needs at least one element.
        // Without this reset the first press would still be in the list and would pass for the
        // second.
        ears.heard.assign(1, 0);
        ButtonSounds().Click();
        EXPECT_TRUE(world.StepUntil([&] { return std::ranges::max(ears.heard) > 0.05f; }));
    }
}

} // namespace
} // namespace lumora
