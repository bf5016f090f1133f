#include "engine/graphics/Renderer.h"

#include "engine/base/Clock.h"
#include "engine/graphics/Display.h"
#include "engine/graphics/FineSamples.h"
#include "engine/graphics/JoinedItems.h"
#include "engine/graphics/PicturesInView.h"
#include "engine/scene/Pace.h"
#include "engine/scene/World.h"

#include <GLES3/gl3.h>

namespace lumora {

namespace {

Renderer::Statistics lastFrame, thisFrame;
/// Whether the depth of the target that is drawn into holds the current view.
bool depthIsValid = false;
/// Whether anything was drawn on the display in this frame.
bool displayCleared = false;

/// Compares what the display shows with what a frame is about to draw there. The comparison is made just before the
/// graphics card, so no other code has to report its changes.
struct Passes {
    /// The fingerprint of each drawing step, in order.
    std::vector<uint64_t> shown, now;
    /// While `comparing` is on, cameras only add their steps and draw nothing.
    bool running = false, comparing = false, differ = false;
    /// The frame would have shown nothing new, so it was not drawn.
    bool leftOut = false;
    /// How many frames in a row have changed the picture.
    int changedFrames = 0;
    /// When somebody last had a frame drawn that was left out.
    double readAt = -1e9;

    void Begin(bool onlyCompare) {
        PicturesInView::BeginFrame();
        now.clear();
        running = true, comparing = onlyCompare, differ = false;
        Add(Fingerprint().Add(Display::Session()).Add(Display::Size()));
    }
    void Add(const Fingerprint& pass) {
        if (!running) return;
        now.push_back(pass.Value());
        differ |= now.size() > shown.size() || shown[now.size() - 1] != now.back();
    }
    /// Returns whether the display already shows all these steps.
    bool End() {
        running = comparing = false;
        return !differ && now.size() == shown.size();
    }
} passes;

/// The version of the target's picture, which distinguishes a new target from an old one at the same address. Drawing
/// outside of a frame is not among the steps, so it gives the picture a new version.
uint64_t DrawnInto(const RenderTarget* target) {
    if (!target || !target->Picture()) return 0;
    if (!passes.running) target->Picture()->Changed();
    return target->Picture()->Version();
}

/// The target of a camera, and the matrices that bring the world there.
struct View {
    unsigned framebuffer;
    glm::ivec2 origin, size;
    /// For places relative to the eye: far from the origin of the world they stay exact.
    glm::mat4 viewProjection;
    glm::vec3 eye;
    /// Nothing is drawn outside of this part of the target, in pixels.
    std::optional<Rect> part = {};
    /// The pixel of the target at which the framebuffer begins.
    glm::ivec2 corner{0};
    /// Set while the framebuffer is this one's.
    FineSamples* samples = nullptr;
    /// The clips of the items count in pixels from here, and each is so many pixels of the target wide.
    glm::vec2 clipsFrom{0}, clipScale{1};

