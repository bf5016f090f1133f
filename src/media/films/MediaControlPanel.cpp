/*
 * Connects a film bar to a video player and fades the bar in and out. Presses on the buttons go
 * through Click, which sends the method's name to the guided session and then calls it here by
 * that name; the methods themselves send nothing. Update carries the player's state to the bar and
 * counts the idle seconds after which an open panel closes. The player may be gone at any time, so
 * it is tested before each use.
 */
#include "media/films/MediaControlPanel.h"

#include "engine/base/Clock.h"
#include "engine/scene/MethodTable.h"
#include "foundation/ports/GuidedSession.h"
#include "media/films/FilmBar.h"
#include "ui/widgets/HoverRelays.h"

namespace lumora {

namespace {

constexpr float panelFadeTime = 0.5f;

template <void (MediaControlPanel::*method)()> bool AddPanelMethod(std::string_view name) {
    return MethodTable::AddRepeatable<MediaControlPanel>(
        name, [](MediaControlPanel& panel, std::string_view) { (panel.*method)(); });
}

// Click finds its methods by these names, so each name it is given needs an entry here.
// PlayOrPause has none: it is settled into Play or Pause before it is sent, so that a device in
// another state does not toggle the wrong way.
[[maybe_unused]] const bool panelMethods[] = {
    AddPanelMethod<&MediaControlPanel::EnableCanvas>("EnableCanvas"),
    AddPanelMethod<&MediaControlPanel::CloseCanvas>("CloseCanvas"),
    AddPanelMethod<&MediaControlPanel::ToggleControl>("ToggleControl"),
    AddPanelMethod<&MediaControlPanel::Play>("Play"),
    AddPanelMethod<&MediaControlPanel::Pause>("Pause"),
    AddPanelMethod<&MediaControlPanel::Stop>("Stop"),
    AddPanelMethod<&MediaControlPanel::Mute>("Mute"),
    AddPanelMethod<&MediaControlPanel::UnMute>("UnMute"),
    MethodTable::AddRepeatable<MediaControlPanel>("Close",
                                                  [](MediaControlPanel& panel, std::string_view) { panel.onClose(); })};

} // namespace

MediaControlPanel& MediaControlPanel::Build(Rectangle& parent, VideoPlayer& player, bool withClose) {
    Rectangle& place = Rectangle::Create("ControlPanel", parent, usualSize);
    auto& panel = place.GetObject().Add<MediaControlPanel>();
    panel.mediaPlayer = player;
    panel.bar = FilmBar::Build(place, withClose);
    panel.controlCanvas = panel.bar->GetObject().Add<CanvasGroup>();
    panel.Wire();
    // Comes last, as it needs both the bar and its canvas group. The panel starts closed, without
    // a fade.
    panel.DisableCanvas();
    return panel;
}

void MediaControlPanel::Wire() {
    bar->GetObject().Add<HoverTimeout>().hoverEvent.Add(*this, [this] { KeepOpen(); });
    bar->onPlayPause.Add(*this, [this] { PlayOrPause(); });
    // The choice is made by the user's own mute alone; other reasons for silence do not change
    // what the button does.
    bar->onMuteUnmute.Add(
        *this, [this] { Click(mediaPlayer && mediaPlayer->Sound().IsMuted(MuteReason::User) ? "UnMute" : "Mute"); });
    bar->onClose.Add(*this, [this] { Click("Close"); });

    SliderFillHandler& line = bar->Line();
    line.sendToRemote = true;
    line.onSeek.Add(*this, [this](float fraction, bool exact) { Seek(fraction, exact); });
    // Holding the line stops the film by its rate and gives no order to pause, so onPlayOrdered is
    // not raised.
    line.onHeld.Add(*this, [this](bool held) {
        if (mediaPlayer) mediaPlayer->SetRate(held ? 0 : 1);
    });
}

void MediaControlPanel::Click(std::string_view method) {
    KeepOpen();
    GuidedSession::Get().SendClick("MediaButton", GetObject(), Type().name, method);
    MethodTable::Call(GetObject(), Type().name, method);
}

void MediaControlPanel::Update() {
    // While the bar is inactive nothing is shown or counted. During the fade out it is still
    // active and goes on showing the time.
    if (!mediaPlayer || !bar->GetObject().Active()) return;
    VideoPlayer& film = *mediaPlayer;
    auto buffered = film.Buffered();
    // The end of the last buffered range counts as loaded, or 0 if there is none.
    bar->Show({film.CurrentTime(), film.Duration(), film.IsPlaying()}, buffered.empty() ? 0 : buffered.back().second,
              film.Sound().IsMuted(MuteReason::User));
    // A film that is paused, or whose line is held, sets the count back to 0, so the panel stays
    // open. Unscaled time keeps the stay the same when the scene's time runs slower.
    idle = film.IsPlaying() && !bar->Line().IsHeld() ? idle + Time::UnscaledDelta() : 0;
    if (isEnabled && leavesAfter > 0 && idle > leavesAfter) CloseCanvas();
}

void MediaControlPanel::EnableCanvas() {
    KeepOpen();
    // If the panel is open already, only the idle time starts anew, and onOpening is not raised
    // again.
    if (std::exchange(isEnabled, true)) return;
    onOpening();
    bar->GetObject().SetActive(true);
    controlCanvas->FadeTo(1, panelFadeTime);
}

void MediaControlPanel::CloseCanvas() {
    // The panel counts as closed at once, but the bar is made inactive only when the fade has
    // ended, or it would vanish suddenly. A second call does nothing.
    if (std::exchange(isEnabled, false)) controlCanvas->FadeTo(0, panelFadeTime, [this] { DisableCanvas(); });
}

void MediaControlPanel::DisableCanvas() {
    isEnabled = false;
    // A fade of no length leaves the group at 0, the value from which the next opening fades in.
    controlCanvas->FadeTo(0, 0);
    bar->GetObject().SetActive(false);
}

void MediaControlPanel::PlayOrPause() { Click(mediaPlayer && mediaPlayer->IsPlaying() ? "Pause" : "Play"); }

void MediaControlPanel::Play() {
    if (mediaPlayer) mediaPlayer->Play();
    // The order is reported even without a player, so that listeners can act on it.
    onPlayOrdered(true);
}

void MediaControlPanel::Pause() {
    if (mediaPlayer) mediaPlayer->Pause();
    onPlayOrdered(false);
}

void MediaControlPanel::Stop() {
    if (mediaPlayer) mediaPlayer->Stop();
    onPlayOrdered(false);
}

void MediaControlPanel::Mute() {
    if (mediaPlayer) mediaPlayer->Sound().SetMuted(MuteReason::User, true);
}

void MediaControlPanel::UnMute() {
    if (mediaPlayer) mediaPlayer->Sound().SetMuted(MuteReason::User, false);
}

void MediaControlPanel::Seek(float fraction, bool exact) {
    KeepOpen();
    // At a length of 80 seconds, a fraction of 0.25 seeks to second 20.
    if (mediaPlayer) mediaPlayer->Seek(fraction * mediaPlayer->Duration(), exact);
}

} // namespace lumora
