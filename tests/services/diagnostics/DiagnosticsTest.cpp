#include "engine/sound/SoundMixer.h"
#include "foundation/ports/EventManager.h"
#include "media/sound/LoadAudio.h"
#include "scripts/VRScript.h"
#include "services/diagnostics/DebugPanel.h"
#include "services/diagnostics/HotspotAlignmentMonitor.h"
#include "services/diagnostics/ObjectWatchers.h"
#include "services/diagnostics/PerformanceProfiler.h"
#include "services/diagnostics/SceneExports.h"
#include "services/diagnostics/SmallProbes.h"
#include "services/diagnostics/ViewBlockerReport.h"
#include "state/tour/Navigator.h"
#include "support/Ears.h"
#include "support/ShownNode.h"
#include "support/TemporaryFolder.h"
#include "ui/InterfaceWorld.h"

namespace lumora {
namespace {

struct Author : InterfaceWorld, Navigator {
    Author() {
        PlugIn();
        Object::Create("VRScript").Add<VRScript>();
        TourState::SetTour(Address::OfTour("x"));
        StandIn("hall");
        preferences.showDebugTools.SetForThisRun(true);
        DebugPanel::Build();
        for (auto* id : {"b", "a"}) VRScript::SetElementId(Object::Create(id), id, "Image");
        VRScript::SetElementId(Object::Create("song"), "song", "Audio");
        VRScript::SetElementId(Object::Create("nameless"), "", "Image");
        world.Run(0.3);
    }
    ~Author() override { TourState::Reset(); }
    void OpenPanorama(std::string_view node, std::string_view, bool reload) override {
        reloaded = std::string(node) + (reload ? "!" : "");
    }
    std::vector<std::string> Rows() {
        std::vector<std::string> names;
        world.Step();
        for (Object* row : At(list).Children()) names.push_back(row->Name());
        return names;
    }
    std::string reloaded;
    const std::string panel = "DebugPanel/Panel/", list = panel + "List/View/Rows";
};
using AuthorInEveryWay = InEveryWay<Author>;
INSTANTIATE_TEST_SUITE_P(, AuthorInEveryWay, everyWay, testing::PrintToStringParamName());

TEST_P(AuthorInEveryWay, SeesElementsAndMistakes) {
    Work(panel + "Lists/Elements");
    EXPECT_EQ(Rows(), (std::vector<std::string>{"a", "b", "nameless", "song", "vrscript_global"}));
    Work(list + "/a");
    EXPECT_TRUE(VRScript::GetElement("a")->Hidden());
    Work(panel + "Node/ShowAll");
    EXPECT_FALSE(VRScript::GetElement("a")->Hidden());
    Work(panel + "Node/Reload");
    EXPECT_EQ(reloaded, "hall!");

    VRScript::GetElements("nobody");
    world.Step();
    Work(panel + "Lists/Mistakes");
    ASSERT_EQ(Rows().size(), 1u);
    EXPECT_EQ(TextAt(list + "/Error/Node") + TextAt(list + "/Error/Text"),
              "hall[VRScript] [Unknown Source] No elements found for: nobody");
    world.Step();
    const Object& window = *At(list).Parent();
    Rect seen = window.Get<Rectangle>()->Local();
    for (glm::vec3 corner : At(list + "/Error").Get<Rectangle>()->WorldCorners())
        EXPECT_TRUE(std::abs(window.ToLocal(corner).y - seen.Centre().y) <= seen.size.y / 2 + 0.1f) << seen.size.y;
    EventManager::onResetPanorama();
    world.Step();
    EXPECT_FALSE(At(panel + "Lists/Mistakes").Get<VRButton>()->Interactable());
    EXPECT_FALSE(IsThere(list));
}

TEST_F(Author, KeepsTheLastHundredMistakesAndThoseOfTheTourItself) {
    NodeState::Reset();
    EventManager::onAuthorError("of the tour");
    EventManager::onResetPanorama();
    world.Step();
    DebugPanel::The().ToggleErrorPanel();
    ASSERT_EQ(Rows().size(), 1u);
    for (int i = 0; i < 120; i++) EventManager::onAuthorError(fmt::format("<b>{}", i));
    EXPECT_EQ(Rows().size(), 100u);
    const Label& last = *At(list).Children().back()->FindBelow("Text")->Get<Label>();
    EXPECT_EQ(last.Text(), "<b>119");
    EXPECT_FALSE(last.Style().tags) << "it is shown as it stands";
    preferences.showDebugTools.SetForThisRun(false);
    EXPECT_FALSE(IsThere("DebugPanel/Panel"));
}

TEST_F(Author, SeesTheNewestMistakeFirst) {
    for (int i = 0; i < 30; i++)
        EventManager::onAuthorError(fmt::format("The picture of the mark \"P{}\" (missing.png) is left out", i));
    Work(panel + "Lists/Mistakes");
    world.Step();
    EXPECT_EQ(At(panel + "List/View").Get<ScrollView>()->Normalised().y, 0);
}

TEST_F(Author, SeesWhatAScriptDoes) {
    VRScript::ExecuteCommands(VRScript::GetElement("a"), "wait(5); hide(b)", 0, "me");
    world.Run(1);
    auto runs = VRScript::Running(VRScript::GetElement("a"));
    ASSERT_EQ(runs.size(), 1u);
    EXPECT_EQ(runs[0].currentCommand + runs[0].status + runs[0].sourceNode, "wait(5)Waiting (4.0s)hall");
    world.Run(5);
    EXPECT_TRUE(VRScript::Running().empty());
}

struct Developer : InterfaceWorld {
    static std::string Written(const std::string& folder) {
        auto files = FilesIn(Folders::Data() / folder, ".csv");
        return files.empty() ? "" : ReadFile(files.back()).value_or("");
    }
};

TEST_F(Developer, RecordsFramesAndMoments) {
    LumoraConfig::Get().enableProfiler = true;
    PerformanceProfiler::Build();
    world.Run(0.5);
    EventManager::onTourNodeChanged("hall, left", "");
    Press(Key::F8);
    ASSERT_TRUE(world.StepUntil([] { return !Written("Profiles").empty(); }));
    std::string table = Written("Profiles");
    EXPECT_NE(table.find("\n# Duration: 0.5s\n"), table.npos) << table.substr(0, 400);
    EXPECT_NE(table.find(",\"NodeChanged:hall, left\"\n"), table.npos);
    std::string header = "Frame,Time_s,FrameTime_ms,FPS,Batches,SetPass,DrawCalls,Triangles,Vertices,GCAlloc_KB,"
                         "TotalMem_MB,MonoUsed_MB,MonoHeap_MB\n";
    size_t first = table.find(header) + header.size();
    EXPECT_EQ(std::count(header.begin(), header.end(), ','),
              std::count(&table[first], &table[table.find('\n', first)], ','));
    EXPECT_NE(table.find(",16.67,60.0,", first), table.npos);
    LumoraConfig::Get().enableProfiler = false;
}

TEST_F(Developer, FindsWhatHidesTheView) {
    Rectangle& canvas = Canvas::CreateOnScreen("Canvas");
    Plate& plate = Look::AddPlate(Rectangle::Create("Wall", canvas).Fill(), 0, Look::ink);
    world.Step();
    auto covers = [&] {
        world.Step();
        return ViewBlockerReport::CoveringGraphics().size();
    };
    EXPECT_EQ(covers(), 1u);
    plate.SetTint({1, 1, 1, 0.94f});
    EXPECT_EQ(covers(), 0u);
    plate.SetTint({1, 1, 1, 0.95f});
    plate.Place().Fill(2, 2, 2, 2);
    EXPECT_EQ(covers(), 1u);
    plate.Place().Fill(3, 2, 2, 2);
    EXPECT_EQ(covers(), 0u);
    Object::Create("Report").Add<ViewBlockerReport>();
    ASSERT_TRUE(world.StepUntil([&] { return world.Logged("uniform="); }));
    EXPECT_TRUE(world.Logged("-- VERDICT: No full-screen opaque element found"));
}

TEST_F(Developer, WatchesObjects) {
    Object &watched = Object::Create("Watched"),
           &label = Rectangle::Create("Label", Canvas::CreateOnScreen("C")).GetObject();
    Object::Create("Child", watched).SetActive(false);
    label.Add<Label>();
    auto& rate = label.Add<TextFPSCounter>();
    watched.Add<RotationLogger>();
    auto& monitor = Object::Create("Monitor").Add<HotspotAlignmentMonitor>();
    monitor.hotspotName = "Point01";
    VRScript::SetElementId(watched, "Point01", "Hotspot");
    monitor.targetNode.clear();
    auto& tree = Object::Create("Tree").Add<DebugTree>();
    tree.rootObject = watched;
    world.Run(1);
    EXPECT_EQ(rate.Get<Label>()->Text(), "60.00 FPS");
    watched.SetRotation(Euler(0, 90, 0));
    EventManager::onTourExtrasLoaded("a", "");
    world.Run(1);
    EXPECT_TRUE(world.Logged("Watched rotation has changed! New rotation: (0.00, 90.00, 0.00)"));
    EXPECT_TRUE(world.Logged("HS == hotspot[0] 'Point01'") && world.Logged("|phase=EndOfFrame eyeWorld="));
    EXPECT_TRUE(tree.Tree().ends_with("\n\nWatched\n  - RotationLogger\n  - ElementControl\n  Child [INACTIVE]\n"))
        << tree.Tree();
    tree.includeInactive = false;
    EXPECT_TRUE(tree.Tree().ends_with("ElementControl\n"));
    EXPECT_EQ(Permutations::Permute({1, 1, 2}), "1,1,2\n1,2,1\n2,1,1\n");
}

TEST_F(Developer, MeasuresHowLoudTheSoundIsThatAnotherComponentBrings) {
    TemporaryFolder folder;
    WriteFile(folder / "tone.wav", Tones({440}, 2));
    Object& object = Object::Create("Loud");
    auto& meter = object.Add<AudioLevelMeter>();
    meter.measureDuration = 0.2f;
    meter.volumes = {1, 0};
    auto& sound = object.Add<LoadAudio>();
    sound.audioUrl = "file://" + (folder / "tone.wav").string();
    ASSERT_TRUE(world.StepUntil([&] { return world.Logged("=== Measurement complete ==="); }, 5000));
    EXPECT_TRUE(world.Logged("Volume=0.00  RMS=0.000000  dB=-100.00 dBFS"));
    EXPECT_FALSE(world.Logged("Volume=1.00  RMS=0.0"));
}

} // namespace
} // namespace lumora
