#include "engine/base/Texts.h"
#include "support/TestHeadset.h"
#include "whole/Program.h"

#include <gtest/gtest.h>

namespace lumora {

namespace {

/// A user who starts the program normally on a machine with a headset. The hall has pictures for both eyes.
class InAHeadset : public testing::Test {
protected:
    InAHeadset() {
        room.paced = true;
        program.runtime = headset.Manifest();
        program.OpenScreen(640, 360);
    }
    ~InAHeadset() override { EXPECT_EQ(room.refusal.View(), ""); }

    bool Start() {
        program.Start({"--size", "640x360", "--set", "skipSplashInEditor", "--report", "report.jsonl",
                       (Folders::Assets() / "tours" / "with-both-eyes").string()});
        return program.WaitFor("node", {{"node", "node1"}});
    }
    bool Frames(int count) {
        return program.WaitUntil([this, end = room.frames + count] { return room.frames >= end; });
    }
    bool Look() {
        Frames(2);
        room.picturesWanted = true;
        return program.WaitUntil([this] { return !room.picturesWanted; });
    }
    /// Waits until both eyes see this colour, in a direction given in degrees to the right and up.
    bool Sees(glm::vec2 degrees, glm::vec3 colour) {
        auto shows = [&](int eye) {
            glm::ivec2 at = headset.PixelOf(eye, glm::tan(glm::radians(degrees)));
            Image picture = headset.Picture(eye);
            const uint8_t* there = picture.Pixel(at.x, at.y);
            return glm::distance(glm::vec3(there[0], there[1], there[2]), colour) < 6;
        };
        return program.WaitUntil([&] { return Look() && shows(0) && shows(1); });
    }
    /// Clicks, from the eyes, whatever the tour has at this pan and tilt.
    bool Shoot(float pan, float tilt) {
        constexpr float startPan = -13.026f;
        controller.aim = {room.head.position, HeadsetRoom::Turned(startPan - pan, tilt)};
        return Press("trigger/value");
    }
    bool Press(const char* control) {
        for (float pull : {0, 1, 0}) {
            controller[control].x = pull;
            if (!Frames(4)) return false;
        }
        return true;
    }
    int LogLines(const std::string& part) const {
        return int(Split(ReadFile(program.folder / "data/lumora/log.txt").value_or(""), part).size()) - 1;
    }

    /// How many pixels further left the right eye sees the floor than the left eye, compared with distant things.
    int Nearness() const {
        glm::ivec2 left = headset.PixelOf(0, {0, -0.95f}), right = headset.PixelOf(1, {0, -0.95f});
        Image one = headset.Picture(0), other = headset.Picture(1);
        std::map<int, int> shiftByDifference;
        for (int shift = -12; shift <= 12; shift++) {
            int difference = 0;
            for (int y = left.y - 15; y < left.y + 15; y++)
                for (int x = -50; x < 50; x++)
                    difference += std::abs(*one.Pixel(left.x + x, y) - *other.Pixel(right.x + x - shift, y));
            shiftByDifference[difference] = shift;
        }
        return shiftByDifference.begin()->second;
    }
    /// Whether the window shows the tour's menu. The pixel is in an empty part of the menu, both on the screen and in
    /// the mirror.
    bool WindowShowsPanel() const { return glm::distance(glm::vec3(program.Pixel(280, 228)), ink) < 6; }

