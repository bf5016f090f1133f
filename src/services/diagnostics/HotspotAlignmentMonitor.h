/*
 * Declares a component with two buffers of text: one for the dump of objects, one for the phases
 * of a single frame. Each has its own counter, as a dump asked for by hand is not followed by a
 * phase capture. The settings choose the node, the objects and which of the records are written.
 */
#pragma once

#include "engine/graphics/Camera.h"
#include "foundation/edition/SettingsClass.h"

#include <array>
#include <string>
#include <vector>

namespace lumora {

/// Logs the places of a hotspot, the viewer's eyes and the cube of the panorama once a node has loaded and settled.
/// Also logs whether the eye still moves between the steps of a frame and its picture.
class HotspotAlignmentMonitor : public Component, public SettingsClass {
public:
    using SettingsClass::SettingsClass;
    void OnEnable() override;
    void Update() override;
    void LateUpdate() override;
    void OnDisable() override;
    /// Logs at once; an EditionEvent can call it.
    void CaptureNow() { Capture("manual"); }

    SETTING(std::string, targetNode, "node3", "the node that is watched; empty: every node");
    SETTING(std::string, hotspotName, "Point07", "the hotspot's id");
    // Without it the samples of the eye use the main camera, while the dump looks for
    // centerEyeName.
    SETTING(Ref<Object>, centerEyeAnchor, {}, "the eye between both");
    SETTING(Ref<Object>, leftEyeAnchor, {}, "the left eye");
    SETTING(Ref<Object>, rightEyeAnchor, {}, "the right eye");
    SETTING(std::string, centerEyeName, "CenterEyeAnchor",
            "its name, where it is not given; the player's camera is CenterCamera");
    SETTING(std::string, leftEyeName, "LeftEyeAnchor", "the left one's");
    SETTING(std::string, rightEyeName, "RightEyeAnchor", "the right one's");
    SETTING(bool, includePano, true, "also the objects of the cube");
    SETTING(std::string, panoLeftName, "Dummy-MR-Left", "the left eye's cube");
    SETTING(std::string, panoRightName, "Dummy-MR-Right", "the right eye's cube");
    SETTING(float, settleDelay, 0.5f, "seconds from the node's end of loading");
    SETTING(bool, probeRenderEyeOffset, false, "tells how far the eye is from the middle when it is drawn");
    SETTING(float, renderProbeThreshold, 0, "from so many metres on");
    SETTING(float, renderProbeMinInterval, 0.2f, "seconds between two such lines");
    SETTING(bool, captureFramePhases, true, "tells where the eye is in each phase of one frame");
    SETTING(Ref<Object>, lockCameraObject, {}, "the camera's holder, whose place is told with the eye's");
    SETTING(Ref<Object>, lockCameraOffset, {}, "the object below it that moves the camera");

private:
    // The order is that of the steps in a frame and of the lines in the log. PhaseCount must stay
    // last, as it gives the size of phases.
    enum Phase : int { AtUpdate, AtLateUpdate, BeforeRender, EndOfFrame, PhaseCount };
    Routine CaptureAfterDelay();
    void Capture(std::string_view reason);
    void DumpEye(std::string_view tag, const Ref<Object>& anchor, const std::string& name);
    void DumpSubtree(std::string_view tag, const Object& object, int indent);
    void Flush(std::string_view reason);
    const Object* ProbeEye() const;
    void Sample(Phase phase);
    void OnBeforeRender();
    Routine EndOfFramePhase();
    bool WatchesNode() const;

    // Filled by Capture and written by Flush; emptied when the next capture begins.
    std::vector<std::string> lines;
    std::array<std::string, PhaseCount> phases;
    // Held from OnEnable to OnDisable, which ends it.
    Subscription rendering;
    int captureId = 0, phaseCaptureId = 0;
    bool phaseCapturePending = false;
    // The frame whose phases are sampled; -1 while there is none.
    long phaseCaptureFrame = -1;
    // Far enough in the past that the interval does not hold back the first line.
    double lastProbeLog = -999;
    glm::vec3 lastUpdateEyeWorldPos{0};
};

} // namespace lumora
