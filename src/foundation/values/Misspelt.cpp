/*
 * Guesses which known name a misspelt word stands for and words the guess for a message. A swap of
 * two neighbours is accepted at once; otherwise the name with the fewest changes within a limit
 * wins. UnknownMembers asks for such a guess for each member of an object that matches no name.
 * The guess is a view into the caller's names, whose text must outlive it.
 */
#include "foundation/values/Misspelt.h"

#include "engine/base/Texts.h"
#include "foundation/values/TextMatch.h"

#include <nlohmann/json.hpp>

#include <algorithm>
#include <cstdlib>
#include <limits>

namespace lumora {

static std::string WithoutDigits(std::string_view text) {
    std::string letters = LowerAscii(text);
    std::erase_if(letters, [](char letter) { return letter >= '0' && letter <= '9'; });
    return letters;
}

/// Whether only two neighbours have changed places, the most common of all slips.
static bool HasSwappedLetters(std::string_view word, std::string_view name) {
    std::string typed = LowerAscii(word), right = LowerAscii(name);
    auto [first, other] = std::ranges::mismatch(typed, right);
    // The swap below needs two letters from the first difference on. Equal words have none left
    // and end here too. "txet" and "text" differ at the second letter, and swapping it with the
    // third makes them equal.
    if (typed.size() != right.size() || typed.size() < 4 || typed.end() - first < 2) return false;
    std::swap(first[0], first[1]);
    return typed == right;
}

std::string_view NameMeantBy(std::string_view word, const std::vector<std::string_view>& names) {
    std::string_view nearest;
    int distance = std::numeric_limits<int>::max();
    for (std::string_view name : names) {
        if (HasSwappedLetters(word, name)) return name;
        // Whole division: a name of four letters allows no change, one of five to nine allows one,
        // and ten letters allow two.
        int most = int(name.size() / 5);
        // The distance is never less than the difference in length, so the costly comparison can
        // be skipped.
        if (std::abs(int(word.size()) - int(name.size())) > most) continue;
        int changes = ComputeLevenshteinDistance(word, name);
        // With equal distances the name that comes first in the list stays.
        if (changes > most || changes >= distance) continue;
        // "card2" and "card1" are both "card" without digits, so neither is offered for the other.
        if (changes > 0 && WithoutDigits(word) == WithoutDigits(name)) continue;
        nearest = name;
        distance = changes;
    }
    return nearest;
}

std::string HintAt(std::string_view meant) {
    return meant.empty() ? std::string() : fmt::format(": is \"{}\" meant?", meant);
}

std::string UnknownMembers(const Json& object, const std::vector<std::string_view>& names) {
    std::vector<std::string> unknown;
    if (!object.is_object()) return {};
    for (auto& [member, value] : object.items()) {
        // The test for an empty name must come first, because front() needs a character.
        bool isNote = member.empty() || member.front() == '_' || member.front() == '/';
        if (isNote || std::ranges::any_of(names, [&](auto name) { return EqualsIgnoringCase(name, member); })) continue;
        std::string_view meant = NameMeantBy(member, names);
        unknown.push_back(meant.empty() ? fmt::format("\"{}\"", member)
                                        : fmt::format("\"{}\" (is \"{}\" meant?)", member, meant));
    }
    return Join(unknown, ", ");
}

} // namespace lumora
