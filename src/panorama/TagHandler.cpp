#include "panorama/TagHandler.h"

#include "engine/base/Texts.h"
#include "foundation/preferences/Preferences.h"
#include "state/tour/TourState.h"

namespace lumora {

namespace {

using Tag = std::pair<std::string_view, std::string_view>;

constexpr Tag Preferred[] = {
    {"floor", "fFloorHeight"},
    {"forcetilt", "bForceTilt"},
    {"polyboxcolliders", "iPolygonBoxColliders"},
    {"customimage3d", "iCustomImage3D"},
    {"customimage3dcalc", "bCustomImage3DRecalc"},
    {"customimagelockz", "iCustomImageLockZ"},
    {"customimageanim", "iCustomImageAnim"},
    {"customimagescale", "fCustomImageScale"},
    {"hotspotarrows", "bHotspots3dArrows"},
    {"hotspotarrowshor", "bHotspots3dArrowsHorizontal"},
    {"menuhotspot", "bHotspotsAddMenuHotspot"},
    {"markvisited", "bHotspotsMarkVisitedPanoramas"},
    {"hotspotdepth", "fHotspotDistance"},
    {"showtitles", "bAlwaysShowTitles"},
    {"hidetitles", "bAlwaysHideTitles"},
    {"preview", "sNodePreviews"},
    {"scriptgotoforward", "bScriptGotoForward"},
    {"compass", "bShowCompass"},
    {"popupmenu", "bPopupMenu"},
    {"syncmedia", "bRemoteSyncMedia"},
    {"panovideocontrol", "bPanoVideoControl"},
    {"panovideosync", "bPanoVideoSync"},
    {"queue", "bNodeImageQueue"},
    {"hideaudio", "bHideAudio"},
    {"audiomode", "sAudioMode"},
    {"gazedistance", "fGazeDistance"},
    {"showuserscore", "bShowScoreToUser"},
    {"webpageshorizontal", "bForceWebpagesHorizontal"},
    {"imageshorizontal", "bForceImagesHorizontal"},
    {"videoshorizontal", "bForceVideosHorizontal"},
    {"pdfshorizontal", "bForcePdfsHorizontal"},
    {"questionshorizontal", "bForceQuestionsHorizontal"},
    {"videoapi", "sVideoApi"},
    {"videoapipano", "sVideoApiPano"},
    {"fixzfighting", "bUseZFightFix"},
};

/// Searched anywhere in a node's tags, so that "effect=snowfall" makes it snow, too.
constexpr Tag Effects[] = {
    {"effect=snow", "bEffectSnow"},         {"effect=rain", "bEffectRain"},
    {"effect=leaves", "bEffectLeaves"},     {"effect=butterflies", "bEffectButterflies"},
    {"effect=confetti", "bEffectConfetti"},
};

} // namespace

Record TagHandler::ParseNodeTags(std::string_view tags) {
    Record parsed;
    for (auto& entry : Split(tags, "|")) {
        if (entry.empty()) continue;
        size_t sign = entry.find('=');
        parsed.Set(LowerAscii(entry.substr(0, sign)), sign == std::string::npos ? "1" : entry.substr(sign + 1));
    }
    return parsed;
}

void TagHandler::ActivateTags(std::string_view layer, std::string_view tags, const std::string& nodeId) {
    const Record& parsed = TagDictPano[nodeId] = ParseNodeTags(tags);
    bool node = layer == "pano";
    if (node)
        for (auto [phrase, preference] : Effects)
            if (ContainsIgnoringCase(tags, phrase)) Preferences::SetBool(layer, preference, true);
    for (auto [tag, preference] : Preferred)
        if (auto* value = parsed.Find(tag)) Preferences::SetValue(layer, preference, *value);
    // A node's own "hotspotdepth" moves its hotspots.
    if (node) TourState::UpdateHotspotDistances(nodeId);
}

} // namespace lumora
