#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace lumora {

/// How a sound or a film is to be played.
struct PlayRequest {
    /// How often to play; 0: without end, -2: as the author set it.
    int count = -2;
    /// The address of another film for the panorama; empty: the same film.
    std::string address;
    /// `keepTime`: the new film goes on at the present one's time. `start`: the second at which it starts instead; -1:
    /// unchanged.
    bool keepTime = false;
    double start = -1;
    /// On: a medium that is already loaded goes on as it was set, whatever the count.
    bool toggled = false;
};

struct MediaTime {
    /// In seconds.
    double current = 0, duration = 0;
    bool playing = false;
    /// It begins anew at its end, for ever.
    bool loops = false;
    /// It comes from the web, and hardly faster than it is played: so a jump takes long.
    bool slowLine = false;
    /// It has made way for something before it, and goes on by itself.
    bool givesWay = false;
};

/// A component that carries out commands for its element: from a script, from the skin, or from another device. A
/// function returns false when the command is not for this component; then the element's next one is asked.
class ScriptTarget {
public:
    virtual ~ScriptTarget() = default;
    /// Components with a lower order are asked first.
    virtual int Order() const { return 0; }

    /// True: the component has shown or hidden itself, and nothing else is switched.
    virtual bool SetVisible(bool /*visible*/) { return false; }
    /// Fades from one part of the component's own opacity to another.
    virtual bool Fade(float /*from*/, float /*to*/, float /*seconds*/) { return false; }
    virtual bool Click() { return false; }
    /// Opens or closes what a click would open.
    virtual bool SetOpen(bool /*open*/) { return false; }
    virtual bool SetTitle(std::string_view /*title*/) { return false; }
    /// The script that a click runs.
    virtual std::string ClickScript() const { return {}; }
    /// Replaces the placeholders that only this element knows. Text that a viewer typed stays sealed.
    virtual std::optional<std::string> Format(std::string_view /*text*/) const { return {}; }

    // Sounds, films and web pages.
    virtual bool Play(const PlayRequest&) { return false; }
    virtual bool Pause() { return false; }
    virtual bool Stop() { return false; }
    virtual bool Mute(bool /*on*/) { return false; }
    virtual bool ToggleMute() { return false; }
    /// The strength of the sound, from 0 to 1.
    virtual bool SetVolume(float /*volume*/) { return false; }
    virtual bool SeekTo(double /*seconds*/, bool /*precise*/) { return false; }
    virtual bool SeekBy(double /*seconds*/) { return false; }
    /// Pauses the medium while its time is being dragged, then lets it go on if it was playing.
    virtual bool Freeze(bool /*on*/) { return false; }
    virtual std::optional<MediaTime> Time() const { return {}; }
};

} // namespace lumora
