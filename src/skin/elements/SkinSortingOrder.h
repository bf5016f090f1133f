#pragma once

namespace lumora {

class SkinElement;

/// The order in which the parts of a skin cover each other: nearer ones over farther ones, then those with a higher
/// z-index, then later ones.
class SkinSortingOrder {
public:
    /// A number for each centimetre, from 0 at a distance of 300 metres.
    static int Compute(float distance);
    /// The order of a canvas. `rank` decides between canvases at the same distance.
    static int CanvasOrder(float distance, int rank);
    static void ReorderSiblingsByZindex(SkinElement& parent);
    /// An element with a distance of its own is drawn in the order for that. It stays where its layout puts it.
    static void RefreshElementDistance(SkinElement& element);
};

} // namespace lumora
