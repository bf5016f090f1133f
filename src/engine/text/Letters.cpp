#include "engine/text/Letters.h"

#include <pango/pango.h>

namespace lumora {

Letters::Letters(std::string_view text) {
    auto length = g_utf8_strlen(text.data(), gssize(text.size()));
    std::vector<PangoLogAttr> breaks(size_t(length) + 1);
    pango_get_log_attrs(text.data(), int(text.size()), -1, pango_language_get_default(), breaks.data(),
                        int(breaks.size()));
    size_t place = 0;
    for (auto& here : breaks) {
        if (here.is_cursor_position || place == 0 || place >= text.size()) places.push_back(place);
        if (here.is_word_start) wordStarts.push_back(place);
        if (here.is_word_end) wordEnds.push_back(place);
        if (place < text.size()) place = size_t(g_utf8_next_char(text.data() + place) - text.data());
    }
    if (text.empty()) places = {0};
}

size_t Letters::Place(size_t number) const { return places[std::min(number, places.size() - 1)]; }

size_t Letters::Number(size_t place) const {
    return size_t(std::ranges::upper_bound(places, place) - places.begin()) - 1;
}

size_t Letters::Previous(size_t place) const {
    size_t number = Number(place);
    return Place(number > 0 ? number - 1 : 0);
}

size_t Letters::NextWord(size_t place) const {
    auto next = std::ranges::upper_bound(wordStarts, place);
    return next == wordStarts.end() ? places.back() : *next;
}

size_t Letters::WordEnd(size_t place) const {
    auto end = std::ranges::upper_bound(wordEnds, place);
    return end == wordEnds.end() ? places.back() : *end;
}

size_t Letters::PreviousWord(size_t place) const {
    auto next = std::ranges::lower_bound(wordStarts, place);
    return next == wordStarts.begin() ? 0 : *std::prev(next);
}

} // namespace lumora
