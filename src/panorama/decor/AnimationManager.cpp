/*
 * Reads a node's clips and their keyframes from XML into plain records. ParseXML walks the
 * elements, and an AttributeReader for each of them converts attributes to the type of the field
 * they fill. The result is collected in a local record and reaches the shared map only when all of
 * it could be read.
 */
#include "panorama/decor/AnimationManager.h"

#include "engine/base/Texts.h"

#include <fmt/format.h>

namespace lumora {

namespace {

/// Fills fields from an element's attributes. A missing attribute leaves its field as it is.
struct AttributeReader {
    pugi::xml_node node;

    // Returns itself so that calls can be chained. The field's type chooses the conversion: only
    // "1" is true for a bool, and an int drops decimals, so "2.7" becomes 2. Numbers from 2e9 on
    // are refused, since a double beyond the range of int must not be converted. An optional field
    // stays empty without its attribute, which keeps "missing" apart from 0.
    const AttributeReader& operator()(const char* name, auto& field) const {
        using T = std::remove_reference_t<decltype(field)>;
        std::string_view text = node.attribute(name).value();
        if (!node.attribute(name)) return *this;
        if constexpr (std::is_same_v<T, std::string>)
            field = text;
        else if constexpr (std::is_same_v<T, bool>)
            field = text == "1";
        else if (auto number = ReadNumber(text); number && std::abs(*number) < 2e9)
            field = *number;
        else
            throw std::runtime_error(fmt::format("the {} of <{}> is no number: \"{}\"", name, node.name(), text));
        return *this;
    }
};

AnimKeyframe ReadKeyframe(const pugi::xml_node& node) {
    AnimKeyframe key;
    AttributeReader read{node};
    read("additionaltrackid", key.AdditionalTrackId)("additionaltracktype", key.AdditionalTrackType);
    read("type", key.Type)("property", key.Property)("valuestring", key.ValueString)("value", key.Value);
    read("time", key.Time)("transitiontime", key.TransitionTime);
    read("bezierinvalue", key.BezierInValue)("bezieroutvalue", key.BezierOutValue);
    read("bezierintime", key.BezierInTime)("bezierouttime", key.BezierOutTime);
    auto track = Split(key.AdditionalTrackId, "|");
    // Makes both indexes below valid: "door|open" gives "door" and "open", while "door" alone gets
    // an empty value.
    track.resize(2);
    key.TargetId = track[0];
    key.TargetValue = track[1];
    return key;
}

} // namespace

const AnimationData& AnimationManager::ParseXML(const std::string& nodeId, const pugi::xml_node& animationNode) {
    AnimationData data;
    AttributeReader readAll{animationNode};
    readAll("syncanimationwithvideo", data.SyncAnimationWithVideo)("animsequence", data.AnimSequence);
    readAll("clipsrandom", data.ClipsRandom)("useinautorotation", data.UseInAutoRotation);
    for (auto node : animationNode.children("clip")) {
        AnimClip& clip = data.Clips.emplace_back();
        AttributeReader read{node};
        read("animtitle", clip.AnimTitle)("length", clip.Length)("nodeid", clip.NodeId)("animtype", clip.AnimType);
        read("cliptitle", clip.ClipTitle)("transitiontype", clip.TransitionType)("nextcliptitle", clip.NextClipTitle);
        read("nextclipstartview", clip.NextClipStartView)("nextclipnodeid", clip.NextClipNodeId);
        for (auto key : node.children("keyframe")) clip.Keyframes.push_back(ReadKeyframe(key));
    }
    // The returned reference outlives additions for other nodes, as the map does not move its
    // entries; parsing this node again overwrites what it refers to.
    return TourAnimation[nodeId] = std::move(data);
}

} // namespace lumora
