#include "engine/graphics/Drawable.h"

#include "engine/base/Log.h"
#include "engine/graphics/Camera.h"
#include "engine/graphics/Roster.h"

namespace lumora {

static Roster<Drawable>& Drawables() {
    static Roster<Drawable> drawables;
    return drawables;
}

void Drawable::OnEnable() { Drawables().Join(*this); }
void Drawable::OnDisable() { Drawables().Leave(*this); }

void Drawable::CollectAll(const Camera& camera, DrawList& list) {
    Drawables().ForEach([&](Drawable& drawable) {
        if (!camera.covered && camera.mask & LayerBit(drawable.DrawLayer()))
            Guarded(drawable.Type().name, [&] { drawable.Collect(camera, list); });
    });
}

void MeshRenderer::Collect(const Camera&, DrawList& list) {
    if (mesh && material)
        list.push_back({.mesh = mesh.get(),
                        .material = material.get(),
                        .model = GetObject().WorldMatrix(),
                        .sortingLayer = sortingLayer,
                        .order = order});
}

LineRenderer::LineRenderer() { material.blend = Material::Blend::Transparent; }

void LineRenderer::SetPoints(std::vector<glm::vec3> newPoints) {
    points = std::move(newPoints);
    mesh.reset();
}

void LineRenderer::Collect(const Camera&, DrawList& list) {
    if (points.size() < 2) return;
    if (!mesh || meshClosed != closed) {
        mesh = std::make_unique<Mesh>(Ribbon());
        meshClosed = closed;
    }
    material.Set("_Width", width);
    material.Set("_Widening", widening);
    material.Set("_StartColour", startColour);
    material.Set("_EndColour", endColour);
    list.push_back({.mesh = mesh.get(),
                    .material = &material,
                    .model = inWorld ? glm::mat4(1) : GetObject().WorldMatrix(),
                    .sortingLayer = sortingLayer,
                    .order = order});
}

/// Gives each point two corners that know their neighbours: the shader moves them apart, across the view.
Mesh::Data LineRenderer::Ribbon() const {
    Mesh::Data data{.attributes = {3, 3, 3, 2}};
    int count = int(points.size()), last = closed ? count : count - 1;
    float length = 0, along = 0;
    for (int i = 0; i < last; i++) length += glm::distance(points[i], points[(i + 1) % count]);
    for (int i = 0; i <= last; i++) {
        glm::vec3 here = points[i % count];
        glm::vec3 before = closed || i > 0 ? points[(i + count - 1) % count] : here;
        glm::vec3 after = closed || i < last ? points[(i + 1) % count] : here;
        for (float side : {-1.0f, 1.0f})
            data.vertices.insert(data.vertices.end(), {here.x, here.y, here.z, before.x, before.y, before.z, after.x,
                                                       after.y, after.z, side, length > 0 ? along / length : 0});
        along += glm::distance(here, after);
        if (i == last) break;
        uint32_t corner = i * 2;
        data.indices.insert(data.indices.end(), {corner, corner + 1, corner + 2, corner + 2, corner + 1, corner + 3});
    }
    return data;
}

} // namespace lumora
