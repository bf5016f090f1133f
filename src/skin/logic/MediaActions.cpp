// Actions for sounds and films.
#include "engine/base/Texts.h"
#include "media/sound/AudioManager.h"
#include "scripts/VRScript.h"
#include "skin/elements/ElementLookup.h"
#include "skin/logic/ActionValues.h"
#include "skin/logic/ElementTexts.h"
#include "skin/logic/SkinActions.h"

namespace lumora {

namespace {

// CommandMedia looks these up like names of elements, while the actions for volume and muting send
// them to channels of the AudioManager.
constexpr std::string_view panoramaFilm = "_videopanorama", backgroundSound = "_background";

// Callers pass the target as the skin has it, before placeholders are filled in.
bool MeansAllSound(std::string_view target) { return target == "_main" || target == "_all"; }

using MediaCommand = void (*)(ElementControl& media, const std::string& value);

/// Skins are made for many tours, so a missing medium is no mistake.
void CommandMedia(const SkinElement& element, std::string_view pattern, MediaCommand command,
                  const std::string& value = {}) {
    // An action without a target commands nothing; it does not mean all media.
    if (pattern.empty()) return;
    std::vector<Ref<ElementControl>> found;
    for (ElementControl* media : VRScript::GetAllElements(pattern, false)) found.emplace_back(media);
    // A plain name goes through KeepNearest with the acting element, while a pattern keeps all its
    // matches: "music*" commands each medium that was found.
    if (pattern.find_first_of("*?") == pattern.npos) KeepNearest(element, found);
    // Each entry is tested right before its own command, so one that is null by then is skipped.
    for (auto& media : found)
        if (media) command(*media, value);
}

// The command is a template argument, so that each instance is a plain function whose pointer fits
// the table; a lambda with captures would not. Placeholders in target and value are filled in anew
// each time the action runs.
template <MediaCommand command> void ForMediaTarget(SkinElement& element, const ElementAction& action) {
    CommandMedia(element, FormatPlaceholders(action.actiontarget, element), command,
                 FormatPlaceholders(action.actionvalue, element));
}
// Target and value of the action are ignored, so the command gets an empty text. Only commands
// that need no value belong here.
template <MediaCommand command> void ForPanoramaFilm(SkinElement& element, const ElementAction&) {
    CommandMedia(element, panoramaFilm, command);
}

void PlayMedia(ElementControl& media, const std::string& times) {
    // The value is the number of times to play. Where ReadInteger finds none, the medium plays
    // once.
    media.Play({.count = ReadInteger(times).value_or(1)});
}
// Passes no count, unlike PlayMedia, so Play keeps its own defaults.
void PlayAsAuthored(ElementControl& media, const std::string&) { media.Play(); }
void PauseMedia(ElementControl& media, const std::string&) { media.Pause(); }
void StopMedia(ElementControl& media, const std::string&) { media.Stop(); }
void SeekMedia(ElementControl& media, const std::string& seconds) { media.SeekMedia(NumberOr(seconds, 0)); }
void SetMediaVolume(ElementControl& media, const std::string& volume) { media.SetVolume(NumberOr(volume, 1)); }
void MuteMedia(ElementControl& media, const std::string&) { media.Mute(); }
void UnmuteMedia(ElementControl& media, const std::string&) { media.UnMute(); }
void ToggleMediaMuted(ElementControl& media, const std::string&) { media.ToggleMute(); }
// The seconds are a template argument because a MediaCommand gets nothing but the medium and a
// text.
template <int seconds> void SkipMedia(ElementControl& media, const std::string&) { media.SeekMedia(seconds); }
// Decided for each medium by its own state: if "music*" finds one that plays and one that doesn't,
// "playstopsound" stops the first and starts the second.
template <MediaCommand whilePlaying> void PlayOr(ElementControl& media, const std::string& times) {
    (media.Media().playing ? whilePlaying : PlayMedia)(media, times);
}

// For all sound the target becomes "*", so that each medium found gets its own stop, where volume
// and muting turn to the main channel instead.
void StopSound(SkinElement& element, const ElementAction& action) {
    CommandMedia(element, MeansAllSound(action.actiontarget) ? "*" : FormatPlaceholders(action.actiontarget, element),
                 StopMedia);
}

void SetVolumeOfTarget(SkinElement& element, const ElementAction& action) {
    // A value that is no number counts as 1.
    float volume = NumberOr(FormatPlaceholders(action.actionvalue, element), 1);
    // The special names return early, because AudioManager keeps their volumes. For other targets
    // ForMediaTarget reads the value again and sets it on the elements.
    if (MeansAllSound(action.actiontarget)) return AudioManager::SetMainVolume(volume);
    if (action.actiontarget == panoramaFilm) return AudioManager::SetVideoPanoramaVolume(volume);
    if (action.actiontarget == backgroundSound) return AudioManager::SetBackgroundVolume(volume);
    ForMediaTarget<SetMediaVolume>(element, action);
}

void MuteTarget(SkinElement& element, const ElementAction& action) {
    if (MeansAllSound(action.actiontarget)) return AudioManager::MuteMain();
    if (action.actiontarget == panoramaFilm) return AudioManager::MuteVideoPanorama();
    if (action.actiontarget == backgroundSound) return AudioManager::MuteBackground();
    ForMediaTarget<MuteMedia>(element, action);
}

// Tests the same names as MuteTarget, so that both reach the same channel. A new special name has
// to go into both, or what one mutes the other can't bring back.
void UnmuteTarget(SkinElement& element, const ElementAction& action) {
    if (MeansAllSound(action.actiontarget)) return AudioManager::UnmuteMain();
    if (action.actiontarget == panoramaFilm) return AudioManager::UnmuteVideoPanorama();
    if (action.actiontarget == backgroundSound) return AudioManager::UnmuteBackground();
    ForMediaTarget<UnmuteMedia>(element, action);
}

// Only the main sound is toggled in AudioManager. "_videopanorama" and "_background" are looked up
// as elements here, as ForPanoramaFilm does.
void ToggleTargetMuted(SkinElement& element, const ElementAction& action) {
    if (MeansAllSound(action.actiontarget)) return AudioManager::ToggleMuteMain();
    ForMediaTarget<ToggleMediaMuted>(element, action);
}

} // namespace

// Joined with the other families by SkinActions::ActionMethods. The keys are views of string
// literals, which outlast the table; a key from a temporary string would dangle.
SkinActions::Table SkinActions::MediaActions() {
    return {{"playsound", ForMediaTarget<PlayMedia>},
            {"playstopsound", ForMediaTarget<PlayOr<StopMedia>>},
            {"playpausesound", ForMediaTarget<PlayOr<PauseMedia>>},
            {"pausesound", ForMediaTarget<PauseMedia>},
            {"stopsound", StopSound},
            {"seeksound", ForMediaTarget<SeekMedia>},
            {"startautoplay", [](SkinElement& element,
                                 const ElementAction&) { CommandMedia(element, backgroundSound, PlayAsAuthored); }},
            {"setvolume", SetVolumeOfTarget},
            {"changevolume", SetVolumeOfTarget},
            {"mute", MuteTarget},
            {"unmute", UnmuteTarget},
            {"togglemuted", ToggleTargetMuted},
            {"play", ForPanoramaFilm<PlayAsAuthored>},
            {"stop", ForPanoramaFilm<StopMedia>},
            {"pause", ForPanoramaFilm<PauseMedia>},
            {"forward", ForPanoramaFilm<SkipMedia<15>>},
            {"rewind", ForPanoramaFilm<SkipMedia<-15>>}};
}

} // namespace lumora
