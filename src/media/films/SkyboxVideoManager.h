#pragma once

#include "engine/video/VideoPlayer.h"
#include "scripts/ScriptTarget.h"
#include "state/tour/TourState.h"

#include <string>
#include <vector>

namespace lumora {

class MediaControlPanel;
class PanoramaScreen;

/// Plays a node's film all around the viewer, in the place of its cube. Scripts know it as "_videopanorama".
class SkyboxVideoManager : public Component, public Singleton<SkyboxVideoManager>, public ScriptTarget {
public:
    static SkyboxVideoManager& Build();

    void Awake() override;
    void Update() override;

    /// Opens the film, or the first of the node's other sources that works. It shows with its first frame, unless the
    /// node leaves that to the skin.
    void Init(std::string address, Record node);
    /// Shows the film that is open and plays it, as soon as it has a frame.
    void PlayNow();
    /// Closes it: the cube is seen again.
    void ResetManager();
    /// Where the node allows controls.
    void ToggleVideoControl();

    /// The same one for all films: its volume and the user's muting last from node to node, until the tour ends.
    VideoPlayer& PanoMediaPlayer() const { return *panoMediaPlayer; }
    /// The values of the node whose film is open; else empty.
    const Record& CurrentDict() const { return currentDict; }
    /// The film's address, without user and password.
    const std::string& BaseFileName() const { return baseFileName; }
    /// It starts, or goes on after the menu.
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
    void OnFirstFrame();
    void ResetTour();
    void OnError(const std::string& reason);
    void OnEnd();
    void OnLanguageChanged();
    void FollowMenu();
    void SendSyncData();
    MediaControlPanel& Controls();
    void PlaceControls();

    Ref<VideoPlayer> panoMediaPlayer;
    Ref<PanoramaScreen> screen;
    Ref<MediaControlPanel> mediaControl;

    Record currentDict;
    /// As the tour names them.
    std::vector<std::string> candidateUrls;
    size_t candidateIndex = 0;
    std::string rawFileUrl, baseFileName, endAction;
    /// Tries a film that has failed once more.
    std::function<void()> inNextLanguage;
    bool firstFrameReady = false, playAsked = false, pausedByMenu = false, mutedByNode = false;
    /// Where the film is to begin, and where the last one stood while nodes share their time.
    double resumeTime = 0, lastVideoTime = 0;
    bool shouldRecordTime = false;
    double syncLast = 0;
    bool lastSyncWasPlaying = false;
};

} // namespace lumora
