/*
 * Decides where each canvas stands, which canvases draw themselves and in what order, and which of
 * them a pointer meets. A static roster holds the enabled canvases, while each CanvasContent lists
 * what is below its canvas, draws it and tests it against rays; changes in the tree are passed up
 * to it. Drawing takes two paths: Collect serves a camera, DrawScreen the canvases over the screen
 * and those among them. Cast follows the same split. Only the outermost canvas is placed and
 * scaled, by FitIntoView.
 */
#include "engine/ui/Canvas.h"

#include "engine/graphics/Display.h"
#include "engine/graphics/Roster.h"
#include "engine/ui/CanvasContent.h"
#include "engine/ui/Interface.h"

namespace lumora {

static Roster<Canvas>& Canvases() {
    static Roster<Canvas> canvases;
    return canvases;
}

// The content caches the canvases above it by Ancestry::Version(), so a canvas that comes or goes
// has to announce it. Otherwise those below would keep a wrong outermost canvas.
Canvas::Canvas() : content(std::make_unique<CanvasContent>(*this)) { Ancestry::Changed(); }
Canvas::~Canvas() { Ancestry::Changed(); }

Rectangle& Canvas::CreateOnScreen(std::string name, int order, Object* parent) {
    Object& object = Object::Create(std::move(name), parent);
    object.SetLayer(Layer::Interface);
    object.Add<Canvas>().order = order;
    return *object.Get<Rectangle>();
}

Rectangle& Canvas::CreateInWorld(std::string name, glm::vec2 size, float unitSize, Object* parent) {
    // Inactive until the kind is set: Awake calls FitIntoView, which would fit the default kind,
    // Screen, to the display. With 400 by 300 units of 0.001 the canvas measures 0.4 by 0.3 metres
    // below an unscaled parent.
    Object& object = Object::CreateInactive(std::move(name), parent);
    object.Add<Canvas>().SetKind(Kind::World);
    object.SetLocalScale(unitSize);
    object.SetActive(true);
    // The canvas of an object below a hidden parent is not awake yet.
    return object.GetOrAdd<Rectangle>().SetSizeOffset(size);
}

void Canvas::Awake() {
    GetObject().GetOrAdd<Rectangle>();
    FitIntoView();
}

void Canvas::OnEnable() {
    Drawable::OnEnable();
    Canvases().Join(*this);
    ContentChanged(GetObject());
    // A canvas that overrides sorting ends the first call at itself, so the one above needs a call
    // of its own.
    if (GetObject().Parent()) ContentChanged(*GetObject().Parent());
}

void Canvas::OnDisable() {
    Drawable::OnDisable();
    Canvases().Leave(*this);
    if (GetObject().Parent()) ContentChanged(*GetObject().Parent());
}

void Canvas::SetKind(Kind newKind, lumora::Camera* newCamera, float newDistance) {
    kind = newKind;
    camera = newCamera;
    distance = newDistance;
    FitIntoView();
}

void Canvas::SetReference(glm::vec2 resolution, float newWeight) {
    reference = resolution;
    weight = newWeight;
    FitIntoView();
}

// The width follows from height and aspect: 1000 by 1000 pixels with an aspect of 1.2 count as
// 1200 by 1000.
glm::vec2 Canvas::PixelSize() const {
    if (kind != Kind::Camera || !camera) return Display::Size();
    // An eye's pixels need not be square.
    return camera->PixelSize().y * glm::vec2(camera->Aspect(), 1);
}

float Canvas::UnitScale() const {
    if (kind == Kind::World) return 1;
    // At 1920 by 1440 pixels and a reference of 1280 by 720 the scale is (1.5, 2): weight 0 gives
    // 1.5, weight 1 gives 2, weight 0.5 about 1.73. At least one pixel is assumed, since
    // FitIntoView divides by the result.
    glm::vec2 scale = glm::max(PixelSize(), 1.0f) / reference;
    return std::pow(scale.x, 1 - weight) * std::pow(scale.y, weight);
}

// The canvas above leaves a branch that overrides out of its list, so switching moves the branch
// between two lists and both sides are told.
void Canvas::OverrideSorting(bool on) {
    overrides = on;
    ContentChanged(GetObject());
    if (GetObject().Parent()) ContentChanged(*GetObject().Parent());
}

// Climbs from canvas to canvas until one overrides sorting or none is above. Null when the object
// has no canvas at or above it.
Canvas* Canvas::Of(const Object& object) {
    Canvas* nearest = object.GetAbove<Canvas>(true);
    while (nearest && !nearest->overrides) {
        Object* parent = nearest->GetObject().Parent();
        Canvas* above = parent ? parent->GetAbove<Canvas>(true) : nullptr;
        if (!above) break;
        nearest = above;
    }
    return nearest;
}

Canvas& Canvas::Outermost() {
    Canvas* outermost = content->Above().outermost;
    return outermost ? *outermost : *this;
}

// Stops after the first canvas that overrides sorting, because the canvases beyond it do not list
// what is below it.
void Canvas::ContentChanged(const Object& object) {
    for (const Object* above = &object; above; above = above->Parent())
        if (auto* canvas = above->Get<Canvas>()) {
            canvas->content->Changed();
            if (canvas->overrides) return;
        }
}

// Leaves alone canvases in the world, nested ones and those that wait for a camera. By default,
// 1920 by 1440 pixels give a scale of 2 and a size of 960 by 720 units.
void Canvas::FitIntoView() {
    if (kind == Kind::World || &Outermost() != this || (kind == Kind::Camera && !camera)) return;
    Object& object = GetObject();
    Rectangle& rectangle = object.GetOrAdd<Rectangle>();
    glm::vec2 size = PixelSize() / UnitScale();
    if (rectangle.Size() != size) rectangle.SetSizeOffset(size);

    // Below a canvas over the screen, places in the world count pixels.
    glm::vec3 middle(PixelSize() / 2.0f, 0);
    glm::quat rotation(1, 0, 0, 0);
    float unit = UnitScale();
    if (kind == Kind::Camera) {
        rotation = camera->GetObject().Rotation();
        middle = camera->GetObject().Position() + rotation * (glm::vec3(camera->shift, 1) * distance);
        // The height of the view at this distance, shared out among the units: 60 degrees at
        // distance 1 show about 1.155, so each of 720 units is about 0.0016 long.
        unit = 2 * distance * std::tan(glm::radians(camera->fieldOfView) / 2) / size.y;
    }
    // An object's position is that of its pivot, not of its middle. With pivot (0, 0), 960 by 720
    // units and a unit of 2, the offset is (-960, -720), which leads from the middle of the screen
    // to its corner (0, 0).
    glm::vec3 place = middle + rotation * glm::vec3((rectangle.Pivot() - 0.5f) * size * unit, 0);
    if (object.LocalScale() != glm::vec3(unit)) object.SetLocalScale(unit);
    if (object.Rotation() != rotation) object.SetRotation(rotation);
    if (object.Position() != place) object.SetPosition(place);
}

// A nested canvas that does not override sorting is drawn as part of the one above, so drawing it
// here too would show it twice.
bool Canvas::DrawsItself() {
    Canvas& outermost = Outermost();
    return ActiveAndEnabled() && outermost.Enabled() && (overrides || &outermost == this);
}

/// The main camera, when it draws the window itself.
static Camera* WindowCamera() { return Interface::viewIsFlat ? Camera::Main() : nullptr; }

// Only the outermost canvas's flag counts. Without a flat window camera this is false, and the
// canvas is treated like others in the world.
bool Canvas::IsAmongScreens(const lumora::Camera* window) {
    Canvas& outermost = Outermost();
    return outermost.amongScreens && outermost.kind == Kind::World && window;
}

void Canvas::Collect(const lumora::Camera& seer, DrawList& list) {
    if (!DrawsItself()) return;
    lumora::Camera* window = WindowCamera();
    // These two draw it with the screen's canvases.
    if ((&seer == window || seer.overlay.HasListeners()) && IsAmongScreens(window)) return;
    Canvas& outermost = Outermost();
    if (outermost.kind == Kind::Screen || (outermost.kind == Kind::Camera && outermost.camera != &seer)) return;
    outermost.FitIntoView(); // the camera may have moved since the canvas was placed
    // The outermost canvas starts at 0 and one directly below it at 1000, so at equal layer and
    // order the nested one has the higher number.
    DrawItem pattern{.sortingLayer = sortingLayer, .order = order, .sequence = Nesting() * mostBatches};
    // All canvases below one outermost share this point, so only layer, order and sequence can
    // tell them apart.
    pattern.middle = outermost.GetObject().Position();
    content->Collect(pattern, &seer, list);
}

int Canvas::Nesting() const { return content->Above().count; }

/// Whether an object comes first when the tree is walked from the top. The depths are those of the objects.
static bool StandsBefore(const Object* first, int firstDepth, const Object* second, int secondDepth) {
    // The deeper object is first raised to the other's depth, so that both can then climb in step.
    for (int depth = firstDepth; depth > secondDepth; depth--) first = first->Parent();
    for (int depth = secondDepth; depth > firstDepth; depth--) second = second->Parent();
    // One object is above the other, and the upper one comes first. For an object and itself this
    // is false, as sorting requires.
    if (first == second) return firstDepth < secondDepth;
    // Ends at two siblings, or at two roots, whose parents are both null.
    while (first->Parent() != second->Parent()) {
        first = first->Parent();
        second = second->Parent();
    }
    return first->SiblingIndex() < second->SiblingIndex();
}

std::vector<Canvas*> Canvas::OnScreen() {
    struct Entry {
        std::pair<SortingLayer, int> key;
        Canvas* canvas;
    };
    std::vector<Entry> entries;
    const lumora::Camera* window = WindowCamera();
    // Uses the window camera unchecked, so it may only be asked after IsAmongScreens, which is
    // false without one.
    auto isSeen = [&](const Canvas& canvas) {
        return !window->covered && (window->mask & LayerBit(canvas.DrawLayer()));
    };
    Canvases().ForEach([&](Canvas& canvas) {
        if ((canvas.Outermost().kind == Kind::Screen || (canvas.IsAmongScreens(window) && isSeen(canvas))) &&
            canvas.DrawsItself())
            entries.push_back({{canvas.sortingLayer, canvas.order}, &canvas});
    });
    std::ranges::stable_sort(entries, {}, &Entry::key);
    auto isBefore = [](const Entry& a, const Entry& b) {
        return StandsBefore(&a.canvas->GetObject(), a.canvas->content->Above().depth, &b.canvas->GetObject(),
                            b.canvas->content->Above().depth);
    };
    // Canvases of the same order are drawn as they stand in the tree. Most of them were made in that order too.
    for (auto first = entries.begin(); first != entries.end();) {
        auto last = std::find_if(first, entries.end(), [&](const Entry& entry) { return entry.key != first->key; });
        if (!std::is_sorted(first, last, isBefore)) std::sort(first, last, isBefore);
        first = last;
    }
    std::vector<Canvas*> sorted;
    for (const Entry& entry : entries) sorted.push_back(entry.canvas);
    return sorted;
}

void Canvas::DrawScreen(DrawList& list, uint32_t without) {
    DrawItem pattern{.middle = glm::vec3(0)};
    for (Canvas* canvas : OnScreen()) {
        if (without & LayerBit(canvas->DrawLayer())) continue;
        pattern.sortingLayer = canvas->sortingLayer;
        pattern.order = canvas->order;
        const lumora::Camera* seer = canvas->Outermost().kind == Kind::World ? WindowCamera() : nullptr;
        size_t first = list.size();
        canvas->content->Collect(pattern, seer, list);
        // Canvases in the world are brought into the pixels of the screen. Only the items just
        // added are converted, as the list may already hold others.
        if (seer)
            for (DrawItem& item : std::span(list).subspan(first)) item.model = seer->ToPixels() * item.model;
        pattern.sequence += mostBatches;
    }
}

void Canvas::FitAll() {
    Canvases().ForEach([](Canvas& canvas) { canvas.FitIntoView(); });
}

void Canvas::Cast(const Ray& ray, std::optional<glm::vec2> position, std::vector<PointerHit>& hits) {
    PointerHit pattern;
    // Without a position on the screen there is no window camera here, so canvases among the
    // screens are left to the second pass, like others in the world.
    lumora::Camera* window = position ? WindowCamera() : nullptr;
    if (position)
        for (Canvas* canvas : OnScreen()) {
            canvas->Outermost().FitIntoView(); // the object above the canvas may have turned since it was placed
            pattern.onScreen = canvas->Outermost().kind == Kind::Screen;
            pattern.amongScreens = !pattern.onScreen;
            pattern.camera = pattern.onScreen ? nullptr : window;
            pattern.canvas = canvas->GetObject();
            pattern.sortingLayer = int(canvas->sortingLayer);
            pattern.order = canvas->order;
            // Over the screen the ray runs straight ahead through the pointer's pixel, starting
            // far in front of the canvas.
            canvas->content->Cast(pattern.onScreen ? Ray{glm::vec3(*position, -1e4f), {0, 0, 1}} : ray, pattern, hits);
            // The content adds the graphic's index to this: index 5 in the second canvas gets
            // 100005, above whatever the first canvas holds.
            pattern.sequence += mostGraphics;
        }
    lumora::Camera* main = lumora::Camera::Main();
    Canvases().ForEach([&](Canvas& canvas) {
        Canvas& outermost = canvas.Outermost();
        if (outermost.kind == Kind::Screen || canvas.IsAmongScreens(window) || !canvas.DrawsItself()) return;
        lumora::Camera* seer = outermost.kind == Kind::Camera ? outermost.camera.Get() : main;
        // A canvas that its camera's mask leaves out cannot be hit, nor one that waits for a
        // camera. One in the world can be hit even when there is no main camera.
        if (seer ? !(seer->mask & LayerBit(canvas.DrawLayer())) : outermost.kind == Kind::Camera) return;
        // A pointer on the screen points at what this camera shows there.
        Ray from = position && seer && !seer->target && seer != main ? seer->ScreenRay(*position) : ray;
        // The content normalizes the direction, which is undefined for a zero vector.
        if (from.direction == glm::vec3(0)) return;
        canvas.content->Cast(from,
                             {.canvas = canvas.GetObject(),
                              .camera = seer,
                              .sortingLayer = int(canvas.sortingLayer),
                              .order = canvas.order,
                              .sequence = canvas.Nesting() * mostGraphics},
                             hits);
    });
}

void CanvasGroup::OnEnable() { CameOrWent(); }
void CanvasGroup::OnDisable() { CameOrWent(); }

// Raises Version() for the widgets below, and has the lists made anew, since they hold only
// enabled groups.
void CanvasGroup::CameOrWent() {
    changes++;
    Canvas::ContentChanged(GetObject());
}

CanvasGroup::Effect CanvasGroup::On(const Object& object) {
    Effect effect;
    for (const Object* above = &object; above; above = above->Parent()) {
        auto* group = above->Get<CanvasGroup>();
        if (!group || !group->Enabled()) continue;
        effect.alpha *= group->alpha;
        effect.interactable &= group->interactable;
        effect.blocksRays &= group->blocksRays;
        // Comes after the group's own effect: alpha 0.5 below another 0.5 gives 0.25, but 0.5 if
        // the inner group ignores its parents.
        if (group->ignoreParents) break;
    }
    return effect;
}

// Starts from the current alpha, so a fade that replaces a running one goes on from where that one
// was.
void CanvasGroup::FadeTo(float to, float seconds, std::function<void()> done, Ease ease) {
    Tween::Float(*this, "alpha", alpha, to, {.seconds = seconds, .ease = ease, .done = std::move(done)},
                 [this](float value) { alpha = value; });
}

// Lists hold only enabled clips, so switching one needs a new list; a changed radius or margin is
// found by comparison in Refresh.
void Clip::OnEnable() { Canvas::ContentChanged(GetObject()); }
void Clip::OnDisable() { Canvas::ContentChanged(GetObject()); }

} // namespace lumora
