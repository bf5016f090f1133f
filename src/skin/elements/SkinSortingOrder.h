#pragma once

namespace lumora {

class SkinElement;

/// What of a skin is drawn over what: the nearer over the farther, then the higher z-index, then the later.
class SkinSortingOrder {
public:
    /// One step for each centimetre, from 0 at 300 metres.
    static int Compute(float distance);
    /// The order of a canvas; `rank` decides among those that are equally far.
    static int CanvasOrder(float distance, int rank);
    static void ReorderSiblingsByZindex(SkinElement& parent);
    /// One that has a distance of its own is drawn in the order of that. It stays where its layout puts it.
    static void RefreshElementDistance(SkinElement& element);
};

} // namespace lumora
