#pragma once

#include "media/sound/AudioPlayerControl.h"

#include <string>
#include <string_view>
#include <vector>

namespace lumora {

/// Turns the sounds that a tour, the menu and the splash declare into sounds around the viewer, and knows which of them
/// outlast a node.
class AudioManager : public Component, public Singleton<AudioManager> {
public:
    static AudioManager& Build();
    void Awake() override;

    /// Makes the sounds of a node; for "menu" and "splash", those of `TourState::menuAudioDict`.
    void LoadAudio(const std::string& nodeId);
    /// The view opens: the node's sounds begin.
    static void ActivateNodeAudio(float fadeSeconds);
    /// The view closes: for backgrounds that end with the node and have "_fade" in their name.
    static void FadeOutBackgroundAudio(float seconds);
    /// A sound wants a button that plays and stops it, at this place.
    Event<Object& /*visual*/, AudioPlayerControl&> onPlayerWanted;

    // What a skin's actions do. Volumes are as the ear takes them, from 0 to 1.
    static float CorrectVolume(float volume);
    static void SetMainVolume(float volume);
    /// As strong as the sound is; 0 while it is muted.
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
    static void MuteElement(std::string_view target);
    static void UnmuteElement(std::string_view target);
    static void StopAllAudioExceptBackground();
    /// The node's, else the tour's; or null.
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
    /// False when the same file plays already, and goes on.
    bool MakeWayForBackground(const Record& record);
    void CreateAudioHotspot(const Record& record, size_t index, const std::string& nodeId);
    void AddVisual(const Sound& sound, const std::string& id);
    void FollowMenu();
    void AskAgain();
    void ResetNode();
    void ResetTourAudio();
    void Remove(const std::function<bool(const Sound&)>& which);

    std::vector<Sound> sounds;
};

} // namespace lumora
