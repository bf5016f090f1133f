/*
 * Puts zoom buttons and a credit over a map at fixed places. They are created under the view's
 * parent, so the view must have one before these functions are called. Each part listens to the
 * view's rectangle and fits itself anew when that is resized.
 */
#include "media/maps/MapFurniture.h"

#include "media/maps/MapInputForwarder.h"
#include "ui/look/Look.h"

namespace lumora {

static void AddZoomButton(MapView& view, std::string name, const char* icon, float step) {
    constexpr float side = 48, scale = 0.6f, gap = 6;
    Rectangle& corner = Rectangle::Create(name + "Place", *view.GetObject().Parent());
    // At scale 0.6 a button of 48 units measures 28.8. The first lies 6 below the top and ends at
    // 34.8; the second starts at 9 + 28.8 = 37.8, which leaves 3 between them.
    corner.Pin({0, 1}, {gap, step > 0 ? -gap : -1.5f * gap - side * scale}, glm::vec2(side));
    corner.GetObject().SetLocalScale(scale);
    auto parts = Look::AddButton(std::move(name), corner, {}, icon);
    parts.button->onClick.Add(view, [&view, step] { view.SmoothZoomBy(step); });
    // On a small map the buttons would cover too much.
    constexpr float leastSide = 240;
    auto fit = [&view, &corner] {
        glm::vec2 size = view.Place().Size();
        corner.GetObject().SetActive(std::min(size.x, size.y) >= leastSide);
    };
    view.Place().onResized.Add(corner, fit);
    fit();
}

void AddMapControls(MapView& view) {
    view.GetObject().Add<MapInputForwarder>();
    AddZoomButton(view, "ZoomIn", Look::Icon::plus, 1);
    AddZoomButton(view, "ZoomOut", Look::Icon::minus, -1);
}

void AddMapAttribution(MapView& view, std::string_view text) {
    Rectangle& place = Rectangle::Create("Attribution", *view.GetObject().Parent());
    Look::AddPlate(place, 3, Look::Hex(0xffffff, 0.8f)).pointerTarget = false;
    Label& label = Look::AddText("Text", place, {}, {.size = 11, .lineHeight = 14}, Look::ink, AlignX::Right);
    constexpr float padding = 4, margin = 2;
    label.SetText(text);
    label.Place().Fill(padding, 0, padding, 0);
    label.pointerTarget = false;
    // On a narrow map the text takes more lines.
    auto fit = [&view, &place, &label] {
        // The padding and margins take 12 units, so on a map 200 wide the text gets at most 188,
        // and its height is measured at that width. The lower bound of 1 keeps the width positive
        // while the map has no size.
        float width = std::min(label.SizeFor(0).x + 1, std::max(view.Place().Size().x - 2 * (padding + margin), 1.0f));
        place.Pin({1, 0}, {-margin, margin}, {width + 2 * padding, label.SizeFor(width).y + 2});
    };
    fit();
    view.Place().onResized.Add(place, fit);
}

} // namespace lumora
