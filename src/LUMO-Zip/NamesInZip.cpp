#include "LUMO-Zip/NamesInZip.h"

#include "engine/base/Texts.h"

#include <algorithm>
#include <array>
#include <glib.h>
#include <unordered_set>

namespace lumora {

namespace {

using Words = std::unordered_set<std::string_view>;

/// Those that aren't plain ASCII: only they differ between code pages.
Words OddWordsIn(std::string_view text) {
    auto isOdd = [](char letter) { return uint8_t(letter) >= 0x80; };
    auto isInWord = [&](char letter) { return isOdd(letter) || g_ascii_isalnum(letter); };
    Words words;
    for (auto start = text.begin(); start != text.end();) {
        start = std::find_if(start, text.end(), isInWord);
        auto end = std::find_if_not(start, text.end(), isInWord);
        if (std::any_of(start, end, isOdd)) words.emplace(start, end);
        start = end;
    }
    return words;
}

/// Empty when the bytes are no text of this code page.
std::string Decode(std::string_view bytes, const char* codePage) {
    size_t length = 0;
    char* text = g_convert(bytes.data(), gssize(bytes.size()), "UTF-8", codePage, nullptr, &length, nullptr);
    // After a failure there is a length, but no text.
    std::string decoded = text ? std::string(text, length) : std::string();
    g_free(text);
    return decoded;
}

} // namespace

std::vector<std::string> DecodeNamesInZip(const std::vector<std::string>& names, std::string_view texts) {
    // The commonest first: it is taken where the texts don't tell.
    constexpr std::array codePages{"CP850", "CP437", "CP852", "CP866", "CP936", "CP932", "CP949", "CP950", "CP1252"};
    const std::string_view separator("\0", 1);
    const std::string all = Join(names, separator);
    const Words known = OddWordsIn(texts);
    auto countKnown = [&](std::string_view text) {
        return std::ranges::count_if(OddWordsIn(text), [&](auto& word) { return known.contains(word); });
    };
    std::string best;
    for (std::ptrdiff_t most = -1; const char* codePage : codePages) {
        std::string decoded = Decode(all, codePage);
        std::ptrdiff_t found = countKnown(decoded);
        if (!decoded.empty() && found > most) {
            most = found;
            best = std::move(decoded);
        }
    }
    if (best.empty()) return {};
    std::vector<std::string> decoded = Split(best, separator);
    // Names from several systems may have come together in one archive.
    for (size_t i = 0; i < names.size(); i++)
        if (IsUtf8(names[i]) && countKnown(names[i]) > countKnown(decoded[i])) decoded[i] = names[i];
    return decoded;
}

} // namespace lumora
