#include "engine/ui/CanvasContent.h"

#include "engine/graphics/PicturesInView.h"
#include "engine/scene/Ancestry.h"
#include "engine/text/GlyphAtlas.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/Graphic.h"
#include "engine/ui/PixelGrid.h"

#include <cstring>

namespace lumora {

/// The number of clips for which `interface.glsl` has room.
constexpr size_t mostClips = 16;

/// The outermost canvas, in whose frame everything is placed.
const Object& CanvasContent::Frame() const { return *nodes[0].object; }

const CanvasContent::CanvasesAbove& CanvasContent::Above() {
    if (ancestry == Ancestry::Version() && !(canvasesAbove.outermost && canvasesAbove.outermost->IsDestroyed()))
        return canvasesAbove;
    ancestry = Ancestry::Version();
    canvasesAbove = {};
    for (Object* object = canvas.GetObject().Parent(); object; object = object->Parent()) {
        canvasesAbove.depth++;
        if (auto* above = object->Get<Canvas>()) {
            canvasesAbove.outermost = above;
            canvasesAbove.count++;
        }
    }
    return canvasesAbove;
}

void CanvasContent::Refresh() {
    bool moved = !listed || !SameAbove();
    if (moved) MakeList();
    const Canvas& outermost = *Frame().Get<Canvas>();
    float scale = outermost.GetKind() == Canvas::Kind::Screen ? outermost.UnitScale() : 0;
    moved |= std::exchange(screenScale, scale) != scale;
    for (Node& node : nodes) moved |= NodeChanged(node);
    bool changed = moved;
    for (const Drawn& drawn : graphics) changed |= PaintAnew(drawn);
    if (moved) PlaceNodes();
    if (changed) MakeMesh();
}

template <class T> static T* Working(const Object& object) {
    T* component = object.Get<T>();
    return component && component->Enabled() ? component : nullptr;
}

/// Whether everything above the canvas is still as it was. A canvas below another one is not told of changes up there,
/// so it has to compare.
bool CanvasContent::SameAbove() const {
    const Object* object = &canvas.GetObject();
    for (int i = above; i-- > 0;) {
        const Node& node = nodes[size_t(i)];
        object = object->Parent();
        if (!object || node.object != object || node.group != Working<CanvasGroup>(*object) ||
            node.clip != Working<Clip>(*object))
            return false;
    }
    return true;
}

void CanvasContent::MakeList() {
    nodes.clear();
    graphics.clear();
    std::vector<Object*> path;
    for (Object* object = canvas.GetObject().Parent(); object; object = object->Parent())
        if (object->GetAbove<Canvas>(true)) path.push_back(object);
    for (size_t i = path.size(); i-- > 0;)
        nodes.push_back({.object = path[i],
                         .parent = int(nodes.size()) - 1,
                         .rectangle = path[i]->Get<Rectangle>(),
                         .group = Working<CanvasGroup>(*path[i]),
                         .clip = Working<Clip>(*path[i])});
    above = int(nodes.size());
    List(canvas.GetObject(), above - 1);
    listed = true;
}

void CanvasContent::List(Object& object, int parent) {
    int number = int(nodes.size());
    Node node{.object = object, .parent = parent};
    for (auto& component : object.Components()) {
        if (!component->ActiveAndEnabled()) continue;
        if (auto* rectangle = dynamic_cast<Rectangle*>(component.get()))
            node.rectangle = rectangle;
        else if (auto* graphic = dynamic_cast<Graphic*>(component.get()))
            graphics.push_back({graphic, number});
        else if (auto* group = dynamic_cast<CanvasGroup*>(component.get()))
            node.group = group;
        else if (auto* clip = dynamic_cast<Clip*>(component.get()))
            node.clip = clip;
    }
    nodes.push_back(std::move(node));
    for (Object* child : object.Children()) {
        if (!child->ActiveInScene()) continue;
        auto* nested = child->Get<Canvas>();
        if (!nested || !nested->OverridesSorting()) List(*child, number);
    }
}

bool CanvasContent::NodeChanged(Node& node) const {
    const Object* object = node.object.Get();
    if (!object) return false;
    bool changed = false;
    auto follow = [&changed](auto& known, const auto& now) {
        if (known == now) return;
        known = now;
        changed = true;
    };
    if (node.parent >= 0) { // the place of the whole canvas does not matter here
        follow(node.position, object->LocalPosition());
        follow(node.rotation, object->LocalRotation());
        follow(node.scale, object->LocalScale());
    }
    if (node.rectangle) {
        follow(node.local.min, node.rectangle->Local().min);
        follow(node.local.size, node.rectangle->Local().size);
    }
    // A group above may belong to several canvases, so it is asked for its combined effect.
    if (node.parent < 0)
        follow(node.groupAlpha, CanvasGroup::On(*object).alpha);
    else if (node.group)
        follow(node.groupAlpha, node.group->alpha);
    if (node.clip) {
        follow(node.clipRadius, node.clip->radius);
        follow(node.clipBeyond, node.clip->beyond);
    }
    return changed;
}

bool CanvasContent::PaintAnew(const Drawn& drawn) const {
    Graphic* graphic = drawn.graphic.Get();
    if (!graphic) return false;
    const Rect& local = nodes[size_t(drawn.node)].local;
    bool sameSize = graphic->paintedIn.min == local.min && graphic->paintedIn.size == local.size;
    if (!graphic->changed && sameSize) return false;
    graphic->changed = false;
    graphic->paintedIn = local;
    graphic->picture.Clear();
    graphic->Paint(graphic->picture);
    return true;
}

void CanvasContent::PlaceNodes() {
    clips.Shorten(0);
    for (Node& node : nodes) {
        const Node* parent = node.parent >= 0 ? &nodes[size_t(node.parent)] : nullptr;
        if (parent) {
            glm::mat3 axes = glm::mat3_cast(node.rotation);
            glm::mat4 own(glm::vec4(axes[0] * node.scale.x, 0), glm::vec4(axes[1] * node.scale.y, 0),
                          glm::vec4(axes[2] * node.scale.z, 0), glm::vec4(node.position, 1));
            node.toCanvas = parent->toCanvas * own;
            // No ray can meet an object that is scaled to nothing.
            node.fromCanvas = glm::determinant(node.toCanvas) == 0 ? glm::mat4(0) : glm::inverse(node.toCanvas);
        }
        bool alone = !parent || (node.group && node.group->ignoreParents);
        node.alpha = node.groupAlpha * (alone ? 1 : parent->alpha);
        node.clipAround = node.clipBelow = parent ? parent->clipBelow : -1;
        if (node.clip) {
            Rect shown{node.local.min - node.clipBeyond, node.local.size + 2 * node.clipBeyond};
            node.clipBelow = clips.Add(shown, node.clipRadius, node.toCanvas, node.fromCanvas, node.clipAround);
        }
    }
    nodeClips = clips.Count();

    glm::vec3 low(1e9f), high(-1e9f);
    for (const Node& node : nodes)
        for (glm::vec2 corner : {node.local.min, node.local.Max(), glm::vec2(node.local.min.x, node.local.Max().y),
                                 glm::vec2(node.local.Max().x, node.local.min.y)}) {
            glm::vec3 point = node.toCanvas * glm::vec4(corner, 0, 1);
            low = glm::min(low, point), high = glm::max(high, point);
        }
    middle = (low + high) / 2.0f;
    reach = glm::distance(low, high) / 2;
}

/// Without a graphics card, each pixel takes the time of all that its shader can do. So this one can do little more
/// than the run needs.
std::string_view CanvasContent::ShaderFor(const CanvasPainter::Run& run, bool clipped) {
    if (run.picture) return clipped ? "interface+FINE+CLIPPED" : "interface+FINE";
    if (run.emoji >= 0) return clipped ? "interface+CLIPPED" : "interface";
    if (clipped) return "interface+LETTERS+CLIPPED";
    if (run.wideShadow) return "interface+SHADOW";
    return run.letters >= 0 ? "interface+LETTERS" : "interface+SHAPES";
}

/// A batch that needs less is drawn faster, but each one takes some time to announce. So only the first few of a canvas
/// are kept apart by what they need: those of small things, such as marks, are drawn together with their neighbours'.
bool CanvasContent::StaysApart(const CanvasPainter::Run& run) const {
    constexpr size_t most = 6;
    const CanvasPainter::Run& last = batches.back().run;
    auto isSame = [](int page, int otherPage) { return (page < 0) == (otherPage < 0); };
    return batches.size() < most && !(isSame(last.letters, run.letters) && isSame(last.emoji, run.emoji) &&
                                      bool(last.picture) == bool(run.picture));
}

void CanvasContent::MakeMesh() {
    batches.clear();
    clips.Shorten(nodeClips);
    Mesh::Data data{.attributes = CanvasVertex::attributes};
    size_t vertices = 0;
    for (const Drawn& drawn : graphics)
        if (drawn.graphic) vertices += drawn.graphic->picture.vertices.size();
    data.vertices.reserve(vertices * sizeof(CanvasVertex) / sizeof(float));
    data.indices.reserve(vertices * 6 / 4);
    for (Drawn& drawn : graphics) {
        const Node& node = nodes[size_t(drawn.node)];
        if (!drawn.graphic) continue;
        bool opposite = drawn.graphic->OutsideClip() && node.clipAround >= 0;
        drawn.clip = drawn.cutBy = opposite ? clips.AddOpposite(node.clipAround) : node.clipAround;
        if (node.alpha > 0 && FitClip(drawn))
            for (auto& run : drawn.graphic->picture.runs) AddRun(drawn.graphic->picture, run, drawn, data);
    }
    for (Batch& batch : batches) batch.material = Material(ShaderFor(batch.run, !batch.clips.empty()));
    mesh.Update(std::move(data));
}

/// False when the clips around the graphic hide it: most rows of a long list are hidden, and would cost as much as
/// those in view. A visible graphic keeps its clip only where that cuts it.
bool CanvasContent::FitClip(Drawn& drawn) const {
    const CanvasPainter& painter = drawn.graphic->picture;
    if (drawn.clip < 0 || painter.vertices.empty()) return true;
    const glm::mat4& toCanvas = nodes[size_t(drawn.node)].toCanvas;
    glm::vec2 low(1e9f), high(-1e9f);
    for (const CanvasVertex& vertex : painter.vertices) {
        glm::vec2 point = toCanvas * glm::vec4(vertex.WithoutEdge(), 1);
        low = glm::min(low, point);
        high = glm::max(high, point);
    }
    Rect place{low, high - low};
    if (clips.Hide(drawn.clip, place)) return false;
    if (clips.ShowWhole(drawn.clip, place)) drawn.cutBy = -1;
    return true;
}

void CanvasContent::AddRun(const CanvasPainter& painter, const CanvasPainter::Run& run, const Drawn& drawn,
                           Mesh::Data& data) {
    const Node& node = nodes[size_t(drawn.node)];
    int clip = -1;
    bool joins = !batches.empty() && batches.back().clips.empty() == (drawn.cutBy < 0) &&
                 !(drawn.cutBy < 0 && StaysApart(run)) && batches.back().run.Join(run) &&
                 (clip = ClipIn(batches.back(), drawn.cutBy, clips)) >= -1;
    if (!joins) {
        Batch& batch = batches.emplace_back();
        batch.run = run;
        batch.run.firstIndex = data.indices.size();
        batch.run.indexCount = 0;
        batch.node = drawn.node;
        batch.clip = drawn.cutBy;
        clip = ClipIn(batch, drawn.cutBy, clips);
    }
    batches.back().run.indexCount += run.indexCount;

    constexpr size_t row = sizeof(CanvasVertex) / sizeof(float);
    size_t first = data.vertices.size() / row;
    data.vertices.resize(data.vertices.size() + run.vertexCount * row);
    auto grid = screenScale > 0 ? PixelGrid::For(node.toCanvas, Frame().WorldMatrix()) : std::nullopt;
    for (size_t i = 0; i < run.vertexCount; i++) {
        CanvasVertex vertex = painter.vertices[run.firstVertex + i];
        if (grid) grid->Snap(vertex);
        vertex.position = node.toCanvas * glm::vec4(vertex.position, 1);
        vertex.colour *= node.alpha;
        if (int(vertex.style.x) == CanvasVertex::Box) // the border's colour
            vertex.second *= node.alpha;
        vertex.style.w = float(clip);
        std::memcpy(&data.vertices[(first + i) * row], &vertex, sizeof vertex);
    }
    for (size_t i = 0; i < run.indexCount; i++)
        data.indices.push_back(uint32_t(painter.indices[run.firstIndex + i] - run.firstVertex + first));
    if (run.vertexCount > 0 && !run.material && drawn.cutBy < 0)
        SimplifyMiddle(painter.vertices[run.firstVertex + run.vertexCount - 1].colour, drawn, data);
}

/// Without a graphics card, a plain colour takes a fraction of the time that a shape does. When the last thing in the
/// mesh is the ground of a large panel, only its edge remains a shape.
void CanvasContent::SimplifyMiddle(const Colour& fill, const Drawn& drawn, Mesh::Data& data) {
    constexpr float least = 30000;
    constexpr size_t row = sizeof(CanvasVertex) / sizeof(float);
    CanvasVertex corners[4];
    std::memcpy(corners, &data.vertices[data.vertices.size() - 4 * row], sizeof corners);
    const CanvasVertex &low = corners[0], &high = corners[2];
    glm::vec2 half(low.shape.z, low.shape.w), from(low.shape), to(high.shape);
    glm::vec2 inner = half - low.style.y - low.style.z - 2.0f;
    bool whole = int(low.style.x) == CanvasVertex::Box && glm::all(glm::lessThan(from, -inner)) &&
                 glm::all(glm::greaterThan(to, inner)) && inner.x > 0 && inner.y > 0;
    if (!whole || inner.x * inner.y * 4 < least) return;

    // Three by three fields on common corners, so that no gap is left between them.
    data.vertices.resize(data.vertices.size() - 4 * row);
    data.indices.resize(data.indices.size() - 6);
    batches.back().run.indexCount -= 6;
    auto first = uint32_t(data.vertices.size() / row);
    const glm::vec2 lines[] = {from, -inner, inner, to};
    for (int i = 0; i < 16; i++) {
        glm::vec2 point(lines[i % 4].x, lines[i / 4].y), along = (point - from) / (to - from);
        CanvasVertex vertex = low;
        vertex.position +=
            along.x * (corners[3].position - low.position) + along.y * (corners[1].position - low.position);
        vertex.shape = {point, half};
        data.vertices.resize(data.vertices.size() + row);
        std::memcpy(&data.vertices[data.vertices.size() - row], &vertex, sizeof vertex);
    }
    auto add = [&](uint32_t field) {
        uint32_t corner = first + field / 3 * 4 + field % 3;
        for (uint32_t next : {0, 4, 5, 0, 5, 1}) data.indices.push_back(corner + next);
        batches.back().run.indexCount += 6;
    };
    constexpr uint32_t middle = 4;
    for (uint32_t field = 0; field < 9; field++)
        if (field != middle) add(field);
    if (fill.a <= 0) return;
    static const MaterialPtr plain = [] {
        auto colour = std::make_shared<Material>("colour");
        colour->blend = Material::Blend::Covering;
        return colour;
    }();
    Batch& batch = batches.emplace_back();
    batch.run = {.firstIndex = data.indices.size(), .material = plain, .tint = {glm::vec3(fill) / fill.a, fill.a}};
    batch.node = drawn.node;
    add(middle);
}

/// The clip's number in the batch; -1: none; -2: the batch has no room for the clip and all those around it.
int CanvasContent::ClipIn(Batch& batch, int clip, const ClipAreas& clips) {
    if (clip < 0) return -1;
    auto known = std::find(batch.clips.begin(), batch.clips.end(), clip);
    if (known != batch.clips.end()) return int(known - batch.clips.begin());
    if (ClipIn(batch, clips.Around(clip), clips) == -2 || batch.clips.size() == mostClips) return -2;
    batch.clips.push_back(clip);
    return int(batch.clips.size()) - 1;
}

static bool SeesForRightEye(const Camera* camera) {
    return camera && (camera->mask & LayerBit(Layer::RightEye)) && !(camera->mask & LayerBit(Layer::LeftEye));
}

void CanvasContent::Collect(const DrawItem& pattern, const Camera* camera, DrawList& list) {
    if (camera && !MaySee(*camera)) {
        for (const Batch& batch : batches)
            if (batch.run.picture) PicturesInView::Add(*batch.run.picture, false);
        return;
    }
    Refresh();
    for (Batch& batch : batches) {
        DrawItem item = pattern;
        item.mesh = batch.run.mesh ? batch.run.mesh.get() : &mesh;
        item.model = Frame().WorldMatrix();
        item.material = &batch.material;
        if (!batch.run.mesh) {
            item.firstIndex = int(batch.run.firstIndex);
            item.indexCount = int(batch.run.indexCount);
        }
        if (batch.run.material) {
            const Node& node = nodes[size_t(batch.node)];
            batch.material = *batch.run.material;
            Colour colour = batch.material.GetVector("_Colour") * batch.run.tint;
            colour.a *= node.alpha;
            batch.material.Set("_Colour", colour);
            if (colour.a < 1 && batch.material.blend == Material::Blend::Covering)
                batch.material.blend = Material::Blend::Transparent;
            batch.material.Set("_RightEye", SeesForRightEye(camera) ? 1.0f : 0.0f);
            if (batch.run.picture) batch.material.Set("_Texture", batch.run.picture);
            if (batch.run.mesh) item.model *= node.toCanvas;
            if (batch.clip >= 0) {
                batch.scissor = clips.Bounds(batch.clip, Frame(), camera);
                item.clip = &batch.scissor;
            }
        } else {
            item.joins = batch.clips.empty();
            if (batch.run.letters >= 0) batch.material.Set("_Glyphs", GlyphAtlas::Page(batch.run.letters));
            if (batch.run.emoji >= 0) batch.material.Set("_Picture", GlyphAtlas::Page(batch.run.emoji));
            if (batch.run.picture) batch.material.Set("_Picture", batch.run.picture);
            if (!batch.clips.empty()) batch.material.Set("_Clips", clips.Rows(batch.clips));
        }
        if (batch.material.blend == Material::Blend::Opaque) batch.material.blend = Material::Blend::Transparent;
        batch.material.testDepth = camera != nullptr;
        batch.material.queue = 2000; // whatever a graphic's own material says: the parts of a canvas keep their order
        list.push_back(item);
    }
}

/// A ball in the world that holds the canvas. It is twice as large as the canvas was when it was last drawn, so that it
/// may grow meanwhile. None when the canvas has to be looked at first.
std::optional<CanvasContent::Ball> CanvasContent::Surroundings() const {
    constexpr float room = 2, leastRoom = 50;
    if (!listed || nodes.empty() || !nodes[0].object) return {};
    const glm::mat4& toWorld = Frame().WorldMatrix();
    float scale = std::max({glm::length(toWorld[0]), glm::length(toWorld[1]), glm::length(toWorld[2])});
    return Ball{toWorld * glm::vec4(middle, 1), (reach * room + leastRoom) * scale};
}

/// False when the ray passes the canvas at a distance: with thousands of marks in a place, this saves nearly all the
/// work of a pointer.
bool CanvasContent::MayMeet(const Ray& ray) const {
    auto ball = Surroundings();
    return !ball || glm::length(glm::cross(ball->middle - ray.origin, glm::normalize(ray.direction))) <= ball->radius;
}

/// False when the canvas lies far outside the view, held against a cone around it. Now and then it is looked at all the
/// same, in case it has grown by more than there is room for.
bool CanvasContent::MaySee(const Camera& camera) {
    constexpr int often = 8;
    auto ball = Surroundings();
    if (!ball) return true;
    Rect window = camera.Window();
    const glm::mat4& eye = camera.GetObject().WorldMatrix();
    glm::vec3 away = ball->middle - glm::vec3(eye[3]), ahead = glm::normalize(glm::vec3(eye[2]));
    float widest = glm::length(glm::max(glm::abs(window.min), glm::abs(window.Max())));
    float beside = glm::length(glm::cross(away, ahead)), cosine = 1 / std::sqrt(1 + widest * widest);
    bool outside = (beside - glm::dot(away, ahead) * widest) * cosine > ball->radius;
    return !outside || ++leftOut % often == 0;
}

void CanvasContent::Cast(const Ray& ray, const PointerHit& pattern, std::vector<PointerHit>& hits) {
    if (!MayMeet(ray)) return;
    Refresh();
    glm::mat4 toFrame = glm::inverse(Frame().WorldMatrix());
    glm::vec4 origin = toFrame * glm::vec4(ray.origin, 1), direction = toFrame * glm::vec4(ray.direction, 0);
    for (size_t i = 0; i < graphics.size(); i++) {
        const Node& node = nodes[size_t(graphics[i].node)];
        const Graphic* graphic = graphics[i].graphic.Get();
        if (!graphic || !graphic->pointerTarget) continue;
        glm::vec3 from = node.fromCanvas * origin, along = node.fromCanvas * direction;
        if (along.z <= 0) continue; // the ray comes from behind the canvas
        float distance = -from.z / along.z;
        if (distance < 0 || !graphic->Covers(from + along * distance)) continue;
        if (!clips.Show(graphics[i].clip, origin + direction * distance)) continue;
        if (!CanvasGroup::On(*node.object).blocksRays) continue;
        PointerHit hit = pattern;
        hit.object = node.object;
        hit.point = ray.At(distance);
        if (!hit.onScreen) hit.distance = distance;
        hit.sequence += int(i);
        hits.push_back(hit);
    }
}

} // namespace lumora
