#pragma once

#include "engine/video/VideoPlayer.h"
#include "scripts/ScriptTarget.h"
#include "state/tour/TourState.h"

#include <string>
#include <vector>

namespace lumora {

class MediaControlPanel;
class PanoramaScreen;
class WaitingRing;

/// Plays a node's film all around the viewer, instead of the node's cube. Its name in scripts is "_videopanorama".
class SkyboxVideoManager : public Component, public Singleton<SkyboxVideoManager>, public ScriptTarget {
public:
    static SkyboxVideoManager& Build();

    void Awake() override;
    void Update() override;

    /// Opens the film, or the first of the node's other sources that works. The film is shown with its first frame,
    /// unless the node leaves that to the skin.
    void Init(std::string address, Record node);
    /// Shows and plays the open film as soon as it has a frame.
    void PlayNow();
    /// Closes the film, so that the cube is visible again.
    void ResetManager();
    /// Shows or hides the controls, if the node allows them.
    void ToggleVideoControl();

    /// The player for all these films: its volume and the user's mute last from node to node, until the tour ends.
    VideoPlayer& PanoMediaPlayer() const { return *panoMediaPlayer; }
    /// The values of the node whose film is open; empty when none is.
    const Record& CurrentDict() const { return currentDict; }
    /// The film's address, without user and password.
    const std::string& BaseFileName() const { return baseFileName; }
    /// Whether another place follows its end.
    bool LeadsOn() const;
    /// The film starts, or goes on after something that lay before it.
    Event<> onPlay;

    bool Play(const PlayRequest& request) override;
    bool Pause() override;
    bool Stop() override;
    bool Mute(bool on) override;
    bool ToggleMute() override;
    bool SetVolume(float volume) override;
    bool SeekTo(double seconds, bool precise) override;
    bool SeekBy(double seconds) override;
    bool Freeze(bool on) override;
    std::optional<MediaTime> Time() const override;

private:
    void Listen();
    void BuildCandidates(const std::string& address);
    void OpenCandidate();
    void OnReady();
    void ShowFilm(bool on);
    void AddWaitingRing();
    void OnFirstFrame();
    void ResetTour();
    void OnError(const Failure& reason);
    void OnEnd();
    void OnLanguageChanged();
    void GiveWay();
    void SendSyncData();
    MediaControlPanel& Controls();
    void PlaceControls();
    void PlaceOnScreen();

    Ref<VideoPlayer> panoMediaPlayer;
    Ref<PanoramaScreen> screen;
    Ref<MediaControlPanel> mediaControl;
    Ref<WaitingRing> waitingRing;

    Record currentDict;
    /// The addresses as the tour names them.
    std::vector<std::string> candidateUrls;
    size_t candidateIndex = 0;
    std::string rawFileUrl, baseFileName, endAction;
    /// Set while a film has failed: opens it again when the tour's language changes.
    std::function<void()> inNextLanguage;
    bool firstFrameReady = false, playAsked = false, pausedForOthers = false, mutedByNode = false;
    /// The bar of a film that its viewer has paused makes way, too, and comes back.
    bool barMadeWay = false;
    /// Where the film is to begin, and where the last film was while nodes share their time.
    double resumeTime = 0, lastVideoTime = 0;
    bool shouldRecordTime = false;
    double syncLast = 0;
};

} // namespace lumora
