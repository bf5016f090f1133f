#pragma once

#include <string_view>
#include <vector>

namespace lumora {

/// Where a caret can stand in a text: between whole letters of every script. Places count bytes.
class Letters {
public:
    explicit Letters(std::string_view text);

    size_t Count() const { return places.size() - 1; }
    /// The start of a letter by its number; the text's end behind the last one.
    size_t Place(size_t number) const;
    /// The number of the letter that a place belongs to.
    size_t Number(size_t place) const;
    /// The same place, or the start of the letter that it cuts.
    size_t Whole(size_t place) const { return Place(Number(place)); }

    size_t Next(size_t place) const { return Place(Number(place) + 1); }
    size_t Previous(size_t place) const;
    /// The next start of a word, the last one before, the next end of one.
    size_t NextWord(size_t place) const;
    size_t PreviousWord(size_t place) const;
    size_t WordEnd(size_t place) const;

private:
    std::vector<size_t> places, wordStarts, wordEnds;
};

} // namespace lumora
