#include "ui/look/PointerLooks.h"

#include "engine/graphics/Renderer.h"
#include "support/TestDisplay.h"
#include "xr/PointingViewer.h"

namespace lumora {
namespace {

constexpr glm::ivec3 white{255}, ink{0x10, 0x27, 0x2e}, sun{0xff, 0xcb, 0x47}, sky{0, 0, 255};
constexpr glm::ivec2 middle{640, 360};

class PointerLooks : public testing::Test, TestDisplay, protected PointingViewer {
protected:
    PointerLooks() : PointingViewer(Build) {
        Display::Resize(1280, 720);
        rig.centre->clearColour = rig.left->clearColour = Colour(0, 0, 1, 1);
    }
    static void Build(const CameraRig& rig) {
        Customization::Get().Load("lumora");
        BuildPointers(rig);
    }
    /// Draws only this frame.
    Image Seen() {
        Renderer renderer;
        device.Step();
        return Display::Capture();
    }
};

TEST_F(PointerLooks, TheGazesRingFillsAroundItsDotAtAnyZoomAndDistance) {
    UseGaze();
    Image seen = Seen();
    EXPECT_TRUE(Shows(seen, middle, white));
    EXPECT_TRUE(Shows(seen, middle + glm::ivec2(17, 0), sky)) << "no ring without anything to click";

    rig.head->SetRotation(Euler(0, 40, 0));
    AddTarget();
    device.Step();
    rig.head->SetRotation(Euler(0, 0, 0));
    rig.SetFieldOfView(20);
    device.Run(1);
    seen = Seen();
    EXPECT_TRUE(Shows(seen, middle + glm::ivec2(17, 0), sun));
    EXPECT_TRUE(Shows(seen, middle - glm::ivec2(18, 0), ink));
    EXPECT_TRUE(Shows(seen, middle + glm::ivec2(24, 0), sky));

    for (auto [state, there] : {std::pair(FadeState::Black, sky), {FadeState::Visible, white}}) {
        StateManager::fadeState = state;
        EXPECT_TRUE(Shows(Seen(), middle, there)) << "only while there is something to point at";
    }
}

TEST_F(PointerLooks, TheMouseHasOnlyANameWhichHidesNothingFromIt) {
    Target& target = AddTarget();
    const glm::ivec2 corner(100, 650);
    device.input.MoveMouse(corner);
    ControllerHandler::activeTitle->SetText("Rocks");
    device.Run(0.1);
    Image seen = Seen();
    EXPECT_TRUE(Shows(seen, corner, sky));
    for (int up : {-14, 14}) EXPECT_TRUE(Shows(seen, corner + glm::ivec2(50, up), ink));
    EXPECT_TRUE(Shows(seen, corner + glm::ivec2(50, 30), sky)) << "not stretched at the edge of the view";

    device.input.Press(Key::Tab);
    device.Run(0.1);
    seen = Seen();
    EXPECT_TRUE(Shows(seen, middle + glm::ivec2(50, 14), ink)) << "beside what the keys have selected";
    EXPECT_TRUE(Shows(seen, corner + glm::ivec2(50, 14), sky));

    device.input.MoveMouse(middle - glm::ivec2(50, 0));
    device.Step();
    Click(middle);
    EXPECT_EQ(target.clicks, 1);
}

TEST_F(PointerLooks, ALaserEndsInItsDotOnWhatItMeets) {
    AddTarget();
    const glm::vec3 hand(0, -0.3f, 0), end(0, 0, 4.5f);
    Controller(Side::Right).aim = Pose{hand, LookRotation(end - hand)};
    EnterVR();
    rig.SetFieldOfView(30);
    Image seen = Seen();
    auto pixelOf = [&](glm::vec3 point) { return glm::ivec2(rig.left->WorldToScreen(point)); };
    EXPECT_TRUE(Shows(seen, pixelOf(end), white));
    EXPECT_TRUE(Shows(seen, pixelOf(glm::mix(hand, end, 0.5f)), {178, 178, 255}, 20));
}

} // namespace
} // namespace lumora
