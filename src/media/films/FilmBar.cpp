/*
 * Builds the bar of controls for a film and fills it from the state handed to Show. The bar holds
 * no player: presses leave it as events, and the owner calls Show again with the film's new time,
 * loaded part and sound. Show also stores the span of seconds that the line covers, which turns
 * fractions of the line into times. Icons and widths are touched only when they change, so Show
 * can be called every frame.
 */
#include "media/films/FilmBar.h"

#include "foundation/language/LanguageTools.h"
#include "ui/look/ButtonTip.h"

namespace lumora {

std::string FilmTime(double seconds, bool twoDigits) {
    // Infinity and NaN have no value as an int and become 0; the upper limit of 1e9 still fits
    // into one.
    int whole = std::isfinite(seconds) ? int(std::clamp(seconds, 0.0, 1e9)) : 0;
    // 3723 seconds give "1:02:03". From an hour on `twoDigits` has no effect.
    if (whole >= 3600) return fmt::format("{}:{:02}:{:02}", whole / 3600, whole / 60 % 60, whole % 60);
    return fmt::format("{:0{}}:{:02}", whole / 60, twoDigits ? 2 : 1, whole % 60);
}

Rectangle& AddMediaBar(std::string name, Rectangle& parent, glm::vec2 size) {
    LineLayout& row = Look::AddRow(std::move(name), parent);
    row.padding = glm::vec4(12);
    Rectangle& place = row.Get<Rectangle>()->SetSizeOffset(size);
    Look::AddPanel(place);
    return place;
}

FilmBar& FilmBar::Build(Rectangle& parent, bool withClose) {
    Rectangle& place = AddMediaBar("Bar", parent, {}).Fill();
    auto& bar = place.GetObject().Add<FilmBar>();
    auto addButton = [&](const char* name, const char* words, const char* icon, Event<>& event,
                         Look::ButtonKind kind = Look::ButtonKind::Usual) {
        Look::ButtonParts parts = Look::AddIconButton(name, place, words, icon, kind);
        // `event` is a member of the bar, so the reference kept here stays valid as long as the
        // bar does.
        parts.button->onToggle.Add(bar, [&event] { event(); });
        return parts;
    };
    auto addTime = [&](const char* name) -> Label& {
        Label& label = Look::AddText(name, place, "0:00", Look::text, Look::white, AlignX::Centre);
        label.SetWeight(FontWeight::Medium);
        label.GetObject().Add<LayoutElement>();
        return label;
    };
    bar.playButton = {addButton("Play", "Film/Play", Look::Icon::play, bar.onPlayPause, Look::ButtonKind::Main)};
    bar.timeText = addTime("Elapsed");
    bar.line = SliderFillHandler::Build(place);
    // The span is read when the text is asked for, so the times follow the film that is shown
    // then.
    bar.line->timeAt = [&bar](float fraction) { return FilmTime(fraction * bar.span, bar.twoDigits); };
    Look::TakeRest(*bar.line->Get<Rectangle>());
    bar.lengthText = addTime("Length");
    bar.soundButton = {addButton("Sound", "Film/Mute", Look::Icon::sound, bar.onMuteUnmute)};
    if (withClose) addButton("Close", "Dialog/Close", Look::Icon::close, bar.onClose);
    return bar;
}

void FilmBar::Switch::Show(const char* icon, std::string_view words) const {
    // The icon stands for the state of the switch: while it stays the same, the words of the tip
    // are right too.
    if (parts.icon->Text() == icon) return;
    parts.icon->SetText(icon);
    parts.place->Get<ButtonTip>()->SetWords(words);
}

void FilmBar::Show(const MediaTime& time, double loadedUntil, bool muted) {
    playButton.Show(time.playing ? Look::Icon::pause : Look::Icon::play, time.playing ? "Film/Pause" : "Film/Play");
    soundButton.Show(muted ? Look::Icon::soundOff : Look::Icon::sound, muted ? "Film/Unmute" : "Film/Mute");

    // An endless film has no length to divide by. Its line ends at what is loaded so far and
    // cannot be dragged.
    bool live = std::isinf(time.duration);
    span = live ? loadedUntil : time.duration;
    line->SetInteractable(!live);
    // Before the length is known the span may be 0 or NaN. Neither is above 0, so the line stays
    // empty and nothing is divided.
    line->Show(span > 0 ? float(time.current / span) : 0, span > 0 ? float(std::min(loadedUntil / span, 1.0)) : 0);
    // Files state their length only roughly. The exact one, which may be a little less, is known only at their end.
    std::string length = live ? LanguageTools::GetTranslation("Film/Live") : FilmTime(std::round(span), twoDigits);
    // While the line is held, the time follows its head and not the film.
    double current = line->IsHeld() ? line->Value() * span : time.current;
    // At the end the text of the length is used as it is: 61.6 seconds are rounded to "1:02"
    // there, while the elapsed time would be cut to "1:01".
    timeText->SetText(live || current < span ? FilmTime(current, twoDigits) : length);
    // The widths below depend on the text of the length alone.
    if (length == lengthText->Text()) return;
    lengthText->SetText(length);
    // Room for the longest time, so that the line does not move, and for half of the line's head.
    constexpr float air = 8;
    for (Label* label : {timeText.Get(), lengthText.Get()})
        label->Get<LayoutElement>()->smallest.x = lengthText->SizeFor(0).x + air;
    Get<Rectangle>()->MarkDirty();
}

} // namespace lumora