    static constexpr glm::vec3 ink{0x10, 0x27, 0x2e};
    TestHeadset headset;
    HeadsetRoom& room = headset.room;
    HeadsetRoom::Controller& controller = room.controllers[1];
    Program program;
};

TEST_F(InAHeadset, TheHallIsSeenInDepthAndWalkedByLaser) {
    ASSERT_TRUE(Start()) << program.Said();
    EXPECT_TRUE(room.focused);
    // The floor is 1.7 metres away here, which gives eight pixels.
    for (float heading : {90, 180, -90, 0}) {
        room.head.turn = HeadsetRoom::Turned(heading);
        ASSERT_TRUE(Look());
        EXPECT_NEAR(Nearness(), 7, 2) << heading;
    }

    // The controller is connected later. One mark opens the tour's menu, another one leads to the next node.
    controller.profile = "oculus/touch_controller";
    ASSERT_TRUE(program.WaitUntil([&] { return LogLines("Right controller added") == 1; }) && Frames(40));
    ASSERT_TRUE(Shoot(-6.7f, 2.6f) && Sees({6, -3}, ink));
    EXPECT_TRUE(program.WaitUntil([&] { return WindowShowsPanel(); }));
    ASSERT_TRUE(Press("b/click") && program.WaitUntil([&] { return !WindowShowsPanel(); }));
    ASSERT_TRUE(Shoot(-60.4f, -1.3f) && program.WaitFor("node", {{"node", "node3"}}));
    EXPECT_EQ(room.emptyFrames, 0) << "while a node loads, too";

    // While the headset is on the table, the mouse opens the menu. When it is put on again, the controller closes it.
    room.worn = false;
    ASSERT_TRUE(program.WaitUntil([&] { return !room.focused; }) && Frames(40));
    ASSERT_TRUE(program.Click({616, 24}));
    EXPECT_TRUE(program.WaitUntil([&] { return LogLines("Button clicked") == 1; }));
    room.worn = true;
    EXPECT_TRUE(Sees({6, -3}, ink) && room.focused);
    EXPECT_TRUE(Press("b/click") && program.WaitUntil([&] { return !WindowShowsPanel(); }));

    EXPECT_EQ(program.End(), 0);
    EXPECT_TRUE(room.endedInOrder && !room.instanceAlive);
    EXPECT_EQ(program.Said(), "");
}

TEST_F(InAHeadset, WithoutControllersTheMouseIsSeenInIt) {
    ASSERT_TRUE(Start()) << program.Said();
    ASSERT_TRUE(program.Click({616, 24}) && Sees({6, -3}, ink));
    auto showsDot = [&](int eye) {
        glm::ivec2 middle = headset.PixelOf(eye, {0, 0});
        Image picture = headset.Picture(eye);
        for (int y = -3; y <= 3; y++)
            for (int x = -8; x <= 8; x++)
                if (picture.Pixel(middle.x + x, middle.y + y)[0] > 150) return true;
        return false;
    };
    EXPECT_TRUE(program.WaitUntil([&] { return Look() && !showsDot(0) && !showsDot(1); }));
    // The mirror shows the left eye, which sees more to its left. So straight ahead is not in the middle.
    ASSERT_TRUE(program.Act("mousemove 384 180"));
    EXPECT_TRUE(program.WaitUntil([&] { return Look() && showsDot(0) && showsDot(1); }));
}

TEST_F(InAHeadset, WhenItIsLostTheTourGoesOnInTheWindow) {
    ASSERT_TRUE(Start()) << program.Said();
    room.losing = true;
    ASSERT_TRUE(program.WaitUntil([&] { return !room.instanceAlive && LogLines("Non-VR mode activated") == 2; }));
    EXPECT_EQ(LogLines("The headset is gone"), 1);
    ASSERT_TRUE(program.Press({616, 24}, {0, -9}));
    EXPECT_TRUE(program.WaitUntil([&] { return WindowShowsPanel(); }));
    EXPECT_EQ(program.End(), 0);
}

TEST_F(InAHeadset, WithoutOneThereIsALineInTheLogAndNothingElse) {
    room.connected = false;
    for (const Path& runtime : {headset.Manifest(), program.folder / "none.json"}) {
        program.runtime = runtime;
        std::filesystem::remove(program.folder / "report.jsonl");
        ASSERT_TRUE(Start()) << program.Said();
        EXPECT_EQ(program.End(), 0);
        EXPECT_EQ(LogLines("No headset"), 1);
        EXPECT_EQ(LogLines("VREntered"), 0);
        EXPECT_EQ(program.Said(), "");
    }
}

} // namespace

} // namespace lumora
