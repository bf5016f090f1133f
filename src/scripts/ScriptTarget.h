#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace lumora {

/// How a sound or a film is to be played.
struct PlayRequest {
    /// How often; 0: without end, -2: as its author set it.
    int count = -2;
    /// Another film for the panorama; empty: the same.
    std::string address;
    /// It goes on where the present one stands, or starts at this second; -1: as it is.
    bool keepTime = false;
    double start = -1;
    /// What is loaded goes on as it was set, whatever the count.
    bool toggled = false;
};

struct MediaTime {
    /// Seconds.
    double current = 0, duration = 0;
    bool playing = false;
};

/// What a component does when its element is commanded: by a script, by the skin, or from another device. Each answers
/// false for "not mine", and the next component of the element is asked.
class ScriptTarget {
public:
    virtual ~ScriptTarget() = default;
    /// Lower ones are asked first.
    virtual int Order() const { return 0; }

    /// True: it has shown or hidden itself, and nothing else is switched.
    virtual bool SetVisible(bool /*visible*/) { return false; }
    /// From one part of its own opacity to another.
    virtual bool Fade(float /*from*/, float /*to*/, float /*seconds*/) { return false; }
    virtual bool Click() { return false; }
    /// Opens or closes what a click would.
    virtual bool SetOpen(bool /*open*/) { return false; }
    virtual bool SetTitle(std::string_view /*title*/) { return false; }
    /// The script that a click runs.
    virtual std::string ClickScript() const { return {}; }
    /// The text with the placeholders that only this element knows. What a viewer typed stays sealed.
    virtual std::optional<std::string> Format(std::string_view /*text*/) const { return {}; }

    // Sounds, films and web pages.
    virtual bool Play(const PlayRequest&) { return false; }
    virtual bool Pause() { return false; }
    virtual bool Stop() { return false; }
    virtual bool Mute(bool /*on*/) { return false; }
    virtual bool ToggleMute() { return false; }
    /// From 0 to 1, as strong as the sound is to be.
    virtual bool SetVolume(float /*volume*/) { return false; }
    virtual bool SeekTo(double /*seconds*/, bool /*precise*/) { return false; }
    virtual bool SeekBy(double /*seconds*/) { return false; }
    /// Holds it while its time is being dragged, then lets it go on if it played.
    virtual bool Freeze(bool /*on*/) { return false; }
    virtual std::optional<MediaTime> Time() const { return {}; }
};

} // namespace lumora
