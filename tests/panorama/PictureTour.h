#pragma once

#include "panorama/HotspotTour.h"

namespace lumora {

/// The hall and the garden, for tests that look at the screen.
class PictureTour : public HotspotTour {
protected:
    static constexpr glm::ivec3 red{250, 0, 0}, blue{0, 0, 250}, hall{120, 150, 130};

    /// Writes a picture of one colour into the tour's folder and returns its address.
    std::string Paint(const std::string& name, glm::ivec3 colour, glm::ivec2 size = glm::ivec2(8)) {
        Image picture(size.x, size.y);
        for (size_t i = 0; i < picture.pixels.size(); i++) picture.pixels[i] = i % 4 == 3 ? 255 : colour[i % 4];
        Path file = tour.Picture("", 0).parent_path() / name;
        std::filesystem::create_directories(file.parent_path());
        WriteFile(file, EncodePng(picture));
        return TourState::loadingXmlPath + name;
    }
    /// Draws only this frame.
    Image Seen() {
        Renderer renderer;
        world.Step();
        return Display::Capture();
    }
    void TurnTo(float pan) {
        rig.head->SetRotation(Euler(0, -pan, 0));
        world.Run(1);
    }
    void RunScript(std::string_view script) {
        VRScript::ExecuteCommands(nullptr, script, 0, "test");
        world.Run(1);
    }
};

} // namespace lumora
