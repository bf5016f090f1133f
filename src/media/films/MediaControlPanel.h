#pragma once

#include "engine/ui/Canvas.h"
#include "engine/video/VideoPlayer.h"

namespace lumora {

class FilmBar;

/// The controls of a film: a bar that fades in and out. What the user does there is repeated on the other devices of a
/// guided session. The methods of this class repeat nothing, so that no click comes back.
class MediaControlPanel : public Component {
public:
    /// The size in units of the canvas.
    static constexpr glm::vec2 usualSize{832, 72};
    static constexpr float usualStay = 3;
    /// Makes a closed "ControlPanel" in the middle of the parent. Its rectangle may be moved and made wider.
    static MediaControlPanel& Build(Rectangle& parent, VideoPlayer& player, bool withClose);

    void Update() override;

    void EnableCanvas();
    void CloseCanvas();
    /// Closes the panel at once.
    void DisableCanvas();
    void ToggleControl() { isEnabled ? CloseCanvas() : EnableCanvas(); }
    bool IsEnabled() const { return isEnabled; }
    /// While the film plays, the panel closes this many seconds after the last pointer has left it; 0: never.
    float leavesAfter = usualStay;
    /// Restarts those seconds, since a pointer is on the film.
    void KeepOpen() { idle = 0; }

    /// What the button and the space bar do.
    void PlayOrPause();
    void Play();
    void Pause();
    void Stop();
    void Mute();
    void UnMute();
    /// `fraction` is a part of the film's length, from 0 to 1.
    void Seek(float fraction, bool exact = true);

    /// Raised before the panel opens, so that it can still be placed.
    Event<> onOpening;
    /// The close button was pressed, here or on another device.
    Event<> onClose;
    /// Play (true), Pause or Stop was pressed here.
    Event<bool> onPlayOrdered;

private:
    void Wire();
    /// Runs the method here, and on the other devices of a session.
    void Click(std::string_view method);

    Ref<VideoPlayer> mediaPlayer;
    Ref<FilmBar> bar;
    Ref<CanvasGroup> controlCanvas;
    /// Whether the panel is open, or opening.
    bool isEnabled = false;
    double idle = 0;
};

} // namespace lumora
