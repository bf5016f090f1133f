/*
 * Builds a tour in the global NodeState and TourState, with small PNG files as its pictures.
 * AddNode writes a node's record and paints its six faces, which Paint can recolour and
 * LosePictures can delete later. Because the state is global, two of these must not exist at the
 * same time.
 */
#pragma once

#include "engine/graphics/Image.h"
#include "state/tour/NodeState.h"
#include "state/tour/TourState.h"
#include "support/TemporaryFolder.h"

#include <fmt/format.h>

#include <initializer_list>
#include <string>
#include <utility>

namespace lumora {

/// An open tour whose nodes are cubes of one colour. The pictures are in its own folder.
class PlainTour {
public:
    PlainTour() {
        NodeState::Reset();
        TourState::Reset();
        TourState::SetTour(Address::OfTour("file://" + folder.Get().string() + "/pano.xml"));
    }
    // Runs before the folder member is destroyed, so the states are reset first.
    ~PlainTour() {
        NodeState::Reset();
        TourState::Reset();
    }

    /// `values` are those of the node's record, such as {"view_start_pan", "90"}.
    void AddNode(const std::string& id, glm::u8vec3 colour,
                 std::initializer_list<std::pair<std::string, std::string>> values = {}) {
        Record& node = TourState::open.panoDict[id];
        node.Set("input_tilesize", "8");
        // These names must match those in Picture, which Paint writes.
        for (int face = 0; face < 6; face++)
            node.Set(fmt::format("input_tile{}url", face), fmt::format("{}_{}.png", id, face));
        // Comes after the defaults, so a test can replace them.
        for (auto& [key, value] : values) node.Set(key, value);
        TourState::open.eyeNodePairs.push_back({id});
        Paint(id, colour);
    }
    void Paint(const std::string& id, glm::u8vec3 colour) {
        Image picture(8, 8);
        // Each pixel has four bytes: the fourth is opaque alpha, so the index into the colour
        // stays below 3.
        for (size_t i = 0; i < picture.pixels.size(); i++) picture.pixels[i] = i % 4 == 3 ? 255 : colour[i % 4];
        for (int face = 0; face < 6; face++) WriteFile(Picture(id, face), EncodePng(picture));
    }
    void LosePictures(const std::string& id) {
        for (int face = 0; face < 6; face++) std::filesystem::remove(Picture(id, face));
    }
    Path Picture(const std::string& id, int face) const { return folder / fmt::format("{}_{}.png", id, face); }

private:
    TemporaryFolder folder;
};

} // namespace lumora
