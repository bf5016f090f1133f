/*
 * Turns the sound records of a tour, its menu and its splash into player objects and keeps them in
 * one list, `sounds`, where each entry holds its node and its keep flags. Events drive it: a
 * loaded tour adds the tour-wide sound, a node change adds the sounds of the node's set, and a
 * panorama reset removes what does not outlast its node. Making a node's sounds does not start
 * them; `ActivateNodeAudio` does that when the view opens, while `FollowMenu` starts and pauses
 * those of the menu and splash. The static volume functions act on the mixer, on panorama films or
 * on the current background.
 */
#include "media/sound/AudioManager.h"

#include "content/TellAuthor.h"
#include "engine/base/Log.h"
#include "engine/base/Texts.h"
#include "engine/sound/SoundMixer.h"
#include "foundation/edition/Customization.h"
#include "foundation/language/ProjectTranslation.h"
#include "foundation/ports/EventManager.h"
#include "foundation/ports/StartupFlags.h"
#include "foundation/ports/StateManager.h"
#include "foundation/ports/ViewDistances.h"
#include "foundation/preferences/Preferences.h"
#include "foundation/values/RecordValues.h"
#include "scripts/VRScript.h"
#include "state/skin/SkinEvents.h"
#include "state/tour/NodeObjects.h"
#include "state/tour/NodeState.h"
#include "state/tour/TourState.h"

