#include "hotspots/opened/HotspotMedia.h"

#include "engine/base/Texts.h"
#include "foundation/ports/ViewDistances.h"
#include "foundation/storage/Addresses.h"
#include "hotspots/HotspotVR.h"

#include <map>

namespace lumora {

namespace {

std::map<MediaKind, HotspotMedia::Opener> openers;

void SetAll(Record& options, std::initializer_list<std::pair<std::string_view, std::string>> values) {
    for (auto& [key, value] : values) options.Set(key, value);
}

/// The address may say how wide a document is shown, in degrees.
float PdfFov(std::string_view address) {
    constexpr double usual = 50, narrowest = 1, widest = 80;
    return float(std::clamp(ReadNumber(GetUrlParameter(address, "vrfov")).value_or(usual), narrowest, widest));
}

Record CommonOptions(const HotspotVR& hotspot) {
    Record options;
    // The code that opens media finds their hotspot by "skin_id".
    SetAll(options, {{"url", hotspot.hotspotDict["url"]}, {"id", hotspot.hotspotId}, {"skin_id", hotspot.hotspotId}});
    SetAll(options, {{"pan", WriteNumber(hotspot.pan)}, {"tilt", WriteNumber(hotspot.tilt)}});
    SetAll(options,
           {{"distance", WriteNumber(ViewDistances::mediaTargetDistance)}, {"width", "800"}, {"height", "800"}});
    SetAll(options, {{"stretch", "1"}, {"rotx", "0"}, {"roty", "0"}, {"rotz", "0"}, {"level", "1"}});
    SetAll(options, {{"resetafterplay", "1"}, {"fadeblack", "0"}, {"clickmode", "2"}, {"mode", "1"}, {"loop", "1"}});
    return options;
}

MediaRequest RequestOf(MediaKind kind, const HotspotVR& hotspot) {
    static constexpr std::string_view prefixes[] = {"Image", "Image", "Video", "Pdf", "Audio", "Web"};
    MediaRequest request{hotspot.x_url,
                         fmt::format("media{}_{}_{}", prefixes[int(kind)], hotspot.nodeId, hotspot.GetObject().Name()),
                         CommonOptions(hotspot)};
    Record& options = request.options;
    std::string beforeHotspot = WriteFixed(hotspot.distance - 0.1, 3);
    switch (kind) {
    case MediaKind::PopupImage:
    case MediaKind::Image:
        SetAll(options,
               {{"distance", beforeHotspot}, {"fov", "60"}, {"width", ""}, {"height", ""}, {"fadeblack", "1"}});
        SetAll(options, {{"destroyonclick", "1"}, {"clickmode", "1"}, {"mode", "0"}, {"loop", "0"}});
        options.Set("title", hotspot.Title());
        break;
    case MediaKind::Video:
        SetAll(options, {{"fov", "70"}, {"fadeblack", "1"}, {"description", hotspot.Description()}});
        options.Set("target_url", hotspot.hotspotDict["url"]);
        if (hotspot.HasMarker("_notilt")) options.Set("tilt", "0");
        break;
    case MediaKind::Pdf:
        options.Set("fov", WriteNumber(PdfFov(request.address)));
        // A web server may need the query; a file does not.
        if (!IsWebAddress(request.address)) request.address = Split(request.address, "?").front();
        break;
    case MediaKind::Audio:
        SetAll(options, {{"distance", beforeHotspot}, {"fov", "80"}});
        if (hotspot.hotspotType == HotspotType::Poly && !ContainsIgnoringCase(hotspot.hotspotId, "_hoveronce"))
            options.Set("loop", "0");
        break;
    case MediaKind::Web: break;
    }
    options.Set("x_url", request.address);
    return request;
}

} // namespace

void HotspotMedia::SetOpener(MediaKind kind, Opener opener) { openers[kind] = std::move(opener); }

bool HotspotMedia::CanOpen(MediaKind kind) { return bool(openers[kind]); }

std::optional<MediaKind> HotspotMedia::KindOf(const HotspotVR& hotspot) {
    const std::string& mode = hotspot.x_mode;
    if (mode == "image") return hotspot.hotspotType == HotspotType::Poly ? MediaKind::Image : MediaKind::PopupImage;
    if (mode == "video") return MediaKind::Video;
    if (mode == "pdf") return MediaKind::Pdf;
    if (mode == "audio") return MediaKind::Audio;
    if (mode == "url") return MediaKind::Web;
    return {};
}

Object* HotspotMedia::Open(MediaKind kind, HotspotVR& owner) {
    return CanOpen(kind) ? openers[kind](owner, RequestOf(kind, owner)) : nullptr;
}

} // namespace lumora
