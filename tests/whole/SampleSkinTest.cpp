#include "engine/base/Files.h"
#include "whole/Program.h"

#include <gtest/gtest.h>

namespace lumora {
namespace {

enum class Means { Mouse, Keys, Headset };

/// A visitor of the tour that has an interface of its own, who has only one means to use it. Places are those of the
/// window; a headset's view has them nearer to its middle.
struct SampleSkin : testing::TestWithParam<Means> {
    static constexpr int toolbar = 672;

    bool Start() {
        program.OpenScreen();
        std::vector<std::string> words{"--set", "skipSplashInEditor", "--report", "report.jsonl"};
        if (GetParam() == Means::Headset) words.insert(words.end(), {"--set", "AppSettings.startInVRStandalone"});
        words.push_back((Folders::Assets() / "tours" / "the-keepers-guide").string());
        program.Start(words);
        return Reaches("node1") && IsClear();
    }
    /// The view comes out of the dark once its node is there.
    bool IsClear() {
        return program.WaitUntil([&] {
            auto before = Horizon();
            return program.Act("sleep 1") && CountChanged(before) == 0;
        });
    }
    bool Reaches(const char* node) { return program.WaitFor("node", {{"node", node}}); }

    /// The window shows the left eye's view, in which near things are further to the right.
    static glm::ivec2 Seen(glm::ivec2 place) {
        if (GetParam() != Means::Headset) return place;
        return glm::round(glm::vec2(646, 360) + 0.5026f * glm::vec2(place - glm::ivec2(640, 360)));
    }
    bool Shows(glm::ivec2 place, glm::ivec3 colour) { return program.Shows(Seen(place), colour); }

    /// Whether the ring of the keys runs around this place. A tip may cover its upper part.
    bool HasRing(glm::ivec2 place) const {
        return std::ranges::all_of(std::vector<glm::ivec2>{{-1, 0}, {1, 0}, {0, 1}}, [&](glm::ivec2 way) {
            for (int away = 8; away < 90; away++) {
                int white = 0;
                for (int along = -2; along <= 2; along++) {
                    glm::ivec2 at = place + away * way + along * glm::ivec2(way.y, way.x);
                    white += program.Pixel(at.x, at.y) == glm::ivec3(255);
                }
                if (white == 5) return true;
            }
            return false;
        });
    }
    bool SelectWithKeys(glm::ivec2 place) {
        for (int steps = 0; steps < 40; steps++) {
            if (!program.Act("key Tab sleep 0.5")) return false;
            if (HasRing(place)) return true;
        }
        return false;
    }
    bool Use(glm::ivec2 place) {
        if (GetParam() != Means::Keys) return program.Click(Seen(place));
        return SelectWithKeys(place) && program.Act("key Return sleep 0.5");
    }
    /// Opens a panel, which then covers the place `behind`, and closes it.
    bool OpensAndCloses(glm::ivec2 control, glm::ivec2 close, glm::ivec2 behind,
                        const std::function<bool()>& meanwhile = {}) {
        glm::ivec2 at = Seen(behind);
        auto distance = [&, before = program.Pixel(at.x, at.y)] {
            return glm::distance(glm::vec3(program.Pixel(at.x, at.y)), glm::vec3(before));
        };
        return Use(control) && program.WaitUntil([&] { return distance() > 40; }) && (!meanwhile || meanwhile()) &&
               Use(close) && program.WaitUntil([&] { return distance() < 12; });
    }

    /// Whether the picture changes while the control is held.
    bool ZoomsWhileHeld(glm::ivec2 control) {
        bool keys = GetParam() == Means::Keys;
        if (!(keys ? SelectWithKeys(control)
                   : program.Act(fmt::format("mousemove {} {} sleep 0.5", control.x, control.y))))
            return false;
        auto before = Horizon();
        return program.Act(keys ? "keydown Return" : "mousedown 1") &&
               program.WaitUntil([&] { return CountChanged(before) > 5; }) &&
               program.Act(keys ? "keyup Return" : "mouseup 1");
    }
    std::vector<glm::vec3> Horizon() const {
        std::vector<glm::vec3> colours;
        for (int x = 440; x < 940; x += 20) colours.emplace_back(program.Pixel(x, 380));
        return colours;
    }
    int CountChanged(const std::vector<glm::vec3>& before) const {
        int count = 0;
        for (size_t i = 0; auto& colour : Horizon()) count += glm::distance(colour, before[i++]) > 40;
        return count;
    }

    Program program;
};
std::string NameOf(const testing::TestParamInfo<Means>& info) {
    return info.param == Means::Mouse ? "Mouse" : info.param == Means::Keys ? "Keys" : "Headset";
}
INSTANTIATE_TEST_SUITE_P(, SampleSkin, testing::Values(Means::Mouse, Means::Keys, Means::Headset), NameOf);

TEST_P(SampleSkin, DoesTheSameHoweverItIsUsed) {
    constexpr int back = 472, places = 520, chart = 568, about = 616, nearer = 664, farther = 712, language = 760,
                  on = 808, book = 46;
    ASSERT_TRUE(Start()) << program.Said();
    EXPECT_TRUE(OpensAndCloses({language, toolbar}, {language, toolbar}, {190, 46})) << "the German name is longer";
    EXPECT_TRUE(OpensAndCloses({about, toolbar}, {872, 512}, {500, 500}));
    EXPECT_TRUE(OpensAndCloses({book, toolbar}, {414, 317}, {60, 420}, [&] {
        // Its web page has a dark button, and keeps Tab until Escape.
        return Shows({315, 400}, {16, 39, 46}) &&
               (GetParam() != Means::Keys || program.Act("key Tab sleep 0.5 key Escape sleep 0.5"));
    }));

    // A headset's view can't be zoomed.
    for (int control : GetParam() == Means::Headset ? std::vector<int>{} : std::vector{nearer, farther})
        EXPECT_TRUE(ZoomsWhileHeld({control, toolbar})) << control;

    ASSERT_TRUE(Use({on, toolbar}) && Reaches("node2"));
    ASSERT_TRUE(Use({places, toolbar}) && Use({636, 550}) && Reaches("node4"));
    ASSERT_TRUE(Use({chart, toolbar}) && Use({731, 436}) && Reaches("node6"));
    ASSERT_TRUE(Use({back, toolbar}) && Reaches("node5"));

    EXPECT_EQ(program.End(), 0);
    for (auto& event : program.Events()) EXPECT_NE(event["event"], "mistake") << event;
}

} // namespace
} // namespace lumora
