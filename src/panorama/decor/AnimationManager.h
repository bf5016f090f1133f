#pragma once

#include <pugixml.hpp>

#include <map>
#include <optional>
#include <string>
#include <vector>

namespace lumora {

struct AnimKeyframe {
    /// The track consists of the target's id and its value, with "|" between them.
    std::string AdditionalTrackId, TargetId, TargetValue, ValueString;
    int Type = 0, Property = 0, Time = 0, TransitionTime = 0;
    float Value = 0;
    std::optional<int> AdditionalTrackType, BezierInTime, BezierOutTime;
    std::optional<float> BezierInValue, BezierOutValue;
};

struct AnimClip {
    std::string AnimTitle, NodeId, NextClipTitle, ClipTitle, NextClipStartView, NextClipNodeId;
    int Length = 0, AnimType = 0, TransitionType = 0;
    std::vector<AnimKeyframe> Keyframes;
};

struct AnimationData {
    bool SyncAnimationWithVideo = false, ClipsRandom = false, UseInAutoRotation = false;
    std::string AnimSequence;
    std::vector<AnimClip> Clips;
};

/// The clips of a node's `<animation>`, as records. The player does not play them.
class AnimationManager {
public:
    /// Also stores the clips under the node. Throws std::runtime_error for an invalid number, and stores nothing then.
    static const AnimationData& ParseXML(const std::string& nodeId, const pugi::xml_node& animationNode);
    static inline std::map<std::string, AnimationData> TourAnimation;
};

} // namespace lumora
