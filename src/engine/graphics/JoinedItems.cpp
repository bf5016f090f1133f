#include "engine/graphics/JoinedItems.h"

#include <glm/gtc/matrix_access.hpp>

#include <array>
#include <cstring>
#include <numeric>

namespace lumora {

namespace {

using Items = std::vector<const DrawItem*>;

int CountOf(const DrawItem& item) {
    return item.indexCount < 0 ? item.mesh->IndexCount() - item.firstIndex : item.indexCount;
}

/// What lies before all else in a window can have the perspective of the world in its place, which vertices in another
/// place would lose.
bool HasPerspective(const glm::mat4& place) { return glm::row(place, 3) != glm::vec4(0, 0, 0, 1); }

/// A larger mesh takes longer to copy than to announce.
bool Joins(const DrawItem& item) {
    constexpr int mostIndices = 3000;
    return item.joins && !item.clip && CountOf(item) > 0 && CountOf(item) <= mostIndices && !HasPerspective(item.model);
}

/// An item's place as seen from the eye: far from the origin of the world it stays exact.
glm::mat4 FromEye(const DrawItem& item, glm::vec3 eye) {
    glm::mat4 place = item.model;
    place[3] -= glm::vec4(eye, 0);
    return place;
}

/// One item in the place of several.
class Joined {
public:
    DrawItem item;

    /// Makes the mesh, unless the parts are as they were in the last frame.
    void Make(const Items& parts, const Material& look, glm::vec3 eye) {
        material = look;
        item = {.mesh = &mesh, .material = &material, .model = glm::translate(glm::mat4(1), eye)};
        Fingerprint now;
        for (const DrawItem* part : parts)
            now.Add(part->mesh->Version()).Add(FromEye(*part, eye)).Add(part->firstIndex).Add(part->indexCount);
        if (std::exchange(made, now.Value()) == now.Value()) return;
        Mesh::Data data{.attributes = parts.front()->mesh->Contents().attributes};
        for (const DrawItem* part : parts) Add(*part, FromEye(*part, eye), data);
        mesh.Update(std::move(data));
    }

private:
    static void Add(const DrawItem& part, const glm::mat4& place, Mesh::Data& data) {
        const Mesh::Data& own = part.mesh->Contents();
        auto row = std::accumulate(own.attributes.begin(), own.attributes.end(), size_t(0));
        auto indices = std::span(own.indices).subspan(size_t(part.firstIndex), size_t(CountOf(part)));
        auto [lowest, highest] = std::ranges::minmax(indices);
        size_t first = data.vertices.size();
        data.vertices.insert(data.vertices.end(), own.vertices.begin() + std::ptrdiff_t(lowest * row),
                             own.vertices.begin() + std::ptrdiff_t((highest + 1) * row));
        for (size_t i = first; i < data.vertices.size(); i += row) {
            glm::vec3 point;
            std::memcpy(&point, &data.vertices[i], sizeof point);
            point = place * glm::vec4(point, 1);
            std::memcpy(&data.vertices[i], &point, sizeof point);
        }
        for (uint32_t index : indices) data.indices.push_back(uint32_t(index - lowest + first / row));
    }

    Mesh mesh{Mesh::Data{}};
    Material material{"interface"};
    uint64_t made = 0;
};

std::vector<std::unique_ptr<Joined>> all;
/// How many of them this frame has used so far. An unchanged view finds the same ones again.
size_t used = 0;

/// Sorts neighbours into layers of things that can be drawn in one call. A thing comes into the lowest layer that fits
/// and is not below anything that it covers.
class Layers {
public:
    void Add(const DrawItem& item, const Rect& place) {
        // Where every thing has a picture of its own, a longer search finds nothing either.
        constexpr size_t farthest = 16;
        auto field = [](glm::vec2 point) { return glm::ivec2(glm::clamp(point, 0.0f, 0.9999f) * float(fields)); };
        glm::ivec2 low = field(place.min), high = field(place.Max());
        size_t lowest = 0;
        for (int y = low.y; y <= high.y; y++)
            for (int x = low.x; x <= high.x; x++) lowest = std::max(lowest, highest[size_t(y * fields + x)]);
        size_t layer = lowest, end = std::min(layers.size(), lowest + farthest);
        while (layer < end && !layers[layer].look.Join(*item.material)) layer++;
        if (layer == end) {
            layer = layers.size();
            layers.push_back({*item.material, {}});
        }
        layers[layer].parts.push_back(&item);
        for (int y = low.y; y <= high.y; y++)
            for (int x = low.x; x <= high.x; x++) highest[size_t(y * fields + x)] = layer;
    }

    /// Adds an item for each layer, and begins anew.
    void MoveTo(Items& items, glm::vec3 eye) {
        if (layers.empty()) return;
        for (const Layer& layer : layers) {
            if (layer.parts.size() == 1) {
                items.push_back(layer.parts.front());
                continue;
            }
            if (used == all.size()) all.push_back(std::make_unique<Joined>());
            all[used]->Make(layer.parts, layer.look, eye);
            items.push_back(&all[used++]->item);
        }
        layers.clear();
        highest.fill(0);
    }

private:
    struct Layer {
        Material look;
        Items parts;
    };
    std::vector<Layer> layers;
    /// The highest layer that reaches into each field of the view.
    static constexpr int fields = 48;
    std::array<size_t, fields * fields> highest{};
};

} // namespace

void JoinedItems::BeginFrame() { all.resize(std::min(all.size(), std::exchange(used, 0))); }

void JoinedItems::Join(Items& items, glm::vec3 eye, const std::function<Rect(const DrawItem&)>& placeOf) {
    static Layers layers;
    Items joined;
    for (size_t i = 0; i < items.size(); i++) {
        const DrawItem& item = *items[i];
        bool alone = (i == 0 || !Joins(*items[i - 1])) && (i + 1 == items.size() || !Joins(*items[i + 1]));
        if (Joins(item) && !alone) {
            layers.Add(item, placeOf(item));
        } else {
            layers.MoveTo(joined, eye);
            joined.push_back(&item);
        }
    }
    layers.MoveTo(joined, eye);
    items = std::move(joined);
}

} // namespace lumora
