#pragma once

#include "media/films/SliderFillHandler.h"
#include "scripts/ScriptTarget.h"
#include "ui/look/Look.h"

namespace lumora {

/// "1:01", or with `twoDigits` "01:01"; from an hour on "1:02:03".
std::string FilmTime(double seconds, bool twoDigits);

/// Adds the ground of a bar below a film or a document, with a row for its buttons.
Rectangle& AddMediaBar(std::string name, Rectangle& parent, glm::vec2 size);

/// The controls of every film: play, time, line, length, sound, and perhaps close. The bar only displays, and reports
/// what is pressed.
class FilmBar : public Component {
public:
    static constexpr float height = 72;
    /// Builds a bar that fills its parent.
    static FilmBar& Build(Rectangle& parent, bool withClose);

    /// A film without an end shows the word "live" instead of its length.
    void Show(const MediaTime& time, double loadedUntil, bool muted);
    bool twoDigits = false;

    SliderFillHandler& Line() const { return *line; }
    Event<> onPlayPause, onMuteUnmute, onClose;

private:
    /// A button that shows one of two icons.
    struct Switch {
        Look::ButtonParts parts;
        void Show(const char* icon, std::string_view words) const;
    };

    Switch playButton, soundButton;
    Ref<SliderFillHandler> line;
    Ref<Label> timeText, lengthText;
    /// The seconds between the two ends of the line.
    double span = 0;
};

} // namespace lumora
