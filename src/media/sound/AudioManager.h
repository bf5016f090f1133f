#pragma once

#include "media/sound/AudioPlayerControl.h"

#include <set>
#include <string>
#include <string_view>
#include <vector>

namespace lumora {

/// Makes the sounds that a tour, the menu and the splash declare, places them around the viewer, and knows which of
/// them outlast a node.
class AudioManager : public Component, public Singleton<AudioManager> {
public:
    static AudioManager& Build();
    void Awake() override;

    /// Makes the sounds of a node; for "menu" and "splash", those of `TourState::menuAudioDict`.
    void LoadAudio(const std::string& nodeId);
    /// Starts the node's sounds when the view opens.
    static void ActivateNodeAudio(float fadeSeconds);
    /// Whether this sound of a tour is heard from where it stands.
    static bool HasDirection(const Record& sound);
    /// Called when the view closes: fades out backgrounds that end with the node and have "_fade" in their name.
    static void FadeOutBackgroundAudio(float seconds);
    /// A sound needs a button at this place that plays and stops it.
    Event<Object& /*visual*/, AudioPlayerControl&> onPlayerWanted;

    // For a skin's actions. Volumes are as people hear them, from 0 to 1.
    static float CorrectVolume(float volume);
    static void SetMainVolume(float volume);
    /// The strength of the sound; 0 while it is muted.
    static float GetMainVolume();
    static void MuteMain() { SetMainMuted(true); }
    static void UnmuteMain() { SetMainMuted(false); }
    static void ToggleMuteMain();
    static void SetVideoPanoramaVolume(float volume);
    static void MuteVideoPanorama();
    static void UnmuteVideoPanorama();
    static void SetBackgroundVolume(float volume);
    static void MuteBackground();
    static void UnmuteBackground();
    static void StopAllAudioExceptBackground();
    /// The node's background sound, else the tour's; null when there is none.
    static AudioPlayerControl* GetBackgroundAudioSource();

private:
    struct Sound {
        Ref<AudioPlayerControl> player;
        std::string nodeId;
        bool background = false, keepAudio = false, hasPlayed = false;
        bool OfWholeTour() const { return nodeId == "-1"; }
        bool OfMenu() const { return nodeId == "menu" || nodeId == "splash"; }
        bool OfNode() const { return !OfWholeTour() && !OfMenu(); }
    };
    static void SetMainMuted(bool on);
    void LoadGlobalAudio();
    void LoadNodeSet();
    /// Ends the old background for a new one. False when the same file plays already: then it goes on.
    bool MakeWayForBackground(const Record& record);
    void CreateAudioHotspot(const Record& record, size_t index, const std::string& nodeId);
    void AddVisual(const Sound& sound, const std::string& id);
    void FollowMenu();
    void AskAgain();
    void ResetNode();
    void ResetTourAudio();
    void Remove(const std::function<bool(const Sound&)>& which);

    std::vector<Sound> sounds;
    /// The addresses of all backgrounds that the open tour has had.
    std::set<std::string> backgrounds;
    std::string lastNode;
};

} // namespace lumora