    Fingerprint Begin(char kind) const {
        return Fingerprint().Add(kind).Add(framebuffer).Add(origin).Add(size).Add(viewProjection).Add(eye);
    }
};

View ViewOf(const Camera& camera) {
    glm::vec2 whole = camera.target ? camera.target->Size() : Display::Size();
    glm::ivec2 origin = glm::round(camera.viewport.min * whole);
    return {camera.target ? camera.target->Handle() : Display::Framebuffer(), origin,
            glm::ivec2(glm::round(camera.viewport.Max() * whole)) - origin,
            camera.ProjectionMatrix() * camera.RotationMatrix(), camera.GetObject().Position()};
}

void Enable(unsigned what, bool on) { on ? glEnable(what) : glDisable(what); }

void SetScissor(const View& view, const Rect* clip) {
    glm::ivec2 min = view.origin, max = min + view.size;
    const Rect scaled =
        clip ? Rect{(clip->min - view.clipsFrom) * view.clipScale, clip->size * view.clipScale} : Rect();
    for (const Rect* limit : {clip ? &scaled : nullptr, view.part ? &*view.part : nullptr}) {
        if (!limit) continue;
        min = glm::max(min, glm::ivec2(glm::round(limit->min)));
        max = glm::max(min, glm::min(max, glm::ivec2(glm::round(limit->Max()))));
    }
    glScissor(min.x - view.corner.x, min.y - view.corner.y, max.x - min.x, max.y - min.y);
}

void Begin(const View& view) {
    glBindFramebuffer(GL_FRAMEBUFFER, view.framebuffer);
    glViewport(view.origin.x - view.corner.x, view.origin.y - view.corner.y, view.size.x, view.size.y);
    glEnable(GL_SCISSOR_TEST);
    SetScissor(view, nullptr);
}

void SetBlending(Material::Blend blend) {
    Enable(GL_BLEND, blend != Material::Blend::Opaque && blend != Material::Blend::Covering);
    if (blend == Material::Blend::Transparent) glBlendFunc(GL_ONE, GL_ONE_MINUS_SRC_ALPHA);
    if (blend == Material::Blend::Additive) glBlendFuncSeparate(GL_ONE, GL_ONE, GL_ZERO, GL_ONE);
}

bool WritesDepth(const Material& material) { return material.blend == Material::Blend::Opaque && material.writeDepth; }

void SetDepth(const Material& material) {
    bool test = depthIsValid && material.testDepth, write = depthIsValid && WritesDepth(material);
    Enable(GL_DEPTH_TEST, test || write);
    glDepthFunc(test ? GL_LEQUAL : GL_ALWAYS);
    glDepthMask(write);
}

glm::mat4 AroundEye(glm::mat4 model, glm::vec3 eye) {
    model[3] -= glm::vec4(eye, 0);
    return model;
}

void FillWith(const Colour& colour) {
    glClearColor(colour.r * colour.a, colour.g * colour.a, colour.b * colour.a, colour.a);
    glClear(GL_COLOR_BUFFER_BIT);
}

/// False when the box around the mesh lies wholly outside one edge of the view.
bool InView(const Mesh& mesh, const glm::mat4& toScreen) {
    glm::vec3 middle = (mesh.BoundsMin() + mesh.BoundsMax()) / 2.0f, reach = mesh.BoundsMax() - middle;
    glm::mat4 rows = glm::transpose(toScreen);
    for (int axis = 0; axis < 3; axis++)
        for (const glm::vec4& plane : {rows[3] + rows[axis], rows[3] - rows[axis]})
            if (glm::dot(plane, glm::vec4(middle, 1)) + glm::dot(glm::abs(glm::vec3(plane)), reach) < 0) return false;
    return true;
}

/// In the order of drawing.
using Items = std::vector<const DrawItem*>;

std::array<int, 6> SortingKey(const DrawItem& item, const View& view) {
    const Material& material = *item.material;
    if (material.blend == Material::Blend::Opaque) return {0, material.queue, item.sequence};
    glm::vec3 middle =
        item.middle.value_or(item.model * glm::vec4((item.mesh->BoundsMin() + item.mesh->BoundsMax()) / 2.0f, 1));
    // In whole millimetres: things at one distance keep their order, whatever the last digit says.
    int distance = int(std::min(1e6f, glm::distance(middle, view.eye)) * 1000);
    return {1, int(item.sortingLayer), item.order, material.queue, -distance, item.sequence};
}

Items& Sort(const DrawList& list, const View& view) {
    static std::vector<std::pair<std::array<int, 6>, const DrawItem*>> sorted;
    static Items items;
    sorted.clear();
    items.clear();
    for (const DrawItem& item : list) {
        if (!item.mesh || !item.material || item.mesh->IndexCount() == 0) continue;
        bool inView = InView(*item.mesh, view.viewProjection * AroundEye(item.model, view.eye));
        if (TexturePtr picture = passes.running ? item.material->GetTexture("_Picture") : nullptr)
            PicturesInView::Add(*picture, inView);
        if (inView) sorted.emplace_back(SortingKey(item, view), &item);
    }
    std::stable_sort(sorted.begin(), sorted.end(), [](auto& a, auto& b) { return a.first < b.first; });
    for (auto& [key, item] : sorted) items.push_back(item);
    return items;
}

void AddPass(const Items& items, const View& view) {
    if (!passes.running) return;
    Fingerprint pass = view.Begin('D');
    const Material* material = nullptr;
    for (const DrawItem* item : items) {
        if (std::exchange(material, item->material) != item->material) material->AddTo(pass);
        pass.Add(item->mesh->Version()).Add(item->model).Add(item->firstIndex).Add(item->indexCount);
        if (item->clip) pass.Add(item->clip->min).Add(item->clip->size);
    }
    passes.Add(pass);
}

/// Fills a target through a material, but only within `part`.
void Fill(const View& view, const Rect* part, const TexturePtr& from, Material& through) {
    Begin(view);
    SetScissor(view, part);
    through.Set("_Texture", from);
    if (through.Use()) {
        SetBlending(through.blend);
        glDisable(GL_DEPTH_TEST);
        through.GetShader().SetTargetSize(view.size);
        through.GetShader().SetModel(glm::scale(glm::mat4(1), glm::vec3(2)), glm::mat4(1));
        Mesh::Quad()->Draw(0, 6);
    }
    through.Set("_Texture", TexturePtr());
}

View ViewOf(const RenderTarget& target) { return {target.Handle(), {0, 0}, target.Size(), glm::mat4(1), glm::vec3(0)}; }

/// Where the box around a mesh lies in the view, from 0 to 1. All of the view when it reaches behind the eye.
Rect PartOfView(const DrawItem& item, const View& view) {
    glm::mat4 toScreen = view.viewProjection * AroundEye(item.model, view.eye);
    glm::vec3 ends[] = {item.mesh->BoundsMin(), item.mesh->BoundsMax()};
    glm::vec2 low(1e6f), high(-1e6f);
    for (int corner = 0; corner < 8; corner++) {
        glm::vec4 seen = toScreen * glm::vec4(ends[corner & 1].x, ends[corner >> 1 & 1].y, ends[corner >> 2].z, 1);
        if (seen.w <= 0) return {{0, 0}, {1, 1}};
        low = glm::min(low, glm::vec2(seen) / seen.w), high = glm::max(high, glm::vec2(seen) / seen.w);
    }
    return {(low + 1.0f) / 2.0f, (high - low) / 2.0f};
}

/// What the view holds so far, a quarter as wide, and blurred where the item lies. `blur` is in its mesh's units.
TexturePtr BlurBehind(const DrawItem& item, float blur, const View& view) {
    static std::unique_ptr<RenderTarget> copy, between;
    glm::ivec2 size = glm::max(view.size / 4, 1);
    if (!copy || !copy->Handle() || ViewOf(*copy).size != size)
        for (auto* target : {&copy, &between}) *target = std::make_unique<RenderTarget>(size.x, size.y, false);

    Rect seen = PartOfView(item, view);
    glm::vec2 reach = glm::min(2 * blur * seen.size / glm::vec2(item.mesh->BoundsMax() - item.mesh->BoundsMin()), 0.1f);
    glm::vec2 low = glm::max(seen.min - reach, 0.0f), high = glm::min(seen.Max() + reach, 1.0f);
    Rect part{low * glm::vec2(size) - 2.0f, (high - low) * glm::vec2(size) + 4.0f};

    glm::ivec2 first = view.origin - view.corner, end = first + view.size;
    unsigned source = view.samples ? view.samples->Mix(end) : view.framebuffer;
    Begin(ViewOf(*copy));
    SetScissor(ViewOf(*copy), &part);
    glBindFramebuffer(GL_READ_FRAMEBUFFER, source);
    glBlitFramebuffer(first.x, first.y, end.x, end.y, 0, 0, size.x, size.y, GL_COLOR_BUFFER_BIT, GL_LINEAR);
    Material pass("blur");
    pass.Set("_Reach", glm::vec4(reach.x, 0, 0, 0));
    Fill(ViewOf(*between), &part, copy->Picture(), pass);
    pass.Set("_Reach", glm::vec4(0, reach.y, 0, 0));
    Fill(ViewOf(*copy), &part, between->Picture(), pass);
    Begin(view);
    return copy->Picture();
}

void DrawItems(const Items& items, const View& view) {
    const Material* current = nullptr;
    std::optional<Material> frosted;
    bool usable = false;
    for (const DrawItem* item : items) {
        if (item->material != current) {
            current = item->material;
            if (float blur = current->GetFloat("_BlurBehind"); blur > 0) {
                frosted.emplace(*current).Set("_Behind", BlurBehind(*item, blur, view));
                current = &*frosted;
            }
            usable = current->Use();
            if (!usable) continue;
            current->GetShader().SetTargetSize(view.size);
            SetBlending(current->blend);
            SetDepth(*current);
        }
        if (!usable) continue;
        current->GetShader().SetModel(AroundEye(item->model, view.eye), view.viewProjection);
        SetScissor(view, item->clip);
        int count = item->indexCount < 0 ? item->mesh->IndexCount() - item->firstIndex : item->indexCount;
        item->mesh->Draw(item->firstIndex, count);
        thisFrame.items++;
        thisFrame.triangles += count / 3;
    }
}

/// Whether shaders read the depth of the target. Then its picture stays as it belongs to that depth.
bool DepthIsTexture(const RenderTarget& target) {
    int kind = 0;
    glBindFramebuffer(GL_READ_FRAMEBUFFER, target.Handle());
    glGetFramebufferAttachmentParameteriv(GL_READ_FRAMEBUFFER, GL_DEPTH_ATTACHMENT,
                                          GL_FRAMEBUFFER_ATTACHMENT_OBJECT_TYPE, &kind);
    return kind == GL_TEXTURE;
}

/// The part of the target in which solid things stand, in pixels. All of the view where glass blurs what is behind it,
/// as it also looks beyond that part.
std::optional<Rect> PartWithSolids(const Items& items, const View& view) {
    glm::vec2 low(1), high(0);
    bool blurred = false;
    for (const DrawItem* item : items) {
        blurred |= item->material->GetFloat("_BlurBehind") > 0;
        // A cloud's points have no edges to smooth: between them one would only see gaps.
        bool isCloud = item->material->GetFloat("_PointSize") > 0;
        if (!WritesDepth(*item->material) || isCloud) continue;
        Rect seen = PartOfView(*item, view);
        low = glm::min(low, seen.min), high = glm::max(high, seen.Max());
    }
    if (high.x <= low.x) return {};
    if (blurred) low = glm::vec2(0), high = glm::vec2(1);
    glm::vec2 first = glm::floor(glm::max(low, 0.0f) * glm::vec2(view.size)),
              last = glm::ceil(glm::min(high, 1.0f) * glm::vec2(view.size));
    return Rect{glm::vec2(view.origin) + first, last - first};
}

/// Lives only while solid things are in view, since it takes several times the memory of a picture.
std::optional<FineSamples> samples;
bool solidsInView = false;

/// Frees the samples. A driver without a graphics card keeps what a pass has drawn into until it needs the pass's place
/// in its queue again, and that may never happen once fewer passes are on their way. A few empty ones, all behind this
/// frame's, take those places.
void ForgetSamples() {
    constexpr int places = 8;
    samples.reset();
    RenderTarget one(1, 1, false), other(1, 1, false);
    for (int pass = 0; pass < places; pass++) {
        glBindFramebuffer(GL_FRAMEBUFFER, (pass % 2 ? one : other).Handle());
        glClear(GL_COLOR_BUFFER_BIT);
    }
}

/// The items that reach beyond this part of the target.
Items WithoutPart(const Items& items, const View& view, const Rect& part) {
    Items others;
    for (const DrawItem* item : items) {
        Rect seen = PartOfView(*item, view);
        glm::vec2 low = glm::vec2(view.origin) + glm::max(seen.min, 0.0f) * glm::vec2(view.size),
                  high = glm::vec2(view.origin) + glm::min(seen.Max(), 1.0f) * glm::vec2(view.size);
        bool within = glm::all(glm::greaterThanEqual(low, part.min)) && glm::all(glm::lessThanEqual(high, part.Max()));
        if (!within) others.push_back(item);
    }
    return others;
}

/// Clearing the depth costs as much as drawing: a panorama with nothing solid before it does without.
void DrawInDepth(const Items& items, const View& view) {
    if (!depthIsValid &&
        std::ranges::any_of(items, [](const DrawItem* item) { return WritesDepth(*item->material); })) {
        glDepthMask(true);
        glClear(GL_DEPTH_BUFFER_BIT);
        depthIsValid = true;
    }
    DrawItems(items, view);
}

/// Draws the part with solid things with several samples for each pixel. The rest of a view has no edges that need
/// them: pictures cover it, and interfaces smooth their own.
void SmoothSolids(const Items& items, const View& view, const Rect& part, const Colour& ground) {
    solidsInView = true;
    if (!samples) samples.emplace();
    View fine = view;
    fine.part = part;
    fine.corner = glm::ivec2(part.min) - samples->Add(view.framebuffer, part.min, part.size);
    fine.framebuffer = samples->Framebuffer();
    fine.samples = &*samples;
    Begin(fine);
    FillWith(ground);
    depthIsValid = false;
    DrawInDepth(items, fine);
}

/// The eye that is followed by the other one. A small part with solid things keeps only some of the graphics card busy,
/// so this eye's part waits, and both are drawn in one pass.
const Camera* firstEye = nullptr;

/// Whether these are the two eyes of a headset, and nobody needs the first one's picture before the second one's.
bool AreEyes(const Camera& first, const Camera& second) {
    return first.target && second.target && first.target != second.target && first.depth == second.depth &&
           !first.overlay.HasListeners() && !first.afterRender.HasListeners();
}

/// A large part keeps all of the graphics card busy, and two of them would take much memory.
bool IsSmall(const Rect& part, const View& view) {
    return 4 * part.size.x * part.size.y <= float(view.size.x) * float(view.size.y);
}

} // namespace

Renderer::Renderer()
    : draw(World::Get().At(Stage::Render, DrawFrame)),
      present(World::Get().At(Stage::Bury, [] { Display::Present(!passes.leftOut); })) {}

void Renderer::DrawFrame() {
    // After this many changed frames in a row, the next one is drawn without a comparison.
    constexpr int certainlyMoving = 2;
    if (passes.changedFrames < certainlyMoving && !Display::PacedElsewhere() && ShowsTheSame()) {
        passes.leftOut = true;
        passes.changedFrames = 0;
    } else {
        passes.leftOut = !IsWatched();
        passes.leftOut ? LeaveUnseen() : DrawAll();
    }
}

/// Whether somebody looks at the window, or a listener or a headset takes the cameras' pictures.
bool Renderer::IsWatched() {
    return Display::Seen() || Display::PacedElsewhere() || std::ranges::any_of(Camera::ByDepth(), [](auto& camera) {
               return camera && camera->ActiveAndEnabled() && camera->afterRender.HasListeners();
           });
}

/// There is a new picture, but it is drawn only if somebody reads it, such as the live view.
void Renderer::LeaveUnseen() {
    // Whoever watches the window from elsewhere doesn't read each frame. Animations go on in between.
    constexpr double longestBetweenReads = 2;
    if (Time::Real() - passes.readAt > longestBetweenReads) PicturesInView::HideAll();
    passes.changedFrames++;
    lastFrame.number++;
}

bool Renderer::ShowsTheSame() {
    passes.Begin(true);
    for (const Ref<Camera>& camera : Camera::ByDepth()) {
        if (!camera || !camera->ActiveAndEnabled()) continue;
        passes.differ |= camera->afterRender.HasListeners(); // the listeners need a new picture
        if (passes.differ) break;
        camera->Render();
    }
    if (!passes.differ) Overlay()();
    return passes.End();
}

void Renderer::DrawLeftOut() {
    // Off-screen, the last picture is still in its target.
    if (passes.leftOut && !Display::Offscreen()) {
        passes.readAt = Time::Real();
        DrawAll();
    }
    passes.leftOut = passes.leftOut && Display::Offscreen();
}

void Renderer::Forget() { passes.shown.clear(); }

void Renderer::DrawAll() {
    Pace::Stir();
    passes.Begin(false);
    JoinedItems::BeginFrame();
    thisFrame = {};
    displayCleared = solidsInView = false;
    std::vector<Ref<Camera>> cameras = Camera::ByDepth();
    for (size_t i = 0; i < cameras.size(); i++) {
        if (!cameras[i] || !cameras[i]->ActiveAndEnabled()) continue;
        bool eyes = i + 1 < cameras.size() && cameras[i + 1] && AreEyes(*cameras[i], *cameras[i + 1]);
        firstEye = eyes ? &*cameras[i] : nullptr;
        cameras[i]->Render();
        thisFrame.cameras++;
    }
    firstEye = nullptr;
    if (Display::IsOpen() && !displayCleared) {
        // Without a camera nothing clears the window, and it would show the picture from two frames ago.
        glBindFramebuffer(GL_FRAMEBUFFER, Display::Framebuffer());
        glDisable(GL_SCISSOR_TEST);
        glClearColor(0, 0, 0, 1);
        glClear(GL_COLOR_BUFFER_BIT);
    }
    Overlay()();
    if (!solidsInView && samples) ForgetSamples();
    thisFrame.number = lastFrame.number + 1;
    lastFrame = thisFrame;
    passes.changedFrames = passes.End() ? 0 : passes.changedFrames + 1;
    passes.shown = passes.now;
}

void Renderer::Draw(const Camera& camera, const DrawList& list) {
    if (!Display::IsOpen()) return;
    View view = ViewOf(camera);
    passes.Add(view.Begin('C').Add(camera.clearColour.value_or(Colour(-1))).Add(DrawnInto(camera.target.get())));
    Items& items = Sort(list, view);
    AddPass(items, view);
    if (passes.comparing) return;
    JoinedItems::Join(items, view.eye, [&](const DrawItem& item) { return PartOfView(item, view); });

    std::optional<Rect> solid;
    if (camera.clearColour && !(camera.target && DepthIsTexture(*camera.target))) solid = PartWithSolids(items, view);
    auto drawRest = [&] {
        Begin(view);
        displayCleared |= !camera.target;
        if (camera.clearColour) FillWith(*camera.clearColour);
        depthIsValid = false;
        DrawInDepth(solid ? WithoutPart(items, view, *solid) : items, view);
    };
    bool mayShareAPass = solid && IsSmall(*solid, view);
    if (samples && !mayShareAPass) samples->Finish();
    // The solid things of two eyes are drawn right after each other, or they would not be one pass.
    bool isSecondEye = samples && samples->HasParts();
    if (!isSecondEye) drawRest();
    if (solid) SmoothSolids(items, view, *solid, *camera.clearColour);
    if (isSecondEye) drawRest();
    if (samples && !(mayShareAPass && &camera == firstEye)) samples->Finish();
}

static void DrawFlat(const DrawList& list, const View& view) {
    Items& items = Sort(list, view);
    AddPass(items, view);
    if (passes.comparing) return;
    JoinedItems::Join(items, view.eye, [&](const DrawItem& item) { return PartOfView(item, view); });
    Begin(view);
    depthIsValid = false;
    DrawItems(items, view);
}

static glm::mat4 PixelsOf(const Rect& part) {
    return glm::ortho(part.min.x, part.Max().x, part.min.y, part.Max().y, -10000.0f, 10000.0f);
}

void Renderer::DrawOverlay(const DrawList& list, glm::ivec2 size) {
    if (!Display::IsOpen()) return;
    DrawFlat(list, {Display::Framebuffer(), {0, 0}, Display::Size(), PixelsOf({{0, 0}, size}), glm::vec3(0)});
}

void Renderer::DrawOverlay(const DrawList& list, const Rect& part, const Camera& camera) {
    if (!Display::IsOpen()) return;
    View view = ViewOf(camera);
    view.viewProjection = PixelsOf(part);
    view.eye = glm::vec3(0);
    view.clipsFrom = part.min;
    view.clipScale = glm::vec2(view.size) / part.size;
    DrawFlat(list, view);
}

void Renderer::Blit(const TexturePtr& from, RenderTarget& to, Material& through) {
    if (!Display::IsOpen()) return;
    Fingerprint pass = ViewOf(to).Begin('B').Add(DrawnInto(&to)).Add(from ? from->Version() : 0);
    through.AddTo(pass);
    passes.Add(pass);
    // This is also drawn while frames are compared, because some of these pictures are made only once and then kept.
    depthIsValid = false;
    Fill(ViewOf(to), nullptr, from, through);
}

void Renderer::Mirror(const Camera& from, const Camera& to) {
    if (!Display::IsOpen()) return;
    View source = ViewOf(from), view = ViewOf(to);
    passes.Add(source.Begin('M').Add(view.Begin('M').Value()));
    if (passes.comparing) return;
    Rect whole = from.Window(), part = to.Window();
    auto pixel = [&](glm::vec2 place) {
        return source.origin + glm::ivec2(glm::round((place - whole.min) / whole.size * glm::vec2(source.size)));
    };
    glm::ivec2 min = pixel(part.min), max = pixel(part.Max()), end = view.origin + view.size;
    Begin(view);
    displayCleared |= !to.target;
    glBindFramebuffer(GL_READ_FRAMEBUFFER, source.framebuffer);
    glBlitFramebuffer(min.x, min.y, max.x, max.y, view.origin.x, view.origin.y, end.x, end.y, GL_COLOR_BUFFER_BIT,
                      GL_LINEAR);
}

void Renderer::Copy(const Camera* from, const RenderTarget& to, const Rect& part) {
    if (!Display::IsOpen()) return;
    if (!from || !from->target) DrawLeftOut();
    DrawnInto(&to);
    View source = from ? ViewOf(*from) : View{Display::Framebuffer(), {0, 0}, Display::Size(), glm::mat4(1), {}};
    Begin(ViewOf(to));
    glBindFramebuffer(GL_READ_FRAMEBUFFER, source.framebuffer);
    glm::ivec2 end = source.origin + source.size;
    glm::ivec2 first(part.min * glm::vec2(to.Size())), last(part.Max() * glm::vec2(to.Size()));
    glBlitFramebuffer(source.origin.x, source.origin.y, end.x, end.y, first.x, first.y, last.x, last.y,
                      GL_COLOR_BUFFER_BIT, GL_LINEAR);
}

Event<>& Renderer::Overlay() {
    static Event<> event;
    return event;
}

const Renderer::Statistics& Renderer::LastFrame() { return lastFrame; }

} // namespace lumora
