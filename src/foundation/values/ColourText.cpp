/*
 * Turns an author's text into a colour by trying one notation after another. ReadColour settles
 * the edition's colours and the named ones first, then goes by the form of the text: function,
 * slashes, HTML, and at last bare hexadecimal digits. The readers deliver channels from 0 to 255,
 * which GetColorFromString scales to fractions. A text that none of them can read is logged and,
 * on the main thread, reported together with the element that the current ColourOwner has set.
 */
#include "foundation/values/ColourText.h"

#include "engine/base/Log.h"
#include "engine/base/Texts.h"
#include "engine/base/Workers.h"
#include "engine/text/TextTags.h"
#include "foundation/edition/Customization.h"
#include "foundation/ports/EventManager.h"

#include <pango/pango.h>

#include <algorithm>
#include <cmath>
#include <optional>
#include <string>
#include <unordered_map>
#include <vector>

namespace lumora {

namespace {

struct Bytes {
    int red = 0, green = 0, blue = 0, alpha = 255;
};

/// Main thread only.
std::pair<std::string_view, std::string_view> ownerOfColours;

void TellOfUnknownColour(std::string_view text) {
    auto [kind, id] = ownerOfColours;
    std::string owner = id.empty() ? std::string() : fmt::format(" of the {} \"{}\"", kind, id);
    EventManager::onAuthorError(
        fmt::format("The colour \"{}\"{} is unknown, so white is shown in its place", text, owner));
}

const Bytes White{255, 255, 255};

const std::unordered_map<std::string_view, Bytes> ColorValues{
    {"aqua", {0, 255, 255}},    {"black", {0, 0, 0}},      {"blue", {0, 0, 255}},       {"brown", {165, 42, 42}},
    {"beige", {245, 245, 220}}, {"cyan", {49, 189, 244}},  {"darkgray", {32, 32, 32}},  {"gray", {128, 128, 128}},
    {"green", {0, 255, 0}},     {"lime", {128, 255, 0}},   {"magenta", {255, 0, 255}},  {"maroon", {128, 0, 0}},
    {"navy", {64, 0, 255}},     {"olive", {128, 128, 0}},  {"orange", {255, 128, 0}},   {"pink", {255, 0, 128}},
    {"purple", {128, 0, 255}},  {"red", {255, 0, 0}},      {"silver", {192, 192, 192}}, {"teal", {0, 128, 128}},
    {"white", {255, 255, 255}}, {"yellow", {255, 255, 0}}, {"gold", {255, 215, 0}},     {"transparent", {0, 0, 0, 0}},
};

// Numbers out of range are refused, not clamped: "256" and "-1" give nothing.
std::optional<int> ReadByte(std::string_view text) {
    auto value = ReadInteger(text);
    return value && *value >= 0 && *value <= 255 ? value : std::nullopt;
}

/// Rounds halves to the even neighbour, as lrint does.
int FromFraction(double value) { return static_cast<int>(std::lrint(std::clamp(value, 0.0, 1.0) * 255)); }

// Here the channels are fractions: 0.5 becomes 127.5 and is rounded to 128.
Bytes FromColour(const Colour& colour) {
    return {FromFraction(colour.r), FromFraction(colour.g), FromFraction(colour.b), FromFraction(colour.a)};
}

/// An opacity behind a comma counts only when it can be read and nothing follows it.
Bytes WithAlphaPiece(Bytes colour, const std::vector<std::string>& pieces) {
    // "red,128" gives an opacity of 128; "red,300" and "red,1,2" leave the 255 of red as it is.
    if (pieces.size() == 2) colour.alpha = ReadByte(pieces[1]).value_or(colour.alpha);
    return colour;
}

/// "255/128/0", "255/128/0/64".
std::optional<Bytes> ReadSlashes(std::string_view text) {
    auto pieces = Split(text, "/");
    if (pieces.size() < 3) return {};
    auto red = ReadByte(pieces[0]), green = ReadByte(pieces[1]), blue = ReadByte(pieces[2]);
    if (!red || !green || !blue) return {};
    // A missing fourth piece means opaque, but one that can't be read means fully transparent.
    // Pieces after the fourth are ignored.
    return Bytes{*red, *green, *blue, pieces.size() > 3 ? ReadByte(pieces[3]).value_or(0) : 255};
}

/// "#F80", "#FF8000" and the names of HTML.
std::optional<Bytes> ReadHtml(const std::string& text) {
    PangoColor colour;
    guint16 alpha = 0;
    if (!pango_color_parse_with_alpha(&colour, &alpha, text.c_str())) return {};
    // Pango's channels have 16 bits, of which the upper byte is kept: the green of "#FF8000" is
    // 0x8080 and becomes 128.
    return Bytes{colour.red >> 8, colour.green >> 8, colour.blue >> 8, alpha >> 8};
}

std::optional<Bytes> ReadHex(std::string digits, std::string_view& problem) {
    // "0xFF8000", "#FF8000" and "FF8000" all become the same six digits.
    digits = Replace(Replace(std::string(Trim(digits)), "0x", ""), "#", "");
    // This check must come before stoi, which throws when it finds no digit.
    if (digits.empty() || digits.find_first_not_of("0123456789abcdefABCDEF") != std::string::npos) {
        problem = "Unparseable color";
        return {};
    }
    if (digits.size() != 6 && digits.size() != 8) {
        problem = "Invalid hex length";
        return {};
    }
    // Channel i takes the two digits from 2 * i on: "FF800080" gives 255, 128, 0 and an opacity of
    // 128.
    auto channel = [&](size_t i) { return std::stoi(digits.substr(i * 2, 2), nullptr, 16); };
    return Bytes{channel(0), channel(1), channel(2), digits.size() == 8 ? channel(3) : 255};
}

Bytes ReadColour(std::string_view text) {
    // The defaults of Bytes apply here, which are opaque black, for "none" as well.
    if (text.empty() || text == "none") return {};
    std::string plain(Trim(text)), lower = LowerAscii(plain);

    auto& edition = Customization::Get().colorSettings;
    if (lower == "maincolor") return FromColour(edition.mainColor);
    if (lower == "questioncolor") return FromColour(edition.questionColor);

    auto pieces = Split(plain, ",");
    // Only the piece before the first comma has to be a name. The table is asked before ReadHtml,
    // so that its own colours win: "cyan" is 49, 189, 244 here and not the 0, 255, 255 of HTML.
    if (auto named = ColorValues.find(LowerAscii(Trim(pieces[0]))); named != ColorValues.end())
        return WithAlphaPiece(named->second, pieces);

    std::string_view problem;
    std::optional<Bytes> colour;
    // From here on each branch leaves `problem` behind, which is used only when `colour` stays
    // empty.
    if (lower.starts_with("rgb")) {
        if (auto read = ReadColourFunction(plain)) colour = FromColour(*read);
        problem = "Bad rgb()/rgba() format";
    } else if (plain.find('/') != std::string::npos) {
        colour = ReadSlashes(plain);
        problem = "Bad slash-format color";
    } else if (!(colour = ReadHtml(plain))) {
        // "FF8000,64" arrives here, as ReadHtml takes neither bare digits nor a comma. The digits
        // give 255, 128, 0, and the second piece sets the opacity to 64.
        colour = ReadHex(pieces[0], problem);
        if (colour) colour = WithAlphaPiece(*colour, pieces);
    }
    if (colour) return *colour;
    Log::Error("[GetColorFromString] {}: {}", problem, text);
    // The owner is plain data without a lock, so other threads only write to the log.
    if (OnMainThread()) TellOfUnknownColour(text);
    return White;
}

} // namespace

Colour GetColorFromString(std::string_view text) {
    Bytes colour = ReadColour(text);
    return Colour(colour.red, colour.green, colour.blue, colour.alpha) / 255.0f;
}

// Keeps the owner that it displaces for the destructor to put back. Nested owners must therefore
// end in the reverse order of their start.
ColourOwner::ColourOwner(std::string_view kind, std::string_view id)
    : former(std::exchange(ownerOfColours, {kind, id})) {}
ColourOwner::~ColourOwner() { ownerOfColours = former; }

} // namespace lumora
