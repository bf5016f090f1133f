#include "editions/extras/TrainModels.h"

#include "editions/extras/Toy.h"

namespace lumora {

namespace {

constexpr Colour red(0.80f, 0.16f, 0.13f, 1), dark(0.16f, 0.17f, 0.20f, 1), brass(0.93f, 0.70f, 0.25f, 1),
    cream(0.97f, 0.92f, 0.80f, 1), glass(0.62f, 0.82f, 0.90f, 1), steel(0.40f, 0.42f, 0.46f, 1),
    wood(0.42f, 0.29f, 0.20f, 1), gravel(0.60f, 0.57f, 0.52f, 1);
constexpr Colour carColours[] = {{0.16f, 0.45f, 0.62f, 1}, {0.93f, 0.62f, 0.18f, 1}, {0.30f, 0.55f, 0.30f, 1}};

/// Height of the rails above the ground, and the distance between them.
constexpr float railTop = 0.028f, gauge = 0.3f;

void AddWheels(Toy& toy, std::initializer_list<float> places, float radius) {
    for (float z : places)
        for (float side : {-1.f, 1.f}) {
            glm::vec3 centre(side * gauge / 2, railTop + radius, z);
            toy.Paint(dark).Wheel(centre, radius, 0.05f);
            toy.Paint(brass).Wheel(centre + glm::vec3(side * 0.02f, 0, 0), radius * 0.4f, 0.05f);
        }
}

} // namespace

Object& BuildLocomotive(Object& parent) {
    Toy toy;
    AddWheels(toy, {-0.32f, 0, 0.3f}, 0.1f);
    toy.Paint(dark)
        .Box({0, 0.25f, 0}, {0.3f, 0.07f, 1})
        .Box({0, 0.17f, 0.5f}, {0.4f, 0.1f, 0.05f})
        .Tube({{{0, 0.55f, 0.32f}, 0.045f}, {{0, 0.74f, 0.32f}, 0.05f}, {{0, 0.8f, 0.32f}, 0.08f}})
        .Box({0, 0.84f, -0.3f}, {0.48f, 0.04f, 0.46f});
    toy.Paint(red)
        .Tube({{{0, 0.44f, -0.1f}, 0.16f}, {{0, 0.44f, 0.38f}, 0.16f}})
        .Box({0, 0.47f, -0.3f}, {0.42f, 0.38f, 0.36f});
    for (float x : {-0.18f, 0.18f})
        for (float z : {-0.46f, -0.14f}) toy.Box({x, 0.74f, z}, {0.05f, 0.18f, 0.04f});
    toy.Paint(brass)
        .Tube({{{0, 0.58f, 0.1f}, 0.07f}, {{0, 0.63f, 0.1f}, 0.06f}})
        .Tube({{{0, 0.44f, 0.17f}, 0.163f}, {{0, 0.44f, 0.19f}, 0.163f}});
    toy.Paint(cream).Tube({{{0, 0.5f, 0.53f}, 0.05f}, {{0, 0.5f, 0.55f}, 0.05f}});
    return toy.AddTo(parent, "Locomotive");
}

Object& BuildCar(Object& parent, int number) {
    Toy toy;
    AddWheels(toy, {-0.28f, 0.28f}, 0.08f);
    toy.Paint(dark).Box({0, 0.22f, 0}, {0.32f, 0.05f, carSpacing - 0.08f});
    toy.Paint(carColours[size_t(number) % std::size(carColours)]).Box({0, 0.38f, 0}, {0.44f, 0.28f, 0.94f});
    toy.Paint(cream).Box({0, 0.6f, 0}, {0.42f, 0.18f, 0.92f}).Box({0, 0.71f, 0}, {0.5f, 0.05f, 1});
    for (float side : {-1.f, 1.f})
        for (float z : {-0.3f, 0.f, 0.3f}) toy.Paint(glass).Box({side * 0.21f, 0.6f, z}, {0.012f, 0.13f, 0.2f});
    return toy.AddTo(parent, "Car");
}

Object& BuildRails(Object& parent, const std::vector<glm::vec3>& way) {
    constexpr float sleeperTop = 0.012f;
    Toy toy;
    toy.Paint(gravel).Band(way, 0, 0.62f);
    for (size_t i = 0; i < way.size(); i++) {
        glm::vec3 step = way[(i + 1) % way.size()] - way[i];
        if (Normalised(step) == glm::vec3(0)) continue;
        glm::quat turn = LookRotation(step);
        auto add = [&](const Colour& colour, glm::vec3 place, glm::vec3 size) {
            toy.Paint(colour).Box(way[i] + step / 2.f + turn * place, size, turn);
        };
        add(wood, {0, sleeperTop / 2, 0}, {0.48f, sleeperTop, 0.1f});
        for (float side : {-1.f, 1.f})
            add(steel, {side * gauge / 2, railTop / 2, 0}, {0.02f, railTop, glm::length(step) * 1.03f});
    }
    return toy.AddTo(parent, "Rails");
}

} // namespace lumora
