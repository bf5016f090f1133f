#include "panorama/TagHandler.h"

#include "engine/base/Texts.h"
#include "foundation/preferences/Preferences.h"
#include "state/tour/TourState.h"

namespace lumora {

namespace {

/// A tag, and the preference that it sets.
struct Tag {
    template <class T> Tag(std::string_view name, TourPreference<T>& preference)
        : name(name), set([&preference](Scope scope, std::string_view value) { preference.SetTextFor(scope, value); }) {
    }
    std::string_view name;
    std::function<void(Scope, std::string_view)> set;
};

const std::vector<Tag>& PreferredTags() {
    static const std::vector<Tag> tags{
        {"floor", preferences.floorHeight},
        {"polyboxcolliders", preferences.polygonBoxColliders},
        {"customimage3d", preferences.customImage3D},
        {"customimage3dcalc", preferences.customImage3DRecalc},
        {"customimagelockz", preferences.customImageLockZ},
        {"customimageanim", preferences.customImageAnim},
        {"customimagescale", preferences.customImageScale},
        {"hotspotarrows", preferences.hotspots3dArrows},
        {"hotspotarrowshor", preferences.hotspots3dArrowsHorizontal},
        {"menuhotspot", preferences.hotspotsAddMenuHotspot},
        {"markvisited", preferences.hotspotsMarkVisitedPanoramas},
        {"hotspotdepth", preferences.hotspotDistance},
        {"showtitles", preferences.alwaysShowTitles},
        {"hidetitles", preferences.alwaysHideTitles},
        {"preview", preferences.nodePreviews},
        {"scriptgotoforward", preferences.scriptGotoForward},
        {"compass", preferences.showCompass},
        {"popupmenu", preferences.popupMenu},
        {"syncmedia", preferences.remoteSyncMedia},
        {"panovideocontrol", preferences.panoVideoControl},
        {"panovideosync", preferences.panoVideoSync},
        {"queue", preferences.nodeImageQueue},
        {"hideaudio", preferences.hideAudio},
        {"audiomode", preferences.audioMode},
        {"gazedistance", preferences.gazeDistance},
        {"showuserscore", preferences.showScoreToUser},
        {"webpageshorizontal", preferences.forceWebpagesHorizontal},
        {"imageshorizontal", preferences.forceImagesHorizontal},
        {"videoshorizontal", preferences.forceVideosHorizontal},
        {"pdfshorizontal", preferences.forcePdfsHorizontal},
        {"questionshorizontal", preferences.forceQuestionsHorizontal},
        {"videoapi", preferences.videoApi},
        {"videoapipano", preferences.videoApiPano},
        {"fixzfighting", preferences.useZFightFix},
    };
    return tags;
}

/// Searched anywhere in a node's tags, so that "effect=snowfall" makes it snow, too.
const std::vector<Tag>& EffectTags() {
    static const std::vector<Tag> tags{
        {"effect=snow", preferences.effectSnow},         {"effect=rain", preferences.effectRain},
        {"effect=leaves", preferences.effectLeaves},     {"effect=butterflies", preferences.effectButterflies},
        {"effect=confetti", preferences.effectConfetti},
    };
    return tags;
}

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

void TagHandler::ActivateTags(Scope scope, std::string_view tags, const std::string& nodeId) {
    const Record& parsed = TagDictPano[nodeId] = ParseNodeTags(tags);
    bool node = scope == Scope::Pano;
    if (node)
        for (auto& effect : EffectTags())
            if (ContainsIgnoringCase(tags, effect.name)) effect.set(scope, "1");
    for (auto& tag : PreferredTags())
        if (auto* value = parsed.Find(tag.name)) tag.set(scope, *value);
    // A node's own "hotspotdepth" moves its hotspots.
    if (node) TourState::UpdateHotspotDistances(nodeId);
}

} // namespace lumora