namespace lumora {

namespace {

/// A sound's "mode" in the tour. From Rectangular on, the volume depends on the view; effects are played only when they
/// are started.
enum SoundMode { Background, Plain, Surround, Rectangular, RectangularEffect, Spherical, SphericalEffect, NoSound };

int ModeOf(const Record& record) { return GetDictInt(record, "mode", Plain); }
bool IsBackground(const Record& record) { return record["id"] == "_background" || ModeOf(record) == Background; }
bool IsKept(const Record& record) { return GetDictBool(record, "keep") || GetDictBool(record, "nodechangekeep"); }

/// Whether a background goes on in the next node. Before version 7, authors could not choose that it ends.
bool GetBackgroundKeepFlag(const Record& record) {
    // Only the number before the first dot counts: "6.1.3" is read as 6, so the background goes on
    // whatever its record says, while "7.0" leaves the choice to the record. A version that can't
    // be read as a number does not overrule the record.
    auto version = ReadInteger(Split(TourState::open.tourDict["appversion"] + ".", ".").front());
    return IsKept(record) || record["nodechangekeep"].empty() || (version && *version < 7);
}

// The translated address is searched, so a sound may fade in one language and not in another.
bool Fades(const AudioPlayerControl& player) {
    return ContainsIgnoringCase(ProjectTranslation::GetTranslation(player.Url()), "_fade");
}

bool StartsByItself(const AudioPlayerControl& player) {
    int mode = player.Direction().mode;
    return player.Loop() >= 0 && mode != RectangularEffect && mode != SphericalEffect;
}

/// Whether the sound can't be played. A sound that starts by itself is fetched as soon as it is made, so it must be
/// open.
bool HasFailed(const AudioPlayerControl& player) { return StartsByItself(player) && !player.Source().IsOpen(); }

// Both levels are squared on the way: a level of 0.5 is stored as 0.25. A level that the record
// leaves out stays at full strength.
void ReadLevels(DirectionalAudio& direction, const Record& record) {
    direction.SetLevels(AudioManager::CorrectVolume(GetDictFloat(record, "level", 1)),
                        AudioManager::CorrectVolume(GetDictFloat(record, "ambientlevel", 1)));
}

// Holds the sound at 0 until its file is ready, so that the fade does not run out while the file
// still loads. A source that is no longer open ends the wait too; without that, the routine would
// go on waiting after a failed load.
Routine FadeInWhenReady(DirectionalAudio& direction, float seconds) {
    direction.Fade(0, 0, 0);
    co_await Until([&direction] { return direction.source->IsReady() || !direction.source->IsOpen(); });
    direction.Fade(0, 1, seconds);
}

std::vector<ElementControl*> PanoramaFilms() { return VRScript::GetElements("_videopanorama", nullptr, false); }

} // namespace

AudioManager& AudioManager::Build() { return Object::Create("AudioManager").Add<AudioManager>(); }

void AudioManager::Awake() {
    // An instance that can't claim the role connects to no events, so the same records are not
    // turned into sounds twice.
    if (!Claim(*this)) return;
    SoundMixer::bufferSize = preferences.audioDSPBufferSize.Get();
    preferences.globalVolume.Follow(*this, [](float volume) { SoundMixer::userVolume = CorrectVolume(volume); });
    EventManager::onResetTour.Add(*this, [this] { ResetTourAudio(); });
    EventManager::onTourConfigLoaded.Add(*this, [this](auto&, auto&) { LoadGlobalAudio(); });
    EventManager::onResetPanorama.Add(*this, [this] { ResetNode(); });
    EventManager::onTourNodeChanged.Add(*this, [this](auto&, auto&) { LoadNodeSet(); });
    ProjectTranslation::onLanguageChanged.Add(*this, [this] { AskAgain(); });
    StateManager::appState.onChanged.Add(*this, [this](auto, auto) { FollowMenu(); });
    SplashController::onSplashScreenFinished.Add(
        *this, [this] { Remove([](auto& sound) { return sound.nodeId == "splash" && !sound.keepAudio; }); });
}

// Making sounds.

void AudioManager::LoadGlobalAudio() {
    // Of the records under "-1", only the first one is used.
    const TourState::Records& sounds = TourState::RecordsOf(TourState::open.audioDict, "-1");
    if (!sounds.empty() && !Customization::Get().appSettings.ignoreXmlGlobalAudio)
        CreateAudioHotspot(sounds.front(), 0, "-1");
}

void AudioManager::LoadNodeSet() {
    // All nodes of the set get their sounds, each under its own id. `ResetNode` therefore compares
    // sets, not nodes, to tell whether a sound belongs here.
    int nodeSet = TourState::NodeSetIndex(NodeState::currentNodeId);
    if (nodeSet < 0) return;
    for (auto& node : TourState::open.eyeNodePairs[size_t(nodeSet)]) LoadAudio(node);
}

void AudioManager::LoadAudio(const std::string& nodeId) {
    bool ofMenu = Sound{.nodeId = nodeId}.OfMenu();
    const TourState::Records& records =
        ofMenu ? TourState::menuAudioDict : TourState::RecordsOf(TourState::open.audioDict, nodeId);
    for (size_t index = 0; index < records.size(); index++) {
        const Record& record = records[index];
        // Menu and splash share one list of records. Those with the id "splash" are made for the
        // splash alone, all others for the menu.
        if (ofMenu && EqualsIgnoringCase(record["id"], "splash") != (nodeId == "splash")) continue;
        // The order of the tests matters: `MakeWayForBackground` removes sounds, so it may be
        // asked only about a background of the tour.
        if (ofMenu || !IsBackground(record) || MakeWayForBackground(record)) CreateAudioHotspot(record, index, nodeId);
    }
    // `ActivateNodeAudio` passes over these sounds, so they have to be started from here if it is
    // their time.
    if (ofMenu) FollowMenu();
}

bool AudioManager::MakeWayForBackground(const Record& record) {
    // Without an address there is nothing to compare, so the current background stays. True lets
    // `CreateAudioHotspot` report the record.
    if (record["url"].empty()) return true;
    // Ends every node background with another address. What is left after this plays the wanted
    // file.
    Remove([&](auto& sound) { return sound.background && sound.OfNode() && sound.player->Url() != record["url"]; });
    auto same = std::ranges::find_if(sounds, [](auto& sound) { return sound.background && sound.OfNode(); });
    if (same == sounds.end()) return true;
    // The running sound takes over the flag and levels of the new record but keeps the node id and
    // object name it was made with. If two nodes in a row name "a.mp3", the first node's player
    // goes on with the second node's volume.
    same->keepAudio = GetBackgroundKeepFlag(record);
    ReadLevels(same->player->Direction(), record);
    return false;
}

bool AudioManager::HasDirection(const Record& sound) {
    int mode = ModeOf(sound);
    return mode >= Surround && mode != NoSound && !IsBackground(sound);
}

void AudioManager::CreateAudioHotspot(const Record& record, size_t index, const std::string& nodeId) {
    int mode = ModeOf(record);
    if (mode == NoSound) return;
    if (record["url"].empty()) {
        Log::Error("[AudioManager LoadAudio] No URL for audio: {}", record["id"]);
        return TellAuthor("sound", record["id"], {}, "it names no file");
    }
    Sound sound{.nodeId = nodeId};
    Object* holder = (sound.OfMenu() ? NodeObjects::menuMediaHolder : NodeObjects::DummyBoth).Get();
    // The name made of node and index is the sound's identity: record 0 of node "n5" becomes
    // "audio_n5_0". A kept sound is recognised by it and not made a second time.
    std::string name = fmt::format("audio_{}_{}", nodeId, index);
    // The sound was kept when the user left the node.
    if (std::ranges::any_of(sounds, [&](auto& old) { return old.player && old.player->GetObject().Name() == name; }))
        return;
    sound.background = sound.OfWholeTour() || IsBackground(record);
    // A node's background is kept unless its record or version says otherwise; other sounds must
    // ask for it. The tour-wide sound stays in any case.
    sound.keepAudio =
        sound.OfWholeTour() || (sound.background && sound.OfNode() ? GetBackgroundKeepFlag(record) : IsKept(record));

    Object& object = Object::Create(name, holder);
    // The source sits on a child of this object, so turning the object and then moving the child
    // along z puts the source in the direction that pan and tilt give.
    object.SetLocalRotation(Euler(-GetDictFloat(record, "tilt"), -GetDictFloat(record, "pan"), 0));
    auto& player = AudioPlayerControl::AddTo(object, record["url"], GetDictInt(record, "loop", 1));
    sound.player = player;
    player.isBackground = sound.background;
    DirectionalAudio& direction = player.Direction();
    direction.mode = mode;
    direction.mutedInMenu = direction.mutedByItems = !sound.OfMenu();
    direction.field.ReadArea(record);
    if (!sound.background) direction.audioLocation->SetLocalPosition({0, 0, ViewDistances::audioTargetDistance});
    ReadLevels(direction, record);
    // The tour-wide sound counts as a background whatever its mode is, so `HasDirection` alone
    // would not rule it out.
    if (HasDirection(record) && !sound.background) player.Source().SetPlace(direction.audioLocation.Get());
    // Only scripts count how often a sound plays.
    player.Source().SetLoop(player.Loop() == 0 || player.Loop() > 1);
    // A missing background is asked for again at every place.
    player.authorKnows = sound.background && !backgrounds.insert(player.Url()).second;
    AddVisual(sound, record["id"]);
    VRScript::SetElementId(object, record["id"], "Audio");

    // Only the file name is searched, so "_preload" in a folder name has no effect. Without a
    // slash, `rfind` gives npos, which plus 1 is 0, and the whole address is taken.
    std::string_view file = std::string_view(record["url"]).substr(record["url"].rfind('/') + 1);
    // A sound with loop -1 waits for its first play, which loads it. Those that start by
    // themselves must be fetched here, as `HasFailed` takes a closed source for a failure.
    if (sound.background || player.Loop() != -1 || ContainsIgnoringCase(file, "_preload")) player.Load();
    sounds.push_back(sound);
}

void AudioManager::AddVisual(const Sound& sound, const std::string& id) {
    Object& visual = Object::Create("Visual", sound.player->GetObject());
    visual.SetLocalPosition({0, 0, ViewDistances::hotspotTargetDistance});
    bool asked = id.find("_player") != id.npos;
    // Without "_player" in the id, a button is wanted only for a sound with loop -1, and only if
    // the preference does not hide it. "_player" overrules both that and "_hidden"; a background
    // gets no button in either case.
    if (sound.background || (!asked && (sound.player->Loop() != -1 || preferences.hideAudio.Get()))) return;
    visual.SetActive(asked || id.find("_hidden") == id.npos);
    onPlayerWanted(visual, *sound.player);
}

// Starting and ending sounds.

void AudioManager::ActivateNodeAudio(float fadeSeconds) {
    if (!Instance()) return;
    for (Sound& sound : The().sounds) {
        if (!sound.player || sound.OfMenu()) continue;
        AudioPlayerControl& player = *sound.player;
        // Both flags are exchanged before any decision to skip. A pause by a script thus holds for
        // one opening of the view and not for later ones.
        bool suppressed = std::exchange(player.autoPlaySuppressed, false);
        // A kept sound gets one automatic start. If it has ended or was stopped since, the next
        // opening does not start it again.
        bool hasHadItsTurn = std::exchange(sound.hasPlayed, true) && sound.keepAudio;
        if (suppressed || hasHadItsTurn || !StartsByItself(player) || player.Source().IsPlaying()) continue;
        if (!player.Source().IsOpen()) continue;
        if (Fades(player)) player.Direction().StartRoutine(FadeInWhenReady(player.Direction(), fadeSeconds));
        player.Source().Play();
    }
}

void AudioManager::FadeOutBackgroundAudio(float seconds) {
    // Without time for a fade, the volume is left alone; `ResetNode` removes the sounds that are
    // not kept.
    if (!Instance() || seconds <= 0) return;
    for (Sound& sound : The().sounds)
        if (sound.player && sound.background && sound.OfNode() && !sound.keepAudio && Fades(*sound.player))
            sound.player->Direction().Fade(1, 0, seconds);
}

void AudioManager::FollowMenu() {
    for (Sound& sound : sounds) {
        if (!sound.player || !sound.OfMenu()) continue;
        bool itsTime = sound.nodeId == "menu" ? StateManager::IsMenu() : !SplashController::splashFinished;
        SoundSource& source = sound.player->Source();
        // Backgrounds and kept sounds play on when their time is over; the others pause and keep
        // their position.
        if (!itsTime && !sound.background && !sound.keepAudio) {
            source.Pause();
        } else if (itsTime && StartsByItself(*sound.player)) {
            bool first = !std::exchange(sound.hasPlayed, true);
            // After its first start, a sound goes on from where it was paused, and an endless one
            // starts in any case. A sound with a limited number of plays that stands at 0 stays
            // silent.
            if (first || source.CurrentTime() > 0 || sound.player->Loop() == 0) source.Play();
        }
    }
}

/// There may have been no file for the last language, or none at all until now.
void AudioManager::AskAgain() {
    for (Sound& sound : sounds) {
        if (!sound.player || sound.OfMenu() || !HasFailed(*sound.player)) continue;
        sound.player->Load();
        // A sound that a script or user has paused or stopped is fetched but not started.
        if (!sound.player->autoPlaySuppressed) sound.player->Source().Play();
    }
}

void AudioManager::ResetNode() {
    auto belongsHere = [](const Sound& sound) {
        return TourState::NodeSetIndex(sound.nodeId) == NodeState::currentNodeSetIndex;
    };
    // A kept sound with an end begins anew when its node is entered again; one that could not be loaded is fetched
    // again.
    Remove([&](auto& sound) {
        // If the old player stayed, `CreateAudioHotspot` would find its name and make no new one.
        // A kept sound with loop 2 therefore goes on through other nodes and is removed when its
        // own set is entered; with loop 0 it stays.
        return sound.OfNode() && (!sound.keepAudio || HasFailed(*sound.player) ||
                                  (!sound.background && belongsHere(sound) && sound.player->Loop() > 0));
    });
    // Whoever loads the same node again wants to know what is still missing.
    if (std::exchange(lastNode, NodeState::currentNodeId) == NodeState::currentNodeId) {
        backgrounds.clear();
        // Clearing `backgrounds` affects only sounds still to be made; existing players carry
        // their own flag. Both must be done before `AskAgain`, whose loads may fail and report.
        // The player needs no check, as `Remove` has just dropped entries without one.
        for (Sound& sound : sounds) sound.player->authorKnows = false;
        AskAgain();
    }
    for (Sound& sound : sounds) {
        if (!sound.OfNode()) continue;
        auto& element = *sound.player->Get<ElementControl>();
        // A kept sound from another set stays in the list with its element hidden, and is shown
        // again on return. An element marked "_hidden" is not shown here.
        belongsHere(sound) && element.elementId.find("_hidden") == std::string::npos ? element.Show() : element.Hide();
    }
}

void AudioManager::ResetTourAudio() {
    Remove([](auto& sound) { return !sound.OfMenu(); });
    backgrounds.clear();
    // The next tour may have no button to turn the sound on again.
    if (auto* mixer = SoundMixer::Instance()) {
        mixer->masterVolume = 1;
        mixer->muted = false;
    }
}

void AudioManager::Remove(const std::function<bool(const Sound&)>& which) {
    std::erase_if(sounds, [&](const Sound& sound) {
        // `which` is called only for a living player, so callers may use it unchecked. Entries
        // whose player has gone in some other way are dropped as well, whatever `which` would say.
        if (sound.player && which(sound)) sound.player->GetObject().Destroy();
        return !sound.player;
    });
}

// Volumes.

float AudioManager::CorrectVolume(float volume) {
    // The volume is limited before it is squared; otherwise -0.5 would become 0.25 instead of 0.
    // Within the range, 0.5 gives 0.25, and 0 and 1 stay as they are.
    volume = std::clamp(volume, 0.0f, 1.0f);
    return volume * volume;
}

void AudioManager::SetMainVolume(float volume) {
    SoundMixer::Get().masterVolume = CorrectVolume(volume);
    // A user who turns the volume up wants to hear something.
    if (volume > 0 && SoundMixer::Get().muted) UnmuteMain();
}

float AudioManager::GetMainVolume() {
    auto* mixer = SoundMixer::Instance();
    // This is the squared strength, not the number given to `SetMainVolume`: after 0.5 it returns
    // 0.25. Handing the result back to the setter would make the sound quieter each time.
    return !mixer ? 1 : mixer->muted ? 0 : mixer->masterVolume;
}

void AudioManager::SetMainMuted(bool on) {
    SoundMixer& mixer = SoundMixer::Get();
    mixer.muted = on;
    // Skins may also mute by setting the volume to 0.
    if (!on && mixer.masterVolume == 0) mixer.masterVolume = 1;
    on ? MuteVideoPanorama() : UnmuteVideoPanorama();
    SkinEvents::InvokeEvent("soundspermitted");
}

// A volume of 0 counts as muted even if the flag is off, so toggling then turns the sound on at
// full volume.
void AudioManager::ToggleMuteMain() { SetMainMuted(GetMainVolume() > 0); }

void AudioManager::SetVideoPanoramaVolume(float volume) {
    for (auto* film : PanoramaFilms()) film->SetVolume(volume);
}

void AudioManager::MuteVideoPanorama() {
    for (auto* film : PanoramaFilms()) film->Mute();
}

void AudioManager::UnmuteVideoPanorama() {
    for (auto* film : PanoramaFilms()) film->UnMute();
}

AudioPlayerControl* AudioManager::GetBackgroundAudioSource() {
    // A node's background replaces a tour-wide one found earlier, and a tour-wide one is taken
    // only while nothing is found. So the node's wins in whatever order they stand.
    AudioPlayerControl* found = nullptr;
    if (Instance())
        for (Sound& sound : The().sounds)
            if (sound.player && sound.background && (sound.OfNode() || (sound.OfWholeTour() && !found)))
                found = sound.player.Get();
    return found;
}

void AudioManager::SetBackgroundVolume(float volume) {
    // The volume is squared here because the player's `SetVolume` takes it as it is.
    if (auto* background = GetBackgroundAudioSource()) background->SetVolume(CorrectVolume(volume));
}

void AudioManager::MuteBackground() {
    if (auto* background = GetBackgroundAudioSource()) background->Mute(true);
}

void AudioManager::UnmuteBackground() {
    if (auto* background = GetBackgroundAudioSource()) background->Mute(false);
}

// Stops the sources directly, not through the players, so `autoPlaySuppressed` stays unset and a
// sound that is not kept can start by itself at the next opening.
void AudioManager::StopAllAudioExceptBackground() {
    if (!Instance()) return;
    for (Sound& sound : The().sounds)
        if (sound.player && sound.OfNode() && !sound.background) sound.player->Source().Stop();
}

} // namespace lumora
