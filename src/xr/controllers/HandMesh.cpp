/*
 * Turns the tracked joints of a hand into one mesh of five tubes and lists it for drawing. Collect
 * can run for several cameras in a frame, but shapes the mesh just for the first; the later calls
 * list the same mesh again.
 */
#include "xr/controllers/HandMesh.h"

#include "engine/base/Clock.h"
#include "engine/xr/Headset.h"
#include "xr/controllers/Tubes.h"

#include <algorithm>

namespace lumora {

/// The mesh of a hand: a finger is a tube from the wrist to its tip. Side by side, their thick ends form the palm.
static Mesh::Data ShapeOfHand(const HandState& hand) {
    struct Finger {
        Joint first;
        std::vector<float> radii;
    };
    static const Finger fingers[] = {{Joint::ThumbMetacarpal, {0.018f, 0.013f, 0.0105f, 0.009f}},
                                     {Joint::IndexMetacarpal, {0.017f, 0.013f, 0.0098f, 0.0088f, 0.0078f}},
                                     {Joint::MiddleMetacarpal, {0.018f, 0.013f, 0.01f, 0.009f, 0.008f}},
                                     {Joint::RingMetacarpal, {0.018f, 0.0125f, 0.0094f, 0.0084f, 0.0075f}},
                                     {Joint::LittleMetacarpal, {0.017f, 0.012f, 0.0085f, 0.0076f, 0.0068f}}};
    constexpr float wristRadius = 0.02f;
    Tubes tubes;
    for (auto& [first, radii] : fingers) {
        std::vector<Tubes::Bead> beads{{hand[Joint::Wrist]->position, wristRadius}};
        // The number of radii decides how many joints a finger takes, four for the thumb and five
        // for the others. They must follow one another in Joint, from the palm to the tip.
        for (size_t i = 0; i < radii.size(); i++) beads.push_back({hand.joints[size_t(first) + i]->position, radii[i]});
        tubes.AddRounded(std::move(beads));
    }
    // The data is a member of a local object, so without the move it would be copied.
    return std::move(tubes.data);
}

HandMesh::HandMesh(Side hand, const Colour& colour) : hand(hand), material(Tubes::Surface(colour)) {}

void HandMesh::Collect(const Camera&, DrawList& list) {
    auto& seen = Headset::Get().State().hands[hand];
    // ShapeOfHand reads the poses unchecked, so a hand with a single joint unseen is not drawn at
    // all.
    if (!seen || !std::ranges::all_of(seen->joints, &std::optional<Pose>::has_value)) return;
    if (std::exchange(shapedInFrame, Time::Frame()) != Time::Frame()) mesh.Update(ShapeOfHand(*seen));
    list.push_back({.mesh = &mesh, .material = material.get(), .model = GetObject().WorldMatrix()});
}

} // namespace lumora
