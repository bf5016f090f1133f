#include "panorama/TagHandler.h"

#include "engine/base/Texts.h"
#include "foundation/preferences/Preferences.h"
#include "foundation/values/Misspelt.h"
#include "state/tour/TourState.h"

#include <algorithm>

namespace lumora {

namespace {

/// A tag, and the preference that it sets.
struct Tag {
    template <class T> Tag(std::string_view name, TourPreference<T>& preference)
        : name(name), isSwitch(std::same_as<T, bool>), isText(std::same_as<T, std::string>),
          set([&preference](Scope scope, std::string_view value) { preference.SetTextFor(scope, value); }) {}
    std::string_view name;
    bool isSwitch, isText;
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

/// All words that the player itself looks for in tags.
const std::vector<std::string_view>& KnownNames() {
    static const std::vector<std::string_view> names = [] {
        std::vector<std::string_view> known{"effect", "backgroundid",  "hidehotspots", "forcetilt",
                                            "stereo", "stereoreverse", "usetruenorth", "tourpreview"};
        for (auto& tag : PreferredTags()) known.push_back(tag.name);
        return known;
    }();
    return names;
}

std::string WhyEffectFails(Scope scope, std::string_view tag) {
    static const std::vector<std::string_view> nothing{"", "0", "none", "off", "no"};
    if (std::ranges::count(nothing, LowerAscii(Trim(tag.substr(tag.find('=') + 1))))) return {};
    std::vector<std::string> effects;
    bool known = false;
    for (auto& effect : EffectTags()) {
        known |= ContainsIgnoringCase(tag, effect.name);
        effects.emplace_back(effect.name.substr(effect.name.find('=') + 1));
    }
    if (!known) return "the effects are " + Join(effects, ", ");
    return scope == Scope::Pano ? "" : "effects are tags of a place, not of the whole tour";
}

std::string WhyValueFails(const Tag& tag, std::string_view value) {
    static const std::vector<std::string_view> switches{"1", "true", "0", "false", "", "off", "no"};
    if (tag.isSwitch) return std::ranges::count(switches, LowerAscii(value)) ? "" : "write 1 or 0";
    return tag.isText || ReadNumber(value) ? "" : "its value must be a number, with a point for decimals";
}

/// Why a tag does not do what its author wants; empty when it does, or when it may be a word of the author's own.
std::string WhyTagFails(Scope scope, std::string_view tag) {
    auto isKnown = [](std::string_view name) { return std::ranges::count(KnownNames(), LowerAscii(name)) > 0; };
    std::string_view name = tag.substr(0, tag.find('='));
    bool hasValue = name.size() < tag.size();
    for (size_t comma = tag.find_first_of(",;"); comma != tag.npos; comma = tag.find_first_of(",;", comma + 1))
        if (std::string_view next = Trim(tag.substr(comma + 1)); isKnown(next.substr(0, next.find_first_of("=,;"))))
            return "\"|\" stands between two tags";
    if (!isKnown(name)) {
        if (isKnown(Trim(name))) return "it must have no blanks";
        // Short words without a value may be anything, such as "Kompass" on a map.
        std::string_view meant = NameMeantBy(name, KnownNames());
        return meant.empty() || (!hasValue && meant.size() < 9) ? "" : fmt::format("is \"{}\" meant?", meant);
    }
    if (EqualsIgnoringCase(name, "effect")) return WhyEffectFails(scope, tag);
    for (auto& known : PreferredTags())
        if (EqualsIgnoringCase(known.name, name))
            return WhyValueFails(known, hasValue ? tag.substr(name.size() + 1) : "1");
    return {};
}

} // namespace

std::vector<std::string> TagHandler::FindMistakes(Scope scope, std::string_view tags) {
    std::vector<std::string> mistakes;
    for (auto& tag : Split(tags, "|"))
        if (std::string reason = WhyTagFails(scope, tag); !reason.empty())
            mistakes.push_back(fmt::format("the tag \"{}\" is not understood: {}", tag, reason));
    return mistakes;
}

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
