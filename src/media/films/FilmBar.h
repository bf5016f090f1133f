#pragma once

#include "media/films/SliderFillHandler.h"
#include "scripts/ScriptTarget.h"
#include "ui/look/Look.h"

namespace lumora {

/// "1:01", or with `twoDigits` "01:01"; from an hour on "1:02:03".
std::string FilmTime(double seconds, bool twoDigits);

/// The ground of a bar below a film or a document: a row for its buttons.
Rectangle& AddMediaBar(std::string name, Rectangle& parent, glm::vec2 size);

/// What the controls of every film look like: play, time, line, length, sound, and perhaps close. It only shows and
/// tells.
class FilmBar : public Component {
public:
    static constexpr float height = 72;
    /// It fills its parent.
    static FilmBar& Build(Rectangle& parent, bool withClose);

    /// A film without an end shows that it is live instead of its length.
    void Show(const MediaTime& time, double loadedUntil, bool muted);
    bool twoDigits = false;

    SliderFillHandler& Line() const { return *line; }
    Event<> onPlayPause, onMuteUnmute, onClose;

private:
    /// A button with two faces.
    struct Switch {
        Look::ButtonParts parts;
        void Show(const char* icon, std::string_view words) const;
    };

    Switch playButton, soundButton;
    Ref<SliderFillHandler> line;
    Ref<Label> timeText, lengthText;
    /// Seconds from one end of the line to the other.
    double span = 0;
};

} // namespace lumora
