/*
 * Writes three kinds of log record about where things stand in the scene. When a tour's extras
 * have loaded in a watched node, a routine waits, then Capture gathers one line per object and
 * Flush writes them as HSDUMP. That routine also arms a phase capture: the next Update takes the
 * first sample, the later steps of the same frame add theirs, and a second routine writes them as
 * HSFRAME. Independently, OnBeforeRender can write HSPROBE lines that compare the eye's place at
 * Update with its place at rendering.
 */
#include "services/diagnostics/HotspotAlignmentMonitor.h"

#include "engine/base/Clock.h"
#include "engine/base/Log.h"
#include "engine/graphics/Drawable.h"
#include "engine/scene/MethodTable.h"
#include "engine/scene/World.h"
#include "engine/ui/Canvas.h"
#include "foundation/ports/EventManager.h"
#include "foundation/values/TimeTexts.h"
#include "scripts/VRScript.h"
#include "services/diagnostics/ProbeText.h"
#include "state/tour/NodeState.h"

namespace lumora {

namespace {

// The variable exists for the effect of its initialiser, which registers the method by name before
// anything can look it up; nothing reads its value.
[[maybe_unused]] const bool alignmentCanBeCaptured = MethodTable::Add<HotspotAlignmentMonitor>(
    "CaptureNow", [](HotspotAlignmentMonitor& monitor, std::string_view) { monitor.CaptureNow(); });

std::string Exactly(const glm::vec3& vector) { return VectorText(vector, 3, ","); }
std::string Exactly(const glm::vec2& vector) { return fmt::format("({:.3f},{:.3f})", vector.x, vector.y); }
std::string Exactly(const glm::quat& turn) {
    return fmt::format("({:.3f},{:.3f},{:.3f},{:.3f})", turn.x, turn.y, turn.z, turn.w);
}

// The lengths of the first three matrix columns are the scale along each axis, with all parents
// included. A length has no sign, so a mirrored axis shows as a positive number here, while lScale
// keeps its sign.
glm::vec3 WorldScale(const Object& object) {
    const glm::mat4& matrix = object.WorldMatrix();
    return {glm::length(matrix[0]), glm::length(matrix[1]), glm::length(matrix[2])};
}

// One line per object: the transform comes first, then a section for each of the listed components
// that the object has. A missing component adds nothing, so readers of the log must look for the
// section's name and not count columns.
std::string Fields(const Object& object) {
    std::string text = fmt::format(
        "{} active={} layer={} wPos={} wEul={} wQuat={} wScale={} lPos={} lEul={} lScale={}", object.Name(),
        YesOrNo(object.ActiveInScene()), object.Layer(), Exactly(object.Position()),
        Exactly(EulerAngles(object.Rotation())), Exactly(object.Rotation()), Exactly(WorldScale(object)),
        Exactly(object.LocalPosition()), Exactly(EulerAngles(object.LocalRotation())), Exactly(object.LocalScale()));
    if (auto* place = object.Get<Rectangle>())
        text += fmt::format(" | rect anchored={} sizeDelta={} pivot={} aMin={} aMax={}", Exactly(place->Position()),
                            Exactly(place->SizeOffset()), Exactly(place->Pivot()), Exactly(place->AnchorMin()),
                            Exactly(place->AnchorMax()));
    if (auto* canvas = object.Get<Canvas>())
        text += fmt::format(" | canvas mode={} sortLayer={} order={} overrideSort={} cam={}", NameOf(canvas->GetKind()),
                            NameOf(canvas->sortingLayer), canvas->order, YesOrNo(canvas->OverridesSorting()),
                            canvas->GetCamera() ? canvas->GetCamera()->GetObject().Name() : "null");
    if (auto* camera = object.Get<Camera>())
        text += fmt::format(" | camera fov={:.3f} depth={:.3f} cull={} clear={} rect={}{}", camera->fieldOfView,
                            camera->depth, camera->mask, camera->clearColour ? "Solid" : "Nothing",
                            Exactly(camera->viewport.min), Exactly(camera->viewport.size));
    if (auto* group = object.Get<CanvasGroup>())
        text += fmt::format(" | cgroup alpha={:.3f} interactable={} blocks={}", group->alpha,
                            YesOrNo(group->interactable), YesOrNo(group->blocksRays));
    if (auto* renderer = object.Get<MeshRenderer>())
        text += fmt::format(" | rend shader={}", renderer->material ? renderer->material->GetShader().Name() : "null");
    return text;
}

// Walks the scene level by level, so the matches nearest the top come first, and callers that take
// the front get the shallowest one. The list grows while it is read, which is why the loop uses an
// index: an insertion can invalidate iterators.
std::vector<const Object*> AllNamed(const std::string& name) {
    std::vector<const Object*> found, open(World::Get().TopObjects().begin(), World::Get().TopObjects().end());
    for (size_t at = 0; at < open.size(); at++) {
        if (open[at]->Name() == name) found.push_back(open[at]);
        open.insert(open.end(), open[at]->Children().begin(), open[at]->Children().end());
    }
    return found;
}

/// The objects from the top of the scene down to this one.
std::vector<const Object*> ChainTo(const Object& object) {
    std::vector<const Object*> chain;
    for (const Object* at = &object; at; at = at->Parent()) chain.insert(chain.begin(), at);
    return chain;
}

// Two spaces for each level below the top: an object at depth 3 is indented by six.
std::string Indented(std::string_view tag, size_t depth, const Object& object) {
    return fmt::format("{} {}{}", tag, std::string(2 * depth, ' '), Fields(object));
}

} // namespace

void HotspotAlignmentMonitor::OnEnable() {
    EventManager::onTourExtrasLoaded.Add(*this, [this](auto&, auto&) {
        // The node is tested when the event arrives, not again after the wait.
        if (WatchesNode()) StartRoutine(CaptureAfterDelay());
    });
    rendering = World::Get().At(
        Stage::Render, [this] { OnBeforeRender(); }, -1);
}

void HotspotAlignmentMonitor::OnDisable() {
    EventManager::onTourExtrasLoaded.Remove(*this);
    rendering.End();
}

// An empty target matches every node; otherwise the id must be exactly equal.
bool HotspotAlignmentMonitor::WatchesNode() const {
    return targetNode.empty() || targetNode == NodeState::currentNodeId;
}

// A given anchor wins over the main camera. The result is null when there is neither, so both
// callers test it. Unlike DumpEye, this does not search the scene by name.
const Object* HotspotAlignmentMonitor::ProbeEye() const {
    if (centerEyeAnchor) return centerEyeAnchor.Get();
    return Camera::Main() ? &Camera::Main()->GetObject() : nullptr;
}

Routine HotspotAlignmentMonitor::CaptureAfterDelay() {
    // Even with a delay of zero or less the capture waits for the end of the frame, so it does not
    // run inside the event. The function needs its namespace here because the enumerator
    // EndOfFrame of Phase hides it inside the class.
    if (settleDelay > 0)
        co_await Seconds(settleDelay);
    else
        co_await lumora::EndOfFrame();
    Capture("onLoadingEnded");
    // Only arms the phase capture. The next Update starts it, so that the samples begin with the
    // first phase of a frame.
    phaseCapturePending = captureFramePhases;
}

// Places of objects.

void HotspotAlignmentMonitor::Capture(std::string_view reason) {
    // The number goes into each line of this dump, which keeps the lines of successive captures
    // apart.
    captureId++;
    lines.clear();
    auto hotspots = AllNamed(hotspotName);
    // Without an interface of the tour's own, the object of a hotspot has a longer name, and scripts know it by its id.
    if (hotspots.empty())
        for (auto* element : VRScript::GetElements(hotspotName, nullptr, false))
            hotspots.push_back(&element->GetObject());
    if (hotspots.empty()) lines.push_back(fmt::format("HS (no object named '{}')", hotspotName));
    for (size_t i = 0; i < hotspots.size(); i++) {
        lines.push_back(fmt::format("HS == hotspot[{}] '{}' ancestors(root->hs) + subtree ==", i, hotspotName));
        auto chain = ChainTo(*hotspots[i]);
        // Stops one short of the chain's end, as DumpSubtree writes the hotspot itself. With a
        // chain of three objects the ancestors get depths 0 and 1, and the subtree starts at depth
        // 2, directly below them.
        for (size_t depth = 0; depth + 1 < chain.size(); depth++) lines.push_back(Indented("HS", depth, *chain[depth]));
        DumpSubtree("HS", *hotspots[i], int(chain.size()) - 1);
    }
    DumpEye("EYEc", centerEyeAnchor, centerEyeName);
    DumpEye("EYEl", leftEyeAnchor, leftEyeName);
    DumpEye("EYEr", rightEyeAnchor, rightEyeName);
    for (auto& [tag, name] : {std::pair("PANOl", panoLeftName), std::pair("PANOr", panoRightName)}) {
        if (!includePano) break;
        auto cubes = AllNamed(name);
        lines.push_back(fmt::format("{} {}'{}' {}", tag, cubes.empty() ? "(" : "== ", name,
                                    cubes.empty() ? "not found)" : "subtree =="));
        // Only the first cube of that name is written, even if there are several.
        if (!cubes.empty()) DumpSubtree(tag, *cubes.front(), 0);
    }
    Flush(reason);
}

// The given anchor is preferred to the name; by name the first match counts. An eye that cannot be
// found still leaves a line, so its absence shows in the log.
void HotspotAlignmentMonitor::DumpEye(std::string_view tag, const Ref<Object>& anchor, const std::string& name) {
    auto named = AllNamed(name);
    const Object* eye = anchor ? anchor.Get() : named.empty() ? nullptr : named.front();
    if (!eye) {
        lines.push_back(fmt::format("{} (eye '{}' not found / not wired)", tag, name));
        return;
    }
    lines.push_back(fmt::format("{} == eye ancestors(root->anchor) ==", tag));
    auto chain = ChainTo(*eye);
    for (size_t depth = 0; depth < chain.size(); depth++) lines.push_back(Indented(tag, depth, *chain[depth]));
}

// Writes the parent before its children and goes down to the leaves, so the indentation alone
// shows the tree.
void HotspotAlignmentMonitor::DumpSubtree(std::string_view tag, const Object& object, int indent) {
    lines.push_back(Indented(tag, size_t(indent), object));
    for (const Object* child : object.Children()) DumpSubtree(tag, *child, indent + 1);
}

void HotspotAlignmentMonitor::Flush(std::string_view reason) {
    constexpr size_t longestMessage = 6000;
    // The header goes out first and tells the number of lines. Together with the index in each
    // line, this lets a reader notice when part of a dump is lost.
    Log::Info("HSDUMP|cap={}|HDR|node={}|reason={}|time={}|rigPanTour={:.3f}|northPan={:.3f}|lines={}", captureId,
              NodeState::currentNodeId, reason, TimeWithMilliseconds("%Y-%m-%d %H:%M:%S"), NodeState::currentRigPanTour,
              NodeState::currentNorthPan, lines.size());
    std::string message;
    for (size_t i = 0; i < lines.size(); i++) {
        std::string line = fmt::format("HSDUMP|cap={}|ln={}|{}", captureId, i, lines[i]);
        // Joins lines into messages of at most 6000 characters; the 1 is for the line break. With
        // 5900 collected and a line of 150, the sum is 6051, so the collected text goes out first
        // and the line begins a new message. A single line above the limit is not cut but sent
        // whole.
        if (!message.empty() && message.size() + line.size() + 1 > longestMessage)
            Log::Info("{}", std::exchange(message, {}));
        message += (message.empty() ? "" : "\n") + line;
    }
    if (!message.empty()) Log::Info("{}", message);
}

// Movements of the eye within a frame.

void HotspotAlignmentMonitor::Sample(Phase phase) {
    // Without an eye the sample still gets written, with zeros for its place and angles.
    const Object* eye = ProbeEye();
    glm::vec3 place = eye ? eye->Position() : glm::vec3(0);
    phases[phase] = fmt::format("phase={} eyeWorld={} off={:.3f} eyeEul={}", NameOf(phase), Exactly(place),
                                glm::length(place), Exactly(eye ? EulerAngles(eye->Rotation()) : glm::vec3(0)));
    if (!lockCameraObject || !lockCameraOffset) return;
    // The plain sum equals the camera's place relative to the holder's parent only while the
    // holder is neither turned nor scaled.
    glm::vec3 holder = lockCameraObject->LocalPosition(), offset = lockCameraOffset->LocalPosition();
    phases[phase] += fmt::format(" camObjLocal={} camOffLocal={} sumLocal={}", Exactly(holder), Exactly(offset),
                                 Exactly(holder + offset));
}

void HotspotAlignmentMonitor::Update() {
    // Must come before the early return: OnBeforeRender compares against this place in each frame,
    // not just in those with a phase capture.
    if (const Object* eye = ProbeEye()) lastUpdateEyeWorldPos = eye->Position();
    if (!std::exchange(phaseCapturePending, false)) return;
    phaseCaptureFrame = Time::Frame();
    phaseCaptureId++;
    // A phase that does not run in this frame keeps this text, so the record does not show a
    // sample from an earlier capture.
    phases.fill("(phase not reached)");
    Sample(AtUpdate);
    StartRoutine(EndOfFramePhase());
}

void HotspotAlignmentMonitor::LateUpdate() {
    // The comparison limits sampling to the one frame that Update chose.
    if (phaseCaptureFrame == Time::Frame()) Sample(AtLateUpdate);
}

void HotspotAlignmentMonitor::OnBeforeRender() {
    if (phaseCaptureFrame == Time::Frame()) Sample(BeforeRender);
    const Object* eye = ProbeEye();
    if (!probeRenderEyeOffset || !eye || !WatchesNode()) return;
    glm::vec3 place = eye->Position(), moved = place - lastUpdateEyeWorldPos;
    float offset = glm::length(place);
    // A threshold of 0 lets each offset through, and then only the interval limits the number of
    // lines.
    if (offset < renderProbeThreshold || Time::UnscaledNow() - lastProbeLog < renderProbeMinInterval) return;
    lastProbeLog = Time::UnscaledNow();
    constexpr float hotspotDistance = 9;
    // The angle is how far a point 9 metres away seems to shift when the eye moves sideways by the
    // offset: 0.1 metres give atan2(0.1, 9), about 0.637 degrees.
    Log::Info("HSPROBE|node={}|renderEyePos={}|renderOff={:.3f}|updateEyePos={}|upd2render={}|upd2renderMag={:.3f}|"
              "approxParallax9m_deg={:.3f}",
              NodeState::currentNodeId, Exactly(place), offset, Exactly(lastUpdateEyeWorldPos), Exactly(moved),
              glm::length(moved), glm::degrees(std::atan2(offset, hotspotDistance)));
}

Routine HotspotAlignmentMonitor::EndOfFramePhase() {
    co_await lumora::EndOfFrame();
    Sample(EndOfFrame);
    Log::Info("HSFRAME|cap={}|HDR|node={}|frame={}|time={:.3f}", phaseCaptureId, NodeState::currentNodeId,
              phaseCaptureFrame, Time::UnscaledNow());
    for (auto& phase : phases) Log::Info("HSFRAME|cap={}|{}", phaseCaptureId, phase);
    // No frame has this number, so LateUpdate and OnBeforeRender take no more samples until the
    // next capture.
    phaseCaptureFrame = -1;
}

} // namespace lumora
