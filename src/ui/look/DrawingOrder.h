#pragma once

#include "engine/ui/Canvas.h"

namespace lumora {

/// The one order of all that lies before the picture, from the back to the front: what stands further down covers what
/// stands above it, and takes the click, in a window and in a headset. Things in one place of the order lie as far in
/// front as they are near.
namespace DrawingOrder {

struct Place {
    SortingLayer layer;
    int order;
    constexpr Place operator+(int higher) const { return {layer, order + higher}; }
    constexpr auto operator<=>(const Place&) const = default;
};

// What stands in the picture: areas, then pinned pictures and films in the tour's own order, then marks. A skin's marks
// have orders of their own from here on, the nearest one the highest, and show their cards over all others.
inline constexpr Place Area{SortingLayer::Default, -10}, Pinned{SortingLayer::Default, 1},
    Mark{SortingLayer::Hotspots, 0}, HoveredSkinMark{SortingLayer::Hotspots, 30'001'000};

// The skin, in the order that its author gave it; then the signs that explain a tour; then whatever the visitor has
// opened, the last one in front.
inline constexpr int mostOpened = 1'000'000'000;
inline constexpr Place BehindSkin{SortingLayer::Skin, -2 * mostOpened}, Skin{SortingLayer::Skin, 0},
    Signs{SortingLayer::Skin, mostOpened - 1}, Opened{SortingLayer::Skin, mostOpened};

/// Puts something into its place.
void Put(Drawable& drawn, Place place);
/// Puts a panel that opens, a picture that comes forward or the mark under the pointer before all that was opened
/// earlier.
void BringToFront(Canvas& canvas);
/// Ends that, and puts the canvas into its usual place.
void PutBack(Canvas& canvas, Place usual);
/// Call this when an element of the skin has appeared: what it covers was opened earlier, and goes behind the skin.
void PutBehindSkin(const Object& appeared);
/// The place of an object's foremost canvas: of one below the object, or of that which draws it.
Place Of(const Object& object);

} // namespace DrawingOrder

namespace Look {
/// The last part of the order: the player's own panels over the screen, in front of everything that a tour shows; and
/// the lens, which magnifies them too.
namespace ScreenOrder {
inline constexpr int Tour = 0, InHand = 20, Question = 40, Remote = 50, Black = 100, Loading = 110, Menu = 200,
                     Dialog = 300, Keyboard = 350, Message = 400, Lens = 450, Splash = 500;
}
} // namespace Look
} // namespace lumora
