#pragma once

#include "engine/graphics/Display.h"
#include "engine/graphics/Renderer.h"
#include "engine/ui/Graphic.h"
#include "engine/ui/Interface.h"
#include "support/TestWorld.h"

#include <gtest/gtest.h>

namespace lumora {

/// A world with an interface and a screen of 1280 by 720, on which one unit is a pixel.
struct InterfaceScene : testing::Test {
    struct Screen {
        Screen() { Display::Resize(1280, 720); }
    } screen;
    TestWorld world;
    Renderer renderer;
    Pointers pointers;
    Interface interface;
    Rectangle& canvas = Canvas::CreateOnScreen("Canvas");

    /// A plate whose lower left corner is at `corner`.
    static Rectangle& Add(std::string name, Rectangle& parent, glm::vec2 corner, glm::vec2 size) {
        Rectangle& place = Rectangle::Create(std::move(name), parent).Pin({0, 0}, corner, size);
        place.GetObject().Add<Plate>();
        return place;
    }
    /// The names of the objects under a point, topmost first.
    std::string At(glm::vec2 point) { return Names(pointers.AllAt(point)); }
    static std::string Names(const std::vector<PointerHit>& hits) {
        std::string names;
        for (auto& hit : hits) names += (names.empty() ? "" : " ") + hit.object->Name();
        return names;
    }
};

} // namespace lumora
