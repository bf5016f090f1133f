#pragma once

#include "engine/ui/Canvas.h"
#include "engine/video/VideoPlayer.h"

namespace lumora {

class FilmBar;

/// The controls of a film: a bar that fades in and out. What the user does there is repeated on the other devices of a
/// guided session; the methods themselves repeat nothing, so that no click comes back.
class MediaControlPanel : public Component {
public:
    /// In the units of its canvas.
    static constexpr glm::vec2 usualSize{832, 72};
    static constexpr float usualStay = 3;
    /// An object "ControlPanel" in the middle of the parent, closed; its rectangle may be moved and made wider.
    static MediaControlPanel& Build(Rectangle& parent, VideoPlayer& player, bool withClose);

    void Update() override;

    void EnableCanvas();
    void CloseCanvas();
    /// Closed at once.
    void DisableCanvas();
    void ToggleControl() { isEnabled ? CloseCanvas() : EnableCanvas(); }
    /// Open, or on its way there.
    bool IsEnabled() const { return isEnabled; }
    /// While the film plays it closes so many seconds after the last pointer has left it; 0: never.
    float leavesAfter = usualStay;
    /// Those seconds begin anew: a pointer is on the film.
    void KeepOpen() { idle = 0; }

    void Play();
    void Pause();
    void Stop();
    void Mute();
    void UnMute();
    /// From 0 to 1.
    void Seek(float fraction, bool exact = true);

    /// It was closed, and can still be placed before it is seen.
    Event<> onOpening;
    /// The close button, here or on another device.
    Event<> onClose;
    /// Play (true), Pause or Stop was ordered here.
    Event<bool> onPlayOrdered;

private:
    void Wire();
    /// Does it, and has the other devices do it.
    void Click(std::string_view method);

    Ref<VideoPlayer> mediaPlayer;
    Ref<FilmBar> bar;
    Ref<CanvasGroup> controlCanvas;
    bool isEnabled = false;
    double idle = 0;
};

} // namespace lumora
